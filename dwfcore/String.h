#pragma once

// The text of every package-level class: a value that holds UTF-16 and takes 8-bit input as UTF-8.
// A size that is passed beside a pointer counts BYTES, also for UTF-16. A null pointer is an empty text.
// Texts are ordered by code unit; nothing here consults the locale. Not thread-safe.
// A lack of memory is a DWFMemoryException.

#include <compare>
#include <concepts>
#include <cstddef>
#include <string>
#include <string_view>
#include <utility>

#include "dwfcore/Exception.h"
#include "dwfcore/Hash.h"

namespace DWFCore {

// The standard library's own UTF-16 texts, with which a DWFString compares without a copy.
template <class Text>
concept StandardText = std::same_as<Text, std::u16string> || std::same_as<Text, std::u16string_view>;

class DWFString {
public:
    // As the length of a substring: all that is left.
    static constexpr size_t kToEnd = size_t(-1);

    DWFString() = default;
    DWFString(const DWFString& other) : DWFString(other.view()) {}
    DWFString(DWFString&&) = default;
    DWFString(const char16_t* text) : DWFString(std::u16string_view(text ? text : u"")) {}
    DWFString(const char16_t* data, size_t bytes) { append(data, bytes); }
    DWFString(std::u16string_view text);
    DWFString(std::u16string text) : m_text(std::move(text)) {}
    DWFString(const char* utf8) { append(utf8); }
    DWFString(const char* utf8, size_t bytes) { append(utf8, bytes); }
    DWFString(std::string_view utf8) { append(utf8.data(), utf8.size()); }
    DWFString(const std::string& utf8) { append(utf8.data(), utf8.size()); }
    // An empty string with room for `chars` characters.
    explicit DWFString(size_t chars);

    DWFString& operator=(const DWFString& other);
    DWFString& operator=(DWFString&&) = default;

    // One empty string for the whole process, for handles that are not set yet.
    static const DWFString& Empty();

    void destroy() { m_text.clear(); }
    void assign(const DWFString& text) { *this = text; }
    void assign(const char* utf8, size_t bytes) { *this = DWFString(utf8, bytes); }
    void assign(const char16_t* data, size_t bytes) { *this = DWFString(data, bytes); }

    DWFString& append(const DWFString& text);
    DWFString& append(char16_t character);
    DWFString& append(const char16_t* text);
    DWFString& append(const char16_t* data, size_t bytes);
    DWFString& append(const char* utf8);
    DWFString& append(const char* utf8, size_t bytes);
    template <class Text>
    DWFString& operator+=(const Text& text) {
        return append(text);
    }
    friend DWFString operator+(DWFString left, const DWFString& right) { return std::move(left.append(right)); }

    bool empty() const { return m_text.empty(); }
    size_t chars() const { return m_text.size(); }
    size_t bytes() const { return m_text.size() * sizeof(char16_t); }
    // REQUIRES: index < chars().
    char16_t operator[](size_t index) const { return m_text[index]; }
    auto begin() const { return m_text.begin(); }
    auto end() const { return m_text.end(); }

    std::u16string_view view() const { return m_text; }
    operator std::u16string_view() const noexcept { return m_text; }
    // Zero-terminated and never null.
    const char16_t* c_str() const { return m_text.c_str(); }
    // Null for an empty string.
    explicit operator const char16_t*() const { return empty() ? nullptr : c_str(); }

    // The UTF-8 forms end at the first zero character.
    std::string utf8() const;
    // Writes a terminator too and returns the bytes before it. An empty string leaves the buffer alone.
    size_t getUTF8(char* buffer, size_t bytes) const;
    // The caller releases `*buffer` with delete[].
    size_t getUTF8(char** buffer) const;

    // Throws unless start < chars(), so always for an empty string.
    DWFString substring(size_t start, size_t length = kToEnd) const;
    bool startsWith(std::u16string_view text) const { return view().starts_with(text); }
    bool endsWith(std::u16string_view text) const { return view().ends_with(text); }

    // Searches give an index, or -1. In reverse, `offset` counts from the end. An empty pattern is never found.
    int find(char16_t character, int offset = 0, bool reverse = false) const;
    int find(const char16_t* pattern, int offset = 0, bool reverse = false) const;
    int findFirst(char16_t character) const { return find(character); }
    int findLast(char16_t character) const { return find(character, 0, true); }
    static int Find(const char16_t* text, char16_t character, int offset = 0, bool reverse = false);
    static int Find(const char16_t* text, const char16_t* pattern, int offset = 0, bool reverse = false);
    static int FindFirst(const char16_t* text, char16_t character) { return Find(text, character); }
    static int FindLast(const char16_t* text, char16_t character) { return Find(text, character, 0, true); }

    bool operator==(const DWFString& other) const { return m_text == other.m_text; }
    // An empty string equals the null pointer, which it converts to, and NOT u"": ask empty() instead.
    bool operator==(const char16_t* text) const { return text ? !empty() && view() == text : empty(); }
    bool operator==(const StandardText auto& text) const { return view() == text; }
    std::strong_ordering operator<=>(const DWFString& other) const { return m_text <=> other.m_text; }
    std::strong_ordering operator<=>(const StandardText auto& text) const { return m_text <=> text; }

    // The conversions return the size of their output without its terminator, and throw DWFOverflowException when
    // `dst` cannot take it. Except for DecodeUTF8, a null `dst` asks for the size alone.

    static size_t DecodeUTF8(const char* src, size_t srcBytes, char16_t* dst, size_t dstBytes);
    static size_t EncodeUTF8(const char16_t* src, size_t srcBytes, char* dst, size_t dstBytes);
    // Without `standard`, "_" stands for "/" and nothing is padded. No terminator is written.
    static size_t EncodeBase64(const void* src, size_t srcBytes, char* dst, size_t dstBytes, bool standard = true);
    // Stops at the first character outside the alphabet.
    static size_t DecodeBase64(const char* src, size_t srcChars, void* dst, size_t dstBytes, bool standard = true);
    // Characters that XML cannot hold in any form are left out. Each byte of the 8-bit form is one character.
    static size_t EncodeXML(const char* src, size_t srcBytes, char* dst, size_t dstBytes);
    static size_t EncodeXML(const char16_t* src, size_t srcBytes, char16_t* dst, size_t dstBytes, bool escapeNonASCII);

    // See parseDouble() in NumberText.h.
    static double StringToDouble(const char* text);
    static double StringToDouble(const char16_t* text);
    // Turns each single printing character between two digits into ".". Returns `text`.
    static char* RepairDecimalSeparator(char* text);
    static char16_t* RepairDecimalSeparator(char16_t* text);
    // "%.*G" for a width of -1, else "%*.*f", with at most 17 digits. Cut to `count` characters, terminator included.
    static void FormatDouble(char* dst, size_t count, double value, short precision = 17, short width = -1);
    static void FormatDouble(char16_t* dst, size_t count, double value, short precision = 17, short width = -1);
    // The same, cut at 63 characters.
    static DWFString DoubleToString(double value, short precision = 17, short width = -1);

private:
    std::u16string m_text;
};

}  // namespace DWFCore

// These texts come out of files. No output may depend on the order of a table that they key.
template <>
struct std::hash<DWFCore::DWFString> : DWFCore::KeyedHash {};
