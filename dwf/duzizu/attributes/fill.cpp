/*
 * Reads and writes the opcodes for fill and delineation and carries their effect into the file's
 * current rendition. The default callbacks hold the rule by which one attribute ends the other.
 * Outside a macro, `serialize` calls them after writing, so that a writer's state moves as a
 * reader's does by default.
 */
#include "dwf/duzizu/attributes/fill.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {
constexpr int32_t first_delineate_version = 601;
}

WT_Result WT_Fill::default_callback(const WT_Fill& fill, WT_File& file) {
    current<WT_Fill>(file) = fill;
    current<WT_Delineate>(file).set(false);
    return WT_Result::Success;
}

WT_Result WT_Fill::read(const WT_Opcode& opcode, WT_File&) {
    m_value = opcode.byte() == 'F';
    return WT_Result::Success;
}

WT_Result WT_Fill::serialize(WT_File& file) const {
    WT_TRY(write_ascii(file, preamble, new_line, m_value ? 'F' : 'f'));
    // A delineation that is still wanted has to be written again.
    WT_Rendition& wanted = file.wanted_rendition();
    // The callback below clears the current delineation, whether the fill goes on or off.
    if (std::as_const(wanted).delineate().delineate()) wanted.changed |= WT_Rendition::Delineate_Bit;
    return default_callback(*this, file);
}

WT_Result WT_Delineate::default_callback(const WT_Delineate& delineate, WT_File& file) {
    current<WT_Delineate>(file) = delineate;
    if (delineate.m_value) current<WT_Fill>(file).set(false);
    return WT_Result::Success;
}

WT_Result WT_Delineate::read(const WT_Opcode& opcode, WT_File& file) {
    // No operand follows, so just the closing character is left to take: a brace in the binary
    // form, a parenthesis in the text form.
    m_value = true;
    return expect(file, opcode.type() == WT_Opcode::Extended_Binary ? '}' : ')');
}

WT_Result WT_Delineate::sync(WT_File& file) const {
    if (equals(current<WT_Delineate>(file))) return WT_Result::Success;
    // Switching off goes out as 'f', whose callback clears the current delineation. This path does
    // not meet the version check in `serialize`.
    return m_value ? serialize(file) : WT_Fill(false).serialize(file);
}

WT_Result WT_Delineate::serialize(WT_File& file) const {
    if (file.options.target_version < first_delineate_version) return WT_Result::Usage_Error;
    if (!m_value) return WT_Result::Success;
    WT_TRY(preamble(file));
    WT_TRY(file.options.allow_binary_data ? write_extended(file, opcodes.numbers[0])
                                          : write_ascii(file, new_line, "(Delineate)"));
    if (!file.in_macro) return default_callback(*this, file);
    // There it leaves the fill, by which a reader tells the shapes apart, as it is.
    current<WT_Delineate>(file) = *this;
    return WT_Result::Success;
}
