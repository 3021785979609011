#pragma once

// How characters go into XML, on which DWFString and the serializer agree. For use inside dwfcore.

#include <algorithm>
#include <string_view>

#include "dwfcore/Exception.h"
#include "platform/text/unicode.h"

namespace DWFCore::encoding {

// Whether XML 1.0 can hold the character, be it as a reference.
constexpr bool isXMLCharacter(char32_t c) {
    if (c < 0x20) return c == '\t' || c == '\n' || c == '\r';
    return !unicode::is_surrogate(c) && c != 0xFFFE && c != 0xFFFF;
}

// The entity that stands for a character of the markup; empty for all others.
constexpr std::string_view entityFor(char32_t c) {
    switch (c) {
        case '<': return "&lt;";
        case '>': return "&gt;";
        case '&': return "&amp;";
        case '"': return "&quot;";
        case '\'': return "&apos;";
        default: return {};
    }
}

// Whether the character goes into XML as it is, in every encoding.
constexpr bool isPlainXML(char32_t c) { return c >= 0x20 && c < 0x80 && entityFor(c).empty(); }

// Appends "&#x...;" with that many digits.
template <class Out>
void appendReference(Out& out, char32_t c, int digits) {
    out.append({'&', '#', 'x'});
    while (digits--) out.push_back("0123456789ABCDEF"[c >> 4 * digits & 0xF]);
    out.push_back(';');
}

// Appends the text, up to its first zero, to a standard string. REQUIRES: `escapeNonASCII` for an 8-bit `out`.
template <class Out>
void appendEscapedXML(Out& out, std::u16string_view text, bool escapeNonASCII) {
    while (true) {
        const size_t plain = std::ranges::find_if_not(text, [](char16_t c) { return isPlainXML(c); }) - text.begin();
        out.resize(out.size() + plain);
        std::copy_n(text.begin(), plain, out.end() - plain);
        text.remove_prefix(plain);
        if (text.empty() || text[0] == 0) return;

        const auto start = text.begin();
        const char32_t c = unicode::take_leniently(text);
        if (escapeNonASCII && unicode::is_high_surrogate(c))
            throw DWFInvalidArgumentException(u"Not a valid Unicode string", "DWFCore::DWFString::EncodeXML");
        if (!isXMLCharacter(c)) continue;

        std::string_view entity = entityFor(c);
        if (!escapeNonASCII && (c == '\n' || c == '\r')) entity = c == '\n' ? "&#xa;" : "&#xd;";
        if (!entity.empty())
            out.append(entity.begin(), entity.end());
        else if (escapeNonASCII)
            appendReference(out, c, c >= unicode::kFirstSupplementary ? 8 : 4);
        else
            out.append(start, text.begin());
    }
}

}  // namespace DWFCore::encoding
