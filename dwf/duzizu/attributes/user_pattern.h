#pragma once

// What the opcodes of user fill patterns and user hatch patterns have in common.

#include <cmath>

#include "dwf/duzizu/codec.h"

namespace w2d::user_pattern {

// Their binary numbers have 16 bits on either side of the point.
constexpr double fixed_one = 65'536;
inline bool fits_fixed(double value) { return std::abs(value) < 32'768; }

// Reads the id, and learns whether more than the closing bracket follows.
inline WT_Result read_id(const WT_Opcode& opcode, WT_File& file, int16_t& id, bool& more) {
    if (opcode.type() == WT_Opcode::Extended_Binary) {
        // The next byte would not tell: a width of 125 begins with a "}".
        more = opcode.binary_size() > sizeof(uint16_t) + sizeof id + 1;
        return file.read(id);
    }
    uint8_t next = 0;
    WT_TRY(read_ascii(file, id, blanks));
    WT_TRY(file.peek(next));
    more = next != ')';
    return WT_Result::Success;
}

// Readers refuse the least 16-bit number as text.
constexpr bool has_text_form(int16_t id) { return id != INT16_MIN; }

}  // namespace w2d::user_pattern
