/*
 * Reads and writes a point under the opcode `O`; reading only stores it, and the file's last point
 * moves in the callback or after a successful write.
 */
#include "dwf/duzizu/drawables/origin.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

WT_Result WT_Origin::read(const WT_Opcode&, WT_File& file) { return file.read(m_origin); }

WT_Result WT_Origin::default_callback(WT_Origin& origin, WT_File& file) {
    file.to_relative(origin.m_origin);
    return WT_Result::Success;
}

WT_Result WT_Origin::serialize(WT_File& file, bool move_last_point) const {
    WT_TRY(write_binary(file, preamble, 'O', m_origin));
    if (move_last_point) file.to_relative(m_origin);
    return WT_Result::Success;
}
