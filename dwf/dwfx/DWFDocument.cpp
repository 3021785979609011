/*
 * Writes the XML of three kinds of DWFx part by handing the serializer to the object each one
 * wraps, with a flag that says which form is wanted. The document also swaps its property parts
 * here. The wrapped objects are plain pointers that are read when serializing, so later changes to
 * them show up in the output.
 */
#include "dwf/dwfx/DWFDocument.h"

#include "dwf/package/content/Content.h"
#include "dwf/presentation/ContentPresentationDocument.h"

namespace DWFPackaging {

// Null is accepted here and gives an empty name. The error comes when the part is serialized.
DWFXContentPart::DWFXContentPart(DWFContent* content)
    : OPCXMLPart(content ? content->getHRef() : DWFString()), m_content(content) {}

void DWFXContentPart::serializeXML(DWFXMLSerializer& serializer) {
    // Checked before the header, so a part without content emits nothing.
    if (!m_content) throw DWFNullPointerException(u"The content pointer cannot be null in a content part.");
    serializer.emitXMLHeader();
    m_content->serializeXML(serializer, DWFXMLSerializable::eContent);
}

DWFXDocumentPresentationsPart::DWFXDocumentPresentationsPart(DWFPackageContentPresentations* presentations)
    : OPCXMLPart(presentations ? presentations->href() : DWFString()), m_presentations(presentations) {}

void DWFXDocumentPresentationsPart::serializeXML(DWFXMLSerializer& serializer) {
    if (!m_presentations)
        throw DWFNullPointerException(u"The presentations pointer cannot be null in a presentations part.");
    serializer.emitXMLHeader();
    m_presentations->serializeXML(serializer, DWFXMLSerializable::ePresentations);
}

void DWFXDWFDocument::setDWFProperties(DWFXDWFProperties* part, bool own) {
    // Refused before `succeed`, so the former part stays in place with its relationships.
    if (!part) throw DWFNullPointerException(u"A valid DWF properties part must be provided");
    m_dwfProperties.succeed(part, own);
}

void DWFXDWFDocument::setCustomProperties(DWFXCustomProperties* part, bool own) {
    if (!part) throw DWFNullPointerException(u"A valid custom properties part must be provided");
    m_customProperties.succeed(part, own);
}

void DWFXDWFDocument::serializeXML(DWFXMLSerializer& serializer) {
    // The constructor stores the manifest unchecked, so null is caught here.
    if (!m_manifest) throw DWFNullPointerException(u"The manifest pointer cannot be null in the DWFDocument.");
    serializer.emitXMLHeader();
    m_manifest->serializeXML(serializer, DWFXMLSerializable::eManifest);
}

}  // namespace DWFPackaging
