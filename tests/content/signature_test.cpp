#include "dwf/package/signature/Signature.h"

#include "tests/content/library.h"
#include "tests/content/signatures.h"

namespace DWFPackaging::test {
namespace {

using Provider = DWFCryptoEngineProvider;
using testing::HasSubstr;

// Its digest is all that it was fed, so that a test sees exactly what that was.
struct Echo : DWFDigest {
    void update(const void* data, size_t count) override { bytes.append(static_cast<const char*>(data), count); }
    bool isDigestProgressive() const override { return true; }
    // The bytes stay in place, so a second call gives the same text, and later updates add to it
    // until reset().
    DWFString digest() override { return bytes; }
    size_t digestRawBytes(unsigned char*&) override { return 0; }
    DWFString digestBase64() override {
        DWFSignature::DigestValue value;
        value.setValueBytes(bytes.data(), bytes.size());
        return value.value();
    }
    void reset() override { bytes.clear(); }

    std::string bytes;
};

struct Key : DWFCryptoKey {
    explicit Key(std::string secret) : secret(std::move(secret)) {}
    std::string secret;
};

// A signature is the key, the number of the digest engine and the digest.
struct Stamp : DWFAsymmetricAlgorithm {
    // Copies the secret and notes what the caller says about the key. sign() writes nothing unless
    // it was told private, and verify() refuses unless it was told public, so a caller that passes
    // the wrong flag shows up as a failed validation.
    void setKey(DWFCryptoKey* key, bool privateKey) override {
        secret = static_cast<Key*>(key)->secret;
        isPrivate = privateKey;
    }
    void sign(DWFInputStream* digest, DWFOutputStream* signature, int engine) override {
        if (isPrivate) writeAll(*signature, secret + std::to_string(engine) + readAll(*digest));
    }
    bool verify(DWFInputStream* digest, DWFInputStream* signature, int engine) override {
        return !isPrivate && readAll(*signature) == secret + std::to_string(engine) + readAll(*digest);
    }

    std::string secret;
    bool isPrivate = false;
};

// Ties an engine to a scope. The destructor registers nullptr for the id, so that the engine does
// not reach later tests and the same id can serve Stamp in one block and Echo after it.
template <class Engine>
class Registered {
public:
    explicit Registered(int id) : m_id(id) { Provider::RegisterFactory(id, new Factory); }
    ~Registered() { Provider::RegisterFactory(m_id, nullptr); }

private:
    struct Factory : DWFCryptoEngineFactory {
        DWFCryptoEngine* build(int) override { return new Engine; }
    };

    int m_id;
};

// Changes the first match only. Without a match find() gives npos and replace() throws
// std::out_of_range, so a mistyped pattern cannot pass unnoticed.
std::string replaced(std::string text, const std::string& from, const std::string& to) {
    return text.replace(text.find(from), from.size(), to);
}

std::unique_ptr<DWFSignature> read(const std::string& document) {
    auto signature = std::make_unique<DWFSignature>();
    parse(*signature, document);
    return signature;
}

TEST(Signature, WritesWhatItRead) {
    const auto signature = read(kSignature);
    EXPECT_EQ(writtenWithPrefix(*signature), kSignature);
    EXPECT_EQ(writtenWithPrefix(*read(writtenWithPrefix(*signature, u"Signatures:"))), kSignature);

    // Twenty bytes do not fit an int32_t, so the number reads as INT32_MAX although the full
    // digits were written back above. Setting a number replaces those digits.
    auto& serial = dynamic_cast<X509IssuerSerial&>(*signature->x509Data().front()->items()->get());
    EXPECT_EQ(serial.serialNumber(), INT32_MAX);
    serial.setSerialNumber(-5);
    EXPECT_THAT(writtenWithPrefix(serial), HasSubstr("<X509SerialNumber>-5<"));
}

TEST(Signature, LeavesOutOnlySomeEmptyItems) {
    X509Data data;
    EXPECT_EQ(writtenWithPrefix(data), "");
    for (X509DataItem* item :
         std::initializer_list<X509DataItem*>{new X509SubjectName, new X509SKI, new X509Certificate, nullptr})
        data.addItem(item);
    // Of the three empty items the SKI alone is written, and the null item leaves no trace. Both
    // spellings of an empty element are accepted.
    EXPECT_THAT(writtenWithPrefix(data), testing::MatchesRegex("<X509Data><X509SKI(/>|></X509SKI>)</X509Data>"));
}

TEST(Signature, SignsAndValidatesThroughTheEngines) {
    const Registered<Echo> digests(Provider::eSHA1);
    const Registered<Stamp> stamps(Provider::eRSA);
    Shelf package;
    package.documents["a.w2d"] = "abc";
    // Echo digests abc to abc, whose Base64 form is YWJj, so the reference now matches the content
    // of a.w2d.
    const std::string document = replaced(kSignature, "AAAA", "YWJj");
    const auto signature = read(document);
    Key key("mine"), wrongKey("theirs");

    DWFSignature::DigestValue digest;
    signature->digestSignedInfo(digest);
    signature->signatureMethod()->signDigest(&digest, signature->digestMethod(), &key, signature->signatureValue());
    // The expected signature is the key mine, the engine number 314 and the digest, which is the
    // SignedInfo element as it stands in the document, tags included.
    const size_t begin = document.find("<SignedInfo>");
    EXPECT_EQ(signature->signatureValue()->valueBytes(),
              "mine314" + document.substr(begin, document.find("<SignatureValue>") - begin));

    const std::string signedDocument = writtenWithPrefix(*signature);
    EXPECT_TRUE(read(signedDocument)->validateSignedInfo(&key));
    // White space before the SignatureValue element is outside the signed part, and white space
    // inside it must not change the decoded bytes.
    EXPECT_TRUE(read(replaced(signedDocument, "<SignatureValue>", "\n  <SignatureValue>\n"))->validateSignedInfo(&key));
    EXPECT_FALSE(read(signedDocument)->validateSignedInfo(&wrongKey));
    // The first a.w2d is the uri of the reference. It lies within SignedInfo, so changing it
    // changes the digest.
    EXPECT_FALSE(read(replaced(signedDocument, "a.w2d", "b.w2d"))->validateSignedInfo(&key));

    // References are checked by content alone, without a key. A reference without a digest,
    // changed content and an absent document each give false, not an exception.
    EXPECT_TRUE(signature->validateReferences(&package));
    EXPECT_FALSE(read(replaced(document, "<DigestValue>YWJj</DigestValue>", ""))->validateReferences(&package));
    package.documents["a.w2d"] = "abd";
    EXPECT_FALSE(signature->validateReferences(&package));
    package.documents.clear();
    EXPECT_FALSE(signature->validateReferences(&package));
}

TEST(Signature, NeverValidatesWithoutItsMeans) {
    Key key("k");
    const auto failure = [&](const std::string& document) {
        return failureOf([&] { read(document)->validateSignedInfo(&key); });
    };
    // The cases follow the order in which validation looks for its means: signature value, digest
    // method, signing method, digest engine, signing engine. Each document or registration
    // supplies what the earlier cases lacked.
    EXPECT_THAT(failure("<Signature/>"), HasSubstr("No signature value set."));
    EXPECT_THAT(failure(replaced(kSignature, "#sha1", "#sha9")), HasSubstr("No digest method set."));
    EXPECT_THAT(failure(replaced(kSignature, "#rsa", "#odd")), HasSubstr("No signing method set."));
    EXPECT_THAT(failure(kSignature), HasSubstr("DWFInvalidTypeException"));
    {
        // An engine is registered for the digest's id, but it is an asymmetric algorithm, which
        // has to fail just like having none.
        const Registered<Stamp> wrongKind(Provider::eSHA1);
        EXPECT_THAT(failure(kSignature), HasSubstr("DWFInvalidTypeException"));
    }
    const Registered<Echo> digests(Provider::eSHA1);
    EXPECT_THAT(failure(kSignature), HasSubstr("No DWFAsymmetricAlgorithm algorithm available."));
    // The temporary signature lives until the statement ends, so the reference still belongs to it
    // when the second signature is asked to take it.
    EXPECT_THAT(failureOf([] { DWFSignature().addReference(read(kSignature)->references().front().get()); }),
                HasSubstr("Can't re-use References."));
}

TEST(Signature, AFilterSeesEverythingFirst) {
    struct Filter : DWFSignatureReader {
        const char* provideSignatureID(const char* id) override {
            seen += resourceObjectID() + id;
            return id;
        }
        tRSAKeyValue provideRSAKeyValue(const tRSAKeyValue& key) override {
            seen += key.Modulus + key.Exponent;
            return key;
        }
        tDSAKeyValue provideDSAKeyValue(const tDSAKeyValue& key) override {
            seen += key.P + key.PgenCounter;
            return key;
        }
        DWFString provideKeyName(const DWFString& name) override { return name + u"!"; }

        DWFString seen;
    } filter;
    DWFSignature signature;
    signature.setFilter(&filter);
    DWFBufferInputStream document(std::string(
        "<dwf:Signature id='1'><KeyInfo> <KeyName>k</KeyName><ds:KeyName>no</ds:KeyName><KeyValue><RSAKeyValue>"
        "<Modulus>2</Modulus><Exponent>3</Exponent></RSAKeyValue><DSAKeyValue><P>4</P><PgenCounter>5</PgenCounter>"
        "</DSAKeyValue></KeyValue></KeyInfo></dwf:Signature>"));
    signature.parseResource(u"0", document);
    // The 0 is the id given to parseResource(), 1 the signature's id, 2 and 3 come from the RSA
    // key, 4 and 5 from the DSA key.
    EXPECT_EQ(filter.seen, u"012345");
    // The blank ahead of the KeyName tag is part of the name. The text under ds: is not, since the
    // root element has the prefix dwf.
    EXPECT_EQ(signature.keyName(), u" k!");
}

TEST(Signature, ADocumentThatBreaksOffLeavesNothingBehind) {
    // Differs from kSignature in the signing method and the signature value, so anything taken
    // over from it would show.
    const std::string other = replaced(replaced(kSignature, "#rsa", "#dsa"), "<SignatureValue>", "<SignatureValue>x");
    for (const std::string& before : {std::string("<Signature/>"), kSignature}) {
        const auto signature = read(before);
        const std::string expected = writtenWithPrefix(*signature);
        // Only the final character is cut off, so the parser has seen all the values before it
        // fails.
        EXPECT_THROW(parse(*signature, other.substr(0, other.size() - 1)), DWFIOException);
        EXPECT_EQ(writtenWithPrefix(*signature), expected);
        // The digest method and the references must be kept or dropped together: both absent after
        // the empty signature, both present after kSignature.
        EXPECT_EQ(!signature->digestMethod(), signature->references().empty());
    }
}

TEST(Signature, ABadDocumentDoesNotSpoilTheNext) {
    // Each document stops the parser in a different state, and the same object must then read
    // kSignature as if new. An empty text matches whatever happens, failure or not. In the last
    // case sha1 and none are equally long, so the cut removes just the final character.
    const std::pair<std::string, const char*> cases[] = {
        {"<Signature><a><b><DigestValue/></b></a></Signature>", "No Reference active."},
        {"<Signature><a><X509Data><X509IssuerSerial><X509IssuerName>half", "DWFIOException"},
        {"<Signature><a><b><X509IssuerSerial/><X509SKI/><c><X509SerialNumber/></c></b></a></Signature>", ""},
        {repeated("<a>", 5000), "DWFUnexpectedException"},
        {replaced(kSignature, "xmldsig#sha1", "xmldsig#none").substr(0, kSignature.size() - 1), "DWFIOException"},
    };
    for (const auto& [document, failure] : cases) {
        DWFSignature signature;
        EXPECT_THAT(failureOf([&] { parse(signature, document); }), HasSubstr(failure));
        parse(signature, kSignature);
        EXPECT_EQ(writtenWithPrefix(signature), kSignature);
    }
}

}  // namespace
}  // namespace DWFPackaging::test
