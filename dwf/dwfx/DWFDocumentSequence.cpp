/*
 * Writes a root element with one reference for each held document, in list order. Manifest URIs
 * that were read are kept apart and are not written back.
 */
#include "dwf/dwfx/DWFDocumentSequence.h"

#include "dwf/opc/XMLStream.h"

namespace DWFPackaging {

void DWFXDWFDocumentSequence::serializeXML(DWFXMLSerializer& serializer) {
    startDocument(serializer, DWFXXML::Element::DWFDocumentSequence, DWFXXML::kNamespace);
    for (const DWFXDWFDocument* document : documents()) {
        serializer.startElement(DWFXXML::Element::ManifestReference);
        serializer.addAttribute(DWFXXML::Attribute::Source, document->uri());
        serializer.endElement();
    }
    serializer.endElement();
}

}  // namespace DWFPackaging
