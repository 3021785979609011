#pragma once

// Conversions between UTF-16, UTF-8 and Windows-1252, without a locale. Header only.
// None of them fails: what cannot be converted becomes U+FFFD, or '?' in Windows-1252.
// `take` is for texts that go to the system or to a font; `take_leniently` for those that must go back into a file.

#include <algorithm>
#include <array>
#include <cstddef>
#include <iterator>
#include <string>
#include <string_view>

namespace unicode {

inline constexpr char32_t kReplacement = 0xFFFD;
inline constexpr char32_t kFirstSupplementary = 0x10000;

constexpr bool is_high_surrogate(char32_t c) { return c >= 0xD800 && c <= 0xDBFF; }
constexpr bool is_low_surrogate(char32_t c) { return c >= 0xDC00 && c <= 0xDFFF; }
constexpr bool is_surrogate(char32_t c) { return c >= 0xD800 && c <= 0xDFFF; }

// Takes one character off the front. Half a pair comes as it is. REQUIRES: !text.empty().
constexpr char32_t take_leniently(std::u16string_view& text) {
    const char32_t first = text[0];
    text.remove_prefix(1);
    if (!is_high_surrogate(first) || text.empty() || !is_low_surrogate(text[0])) return first;
    const char32_t second = text[0];
    text.remove_prefix(1);
    return kFirstSupplementary + ((first - 0xD800) << 10) + (second - 0xDC00);
}

// The same for UTF-8 as stored files hold it: continuation bytes are not tested, and the halves of a pair may come as
// three bytes each.
constexpr char32_t take_leniently(std::string_view& utf8) {
    const auto lead = static_cast<unsigned char>(utf8[0]);
    const size_t size = lead < 0x80 ? 1 : (lead & 0xF0) == 0xE0 ? 3 : (lead & 0xF8) == 0xF0 ? 4 : 2;
    const std::string_view sequence = utf8.substr(0, size);
    utf8.remove_prefix(sequence.size());
    if (size == 1) return lead;
    if (sequence.size() < size) return kReplacement;

    char32_t c = lead & (0x7F >> size);
    for (const char following : sequence.substr(1)) c = c << 6 | (following & 0x3F);
    return size < 4 || (c >= kFirstSupplementary && c <= 0x10FFFF) ? c : kReplacement;
}

// Takes one valid character off the front. REQUIRES: !text.empty().
constexpr char32_t take(std::u16string_view& text) {
    const char32_t c = take_leniently(text);
    return is_surrogate(c) ? kReplacement : c;
}

// The same for UTF-8. Of a malformed sequence it takes the bytes that could have begun a character.
constexpr char32_t take(std::string_view& utf8) {
    const auto lead = static_cast<unsigned char>(utf8[0]);
    utf8.remove_prefix(1);
    if (lead < 0x80) return lead;
    if (lead < 0xC2 || lead > 0xF4) return kReplacement;
    const int following = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
    char32_t c = lead & (0x3F >> following);
    for (int i = 0; i < following; ++i) {
        if (utf8.empty() || (utf8[0] & 0xC0) != 0x80) return kReplacement;
        c = c << 6 | (utf8[0] & 0x3F);
        utf8.remove_prefix(1);
    }
    const char32_t least = following == 1 ? 0x80 : following == 2 ? 0x800 : kFirstSupplementary;
    return c < least || c > 0x10FFFF || is_surrogate(c) ? kReplacement : c;
}

// Writes the one or two units of a character and returns their end.
template <class Out>
constexpr Out put_utf16(char32_t c, Out out) {
    if (c >= kFirstSupplementary) *out++ = static_cast<char16_t>(0xD800 + ((c - kFirstSupplementary) >> 10));
    *out++ = static_cast<char16_t>(c < kFirstSupplementary ? c : 0xDC00 + (c & 0x3FF));
    return out;
}

// The same for its one to four bytes.
template <class Out>
constexpr Out put_utf8(char32_t c, Out out) {
    int following = (c >= 0x80) + (c >= 0x800) + (c >= kFirstSupplementary);
    *out++ = static_cast<char>(following == 0 ? c : (0xFF80 >> following) | c >> 6 * following);
    while (following--) *out++ = static_cast<char>(0x80 | (c >> 6 * following & 0x3F));
    return out;
}

inline void append(std::u16string& text, char32_t c) { put_utf16(c, std::back_inserter(text)); }
inline void append(std::string& utf8, char32_t c) { put_utf8(c, std::back_inserter(utf8)); }

inline std::string to_utf8(std::u16string_view text) {
    std::string utf8;
    utf8.reserve(text.size());
    while (!text.empty()) append(utf8, take(text));
    return utf8;
}

inline std::u16string from_utf8(std::string_view utf8) {
    std::u16string text;
    text.reserve(utf8.size());
    while (!utf8.empty()) append(text, take(utf8));
    return text;
}

// The bytes 0x80 to 0x9F; all others, and the five unassigned ones among these, are their own code points.
inline constexpr std::array<char16_t, 32> kWindows1252 = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

constexpr char16_t from_windows1252(char byte) {
    const auto code = static_cast<unsigned char>(byte);
    return code >= 0x80 && code < 0xA0 ? kWindows1252[code - 0x80] : code;
}

constexpr char to_windows1252(char32_t c) {
    if (c < 0x80 || (c >= 0xA0 && c <= 0xFF)) return static_cast<char>(c);
    const auto found = std::ranges::find(kWindows1252, c);
    return found == kWindows1252.end() ? '?' : static_cast<char>(0x80 + (found - kWindows1252.begin()));
}

inline std::u16string from_windows1252(std::string_view bytes) {
    std::u16string text(bytes.size(), 0);
    std::ranges::transform(bytes, text.begin(), [](char byte) { return from_windows1252(byte); });
    return text;
}

inline std::string to_windows1252(std::u16string_view text) {
    std::string bytes;
    while (!text.empty()) bytes += to_windows1252(take(text));
    return bytes;
}

// At most `length` code units from the front, without parting a surrogate pair.
constexpr std::u16string_view cut(std::u16string_view text, size_t length) {
    if (length > 0 && length < text.size() && is_high_surrogate(text[length - 1])) --length;
    return text.substr(0, length);
}

// The text in a record's field: up to the first zero, or all of it.
template <size_t N>
constexpr std::u16string_view field_text(const char16_t (&field)[N]) {
    return {field, std::find(field, field + N, u'\0')};
}

// Puts as much of `text` into a record's field as fits before a terminating zero.
template <size_t N>
constexpr void set_field(char16_t (&field)[N], std::u16string_view text) {
    *std::ranges::copy(cut(text, N - 1), field).out = 0;
}

}  // namespace unicode
