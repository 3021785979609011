/*
 * Reads and writes the line weight, in binary behind a single byte or as text.
 */
#include "dwf/duzizu/attributes/line_weight.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

namespace {
constexpr int32_t first_binary_version = 37;
}

WT_Result WT_Line_Weight::read(const WT_Opcode& opcode, WT_File& file) {
    if (opcode.type() == WT_Opcode::Single_Byte) return read_binary(file, m_value);
    return read_ascii(file, m_value, closing(opcode));
}

WT_Result WT_Line_Weight::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    enter_force(*this, file);
    // Both conditions have to hold: a target version of 36 gets the text form even where binary
    // data is allowed.
    if (file.options.allow_binary_data && file.options.target_version >= first_binary_version) {
        return write_binary(file, '\x17', m_value);
    }
    return write_ascii(file, new_line, "(LineWeight ", m_value, ')');
}
