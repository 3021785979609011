/*
 * Reads and writes four attributes of one integer each, which share two opcodes: `S` or `s` for a
 * size or scale, `G` for a symbol or index. Two helpers do the writing for both generations. The
 * version check stands before them, in `sync` for the marker size and in `serialize` for the other
 * three.
 */
#include "dwf/duzizu/attributes/marker.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

namespace {

// The case of the opcode byte tells the form: `s` has a binary operand, `S` a number in text.
WT_Result read_size(const WT_Opcode& opcode, WT_File& file, int32_t& size) {
    return opcode.byte() == 's' ? file.read(size) : file.read_text(size);
}

WT_Result write_size(WT_File& file, const auto& attribute) {
    WT_TRY(preamble(file));
    enter_force(attribute, file);
    if (file.options.allow_binary_data) return write_binary(file, 's', attribute.value());
    return write_ascii(file, new_line, "S ", attribute.value());
}

// `G` has only a text form, so `allow_binary_data` plays no part.
WT_Result write_choice(WT_File& file, const auto& attribute) {
    WT_TRY(preamble(file));
    enter_force(attribute, file);
    return write_ascii(file, new_geometry_line, "G ", attribute.value());
}

}  // namespace

WT_Result WT_Marker_Size::read(const WT_Opcode& opcode, WT_File& file) { return read_size(opcode, file, m_value); }

// A macro stream is refused before the base class's `sync` runs, whatever that would do.
WT_Result WT_Marker_Size::sync(WT_File& file) const {
    if (targets_macros(file)) return WT_Result::Usage_Error;
    return WT_Value_Attribute::sync(file);
}

WT_Result WT_Marker_Size::serialize(WT_File& file) const { return write_size(file, *this); }

WT_Result WT_Marker_Symbol::read(const WT_Opcode&, WT_File& file) { return file.read_text(m_value); }

WT_Result WT_Marker_Symbol::serialize(WT_File& file) const {
    if (targets_macros(file)) return WT_Result::Usage_Error;
    return write_choice(file, *this);
}

WT_Result WT_Macro_Scale::read(const WT_Opcode& opcode, WT_File& file) { return read_size(opcode, file, m_value); }

WT_Result WT_Macro_Scale::serialize(WT_File& file) const {
    if (!targets_macros(file)) return WT_Result::Usage_Error;
    return write_size(file, *this);
}

WT_Result WT_Macro_Index::read(const WT_Opcode&, WT_File& file) { return file.read_text(m_value); }

WT_Result WT_Macro_Index::serialize(WT_File& file) const {
    if (!targets_macros(file)) return WT_Result::Usage_Error;
    return write_choice(file, *this);
}
