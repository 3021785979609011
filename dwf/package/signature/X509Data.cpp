/*
 * Holds the X.509 part of a signature's key information and writes it as XML. X509Data keeps a
 * list of items and lets each write itself; the text items share one method and differ only in
 * element name and in what happens when they are empty.
 */
#include "dwf/package/signature/X509Data.h"

#include "dwf/package/XML.h"
#include "dwfcore/NumberText.h"

namespace DWFPackaging {

using namespace DWFCore;
namespace Element = DWFXML::Element;

void writeTextElement(DWFXMLSerializer& serializer, const char* name, const DWFString& prefix, const DWFString& text) {
    serializer.startElement(name, prefix);
    serializer.addCData(text);
    serializer.endElement();
}

void X509IssuerSerial::serializeXML(DWFXMLSerializer& serializer, const DWFString& prefix) {
    serializer.startElement(Element::X509IssuerSerial, prefix);
    writeTextElement(serializer, Element::X509IssuerName, prefix, m_issuerName);
    // The stored text is written, not the parsed number, so a serial number beyond 32 bits, such
    // as 12345678901, comes out unchanged.
    writeTextElement(serializer, Element::X509SerialNumber, prefix, m_serialNumber);
    serializer.endElement();
}

int32_t X509IssuerSerial::serialNumber() const { return parseDecimal32(m_serialNumber.utf8()); }

void X509IssuerSerial::setSerialNumber(int32_t number) { m_serialNumber = std::to_string(number); }

void X509TextItem::serializeXML(DWFXMLSerializer& serializer, const DWFString& prefix) {
    if (!m_value.empty() || m_whenEmpty == WhenEmpty::Write) writeTextElement(serializer, m_element, prefix, m_value);
}

// SKI and CRL are written even when empty, while an empty subject name or certificate leaves no
// element.
X509SKI::X509SKI() : X509TextItem(Element::X509SKI, WhenEmpty::Write) {}
X509SubjectName::X509SubjectName() : X509TextItem(Element::X509SubjectName, WhenEmpty::LeaveOut) {}
X509Certificate::X509Certificate() : X509TextItem(Element::X509Certificate, WhenEmpty::LeaveOut) {}
X509CRL::X509CRL() : X509TextItem(Element::X509CRL, WhenEmpty::Write) {}

// Lists the items present at the time of the call. They still belong to this object, so the
// pointers must not be used after it is gone.
IteratorPtr<X509DataItem*> X509Data::items() const {
    auto items = std::make_unique<DWFCachingIterator<X509DataItem*>>();
    for (const auto& item : m_items) items->add(item.get());
    return items;
}

void X509Data::serializeXML(DWFXMLSerializer& serializer, const DWFString& prefix) {
    // Only an empty list suppresses the element. A list holding just an empty certificate still
    // writes X509Data, with nothing inside.
    if (m_items.empty()) return;
    serializer.startElement(Element::X509Data, prefix);
    for (const auto& item : m_items)
        if (item) item->serializeXML(serializer, prefix);
    serializer.endElement();
}

}  // namespace DWFPackaging
