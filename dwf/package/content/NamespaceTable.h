#pragma once

#include <map>
#include <source_location>

#include "dwf/package/XMLSerializable.h"

namespace DWFPackaging {

// The further namespaces of a document, in the order of their prefixes.
class NamespaceTable {
public:
    // A prefix that is taken is a DWFUnexpectedException, in the caller's name.
    const DWFXMLNamespace& add(const DWFString& prefix, const DWFString& xmlns,
                               std::source_location caller = std::source_location::current()) {
        const auto [entry, isNew] = m_namespaces.try_emplace(prefix, prefix, xmlns);
        if (!isNew) throw DWFUnexpectedException(u"This namespace has already been defined.", caller);
        return entry->second;
    }

    // Opens the root element of a document that follows `schema`, with all declarations and the version.
    void startRoot(DWFXMLSerializer& serializer, const char* name, const DWFString& prefix, const DWFString& schema,
                   const char* schemaPath, const DWFString& version) const {
        const DWFString own = schema + version;
        serializer.startElement(name, prefix);
        serializer.addAttribute(kOwnPrefix, own, DWFXML::Prefix::xmlns);
        serializer.addAttribute(DWFXML::Attribute::schemaLocation, own + u" " + DWFXML::kFormatHost + schemaPath,
                                DWFXML::Prefix::xmlns);
        for (const auto& [further, xmlNamespace] : m_namespaces) {
            // An attribute that stands twice would make the document unreadable.
            if (further == DWFString(kOwnPrefix) || further == DWFString(DWFXML::Attribute::schemaLocation)) continue;
            serializer.addAttribute(further, xmlNamespace.xmlns(), DWFXML::Prefix::xmlns);
        }
        serializer.addAttribute(DWFXML::Attribute::version, version);
    }

    // Declares them all on the element that has just been opened.
    void declare(DWFXMLSerializer& serializer) const {
        for (const auto& [prefix, xmlNamespace] : m_namespaces)
            serializer.addAttribute(prefix, xmlNamespace.xmlns(), DWFXML::Prefix::xmlns);
    }

private:
    static constexpr char kOwnPrefix[] = "dwf";

    std::map<DWFString, DWFXMLNamespace> m_namespaces;
};

}  // namespace DWFPackaging
