#include "dwf/xps/FixedDocument.h"

#include "dwf/opc/XMLStream.h"
#include "dwf/xps/XML.h"

namespace DWFPackaging {

using namespace DWFCore;
using namespace XPSXML;

void XPSFixedDocument::serializeXML(DWFXMLSerializer& serializer) {
    startDocument(serializer, Element::FixedDocument, kNamespace);
    for (const XPSFixedPage* page : fixedPages()) {
        serializer.startElement(Element::PageContent);
        serializer.addAttribute(Attribute::Source, page->uri());
        if (page->width() > 0) serializer.addAttribute(Attribute::Width, page->width());
        if (page->height() > 0) serializer.addAttribute(Attribute::Height, page->height());
        serializer.endElement();
    }
    serializer.endElement();
}

void XPSFixedDocumentSequence::serializeXML(DWFXMLSerializer& serializer) {
    startDocument(serializer, Element::FixedDocumentSequence, kNamespace);
    for (const XPSFixedDocument* document : fixedDocuments()) {
        serializer.startElement(Element::DocumentReference);
        serializer.addAttribute(Attribute::Source, document->uri());
        serializer.endElement();
    }
    serializer.endElement();
}

}  // namespace DWFPackaging
