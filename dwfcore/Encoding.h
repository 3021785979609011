#pragma once

// The conversions of single characters on which DWFString, the exceptions and the XML serializer agree.
// For use inside dwfcore.

#include <algorithm>
#include <string_view>

#include "dwfcore/Exception.h"

namespace DWFCore::encoding {

inline constexpr char32_t kReplacement = 0xFFFD;
inline constexpr char32_t kFirstSupplementary = 0x10000;

constexpr bool isHighSurrogate(char32_t c) { return c >= 0xD800 && c <= 0xDBFF; }
constexpr bool isLowSurrogate(char32_t c) { return c >= 0xDC00 && c <= 0xDFFF; }

// Takes the first character off `text`. Half a pair comes as it is. REQUIRES: !text.empty().
inline char32_t take(std::u16string_view& text) {
    const char32_t first = text[0];
    text.remove_prefix(1);
    if (!isHighSurrogate(first) || text.empty() || !isLowSurrogate(text[0])) return first;
    const char32_t second = text[0];
    text.remove_prefix(1);
    return kFirstSupplementary + ((first - 0xD800) << 10) + (second - 0xDC00);
}

// Writes one to four bytes and returns their end.
inline char* putUTF8(char32_t c, char* out) {
    constexpr unsigned char kLead[] = {0, 0xC0, 0xE0, 0xF0};
    int following = (c >= 0x80) + (c >= 0x800) + (c >= kFirstSupplementary);
    *out++ = char(kLead[following] | c >> 6 * following);
    while (following--) *out++ = char(0x80 | (c >> 6 * following & 0x3F));
    return out;
}

// Whether XML 1.0 can hold the character, be it as a reference.
constexpr bool isXMLCharacter(char32_t c) {
    if (c < 0x20) return c == '\t' || c == '\n' || c == '\r';
    return !isHighSurrogate(c) && !isLowSurrogate(c) && c != 0xFFFE && c != 0xFFFF;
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
        const char32_t c = take(text);
        if (escapeNonASCII && isHighSurrogate(c))
            throw DWFInvalidArgumentException(u"Not a valid Unicode string", "DWFCore::DWFString::EncodeXML");
        if (!isXMLCharacter(c)) continue;

        std::string_view entity = entityFor(c);
        if (!escapeNonASCII && (c == '\n' || c == '\r')) entity = c == '\n' ? "&#xa;" : "&#xd;";
        if (!entity.empty())
            out.append(entity.begin(), entity.end());
        else if (escapeNonASCII)
            appendReference(out, c, c >= kFirstSupplementary ? 8 : 4);
        else
            out.append(start, text.begin());
    }
}

}  // namespace DWFCore::encoding
