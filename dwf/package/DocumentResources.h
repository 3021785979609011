#pragma once

// The resources whose bytes are XML documents of the content model.

#include <optional>

#include "dwf/package/Resource.h"
#include "dwf/presentation/ContentPresentationDocument.h"

namespace DWFPackaging {

class DWFContent;

// A resource that writes its document anew once the stored one is out of date. An attached stream goes before both.
class GeneratedResource : public DWFResource {
public:
    using DWFResource::DWFResource;

    // Never caches. A generated stream owns its bytes.
    std::unique_ptr<DWFInputStream> getInputStream(bool cache = false) override;
    // What is attached or stored, however out of date. Null when there is neither.
    virtual std::unique_ptr<DWFInputStream> storedStream() { return DWFResource::getInputStream(false); }

protected:
    virtual bool isOutOfDate() = 0;
    virtual std::string generate() = 0;
    // This resource's serializeXML() as a document.
    std::string serialized(DWFUUID& ids, unsigned flags);

    void measure() override;
    // Neither properties nor relationships are written.
    void writeChildren(DWFXMLSerializer&, unsigned) override {}

private:
    bool mustGenerate();
};

// The instances that one section makes of the objects in a content. The resource takes ownership of that content, and
// when it dies hands it back to the content manager, if that still holds it.
class DWFSectionContentResource : public GeneratedResource {
public:
    // For reading: parseAttributeList() finds the content through the reader's manifest.
    explicit DWFSectionContentResource(DWFPackageReader* reader);
    // For writing. REQUIRES: the content belongs to a content manager.
    explicit DWFSectionContentResource(DWFContent* content);
    ~DWFSectionContentResource() override;

    // Null before it is bound and after it has died.
    DWFContent* content() const { return m_content.get(); }
    static const DWFString& version();

    // The instances follow to the new id.
    void setObjectID(const DWFString& id) override;
    // The instances follow to another content, which is only observed. Nothing happens once the former one has died.
    void moveTo(DWFContent& content);

    std::unique_ptr<DWFInputStream> storedStream() override;

    void parseAttributeList(const char** attributes) override;
    using DWFResource::parseAttributeList;
    // Under eSectionContent writes the document itself.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    bool isOutOfDate() override;
    std::string generate() override;

private:
    DWFContent& boundContent() const;

    DWFHeldPtr<DWFContent> m_content;
    DWFHeldList<DWFContent> m_formerContents;  // other resources may still need one that this owns
    std::optional<std::string> m_carried;      // the instances as the former content had them, where they differed
};

// For any resource of the role "content definition". That of a global section is a plain one, which knows no content.
// Sees to it that the resource gives its instances as they are in `content` now.
void refreshInstances(DWFResource& resource, DWFContent& content);
// Lets `content` have the instances from now on. REQUIRES: they were refreshed from the former content.
void moveInstances(DWFResource& resource, DWFContent& content);

// A presentations document of a section. It is empty until DWFSection::readContentPresentations() fills it.
// Once it has held a presentation, it writes what it holds in place of what is stored.
class DWFContentPresentationResource : public GeneratedResource, public DWFContentPresentationDocument {
public:
    explicit DWFContentPresentationResource(DWFPackageReader* reader) : GeneratedResource(reader) {}
    explicit DWFContentPresentationResource(const DWFString& role);

    // Reads the stored presentations first, if that is still to do. When that fails, the new one is not taken.
    void addPresentation(DWFContentPresentation* presentation, bool own = true) override;
    bool hasHeldPresentations() const { return m_hasHeldPresentations; }
    // A prefix that is recorded already is a DWFUnexpectedException.
    const DWFXMLNamespace& addNamespace(const DWFString& prefix, const DWFString& xmlns) override;
    // Under ePresentations writes the document itself.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    void keep(DWFContentPresentation* presentation) override;
    bool isOutOfDate() override { return m_hasHeldPresentations; }
    std::string generate() override;
    const char* elementName() const override { return DWFXML::Element::ContentPresentationResource; }

private:
    NamespaceTable m_namespaces;
    bool m_hasHeldPresentations = false;
};

// A signature document. Only descriptors list it, the manifest does not.
class DWFSignatureResource : public DWFResource {
public:
    explicit DWFSignatureResource(DWFPackageReader* reader) : DWFResource(reader) {}
    DWFSignatureResource();

    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    const char* elementName() const override { return DWFXML::Element::SignatureResource; }
};

}  // namespace DWFPackaging
