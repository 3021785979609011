/*
 * Reads and writes the visibility attribute, a single letter whose case is the value: `V` for
 * shown, `v` for hidden.
 */
#include "dwf/duzizu/attributes/visibility.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

WT_Result WT_Visibility::read(const WT_Opcode& opcode, WT_File&) {
    m_value = opcode.byte() == 'V';
    return WT_Result::Success;
}

WT_Result WT_Visibility::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    enter_force(*this, file);
    return write_ascii(file, new_line, m_value ? 'V' : 'v');
}
