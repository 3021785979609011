#pragma once

// Reads a document in the vocabulary of XML Signature, and keeps nothing. Elements are known by name and depth; all
// others are passed over. The text of an element is all that has come since the last end tag, so the indentation in
// front of its start tag is part of it. Not thread-safe.

#include <memory>
#include <string>

#include "dwf/package/XMLSerializable.h"
#include "dwf/package/content/ResourceFilterChain.h"
#include "dwf/package/signature/X509Data.h"

namespace DWFPackaging {

class DWFPackageReader;

class DWFSignatureReader : public DWFXMLReader, public ResourceFilterChain<DWFSignatureReader> {
public:
    enum ProviderFlags : unsigned { eProvideSignatureID = 0x01, eProvideAll = 0xFF };

    // All in Base64.
    struct tRSAKeyValue {
        DWFString Modulus, Exponent;
    };
    struct tDSAKeyValue {
        DWFString P, Q, G, Y, J, Seed, PgenCounter;
    };

    // The flags hold for the first document.
    explicit DWFSignatureReader(DWFPackageReader* reader = nullptr, unsigned providerFlags = eProvideAll);

    // A missing attribute is provided as an empty text; only a missing id is not provided at all.
    virtual const char* provideSignatureID(const char* id) { return id; }
    virtual DWFString provideReference(const DWFString& uri) { return uri; }
    virtual DWFString provideSignatureMethod(const DWFString& algorithm) { return algorithm; }
    virtual DWFString provideSignatureValue(const DWFString& value) { return value; }
    // It belongs to the receiver.
    virtual X509Data* provideX509Data(X509Data* data) { return data; }
    virtual DWFString provideDigestMethod(const DWFString& algorithm) { return algorithm; }
    virtual DWFString provideDigestValue(const DWFString& value) { return value; }
    virtual tRSAKeyValue provideRSAKeyValue(const tRSAKeyValue& key) { return key; }
    virtual tDSAKeyValue provideDSAKeyValue(const tDSAKeyValue& key) { return key; }
    virtual DWFString provideKeyName(const DWFString& name) { return name; }

protected:
    void onStartElement(std::string_view name, const char** attributes) override;
    void onEndElement(std::string_view name) override;
    void onText(std::string_view text) override;
    void onReset() override;

    DWFPackageReader* m_packageReader;

private:
    void endItem(std::string_view name, const DWFString& text);
    void endField(std::string_view name, const DWFString& text);

    unsigned m_flags;
    std::string m_text;
    tRSAKeyValue m_rsaKey;
    tDSAKeyValue m_dsaKey;
    std::unique_ptr<X509Data> m_x509Data;
    std::unique_ptr<X509IssuerSerial> m_issuerSerial;
};

}  // namespace DWFPackaging
