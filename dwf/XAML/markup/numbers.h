#pragma once

// Numbers as a page and its side file spell them, whatever the locale.

#include <initializer_list>
#include <string>
#include <string_view>

#include "dwf/duzizu/matrix.h"
#include "dwf/duzizu/stream/number_text.h"
#include "dwfcore/Truncate.h"

namespace xaml {

// floor(value + 0.5), saturating. NaN gives 0.
constexpr int32_t round_i32(double value) {
    const double raised = value + 0.5;
    const int32_t truncated = DWFCore::trunc_i32(raised);
    return truncated > raised && truncated != INT32_MIN ? truncated - 1 : truncated;
}
constexpr WT_Logical_Point round_point(WT_Point_Double point) { return {round_i32(point.x), round_i32(point.y)}; }

// "%.*G", but always a number: infinities become the greatest that a viewer holds, and NaN becomes 0.
void append_number(std::string& text, double value, int digits);
// With 10 digits, or as many more as it takes to keep the hundredths. A comma stands between x and y.
void append_coordinate(std::string& text, double value);
void append_point(std::string& text, WT_Point_Double point);

std::string point_text(WT_Point_Double point);
std::string number_list(std::initializer_list<double> values, int digits, std::string_view separator = ",");
// The six numbers of a transform: (0,0), (1,0), (0,1), (1,1), (2,0), (2,1).
std::string matrix_text(const WT_Matrix2D& matrix, int digits);

// Takes numbers from the front of a text. Blanks and commas before a number are passed over.
class Number_Reader {
public:
    explicit Number_Reader(std::string_view text) : m_next(text.data()), m_end(text.data() + text.size()) {}

    // False when no number comes next.
    bool read(double& value) {
        skip_separators();
        const char* const start = m_next;
        const bool negative = take('-');
        uint64_t digits = 0;
        const size_t whole = take_digits(digits);
        const size_t decimals = take('.') ? take_digits(digits) : 0;
        const size_t count = whole + decimals;
        if (count == 0 || count > exact_digits || (peek() | ' ') == 'e') [[unlikely]] {
            return read_any_form(start, value);
        }
        value = static_cast<double>(negative ? -static_cast<int64_t>(digits) : static_cast<int64_t>(digits));
        if (decimals) value /= powers_of_ten[decimals];
        return true;
    }

    // False unless two numbers come next.
    bool read(WT_Point_Double& point) { return read(point.x) && read(point.y); }

    // Whether what comes next begins as a number does.
    bool at_number() {
        skip_separators();
        return w2d::is_digit(peek()) || peek() == '-' || peek() == '.' || peek() == '+';
    }

    bool at_end() const { return m_next == m_end; }
    // REQUIRES: !at_end().
    char take() { return *m_next++; }

private:
    // A double holds so many digits and their power of ten exactly, so that one division rounds correctly.
    static constexpr size_t exact_digits = 15;
    static constexpr double powers_of_ten[exact_digits + 1] = {1e0, 1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                                               1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};

    char peek() const { return at_end() ? '\0' : *m_next; }
    bool take(char wanted) {
        const bool found = peek() == wanted;
        m_next += found;
        return found;
    }
    void skip_separators() {
        while (!at_end() && (*m_next == ',' || static_cast<uint8_t>(*m_next) <= ' ')) ++m_next;
    }
    size_t take_digits(uint64_t& digits) {
        const char* const start = m_next;
        for (; w2d::is_digit(peek()); ++m_next) digits = digits * 10 + (*m_next - '0');
        return m_next - start;
    }
    bool read_any_form(const char* start, double& value);

    const char* m_next;
    const char* m_end;
};

}  // namespace xaml
