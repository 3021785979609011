/*
 * Moves document references and font files between memory and the stream. A reference keeps its
 * MIME type in three parts, but the stream has them as one quoted string, which is joined for
 * writing and split again after reading. A font has a binary and a text form; small helpers supply
 * its counted byte runs to the codec as operands, which are handled in the order they are listed.
 */
#include "dwf/duzizu/blocks/embed.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

namespace {

std::string bytes_of(const WT_Counted_String& text) { return WT_Counted_String::narrow(text.units()); }

// A number and as many bytes, which in the text form may follow blanks.
auto counted_into(Held_Array<uint8_t>& bytes, Form form) {
    return [&bytes, form](WT_File& file) {
        int32_t size = 0;
        // Made while the size is still 0, so it depends on the operand in front of it to fill in
        // `size` first. From "5 Arial" the number gives 5, the blank is passed over, and five
        // bytes follow.
        const auto rest = array(bytes.edit(), size);
        return form == Form::Binary ? read_binary(file, size, rest) : read_ascii(file, size, blanks, rest);
    };
}

auto counted(const Held_Array<uint8_t>& bytes, Form form) {
    return [size = bytes.size(), view = bytes.view(), form](WT_File& file) {
        return form == Form::Binary ? write_binary(file, size, all_of(view))
                                    : write_ascii(file, size, ' ', all_of(view));
    };
}

bool begins_with_blank(std::span<const uint8_t> name) { return !name.empty() && WT_Opcode::is_blank(name[0]); }

}  // namespace

WT_Result WT_Embed::set(Text& member, const Text& text, WT_File& file) {
    // Taken on each call, even if the text stays the same.
    m_incarnation = file.new_incarnation();
    member = text;
    return WT_Result::Success;
}

WT_Result WT_Embed::set_whole_mime_type(const char* text, WT_File& file) {
    const std::string whole = text ? text : "";
    const size_t slash = whole.find('/'), semicolon = whole.find(';');
    // Up to the next of the two separators, in whichever order they stand.
    const auto part_from = [&](size_t start) {
        // For "image/png;q=1" the separators are at 5 and 9: the parts starting at 0, 6 and 10 are
        // "image", "png" and "q=1". In "a;b/c" the options stop at the slash, giving "a", "c" and
        // "b". Only the first of each separator counts, so "a/b/c" has the subtype "b/c".
        const size_t end = std::min(slash >= start ? slash : whole.npos, semicolon >= start ? semicolon : whole.npos);
        return Text(std::string_view(whole).substr(start, end - start));
    };
    WT_TRY(set_mime_type(part_from(0), file));
    WT_TRY(set_mime_subtype(slash == whole.npos ? Text() : part_from(slash + 1), file));
    return set_mime_options(semicolon == whole.npos ? Text() : part_from(semicolon + 1), file);
}

bool WT_Embed::operator==(const WT_Embed& other) const {
    // A copy shares its incarnation, which saves comparing six texts. Texts that were set
    // separately can still be equal.
    return m_incarnation == other.m_incarnation || m_texts == other.m_texts;
}

WT_Result WT_Embed::read(const WT_Opcode& opcode, WT_File& file) {
    Text mime;
    WT_TRY(read_ascii(file, mime, m_texts.description, m_texts.filename, m_texts.url, closing(opcode)));
    // Besides splitting the string, this takes a new incarnation, which also covers the three
    // texts read straight into their members.
    return set_whole_mime_type(mime.ascii(), file);
}

WT_Result WT_Embed::serialize(WT_File& file) const {
    // Checked before the preamble, so a refusal puts nothing into the stream.
    for (const Text* part : {&m_texts.type, &m_texts.subtype, &m_texts.options}) {
        if (!part->empty() && !part->is_ascii()) return WT_Result::Usage_Error;
    }
    // Both separators are written even around empty parts: three empty parts give "/;", which
    // splits into three empty parts again.
    const std::string mime = bytes_of(mime_type()) + '/' + bytes_of(mime_subtype()) + ';' + bytes_of(mime_options());
    WT_TRY(write_ascii(file, preamble, new_line, "(Embed "));
    WT_TRY(file.write_quoted_string(mime, true));
    return write_ascii(file, ' ', quoted(description()), ' ', quoted(filename()), ' ', quoted(url()),
                       url().empty() ? ")" : " )");
}

WT_Embedded_Font::WT_Embedded_Font(uint32_t request, uint8_t privilege, uint8_t character_set, int32_t data_size,
                                   const uint8_t* data, int32_t canonical_size, const uint8_t* canonical_name,
                                   int32_t logfont_size, const uint8_t* logfont_name, bool copy)
    : m_request(request),
      m_privilege(privilege),
      m_character_set(character_set),
      m_canonical_name(canonical_size, canonical_name, copy),
      m_logfont_name(logfont_size, logfont_name, copy),
      m_data(data_size, data, copy) {}

WT_Result WT_Embedded_Font::read(const WT_Opcode& opcode, WT_File& file) {
    using enum Form;
    if (opcode.type() == WT_Opcode::Extended_Binary) {
        return read_binary(file, m_request, m_privilege, m_character_set, counted_into(m_canonical_name, Binary),
                           counted_into(m_logfont_name, Binary), counted_into(m_data, Binary), '}');
    }
    int32_t request = 0, size = 0;
    uint16_t privilege = 0, character_set = 0;
    // The font data has brackets of its own. `opening` adds theirs to the nesting level, and the
    // one `closing` has to get past both.
    WT_TRY(read_ascii(file, request, privilege, character_set, counted_into(m_canonical_name, ASCII),
                      counted_into(m_logfont_name, ASCII), opening, size, hex_array(m_data.edit(), size),
                      closing(opcode)));
    // The text form has the request as a signed number; the casts keep its bits, so 0x80000000
    // travels as -2147483648.
    m_request = static_cast<uint32_t>(request);
    m_privilege = static_cast<uint8_t>(privilege);
    m_character_set = static_cast<uint8_t>(character_set);
    return WT_Result::Success;
}

WT_Result WT_Embedded_Font::serialize(WT_File& file) const {
    using enum Form;
    WT_TRY(preamble(file));
    // Only the lowest byte of the request is tested: 0x101 passes, 0x100 does not. A
    // default-constructed font fails by its privilege of 0.
    if ((m_request & 0xFF) == 0 || m_privilege < 1 || m_privilege > 4 || m_character_set < 1 || m_character_set > 3) {
        return WT_Result::Internal_Error;
    }
    // Readers of the text form pass over the blanks in front of a name.
    if (file.options.allow_binary_data || begins_with_blank(canonical_name()) || begins_with_blank(logfont_name())) {
        return write_extended(file, opcodes.numbers[0], m_request, m_privilege, m_character_set,
                              counted(m_canonical_name, Binary), counted(m_logfont_name, Binary),
                              counted(m_data, Binary));
    }
    return write_ascii(file, new_geometry_line, "(Embedded_Font ", static_cast<int32_t>(m_request), ' ', m_privilege,
                       ' ', m_character_set, ' ', counted(m_canonical_name, ASCII), ' ', counted(m_logfont_name, ASCII),
                       " (", m_data.size(), ' ', hex(data()), "))");
}
