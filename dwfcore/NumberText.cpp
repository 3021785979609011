#include "dwfcore/NumberText.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace DWFCore {
namespace {

std::string format(double value, std::chars_format form, int precision) {
    constexpr int kMaxPrecision = 100;
    char text[kMaxPrecision + std::numeric_limits<double>::max_exponent10 + 8];
    return {text, std::to_chars(text, std::end(text), value, form, std::min(precision, kMaxPrecision)).ptr};
}

// The front of a text, consumed piece by piece.
template <class Char>
struct Scanner {
    bool atDigit() const { return !rest.empty() && rest[0] >= '0' && rest[0] <= '9'; }
    bool atExponent() const { return !rest.empty() && (rest[0] == 'e' || rest[0] == 'E'); }
    char take() {
        const Char c = rest[0];
        rest.remove_prefix(1);
        return char(c);
    }
    bool skip(Char c) {
        const bool found = rest.starts_with(c);
        if (found) take();
        return found;
    }
    // Saturates far outside the range of an int32_t.
    int64_t takeNumber() {
        int64_t value = 0;
        while (atDigit()) value = std::min<int64_t>(value * 10 + (take() - '0'), int64_t(1) << 40);
        return value;
    }

    std::basic_string_view<Char> rest;
};

// Collects the digits and their power of ten, and leaves the rounding to the standard library.
template <class Char>
double parse(std::basic_string_view<Char> text) {
    constexpr int kMaxDigits = 40;  // further ones are too small to count
    char number[kMaxDigits + 24];
    char* end = number;
    int64_t exponent = 0;

    Scanner<Char> scanner{text};
    const auto takeDigits = [&](bool fraction) {
        while (scanner.atDigit()) {
            const char digit = scanner.take();
            if (end - number == kMaxDigits) {
                exponent += !fraction;
                continue;
            }
            if (digit != '0' || end != number) *end++ = digit;
            exponent -= fraction;
        }
    };

    const double sign = scanner.skip('-') ? -1 : 1;
    takeDigits(false);
    if (!scanner.rest.empty() && !scanner.atExponent()) {
        scanner.take();
        takeDigits(true);
    }
    if (scanner.atExponent()) {
        scanner.take();
        const bool negative = scanner.skip('-');
        if (!negative && !scanner.rest.empty() && !scanner.atDigit()) scanner.take();
        exponent += negative ? -scanner.takeNumber() : scanner.takeNumber();
    }
    if (end == number) return sign * 0.0;

    *end++ = 'e';
    end = std::to_chars(end, std::end(number), exponent).ptr;
    double value = exponent > 0 ? std::numeric_limits<double>::infinity() : 0;  // stays when out of range
    std::from_chars(number, end, value);
    return sign * value;
}

}  // namespace

std::string formatGeneral(double value, int digits) { return format(value, std::chars_format::general, digits); }

std::string formatFixed(double value, int decimals) { return format(value, std::chars_format::fixed, decimals); }

std::string formatVersion(double version) {
    std::string scientific = format(version, std::chars_format::scientific, 1);
    if (!std::isfinite(version)) return scientific;
    const int exponent = parseDecimal32(scientific.substr(scientific.find('e') + 1));
    if (exponent < -4 || exponent > 1) return scientific;
    return formatFixed(version, 1 - exponent) + (exponent == 1 ? "." : "");
}

int32_t parseDecimal32(std::string_view text) {
    Scanner<char> scanner{text.substr(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()))};
    const bool negative = !scanner.skip('+') && scanner.skip('-');
    const int64_t value = scanner.takeNumber();
    return int32_t(std::clamp<int64_t>(negative ? -value : value, INT32_MIN, INT32_MAX));
}

double parseDouble(std::string_view text) { return parse(text); }
double parseDouble(std::u16string_view text) { return parse(text); }

}  // namespace DWFCore
