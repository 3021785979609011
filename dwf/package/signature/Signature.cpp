/*
 * Holds an XML signature over parts of a package, writes it out and checks it. While a document is
 * read, the provide methods fill the references, methods, signature value and key data, and a
 * snapshot allows a document that breaks off to be undone. Checking has two halves:
 * validateSignedInfo() writes SignedInfo anew into a digest and has the signature method verify
 * it, while validateReferences() digests the referenced parts as the package reader delivers them.
 * serializeXML() and the digest share writeSignedInfo(), so stored and signed content come from
 * the same code. One digest method serves SignedInfo and the references alike.
 */
#include "dwf/package/signature/Signature.h"

#include <algorithm>

#include "dwf/package/reader/PackageReader.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

constexpr char kNamespace[] = "http://www.w3.org/2000/09/xmldsig#";
constexpr size_t kFirstSignatureBytes = 256;

// Reports all bytes as written, so digestSignedInfo() can run the serializer's output through a
// digest without keeping it.
class _NullOutputStream : public DWFOutputStream {
public:
    void flush() override {}
    size_t write(const void*, size_t bytes) override { return bytes; }
};

// Null when there is no such engine, or it is of another kind.
template <class Engine>
std::unique_ptr<Engine> createEngine(int id) {
    std::unique_ptr<DWFCryptoEngine> engine(DWFCryptoEngineProvider::CreateEngine(id));
    // The cast is tested while the unique_ptr still owns the engine, so one of the wrong kind is
    // deleted on return.
    if (!dynamic_cast<Engine*>(engine.get())) return nullptr;
    return std::unique_ptr<Engine>(static_cast<Engine*>(engine.release()));
}

// The default argument is evaluated where the call stands, so the exception names the calling
// chain method and not this helper.
std::unique_ptr<DWFDigest> createDigest(int id, std::source_location caller = std::source_location::current()) {
    if (auto engine = createEngine<DWFDigest>(id)) return engine;
    throw DWFInvalidTypeException(u"The cryptoengine provider did not return an engine with a digest interface",
                                  caller);
}

// The one of two methods that has this algorithm; null when neither has.
template <class Method, class First, class Second>
std::unique_ptr<Method> methodFor(const DWFString& algorithm) {
    if (First().algorithmURI() == algorithm) return std::make_unique<First>();
    if (Second().algorithmURI() == algorithm) return std::make_unique<Second>();
    return nullptr;
}

// Without a method the element is still written, just without its Algorithm attribute.
template <class Method>
void writeMethod(DWFXMLSerializer& serializer, const char* name, const DWFString& prefix, const Method& method) {
    serializer.startElement(name, prefix);
    if (method) serializer.addAttribute(Attribute::Algorithm, method->algorithmURI());
    serializer.endElement();
}

template <class T>
void replace(std::unique_ptr<T>& held, T* object) {
    // Setting the object that is already held must do nothing: reset() would delete it and keep a
    // pointer to freed memory.
    if (object != held.get()) held.reset(object);
}

void require(bool condition, const char16_t* message, std::source_location caller = std::source_location::current()) {
    if (!condition) throw DWFInvalidArgumentException(message, caller);
}

}  // namespace

std::string DWFSignature::Base64Value::valueBytes() const {
    // Signers break long values into lines, and the decoder would stop at the first break.
    std::string text = m_value.utf8();
    std::erase_if(text, [](char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; });
    // Decoded bytes never outnumber their Base64 characters, so the text's length is room enough;
    // the count returned then trims the rest. "AQID" reserves 4 bytes and keeps 3.
    std::string bytes(text.size(), '\0');
    if (!text.empty()) bytes.resize(DWFString::DecodeBase64(text.data(), text.size(), bytes.data(), bytes.size()));
    return bytes;
}

void DWFSignature::Base64Value::setValueBytes(const void* bytes, size_t count) {
    // Every started group of three bytes becomes four characters: 20 bytes give 22 / 3 = 7 groups
    // and 28 characters. Zero bytes give an empty text, and the encoder is not called.
    std::string text((count + 2) / 3 * 4, '\0');
    if (count > 0) DWFString::EncodeBase64(bytes, count, text.data(), text.size());
    m_value = text;
}

void DWFSignature::Reference::setDigestValue(DigestValue* digest) { replace(m_digest, digest); }

void DWFSignature::Reference::setSignature(DWFSignature* signature) {
    // A reference belongs to one signature for life. addReference() relies on this to keep two
    // signatures from owning the same object.
    require(!m_signature, u"Can't re-use References.");
    m_signature = signature;
}

std::unique_ptr<DWFDigestOutputStream> DWFSignature::DigestMethod::chainOutputStream(DWFOutputStream* target,
                                                                                     bool own) const {
    // createDigest() throws before the stream exists, so after a failure the caller still has the
    // target, even if `own` is true.
    return std::make_unique<DWFDigestOutputStream>(createDigest(digestEngineID()).release(), target, own);
}

std::unique_ptr<DWFDigestInputStream> DWFSignature::DigestMethod::chainInputStream(DWFInputStream* source,
                                                                                   bool own) const {
    return std::make_unique<DWFDigestInputStream>(createDigest(digestEngineID()).release(), source, own);
}

std::unique_ptr<DWFAsymmetricAlgorithm> DWFSignature::SignatureMethodDSA::_createAlgorithm() {
    return createEngine<DWFAsymmetricAlgorithm>(DWFCryptoEngineProvider::eDSA);
}

std::unique_ptr<DWFAsymmetricAlgorithm> DWFSignature::SignatureMethodRSA::_createAlgorithm() {
    return createEngine<DWFAsymmetricAlgorithm>(DWFCryptoEngineProvider::eRSA);
}

DWFAsymmetricAlgorithm* DWFSignature::SignatureMethod::algorithm() {
    // Only a successful creation is remembered; after a null result the next call tries again. The
    // one engine then serves both signing and verifying, which is why each of them sets its key
    // first.
    if (!m_algorithm) m_algorithm = _createAlgorithm();
    return m_algorithm.get();
}

// Signs the decoded digest bytes, not their Base64 text, and tells the engine through the digest
// engine ID which algorithm made them. `signature` is changed only after sign() has returned, so
// an exception leaves its old value.
void DWFSignature::SignatureMethod::signDigest(const DigestValue* digest, const DigestMethod* method,
                                               DWFCryptoKey* privateKey, SignatureValue* signature) {
    require(digest, u"No DigestValue given.");
    require(method, u"No DigestMethod given.");
    require(privateKey, u"No PrivateKey given.");
    require(signature, u"No SignatureValue given.");
    DWFAsymmetricAlgorithm* const engine = algorithm();
    require(engine, u"No signing algorithm available.");

    DWFBufferInputStream digestBytes(digest->valueBytes());
    DWFBufferOutputStream signatureBytes(kFirstSignatureBytes);
    engine->setKey(privateKey, true);
    engine->sign(&digestBytes, &signatureBytes, method->digestEngineID());
    // The count comes from the stream, since the signature may be shorter than the starting size
    // of the buffer.
    signature->setValueBytes(signatureBytes.buffer(), signatureBytes.bytes());
}

// Mirrors signDigest(), with both values decoded and the key set as a public one. A null public
// key is not refused here but goes to the engine as it is.
bool DWFSignature::SignatureMethod::verifyDigest(const DigestValue* digest, const DigestMethod* method,
                                                 DWFCryptoKey* publicKey, const SignatureValue* signature) {
    require(signature, u"No signature value given.");
    require(digest, u"No digest value given.");
    require(method, u"No digest method given.");
    DWFAsymmetricAlgorithm* const engine = algorithm();
    require(engine, u"No DWFAsymmetricAlgorithm algorithm available.");

    DWFBufferInputStream digestBytes(digest->valueBytes());
    DWFBufferInputStream signatureBytes(signature->valueBytes());
    engine->setKey(publicKey, false);
    return engine->verify(&digestBytes, &signatureBytes, method->digestEngineID());
}

void DWFSignature::addReference(Reference* reference) {
    require(reference, u"No Reference provided");
    // This comes before the reference is stored: if it throws, the list is unchanged and the
    // reference still belongs to the caller.
    reference->setSignature(this);
    m_references.emplace_back(reference);
}

void DWFSignature::addX509Data(X509Data* data) {
    // Null is dropped here because writeKeyInfo() uses the entries without a check.
    if (data) m_x509Data.emplace_back(data);
}

void DWFSignature::setDigestMethod(DigestMethod* method) { replace(m_digestMethod, method); }
void DWFSignature::setSignatureMethod(SignatureMethod* method) { replace(m_signatureMethod, method); }
void DWFSignature::setSignatureValue(SignatureValue* value) { replace(m_signatureValue, value); }

// Its output is what gets signed, so changing an element, an attribute or the order here changes
// the digest and makes existing signatures fail. The prefix counts too: validateSignedInfo()
// digests with an empty one, so the digest to be signed has to be made the same way.
void DWFSignature::writeSignedInfo(DWFXMLSerializer& serializer, const DWFString& prefix) const {
    serializer.startElement(Element::SignedInfo, prefix);
    serializer.startElement(Element::CanonicalizationMethod, prefix);
    serializer.endElement();
    writeMethod(serializer, Element::SignatureMethod, prefix, m_signatureMethod);
    for (const auto& reference : m_references) {
        const DigestValue* const digest = reference->digestValue();
        serializer.startElement(Element::Reference, prefix);
        serializer.addAttribute(Attribute::uri, reference->uri());
        // Each reference names the same method, the one that isIntact() uses for its part.
        writeMethod(serializer, Element::DigestMethod, prefix, m_digestMethod);
        writeTextElement(serializer, Element::DigestValue, prefix,
                         digest ? digest->value() : u"No digest value available");
        serializer.endElement();
    }
    serializer.endElement();
}

// Stands outside SignedInfo, so the key name and X.509 data do not enter the signed digest. With
// neither present, no empty KeyInfo is written.
void DWFSignature::writeKeyInfo(DWFXMLSerializer& serializer, const DWFString& prefix) const {
    if (m_keyName.empty() && m_x509Data.empty()) return;
    serializer.startElement(Element::KeyInfo, prefix);
    if (!m_keyName.empty()) writeTextElement(serializer, Element::KeyName, prefix, m_keyName);
    for (const auto& data : m_x509Data) data->serializeXML(serializer, prefix);
    serializer.endElement();
}

void DWFSignature::serializeXML(DWFXMLSerializer& serializer, const DWFString& prefix) {
    serializer.startElement(Element::Signature, prefix);
    // Without a prefix the namespace becomes the default one. Otherwise the last character of the
    // prefix, its separator, is cut off for the declaration: "ds:" declares "ds".
    if (prefix.empty())
        serializer.addAttribute("xmlns", kNamespace);
    else
        serializer.addAttribute(prefix.view().substr(0, prefix.chars() - 1), kNamespace, Prefix::xmlns);
    writeSignedInfo(serializer, prefix);
    if (m_signatureValue) writeTextElement(serializer, Element::SignatureValue, prefix, m_signatureValue->value());
    writeKeyInfo(serializer, prefix);
    serializer.endElement();
}

void DWFSignature::digestSignedInfo(DigestValue& digest, const DWFString& prefix) {
    if (!m_digestMethod) return;
    _NullOutputStream sink;
    // The sink is a local object, so the stream must not own it. It is declared first and
    // therefore outlives the stream.
    const auto digesting = m_digestMethod->chainOutputStream(&sink, false);
    DWFUUID ids;
    DWFXMLSerializer serializer(ids);
    serializer.attach(*digesting);
    writeSignedInfo(serializer, prefix);
    // The digest is read only after the serializer has let go of the stream, when nothing more can
    // be added to it.
    serializer.detach();
    digest.setValue(digesting->digestBase64());
}

// Verifies the signature over a SignedInfo built from the current members, so a change to a
// reference since reading counts. It does not look at the parts themselves; that takes
// validateReferences().
bool DWFSignature::validateSignedInfo(DWFCryptoKey* publicKey) {
    require(signatureValue(), u"No signature value set.");
    // Needed before the digest is made: digestSignedInfo() returns silently without a method, and
    // an empty digest would go on to the engine.
    require(digestMethod(), u"No digest method set.");
    require(signatureMethod(), u"No signing method set.");
    DigestValue digest;
    digestSignedInfo(digest);
    return m_signatureMethod->verifyDigest(&digest, digestMethod(), publicKey, signatureValue());
}

bool DWFSignature::isIntact(const Reference& reference, DWFPackageReader& reader) const {
    if (!reference.digestValue()) return false;
    const std::unique_ptr<DWFInputStream> part = reader.extract(reference.uri());
    if (!part) return false;
    // The part stays with its unique_ptr, declared earlier so that it is destroyed after the
    // stream that reads from it.
    const auto digesting = m_digestMethod->chainInputStream(part.get(), false);
    // The digest grows only as bytes are read through the stream, so the part has to be read to
    // its end first.
    drainStream(*digesting);
    return digesting->digestBase64() == reference.digestValue()->value();
}

bool DWFSignature::validateReferences(DWFPackageReader* reader) {
    require(digestMethod(), u"No digest method set.");
    // A null reader is accepted only with no references, when the lambda that dereferences it
    // never runs and the result is true. Otherwise the check stops at the first part that fails.
    require(reader || m_references.empty(), u"No package reader given.");
    return std::ranges::all_of(m_references, [&](const auto& reference) { return isIntact(*reference, *reader); });
}

void DWFSignature::onStartElement(std::string_view name, const char** attributes) {
    // Depth 0 is the root element. The snapshot is taken before the base class acts, so it holds
    // the state ahead of anything this document provides.
    if (depth() == 0) m_before = Before{m_references.size(), m_x509Data.size(), m_digestMethod != nullptr, m_keyName};
    DWFSignatureReader::onStartElement(name, attributes);
}

void DWFSignature::onEndElement(std::string_view name) {
    DWFSignatureReader::onEndElement(name);
    // With the root closed the document is complete; dropping the snapshot makes its content
    // permanent, and a later onReset() leaves it alone.
    if (depth() == 0) m_before.reset();
}

void DWFSignature::onReset() {
    DWFSignatureReader::onReset();
    // Cleared because it may point to one of the references that are deleted below.
    m_activeReference = nullptr;
    if (!m_before) return;

    // Reading only appends, so cutting back to the old counts removes just what this document
    // added: with 2 references before and 3 read since, the last 3 go.
    m_references.resize(m_before->references);
    m_x509Data.resize(m_before->x509Data);
    if (!m_before->hadDigestMethod) m_digestMethod.reset();
    m_keyName = std::move(m_before->keyName);
    // The outer optional tells whether the document replaced the method; the pointer inside may
    // itself be null, and then null is restored.
    if (m_before->signatureMethod) m_signatureMethod = std::move(*m_before->signatureMethod);
    if (m_before->signatureValue) m_signatureValue = std::move(*m_before->signatureValue);
    m_before.reset();
}

DWFString DWFSignature::provideReference(const DWFString& uri) {
    addReference(new Reference(uri));
    // Points to the object, not to the vector's slot, so it stays valid when the vector grows.
    m_activeReference = m_references.back().get();
    return uri;
}

DWFString DWFSignature::provideSignatureMethod(const DWFString& algorithm) {
    // Saved only at the first replacement. At a second SignatureMethod the current one already
    // comes from this document and must not overwrite the saved one. provideSignatureValue() does
    // the same.
    if (m_before && !m_before->signatureMethod) m_before->signatureMethod = std::move(m_signatureMethod);
    m_signatureMethod = methodFor<SignatureMethod, SignatureMethodDSA, SignatureMethodRSA>(algorithm);
    return algorithm;
}

DWFString DWFSignature::provideSignatureValue(const DWFString& value) {
    if (m_before && !m_before->signatureValue) m_before->signatureValue = std::move(m_signatureValue);
    m_signatureValue = std::make_unique<SignatureValue>(value);
    return value;
}

X509Data* DWFSignature::provideX509Data(X509Data* data) {
    addX509Data(data);
    return data;
}

DWFString DWFSignature::provideDigestMethod(const DWFString& algorithm) {
    // An unknown algorithm leaves the member null, so the next reference gets its chance. Once
    // set, even from before this document, it stays, which is why onReset() need only know whether
    // there was one.
    if (!m_digestMethod) m_digestMethod = methodFor<DigestMethod, DigestMethodSHA1, DigestMethodMD5>(algorithm);
    return algorithm;
}

DWFString DWFSignature::provideDigestValue(const DWFString& value) {
    // Checked before the new DigestValue is made. A second value for the same reference replaces
    // the first.
    require(m_activeReference, u"No Reference active.");
    m_activeReference->setDigestValue(new DigestValue(value));
    return value;
}

}  // namespace DWFPackaging
