#include "dwfcore/XMLParser.h"

#include <expat.h>

#include <algorithm>
#include <exception>
#include <utility>

#include "dwfcore/String.h"
#include "dwfcore/limits.h"

// Expat 2.9 brings these, and deprecates the others.
#if XML_MAJOR_VERSION == 2 && XML_MINOR_VERSION < 9
#define XML_GetCurrentByteIndex64 XML_GetCurrentByteIndex
#define XML_GetCurrentLineNumber64 XML_GetCurrentLineNumber
#endif

namespace DWFCore {
namespace {

constexpr size_t kBlockBytes = 16384;
constexpr const char* kParseDocument = "DWFCore::DWFXMLParser::parseDocument";

// How ASCII is spelled in a document.
enum class Units { eBytes, eLittleEndian, eBigEndian };

Units unitsOf(std::string_view document) {
    if (document.size() < 2) return Units::eBytes;
    if (document.starts_with("\xFF\xFE") || document[1] == 0) return Units::eLittleEndian;
    return document.starts_with("\xFE\xFF") || document[0] == 0 ? Units::eBigEndian : Units::eBytes;
}

}  // namespace

// The parse of one document.
class DWFXMLParser::Session {
public:
    explicit Session(DWFXMLCallback& callback) : m_callback(callback) {
        if (!m_expat) throw DWFMemoryException(u"Failed to allocate work buffer");
        XML_SetUserData(m_expat, this);
        XML_SetElementHandler(m_expat, guarded<&Session::startElement>, guarded<&Session::endElement>);
        XML_SetCharacterDataHandler(m_expat, guarded<&Session::characterData>);
        XML_SetStartDoctypeDeclHandler(m_expat, guarded<&Session::doctype>);
    }
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;
    ~Session() {
        if (m_callback.m_namespaces == &m_namespaces) m_callback.m_namespaces = nullptr;
        XML_ParserFree(m_expat);
    }

    // Whether Expat is on the stack, so that the session must not be destroyed.
    bool notifying() const { return m_notifying; }

    // True at the end of the document, false when the callback asked to stop.
    bool run(DWFInputStream& stream) {
        m_callback.m_namespaces = &m_namespaces;
        if (state() == XML_INITIALIZED) {
            m_callback.budgetShare().beginDocument(stream.budget());
            spend(limits::kXMLDocumentCost);
        }
        if (state() == XML_SUSPENDED) check(XML_ResumeParser(m_expat));
        while ((state() == XML_INITIALIZED || state() == XML_PARSING) && !m_callback.hasEnough()) feed(stream);
        return state() == XML_FINISHED;
    }

    void suspend() {
        constexpr const char* kStopParser = "DWFCore::DWFXMLParser::stopParser";
        if (state() == XML_INITIALIZED) throw DWFIllegalStateException(u"The parser is not running", kStopParser);
        if (XML_StopParser(m_expat, XML_TRUE) == XML_STATUS_ERROR) throwExpatError(kStopParser);
    }

private:
    XML_Parsing state() const {
        XML_ParsingStatus status;
        XML_GetParsingStatus(m_expat, &status);
        return status.parsing;
    }

    void spend(uint64_t bytes) { m_callback.budgetShare().spend(bytes); }

    // Expat scans an unfinished tag anew with every block. Blocks as large as that tag keep the total linear.
    size_t nextBlockBytes() {
        m_parsedBytes = std::max<int64_t>(m_parsedBytes, XML_GetCurrentByteIndex64(m_expat));
        const size_t unfinished = m_fedBytes - m_parsedBytes;
        if (unfinished >= limits::kMaxXMLTokenBytes) refuse<DWFIOException>("tag is too large");
        return std::max(kBlockBytes, std::min(unfinished, limits::kMaxXMLTokenBytes - unfinished));
    }

    // Expat copies the values of a tag, and keeps the room that the largest has taken.
    void payForBlock(size_t wanted, size_t arrived) {
        const size_t tag = wanted > kBlockBytes ? wanted + arrived : 0;
        spend(arrived + tag - std::min(tag, m_largestTag));
        m_largestTag = std::max(tag, m_largestTag);
    }

    // Expat lists all attributes of a tag, at 32 bytes each, before we hear of it. Each has an "=", and no tag has a
    // "<" inside.
    void countAttributes(std::string_view block) {
        const size_t unitBytes = m_units == Units::eBytes ? 1 : 2;
        const size_t low = m_units == Units::eBigEndian;
        for (size_t at = 0; at + unitBytes <= block.size(); at += unitBytes) {
            const char c = block[at + low];
            if ((c != '<' && c != '=') || (unitBytes == 2 && block[at + 1 - low] != 0)) continue;
            m_attributes = c == '<' ? 0 : m_attributes + 1;
            if (m_attributes > limits::kMaxXMLAttributes) refuse<DWFIOException>("tag has too many attributes");
        }
    }

    void feed(DWFInputStream& stream) {
        const size_t wanted = nextBlockBytes();
        auto* block = static_cast<char*>(XML_GetBuffer(m_expat, int(wanted + 1)));
        if (!block) throwExpatError(kParseDocument);

        // A document may end in a zero byte. Only the next read tells whether a block's last byte is that one.
        const size_t heldBack = std::exchange(m_zeroHeldBack, false);
        block[0] = 0;
        const size_t arrived = readFully(stream, block + heldBack, wanted);
        payForBlock(wanted, arrived);
        size_t count = arrived ? heldBack + arrived : 0;
        if (m_fedBytes == 0) m_units = unitsOf({block, count});
        m_zeroHeldBack = count > 0 && block[count - 1] == 0 && m_units == Units::eBytes;
        count -= m_zeroHeldBack;

        // A tag that ends within blocks of the usual size has too few to matter.
        if (wanted > kBlockBytes)
            countAttributes({block, count});
        else
            m_attributes = 0;
        m_fedBytes += count;
        check(XML_ParseBuffer(m_expat, int(count), arrived == 0));
    }

    void check(XML_Status status) const {
        if (m_failure) std::rethrow_exception(m_failure);
        if (status == XML_STATUS_ERROR) throwExpatError(kParseDocument);
    }

    DWFString atLine(const std::string& message) const {
        return message + " [line: " + std::to_string(XML_GetCurrentLineNumber64(m_expat)) + "]";
    }

    template <class Failure>
    [[noreturn]] void refuse(const char* message) const {
        throw m_callback.budgetShare().refused(Failure(atLine(message), kParseDocument));
    }

    [[noreturn]] void throwExpatError(const char* function) const {
        const XML_Error error = XML_GetErrorCode(m_expat);
        if (error == XML_ERROR_NO_MEMORY) throw DWFMemoryException(u"Failed to allocate work buffer", function);
        const DWFString message = atLine(XML_ErrorString(error));
        if (error == XML_ERROR_DUPLICATE_ATTRIBUTE) throw DWFXMLDuplicateAttributeException(message, function);
        throw DWFIOException(message, function);
    }

    // Expat is C: an exception waits in m_failure until Expat has returned.
    template <auto Handler, class... Arguments>
    static void guarded(void* userData, Arguments... arguments) {
        Session& session = *static_cast<Session*>(userData);
        if (session.m_failure) return;
        session.m_notifying = true;
        try {
            (session.*Handler)(arguments...);
        } catch (...) {
            session.m_failure = std::current_exception();
            XML_StopParser(session.m_expat, XML_FALSE);
        }
        session.m_notifying = false;
    }

    void startElement(const char* name, const char** attributes) {
        if (++m_depth > limits::kMaxXMLDepth) refuse<DWFUnexpectedException>("elements are nested too deeply");
        spend(limits::kXMLElementCost + XML_GetSpecifiedAttributeCount(m_expat) / 2 * limits::kXMLAttributeCost);
        noteDeclarations(attributes);
        if (m_callback.hearsUsualPrefixes()) attributes = m_namespaces.withUsualPrefixes(attributes);
        m_callback.notifyStartElement(heard(name), attributes);
    }

    void endElement(const char* name) {
        --m_depth;
        m_callback.notifyEndElement(heard(name));
        m_namespaces.closeElement();
    }

    const char* heard(const char* name) {
        return m_callback.hearsUsualPrefixes() ? m_namespaces.withUsualPrefix(name) : name;
    }

    void noteDeclarations(const char** attributes) {
        m_namespaces.openElement();
        for (const char** attribute = attributes; *attribute; attribute += 2) {
            if (**attribute != 'x') continue;
            m_namespaces.note(attribute[0], attribute[1]);
            // The room is used again, so only its growth is paid for.
            if (const size_t taken = m_namespaces.bytesTaken(); taken > m_declarationsPaid)
                spend(taken - std::exchange(m_declarationsPaid, taken));
        }
    }

    void characterData(const char* characters, int length) {
        spend(limits::kXMLTextRunCost);
        m_callback.notifyCharacterData(characters, length);
    }

    // Entities and default attributes let a few kilobytes stand for gigabytes.
    void doctype(const char* /*name*/, const char* /*systemId*/, const char* /*publicId*/, int hasInternalSubset) {
        if (hasInternalSubset) throw DWFIOException(atLine("DOCTYPE with declarations of its own"), kParseDocument);
    }

    DWFXMLCallback& m_callback;
    XMLNamespaces m_namespaces;
    XML_Parser m_expat = XML_ParserCreate(nullptr);
    std::exception_ptr m_failure;
    int64_t m_fedBytes = 0;
    int64_t m_parsedBytes = 0;
    size_t m_depth = 0;
    size_t m_largestTag = 0;
    size_t m_declarationsPaid = 0;
    size_t m_attributes = 0;  // of the tag that is being fed
    Units m_units = Units::eBytes;
    bool m_zeroHeldBack = false;
    bool m_notifying = false;
};

DWFXMLParser::DWFXMLParser(DWFXMLCallback* callback) : m_callback(callback) { initializeParser(); }

DWFXMLParser::~DWFXMLParser() = default;

void DWFXMLParser::initializeParser() {
    if (!m_callback) throw DWFNullPointerException(u"Callback Pointer is Null ");
    if (m_session && m_session->notifying()) throw DWFIllegalStateException(u"The parser is running");
    m_session = std::make_unique<Session>(*m_callback);
    m_finished = false;
}

void DWFXMLParser::parseDocument(DWFInputStream& stream) {
    if (m_finished) return;
    if (!m_session) throw DWFIllegalStateException(u"The parse has already failed");
    if (m_session->notifying()) throw DWFIllegalStateException(u"The parser is running");

    DWFBufferInputStream* filter = m_callback->streamFilter();
    if (filter) filter->attach(&stream, false);
    try {
        m_finished = m_session->run(filter ? *filter : stream);
    } catch (...) {
        m_session.reset();
        throw;
    }
}

void DWFXMLParser::stopParser() {
    if (!m_session) throw DWFIllegalStateException(u"The parse has already failed");
    m_session->suspend();
}

}  // namespace DWFCore
