/*
 * Reads and writes the value of one line style option as text. The type of the value decides the
 * spelling at compile time: flags, joins and caps have a table of words, while numbers have an
 * empty one and are written as they are. Fill patterns share this code for their scale, through
 * two static helpers that take the pattern as the parent object.
 */
#include "dwf/duzizu/attributes/line_style_options.h"

#include <cmath>

#include "dwf/duzizu/keywords.h"

namespace w2d {
namespace {

// The first spelling of a value is the one written, so a flag goes out as "true" or "false"; the
// others are only read.
constexpr Keyword truths[] = {{true, "true"},   {true, "TRUE"},   {true, "1"},
                              {false, "false"}, {false, "FALSE"}, {false, "0"}};
constexpr Keyword joins[] = {{0, "miter"}, {1, "bevel"}, {2, "round"}, {3, "diamond"}};
constexpr Keyword caps[] = {{0, "butt"}, {1, "square"}, {2, "round"}, {3, "diamond"}};

// Only for the values that are spelt as words.
template <class Value>
constexpr Keyword_Table words;
template <>
constexpr Keyword_Table words<bool> = truths;
template <>
constexpr Keyword_Table words<WT_Line_Join> = joins;
template <>
constexpr Keyword_Table words<WT_Line_Cap> = caps;

// Decides the token of a scale: the same option has one name within a line style and another
// within either class of fill pattern.
bool is_fill_pattern(const WT_Object& object) {
    return object.class_id() == WT_Object::Fill_Pattern_ID || object.class_id() == WT_Object::User_Fill_Pattern_ID;
}

}  // namespace

template <class Value>
WT_Result Line_Style_Option<Value>::read_operands(WT_Object&, const WT_Option_Opcode& opcode, WT_File& file) {
    constexpr bool is_flag = std::is_same_v<Value, bool>;
    if (opcode.type() != WT_Opcode::Extended_ASCII) {
        return is_flag ? WT_Result::Corrupt_Data : WT_Result::Wrong_Opcode_Form;
    }
    Value& value = this->m_value;
    if constexpr (words<Value>.empty()) {
        WT_TRY(file.read_text(value));
    } else {
        // A flag that has been read before outlasts a word that means nothing.
        std::optional<int32_t> fallback;
        // Joins, caps and flags not read before get no fallback.
        if (is_flag && this->materialized) fallback = static_cast<int32_t>(value);
        WT_TRY(read_ascii(file, keyword_into(value, words<Value>, fallback)));
    }
    WT_TRY(opcode.skip_past_matching_paren(file));
    // Set last, so that an option whose text broke off does not count as read.
    this->materialized = true;
    return WT_Result::Success;
}

template <class Value>
WT_Result Line_Style_Option<Value>::serialize(const WT_Object& parent, WT_File& file) const {
    const std::string_view token = is_fill_pattern(parent) ? WT_Fill_Pattern_Scale::fill_token : this->token();
    if constexpr (words<Value>.empty()) {
        // Matters for the scale alone, since an integer is always finite.
        if (!std::isfinite(this->m_value)) return WT_Result::Usage_Error;
        return write_ascii(file, new_line, token, ' ', this->m_value, ')');
    } else {
        // Join 2 gives "round". A number cast to a join without being one of the four, such as 7,
        // finds no word.
        const auto word = word_for(words<Value>, static_cast<int32_t>(this->m_value));
        if (!word) return WT_Result::Internal_Error;
        return write_ascii(file, new_line, token, ' ', *word, ')');
    }
}

// The templates are defined in this source file, so each value type that an option uses has to be
// instantiated here; an option with a new type needs a line of its own.
template class Line_Style_Option<bool>;
template class Line_Style_Option<double>;
template class Line_Style_Option<uint16_t>;
template class Line_Style_Option<WT_Line_Join>;
template class Line_Style_Option<WT_Line_Cap>;

}  // namespace w2d

WT_Result WT_Fill_Pattern_Scale::read_into(std::optional<double>& scale, WT_Object& pattern,
                                           const WT_Option_Opcode& opcode, WT_File& file) {
    // Reads into a temporary, so a failed read leaves the caller's scale as it was.
    WT_Fill_Pattern_Scale option;
    WT_TRY(option.read_operands(pattern, opcode, file));
    scale = option.value();
    return WT_Result::Success;
}

WT_Result WT_Fill_Pattern_Scale::prepare(std::optional<double> scale, const WT_Object& pattern, WT_File& file,
                                         std::string& text) {
    if (!scale) return file.flush_deferred_drawable();
    text += ' ';
    // Captured before the preamble, so that a scale that is not finite is refused before the
    // preamble is written.
    WT_TRY(file.capture(text, [&] { return WT_Fill_Pattern_Scale(*scale).serialize(pattern, file); }));
    return w2d::preamble(file);
}
