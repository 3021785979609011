/*
 * Reads and writes three operands: a list of GUIDs, a signature and an application's data. The
 * last two differ only in what stands in front of their bytes, so they share one reader and one
 * writer for the rest. A signature nests a whole GUID list as an opcode of its own, and finds its
 * blocks by looking those GUIDs up in the file's directory, which must have been filled by then.
 */
#include "dwf/duzizu/blocks/user_data.h"

#include <map>

#include "dwf/duzizu/blocks/directory.h"
#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

// How both classes with data end: the size, the bytes and the closing bracket.
WT_Result read_data(const WT_Opcode& opcode, WT_File& file, Held_Array<uint8_t>& data) {
    int32_t size = 0;
    // The old bytes go first, so a failed read does not leave them behind.
    data = {};
    if (opcode.type() == WT_Opcode::Extended_Binary) return read_binary(file, size, array(data.edit(), size), '}');
    return read_ascii(file, size, hex_array(data.edit(), size), closing(opcode));
}

WT_Result write_with_data(WT_File& file, const WT_Opcodes& opcodes, const auto& head, const Held_Array<uint8_t>& data) {
    // The size counts bytes, not digits: in the text form a size of 2 is followed by four hex
    // digits.
    const auto bytes = data.view();
    if (file.options.allow_binary_data)
        return write_extended(file, opcodes.numbers[0], head, data.size(), all_of(bytes));
    return write_ascii(file, new_line, opcodes.tokens[0], ' ', head, ' ', data.size(), ' ', hex(bytes), " )");
}

}  // namespace

WT_Result WT_Guid_List::read(const WT_Opcode& opcode, WT_File& file) {
    const bool binary = opcode.type() == WT_Opcode::Extended_Binary;
    int32_t guid_count = 0;
    WT_TRY(binary ? file.read(guid_count) : file.read_text(guid_count));
    // In the text form a negative count just gives an empty list.
    if (binary && guid_count < 0) return WT_Result::Internal_Error;
    remove_all();
    for (int32_t i = 0; i < guid_count; ++i) {
        // Charged before each GUID is added, so a large count alone takes no memory.
        WT_TRY(file.budget.hold(sizeof(WT_Guid)));
        WT_TRY(read_nested(file, add({})));
    }
    return closing(opcode)(file);
}

WT_Result WT_Guid_List::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    const bool binary = file.options.allow_binary_data;
    const auto guid_count = static_cast<int32_t>(count());
    const auto guids = [&](WT_File& to) -> WT_Result {
        // The binary form has no room for blanks, since `binary_length` counts on 24 bytes for
        // each GUID. With the bracket, size, number, count and closing bracket (1 + 4 + 2 + 4 + 1
        // = 12), two GUIDs make 60.
        for (const WT_Guid& guid : items()) WT_TRY(write_ascii(to, guid, binary ? "" : " "));
        return WT_Result::Success;
    };
    if (binary) return write_extended(file, opcodes.numbers[0], guid_count, guids);
    return write_ascii(file, new_geometry_line, "(GuidList ", guid_count, ' ', guids, ')');
}

WT_BlockRef_List WT_SignData::signed_blocks(WT_File& file) const {
    std::multimap<WT_Guid::Value, const WT_BlockRef*> by_guid;
    for (const WT_BlockRef& entry : file.directory().items()) by_guid.emplace(entry.block_guid.get(), &entry);
    WT_BlockRef_List blocks;
    for (const WT_Guid& guid : m_guids.items()) {
        // Blocks may share a GUID; they come in directory order. A GUID without a block adds
        // nothing, and one listed twice adds its blocks twice.
        for (auto [match, end] = by_guid.equal_range(guid.get()); match != end; ++match) blocks.add(*match->second);
    }
    return blocks;
}

WT_Result WT_SignData::read(const WT_Opcode& opcode, WT_File& file) {
    char digit = '0';
    int32_t number = 0;
    WT_TRY(opcode.type() == WT_Opcode::Extended_Binary ? file.read(digit) : file.read_text(number));
    m_guids.remove_all();
    // Only one of the two variables was read; the other still has its initial value, which means
    // no list.
    if (digit != '0' || number != 0) WT_TRY(read_nested(file, m_guids));
    return read_data(opcode, file, m_data);
}

WT_Result WT_SignData::serialize(WT_File& file) const {
    if (targets_package(file)) return WT_Result::Usage_Error;
    WT_TRY(preamble(file));
    const auto guids = [this](WT_File& to) {
        return m_guids.is_empty() ? to.write('0') : write_ascii(to, '1', m_guids);
    };
    return write_with_data(file, opcodes, guids, m_data);
}

WT_Result WT_UserData::set_data(int32_t size, const uint8_t* data) {
    return guarded([&] {
        // The copy is complete before it replaces the old bytes, so a failed allocation leaves
        // those in place.
        m_data = {size, data, true};
        return WT_Result();
    });
}

WT_Result WT_UserData::read(const WT_Opcode& opcode, WT_File& file) {
    std::string description;
    WT_TRY(file.read_text(description));
    m_description.set(description);
    return read_data(opcode, file, m_data);
}

WT_Result WT_UserData::serialize(WT_File& file) const {
    const std::u16string_view units = m_description.units();
    // Tested before any output: é (233) passes, the euro sign (8364) does not.
    if (std::ranges::any_of(units, [](char16_t unit) { return unit > UINT8_MAX; })) return WT_Result::Usage_Error;
    using R = WT_Rendition;
    // A drawable that was held back must go out before the sync, or attributes wanted since then
    // would come in front of it.
    WT_TRY(file.flush_deferred_drawable());
    WT_TRY(sync(file, R::Visibility_Bit | R::URL_Bit | R::Layer_Bit | R::Viewport_Bit | R::BlockRef_Bit |
                          R::Pen_Pattern_Bit | R::Object_Node_Bit));
    const auto description = [&](WT_File& to) {
        return to.write_quoted_string(WT_Counted_String::narrow(units), true);
    };
    return write_with_data(file, opcodes, description, m_data);
}
