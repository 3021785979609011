/*
 * Reads and writes the drawing colour, the page background and the contrast colour, the first two
 * as a value or as an index into the colour map. Reading looks an index up in the map of
 * `file.rendition()`, writing in that of `file.wanted_rendition()`. Each index written is preceded
 * by a sync of the map, so that a reader knows the entry before it is used. A colour whose own
 * index does not hold may get one from the search it carries; otherwise its value goes out.
 */
#include "dwf/duzizu/attributes/color.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

// The const reference picks the const accessor. The other one may mark the map as touched, as it
// does in `WT_XAML_Rendition`.
const WT_Color_Map& map_of(const WT_Rendition& rendition) { return rendition.color_map(); }

// A changed map has to precede the index that refers to it.
WT_Result changed_map(WT_File& file) { return w2d::sync(file, WT_Rendition::Color_Map_Bit); }

// Each component falls into one of six levels, so the guess lies between 0 and 215. For (255, 128,
// 0) the levels are 5, 3 and 0, which gives 36 * 5 + 6 * 3 + 0 = 198.
int32_t cube_guess(WT_Color_RGBA rgba) {
    const auto level = [](uint8_t component) { return component * 6 / 256; };
    return 36 * level(rgba.r) + 6 * level(rgba.g) + level(rgba.b);
}

}  // namespace

WT_Result WT_File::read_text(WT_Color& color, bool allow_index) {
    return all_or_nothing([&]() -> WT_Result {
        int32_t first = 0;
        uint8_t next = 0;
        WT_TRY(read_text(first));
        WT_TRY(peek(next));
        // The character after the first number tells the forms apart: a comma means that the
        // number was the red of a value, anything else that it was an index.
        if (next != ',') {
            if (!allow_index || !map_of(rendition()).contains(first)) return WT_Result::Corrupt_Data;
            color.set(first, map_of(rendition()));
            return WT_Result::Success;
        }
        if (!std::in_range<uint8_t>(first)) return WT_Result::Corrupt_Data;
        WT_Color_RGBA rgba(static_cast<uint8_t>(first), 0, 0);
        WT_TRY(read_ascii(*this, ',', rgba.g, ',', rgba.b, ',', rgba.a));
        color.set(rgba);
        return WT_Result::Success;
    });
}

void WT_Color::set(int32_t index, const WT_Color_Map& map) {
    m_index = index;
    m_index_alone = false;
    if (!map.contains(index)) throw WT_Result(WT_Result::Usage_Error);
    m_rgba = map[index];
}

bool WT_Color::has_index_in(const WT_Color_Map& map) const {
    // The map may have changed since the index was taken, so the entry is compared with the value
    // again. An index given by `set_index` skips that test.
    return m_index != no_index && (m_index_alone || (map.contains(m_index) && map[m_index] == m_rgba));
}

int32_t WT_Color::map_to_index(WT_Color_RGBA rgba, Index_Search search, const WT_Color_Map& map) {
    const int32_t guess = cube_guess(rgba);
    const bool exact = map.contains(guess) && map[guess] == rgba;
    switch (search) {
        case Index_Search_Cube_Exact: return exact ? guess : no_index;
        case Index_Search_Cube: return guess;
        case Index_Search_Exact: return exact ? guess : map.exact_index(rgba);
        case Index_Search_Nearest: return exact ? guess : map.nearest_index(rgba);
        default: return no_index;
    }
}

WT_Result WT_Color::read(const WT_Opcode& opcode, WT_File& file) {
    m_index = no_index;
    if (opcode.byte() == '\x03') return file.read(m_rgba);
    if (opcode.type() == WT_Opcode::Extended_ASCII) {
        WT_TRY(file.read_text(*this, true));
        // `read_text` may have set an index, but a colour in this form is kept as a value only.
        m_index = no_index;
        return opcode.skip_past_matching_paren(file);
    }
    if (opcode.byte() == 'c') {
        uint8_t index = 0;
        WT_TRY(file.read(index));
        m_index = index;
    } else {
        WT_TRY(file.read_text(m_index));
        if (m_index < 0) return WT_Result::Corrupt_Data;
    }
    const WT_Color_Map& map = map_of(file.rendition());
    // An index that the map lacks is kept and gets the default value, whereas the parenthesised
    // form fails on it.
    m_rgba = map.contains(m_index) ? map[m_index] : WT_Color_RGBA();
    return WT_Result::Success;
}

int32_t WT_Color::index_to_write(WT_File& file) const {
    const WT_Color_Map& map = map_of(file.wanted_rendition());
    if (has_index_in(map)) return m_index;
    // The option governs only the search. An index that the colour already has was returned above.
    return file.options.allow_indexed_colors ? map_to_index(m_rgba, m_search, map) : no_index;
}

WT_Result WT_Color::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    enter_force(*this, file);
    const int32_t index = index_to_write(file);
    if (file.options.allow_binary_data) {
        // The binary index is one byte, so `no_index` and anything above 255 fall back to the
        // value. The text form below takes larger ones.
        if (!std::in_range<uint8_t>(index)) return write_binary(file, '\x03', m_rgba);
        return write_binary(file, changed_map, 'c', static_cast<uint8_t>(index));
    }
    if (index < 0) return write_ascii(file, new_line, "(Color ", m_rgba, ')');
    return write_ascii(file, changed_map, new_line, "C ", index);
}

WT_Result WT_Background::read(const WT_Opcode& opcode, WT_File& file) {
    WT_TRY(file.read_text(m_color, true));
    return opcode.skip_past_matching_paren(file);
}

WT_Result WT_Background::serialize(WT_File& file) const {
    if (targets_package(file)) return WT_Result::Success;
    WT_TRY(preamble(file));
    // No search here: the background goes out as an index only if it already has one that holds in
    // the map.
    if (file.options.allow_indexed_colors && m_color.has_index_in(map_of(file.wanted_rendition()))) {
        return write_ascii(file, changed_map, new_line, "(Background ", m_color.index(), ')');
    }
    return write_ascii(file, new_line, "(Background ", m_color.rgba(), ')');
}

WT_Result WT_Contrast_Color::read(const WT_Opcode& opcode, WT_File& file) {
    // The binary form ends with its own brace, the text form with what the opcode calls for.
    if (opcode.type() == WT_Opcode::Extended_Binary) return read_binary(file, m_value, '}');
    return read_ascii(file, m_value, closing(opcode));
}

WT_Result WT_Contrast_Color::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    enter_force(*this, file);
    if (file.options.allow_binary_data) return write_extended(file, opcodes.numbers[0], m_value);
    return write_ascii(file, new_line, "(ContrastColor ", m_value, ')');
}
