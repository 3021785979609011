/*
 * Fills colour maps from a built-in palette, a caller's array or a stream, finds colours in them,
 * and writes them as binary or text. `set` and `read_body` replace the entries and then take a new
 * incarnation from the file. The writer uses the binary form where it is allowed and the map has 1
 * to 256 entries, else text. For versions before `first_version_with_background`, entry 0 doubles
 * as the background: reading processes it as one, and writing arranges for the wanted background
 * to follow.
 */
#include "dwf/duzizu/attributes/color_map.h"

#include <array>

#include "dwf/duzizu/attributes/color.h"
#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

// An index of the binary forms is one byte.
constexpr int32_t indexed_entries = 256;
// The reader takes the count of the text form as a uint16_t, which can hold no more.
constexpr int32_t text_entries = 65'535;
constexpr int32_t entries_to_a_line = 4;
// Given by `clear` without asking a file, unlike the numbers that come from `new_incarnation`.
constexpr int32_t cleared_incarnation = -2;

// Opaque colours as 0xRRGGBB.
using Palette = std::array<uint32_t, indexed_entries>;

// An array filled with fewer numbers would still compile and end in black entries, so all 256 have
// to be listed.
constexpr Palette legacy_palette = {
    0x000000, 0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF, 0x0000FF, 0xFF00FF, 0x000000, 0x808080, 0xDCDCDC, 0xFF0000,
    0xFF7F7F, 0xDD0000, 0xDD6E6E, 0xB80000, 0xB85C5C, 0x950000, 0x954A4A, 0x720000, 0x723939, 0xFF3F00, 0xFF9F7F,
    0xDD3700, 0xDD8A6E, 0xB82E00, 0xB8735C, 0x952500, 0x955D4A, 0x721C00, 0x724739, 0xFF7F00, 0xFFBF7F, 0xDD6E00,
    0xDDA56E, 0xB85C00, 0xB88A5C, 0x954A00, 0x95704A, 0x723900, 0x725639, 0xFFBF00, 0xFFDF7F, 0xDDA500, 0xDDC16E,
    0xB88A00, 0xB8A15C, 0x957000, 0x95834A, 0x725600, 0x726439, 0xFFFF00, 0xFFFF7F, 0xDDDD00, 0xDDDD6E, 0xB8B800,
    0xB8B85C, 0x959500, 0x95954A, 0x727200, 0x727239, 0xBFFF00, 0xDFFF7F, 0xA5DD00, 0xC1DD6E, 0x8AB800, 0xA1B85C,
    0x709500, 0x83954A, 0x567200, 0x647239, 0x7FFF00, 0xBFFF7F, 0x6EDD00, 0xA5DD6E, 0x5CB800, 0x8AB85C, 0x4A9500,
    0x70954A, 0x397200, 0x567239, 0x3FFF00, 0x9FFF7F, 0x37DD00, 0x8ADD6E, 0x2EB800, 0x73B85C, 0x259500, 0x5D954A,
    0x1C7200, 0x477239, 0x00FF00, 0x7FFF7F, 0x00DD00, 0x6EDD6E, 0x00B800, 0x5CB85C, 0x009500, 0x4A954A, 0x007200,
    0x397239, 0x00FF3F, 0x7FFF9F, 0x00DD37, 0x6EDD8A, 0x00B82E, 0x5CB873, 0x009525, 0x4A955D, 0x00721C, 0x397247,
    0x00FF7F, 0x7FFFBF, 0x00DD6E, 0x6EDDA5, 0x00B85C, 0x5CB88A, 0x00954A, 0x4A9570, 0x007239, 0x397256, 0x00FFBF,
    0x7FFFDF, 0x00DDA5, 0x6EDDC1, 0x00B88A, 0x5CB8A1, 0x009570, 0x4A9583, 0x007256, 0x397264, 0x00FFFF, 0x7FFFFF,
    0x00DDDD, 0x6EDDDD, 0x00B8B8, 0x5CB8B8, 0x009595, 0x4A9595, 0x007272, 0x397272, 0x00BFFF, 0x7FDFFF, 0x00A5DD,
    0x6EC1DD, 0x008AB8, 0x5CA1B8, 0x007095, 0x4A8395, 0x005672, 0x396472, 0x007FFF, 0x7FBFFF, 0x006EDD, 0x6EA5DD,
    0x005CB8, 0x5C8AB8, 0x004A95, 0x4A7095, 0x003972, 0x395672, 0x003FFF, 0x7F9FFF, 0x0037DD, 0x6E8ADD, 0x002EB8,
    0x5C73B8, 0x002595, 0x4A5D95, 0x001C72, 0x394772, 0x0000FF, 0x7F7FFF, 0x0000DD, 0x6E6EDD, 0x0000B8, 0x5C5CB8,
    0x000095, 0x4A4A95, 0x000072, 0x393972, 0x3F00FF, 0x9F7FFF, 0x3700DD, 0x8A6EDD, 0x2E00B8, 0x735CB8, 0x250095,
    0x5D4A95, 0x1C0072, 0x473972, 0x7F00FF, 0xBF7FFF, 0x6E00DD, 0xA56EDD, 0x5C00B8, 0x8A5CB8, 0x4A0095, 0x704A95,
    0x390072, 0x563972, 0xBF00FF, 0xDF7FFF, 0xA500DD, 0xC16EDD, 0x8A00B8, 0xA15CB8, 0x700095, 0x834A95, 0x560072,
    0x643972, 0xFF00FF, 0xFF7FFF, 0xDD00DD, 0xDD6EDD, 0xB800B8, 0xB85CB8, 0x950095, 0x954A95, 0x720072, 0x723972,
    0xFF00BF, 0xFF7FDF, 0xDD00A5, 0xDD6EC1, 0xB8008A, 0xB85CA1, 0x950070, 0x954A83, 0x720056, 0x723964, 0xFF007F,
    0xFF7FBF, 0xDD006E, 0xDD6EA5, 0xB8005C, 0xB85C8A, 0x95004A, 0x954A70, 0x720039, 0x723956, 0xFF003F, 0xFF7F9F,
    0xDD0037, 0xDD6E8A, 0xB8002E, 0xB85C73, 0x950025, 0x954A5D, 0x72001C, 0x723947, 0x545454, 0x767676, 0x989898,
    0xBABABA, 0xDCDCDC, 0xFFFFFF,
};

// A cube of 6 x 6 x 6 colours and twenty greys, between the twenty system colours.
constexpr Palette current_palette = [] {
    Palette palette = {0x000000, 0x800000, 0x008000, 0x808000, 0x000080,
                       0x800080, 0x008080, 0xC0C0C0, 0xC0DCC0, 0xA6CAF0};
    // The parts have to add up to the size of the array: 10 + 216 + 20 + 10 = 256. The cube starts
    // at entry 10, the greys at 226 and the last ten colours at 246.
    auto next = palette.begin() + 10;
    // Blue changes fastest. For i = 43 each of the three steps is 1, which gives 0x333333 at entry
    // 53. `cube_guess` in color.cpp counts from entry 0 and says 43 for that colour, so the guess
    // is not exact with this palette.
    for (uint32_t i = 0; i < 216; ++i) *next++ = i / 36 * 0x330000 + i / 6 % 6 * 0x3300 + i % 6 * 0x33;
    // The division comes before the multiplication, so that all three components are equal: i = 1
    // gives 13, or 0x0D0D0D, and i = 19 gives white.
    for (uint32_t i = 0; i < 20; ++i) *next++ = i * 255 / 19 * 0x010101;
    for (uint32_t rgb :
         {0xFFFBF0, 0xA0A0A4, 0x808080, 0xFF0000, 0x00FF00, 0xFFFF00, 0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF}) {
        *next++ = rgb;
    }
    return palette;
}();

// The bytes are promoted to int, so differences may be negative. Alpha weighs as much as a colour,
// and the largest sum, 4 * 255 * 255 = 260100, fits easily.
int32_t squared_distance(WT_Color_RGBA a, WT_Color_RGBA b) {
    const auto square = [](int32_t difference) { return difference * difference; };
    return square(a.r - b.r) + square(a.g - b.g) + square(a.b - b.b) + square(a.a - b.a);
}

// An old reader takes `first`, the first entry of a map, for the background. The wanted one has to be said again.
void note_background(WT_File& file, WT_Color_RGBA first) {
    // This is what the reader has now, not what the page wants. Setting it to the first entry
    // records the effect of the map, and the bit below makes the wanted background due again.
    WT_Background& in_force = current<WT_Background>(file);
    if (in_force.color().rgba() == first) return;
    in_force.set(first);
    file.wanted_rendition().page_group().changed |= WT_Rendition_Page_Group::Background_Bit;
}

}  // namespace

WT_Color_Map::WT_Color_Map(int32_t version) {
    m_entries.reserve(indexed_entries);
    for (uint32_t rgb : version < current_palette_version ? legacy_palette : current_palette) {
        // Each cast keeps the lowest byte of the shifted number.
        m_entries.emplace_back(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb));
    }
}

WT_Color_Map::WT_Color_Map(int32_t count, const WT_Color_RGBA* entries, WT_File& file) {
    if (const WT_Result result = set(count, entries, file); result != WT_Result::Success) throw result;
}

WT_Color_Map::WT_Color_Map(int32_t count, const uint8_t* triples, WT_File& file) {
    if (const WT_Result result = set(count, triples, file); result != WT_Result::Success) throw result;
}

WT_Result WT_Color_Map::set(int32_t count, const WT_Color_RGBA* entries, WT_File& file) {
    // A null pointer is accepted with a count of 0, which gives an empty map.
    if (count < 0 || (count > 0 && !entries)) return WT_Result::Usage_Error;
    return guarded([&] {
        // The copy is complete before the old entries go, so `entries` may even point into this
        // map.
        m_entries = std::vector(entries, entries + count);
        m_incarnation = file.new_incarnation();
        return WT_Result::Success;
    });
}

WT_Result WT_Color_Map::set(int32_t count, const uint8_t* triples, WT_File& file) {
    if (count < 0 || (count > 0 && !triples)) return WT_Result::Usage_Error;
    return guarded([&] {
        std::vector<WT_Color_RGBA> entries;
        // The caller has to supply 3 * count bytes. The triples have no alpha, so the entries are
        // opaque.
        for (int32_t i = 0; i < count; ++i, triples += 3) entries.emplace_back(triples[0], triples[1], triples[2]);
        return set(count, entries.data(), file);
    });
}

void WT_Color_Map::clear() {
    m_entries.clear();
    m_incarnation = cleared_incarnation;
}

std::span<const WT_Color_RGBA> WT_Color_Map::searched_entries() const {
    // Searches stop at 256 entries so that what they find fits the one-byte index. In a map of 300
    // the last 44 are never found this way.
    return entries().first(std::min(size(), indexed_entries));
}

int32_t WT_Color_Map::exact_index(WT_Color_RGBA rgba) const {
    const auto searched = searched_entries();
    // The first of equal entries wins: in the legacy palette black stands at 0 and at 7, and the
    // answer is 0.
    const auto found = std::ranges::find(searched, rgba);
    return found == searched.end() ? WT_Color::no_index : static_cast<int32_t>(found - searched.begin());
}

int32_t WT_Color_Map::exact_index(const WT_Color& color) const {
    // A colour keeps its own index while the entry still matches, even where an earlier entry is
    // equal or the index is beyond the searched ones.
    const bool own = contains(color.index()) && m_entries[color.index()] == color.rgba();
    return own ? color.index() : exact_index(color.rgba());
}

int32_t WT_Color_Map::nearest_index(const WT_Color& color) const {
    const int32_t exact = exact_index(color);
    // An empty map has to leave here, since the search below would answer 0 for an entry that does
    // not exist.
    if (exact != WT_Color::no_index || m_entries.empty()) return exact;
    const auto searched = searched_entries();
    const auto distance = [&](WT_Color_RGBA entry) { return squared_distance(entry, color.rgba()); };
    // Among entries equally near, the first is taken.
    return static_cast<int32_t>(std::ranges::min_element(searched, {}, distance) - searched.begin());
}

// An empty map has no binary form, because a count byte of 0 stands for 256.
bool WT_Color_Map::has_binary_form() const { return size() >= 1 && size() <= indexed_entries; }

bool WT_Color_Map::has_text_form() const { return size() <= text_entries; }

WT_Result WT_Color_Map::read_body(const WT_Opcode& opcode, bool binary, bool consume_close, WT_File& file) {
    if (binary) {
        uint8_t count = 0;
        WT_TRY(file.read(count));
        // 256 does not fit into the count byte and arrives as 0.
        WT_TRY(read_items<Form::Binary>(file, m_entries, count == 0 ? indexed_entries : count));
    } else {
        uint16_t count = 0;
        WT_TRY(read_ascii(file, count, text_array(m_entries, count)));
    }
    // A caller that passes false for `consume_close` has to read the end of the form itself.
    if (consume_close) WT_TRY(binary ? expect(file, '}') : opcode.skip_past_matching_paren(file));
    // Taken last, so a body that fails to read gets no new incarnation.
    m_incarnation = file.new_incarnation();
    return WT_Result::Success;
}

WT_Result WT_Color_Map::read(const WT_Opcode& opcode, WT_File& file) {
    return read_body(opcode, opcode.type() == WT_Opcode::Extended_Binary, true, file);
}

WT_Result WT_Color_Map::read_operands(const WT_Opcode& opcode, WT_File& file) {
    WT_TRY(WT_Attribute_Of::read_operands(opcode, file));
    if (file.stream_version() >= first_version_with_background || m_entries.empty()) return WT_Result::Success;
    // The map is not empty here, so index 0 exists and the colour's constructor does not throw.
    return WT_Background(WT_Color(0, *this)).process(file);
}

WT_Result WT_Color_Map::serialize_body(WT_File& file) const {
    if (!has_binary_form()) return WT_Result::Usage_Error;
    // The cast turns a size of 256 into 0, which `read_body` turns back.
    return write_binary(file, static_cast<uint8_t>(size()), all_of(m_entries));
}

WT_Result WT_Color_Map::serialize(WT_File& file) const {
    if (!has_text_form()) return WT_Result::Usage_Error;
    WT_TRY(preamble(file));
    WT_TRY(write_opcode(file));
    // Only a map that was written without failure changes the reader's background.
    if (file.options.target_version < first_version_with_background && size() > 0) note_background(file, m_entries[0]);
    return WT_Result::Success;
}

WT_Result WT_Color_Map::write_opcode(WT_File& file) const {
    // Empty maps and those above 256 entries go out as text even where binary data is allowed.
    if (file.options.allow_binary_data && has_binary_form()) {
        return write_extended(file, opcodes.numbers[0], [this](WT_File& file) { return serialize_body(file); });
    }
    WT_TRY(write_ascii(file, new_line, "(ColorMap ", size()));
    for (int32_t i = 0; i < size(); ++i) {
        // The entries stand four to a line, each line led by a tab: six entries make a line of
        // four and one of two.
        WT_TRY(i % entries_to_a_line == 0 ? write_ascii(file, new_line, '\t') : file.write(' '));
        WT_TRY(file.write_text(m_entries[i]));
    }
    return file.write(')');
}
