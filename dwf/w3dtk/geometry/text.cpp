/*
 * Streams texts and embedded fonts. A text keeps its string as raw bytes whatever the encoding,
 * and the encoding decides how wide the units are when they are streamed. After position and
 * string come the optional parts, which depend on the version and on the bits in options. Setters
 * keep encoding and options in step with the data they store.
 */
#include "dwf/w3dtk/geometry/text.h"

using namespace w3d;

namespace {

constexpr int first_region_version = 1002;
constexpr int first_character_version = 1210;
constexpr int first_wide_font_version = 1210;
constexpr size_t region_points = 4;

// Copies the units as they lie in memory and adds one zero unit: two 16-bit units give 4 + 2 = 6
// bytes.
template <class Unit>
std::string terminated_bytes(std::basic_string_view<Unit> text) {
    return std::string(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(Unit)).append(sizeof(Unit), 0);
}

void character_fields(Coder& io, TK_Text::Character& c) {
    // The mask leads, since a reader needs it to know which values follow. Values whose bit is
    // clear are left untouched.
    io.field("Mask", c.mask);
    if (c.mask & c.Name) io.counted_text<int32_t>("Len", "Name", c.name);
    if (c.mask & c.Size) {
        io.field("Size", c.size);
        io.field("Size_units", c.size_units);
    }
    if (c.mask & c.Offset) {
        io.field("Vertical_Offset", c.vertical_offset);
        io.field("Vertical_Offset_Unit", c.vertical_offset_units);
    }
    if (c.mask & c.Slant) io.field("Slant", c.slant);
    if (c.mask & c.Rotation) io.field("Rotation", c.rotation);
    if (c.mask & c.Width_Scale) io.field("Width_Scale", c.width_scale);
}

}  // namespace

void TK_Text::SetString(std::string_view text) {
    string = text;
    if (is_wide() && !text.ends_with('\0')) encoding = 0;
}

void TK_Text::SetString(std::u16string_view text) {
    string = terminated_bytes(text);
    encoding = units_16;
}

void TK_Text::SetString(std::u32string_view text) {
    string = terminated_bytes(text);
    encoding = units_32;
}

void TK_Text::SetRegion(int count, const float* points, uint8_t region_options) {
    region = copied(points, int64_t{3} * count);
    this->region_options = region_options;
    // The bit follows what was really copied, and has_characters is left alone.
    options = region.empty() ? options & ~has_region : options | has_region;
}

void TK_Text::fields(Coder& io) {
    io.field("Position", position);
    string_fields(io);
    if (!io.needs(first_region_version)) return;

    // For a version before 1210 the characters bit is masked out of what is written: options of
    // 0x03 go out as 0x01.
    const uint8_t present =
        io.value<uint8_t>("Options", io.since(first_character_version) ? options : options & ~has_characters, Hex);
    // Stored when reading only, so that writing for an old version does not lose the characters
    // bit.
    if (io.reading()) options = present;
    if (present & has_region) {
        io.field("Region_Options", region_options);
        // The count is in points and the array in floats: 12 floats are stated as 4, which is also
        // the limit given.
        io.array("Region", region, 3 * io.count<uint8_t>("Region_Count", region.size() / 3, nullptr, region_points));
    }
    if (present & has_characters) {
        io.needs(first_character_version);
        io.list(characters, io.count("Count", characters.size()), [&](Character& c) { character_fields(io, c); });
    }
}

void TK_Text::string_fields(Coder& io) {
    if (Opcode() == TKE_Text_With_Encoding) {
        io.field("Encoding", encoding);
    } else {
        // This opcode streams no encoding, so a reader could not tell that the units are wide.
        io.check(!is_wide(), "a wide text needs the opcode Text_With_Encoding");
    }
    // The length is in bytes, in either form. Six bytes of 16-bit units are passed on below as 3
    // units.
    const size_t bytes = io.since(601) ? io.escaped_length(string.size()) : io.length<uint8_t>("Length", string.size());
    switch (encoding) {
        case units_16: return io.text<int16_t>("String", string, bytes / 2, Decimal);
        case units_32: return io.text<int32_t>("String", string, bytes / 4, Decimal);
        default: return io.text("String", string, bytes);
    }
}

bool TK_Font::prepare(BStreamFileToolkit& toolkit) {
    // False for a font with 32-bit units when the target version is below 1210; other encodings
    // suit any version.
    return encoding != TK_Text::units_32 || toolkit.options.target_version >= first_wide_font_version;
}

void TK_Font::fields(Coder& io) {
    io.field("Type", type, Hex);
    io.check(type == 0, "Unknown font type");
    io.counted_text<uint8_t>("Name_Length", "Name", name);
    io.field("Encoding", encoding);
    // Has to follow the Encoding field, because a reader does not know the encoding sooner.
    if (encoding == TK_Text::units_32) io.needs(first_wide_font_version);
    io.optional_text<uint8_t>("LookUp_Length", "LookUp", lookup);
    io.optional_text<int32_t>("Length", "Bytes", bytes);
}
