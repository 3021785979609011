#include "dwf/duzizu/codec.h"

#include "dwf/duzizu/rendition.h"

namespace w2d {

WT_Result expect(WT_File& file, char wanted) {
    uint8_t byte = 0;
    WT_TRY(file.peek(byte));
    if (byte != static_cast<uint8_t>(wanted)) return WT_Result::Corrupt_Data;
    file.input().consume(1);
    return WT_Result::Success;
}

WT_Result opening(WT_File& file) {
    WT_TRY(read_ascii(file, blanks, '('));
    ++file.nesting_level;
    return WT_Result::Success;
}

WT_Result skip_option(WT_File& file, const WT_Opcode& option) {
    if (option.type() == WT_Opcode::Extended_ASCII) return option.skip_past_matching_paren(file);
    if (option.type() != WT_Opcode::Extended_Binary) return WT_Result::Success;
    if (option.binary_size() <= sizeof(uint16_t)) return WT_Result::Corrupt_Data;
    const size_t rest = option.binary_size() - sizeof(uint16_t);
    WT_TRY(file.input().require(rest));
    return file.skip(rest);
}

WT_Result read_hex_bytes(WT_File& file, std::vector<uint8_t>& bytes, int64_t count) {
    if (count < 0 || count > INT32_MAX) return WT_Result::Corrupt_Data;
    // Not before all of them can be there: a stream that arrives in pieces is then decoded only a few times.
    WT_TRY(file.input().require(2 * count));
    bytes.resize(count);
    for (uint8_t& byte : bytes) WT_TRY(file.read_hex(byte));
    return WT_Result::Success;
}

WT_Result write_extended_frame(WT_File& file, uint16_t number, std::string_view operand) {
    const size_t size = sizeof number + operand.size() + 1;
    if (size > limits::operand_bytes) return WT_Result::Usage_Error;
    return write_binary(file, '{', static_cast<uint32_t>(size), number, operand, '}');
}

WT_Result sync(WT_File& file, uint32_t mask) { return file.wanted_rendition().sync(file, mask); }

WT_Result preamble(WT_File& file) {
    // For the origin or moniker in front of a drawable that was held back: what is wanted by now comes behind that.
    if (file.is_flushing_drawable()) return WT_Result::Success;
    WT_TRY(file.flush_deferred_drawable());
    file.wanted_rendition().blockref();
    return sync(file, WT_Rendition::BlockRef_Bit);
}

}  // namespace w2d
