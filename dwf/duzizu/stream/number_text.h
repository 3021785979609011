#pragma once

// Numbers as the text forms of the stream spell them, whatever the locale.
// The parsers fit `WT_Input::scan`: they answer `Need_More_Data` until they have seen the byte behind the number.

#include <charconv>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "dwf/duzizu/geometry.h"
#include "dwf/duzizu/opcode.h"
#include "dwf/duzizu/result.h"

namespace w2d {

constexpr bool is_digit(uint8_t c) { return c >= '0' && c <= '9'; }

// -1 for a byte that is none.
constexpr int hex_digit(uint8_t c) {
    if (is_digit(c)) return c - '0';
    const int lower = c | 0x20;
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

// Leaves `next` at a byte that is no blank.
inline WT_Result parse_blanks(const uint8_t*& next, const uint8_t* end) {
    while (next < end && WT_Opcode::is_blank(*next)) ++next;
    return next < end ? WT_Result::Success : WT_Result::Need_More_Data;
}

// Blanks, an optional sign, and blanks again.
inline WT_Result parse_sign(const uint8_t*& next, const uint8_t* end, bool& negative) {
    WT_TRY(parse_blanks(next, end));
    negative = *next == '-';
    if (!negative && *next != '+') return WT_Result::Success;
    return parse_blanks(++next, end);
}

// At least one digit. Too many wrap round.
inline WT_Result parse_digits(const uint8_t*& next, const uint8_t* end, uint32_t& value) {
    const uint8_t* digit = next;
    uint32_t sum = 0;
    for (; digit < end && is_digit(*digit); ++digit) sum = sum * 10 + (*digit - '0');
    if (digit == end) return WT_Result::Need_More_Data;
    if (digit == next) return WT_Result::Corrupt_Data;
    next = digit;
    value = sum;
    return WT_Result::Success;
}

inline WT_Result parse_integer(const uint8_t*& next, const uint8_t* end, int32_t& value) {
    bool negative = false;
    uint32_t magnitude = 0;
    WT_TRY(parse_sign(next, end, negative));
    WT_TRY(parse_digits(next, end, magnitude));
    value = static_cast<int32_t>(negative ? -magnitude : magnitude);
    return WT_Result::Success;
}

// REQUIRES: `next` stands at the byte behind a number.
inline WT_Result parse_comma_and_integer(const uint8_t*& next, const uint8_t* end, int32_t& value) {
    return *next == ',' ? parse_integer(++next, end, value) : WT_Result(WT_Result::Corrupt_Data);
}

inline WT_Result parse_point(const uint8_t*& next, const uint8_t* end, WT_Logical_Point& point) {
    WT_TRY(parse_integer(next, end, point.x));
    return parse_comma_and_integer(next, end, point.y);
}

// With "." or "," before the fraction. A number beyond the range of doubles gives the greatest one.
WT_Result parse_double(const uint8_t*& next, const uint8_t* end, double& value);

struct Padding {
    size_t width = 0;
    char fill = ' ';  // zeros go behind the sign, blanks before it

    std::string apply(std::string_view number) const;
};

// One printf conversion of a double.
struct Double_Format {
    std::chars_format style = std::chars_format::general;
    int precision = 11;
    Padding padding{};

    static std::optional<Double_Format> parse(std::string_view conversion);
    // Always a text that `parse_double` reads: infinities become the greatest numbers, NaN becomes 0.
    std::string apply(double value) const;
};

}  // namespace w2d
