/*
 * Checks, reads and writes dash patterns, and finds them by id in a list. Reading takes the id and
 * then values for as long as a comma follows. Writing brings the line style up to date first, then
 * puts down the id, and the values too unless the file's list holds an equal pattern.
 */
#include "dwf/duzizu/attributes/dash_pattern.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"
#include "dwfcore/Refusal.h"

using namespace w2d;

namespace {
constexpr int32_t values_to_a_line = 6;
}

const WT_Dash_Pattern& WT_Dash_Pattern::null() {
    static const WT_Dash_Pattern pattern;
    return pattern;
}

WT_Dash_Pattern::WT_Dash_Pattern(int32_t id, int32_t count, const int16_t* values) {
    if (const WT_Result result = set(id, count, values); result != WT_Result::Success) throw result;
}

WT_Result WT_Dash_Pattern::set(int32_t id, int32_t count, const int16_t* values) {
    if (count < 0 || count % 2 != 0 || count > limits::dash_values) return WT_Result::Usage_Error;
    if (count > 0 && !values) return WT_Result::Usage_Error;
    // The new vector is complete before the old one goes, so `values` may point into this very
    // pattern. A null pointer gets here only with a count of 0.
    m_values = std::vector(values, values + count);
    m_id = id;
    return WT_Result::Success;
}

int16_t WT_Dash_Pattern::operator[](int32_t index) const {
    if (index < 0 || index >= count()) throw WT_Result(WT_Result::Usage_Error);
    return m_values[index];
}

WT_Result WT_Dash_Pattern::read(const WT_Opcode& opcode, WT_File& file) {
    uint8_t next = 0;
    m_values.clear();
    WT_TRY(file.read_text(m_id));
    WT_TRY(file.peek(next));
    // No comma stands before the first value, so anything but the closing parenthesis starts the
    // loop. After that, a comma has to announce each further value.
    for (bool more = next != ')'; more;) {
        int32_t value = 0;
        WT_TRY(file.read_text(value));
        if (count() == limits::dash_values) return DWFCore::refused(WT_Result::Corrupt_Data);
        m_values.push_back(static_cast<int16_t>(value));
        WT_TRY(file.peek(next));
        more = next == ',';
        if (more) WT_TRY(expect(file, ','));
    }
    return opcode.skip_past_matching_paren(file);
}

WT_Result WT_Dash_Pattern::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    WT_TRY(w2d::sync(file, WT_Rendition::Line_Style_Bit));
    WT_TRY(write_ascii(file, new_line, "(DashPattern ", m_id));
    // For an unknown id the list answers with the null pattern, which no pattern with values
    // equals, so the values are written.
    if (!equals(file.item_list().find_pattern(m_id))) {
        for (int32_t i = 0; i < count(); ++i) {
            WT_TRY(file.write(i == 0 ? ' ' : ','));
            // The line breaks after the separator, ahead of values 0, 6, 12 and so on.
            if (i % values_to_a_line == 0) WT_TRY(write_ascii(file, new_line, '\t'));
            WT_TRY(file.write_text(m_values[i]));
        }
    }
    return file.write(')');
}

WT_Dash_Pattern_List::WT_Dash_Pattern_List(WT_Dash_Pattern* first) {
    if (first) adopt(std::unique_ptr<WT_Dash_Pattern>(first));
}

const WT_Dash_Pattern& WT_Dash_Pattern_List::find_pattern(int32_t id) const {
    // Backwards, so that with the ids 3, 5, 3 the last pattern answers for 3.
    for (const WT_Dash_Pattern& pattern : items() | std::views::reverse) {
        if (pattern.pattern_id() == id) return pattern;
    }
    return WT_Dash_Pattern::null();
}
