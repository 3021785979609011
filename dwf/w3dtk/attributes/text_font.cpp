/*
 * Passes the look of texts to or from a stream. `fields` gets the mask from `mask_fields` and then
 * handles the operands in the order of the stream, which is not that of the bits. Renderer and
 * preferences have helpers of their own, because their form differs between binary and text and,
 * for the renderer, with the version.
 */
#include "dwf/w3dtk/attributes/text_font.h"

#include "dwf/w3dtk/attributes/color.h"

using namespace w3d;

namespace {

constexpr int first_choice_version = 1325;
constexpr int no_code = 0xF;  // -1 in four bits

void measure(Coder& io, std::string_view tag, std::string_view units_tag, TK_Text_Font::Measure& measure) {
    io.field(tag, measure.value);
    io.field(units_tag, measure.units);
}

// Both codes in one byte.
void packed_codes(Coder& io, std::array<int32_t, 2>& codes) {
    const auto code = [](int nibble) { return nibble == no_code ? -1 : nibble; };
    // Codes {2, -1} become 0xF2: the first code takes the low four bits, and -1 & 0xF is 15, which
    // `code` turns back into -1.
    const uint8_t byte = io.value<uint8_t>({}, (codes[1] & 0xF) << 4 | (codes[0] & 0xF));
    if (io.reading()) codes = {code(byte & 0xF), code(byte >> 4)};
}

}  // namespace

void TK_Text_Font::Reset() {
    names.clear();
    // The codes and the cutoff's value go back to -1, but its units stay.
    for (Choice* choice : {&renderer, &preferences}) *choice = {.cutoff = {-1, choice->cutoff.units}};
    Handler::Reset();
}

void TK_Text_Font::fields(Coder& io) {
    const uint32_t set = mask_fields(io), on = set & value;
    if (on & Names) io.counted_text<uint8_t>("Name_Length", "Font_Name", names);
    if (on & Size) measure(io, "Font_Size", "Size_Units", size);
    if (on & Size_Tolerance) measure(io, "Font_Size_Tolerence", "Font_Size_Tolerence", size_tolerance);
    if (on & Transforms) io.field("Font_Transforms", transforms);
    if (on & Rotation) io.field("Font_Rotation", rotation);
    if (on & Slant) io.field("Font_Slant", slant);
    if (on & Width_Scale) io.field("Font_Width_Scale", width_scale);
    if (on & Extra_Space) measure(io, "Font_Extra_Space", "Font_Extra_Space_Units", extra_space);
    if (on & Line_Spacing) io.field("Font_Line_Spacing", line_spacing);
    if (on & Greeking_Limit) measure(io, "Greeking_Limit", "Greeking_Units", greeking_limit);
    if (on & Greeking_Mode) io.field("Greeking_Mode", greeking_mode);
    if (set & Renderer) renderer_fields(io);
    if (set & Preferences) preference_fields(io);
}

// The answer is the mask that stands in the stream.
uint32_t TK_Text_Font::mask_fields(Coder& io) {
    // Judged by the member before the cuts below: bits from 15 up ask for 1210, and from 18 up for
    // 1220.
    if (io.writing() && mask >= 0x8000) NeedVersion(mask >= 0x4'0000 ? 1220 : 1210);
    uint32_t set = mask;
    if (!io.since(1210)) set &= 0x7FFF;
    if (!io.since(1220)) set &= 0x3'FFFF;
    // Keeps Renderer but cuts Greeking_Mode and Preferences, and with them their operands.
    if (!io.since(first_choice_version) && io.binary()) set &= 0x1F'FFFF;
    // Bits 7 and 15 announce the second and third piece. Nothing follows the third, so no other
    // bit is let in.
    set |= continuation_bits(set) & 0x8080;

    io.bits<uint8_t>("Mask", set, 0);
    io.bits<uint8_t>("Value", value, 0);
    if (set & 0x80) {
        io.bits<uint8_t>("Extended_Mask", set, 8);
        io.bits<uint8_t>("Extended_Value", value, 8, Decimal);
    }
    if (set & 0x8000) {
        io.bits<uint16_t>("Font_Extended2", set, 16, Decimal);
        io.bits<uint16_t>("Font_Extended2", value, 16, Decimal);
    }
    if (io.reading()) mask = set;
    return set;
}

void TK_Text_Font::renderer_fields(Coder& io) {
    auto& [codes, cutoff] = renderer;
    if (!io.needs(first_choice_version)) {
        const int32_t only =
            io.binary() ? io.value<int8_t>({}, codes[0] & 0xF) : io.value<int32_t>("Font_Renderer", codes[0]);
        // One code stands for both, and the cutoff, which such a stream lacks, is left as it was.
        if (io.reading()) codes = {only, only};
        return;
    }
    if (io.binary()) {
        packed_codes(io, codes);
    } else {
        io.field("Font_Renderer", codes[1]);
        // The text has no first code, so a reader puts 0 there, not -1.
        if (io.reading()) codes[0] = 0;
    }
    measure(io, "Font_Renderer_Cutoff", "Font_Renderer_Cutoff_Units", cutoff);
}

void TK_Text_Font::preference_fields(Coder& io) {
    if (io.binary()) {
        packed_codes(io, preferences.codes);
    } else {
        // In text the codes are two fields under one tag, without packing.
        for (int32_t& code : preferences.codes) io.field("Font_Preferences", code);
    }
    measure(io, "Font_Preferences_Cutoff", "Font_Preferences_Cutoff", preferences.cutoff);
}
