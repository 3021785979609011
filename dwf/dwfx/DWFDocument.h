#pragma once

// The manifest part of a DWFx package, from which all DWF data hangs, and the parts of contents and presentations.
// Children are held as PartContainer.h describes. REQUIRES: what a part writes outlives it. Not thread-safe.

#include "dwf/dwfx/DWFSection.h"
#include "dwf/dwfx/reader/CustomProperties.h"
#include "dwf/dwfx/reader/DWFProperties.h"
#include "dwf/package/Manifest.h"

namespace DWFPackaging {

// Named by the content's href.
class DWFXContentPart : public OPCXMLPart {
public:
    explicit DWFXContentPart(DWFContent* content);

    DWFContent* content() const { return m_content; }
    void serializeXML(DWFXMLSerializer& serializer) override;

private:
    DWFContent* m_content;
};

// Named by the href of the presentations.
class DWFXDocumentPresentationsPart : public OPCXMLPart {
public:
    explicit DWFXDocumentPresentationsPart(DWFPackageContentPresentations* presentations);

    DWFPackageContentPresentations* presentations() const { return m_presentations; }
    void serializeXML(DWFXMLSerializer& serializer) override;

private:
    DWFPackageContentPresentations* m_presentations;
};

class DWFXDWFDocument : public OPCXMLPart {
public:
    explicit DWFXDWFDocument(DWFManifest* manifest) : OPCXMLPart(u"manifest.xml"), m_manifest(manifest) {}

    DWFManifest* manifest() const { return m_manifest; }
    DWFXDWFProperties* dwfProperties() const { return m_dwfProperties.get(); }
    DWFXCustomProperties* customProperties() const { return m_customProperties.get(); }
    const DWFHeldList<DWFXContentPart>& contentParts() const { return m_contents.list(); }
    DWFXDocumentPresentationsPart* documentPresentationsPart() const { return m_presentations.get(); }
    const DWFHeldList<DWFXDWFSection>& sections() const { return m_sections.list(); }

    // The part takes over the relationships of the former one, which is deleted if it was owned.
    virtual void setDWFProperties(DWFXDWFProperties* part, bool own);
    virtual void setCustomProperties(DWFXCustomProperties* part, bool own);

    // Null is ignored.
    void addContentPart(DWFXContentPart* part, bool own) { m_contents.add(part, own); }
    void addSection(DWFXDWFSection* part, bool own) { m_sections.add(part, own); }
    // The former part is deleted if it was owned.
    void setDocumentPresentationsPart(DWFXDocumentPresentationsPart* part, bool own) { m_presentations.set(part, own); }

    // False when there is no such part. It is not deleted.
    bool removeContentPart(DWFXContentPart* part) { return m_contents.remove(part); }
    bool removeDocumentPresentationsPart() { return m_presentations.exchange(nullptr, false) != nullptr; }

    void serializeXML(DWFXMLSerializer& serializer) override;

private:
    DWFManifest* m_manifest;
    OPCChildPart<DWFXDWFProperties> m_dwfProperties{*this, DWFXXML::Relationship::DWFProperties};
    OPCChildPart<DWFXCustomProperties> m_customProperties{*this, DWFXXML::Relationship::CustomProperties};
    OPCChildParts<DWFXContentPart> m_contents{*this, DWFXXML::Relationship::Content};
    OPCChildPart<DWFXDocumentPresentationsPart> m_presentations{*this, DWFXXML::Relationship::DocumentPresentations};
    OPCChildParts<DWFXDWFSection> m_sections{*this, DWFXXML::Relationship::Section};
};

}  // namespace DWFPackaging
