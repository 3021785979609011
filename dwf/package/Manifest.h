#pragma once

// The table of contents of a package. It is filled through its provide operations, by its own reader or by a package
// writer; each takes ownership, and ignores null. Not thread-safe.

#include <map>
#include <memory>

#include "dwf/package/Section.h"
#include "dwf/package/reader/ManifestReader.h"

namespace DWFPackaging {

// Its properties are those of the package.
class DWFManifest : public DWFManifestReader,
                    public DWFXMLSerializable,
                    public DWFPropertyContainer,
                    private DWFSection::RenameSink {
public:
    // Never null. It runs over a copy of the list, in the order in which the sections were provided.
    using SectionIterator = DWFIterator<DWFSection*>;

    // For reading.
    explicit DWFManifest(DWFPackageReader* reader);
    // For writing.
    explicit DWFManifest(DWFString objectID);
    ~DWFManifest() override;

    double version() const { return m_version; }
    const DWFString& objectID() const { return m_objectID; }

    // Without the global sections.
    std::unique_ptr<SectionIterator> getSections() const;
    std::unique_ptr<SectionIterator> getGlobalSections() const;
    std::unique_ptr<SectionIterator> findSectionsByType(const DWFString& type) const;
    // The last section to take that name; null when there is none.
    DWFSection* findSection(const DWFString& name) const;
    // By object id.
    IteratorPtr<DWFInterface*> getInterfaces() const;

    // Null only after the manager was deleted elsewhere.
    DWFContentManager* getContentManager() const { return m_contentManager.get(); }
    // The sections follow to the new manager. The former one is deleted only if it is owned.
    void attachContentManager(DWFContentManager* manager, bool takeOwnership, bool deletePrevious);
    // Null when the package has none.
    DWFPackageContentPresentations* getContentPresentations() const { return m_presentations.get(); }

    double provideVersion(double version) override { return m_version = version; }
    const char* provideObjectID(const char* id) override;
    // Deletes it.
    DWFDependency* provideDependency(DWFDependency* dependency) override;
    // Of two with one object id the first is kept, and returned.
    DWFInterface* provideInterface(DWFInterface* interface) override;
    DWFProperty* provideProperty(DWFProperty* property) override;
    // A section that has an owner is only observed. It uses this manifest's content manager while the manifest lives.
    DWFSection* provideSection(DWFSection* section) override;
    // Null when the content was deleted because its id is taken.
    DWFContent* provideContent(DWFContent* content) override;
    // Replaces the former ones and loads them; those of a manifest that is being read, at its end. A presentations
    // document that is broken or too large does not spoil the package.
    DWFPackageContentPresentations* provideContentPresentations(DWFPackageContentPresentations* presentations) override;

    // Writes the root element. DWFDoesNotExistException without any interface.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    using NameIndex = std::multimap<DWFString, DWFSection*>;
    struct Record {
        NameIndex::iterator name;
        DWFHeldPtr<DWFContentManager> formerManager;
    };

    DWFManifest(DWFPackageReader* reader, double version, DWFString objectID);

    void onEndElement(std::string_view name) override;
    void loadPresentations();
    void notifyRenamed(DWFSection& section) override;
    template <class Predicate>
    std::unique_ptr<SectionIterator> sectionsWhere(Predicate&& predicate) const;

    double m_version;
    DWFString m_objectID;
    std::map<DWFString, std::unique_ptr<DWFInterface>> m_interfaces;
    // Sections and presentations point into the contents, so these must be the last to go.
    DWFHeldPtr<DWFContentManager> m_contentManager;
    std::unique_ptr<DWFPackageContentPresentations> m_presentations;
    NameIndex m_byName;
    DWFHeldList<DWFSection, Record> m_sections;
};

}  // namespace DWFPackaging
