/*
 * Places the glyphs of a line by one of two routes. `shape` finds the font and first tries
 * setPlainly, which adds up remembered steps for ASCII pairs and the advances of single
 * ideographs. If any character does not fit that, the line is cut into pieces, and a Line for each
 * piece picks fonts and scripts, puts the characters in visual order and shapes them run by run.
 * Both routes write into the same ShapedText, whose advance is the pen position, in ems, at which
 * the next glyph is placed.
 */
#include "platform/text/shaper.h"

#include <fribidi.h>
#include <hb.h>

#include <algorithm>
#include <new>
#include <numeric>

#include "platform/text/font_finder.h"
#include "platform/text/limits.h"
#include "platform/text/owned.h"
#include "platform/text/pair_table.h"
#include "platform/text/unicode.h"

namespace text {
namespace {

constexpr char32_t kFirstRightToLeft = 0x590;

// The common ones of Chinese, Japanese and Korean.
bool isIdeograph(char32_t c) { return c >= 0x4E00 && c <= 0x9FFF; }

// `font`, which was found for `face`, unless only another one has the character.
const Font& fontFor(const TextFace& face, const Font& font, char32_t character) {
    // When no installed font has the character, the face's own font stays and shows its glyph for
    // missing characters.
    const Font* fallback = font.has(character) ? nullptr : findFallback(face, character);
    return fallback ? *fallback : font;
}

// What the characters of a run have in common; the shaper takes one run at a time.
struct RunStyle {
    const Font* font;
    hb_script_t script;
    FriBidiLevel level;  // odd: right to left

    bool operator==(const RunStyle&) const = default;
};

// One piece of text on its way through the shaper. Characters and styles are indexed in reading
// order; m_visualOrder gives, for each place from the left, the index of the character that stands
// there.
class Line {
public:
    Line(const TextFace& face, const Font& font, std::u16string_view line) {
        m_characters.reserve(line.size());
        while (!line.empty()) {
            const char32_t c = unicode::take(line);
            m_characters.push_back(c < 0x20 || (c >= 0x7F && c < 0xA0) ? ' ' : c);
        }
        chooseFonts(face, font);
        m_visualOrder.resize(m_characters.size());
        std::iota(m_visualOrder.begin(), m_visualOrder.end(), 0);
        // Below this bound nothing runs right to left, so the levels stay 0 and the order stays as
        // it is.
        if (std::ranges::any_of(m_characters, [](char32_t c) { return c >= kFirstRightToLeft; })) reorder();
    }

    void appendGlyphs(ShapedText& shaped) const {
        // A run is a stretch of equal style whose indices rise by 1, or fall by 1 at an odd level.
        // The order 0 1 4 3 2, with 2 to 4 at level 1, gives a run from 0 of length 2 and one from
        // 2 of length 3.
        for (size_t first = 0, last = 0; first < m_visualOrder.size(); first = ++last) {
            const RunStyle& style = m_styles[m_visualOrder[first]];
            const int step = style.level % 2 ? -1 : 1;
            while (last + 1 < m_visualOrder.size() && m_visualOrder[last + 1] == m_visualOrder[last] + step &&
                   m_styles[m_visualOrder[last + 1]] == style) {
                ++last;
            }
            // The shaper wants the run in reading order, so it starts at the smaller index; for
            // right to left it returns the glyphs already ordered from the left.
            appendRun(std::min(m_visualOrder[first], m_visualOrder[last]), int(last - first + 1), shaped);
        }
    }

private:
    // Digits, punctuation and accents belong to the script before them; accents and joiners also to its font.
    void chooseFonts(const TextFace& face, const Font& font) {
        hb_unicode_funcs_t* properties = hb_unicode_funcs_get_default();
        RunStyle style = {&font, HB_SCRIPT_LATIN, 0};
        m_styles.reserve(m_characters.size());
        for (const uint32_t c : m_characters) {
            const hb_script_t script = hb_unicode_script(properties, c);
            if (script != HB_SCRIPT_COMMON && script != HB_SCRIPT_INHERITED) style.script = script;
            // Any other character starts again from the font asked for, so a borrowed font does
            // not spread to the text after it. An accent stays with the font of its base as long
            // as that font has it, since glyphs of two fonts cannot be combined.
            if (script != HB_SCRIPT_INHERITED || !style.font->has(c)) style.font = &fontFor(face, font, c);
            m_styles.push_back(style);
        }
    }

    void reorder() {
        const auto count = static_cast<FriBidiStrIndex>(m_characters.size());
        std::vector<FriBidiCharType> types(count);
        std::vector<FriBidiBracketType> brackets(count);
        std::vector<FriBidiLevel> levels(count);
        FriBidiParType direction = FRIBIDI_PAR_ON;
        fribidi_get_bidi_types(m_characters.data(), count, types.data());
        fribidi_get_bracket_types(m_characters.data(), count, types.data(), brackets.data());
        // Both calls return 0 on failure. The second one permutes m_visualOrder, which must
        // therefore hold 0, 1, 2 and so on beforehand.
        if (!fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), count, &direction, levels.data()) ||
            !fribidi_reorder_line(0, types.data(), count, 0, direction, levels.data(), nullptr, m_visualOrder.data())) {
            throw std::bad_alloc();
        }
        // Copied after the reordering, which may still reset the levels of blanks at the end of
        // the line.
        for (int i = 0; i < count; ++i) m_styles[i].level = levels[i];
    }

    void appendRun(int start, int length, ShapedText& shaped) const {
        const RunStyle& style = m_styles[start];
        const Owned<hb_buffer_t, hb_buffer_destroy> buffer(hb_buffer_create());
        // The whole piece is passed along with the run's bounds, so that letters at its edges join
        // according to their neighbours. Clusters thereby count from the start of the piece, as
        // the lookup in m_characters below expects.
        hb_buffer_add_codepoints(buffer.get(), m_characters.data(), int(m_characters.size()), start, length);
        hb_buffer_set_direction(buffer.get(), style.level % 2 ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
        hb_buffer_set_script(buffer.get(), style.script);
        hb_shape(style.font->shaper(), buffer.get(), nullptr, 0);

        unsigned count;
        const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
        const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
        const double em = style.font->metrics().unitsPerEm;
        for (unsigned i = 0; i < count; ++i) {
            // The face is scaled to its own units, so dividing by the em gives ems, in which runs
            // of different fonts can be added up.
            shaped.glyphs.push_back({style.font, glyphs[i].codepoint, float(shaped.advance + places[i].x_offset / em),
                                     float(places[i].y_offset / em), isIdeograph(m_characters[glyphs[i].cluster])});
            shaped.advance += places[i].x_advance / em;
        }
    }

    std::vector<uint32_t> m_characters;
    std::vector<RunStyle> m_styles;
    std::vector<FriBidiStrIndex> m_visualOrder;
};

// The quick way for labels of ASCII characters and ideographs, which never join. False, with nothing set, when the
// line needs the shaper as a whole.
bool setPlainly(const TextFace& face, std::u16string_view line, ShapedText& shaped) {
    const Font& font = *shaped.font;
    const double em = font.metrics().unitsPerEm;
    // Collected apart from `shaped`, so that giving up halfway leaves nothing behind for the other
    // route to append to.
    std::vector<Glyph> glyphs;
    glyphs.reserve(line.size());
    double advance = 0;
    for (size_t i = 0; i < line.size(); ++i) {
        if (isIdeograph(line[i])) {
            const Font& lender = fontFor(face, font, line[i]);
            glyphs.push_back({&lender, lender.glyphOf(line[i]), float(advance), 0, true});
            advance += lender.advanceOf(glyphs.back().index);
            continue;
        }
        // An ideograph is never kerned with its neighbour, so the character before one is set as
        // if it were the last.
        const bool isLast = i + 1 == line.size() || isIdeograph(line[i + 1]);
        const auto step = font.pairs().find(line[i], isLast ? PairTable::kEnd : line[i + 1]);
        // This also catches control characters and everything else outside printable ASCII, which
        // the table refuses.
        if (!step) return false;
        glyphs.push_back({&font, step->glyph, float(advance), 0});
        advance += step->advance / em;
    }
    shaped.glyphs = std::move(glyphs);
    shaped.advance = advance;
    return true;
}

}  // namespace

ShapedText shape(const TextFace& face, std::u16string_view line) {
    ShapedText shaped;
    shaped.font = findFont(face);
    if (!shaped.font) return shaped;
    line = unicode::cut(line, limits::kShapedLength);
    if (setPlainly(face, line, shaped)) return shaped;
    shaped.glyphs.reserve(line.size());
    while (!line.empty()) {
        const std::u16string_view piece = unicode::cut(line, limits::kPieceLength);
        // Each piece is ordered and shaped by itself and continues at the advance reached so far;
        // a line of 600 code units takes three.
        Line(face, *shaped.font, piece).appendGlyphs(shaped);
        line.remove_prefix(piece.size());
    }
    return shaped;
}

}  // namespace text
