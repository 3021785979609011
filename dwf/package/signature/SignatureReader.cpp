/*
 * Turns the events of an XML parser into calls of the provide methods, which a derived class
 * overrides to keep what it needs. Start tags deliver attributes and open the X.509 objects; text
 * is gathered until the next end tag, which delivers it or stores it in the object or key under
 * construction. Composite values grow from depth 4 inwards: endField() fills them, endItem()
 * completes them, and X509Data goes out at depth 2. onReset() drops whatever is half built.
 */
#include "dwf/package/signature/SignatureReader.h"

#include "dwf/package/reader/Cost.h"
#include "dwfcore/limits.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

using Reader = DWFSignatureReader;

constexpr std::string_view kPrefixes[] = {Prefix::dwf, Prefix::Signatures};

// Null for any other name.
std::unique_ptr<X509TextItem> makeTextItem(std::string_view name) {
    if (name == Element::X509SKI) return std::make_unique<X509SKI>();
    if (name == Element::X509SubjectName) return std::make_unique<X509SubjectName>();
    if (name == Element::X509Certificate) return std::make_unique<X509Certificate>();
    if (name == Element::X509CRL) return std::make_unique<X509CRL>();
    return nullptr;
}

}  // namespace

DWFSignatureReader::DWFSignatureReader(DWFPackageReader* reader, unsigned providerFlags)
    : DWFXMLReader(kPrefixes), m_packageReader(reader), m_flags(providerFlags) {}

void Reader::onStartElement(std::string_view name, const char** list) {
    // Charged before anything else happens, so the cost is counted for elements that are passed
    // over too.
    budgetShare().spend(costOfElement(name, list));
    const XMLAttributes attributes(list);
    // Depth counts the elements around this one: Signature is at 0, SignedInfo at 1, Reference at
    // 2 and its DigestMethod at 3.
    const auto is = [&](unsigned level, const char* element) { return depth() == level && name == element; };

    if (is(0, Element::Signature)) {
        const char* const id = attributes.find(Attribute::id);
        // The flag governs the id alone; the calls below do not consult m_flags.
        if (id && (m_flags & eProvideSignatureID)) _provide(&Reader::provideSignatureID, id);
    } else if (is(2, Element::SignatureMethod)) {
        _provide(&Reader::provideSignatureMethod, DWFString(attributes.find(Attribute::Algorithm)));
    } else if (is(2, Element::Reference)) {
        _provide(&Reader::provideReference, DWFString(attributes.find(Attribute::uri)));
    } else if (is(3, Element::DigestMethod)) {
        _provide(&Reader::provideDigestMethod, DWFString(attributes.find(Attribute::Algorithm)));
    } else if (is(2, Element::X509Data)) {
        m_x509Data = std::make_unique<X509Data>();
    } else if (is(3, Element::X509IssuerSerial)) {
        m_issuerSerial = std::make_unique<X509IssuerSerial>();
    }
}

void Reader::onText(std::string_view text) {
    budgetShare().spend(text.size() * DWFCore::limits::kKeptTextCost);
    // Appended, as a parser may deliver one text in several pieces.
    m_text += text;
}

void Reader::onEndElement(std::string_view name) {
    // Taken at every end tag, known or not, so that the text of one element cannot run into the
    // next. The depth here is the same as at the matching start tag.
    const DWFString text = std::exchange(m_text, {});
    switch (depth()) {
        case 0:
            // The flags given to the constructor end with the first root element; from the next
            // document on, everything is provided.
            m_flags = eProvideAll;
            setResourceObjectID({});
            break;
        case 1:
            if (name == Element::SignatureValue) _provide(&Reader::provideSignatureValue, text);
            break;
        case 2:
            if (name == Element::X509Data) _provideBuilt(&Reader::provideX509Data, std::move(m_x509Data));
            if (name == Element::KeyName) _provide(&Reader::provideKeyName, text);
            break;
        case 3: endItem(name, text); break;
        case 4: endField(name, text); break;
    }
}

void Reader::endItem(std::string_view name, const DWFString& text) {
    if (name == Element::DigestValue) {
        _provide(&Reader::provideDigestValue, text);
    } else if (name == Element::RSAKeyValue) {
        // Handing the key over also empties the member, so a later key that lacks a field does not
        // inherit it from this one. The DSA key works the same way.
        _provide(&Reader::provideRSAKeyValue, std::exchange(m_rsaKey, {}));
    } else if (name == Element::DSAKeyValue) {
        _provide(&Reader::provideDSAKeyValue, std::exchange(m_dsaKey, {}));
    } else if (name == Element::X509IssuerSerial) {
        // An item is released only when there is an X509Data to take it; otherwise the unique_ptr
        // keeps it.
        if (m_x509Data) m_x509Data->addItem(m_issuerSerial.release());
    } else if (auto item = makeTextItem(name); item && m_x509Data) {
        item->setValue(text);
        m_x509Data->addItem(item.release());
    }
}

// Runs for each element that ends at depth 4. The RSA and DSA fields have distinct names, so one
// table serves both keys; a repeated field overwrites the earlier one.
void Reader::endField(std::string_view name, const DWFString& text) {
    if (m_issuerSerial && name == Element::X509IssuerName) m_issuerSerial->setIssuerName(text);
    if (m_issuerSerial && name == Element::X509SerialNumber) m_issuerSerial->setSerialNumberText(text);

    const std::pair<std::string_view, DWFString*> keyFields[] = {{Element::Modulus, &m_rsaKey.Modulus},
                                                                 {Element::Exponent, &m_rsaKey.Exponent},
                                                                 {Element::P, &m_dsaKey.P},
                                                                 {Element::Q, &m_dsaKey.Q},
                                                                 {Element::G, &m_dsaKey.G},
                                                                 {Element::Y, &m_dsaKey.Y},
                                                                 {Element::J, &m_dsaKey.J},
                                                                 {Element::Seed, &m_dsaKey.Seed},
                                                                 {Element::PgenCounter, &m_dsaKey.PgenCounter}};
    for (const auto& [element, field] : keyFields)
        if (name == element) *field = text;
}

// m_flags is left out on purpose of the reset: if the root never closed, the constructor's flags
// still hold for the next document.
void Reader::onReset() {
    m_text.clear();
    m_rsaKey = {};
    m_dsaKey = {};
    m_x509Data.reset();
    m_issuerSerial.reset();
}

}  // namespace DWFPackaging
