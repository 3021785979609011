/*
 * Translates a fill pattern between its id and its name in the stream, with the scale as an option
 * nested behind the name. The optional scale is handled by `WT_Fill_Pattern_Scale` in both
 * directions.
 */
#include "dwf/duzizu/attributes/fill_pattern.h"

#include "dwf/duzizu/attributes/line_style_options.h"
#include "dwf/duzizu/keywords.h"

using namespace w2d;

namespace {

using enum WT_Fill_Pattern::Pattern_ID;

// Serves both directions: `read` looks up the id for a name, `serialize` the name for an id.
constexpr Keyword names[] = {
    {0, ""},
    {Solid, "Solid"},
    {Checkerboard, "Checkerboard"},
    {Crosshatch, "Crosshatch"},
    {Diamonds, "Diamonds"},
    {Horizontal_Bars, "Horizontal Bars"},
    {Slant_Left, "Slant Left"},
    {Slant_Right, "Slant Right"},
    {Square_Dots, "Square Dots"},
    {Vertical_Bars, "Vertical Bars"},
    {User_Defined, "User Defined"},
};

}  // namespace

WT_Result WT_Fill_Pattern::read(const WT_Opcode& opcode, WT_File& file) {
    // An opcode without a scale must not leave the one from an earlier read.
    m_scale.reset();
    WT_TRY(read_ascii(file, keyword_into(m_id, names, Solid)));
    WT_Option_Opcode option;
    WT_TRY(read_options(file, option, [&]() -> WT_Result {
        if (option.token() != WT_Fill_Pattern_Scale::fill_token) return WT_Result::Internal_Error;
        return WT_Fill_Pattern_Scale::read_into(m_scale, *this, option, file);
    }));
    return opcode.skip_past_matching_paren(file);
}

WT_Result WT_Fill_Pattern::serialize(WT_File& file) const {
    std::string scale;
    // Prepared first, so that a failure returns before the pattern takes force and before its
    // opcode is begun.
    WT_TRY(WT_Fill_Pattern_Scale::prepare(m_scale, *this, file, scale));
    enter_force(*this, file);
    return write_ascii(file, new_line, "(FillPattern ", as_word(word_for(names, m_id).value_or("Solid")), scale, ')');
}
