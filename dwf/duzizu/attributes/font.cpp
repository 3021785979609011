/*
 * Reads and writes fonts as sets of fields picked by a bit mask, and keeps account of what readers
 * of a written stream know. `sync` gathers the fields that differ, are in doubt or went out under
 * another transform, has `write` put them down, and then updates the file's current font.
 * `serialize` starts from the carried fields instead.
 */
#include "dwf/duzizu/attributes/font.h"

#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

constexpr int32_t first_version_with_mask = 31;
constexpr uint16_t all_fields = 0xFFFF;

// With the option off, a default transform stands in, so switching the option can make height or
// rotation outdated just as a new transform can.
WT_Transform transform_of(const WT_File& file) {
    return file.options.apply_transform ? file.options.transform : WT_Transform();
}

}  // namespace

WT_Font::WT_Font(const WT_Counted_String& name, bool bold, bool italic, bool underlined, uint8_t charset, uint8_t pitch,
                 uint8_t family, int32_t height, uint16_t rotation, uint16_t width_scale, uint16_t spacing,
                 uint16_t oblique, uint32_t flags)
    : m_options(all_fields, name, charset, pitch, family, {bold, italic, underlined}, height, rotation, width_scale,
                spacing, oblique, flags) {}

WT_Font& WT_Font::operator=(const WT_Font& other) {
    m_options.take(other.m_options, other.m_options.present);
    m_options.present = other.m_options.present;
    // A field that arrives here is no longer in doubt, while the rest stay so: doubt 0x06 less the
    // carried 0x02 leaves 0x04.
    m_doubtful &= ~other.m_options.present;
    return *this;
}

void WT_Font::replace(const WT_Font& other) {
    m_options = other.m_options;
    // Copy construction and assignment leave the transform out; here it comes along, and the doubt
    // stays as it was.
    m_transform = other.m_transform;
}

WT_Result WT_Font::read(const WT_Opcode& opcode, WT_File& file) {
    if (opcode.type() == WT_Opcode::Extended_ASCII) return m_options.read_text(*this, opcode, file);
    if (file.stream_version() < first_version_with_mask) return read_old_layout(file);
    // The mask tells which fields follow. They have no tokens of their own, so it must be read
    // first.
    WT_TRY(file.read(m_options.present));
    const WT_Option_Opcode binary;
    return m_options.for_each(m_options.present,
                              [&](WT_Option& option) { return option.read_operands(*this, binary, file); });
}

WT_Result WT_Font::read_old_layout(WT_File& file) {
    int32_t length = 0;
    std::string name;
    uint8_t style_bits = 0;
    uint32_t charset_word = 0, pitch_and_family = 0;
    WT_TRY(read_binary(file, count_into(length), array(name, length), style_bits, charset_word, pitch_and_family));
    // The old layout spends four bytes on the charset, but a field holds one: 300 is refused.
    if (!std::in_range<uint8_t>(charset_word)) return WT_Result::Corrupt_Data;

    // Each accessor below marks its field as carried, so starting from 0 leaves exactly these five
    // marked.
    m_options.present = 0;
    font_name().set(name.c_str());
    style().set(WT_Font_Style::from_bits(style_bits & 0x03));
    charset().set(static_cast<uint8_t>(charset_word));
    // One word holds both: 0x22 gives pitch 2, variable, and family 32, swiss.
    pitch().set(pitch_and_family & 0x03);
    family().set(pitch_and_family & 0x70);
    return WT_Result::Success;
}

uint16_t WT_Font::outdated_fields(const WT_File& file) const {
    const WT_Transform transform = transform_of(file);
    // An unchanged height still needs writing when the scale changes: 100 goes out as 100 under a
    // `y_scale` of 1, but as 200 under 2.
    return (transform.y_scale == m_transform.y_scale ? 0 : height().bit()) |
           (transform.rotation == m_transform.rotation ? 0 : rotation().bit());
}

void WT_Font::follow_transform(const WT_File& file) { m_transform = transform_of(file); }

WT_Result WT_Font::sync(WT_File& file) const {
    WT_Font& last = current<WT_Font>(file);
    const uint16_t mask = m_options.differences(last.m_options) | last.m_doubtful | last.outdated_fields(file);
    if (mask == 0) return WT_Result::Success;
    WT_TRY(write(file, mask));
    // Assigning the font itself would pass on just the carried fields, whereas those written are
    // the ones in `mask`. So all values are copied and the mask is set by hand.
    last.m_options = m_options;
    last.m_options.present = mask;
    last.m_doubtful = 0;
    return WT_Result::Success;
}

WT_Result WT_Font::serialize(WT_File& file) const {
    WT_TRY(write(file, m_options.present | current<WT_Font>(file).outdated_fields(file)));
    enter_force(*this, file);
    return WT_Result::Success;
}

WT_Result WT_Font::write(WT_File& file, uint16_t mask) const {
    WT_TRY(preamble(file));
    file.wanted_rendition().changed |= WT_Rendition::Font_Extension_Bit;
    WT_TRY(w2d::sync(file, WT_Rendition::Font_Extension_Bit));
    // Readers forget what stands in a macro.
    if (!file.in_macro) current<WT_Font>(file).follow_transform(file);

    const auto fields = [&](WT_File& file) {
        return m_options.for_each(mask, [&](const WT_Option& option) { return option.serialize(*this, file); });
    };
    // Readers of the old versions would take the binary form for their own layout, which lacks most fields.
    const bool binary = file.options.allow_binary_data && file.options.target_version >= first_version_with_mask;
    // Each field's `serialize` picks its form by this flag, so it has to agree with the choice
    // made here. For target version 30 in a binary stream, text fields must follow the text token.
    const Override form(file.options.allow_binary_data, binary);
    if (binary) return write_binary(file, '\x06', mask, fields);
    return write_ascii(file, new_line, "(Font", fields, ')');
}

WT_Result WT_Font_Extension::read(const WT_Opcode& opcode, WT_File& file) {
    return read_ascii(file, m_logfont_name, m_canonical_name, closing(opcode));
}

WT_Result WT_Font_Extension::serialize(WT_File& file) const {
    return write_ascii(file, preamble, new_line, "(FontExtension ", quoted(m_logfont_name), ' ',
                       quoted(m_canonical_name), ')');
}
