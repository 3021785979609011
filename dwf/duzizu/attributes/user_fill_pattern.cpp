/*
 * Reads and writes fill patterns: an id alone, or an id with a bitmap and perhaps a scale. `read`
 * clears the old state, takes the id, and leaves the bitmap to the helper for the opcode's form.
 * `serialize` prefers the binary form and falls back on text when binary data is not allowed or
 * the scale does not fit into fixed point.
 */
#include "dwf/duzizu/attributes/user_fill_pattern.h"

#include "dwf/duzizu/attributes/line_style_options.h"
#include "dwf/duzizu/attributes/user_pattern.h"

using namespace w2d;
using namespace w2d::user_pattern;

WT_User_Fill_Pattern::Shared_Pattern WT_User_Fill_Pattern::Fill_Pattern::Construct(uint16_t rows, uint16_t columns,
                                                                                   uint32_t size,
                                                                                   const uint8_t* bytes) {
    // With null `bytes` both ends of the range are null, so the data stay empty whatever `size`
    // says.
    return std::make_shared<Fill_Pattern>(rows, columns, std::vector(bytes, bytes ? bytes + size : bytes));
}

bool WT_User_Fill_Pattern::equals(const WT_User_Fill_Pattern& other) const {
    // A shared bitmap needs no comparison of contents. A pattern with a bitmap never equals one
    // without.
    const bool same_bitmap =
        m_pattern == other.m_pattern || (m_pattern && other.m_pattern && *m_pattern == *other.m_pattern);
    return m_id == other.m_id && scale() == other.scale() && same_bitmap;
}

WT_Result WT_User_Fill_Pattern::read(const WT_Opcode& opcode, WT_File& file) {
    const bool binary = opcode.type() == WT_Opcode::Extended_Binary;
    bool has_bitmap = false;
    // Both are cleared first, because an opcode with only an id would otherwise keep the scale and
    // bitmap of an earlier one.
    m_scale.reset();
    m_pattern.reset();
    WT_TRY(read_id(opcode, file, m_id, has_bitmap));
    if (has_bitmap) {
        const auto pattern = std::make_shared<Fill_Pattern>();
        WT_TRY(binary ? read_binary_form(*pattern, file) : read_text_form(*pattern, file));
        // Set only after the helper has succeeded, so a failed read leaves no partly filled bitmap
        // behind.
        m_pattern = pattern;
    }
    return expect(file, binary ? '}' : ')');
}

WT_Result WT_User_Fill_Pattern::read_binary_form(Fill_Pattern& pattern, WT_File& file) {
    uint32_t scale = 0, size = 0;
    WT_TRY(read_binary(file, pattern.columns, pattern.rows, scale, size, array(pattern.data, size)));
    // Zero stands for no scale given and leaves `m_scale` empty.
    if (scale != 0) m_scale = scale / fixed_one;
    return WT_Result::Success;
}

WT_Result WT_User_Fill_Pattern::read_text_form(Fill_Pattern& pattern, WT_File& file) {
    uint32_t size = 0;
    WT_TRY(read_ascii(file, pattern.columns, ',', pattern.rows, blanks));
    WT_TRY(read_scale_option(file));
    return read_ascii(file, blanks, '(', size, blanks, hex_array(pattern.data, size), ')', blanks);
}

WT_Result WT_User_Fill_Pattern::read_scale_option(WT_File& file) {
    // The data begin with a "(" too.
    WT_TRY(file.input().require(2));
    // The second byte decides: the scale option starts with "(F", while the data have their size
    // after the parenthesis. Nothing is consumed when the option is absent.
    if (file.input().bytes()[0] != '(' || file.input().bytes()[1] != 'F') return WT_Result::Success;
    WT_Option_Opcode option;
    WT_TRY(option.read_option(file));
    if (option.token() != WT_Fill_Pattern_Scale::fill_token) return WT_Result::Corrupt_Data;
    return WT_Fill_Pattern_Scale::read_into(m_scale, *this, option, file);
}

WT_Result WT_User_Fill_Pattern::serialize(WT_File& file) const {
    // Without a bitmap no scale is written, so there is nothing that has to fit.
    const bool fits = !m_pattern || (scale() >= 0 && fits_fixed(scale()));
    if (!file.options.allow_binary_data || !fits) return write_text_form(file);
    WT_TRY(file.flush_deferred_drawable());
    if (!m_pattern) return write_extended(file, opcodes.numbers[0], m_id);
    const auto& [rows, columns, data] = *m_pattern;
    return write_extended(file, opcodes.numbers[0], m_id, columns, rows, trunc_i32(scale() * fixed_one),
                          static_cast<uint32_t>(data.size()), all_of(data));
}

WT_Result WT_User_Fill_Pattern::write_text_form(WT_File& file) const {
    if (!has_text_form(m_id)) return WT_Result::Usage_Error;
    std::string scale;
    // The scale is prepared as a string before the opcode is opened, so a failure here leaves no
    // open parenthesis in the stream.
    WT_TRY(WT_Fill_Pattern_Scale::prepare(m_pattern ? m_scale : std::nullopt, *this, file, scale));
    WT_TRY(write_ascii(file, new_line, "(UserFillPattern ", m_id));
    if (m_pattern) {
        const auto& [rows, columns, data] = *m_pattern;
        // Columns come before rows, the reverse of their order in the struct. Id 5 with 8 columns,
        // 4 rows and 4 bytes starts `(UserFillPattern 5 8,4`; then come the scale, if any, and `
        // (4 ` with the hex digits.
        WT_TRY(write_ascii(file, ' ', columns, ',', rows, scale, " (", data.size(), ' ', hex(data), ')'));
    }
    return file.write(')');
}
