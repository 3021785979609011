#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "dwf/duzizu/result.h"

class WT_File;

// A text of the 2D stream, in one of two forms. It is 8-bit ("ASCII") when all its characters are below 128, or when
// a stream gave it as bytes, which then belong to that stream's code page. Otherwise it is UTF-16.
// Texts of different forms are never equal. Not thread-safe, even for reading.
class WT_Counted_String {
public:
    WT_Counted_String() = default;
    WT_Counted_String(std::string_view text) { set(text); }
    WT_Counted_String(std::u16string_view text) { set(text); }
    // A null pointer is the empty text.
    WT_Counted_String(const char* text) { set(text ? text : ""); }
    WT_Counted_String(const char16_t* text) { set(text ? text : u""); }
    WT_Counted_String(int32_t length, const char* text) { set(length, text); }
    WT_Counted_String(int32_t length, const char16_t* text) { set(length, text); }

    // Bytes above 127 are taken as the code points of the same value.
    void set(std::string_view text);
    void set(std::u16string_view text);
    // Keeps the 8-bit form, whatever the bytes are.
    void set_bytes(std::string bytes);
    template <class Char>
    void set(int32_t length, const Char* text) {
        set(std::basic_string_view<Char>(text, text && length > 0 ? length : 0));
    }

    int32_t length() const { return static_cast<int32_t>(is_ascii() ? m_narrow.size() : m_wide.size()); }
    bool empty() const { return length() == 0; }
    // False for the empty text.
    bool is_ascii() const { return !m_narrow.empty(); }
    // Null unless is_ascii().
    const char* ascii() const { return is_ascii() ? m_narrow.c_str() : nullptr; }
    // The text of either form as 16-bit units. The bytes of an 8-bit text are read in the code page that its stream had
    // in force, and those of any other as one unit each. Null for the empty text.
    const char16_t* unicode() const { return empty() ? nullptr : units().data(); }
    // The same with its length. Both last until the text changes.
    std::u16string_view units() const;

    // Without regard to case means A to Z only.
    bool is_equal(const WT_Counted_String& other, bool case_sensitive = true) const;
    bool equals(const char* text) const { return is_equal(text, false); }
    friend bool operator==(const WT_Counted_String& a, const WT_Counted_String& b) { return a.is_equal(b); }
    // No stream can choose texts that collide, and it differs from run to run.
    size_t hash() const;
    // At most the memory that the characters take, in both forms.
    size_t footprint() const { return m_narrow.size() + sizeof(char16_t) * length(); }

    // Reads a bare or quoted word, hexadecimal units between double quotes, or counted units between braces.
    WT_Result read_operands(WT_File& file);
    WT_Result serialize(WT_File& file, bool force_quotes = false) const;

    // Unit by unit: the low byte of each, or each byte as a unit.
    static std::string narrow(std::u16string_view text);
    static std::u16string widen(std::string_view text);
    // 0 for a byte that is no hexadecimal digit.
    static int hex_value(uint8_t digit);

private:
    std::string m_narrow;
    mutable std::u16string m_wide;  // for an 8-bit text, filled when first asked for, unless a code page matters
};

template <>
struct std::hash<WT_Counted_String> {
    size_t operator()(const WT_Counted_String& text) const { return text.hash(); }
};
