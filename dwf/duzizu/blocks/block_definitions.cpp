/*
 * Reads and writes the small opcodes that describe a block: keyword values, a password and a GUID.
 * Reading follows the form of the opcode at hand, while writing follows the file's
 * `allow_binary_data`, after any deferred drawable is flushed. The keyword classes share one
 * template, which gets its keywords and opcode from the class itself.
 */
#include "dwf/duzizu/blocks/block_definitions.h"

#include <bit>

#include "dwf/duzizu/codec.h"

using namespace w2d;

namespace {

// Empty for a value that has none.
std::string_view keyword_for(std::span<const std::string_view> keywords, uint32_t value) {
    // 8 has its only bit at position 3, so it gives the fourth keyword. 0, and a value with two
    // bits such as 3, fail the single-bit test before the array is touched.
    const size_t position = std::countr_zero(value);
    return std::has_single_bit(value) && position < keywords.size() ? keywords[position] : std::string_view();
}

}  // namespace

template <class Self>
WT_Result WT_Block_Keyword<Self>::read(const WT_Opcode& opcode, WT_File& file) {
    if (opcode.type() == WT_Opcode::Extended_Binary) {
        uint16_t value = 0;
        WT_TRY(file.read(value));
        if (keyword_for(Self::keywords, value).empty()) return WT_Result::Internal_Error;
        m_value = value;
    } else {
        std::string word;
        WT_TRY(file.read_text(word));
        // The padding takes part in the comparison. The fourth keyword gives 1 << 3 = 8, the
        // inverse of `keyword_for`.
        if (const auto found = std::ranges::find(Self::keywords, word); found != std::end(Self::keywords)) {
            m_value = 1u << (found - Self::keywords);
        } else if (!Self::keyword_is_optional) {
            return WT_Result::Internal_Error;
        }
    }
    return closing(opcode)(file);
}

template <class Self>
WT_Result WT_Block_Keyword<Self>::serialize(WT_File& file) const {
    WT_TRY(file.flush_deferred_drawable());
    if (file.options.allow_binary_data) {
        return write_extended(file, Self::opcodes.numbers[0], static_cast<uint16_t>(m_value));
    }
    const std::string_view keyword = keyword_for(Self::keywords, m_value);
    if (keyword.empty() && std::is_same_v<Self, WT_Alignment>) return WT_Result::Internal_Error;
    WT_TRY(write_ascii(file, new_geometry_line, Self::opcodes.tokens[0], ' '));
    if (!keyword.empty()) WT_TRY(file.write_quoted_string(keyword, true));
    return file.write(')');
}

// The bodies of the template are in this file alone, so another keyword class needs a line here,
// or its `read` and `serialize` do not link.
template class WT_Block_Keyword<WT_Block_Meaning>;
template class WT_Block_Keyword<WT_Encryption>;
template class WT_Block_Keyword<WT_Orientation>;
template class WT_Block_Keyword<WT_Alignment>;

WT_Result WT_Password::set(const WT_Counted_String& text) {
    if (!text.is_ascii() && !text.empty()) return WT_Result::Usage_Error;
    // Cleared only after the check, so a refused text leaves the old password, and before the
    // copy, so that a short text is followed by zeros.
    m_bytes = {};
    std::copy_n(text.ascii(), std::min<size_t>(text.length(), length), m_bytes.begin());
    return WT_Result::Success;
}

WT_Result WT_Password::read(const WT_Opcode& opcode, WT_File& file) {
    // Takes 32 bytes whatever they are, so a quote within the password does not end it in the text
    // form.
    const auto bytes = [this](WT_File& from) { return from.read(length, m_bytes.data()); };
    if (opcode.type() == WT_Opcode::Extended_Binary) return read_binary(file, bytes, '}');
    return read_ascii(file, blanks, '\'', bytes, '\'', closing(opcode));
}

WT_Result WT_Password::serialize(WT_File& file) const {
    WT_TRY(file.flush_deferred_drawable());
    const Bytes bytes = m_bytes[0] == 0 ? Bytes{} : m_bytes;
    if (file.options.allow_binary_data) return write_extended(file, opcodes.numbers[0], all_of(bytes));
    return write_ascii(file, new_geometry_line, "(Psswd '", all_of(bytes), "')");
}

WT_Result WT_Guid::read(const WT_Opcode& opcode, WT_File& file) {
    auto& [data1, data2, data3, data4] = m_value;
    if (opcode.type() == WT_Opcode::Extended_Binary) {
        WT_TRY(read_binary(file, data1, data2, data3));
        WT_TRY(file.read(data4.size(), data4.data()));
    } else {
        WT_TRY(read_ascii(file, data1, data2, data3));
        for (uint8_t& byte : data4) WT_TRY(file.read_hex(byte));
    }
    return closing(opcode)(file);
}

WT_Result WT_Guid::serialize(WT_File& file) const {
    WT_TRY(file.flush_deferred_drawable());
    const auto& [data1, data2, data3, data4] = m_value;
    if (file.options.allow_binary_data) {
        return write_extended(file, opcodes.numbers[0], data1, data2, data3, all_of(data4));
    }
    return write_ascii(file, new_geometry_line, "(Guid ", data1, ' ', data2, ' ', data3, ' ', hex(data4), " )");
}
