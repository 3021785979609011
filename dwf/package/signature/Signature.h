#pragma once

// One signature document: digests of parts of a package, a signature over those, and a hint at the key. To check it:
//
//     const bool intact = signature.validateSignedInfo(&key) && signature.validateReferences(&reader);
//
// All digests and signatures come from the engines of DWFCryptoEngineProvider, of which this library brings none. What
// is signed is the "SignedInfo" element as this class writes it, not the bytes that were read. Not thread-safe.

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "dwf/package/signature/SignatureReader.h"
#include "dwfcore/DigestStream.h"

namespace DWFPackaging {

class DWFSignature : public DWFSignatureReader {
public:
    // Bytes, kept as the Base64 text that stands in the document.
    class Base64Value {
    public:
        explicit Base64Value(DWFString value = {}) : m_value(std::move(value)) {}
        virtual ~Base64Value() = default;

        const DWFString& value() const { return m_value; }
        void setValue(const DWFString& value) { m_value = value; }
        std::string valueBytes() const;
        void setValueBytes(const void* bytes, size_t count);

    private:
        DWFString m_value;
    };
    class DigestValue : public Base64Value {
    public:
        using Base64Value::Base64Value;
    };
    class SignatureValue : public Base64Value {
    public:
        using Base64Value::Base64Value;
    };

    // One signed part.
    class Reference {
    public:
        explicit Reference(DWFString uri = {}) : m_uri(std::move(uri)) {}
        virtual ~Reference() = default;

        const DWFString& uri() const { return m_uri; }
        void setURI(const DWFString& uri) { m_uri = uri; }
        // Null when there is none.
        DigestValue* digestValue() const { return m_digest.get(); }
        // Takes ownership.
        void setDigestValue(DigestValue* digest);
        // A second time is a DWFInvalidArgumentException.
        void setSignature(DWFSignature* signature);

    private:
        DWFString m_uri;
        DWFSignature* m_signature = nullptr;
        std::unique_ptr<DigestValue> m_digest;
    };

    class DigestMethod {
    public:
        virtual ~DigestMethod() = default;

        virtual DWFString algorithmURI() const = 0;
        virtual int digestEngineID() const = 0;
        // A stream that digests what passes. Without an engine a DWFInvalidTypeException, and nothing is taken over.
        virtual std::unique_ptr<DWFDigestOutputStream> chainOutputStream(DWFOutputStream* target, bool own) const;
        virtual std::unique_ptr<DWFDigestInputStream> chainInputStream(DWFInputStream* source, bool own) const;
    };
    class DigestMethodSHA1 : public DigestMethod {
    public:
        DWFString algorithmURI() const override { return u"http://www.w3.org/2000/09/xmldsig#sha1"; }
        int digestEngineID() const override { return DWFCryptoEngineProvider::eSHA1; }
    };
    class DigestMethodMD5 : public DigestMethod {
    public:
        DWFString algorithmURI() const override { return u"http://www.w3.org/2001/04/xmldsig-more#md5"; }
        int digestEngineID() const override { return DWFCryptoEngineProvider::eMD5; }
    };

    class SignatureMethod {
    public:
        virtual ~SignatureMethod() = default;

        virtual DWFString algorithmURI() const = 0;
        // Made on first use. Null when there is no such engine.
        virtual DWFAsymmetricAlgorithm* algorithm();
        // A null argument and a missing engine are DWFInvalidArgumentExceptions. Only the public key may be null.
        virtual void signDigest(const DigestValue* digest, const DigestMethod* method, DWFCryptoKey* privateKey,
                                SignatureValue* signature);
        virtual bool verifyDigest(const DigestValue* digest, const DigestMethod* method, DWFCryptoKey* publicKey,
                                  const SignatureValue* signature);

    protected:
        virtual std::unique_ptr<DWFAsymmetricAlgorithm> _createAlgorithm() = 0;

    private:
        std::unique_ptr<DWFAsymmetricAlgorithm> m_algorithm;
    };
    class SignatureMethodDSA : public SignatureMethod {
    public:
        DWFString algorithmURI() const override { return u"http://www.w3.org/2000/09/xmldsig#dsa-sha1"; }

    protected:
        std::unique_ptr<DWFAsymmetricAlgorithm> _createAlgorithm() override;
    };
    class SignatureMethodRSA : public SignatureMethod {
    public:
        DWFString algorithmURI() const override { return u"http://www.w3.org/2000/09/xmldsig#rsa-sha1"; }

    protected:
        std::unique_ptr<DWFAsymmetricAlgorithm> _createAlgorithm() override;
    };

    // Each of these three is null when the document has none, or names an algorithm that is not known.
    DigestMethod* digestMethod() const { return m_digestMethod.get(); }
    SignatureMethod* signatureMethod() const { return m_signatureMethod.get(); }
    SignatureValue* signatureValue() const { return m_signatureValue.get(); }
    const std::vector<std::unique_ptr<Reference>>& references() const { return m_references; }
    const std::vector<std::unique_ptr<X509Data>>& x509Data() const { return m_x509Data; }
    const DWFString& keyName() const { return m_keyName; }

    // All take ownership, and the setters delete what they replace.
    void addReference(Reference* reference);
    void addX509Data(X509Data* data);
    void setDigestMethod(DigestMethod* method);
    void setSignatureMethod(SignatureMethod* method);
    void setSignatureValue(SignatureValue* value);

    // The digest that is signed. Without a digest method `digest` stays as it is.
    void digestSignedInfo(DigestValue& digest, const DWFString& prefix = {});
    // DWFInvalidArgumentException without signature value, digest method or signature method.
    bool validateSignedInfo(DWFCryptoKey* publicKey);
    // Whether every part has its digest. One that is missing has not, or throws as DWFPackageReader::extract() does.
    // DWFInvalidArgumentException without a digest method.
    bool validateReferences(DWFPackageReader* reader);

    // Writes the whole document, every element with `prefix`.
    void serializeXML(DWFXMLSerializer& serializer, const DWFString& prefix = {});

    DWFString provideReference(const DWFString& uri) override;
    DWFString provideSignatureMethod(const DWFString& algorithm) override;
    DWFString provideSignatureValue(const DWFString& value) override;
    X509Data* provideX509Data(X509Data* data) override;
    // The first that is known holds for all references.
    DWFString provideDigestMethod(const DWFString& algorithm) override;
    // For the reference that was provided last. DWFInvalidArgumentException before the first.
    DWFString provideDigestValue(const DWFString& value) override;
    DWFString provideKeyName(const DWFString& name) override { return m_keyName = name; }

private:
    // What the signature held when the document began that is being read. One that breaks off leaves nothing behind.
    struct Before {
        size_t references;
        size_t x509Data;
        bool hadDigestMethod;
        DWFString keyName;
        // Only once the document has replaced them.
        std::optional<std::unique_ptr<SignatureMethod>> signatureMethod = {};
        std::optional<std::unique_ptr<SignatureValue>> signatureValue = {};
    };

    void onStartElement(std::string_view name, const char** attributes) override;
    void onEndElement(std::string_view name) override;
    void onReset() override;

    void writeSignedInfo(DWFXMLSerializer& serializer, const DWFString& prefix) const;
    void writeKeyInfo(DWFXMLSerializer& serializer, const DWFString& prefix) const;
    bool isIntact(const Reference& reference, DWFPackageReader& reader) const;

    std::vector<std::unique_ptr<Reference>> m_references;
    Reference* m_activeReference = nullptr;
    std::unique_ptr<DigestMethod> m_digestMethod;
    std::unique_ptr<SignatureMethod> m_signatureMethod;
    std::unique_ptr<SignatureValue> m_signatureValue;
    std::vector<std::unique_ptr<X509Data>> m_x509Data;
    DWFString m_keyName;
    std::optional<Before> m_before;
};

}  // namespace DWFPackaging
