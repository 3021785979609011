#pragma once

// The measures of an OpenType font, read from the very bytes that a page embeds, so that they are the viewer's too.

#include <optional>
#include <string_view>
#include <vector>

#include "dwf/duzizu/counted_string.h"

class XamlFontMetrics {
public:
    struct Extent {
        double width = 0, ascent = 0, descent = 0;  // the descent is positive below the baseline

        double line_height() const { return ascent + descent; }
    };

    // Whether the bytes begin as a font with TrueType or CFF outlines does.
    static bool is_font(std::string_view bytes);
    // None unless it is a font with an em square, and "cmap", "head", "hhea" and "hmtx". What a table lacks reads as 0.
    static std::optional<XamlFontMetrics> parse(std::string_view font);

    // In the units of `height`, which is that of the em square.
    Extent measure(const WT_Counted_String& text, double height) const;

    // 0 for a character that it lacks.
    uint16_t glyph_of(char32_t character) const { return character < m_glyphs.size() ? m_glyphs[character] : 0; }
    // In ems.
    double advance_of(char32_t character) const;

    // The style that the face is drawn in already.
    bool bold() const { return m_style & 1; }
    bool italic() const { return m_style & 2; }

private:
    void read_character_map(std::string_view cmap);
    void read_segments(std::string_view subtable);

    uint16_t m_units_per_em = 0, m_style = 0;
    int16_t m_ascender = 0, m_descender = 0;
    std::vector<uint16_t> m_glyphs;    // by character
    std::vector<uint16_t> m_advances;  // by glyph, and never empty; the last holds for all further glyphs
    bool m_is_symbol_font = false;
};
