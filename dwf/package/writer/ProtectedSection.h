#pragma once

// Stands for a section in a writer that has a password, and so marks its resources as ones to be enciphered.
// Every virtual operation of a section is answered by the wrapped one. The wrapper's own resource container stays
// empty, so look resources up in section(); its properties are its own and are not written. Not thread-safe.

#include "dwf/package/Section.h"

class DWFXProtectedSection : public DWFPackaging::DWFSection {
    using DWFString = DWFCore::DWFString;
    using DWFInputStream = DWFCore::DWFInputStream;
    using DWFResource = DWFPackaging::DWFResource;
    using DWFContent = DWFPackaging::DWFContent;
    using DescriptorReader = DWFPackaging::DWFSectionDescriptorReader;
    using ContentReader = DWFPackaging::DWFContentResourceReader;
    using Definition = std::unique_ptr<DWFPackaging::DWFObjectDefinition>;
    using DefinitionReader = DWFPackaging::DWFObjectDefinitionReader;
    using PresentationReader = DWFPackaging::DWFContentPresentationReader;

public:
    // Owns a section that has no owner. Any other is observed, and gets its content manager back in the end.
    // REQUIRES: `section` is not null.
    explicit DWFXProtectedSection(DWFSection* section);
    ~DWFXProtectedSection() override;

    // DWFIllegalStateException after an observed section has been deleted.
    DWFSection& section() const;
    // The section behind a wrapper, and any other section itself.
    static DWFSection& Unwrap(DWFSection& section);

    const DWFString& name() const override { return section().name(); }
    void rename(const DWFString& suffix) override;
    const DWFString& title() const override { return section().title(); }
    void setTitle(const DWFString& title) override { section().setTitle(title); }
    const DWFString& objectID() const override { return section().objectID(); }
    double version() const override { return section().version(); }
    double plotOrder() const override { return section().plotOrder(); }
    void setPlotOrder(double order) override { section().setPlotOrder(order); }
    const DWFPackaging::DWFSource& source() const override { return section().source(); }
    void setSource(const DWFPackaging::DWFSource& source) override { section().setSource(source); }

    const DWFString& label() const override { return section().label(); }
    void setLabel(const DWFString& label) override { section().setLabel(label); }
    void setLabelIconResource(DWFResource* icon) override { section().setLabelIconResource(icon); }
    const DWFString& labelIconResourceID() const override { return section().labelIconResourceID(); }
    void setLabelIconResourceID(const DWFString& id) override { section().setLabelIconResourceID(id); }
    const DWFString& initialURI() const override { return section().initialURI(); }
    void setInitialURI(const DWFString& uri) override { section().setInitialURI(uri); }

    tPublishOptions publishOptions() const override { return section().publishOptions(); }
    void setPublishOptions(const tPublishOptions& options) override { section().setPublishOptions(options); }
    std::unique_ptr<DWFPackaging::DWFInterface> buildInterface() const override { return section().buildInterface(); }
    DWFPackaging::DWFContentManager* contentManager() const override { return section().contentManager(); }
    void setContentManager(DWFPackaging::DWFContentManager* manager) override { section().setContentManager(manager); }

    DWFResource* readDescriptor(DescriptorReader* reader = nullptr) override {
        return section().readDescriptor(reader);
    }
    void readDescriptor(DescriptorReader& reader, DWFResource& resource) override {
        section().readDescriptor(reader, resource);
    }
    void readDescriptor(DescriptorReader& reader, DWFInputStream& stream) override {
        section().readDescriptor(reader, stream);
    }

    DWFContent* getContentDefinition(DWFResource* resource, ContentReader* filter, bool load) override {
        return section().getContentDefinition(resource, filter, load);
    }
    void getContentDefinition(tContentMap& contents, ContentReader* filter, bool load) override {
        section().getContentDefinition(contents, filter, load);
    }
    DWFCore::IteratorPtr<DWFContent*> getContentDefinition(ContentReader* filter = nullptr, bool load = true) override {
        return section().getContentDefinition(filter, load);
    }
    void getContentDefinition(ContentReader& reader, DWFResource* resource = nullptr) override {
        section().getContentDefinition(reader, resource);
    }
    void getContentDefinition(ContentReader& reader, DWFInputStream& stream) override {
        section().getContentDefinition(reader, stream);
    }

    void getResourceContentMapping(tContentMapping& mapping) const override {
        section().getResourceContentMapping(mapping);
    }
    void updateResourceContentMapping(DWFResource* resource, const DWFString& from, const DWFString& to) override {
        section().updateResourceContentMapping(resource, from, to);
    }
    void updateResourceContentMapping(const DWFString& objectID, const DWFString& from, const DWFString& to) override {
        section().updateResourceContentMapping(objectID, from, to);
    }

    Definition getObjectDefinition() override;
    Definition getObjectDefinition(DefinitionReader* filter, DWFResource* resource = nullptr) override;
    void getObjectDefinition(DefinitionReader& reader, DWFResource* resource = nullptr) override {
        section().getObjectDefinition(reader, resource);
    }
    void getObjectDefinition(DefinitionReader& reader, DWFInputStream& stream) override {
        section().getObjectDefinition(reader, stream);
    }

    void readContentPresentations() override { section().readContentPresentations(); }
    void readContentPresentations(PresentationReader* filter, DWFResource* resource) override {
        section().readContentPresentations(filter, resource);
    }
    void readContentPresentations(PresentationReader& reader, DWFResource* resource = nullptr) override {
        section().readContentPresentations(reader, resource);
    }
    void readContentPresentations(PresentationReader& reader, DWFInputStream& stream) override {
        section().readContentPresentations(reader, stream);
    }

    DWFResource* addResource(DWFResource* resource, bool own, bool replace = true, bool deleteReplacedIfOwned = true,
                             DWFResource* parent = nullptr) override {
        return section().addResource(resource, own, replace, deleteReplacedIfOwned, parent);
    }
    std::unique_ptr<ResourceIterator> removeResourcesByRole(const DWFString& role, bool deleteIfOwned) override {
        return section().removeResourcesByRole(role, deleteIfOwned);
    }

    void parseAttributeList(const char** attributes) override { section().parseAttributeList(attributes); }
    using DWFSection::parseAttributeList;
    void serializeXML(DWFCore::DWFXMLSerializer& serializer, unsigned flags) override {
        section().serializeXML(serializer, flags);
    }
    bool writesDescriptorRoot() const override { return section().writesDescriptorRoot(); }

private:
    DWFCore::DWFHeldPtr<DWFSection> m_section;
};
