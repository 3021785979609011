#pragma once

// Writes compact UTF-8 XML, without whitespace between tags, and the writing side of the classes that stand for
// XML elements. Not thread-safe.

#include <concepts>
#include <cstdint>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

#include "dwfcore/Stream.h"
#include "dwfcore/String.h"
#include "dwfcore/UUID.h"
#include "dwfcore/XMLNamespaces.h"

namespace DWFCore {

// A parameter that takes text in any of its forms, UTF-16 or UTF-8, without copying it. At most one view is filled.
struct XMLText {
    XMLText() = default;
    XMLText(const DWFString& text) : wide(text.view()) {}
    XMLText(const char16_t* text) : wide(text ? text : u"") {}
    XMLText(std::u16string_view text) : wide(text) {}
    XMLText(const std::u16string& text) : wide(text) {}
    XMLText(const char* text) : utf8(text ? text : "") {}
    XMLText(std::string_view text) : utf8(text) {}
    XMLText(const std::string& text) : utf8(text) {}

    bool empty() const { return wide.empty() && utf8.empty(); }

    std::u16string_view wide;
    std::string_view utf8;
};

// Appends `text` as the serializer writes a value: ASCII, with references for all else, and without the characters
// that XML cannot hold. Throws DWFInvalidArgumentException for a high surrogate that stands alone.
void appendEscapedXML(std::string& xml, XMLText text);

// A `prefix` goes in front of the name as it is, so it includes its colon ("dwf:"). A name that our parser would
// not read is refused with DWFInvalidArgumentException. Writing without an attached stream throws
// DWFUnexpectedException.
class DWFXMLSerializer {
public:
    // REQUIRES: `uuid` outlives the serializer.
    explicit DWFXMLSerializer(DWFUUID& uuid) : m_uuid(uuid) {}
    DWFXMLSerializer(const DWFXMLSerializer&) = delete;
    DWFXMLSerializer& operator=(const DWFXMLSerializer&) = delete;
    // Writes what is still buffered but cannot report a failure to: call detach() first.
    virtual ~DWFXMLSerializer();

    // Detaches the former stream; open elements stay open. REQUIRES: `stream` lives until it is detached.
    void attach(DWFOutputStream& stream);
    // Output is buffered: only now is all of it in the stream.
    void detach();

    void emitXMLHeader();
    // Throws DWFUnexpectedException beyond the depth that the parser reads.
    void startElement(XMLText name, XMLText prefix = {});
    // Writes "/>" for an element without content.
    void endElement();

    // REQUIRES for all forms: the start tag is still open. An empty text writes nothing at all.
    void addAttribute(XMLText name, XMLText value, XMLText prefix = {});
    // Numbers are written so that they read back unchanged; those of an array with a blank between them.
    void addAttribute(XMLText name, const int32_t* values, size_t count, XMLText prefix = {});
    void addAttribute(XMLText name, const float* values, size_t count, XMLText prefix = {});
    void addAttribute(XMLText name, const double* values, size_t count, XMLText prefix = {});
    void addAttribute(XMLText name, std::integral auto value, XMLText prefix = {}) {
        addAttribute(name, std::to_string(value), prefix);
    }
    void addAttribute(XMLText name, std::floating_point auto value, XMLText prefix = {}) {
        addAttribute(name, &value, 1, prefix);
    }

    // Escaped text as the element's content. Throws unless its start tag is still open.
    void addCData(XMLText text);
    // Copies ready-made XML unchanged. Without `closeStartTag` the bytes land inside a start tag that is open.
    void insertXMLStream(DWFInputStream* stream, bool closeStartTag = true);

    // The namespace that the open elements give a prefix, without its colon. Null when they declare none.
    const std::string* namespaceOf(std::string_view prefix) const {
        const XMLNamespaces::Declaration* const declaration = m_namespaces.find(prefix);
        return declaration ? &declaration->xmlns : nullptr;
    }

    DWFString nextUUID(bool squash) { return m_uuid.next(squash); }

private:
    void requireStream(std::source_location where = std::source_location::current()) const;
    template <class Writer>
    void emit(Writer&& writer, std::source_location where = std::source_location::current());
    template <class Number>
    void addNumbers(XMLText name, const Number* values, size_t count, XMLText prefix,
                    std::source_location where = std::source_location::current());

    DWFUUID& m_uuid;
    DWFOutputStream* m_stream = nullptr;
    std::string m_buffer;
    std::vector<std::string> m_openElements;
    XMLNamespaces m_namespaces;
    bool m_startTagOpen = false;
};

class DWFXMLNamespaceBase {
public:
    // Throws DWFInvalidArgumentException when either is empty.
    DWFXMLNamespaceBase(DWFString prefix, DWFString xmlns);
    virtual ~DWFXMLNamespaceBase() = default;

    virtual const DWFString& prefix() const { return m_prefix; }
    virtual const DWFString& xmlns() const { return m_xmlns; }

private:
    DWFString m_prefix;
    DWFString m_xmlns;
};

class DWFXMLSerializableBase {
public:
    explicit DWFXMLSerializableBase(DWFString defaultNamespace = {})
        : m_defaultNamespace(std::move(defaultNamespace)) {}
    virtual ~DWFXMLSerializableBase() = default;

    virtual void serializeXML(DWFXMLSerializer& serializer, unsigned flags) = 0;
    // The prefix that this object's elements take under these flags.
    virtual DWFString namespaceXML(unsigned flags) const = 0;

    const DWFString& defaultNamespace() const { return m_defaultNamespace; }
    virtual void setDefaultNamespace(const DWFString& prefix) { m_defaultNamespace = prefix; }
    // Throws DWFNotImplementedException unless the class accepts further namespaces.
    virtual const DWFXMLNamespaceBase& addNamespace(const DWFString& prefix, const DWFString& xmlns);

private:
    DWFString m_defaultNamespace;
};

}  // namespace DWFCore
