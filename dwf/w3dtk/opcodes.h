#pragma once

// The opcode bytes, and the names by which the text form and the log know them.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

enum TKE_Opcode : uint8_t {
#define W3D_OPCODE(byte, constant, name, Class) TKE_##constant = byte,
#include "dwf/w3dtk/opcodes.def"
};

namespace w3d {

// A byte without a name of its own has one like "-- 0x02 --".
std::string_view opcode_name(uint8_t opcode);

// The opcode of that name, whatever the case of its letters.
std::optional<uint8_t> opcode_named(std::string_view name);

// Whether the opcode never has operands, so that its element in the text form closes itself.
bool is_bare(uint8_t opcode);

}  // namespace w3d

// Byte, character and name as the log shows them: "0x53 (S)    Shell", filled up with blanks.
std::string FormatOpcodeName(uint8_t opcode);
