/*
 * Names the 256 opcode bytes and finds a byte again from its name. `opcode_name` fills a table at
 * its first call, first with placeholders and then with the names from opcodes.def over them.
 * `opcode_named` turns that same table round, in lower case, at its own first call.
 * `FormatOpcodeName` builds the log's column from both byte and name.
 */
#include "dwf/w3dtk/opcodes.h"

#include <array>
#include <unordered_map>

#include "dwf/w3dtk/log.h"
#include "platform/text/ascii.h"

namespace w3d {
namespace {

constexpr int name_columns = 20;

// The slips among these are kept: logs that are compared with older ones hold them.
std::string placeholder(int opcode) {
    if (opcode == 0x11) return "-- 0x011 --";
    if (opcode > ' ' && opcode < 0x7F) return printed("-- %c --", opcode);
    // Above 0x80 a byte that ends in 9 shows the one before it: 0x89 gives "-- 0x88 --" and 0xA9
    // gives "-< 0xA8 >-", while 0x19 keeps its own number.
    const int shown = opcode > 0x80 && opcode % 16 == 9 ? opcode - 1 : opcode;
    return printed(opcode >= 0xA0 && opcode <= 0xEF ? "-< 0x%02X >-" : "-- 0x%02X --", shown);
}

}  // namespace

std::string_view opcode_name(uint8_t opcode) {
    static const auto names = [] {
        std::array<std::string, 256> table;
        for (int byte = 0; byte < 256; ++byte) table[byte] = placeholder(byte);
#define W3D_OPCODE(byte, constant, name, Class) table[byte] = name;
#include "dwf/w3dtk/opcodes.def"
#include "platform/text/ascii.h"
        return table;
    }();
    return names[opcode];
}

std::optional<uint8_t> opcode_named(std::string_view name) {
    static const auto opcodes = [] {
        std::unordered_map<std::string, uint8_t> table;
        // `emplace` keeps the first entry, so of bytes whose names are equal in lower case the
        // lowest is found.
        for (int byte = 0; byte < 256; ++byte) table.emplace(ascii::lowered(opcode_name(byte)), byte);
        return table;
    }();
    const auto found = opcodes.find(ascii::lowered(name));
    return found == opcodes.end() ? std::nullopt : std::optional(found->second);
}

bool is_bare(uint8_t opcode) {
    switch (opcode) {
        case TKE_Termination:
        case TKE_Pause:
        case TKE_Close_Segment:
        case TKE_Close_Geometry_Attributes:
        case TKE_Geometry_Attributes:
        case TKE_Start_Compression:
        case TKE_Stop_Compression:
        case TKE_Tag: return true;
        default: return false;
    }
}

}  // namespace w3d

std::string FormatOpcodeName(uint8_t opcode) {
    std::string name(w3d::opcode_name(opcode));
    // Also cuts a name of more than 20 characters.
    name.resize(w3d::name_columns, ' ');
    const bool printable = opcode >= ' ' && opcode < 0x7F;
    return (printable ? w3d::printed("0x%02X (%c)    ", opcode, opcode) : w3d::printed("0x%02X        ", opcode)) +
           name;
}
