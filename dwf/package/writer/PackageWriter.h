#pragma once

// Gathers what a package is to contain: sections, interfaces, properties, contents and presentations. A derived class
// turns that into a file; see DWFXPackageWriter.h. Not thread-safe.
//
// The writer owns a section that has no owner yet and observes any other, such as one that a package reader holds.
// Either way it changes the section: name, plot order, descriptor resource and the published names of the resources.

#include <memory>
#include <set>

#include "dwf/package/Manifest.h"
#include "dwfcore/File.h"
#include "dwfcore/UUID.h"

namespace DWFPackaging {

class DWFContentPresentation;
class DWFGlobalSection;
class OPCRelationship;

class DWFPackageWriter {
    // Material that the package model knows nothing of. During write() a provider calls notify() once for each item.
    template <class... Item>
    struct Undeclared {
        struct Receiver {
            virtual ~Receiver() = default;
            virtual void notify(Item... item) = 0;
        };
        struct Provider {
            virtual ~Provider() = default;
            virtual void provide(Receiver& receiver) = 0;
        };
    };

public:
    // An archive entry: its name, its bytes (the stream stays the provider's) and its deflate level.
    using UndeclaredResource = Undeclared<const DWFString&, DWFInputStream*, int>;
    // An extension and its content type.
    using UndeclaredContentType = Undeclared<const DWFString&, const DWFString&>;
    // A relationship of the package. It stays the provider's.
    using UndeclaredPackageRelationships = Undeclared<OPCRelationship*>;

    // What becomes of the contents that the sections refer to.
    enum MergeMode : int {
        eGather = 0,            // each moves into the package as it is
        eMergeKeeping = 1,      // all are merged into the primary content, whose values win
        eMergeOverwriting = 2,  // their values win, as with any other mode
    };

    explicit DWFPackageWriter(const DWFFile& file);
    virtual ~DWFPackageWriter();

    // Stores and returns the negation. The flag has no effect on what is written.
    virtual bool setOptionFlag(bool flag) { return m_optionFlag = !flag; }

    // Takes the interface; without one the section's own is used. A section that was read and has not read its
    // descriptor does so now: edits stay, but its resources are replaced by those of the descriptor, so find them anew.
    // Sheets are numbered in the order in which they are added.
    virtual void addSection(DWFSection* section, DWFInterface* interface = nullptr);
    // A second one of the ePlot or the eModel kind is a DWFUnexpectedException.
    virtual void addGlobalSection(DWFGlobalSection* section);
    // Takes ownership. Returns the interface that the package has under that object id.
    virtual DWFInterface* addInterface(DWFInterface* interface);

    virtual void attachContentManager(DWFContentManager* manager, bool takeOwnership);
    virtual DWFContentManager* getContentManager();
    // Contents of other packages travel only with the sections that are added after this call. write() refuses a
    // section whose content has stayed behind.
    virtual void requestContentMerge(int mode);
    // Gives gathered contents back to the managers they came from. Otherwise they die with the writer.
    virtual void restoreMergedContents();
    virtual void addPresentation(DWFContentPresentation* presentation, bool own);

    // The providers stay the caller's.
    virtual UndeclaredResource::Provider* setUndeclaredResourceProvider(UndeclaredResource::Provider* provider) {
        return m_resourceProvider = provider;
    }
    virtual UndeclaredContentType::Provider* setUndeclaredContentTypeProvider(
        UndeclaredContentType::Provider* provider) {
        return m_contentTypeProvider = provider;
    }
    virtual UndeclaredPackageRelationships::Provider* setUndeclaredPackageRelationshipsProvider(
        UndeclaredPackageRelationships::Provider* provider) {
        return m_relationshipsProvider = provider;
    }

    // The properties of the manifest.
    virtual DWFPropertyContainer* getPackageProperties();
    // These copy from the set.
    virtual void setCoreProperties(DWFPropertySet& set) = 0;
    virtual void setDWFProperties(DWFPropertySet& set) = 0;
    virtual void setCustomProperties(DWFPropertySet& set) = 0;

    virtual void write(const DWFString& sourceProductVendor, const DWFString& sourceProductName,
                       const DWFString& sourceProductVersion, const DWFString& dwfProductVendor,
                       const DWFString& dwfProductVersion, int compressionLevel) = 0;

protected:
    virtual void _ensureManifest();
    virtual void _mergeContents();

    // What the descriptor holds would be lost once a writer has replaced its resource.
    static void readStoredDescriptor(DWFSection& section);
    // The folder of a section is its name, so it cannot be written without one.
    void ensureName(DWFSection& section);
    // Notes a section that write() must not go without.
    void watch(DWFSection& section);
    // DWFUnexpectedException when one of those has been deleted.
    void requireWatchedSections() const;
    // From then on they are the manifest's.
    DWFPackageContentPresentations& handPresentationsToManifest();

    DWFFile m_file;
    std::unique_ptr<DWFManifest> m_manifest;
    DWFHeldList<DWFSection> m_sections;
    DWFHeldList<DWFSection> m_globalSections;
    bool m_mergePending = false;
    UndeclaredResource::Provider* m_resourceProvider = nullptr;
    UndeclaredContentType::Provider* m_contentTypeProvider = nullptr;
    UndeclaredPackageRelationships::Provider* m_relationshipsProvider = nullptr;

private:
    using ManagerLink = DWFHeldPtr<DWFContentManager>;

    DWFManifest& manifest();
    void noteContentManager(DWFSection& section, DWFContentManager* manager);
    void gatherContents(DWFContentManager& target);
    void mergeIntoPrimaryContent(DWFContentManager& target);

    DWFUUID m_uuid;
    DWFString m_deletedSection;  // as messages name it
    DWFHeldList<DWFSection, DWFString> m_watched{[this](DWFSection*, DWFString& name) { m_deletedSection = name; }};
    double m_nextPlotOrder = 1;
    std::set<DWFString> m_uniqueGlobalTypes;
    bool m_optionFlag = false;
    int m_mergeMode = eGather;
    DWFHeldList<DWFSection, ManagerLink> m_sectionManagers;  // where each section's contents are found
    DWFHeldList<DWFContent, ManagerLink> m_movedContents;    // and where each gathered content came from
    std::unique_ptr<DWFPackageContentPresentations> m_ownPresentations;
    DWFPackageContentPresentations& m_presentations;
};

}  // namespace DWFPackaging
