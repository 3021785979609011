/*
 * Reads and writes the code page in one text form, even where binary data is allowed.
 */
#include "dwf/duzizu/attributes/code_page.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

WT_Result WT_Code_Page::read(const WT_Opcode& opcode, WT_File& file) {
    return read_ascii(file, m_value, closing(opcode));
}

WT_Result WT_Code_Page::serialize(WT_File& file) const {
    return write_ascii(file, preamble, new_line, "(CodePage ", m_value, ')');
}
