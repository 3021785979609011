#include "dwf/duzizu/opcode.h"

#include <cstring>

#include "dwf/duzizu/file.h"

WT_Result WT_Opcode::read_opcode(WT_File& file, bool options) {
    m_start_level = file.nesting_level;
    if (!file.header_seen) [[unlikely]]
        return read_header(file);

    uint8_t first = 0;
    WT_TRY(file.peek(first));
    if (is_blank(first)) WT_TRY(file.peek_past_blanks(first));
    set_single_byte(first);
    file.input().count_opcode();
    if (first == '(') return read_token(file, Extended_ASCII);
    if (first == '{') return read_binary_head(file);
    if (first == ')') {
        m_type = End_Of_Options;
        m_size = 0;
        return options ? WT_Result::Success : WT_Result::Corrupt_Data;
    }
    if (options) return read_token(file, Bare_Word);
    m_type = Single_Byte;
    file.input().consume(1);
    return WT_Result::Success;
}

WT_Result WT_Opcode::read_header(WT_File& file) {
    m_size = 6;
    m_type = Extended_ASCII;
    WT_TRY(file.read(m_size, m_token.data()));
    if (token() != "(DWF V" && token() != "(W2D V") return WT_Result::Not_A_W2D_Stream;
    file.options.w2d_stream = token() == "(W2D V";
    file.header_seen = true;
    ++file.nesting_level;
    return WT_Result::Success;
}

WT_Result WT_Opcode::read_token(WT_File& file, WT_Type type) {
    WT_TRY(file.input().scan([&](const uint8_t*& next, const uint8_t* end) -> WT_Result {
        m_size = 1;
        for (++next; next < end && is_token_char(*next); ++next) {
            if (m_size == m_token.size()) return WT_Result::Corrupt_Data;
            m_token[m_size++] = static_cast<char>(*next);
        }
        if (next == end) return WT_Result::Need_More_Data;
        return is_terminator(*next) ? WT_Result::Success : WT_Result::Corrupt_Data;
    }));
    m_type = type;
    if (type == Extended_ASCII) ++file.nesting_level;
    return WT_Result::Success;
}

WT_Result WT_Opcode::read_binary_head(WT_File& file) {
    uint8_t head[7];
    WT_TRY(file.read(sizeof head, head));
    std::memcpy(&m_binary_size, head + 1, sizeof m_binary_size);
    std::memcpy(&m_number, head + 5, sizeof m_number);
    m_type = Extended_Binary;
    return WT_Result::Success;
}

WT_Result WT_Opcode::skip_past_matching_paren(WT_File& file) const {
    return file.skip_past_matching_paren(m_start_level);
}
