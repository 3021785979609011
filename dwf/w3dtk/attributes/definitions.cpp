/*
 * Codes textures, glyph definitions and line styles, with one `fields` for both reading and
 * writing. A texture states its two names, then its flags, and then only the fields whose flags
 * are set, so the order of the tests is the layout of the stream. Glyphs and line styles first ask
 * for the version that their traits name, then code a name and a definition.
 */
#include "dwf/w3dtk/attributes/definitions.h"

using namespace w3d;

namespace {

constexpr int first_extended_texture_version = 1165;

// A length byte, of which 255 says that the length follows in four bytes.
void long_name(Coder& io, std::string_view length_tag, std::string_view tag, std::string& name) {
    // 254 characters fit the byte alone. 255 characters already take the long form, since that
    // value is the signal for it.
    const size_t first = io.count<uint8_t>(length_tag, std::min<size_t>(name.size(), UINT8_MAX));
    io.text(tag, name, first == UINT8_MAX ? io.length(length_tag, name.size()) : first);
}

}  // namespace

void TK_Texture::fields(Coder& io) {
    long_name(io, "Name_Length", "Name", name);
    long_name(io, "Image_Length", "Image", image);

    // Holds the flags as the stream states them, so writing for an older version does not alter
    // `flags`.
    uint32_t set = flags;
    if (io.writing() && flags >= Extended) {
        NeedVersion(first_extended_texture_version);
        // A new enough target gets the Extended bit, which announces the second 16 bits. An older
        // one loses that bit and all above it, and with them the fields that they stand for.
        set = io.since(first_extended_texture_version) ? flags | Extended : flags & (Extended - 1);
    }
    io.bits<uint16_t>("Flags", set, 0);
    if (set & Extended) io.bits<uint16_t>("Texture_Extended", set, 16, Decimal);
    if (io.reading()) flags = set;

    if (set & Param_Source) io.field("Texture_Param_Source", param_source);
    if (set & Tiling) io.field("Texture_Tiling", tiling, Raw);
    if (set & Interpolation) io.field("Texture_Interpolation", interpolation);
    if (set & Decimation) {
        // In binary, targets before 1410 get 3 in place of 7. The member keeps its 7, because only
        // reading stores the stated value.
        const bool too_new = decimation == 7 && io.binary() && !io.since(1410);
        const uint8_t stated = io.value<uint8_t>("Texture_Decimation", too_new ? 3 : decimation, Raw);
        if (io.reading()) decimation = stated;
    }
    if (set & Red_Mapping) io.field("Texture_Red_Mapping", red_mapping, Raw);
    if (set & Green_Mapping) io.field("Texture_Green_Mapping", green_mapping, Raw);
    if (set & Blue_Mapping) io.field("Texture_Blue_Mapping", blue_mapping, Raw);
    if (set & Alpha_Mapping) io.field("Texture_Alpha_Mapping", alpha_mapping, Raw);
    if (set & Param_Function) io.field("Texture_Parameter_Function", param_function, Raw);
    if (set & Layout) io.field("Texture_Layout", layout, Raw);
    if (set & Value_Scale) io.field("Texture_Value_Scale", value_scale);
    if (set & Transform) io.counted_text<uint8_t>("Length", "Texture_Transform", transform);
    if (set & Apply_Mode) io.field("Apply_Mode", apply_mode, Raw);
    if (set & Param_Offset) io.field("Texture_Param_Offset", param_offset, Raw);
}

void TK_Glyph_Definition::fields(Coder& io) {
    io.needs(traits.since);
    // One byte counts the name and two count the definition, which leaves room for 255 and 65535
    // characters.
    io.counted_text<uint8_t>("Name_Length", "Name", name);
    io.counted_text<uint16_t>("Size", "Data", definition);
}

void TK_Line_Style::fields(Coder& io) {
    io.needs(traits.since);
    io.counted_text<uint8_t>("Name_Length", "Name", name);
    io.counted_text<uint16_t>("Definition_Length", "Definition", definition);
}
