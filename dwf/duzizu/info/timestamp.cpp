/*
 * Reads and writes the times of a drawing and of its source, and the 64-bit time of block
 * references. The former are filed by class in the current drawing information.
 */
#include "dwf/duzizu/info/timestamp.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

WT_Result WT_Time_Info::read(const WT_Opcode& opcode, WT_File& file) {
    return read_ascii(file, m_seconds, m_date, m_guid, closing(opcode));
}

WT_Result WT_Time_Info::write(WT_File& file, std::string_view token) const {
    // `token` brings its own "(", unlike in `serialize_named`. Empty values are written too, which
    // keeps the three operands in their places.
    return write_ascii(file, preamble, new_line, token, ' ', m_seconds, ' ', m_date, ' ', m_guid, ')');
}

template <class Self>
WT_Result WT_Time_Info_Of<Self>::default_callback(Self& time, WT_File& file) {
    // Replaces the whole member, GUID included, and marks it as pending.
    file.rendition().drawing_info().edit<Self>() = time;
    return WT_Result::Success;
}

template class WT_Time_Info_Of<WT_Creation_Time>;
template class WT_Time_Info_Of<WT_Modification_Time>;
template class WT_Time_Info_Of<WT_Source_Creation_Time>;
template class WT_Time_Info_Of<WT_Source_Modification_Time>;

WT_Result WT_FileTime::read(const WT_Opcode& opcode, WT_File& file) {
    // The low word comes first in both forms; only the binary one ends in a brace.
    if (opcode.type() == WT_Opcode::Extended_Binary) return read_binary(file, m_low, m_high, '}');
    return read_ascii(file, m_low, m_high, closing(opcode));
}

WT_Result WT_FileTime::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    return serialize_nested(file);
}

WT_Result WT_FileTime::serialize_nested(WT_File& file) const {
    if (file.options.allow_binary_data) return write_extended(file, opcodes.numbers[0], m_low, m_high);
    return write_ascii(file, new_geometry_line, "(Time ", padded(m_low), ' ', padded(m_high), ')');
}
