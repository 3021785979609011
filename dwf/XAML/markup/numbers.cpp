/*
 * Spells numbers for the markup as briefly as their precision allows, and reads those forms that
 * the fast path in the header leaves over.
 */
#include "dwf/XAML/markup/numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "dwfcore/NumberText.h"
#include "dwfcore/Truncate.h"

namespace xaml {

void append_number(std::string& text, double value, int digits) {
    constexpr double greatest = std::numeric_limits<float>::max();
    // This also turns -0 into 0, so that no "-0" is written.
    value = std::isnan(value) || value == 0 ? 0 : std::clamp(value, -greatest, greatest);
    char number[32];
    char* const end = std::to_chars(number, std::end(number), value, std::chars_format::general, digits).ptr;
    std::replace(number, end, 'e', 'E');
    text.append(number, end);
}

void append_coordinate(std::string& text, double value) {
    // Most steps are whole, and an integer is written many times faster.
    if (const int32_t whole = DWFCore::trunc_i32(value); whole == value) {
        // Room enough for "-2147483648", which has 11 characters.
        char number[12];
        text.append(number, std::to_chars(number, std::end(number), whole).ptr);
    } else {
        // Below 1e8 there are at most 8 digits before the point, which leaves 2 of 10 for the
        // hundredths.
        append_number(text, value, std::abs(value) < 1e8 ? 10 : 12);
    }
}

void append_point(std::string& text, WT_Point_Double point) {
    append_coordinate(text, point.x);
    text += ',';
    append_coordinate(text, point.y);
}

std::string point_text(WT_Point_Double point) {
    std::string text;
    append_point(text, point);
    return text;
}

std::string number_list(std::initializer_list<double> values, int digits, std::string_view separator) {
    std::string text;
    for (const double value : values) {
        if (!text.empty()) text += separator;
        append_number(text, value, digits);
    }
    return text;
}

std::string matrix_text(const WT_Matrix2D& m, int digits) {
    return number_list({m(0, 0), m(1, 0), m(0, 1), m(1, 1), m(2, 0), m(2, 1)}, digits);
}

// Starts over from `start`, finds where the number ends and has that piece parsed as a whole. The
// digits summed up on the way may overflow, as their value is not used. A leading '+' is kept out
// of the piece. On failure, a sign or point that was passed stays consumed.
bool Number_Reader::read_any_form(const char* start, double& value) {
    m_next = start;
    const char* const number = take('+') ? m_next : start;
    if (number == start) take('-');
    uint64_t ignored = 0;
    size_t digits = take_digits(ignored);
    if (take('.')) digits += take_digits(ignored);
    if (digits == 0) return false;
    if (take('e') || take('E')) {
        if (!take('-')) take('+');
        take_digits(ignored);
    }
    value = DWFCore::parseDouble(std::string_view(number, m_next));
    return true;
}

}  // namespace xaml
