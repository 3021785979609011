/*
 * Reads, compares and writes pen patterns: an id, a screening percentage for the low ids, a flag
 * and perhaps a colour map. The binary and the text form hold these in the same order. A map may
 * be owned or borrowed, and `color_map` hides which, so comparing and writing treat both alike.
 * `sync` writes only a pattern that differs from the file's current one, then assigns it there,
 * which copies the map.
 */
#include "dwf/duzizu/attributes/pen_pattern.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

WT_Pen_Pattern::WT_Pen_Pattern(int32_t id, uint32_t screening_percentage, bool has_color_map, const WT_Color_Map* map,
                               bool copy_map)
    : m_id(id), m_screening(screening_percentage) {
    // Either a false flag or a null `map` gives a pattern without a map.
    if (!has_color_map || !map) return;
    if (copy_map) {
        m_own_map = *map;
    } else {
        m_borrowed_map = map;
    }
}

WT_Pen_Pattern& WT_Pen_Pattern::operator=(const WT_Pen_Pattern& other) {
    m_id = other.m_id;
    m_screening = other.m_screening;
    // The copy is made before `m_own_map` changes and before the borrowed pointer is cleared, so
    // assigning a pattern to itself keeps its map.
    m_own_map = other.color_map() ? std::optional(*other.color_map()) : std::nullopt;
    m_borrowed_map = nullptr;
    return *this;
}

bool WT_Pen_Pattern::equals(const WT_Pen_Pattern& other) const {
    const WT_Color_Map *map = color_map(), *other_map = other.color_map();
    // Two maps are compared by content. If one is missing, the pointers are equal only when both
    // are null.
    const bool same_map = map && other_map ? map->equals(*other_map) : map == other_map;
    return m_id == other.m_id && m_screening == other.m_screening && same_map;
}

WT_Result WT_Pen_Pattern::read(const WT_Opcode& opcode, WT_File& file) {
    const bool binary = opcode.type() == WT_Opcode::Extended_Binary;
    const auto number = [&](auto& value) { return binary ? file.read(value) : file.read_text(value); };
    *this = WT_Pen_Pattern();
    WT_TRY(number(m_id));
    // This must come before `has_screening`, which tests only the upper bound and would accept 0
    // or a negative id.
    if (!names_a_pattern()) return WT_Result::Internal_Error;
    if (has_screening()) WT_TRY(number(m_screening));
    WT_TRY(read_color_map(opcode, file));
    return read_ascii(file, closing(opcode));
}

WT_Result WT_Pen_Pattern::read_color_map(const WT_Opcode& opcode, WT_File& file) {
    const bool binary = opcode.type() == WT_Opcode::Extended_Binary;
    int32_t has_map = 0;
    uint8_t digit = 0;
    WT_TRY(binary ? file.read(digit) : file.read_text(has_map));
    // The binary flag is a character, not a number: '1' - '0' gives 1.
    if (binary) has_map = digit - '0';
    if (has_map == 0) return WT_Result::Success;
    if (has_map != 1) return WT_Result::Internal_Error;

    WT_Color_Map& map = m_own_map.emplace(opcode);
    // In binary the map's body follows directly under the pattern's own opcode. In text the map is
    // a nested opcode, whose head has to be read first.
    if (binary) return map.read_body(opcode, true, false, file);
    WT_Opcode map_opcode;
    WT_TRY(map_opcode.read_opcode(file));
    return map.read_operands(map_opcode, file);
}

WT_Result WT_Pen_Pattern::sync(WT_File& file) const {
    WT_Pen_Pattern& last = current<WT_Pen_Pattern>(file);
    if (equals(last)) return WT_Result::Success;
    WT_TRY(serialize(file));
    last = *this;
    return WT_Result::Success;
}

WT_Result WT_Pen_Pattern::serialize(WT_File& file) const {
    const WT_Color_Map* map = color_map();
    if (!names_a_pattern()) return WT_Result::Internal_Error;
    // Checked ahead of the preamble, so that a refused pattern writes nothing.
    if (map && !map->has_text_form()) return WT_Result::Usage_Error;
    WT_TRY(preamble(file));
    enter_force(*this, file);

    const char flag = map ? '1' : '0';
    // A map without a binary form sends the whole pattern to the text form, even where binary data
    // is allowed.
    if (file.options.allow_binary_data && (!map || map->has_binary_form())) {
        return write_extended(file, opcodes.numbers[0], m_id, [&](WT_File& file) -> WT_Result {
            WT_TRY(has_screening() ? write_binary(file, m_screening, flag) : file.write(flag));
            return map ? map->serialize_body(file) : WT_Result();
        });
    }
    WT_TRY(write_ascii(file, new_line, "(PenPattern ", m_id, ' '));
    // Id 3 with screening 50 and no map gives `(PenPattern 3 50 0 )`; id 7 has no screening, so
    // its flag follows the id.
    WT_TRY(has_screening() ? write_ascii(file, m_screening, ' ', flag) : write_ascii(file, flag, ' '));
    if (map) WT_TRY(write_ascii(file, ' ', *map));
    return file.write(" )");
}

WT_Result WT_PenPat_Options::read(const WT_Opcode& opcode, WT_File& file) {
    for (bool& option : m_options) {
        int32_t number = 0;
        WT_TRY(file.read_text(number));
        option = number != 0;
    }
    return opcode.skip_past_matching_paren(file);
}

WT_Result WT_PenPat_Options::serialize(WT_File& file) const {
    WT_TRY(write_ascii(file, preamble, new_line, "(PenPat_Options "));
    for (bool option : m_options) WT_TRY(file.write(option ? "1 " : "0 "));
    return file.write(')');
}
