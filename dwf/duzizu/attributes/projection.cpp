/*
 * Reads and writes the projection mode as a word in a text-only opcode, with one table for both
 * directions.
 */
#include "dwf/duzizu/attributes/projection.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/keywords.h"

using namespace w2d;

namespace {

constexpr Keyword modes[] = {
    {WT_Projection::Normal, "normal"}, {WT_Projection::Stretch, "stretch"}, {WT_Projection::Chop, "chop"}};

}  // namespace

WT_Result WT_Projection::read(const WT_Opcode& opcode, WT_File& file) {
    return read_ascii(file, keyword_into(m_value, modes), closing(opcode));
}

WT_Result WT_Projection::serialize(WT_File& file) const {
    const auto name = word_for(modes, m_value);
    // The word is looked up before the first write, so an unknown value leaves no half-written
    // opcode.
    if (!name) return WT_Result::Internal_Error;
    return write_ascii(file, preamble, "(Projection ", *name, ')');
}
