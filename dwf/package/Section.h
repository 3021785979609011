#pragma once

// One document of a package: a sheet, a model, a set of data. The manifest gives its type, name, title and a short
// list of its resources; everything else arrives with readDescriptor(). Contents, object definitions and presentations
// are read only when asked for. SectionKinds.h has the known kinds. Not thread-safe.

#include <map>
#include <memory>
#include <set>
#include <vector>

#include "dwf/package/Metadata.h"
#include "dwf/package/utility/ResourceContainer.h"
#include "dwfcore/SkipList.h"

namespace DWFCore {
class DWFXMLReader;
}

namespace DWFPackaging {

class DWFContent;
class DWFContentManager;
class DWFContentPresentationReader;
class DWFContentResourceReader;
class DWFObjectDefinition;
class DWFObjectDefinitionReader;
class DWFSectionDescriptorReader;

class DWFSection : public DWFXMLBuildable,
                   public DWFXMLSerializable,
                   public DWFOwnable,
                   public DWFResourceContainer,
                   public DWFPropertyContainer {
public:
    // What a package writer does with the section.
    struct tPublishOptions {
        bool bAssignName = true;
        bool bWriteDescriptor = true;
        bool bResourcesInManifest = true;
    };

    // Makes the sections of one type; this base makes plain ones.
    class Factory {
    public:
        explicit Factory(DWFString type) : m_type(std::move(type)) {}
        virtual ~Factory() = default;

        const DWFString& type() const { return m_type; }

        virtual std::unique_ptr<DWFSection> build(const DWFString& type, const DWFString& name, const DWFString& title,
                                                  DWFPackageReader* reader);
        virtual std::unique_ptr<DWFSection> build(const DWFString& name, const DWFString& title,
                                                  DWFPackageReader* reader);

    private:
        DWFString m_type;
    };

    // For whoever files sections under their names. A sink must leave before it dies.
    class RenameSink {
    public:
        virtual ~RenameSink() = default;
        virtual void notifyRenamed(DWFSection& section) = 0;
    };

    // By the object id of their resources.
    using tContentMap = DWFStringKeySkipList<DWFContent*>;
    // From the object ids of resources to content ids.
    using tContentMapping = std::multimap<DWFString, DWFString>;

    // For reading.
    DWFSection(DWFString type, DWFString name, DWFString title, DWFPackageReader* reader);
    explicit DWFSection(DWFPackageReader* reader = nullptr);
    // For writing.
    DWFSection(DWFString type, DWFString title, DWFString objectID, double version, double plotOrder,
               const DWFSource& source);
    // Neither copies resources, properties, label, label icon id or initial URI.
    DWFSection(const DWFSection& other);
    DWFSection& operator=(const DWFSection& other);
    // Tells the owner too.
    ~DWFSection() override;

    // One of DWFXML::SectionType, as a rule.
    const DWFString& type() const { return m_type; }
    virtual const DWFString& name() const { return m_name; }
    // The name becomes the type, "_" and `suffix`.
    virtual void rename(const DWFString& suffix);
    virtual const DWFString& title() const { return m_title; }
    virtual void setTitle(const DWFString& title) {
        m_title = title;
        m_titleSet = true;
    }
    virtual const DWFString& objectID() const { return m_objectID; }
    virtual double version() const { return m_version; }
    virtual double plotOrder() const { return m_plotOrder; }
    virtual void setPlotOrder(double order) { m_plotOrder = order; }
    virtual const DWFSource& source() const { return m_source; }
    virtual void setSource(const DWFSource& source) { m_source = source; }

    virtual const DWFString& label() const { return m_label; }
    virtual void setLabel(const DWFString& label) { setHidden(m_label, DWFXML::HiddenProperty::Label, label); }
    // The icon is only observed. While it lives it goes before the id, and when it dies it leaves its own there.
    virtual void setLabelIconResource(DWFResource* icon) { m_labelIcon.reset(icon); }
    virtual const DWFString& labelIconResourceID() const { return m_labelIconID; }
    virtual void setLabelIconResourceID(const DWFString& id) {
        setHidden(m_labelIconID, DWFXML::HiddenProperty::LabelIconResourceID, id);
    }
    virtual const DWFString& initialURI() const { return m_initialURI; }
    virtual void setInitialURI(const DWFString& uri) {
        setHidden(m_initialURI, DWFXML::HiddenProperty::InitialURI, uri);
    }

    virtual tPublishOptions publishOptions() const { return m_publishOptions; }
    virtual void setPublishOptions(const tPublishOptions& options) { m_publishOptions = options; }
    // What a viewer needs for this kind of section; null for plain and global ones.
    virtual std::unique_ptr<DWFInterface> buildInterface() const { return nullptr; }

    // Null for a section that was made for writing.
    DWFPackageReader* packageReader() const { return m_packageReader; }
    // Set by the manifest that takes the section. Only observed.
    virtual DWFContentManager* contentManager() const { return m_contentManager.get(); }
    virtual void setContentManager(DWFContentManager* manager);

    // Below, a resource without bytes is a DWFDoesNotExistException, and a filter serves for that call only.

    // Reads the descriptor into `reader`, and returns its resource. Null stands for the section itself, which only the
    // known kinds allow. After a failure the section keeps what it had and what had arrived whole.
    virtual DWFResource* readDescriptor(DWFSectionDescriptorReader* reader = nullptr);
    virtual void readDescriptor(DWFSectionDescriptorReader& reader, DWFResource& resource);
    virtual void readDescriptor(DWFSectionDescriptorReader& reader, DWFInputStream& stream);
    // As readDescriptor(), but what a caller has set, added, replaced or removed by now goes before what is stored.
    void readDescriptorKeepingEdits();
    // Whether the section has read its descriptor into itself.
    bool isDescriptorRead() const { return m_descriptorRead; }

    // The content of a "content definition" resource, with that resource's instances read into it. Null for any other
    // resource, and for a content that is not loaded unless `load` is set. The content manager keeps the content.
    virtual DWFContent* getContentDefinition(DWFResource* resource, DWFContentResourceReader* filter, bool load);
    // The same for all such resources. The iterator is null when there are none.
    virtual void getContentDefinition(tContentMap& contents, DWFContentResourceReader* filter, bool load);
    virtual IteratorPtr<DWFContent*> getContentDefinition(DWFContentResourceReader* filter = nullptr, bool load = true);
    // Here and below, a null resource stands for all that have a fitting role.
    virtual void getContentDefinition(DWFContentResourceReader& reader, DWFResource* resource = nullptr);
    virtual void getContentDefinition(DWFContentResourceReader& reader, DWFInputStream& stream);

    // Adds a pair for each content id of each resource.
    virtual void getResourceContentMapping(tContentMapping& mapping) const;
    // Takes one content id off a resource and gives it another. Either may be empty. The instances of a content
    // definition follow to the new content, which must have their renderables by the time they are read or written.
    virtual void updateResourceContentMapping(DWFResource* resource, const DWFString& contentID,
                                              const DWFString& newContentID);
    virtual void updateResourceContentMapping(const DWFString& objectID, const DWFString& contentID,
                                              const DWFString& newContentID);

    virtual std::unique_ptr<DWFObjectDefinition> getObjectDefinition();
    virtual std::unique_ptr<DWFObjectDefinition> getObjectDefinition(DWFObjectDefinitionReader* filter,
                                                                     DWFResource* resource = nullptr);
    virtual void getObjectDefinition(DWFObjectDefinitionReader& reader, DWFResource* resource = nullptr);
    virtual void getObjectDefinition(DWFObjectDefinitionReader& reader, DWFInputStream& stream);

    // Reads every DWFContentPresentationResource into itself, once. One whose document is broken stays as it was.
    virtual void readContentPresentations();
    // Reads one into itself. A resource of another class is a DWFInvalidArgumentException.
    virtual void readContentPresentations(DWFContentPresentationReader* filter, DWFResource* resource);
    virtual void readContentPresentations(DWFContentPresentationReader& reader, DWFResource* resource = nullptr);
    virtual void readContentPresentations(DWFContentPresentationReader& reader, DWFInputStream& stream);

    void addRenameSink(RenameSink& sink) { m_renameSinks.push_back(&sink); }
    void removeRenameSink(RenameSink& sink) { std::erase(m_renameSinks, &sink); }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    // Under eManifest writes the section's entry. Under eDescriptor a known kind writes its whole descriptor, and any
    // other section only what lies inside the root element.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;
    virtual bool writesDescriptorRoot() const { return false; }

protected:
    // For a derived class whose name() has changed behind this one's back.
    void _notifyRenamed();

    static std::unique_ptr<DWFInputStream> openDocument(DWFResource& resource);
    // For the provide operations: whether a stored value is to be dropped for one that the caller has set.
    bool keepsEdit(bool isSet) const { return m_keepingEdits && isSet; }
    // Whether the caller has set the label, its icon id or the initial URI, by the property's name, to nothing.
    bool wasCleared(const DWFString& hiddenProperty) const { return m_clearedProperties.contains(hiddenProperty); }
    // Takes a resource of the descriptor. Null when it was deleted because of an edit.
    DWFResource* keepResource(DWFResource* resource);

    DWFString m_name;
    DWFString m_objectID;
    double m_version = 0;
    bool m_descriptorRead = false;
    bool m_titleSet = false;

private:
    std::vector<DWFResource*> resourcesToRead(DWFResource* given, std::initializer_list<const char16_t*> roles);
    void writeManifestEntry(DWFXMLSerializer& serializer, unsigned flags);
    void setHidden(DWFString& member, const char16_t* name, const DWFString& value);
    void addHiddenProperties(DWFXMLSerializer& serializer);

    DWFString m_type;
    DWFString m_title;
    double m_plotOrder = 0;
    DWFSource m_source;
    DWFString m_label;
    DWFString m_labelIconID;
    DWFHeldPtr<DWFResource> m_labelIcon{[this](DWFResource* icon) { m_labelIconID = icon->objectID(); }};
    DWFString m_initialURI;
    std::set<DWFString> m_clearedProperties;
    tPublishOptions m_publishOptions;
    DWFPackageReader* m_packageReader = nullptr;
    DWFHeldPtr<DWFContentManager> m_contentManager;
    bool m_presentationsLoaded = false;
    bool m_keepingEdits = false;
    std::vector<RenameSink*> m_renameSinks;
};

// Makes sections by their type. A type without a factory gives a plain DWFSection.
class DWFSectionBuilder {
public:
    virtual ~DWFSectionBuilder() = default;

    // Both return the factory that had that type, if any.
    std::unique_ptr<DWFSection::Factory> addFactory(std::unique_ptr<DWFSection::Factory> factory);
    std::unique_ptr<DWFSection::Factory> removeFactory(const DWFString& type);

    std::unique_ptr<DWFSection> buildSection(const DWFString& type, const DWFString& name, const DWFString& title,
                                             DWFPackageReader* reader);
    // From a "Section" element of the manifest.
    std::unique_ptr<DWFSection> buildSection(const char** attributes, DWFPackageReader* reader);

private:
    std::map<DWFString, std::unique_ptr<DWFSection::Factory>> m_factories;
};

}  // namespace DWFPackaging
