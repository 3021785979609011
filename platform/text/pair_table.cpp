/*
 * Works out how one ASCII character is set before another and keeps the answer in a table. `find`
 * shapes a pair on its first use; later calls read the stored step. A pair is accepted when each
 * character keeps its nominal glyph and the shaper has changed nothing but the distance between
 * them. Otherwise kNotPlain is stored, so that the refusal is remembered too.
 */
#include "platform/text/pair_table.h"

#include <hb.h>

#include <utility>

#include "platform/text/owned.h"

namespace text {
namespace {

// Glyph 0 is no character's, so an entry with it is either not yet filled (all 0) or this.
constexpr PairTable::Step kNotPlain = {0, 1};

PairTable::Step shapePair(hb_font_t* font, char16_t character, char16_t next) {
    const uint32_t pair[] = {character, next};
    const unsigned length = next == PairTable::kEnd ? 1 : 2;
    const Owned<hb_buffer_t, hb_buffer_destroy> buffer(hb_buffer_create());
    hb_buffer_add_codepoints(buffer.get(), pair, length, 0, length);
    hb_buffer_set_direction(buffer.get(), HB_DIRECTION_LTR);
    hb_buffer_set_script(buffer.get(), HB_SCRIPT_LATIN);
    hb_shape(font, buffer.get(), nullptr, 0);
    // Another number of glyphs means that the font joined the pair or split a character.
    if (hb_buffer_get_length(buffer.get()) != length) return kNotPlain;

    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), nullptr);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
    for (unsigned i = 0; i < length; ++i) {
        hb_codepoint_t own;
        if (!hb_font_get_nominal_glyph(font, pair[i], &own) || glyphs[i].codepoint != own) return kNotPlain;
        if (places[i].y_offset != 0) return kNotPlain;
    }
    // The shaper may put part of the kerning on the second glyph, by moving both it and what follows it.
    const int moved = length == 2 ? places[1].x_offset : 0;
    // If the first advance is 500 and the second glyph is moved by -30 with an advance of 570, the
    // step is 470, and 570 + 30 must equal the second glyph's own 600.
    const int advance = places[0].x_advance + moved;
    const bool restFollows =
        length == 1 || places[1].x_advance - moved == hb_font_get_glyph_h_advance(font, glyphs[1].codepoint);
    if (places[0].x_offset != 0 || !restFollows || !std::in_range<uint16_t>(advance)) return kNotPlain;
    return {static_cast<uint16_t>(glyphs[0].codepoint), static_cast<uint16_t>(advance)};
}

}  // namespace

std::optional<PairTable::Step> PairTable::find(char16_t character, char16_t next) const {
    if (character < ' ' || character >= kEnd || next < ' ' || next > kEnd) return std::nullopt;
    std::atomic<Step>& entry = m_steps[character - ' '][next - ' '];
    Step step = entry.load();
    // Two threads may fill one entry at once; both store the same step, and the atomic keeps its
    // halves together.
    if (step.glyph == 0 && step.advance == 0) entry = step = shapePair(m_font, character, next);
    return step.glyph != 0 ? std::optional(step) : std::nullopt;
}

}  // namespace text
