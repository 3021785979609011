#pragma once

#include <cmath>

#include "dwf/XAML/fonts/metrics.h"
#include "dwf/XAML/markup/elements.h"
#include "dwf/XAML/rendition.h"
#include "dwf/duzizu/drawables/text.h"

namespace xaml {

// The markup of one visible text under the attributes in force. Its pieces are drawn in a frame of their own, whose
// origin is the left end of the baseline, and one matrix puts that on the page.
class Text_Layout {
public:
    // REQUIRES: both outlive this.
    Text_Layout(const WT_Text& text, WT_XAML_File& file);

    // Writes nothing. `Internal_Error` without a font part, or without the measures that the text needs.
    WT_Result find_font();
    // REQUIRES: find_font() succeeded.
    WT_Result write() const;

private:
    // Characters that one Glyphs draws.
    struct Run {
        const DWFCore::DWFString* font_uri;
        const XamlFontMetrics* metrics;  // may be null
        double x = 0;
        std::string characters = {}, indices = {};
        size_t count = 0;

        // `glyph` is the start of its entry in "Indices", and `shift` in hundredths of an em.
        void add(char32_t character, double shift, std::string glyph = {});
    };

    void divide_into_runs();
    bool needsCanvas() const;
    bool is_displaced() const;
    bool has_solid_background() const;
    bool is_underlined() const { return m_font.style().value().underlined; }
    double em_size() const { return std::abs(1. * height_on_page(m_font, m_file)); }
    double angle() const;
    WT_Point_Double alignment_shift() const;
    WT_Matrix2D placement() const;

    XamlGlyphs glyphs(const Run& run, WT_Color_RGBA color, WT_Point_Double origin = {}) const;
    WT_Result write_in_canvas() const;
    WT_Result write_background() const;
    WT_Result write_ghosts() const;
    WT_Result write_underline() const;

    const WT_Text& m_text;
    WT_XAML_File& m_file;
    const WT_XAML_Rendition& m_rendition;
    const WT_Font& m_font;
    // The first has the whole string, since a reader takes it from there, but draws blanks for the letters of the
    // others.
    std::vector<Run> m_runs;
    XamlFontMetrics::Extent m_extent;
};

}  // namespace xaml
