/*
 * Lays out one visible text and writes it as a Glyphs, or as a Canvas with several pieces.
 * find_font() picks the font part, measures the string and divides it into runs, one for the
 * text's own font and more for letters borrowed from fallback fonts. write() relies on those runs
 * and that extent. The pieces are drawn along a baseline that starts at the origin, with y running
 * downwards, and the matrix from placement() scales, slants, turns and moves them together onto
 * the page.
 */
#include "dwf/XAML/drawables/text_layout.h"

#include <cmath>
#include <numbers>

#include "dwf/XAML/fonts/fonts.h"
#include "dwf/XAML/markup/numbers.h"
#include "dwfcore/Truncate.h"
#include "platform/text/unicode.h"

namespace xaml {
namespace {

constexpr double normal_scale = 1024;
constexpr double underlines_per_em = 20;

// A full turn has 65,536 steps, so 16,384 is a right angle.
double radians(uint16_t angle) { return angle * (2 * std::numbers::pi / 65'536); }

// The factor makes the subtraction one of doubles, since the difference of two far coordinates may
// not fit an integer.
WT_Point_Double between(WT_Logical_Point from, WT_Logical_Point to) { return {1. * to.x - from.x, 1. * to.y - from.y}; }

double distance(WT_Logical_Point from, WT_Logical_Point to) {
    const auto [x, y] = between(from, to);
    return std::hypot(x, y);
}

}  // namespace

void Text_Layout::Run::add(char32_t character, double shift, std::string glyph) {
    // XML has no way to spell the other control characters.
    const bool spellable = character >= ' ' || character == '\t' || character == '\n' || character == '\r';
    // A blank takes the place of such a character, so that characters and entries still match one
    // to one.
    unicode::append(characters, spellable ? character : U' ');
    // An entry is glyph, advance and offset, with commas between. A shift of 25 gives ",,25" on
    // its own, and "3,60,25" after "3,60"; a `glyph` that is passed must therefore have both of
    // its parts.
    if (shift != 0) append_number(glyph += glyph.empty() ? ",," : ",", shift, 7);
    if (count++ > 0) indices += ';';
    indices += glyph;
}

// The rendition and the font are references into the file, so the attributes must be in force
// before this is made and stay so until write() is done.
Text_Layout::Text_Layout(const WT_Text& text, WT_XAML_File& file)
    : m_text(text), m_file(file), m_rendition(file.in_force()), m_font(m_rendition.font()) {}

WT_Result Text_Layout::find_font() {
    const DWFCore::DWFString& uri = m_file.fonts().part_for(m_font, m_rendition.font_extension());
    if (uri.empty()) return WT_Result::Internal_Error;
    const XamlFontMetrics* const metrics = m_file.fonts().metrics(uri, m_file);
    // Without metrics only a plain text at its insertion point can be written. Alignment, bounds,
    // a solid background and an underline all need the extent.
    if (!metrics && (is_displaced() || has_solid_background() || is_underlined())) return WT_Result::Internal_Error;
    if (metrics) m_extent = metrics->measure(m_text.string(), em_size());
    // The division reads the font from the first run and corrects the extent, so both are set
    // before it.
    m_runs = {{&uri, metrics}};
    divide_into_runs();
    return WT_Result::Success;
}

void Text_Layout::divide_into_runs() {
    // In hundredths of an em: 1024 gives 0, 2048 gives 50, and 512 gives -25.
    const double em = em_size(), spacing = 50 * (m_font.spacing().value() / normal_scale) - 50;
    const XamlFontMetrics* const own = m_runs[0].metrics;
    const XamlFontMetrics* previous = nullptr;
    double x = 0;
    for (std::u16string_view rest = m_text.string().units(); !rest.empty();) {
        const char32_t c = unicode::take(rest);
        // An offset moves its own glyph and not the ones after it, so each has the sum of all gaps
        // before it: 0, 50, 100 for a spacing of 50.
        const double shift = m_runs[0].count * spacing;
        const bool lacking = own && own->glyph_of(c) == 0;
        const DWFCore::DWFString& uri = lacking ? m_file.fonts().fallback_for(c) : DWFCore::DWFString::Empty();
        const XamlFontMetrics* const lender = uri.empty() ? nullptr : m_file.fonts().metrics(uri, m_file);
        // A control character advances like a blank. Without any metrics the advance is 0.
        const double advance = lender ? lender->advance_of(c) : own ? own->advance_of(std::max(c, U' ')) : 0;

        // `previous` is null after a letter of the text's own font, so a borrowed letter that
        // follows starts a new run at its own x. That x leaves out the spacing, which is in the
        // shift.
        if (lender && lender != previous) m_runs.push_back({&uri, lender, x});
        if (lender) m_runs.back().add(c, shift);
        if (lender || (lacking && c < ' ')) {
            // The blank gets the advance of the borrowed letter, which keeps the rest of the first
            // run in place. `own` is not null here, as a letter can only be lacking where there
            // are metrics.
            m_runs[0].add(c, shift, number_list({1. * own->glyph_of(' '), 100 * advance}, 7));
            // measure() counted the own font's advance for this character. With advances of 0.6
            // and 0.5 and an em of 20, the width grows by 2.
            m_extent.width += (advance - own->advance_of(c)) * em;
        } else {
            m_runs[0].add(c, shift);
        }
        x += advance * em;
        previous = lender;
    }
    // There is one gap fewer than characters: five with a spacing of 50 and an em of 10 add 20.
    // The string must not be empty, or the unsigned count would wrap; WT_XAML_Text::write()
    // returns early for one.
    m_extent.width += (m_runs[0].count - 1) * spacing / 100 * em;
    // Empty entries at the end say nothing. A list of semicolons alone becomes empty, because npos
    // + 1 is 0.
    for (Run& run : m_runs) run.indices.erase(run.indices.find_last_not_of(';') + 1);
}

bool Text_Layout::needsCanvas() const {
    return m_rendition.text_background().has_ghosts() || has_solid_background() || is_underlined() || m_runs.size() > 1;
}

// Whether the baseline begins anywhere but at the insertion point.
bool Text_Layout::is_displaced() const {
    return !m_text.bound_points().box().empty() || m_rendition.text_halign().alignment() != WT_Text_HAlign::Left ||
           m_rendition.text_valign().alignment() != WT_Text_VAlign::Baseline;
}

bool Text_Layout::has_solid_background() const {
    return m_rendition.text_background().background() == WT_Text_Background::Solid;
}

double Text_Layout::angle() const {
    const auto bounds = m_text.bound_points().box();
    if (bounds.empty()) return radians(rotation_on_page(m_font, m_file));
    // The edge from the first corner to the second is the direction of the baseline, whatever the
    // font's rotation is.
    const auto [x, y] = between(bounds[0], bounds[1]);
    return std::atan2(y, x);
}

// Along the baseline, and upwards from it, for a text without bounds. Those say where the text stands as it is.
WT_Point_Double Text_Layout::alignment_shift() const {
    WT_Point_Double shift;
    // The shift is added outside the matrix, so the width scale has to be applied here too. A
    // width of 200 at a scale of 512 is 100, and centring moves the text by -50.
    const double width = m_extent.width * m_font.width_scale().value() / normal_scale;
    switch (m_rendition.text_halign().alignment()) {
        case WT_Text_HAlign::Center: shift.x = -width / 2; break;
        case WT_Text_HAlign::Right: shift.x = -width; break;
    }
    shift.y = m_rendition.text_valign().baseline_rise(m_extent.ascent, m_extent.descent);
    return shift;
}

WT_Matrix2D Text_Layout::placement() const {
    WT_Matrix2D matrix;
    WT_Logical_Point anchor = m_text.position();
    WT_Point_Double shift;
    if (const auto bounds = m_text.bound_points().box(); bounds.empty()) {
        matrix(0, 0) = m_font.width_scale().value() / normal_scale;
        shift = alignment_shift();
    } else {
        const double height = distance(bounds[0], bounds[3]);
        // Stretches the text to the box: a width of 50 in a box of 100 gives 2. An extent of 0
        // leaves the scale as it is.
        if (m_extent.width > 0) matrix(0, 0) = distance(bounds[0], bounds[1]) / m_extent.width;
        if (m_extent.line_height() > 0 && height > 0) matrix(1, 1) = height / m_extent.line_height();
        anchor = bounds[0];
        // The first corner is at the bottom of the box, and the baseline lies above it by the
        // scaled descent.
        shift.y = m_extent.descent * matrix(1, 1);
    }

    const double turn = angle(), cos = std::cos(turn), sin = std::sin(turn);
    // The turn is negated because y runs downwards in the frame but upwards where `start` is
    // computed. A tiny turn is left out, so that write() can compare the elements exactly.
    if (std::abs(turn) > 1e-5) matrix.rotate(matrix, -turn);
    matrix.multiply(WT_Matrix2D({1, -std::sin(radians(m_font.oblique().value())), 0, 0, 1, 0, 0, 0, 1}));
    const WT_Point_Double start{anchor.x + cos * shift.x - sin * shift.y, anchor.y + sin * shift.x + cos * shift.y};
    const auto [x, y] = m_file.page_transform().transformToXaml(start);
    // The position is set last, over whatever the steps before left there, so the scale, the slant
    // and the turn keep the start of the baseline fixed.
    matrix(2, 0) = x;
    matrix(2, 1) = y;
    return matrix;
}

XamlGlyphs Text_Layout::glyphs(const Run& run, WT_Color_RGBA color, WT_Point_Double origin) const {
    // Decided for each run by its own font, as a fallback font may lack a style that the main one
    // has. Without metrics the style is simulated.
    const bool embolden = m_font.style().value().bold && !(run.metrics && run.metrics->bold());
    const bool slant = m_font.style().value().italic && !(run.metrics && run.metrics->italic());
    XamlGlyphs glyphs;
    glyphs.get<attr::Fill>() = color;
    glyphs.get<attr::OriginX>() = static_cast<float>(origin.x + run.x);
    glyphs.get<attr::OriginY>() = static_cast<float>(origin.y);
    glyphs.get<attr::UnicodeString>() = run.characters;
    glyphs.get<attr::Indices>() = run.indices;
    glyphs.get<attr::FontUri>() = run.font_uri->utf8();
    glyphs.get<attr::FontRenderingEmSize>() = static_cast<float>(em_size());
    // A font name that begins with @ is the Windows way to ask for vertical writing.
    glyphs.get<attr::IsSideways>() = m_font.font_name().value().units().starts_with(u'@');
    // 1 is slanted, 2 is bold and 3 is both.
    glyphs.get<attr::StyleSimulations>() = static_cast<Style_Simulation>(slant | embolden << 1);
    m_rendition.provideLinkAndVisibility(glyphs);
    return glyphs;
}

WT_Result Text_Layout::write() const {
    const WT_Matrix2D matrix = placement();
    if (needsCanvas()) {
        XamlCanvas canvas;
        canvas.get<attr::RenderTransform>() = matrix;
        return m_file.write_canvas(std::move(canvas), [this] { return write_in_canvas(); });
    }
    // A text that is neither scaled, turned nor slanted needs no matrix; its origin has the
    // position. The vertical scale needs no test, since only bounds change it and a text with
    // bounds counts as displaced.
    const bool only_moved = !is_displaced() && matrix(0, 0) == 1 && matrix(0, 1) == 0 && matrix(1, 0) == 0;
    const WT_Point_Double origin = only_moved ? WT_Point_Double{matrix(2, 0), matrix(2, 1)} : WT_Point_Double{};
    XamlGlyphs whole = glyphs(m_runs[0], m_rendition.color().rgba(), origin);
    if (!only_moved) whole.get<attr::RenderTransform>() = matrix;
    whole.get<attr::Name>() = m_file.take_name();
    return m_file.write_glyphs(whole);
}

WT_Result Text_Layout::write_in_canvas() const {
    // Later pieces are painted over earlier ones, so the background comes first, then the ghosts,
    // and the letters on top of both.
    if (has_solid_background()) WT_TRY(write_background());
    if (m_rendition.text_background().has_ghosts()) WT_TRY(write_ghosts());
    for (const Run& run : m_runs) WT_TRY(m_file.write_glyphs(glyphs(run, m_rendition.color().rgba())));
    return is_underlined() ? write_underline() : WT_Result();
}

WT_Result Text_Layout::write_background() const {
    const double margin = m_rendition.text_background().offset();
    const double left = -margin, right = m_extent.width + margin;
    // Upwards is negative. With an ascent of 8, a descent of 2 and a margin of 1, the box reaches
    // from -9 to 3.
    const double top = -m_extent.ascent - margin, bottom = m_extent.descent + margin;
    const WT_Point_Double corners[] = {{left, bottom}, {right, bottom}, {right, top}, {left, top}};
    XamlPath path;
    path.get<attr::Data>().add_polyline(corners);
    path.get<attr::Fill>() = m_rendition.contrast_color().color();
    return m_file.write_path(path);
}

WT_Result Text_Layout::write_ghosts() const {
    const double step = m_file.page_transform().transformLength(m_rendition.text_background().offset() / 96.f);
    // Copies in the contrast colour to the right, above, to the left and below; the text covers
    // their middle and leaves an edge.
    for (const WT_Point_Double origin : {WT_Point_Double{step, 0}, {0, -step}, {-step, 0}, {0, step}}) {
        WT_TRY(m_file.write_glyphs(glyphs(m_runs[0], m_rendition.contrast_color().color(), origin)));
    }
    return WT_Result::Success;
}

WT_Result Text_Layout::write_underline() const {
    const WT_Point_Double ends[] = {{0, m_extent.descent}, {m_extent.width, m_extent.descent}};
    XamlPath path;
    path.get<attr::Data>().add_polyline(ends);
    path.get<attr::Stroke>() = m_rendition.color().rgba();
    // An em of 50 gives 2, and one of 12 gives 0, which is raised to 1 so that the line stays
    // visible.
    path.get<attr::StrokeThickness>() = std::max(DWFCore::trunc_i32(em_size() / underlines_per_em), 1);
    return m_file.write_path(path);
}

}  // namespace xaml
