/*
 * Reads and writes a line pattern, either as a count behind a single byte or as a word from a
 * table of numbers and spellings. Setting a line pattern ends the dash pattern in force, so the
 * callback for reading and the writer both put the null dash pattern in the file's current state.
 */
#include "dwf/duzizu/attributes/line_pattern.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/keywords.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

// A second name is only ever read.
// clang-format off
constexpr Keyword names[] = {
    {0, ""},
    {1, "Solid"}, {1, "----"},
    {2, "Dashed"}, {2, "- -"},
    {3, "Dotted"}, {3, "...."},
    {4, "Dash_Dot"}, {4, "-.-."},
    {5, "Short_Dash"}, {5, "- - "},
    {6, "Medium_Dash"},
    {7, "Long_Dash"},
    {8, "Short_Dash_X2"}, {8, "..."},
    {9, "Medium_Dash_X2"},
    {10, "Long_Dash_X2"}, {10, "-- --"},
    {11, "Medium_Long_Dash"},
    {12, "Medium_Dash_Short_Dash_Short_Dash"}, {12, "-..."},
    {13, "Long_Dash_Short_Dash"},
    {14, "Long_Dash_Dot_Dot"}, {14, "-..-.."},
    {15, "Long_Dash_Dot"}, {15, "-.."},
    {16, "Medium_Dash_Dot_Short_Dash_Dot"}, {16, "center"},
    {17, "Sparse_Dot"}, {17, "phantom"},
    {18, "ISO_Dash"}, {18, "__ __"},
    {19, "ISO_Dash_Space"}, {19, "__    __"},
    {20, "ISO_Long_Dash_Dot"}, {20, "____ . ____"},
    {21, "ISO_Long_Dash_Double_Dot"}, {21, "____ .. ____"},
    {22, "ISO_Long_Dash_Triple_Dot"}, {22, "____ ... ____"},
    {23, "ISO_Dot"}, {23, ". . . . . . ."},
    {24, "ISO_Long_Dash_Short_Dash"}, {24, "____ __ ____"},
    {25, "ISO_Long_Dash_Double_Short_Dash"}, {25, "____ __ __ ____"},
    {26, "ISO_Dash_Dot"}, {26, "__ . __"},
    {27, "ISO_Double_Dash_Dot"}, {27, "__ __ . __ __"},
    {28, "ISO_Dash_Double_Dot"}, {28, "__ . . __ . ."},
    {29, "ISO_Double_Dash_Double_Dot"}, {29, "__ __ . . __ __"},
    {30, "ISO_Dash_Triple_Dot"}, {30, "__ . . . __ . . ."},
    {31, "ISO_Double_Dash_Triple_Dot"}, {31, "__ __ . . . __ __"},
    {32, "Decorated_Tracks"},
    {33, "Decorated_Wide_Tracks"},
    {34, "Decorated_Circle_Fence"},
    {35, "Decorated_Square_Fence"},
};
// clang-format on

}  // namespace

WT_Result WT_Line_Pattern::default_callback(const WT_Line_Pattern& pattern, WT_File& file) {
    current<WT_Dash_Pattern>(file) = WT_Dash_Pattern::null();
    current<WT_Line_Pattern>(file) = pattern;
    return WT_Result::Success;
}

WT_Result WT_Line_Pattern::read_operands(const WT_Opcode& opcode, WT_File& file) {
    // Checked before the base class goes on, because `read` takes any single-byte opcode for a
    // count.
    if (opcode.type() == WT_Opcode::Single_Byte && !opcodes.has_form_of(opcode)) return WT_Result::Corrupt_Data;
    return WT_Value_Attribute::read_operands(opcode, file);
}

WT_Result WT_Line_Pattern::read(const WT_Opcode& opcode, WT_File& file) {
    if (opcode.type() == WT_Opcode::Single_Byte) return file.read_count(m_value);
    // `Solid` is the fallback for a word that the table does not hold, so an unknown name still
    // gives a pattern.
    return read_ascii(file, keyword_into(m_value, names, Solid), closing(opcode));
}

WT_Result WT_Line_Pattern::serialize(WT_File& file) const {
    WT_TRY(write_ascii(file, preamble, new_line));
    // `Solid` and the numbers below it go out without bringing the line style up to date first.
    if (m_value > Solid) WT_TRY(w2d::sync(file, WT_Rendition::Line_Style_Bit));
    // As a reader will have it, so that the same dash pattern is written when it is set again.
    current<WT_Dash_Pattern>(file) = WT_Dash_Pattern::null();
    // With binary data allowed, pattern 40 is written as the count 40. As text it has no entry in
    // the table, goes out as "Solid" and is read back as 1. Number 0 does have an entry, the empty
    // word, and so does not turn into "Solid". Pattern 2 is written as "Dashed", though "- -" is
    // read as well.
    if (file.options.allow_binary_data && fits_count(m_value)) return write_binary(file, '\xCC', as_count(m_value));
    return write_ascii(file, "(LinePattern ", as_word(word_for(names, m_value).value_or("Solid")), ')');
}
