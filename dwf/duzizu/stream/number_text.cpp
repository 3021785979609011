/*
 * Turns number text into doubles and back without the locale. `parse_double` respells its input
 * into a plain form that `std::from_chars` takes, so a comma and blanks around the sign are dealt
 * with first. `Double_Format::parse` reads a printf conversion once, and `apply` then prints any
 * number of values with it, passing each result through `Padding::apply`.
 */
#include "dwf/duzizu/stream/number_text.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "dwfcore/Refusal.h"

namespace w2d {

WT_Result parse_double(const uint8_t*& next, const uint8_t* end, double& value) {
    bool negative = false;
    WT_TRY(parse_sign(next, end, negative));
    if (!is_digit(*next) && *next != '.' && *next != ',') return WT_Result::Corrupt_Data;

    // The leading zero gives `from_chars` a digit when the input starts with its point: ".5"
    // becomes "0.5".
    std::string text = "0";
    const auto copy_digits = [&] {
        const uint8_t* const first = next;
        next = std::find_if_not(first, end, [](uint8_t c) { return is_digit(c); });
        text.append(reinterpret_cast<const char*>(first), next - first);
    };
    copy_digits();
    text += '.';
    const size_t point = text.size() - 1;
    if (next < end && (*next == '.' || *next == ',')) {
        ++next;
        copy_digits();
    }
    // Checked before asking for more, so an endless run of digits is refused instead of being
    // collected.
    if (text.size() > limits::text_bytes) return DWFCore::refused(WT_Result::Corrupt_Data);
    if (next == end) return WT_Result::Need_More_Data;

    int32_t exponent = 0;
    if (*next == 'e' || *next == 'E') WT_TRY(parse_integer(++next, end, exponent));
    // Digits before the point, less leading zeros, plus the exponent. "1e400" is respelled
    // "01.e400" and gives 2 - 1 + 400 = 401.
    const int64_t magnitude = int64_t(point) - int64_t(text.find_first_not_of("0.")) + exponent;
    text += 'e' + std::to_string(exponent);

    if (std::from_chars(text.data(), text.data() + text.size(), value).ec != std::errc()) {
        // `from_chars` leaves `value` alone when out of range, so the magnitude tells overflow
        // from underflow: 401 gives DBL_MAX, and "1e-400" with -399 gives 0.
        value = magnitude > 0 ? DBL_MAX : 0;
    }
    if (negative) value = -value;
    return WT_Result::Success;
}

std::string Padding::apply(std::string_view number) const {
    std::string text(number);
    // "-5" at width 4 becomes "-005" with zeros and "  -5" with blanks.
    if (text.size() < width) text.insert(fill == '0' && text.starts_with('-') ? 1 : 0, width - text.size(), fill);
    return text;
}

std::optional<Double_Format> Double_Format::parse(std::string_view conversion) {
    const auto take = [&](char c) {
        const bool found = conversion.starts_with(c);
        if (found) conversion.remove_prefix(1);
        return found;
    };
    const auto take_number = [&] {
        uint8_t number = 0;
        // A number above 255 is not consumed, so "%300f" still has "300f" left at the end and is
        // rejected. A missing number counts as 0.
        const auto [behind, error] = std::from_chars(conversion.data(), conversion.data() + conversion.size(), number);
        if (error == std::errc()) conversion.remove_prefix(behind - conversion.data());
        return number;
    };
    if (!take('%')) return std::nullopt;
    Double_Format format;
    format.padding.fill = take('0') ? '0' : ' ';
    format.padding.width = take_number();
    format.precision = take('.') ? take_number() : 6;
    take('l');
    if (conversion == "e")
        format.style = std::chars_format::scientific;
    else if (conversion == "f")
        format.style = std::chars_format::fixed;
    else if (conversion != "g")
        return std::nullopt;
    return format;
}

std::string Double_Format::apply(double value) const {
    value = std::isnan(value) ? 0 : std::clamp(value, -DBL_MAX, DBL_MAX);
    // Enough for -DBL_MAX in fixed style at precision 255: a sign, 309 digits, the point and 255
    // decimals make 566 of the 571 characters.
    char text[DBL_MAX_10_EXP + UINT8_MAX + 8];
    return padding.apply({text, std::to_chars(text, std::end(text), value, style, precision).ptr});
}

}  // namespace w2d
