/*
 * Reads and writes the merge mode as a word in a text-only opcode, with one table for both
 * directions.
 */
#include "dwf/duzizu/attributes/merge_control.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/keywords.h"

using namespace w2d;

namespace {

constexpr Keyword modes[] = {{WT_Merge_Control::Opaque, "opaque"},
                             {WT_Merge_Control::Merge, "merge"},
                             {WT_Merge_Control::Transparent, "transparent"}};

}  // namespace

WT_Result WT_Merge_Control::read(const WT_Opcode& opcode, WT_File& file) {
    return read_ascii(file, keyword_into(m_value, modes, m_value), closing(opcode));
}

WT_Result WT_Merge_Control::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    enter_force(*this, file);
    WT_TRY(write_ascii(file, new_line, "(LinesOverwrite "));
    // A value outside the table leaves the operand out but still closes the opcode: 42 gives
    // `(LinesOverwrite )`.
    if (const auto name = word_for(modes, m_value)) WT_TRY(file.write_quoted_string(*name, true));
    return file.write(')');
}
