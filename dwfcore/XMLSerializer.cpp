/*
 * Builds XML text in a memory buffer and hands it to the attached stream once enough has gathered,
 * or on detach(). A start tag stays open after startElement() so that attributes can follow; a
 * child, text or the element's end closes it. The names of the open elements are kept on a stack
 * that supplies the end tags, and the namespace declarations are opened and closed along with it.
 */
#include "dwfcore/XMLSerializer.h"

#include <algorithm>

#include "dwfcore/Encoding.h"
#include "dwfcore/NumberText.h"
#include "dwfcore/XMLParser.h"
#include "dwfcore/limits.h"
#include "platform/text/unicode.h"

namespace DWFCore {
namespace {

// Both the fill level at which emit() empties the buffer and the block size of insertXMLStream().
constexpr size_t kBufferBytes = 16384;

// Beyond ASCII every character passes here.
bool isNameCharacter(char32_t c, bool leading) {
    // The colon must pass because a prefix brings its own along.
    if (c >= 0x80 || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == ':' || c == '_') return true;
    return !leading && ((c >= '0' && c <= '9') || c == '-' || c == '.');
}

// The editions of XML differ in the letters that a name may have beyond ASCII, so the parser itself is asked.
bool parserReads(std::string_view name) {
    struct : DWFXMLCallback {
        void notifyStartElement(const char*, const char**) override {}
    } callback;
    DWFBufferInputStream document(std::string("<").append(name).append("/>"));
    try {
        DWFXMLParser(&callback).parseDocument(document);
    } catch (const DWFIOException&) {
        // Only this type counts as a refusal of the name; other exceptions go on to the caller.
        return false;
    }
    return true;
}

// A name cannot hold references, so it goes out as UTF-8 and what does not belong in one is refused.
void appendName(std::string& xml, XMLText prefix, XMLText name) {
    // The buffer already holds earlier output, so the test for a leading character and the
    // parser's check both count from here.
    const size_t start = xml.size();
    bool valid = !prefix.empty() || !name.empty();
    bool ascii = true;
    for (const XMLText& part : {prefix, name}) {
        const DWFString decoded(part.utf8);
        for (std::u16string_view rest = decoded.empty() ? part.wide : decoded.view(); !rest.empty();) {
            const char32_t c = unicode::take_leniently(rest);
            // Only the first character of prefix and name together is leading: "1a" alone is
            // refused, but the 1 is accepted after "dwf:".
            valid = valid && isNameCharacter(c, xml.size() == start);
            ascii = ascii && c < 0x80;
            char bytes[4];
            xml.append(bytes, unicode::put_utf8(c, bytes) - bytes);
        }
    }
    // The character test settles ASCII names, so the parser runs only for the others. A refused
    // name is already in the buffer by now; emit() cuts it off again.
    if (!valid || !(ascii || parserReads(std::string_view(xml).substr(start))))
        throw DWFInvalidArgumentException(u"Not a valid XML name");
}

// addNumbers() picks among these overloads by the element type of its array.
std::string numberText(int32_t value) { return std::to_string(value); }
std::string numberText(float value) { return formatFloat9(value); }
std::string numberText(double value) { return formatDouble17(value); }

}  // namespace

void appendEscapedXML(std::string& xml, XMLText text) {
    // Most UTF-8 values are numbers and paths, which need not be decoded at all.
    const auto special = std::ranges::find_if_not(text.utf8, [](uint8_t c) { return encoding::isPlainXML(c); });
    // For UTF-16 text the UTF-8 view is empty, so this is 0, nothing is decoded and the wide view
    // is escaped below. For UTF-8 that is plain throughout, both are empty there and nothing more
    // is added.
    const size_t plain = special - text.utf8.begin();
    xml += text.utf8.substr(0, plain);
    const DWFString decoded(text.utf8.substr(plain));
    encoding::appendEscapedXML(xml, decoded.empty() ? text.wide : decoded.view(), true);
}

DWFXMLSerializer::~DWFXMLSerializer() {
    try {
        detach();
    } catch (...) {
        // Whoever needs to know has called detach() already.
    }
}

void DWFXMLSerializer::attach(DWFOutputStream& stream) {
    // The former stream receives its remaining output first. If that throws, the new stream is not
    // attached.
    detach();
    m_stream = &stream;
}

void DWFXMLSerializer::detach() {
    // Stream and buffer leave the members before anything is written, so after a failure the
    // serializer is detached and empty, and the destructor does not write the same text again.
    DWFOutputStream* stream = std::exchange(m_stream, nullptr);
    if (!stream) return;
    writeAll(*stream, std::exchange(m_buffer, {}));
    stream->flush();
}

void DWFXMLSerializer::requireStream(std::source_location where) const {
    if (!m_stream) throw DWFUnexpectedException(u"No output stream attached", where);
}

// Lets `writer` append to the buffer, all or nothing, and passes a full buffer on.
template <class Writer>
void DWFXMLSerializer::emit(Writer&& writer, std::source_location where) {
    requireStream(where);
    // A writer that throws has its partial output cut back to this length.
    size_t keepOnFailure = m_buffer.size();
    try {
        writer();
        // The size is tested after the writer has run, so the buffer may exceed the limit: 16380
        // bytes and 10 more go out as 16390.
        if (m_buffer.size() < kBufferBytes) return;
        keepOnFailure = 0;  // the stream may have taken a part, which must not be written twice
        writeAll(*m_stream, m_buffer);
        m_buffer.clear();
    } catch (...) {
        m_buffer.resize(keepOnFailure);
        throw;
    }
}

void DWFXMLSerializer::emitXMLHeader() {
    emit([&] { m_buffer += R"(<?xml version="1.0" encoding="utf-8" ?>)"; });
}

void DWFXMLSerializer::startElement(XMLText name, XMLText prefix) {
    if (m_openElements.size() >= limits::kMaxXMLDepth) throw DWFUnexpectedException(u"Elements are nested too deeply");
    emit([&] {
        // A parent whose start tag is still open gets its closing bracket here, before the child
        // begins.
        m_buffer += m_startTagOpen ? "><" : "<";
        const size_t start = m_buffer.size();
        appendName(m_buffer, prefix, name);
        // Taken from the buffer, prefix included, so the end tag repeats the same bytes whichever
        // text form the caller used.
        m_openElements.push_back(m_buffer.substr(start));
        m_startTagOpen = true;
    });
    // Comes after emit(), so a refused name opens no level. Declarations added as attributes from
    // now on belong to this element.
    m_namespaces.openElement();
}

void DWFXMLSerializer::endElement() {
    // emit() checks this too, but a missing stream is to be reported ahead of a missing element.
    requireStream();
    if (m_openElements.empty()) throw DWFUnexpectedException(u"No open element");
    emit([&] {
        if (m_startTagOpen)
            m_buffer += "/>";
        else
            m_buffer.append("</").append(m_openElements.back()).append(">");
        m_openElements.pop_back();
        // Holds for the parent as well: its start tag was closed when this child began.
        m_startTagOpen = false;
    });
    m_namespaces.closeElement();
}

void DWFXMLSerializer::addAttribute(XMLText name, XMLText value, XMLText prefix) {
    emit([&] {
        // Leaves only the writer; emit() has already insisted on a stream, even for an empty
        // value.
        if (value.empty()) return;
        m_buffer += ' ';
        const size_t start = m_buffer.size();
        appendName(m_buffer, prefix, name);
        // This view points into the buffer, so it must be used before the next append, which may
        // move the text.
        const std::string_view attribute = std::string_view(m_buffer).substr(start);
        // The value is noted as UTF-8 and before escaping, so namespaceOf() returns the namespace
        // itself.
        if (XMLNamespaces::isDeclaration(attribute))
            m_namespaces.note(attribute, value.utf8.empty() ? DWFString(value.wide).utf8() : std::string(value.utf8));
        m_buffer += "=\"";
        appendEscapedXML(m_buffer, value);
        m_buffer += '"';
    });
}

template <class Number>
void DWFXMLSerializer::addNumbers(XMLText name, const Number* values, size_t count, XMLText prefix,
                                  std::source_location where) {
    requireStream(where);
    if (!values || count == 0) throw DWFInvalidArgumentException(u"No values provided for attribute", where);
    // The first number stands outside the loop so that blanks fall only between numbers: 1, 2 and
    // 3 become "1 2 3".
    std::string text = numberText(values[0]);
    for (size_t i = 1; i < count; ++i) text.append(" ").append(numberText(values[i]));
    addAttribute(name, text, prefix);
}

void DWFXMLSerializer::addAttribute(XMLText name, const int32_t* values, size_t count, XMLText prefix) {
    addNumbers(name, values, count, prefix);
}

void DWFXMLSerializer::addAttribute(XMLText name, const float* values, size_t count, XMLText prefix) {
    addNumbers(name, values, count, prefix);
}

void DWFXMLSerializer::addAttribute(XMLText name, const double* values, size_t count, XMLText prefix) {
    addNumbers(name, values, count, prefix);
}

void DWFXMLSerializer::addCData(XMLText text) {
    requireStream();
    // Text must therefore come before any child, and only once per element. Even an empty text
    // closes the start tag, so the element then ends with a full end tag instead of "/>".
    if (!m_startTagOpen) throw DWFUnexpectedException(u"No open element");
    emit([&] {
        m_buffer += '>';
        appendEscapedXML(m_buffer, text);
        m_startTagOpen = false;
    });
}

void DWFXMLSerializer::insertXMLStream(DWFInputStream* stream, bool closeStartTag) {
    requireStream();
    if (!stream) throw DWFUnexpectedException(u"No input stream specified");
    // Without closeStartTag the flag is left alone, so attributes may still follow the inserted
    // bytes.
    if (closeStartTag && std::exchange(m_startTagOpen, false)) m_buffer += '>';
    // A full block reaches the limit by itself and goes straight on to the stream, so long input
    // does not pile up in memory.
    char block[kBufferBytes];
    while (const size_t count = stream->read(block, sizeof block)) emit([&] { m_buffer.append(block, count); });
}

DWFXMLNamespaceBase::DWFXMLNamespaceBase(DWFString prefix, DWFString xmlns)
    : m_prefix(std::move(prefix)), m_xmlns(std::move(xmlns)) {
    // Tests the members, since the parameters have been moved from.
    if (m_prefix.empty() || m_xmlns.empty())
        throw DWFInvalidArgumentException(u"The full namespace definition must be provided.");
}

const DWFXMLNamespaceBase& DWFXMLSerializableBase::addNamespace(const DWFString&, const DWFString&) {
    throw DWFNotImplementedException(u"This serializable entity does not support additional namespaces.");
}

}  // namespace DWFCore
