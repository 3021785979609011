/*
 * Takes the advances, ascent, descent and character map straight from the bytes of a font and
 * measures text with them. The parser finds the tables by tag, fills one advance for each glyph
 * and hands "cmap" on, where one subtable is chosen and its segments become an array from
 * character to glyph. Measuring then goes from character to glyph to advance, and applies the
 * height last.
 */
#include "dwf/XAML/fonts/metrics.h"

#include <algorithm>

#include "dwf/XAML/big_endian.h"
#include "platform/text/unicode.h"

using namespace std::literals;
using namespace xaml::big_endian;

namespace {

constexpr uint32_t code_count = 0x10000;

// Empty when the font has none such.
std::string_view table(std::string_view font, std::string_view tag) {
    // The records start at byte 12 and take 16 bytes each, with the tag at 0, the offset at 8 and
    // the length at 12. One of length 0 is passed over, so an empty result means that there is no
    // such table.
    for (size_t i = 0; i < u16(font, 4); ++i) {
        const std::string_view record = slice(font, 12 + 16 * i, 16);
        if (record.starts_with(tag) && u32(record, 12) != 0) return slice(font, u32(record, 8), u32(record, 12));
    }
    return {};
}

// Symbol fonts keep their characters in the private use area.
char32_t from_symbol_code_page(char32_t byte) { return byte < 0x20 ? byte : 0xF000 + byte; }

}  // namespace

bool XamlFontMetrics::is_font(std::string_view bytes) {
    // The suffix keeps the zero bytes. As a plain C string the first literal would be empty, and
    // any bytes would begin with it.
    return bytes.starts_with("\0\1\0\0"sv) || bytes.starts_with("true") || bytes.starts_with("OTTO");
}

std::optional<XamlFontMetrics> XamlFontMetrics::parse(std::string_view font) {
    if (!is_font(font)) return std::nullopt;
    const auto cmap = table(font, "cmap"), head = table(font, "head");
    const auto hhea = table(font, "hhea"), hmtx = table(font, "hmtx");

    XamlFontMetrics metrics;
    // A missing "head" reads as 0 here and is refused below, which also keeps the later divisions
    // from a zero divisor.
    metrics.m_units_per_em = u16(head, 18);
    if (metrics.m_units_per_em == 0 || cmap.empty() || hhea.empty() || hmtx.empty()) return std::nullopt;
    metrics.m_style = u16(head, 44);
    metrics.m_ascender = static_cast<int16_t>(u16(hhea, 4));
    metrics.m_descender = static_cast<int16_t>(u16(hhea, 6));

    const uint16_t widest = u16(hhea, 10);
    // The table's own maximum caps each advance.
    for (size_t glyph = 0; glyph < u16(hhea, 34); ++glyph) {
        metrics.m_advances.push_back(std::min(u16(hmtx, 4 * glyph), widest));
    }
    // advance_of takes the size less one as its last index, so there must be an entry.
    if (metrics.m_advances.empty()) metrics.m_advances.push_back(widest);
    metrics.read_character_map(cmap);
    return metrics;
}

void XamlFontMetrics::read_character_map(std::string_view cmap) {
    constexpr uint16_t windows = 3, symbol = 0, unicode_bmp = 1, segment_format = 4;
    // The first Windows record for symbols or the basic plane decides. If its subtable has another
    // format, the map stays empty and each character gets glyph 0.
    for (size_t i = 0; i < u16(cmap, 2); ++i) {
        const std::string_view record = slice(cmap, 4 + 8 * i, 8);
        if (u16(record, 0) != windows || u16(record, 2) > unicode_bmp) continue;
        m_is_symbol_font = u16(record, 2) == symbol;
        const std::string_view subtable = slice(cmap, u32(record, 4));
        if (u16(subtable, 0) == segment_format) read_segments(subtable.substr(0, u16(subtable, 2)));
        return;
    }
}

void XamlFontMetrics::read_segments(std::string_view subtable) {
    // Four arrays of equal size follow one another, with two spare bytes after the first. Three
    // segments make 6 bytes, so the arrays start at 14, 22, 28 and 34.
    const size_t array_bytes = u16(subtable, 6) & ~1;
    const size_t ends = 14, starts = ends + array_bytes + 2, deltas = starts + array_bytes,
                 ranges = deltas + array_bytes;
    uint32_t codes_left = code_count;  // segments that overlap could have each code visited thousands of times
    for (size_t i = 0; i < array_bytes; i += 2) {
        // The end is exclusive and at most 0xFFFF, so that last code is never mapped.
        const uint32_t first = u16(subtable, starts + i), end = std::min(u16(subtable, ends + i) + 1u, code_count - 1);
        const uint16_t delta = u16(subtable, deltas + i), range = u16(subtable, ranges + i);
        for (uint32_t code = first; code < end && codes_left > 0; ++code, --codes_left) {
            // A range other than 0 is a distance in bytes from its own place in the array to the
            // glyph of the first code.
            const uint16_t listed = range ? u16(subtable, ranges + i + range + 2 * (code - first)) : code;
            if (code >= m_glyphs.size()) m_glyphs.resize(code + 1);
            // The sum wraps at 16 bits: code 0x41 with delta 0xFFE3 gives 0x10024, hence glyph
            // 0x24. A listed 0 stays 0, since it means no glyph.
            m_glyphs[code] = range && listed == 0 ? 0 : listed + delta;
        }
    }
}

double XamlFontMetrics::advance_of(char32_t character) const {
    return 1. * m_advances[std::min<size_t>(glyph_of(character), m_advances.size() - 1)] / m_units_per_em;
}

XamlFontMetrics::Extent XamlFontMetrics::measure(const WT_Counted_String& text, double height) const {
    double width = 0;
    for (std::u16string_view rest = text.units(); !rest.empty();) {
        const char32_t code = unicode::take(rest);
        // The shift to the private use area depends on the whole text being ASCII, not on the
        // single character.
        width += advance_of(m_is_symbol_font && text.is_ascii() ? from_symbol_code_page(code) : code);
    }
    const double scale = height / m_units_per_em;
    // The width is in ems and needs just the height, while the other two are in font units. A
    // descender of -512 in an em of 2048 gives 25 at height 100.
    return {width * height, m_ascender * scale, -m_descender * scale};
}
