/*
 * Moves the colour attributes and the colour map between their handlers and a stream. Each
 * `fields` serves reading and writing, in binary and as text, so the order of its statements is
 * the layout of the stream. Colours begin with a geometry mask of variable length. In `TK_Color` a
 * second mask follows, which decides what comes after it.
 */
#include "dwf/w3dtk/attributes/color.h"

#include <stdexcept>
#include <utility>

using namespace w3d;

namespace {

// Leaves out 0x80, 0x8000 and 0x800000, which are continuation bits and not kinds of geometry.
// `SetGeometry` adds them back where needed.
constexpr int32_t valid_geometry = 0x17F'7F7F;
constexpr int32_t all_continuation_bits = continuation_bits(-1);

// `too_long` is null for the diffuse channel, whose name has a longer form, and `rgb_tag` is empty
// for channels that have no colour.
struct Channel_Row {
    TK_Color::Which which;
    std::string_view name_tag, rgb_tag;
    const char* too_long;
};

constexpr Channel_Row colored_channels[] = {
    {TK_Color::Diffuse, "Diffuse_Name", "Diffuse_RGB", nullptr},
    {TK_Color::Specular, "Specular_Name", "Specular_RGB", ">255 specular texture not yet supported"},
    {TK_Color::Mirror, "Mirror_Name", "Mirror_RGB", ">255 mirror texture not yet supported"},
    {TK_Color::Transmission, "Transmission_Name", "Transmission_RGB", ">255 transmission texture not yet supported"},
    {TK_Color::Emission, "Emission_Name", "Emission_RGB", ">255 emission texture not yet supported"},
};
// Kept apart from the coloured channels because gloss and index lie between the two groups in the
// stream.
constexpr Channel_Row named_channels[] = {
    {TK_Color::Environment, "Environment", {}, ">255 environment texture not yet supported"},
    {TK_Color::Bump, "Bump", {}, ">255 bump texture not yet supported"},
};

// Only the diffuse name can be longer than a byte counts.
size_t name_length(Coder& io, const Channel_Row& row, const std::string& name) {
    constexpr size_t most = UINT8_MAX;
    if (row.which != TK_Color::Diffuse) return io.count<uint8_t>("Length", name.size(), row.too_long, most);
    if (io.binary()) {
        // A comma separates several textures.
        if (io.writing() && name.size() < most && name.find(',') != name.npos) io.needs(1450);
        // A byte below 255 is the length itself, and 255 says that the full length follows. A name
        // of 300 characters gives 255 and then 300, and one of exactly 255 takes the long form
        // too.
        if (const size_t length = io.value<uint8_t>("Length", std::min(name.size(), most)); length < most)
            return length;
    }
    return io.length("Length", name.size());
}

}  // namespace

void w3d::geometry_mask(Coder& io, int32_t& mask, const std::array<std::string_view, 4>& tags) {
    // A copy, so that writing leaves `mask` alone. A mask of 0x2000 is stated as 0x2080: the byte
    // 0x80 goes out, its top bit asks for another, and 0x20 ends the loop.
    int32_t stated = mask | continuation_bits(mask);
    for (int byte = 0; byte < 4; ++byte) {
        io.bits<uint8_t>(tags[byte], stated, 8 * byte);
        if (!(stated >> 8 * byte & 0x80)) break;
    }
    if (io.reading()) mask = stated;
}

bool GeometryColor::prepare(BStreamFileToolkit& toolkit) {
    if (toolkit.GetHsxMode() || toolkit.options.target_version >= 1550) return true;
    // Older targets do without this bit, and the handler's own mask loses it. For 0x208080 only
    // the continuation bits 0x8080 remain, which name no geometry, so the mask becomes 0 and the
    // result false.
    geometry &= ~Color_Simple_Reflection;
    if (!(geometry & ~all_continuation_bits)) geometry = 0;
    return geometry != 0;
}

TK_Color::TK_Color(const TK_Color& other) : Handler(other) {
    *this = other;
    // Assignment takes the masks over as they stand, so they are completed here, on the copy
    // alone.
    SetGeometry(geometry);
    channels |= continuation_bits(channels);
}

TK_Color::Channel& TK_Color::channel(Which which) {
    switch (which) {
        case Diffuse: return diffuse;
        case Specular: return specular;
        case Mirror: return mirror;
        case Transmission: return transmission;
        case Emission: return emission;
        case Environment: return environment;
        case Bump: return bump;
        default: throw std::out_of_range("not a channel with a colour or a name");
    }
}

void TK_Color::SetGeometry(int32_t mask) { geometry = (mask & valid_geometry) | continuation_bits(mask); }

void TK_Color::SetChannelColor(Which which, float red, float green, float blue) {
    // Clears the name, because a channel with a name is written without its colour.
    channel(which) = {{red, green, blue}, ""};
    channels |= 1 << which;
}

void TK_Color::SetChannelName(Which which, const char* name) {
    // The colour is kept. An empty name still sets the channel's bit, and then the colour is what
    // gets written.
    channel(which).name = name ? name : "";
    channels = name ? channels | 1 << which : channels & ~(1 << which);
}

void TK_Color::SetGloss(float value) {
    gloss = value;
    channels |= 1 << Gloss;
}

void TK_Color::SetIndex(float value) {
    index = value;
    channels |= 1 << Index;
}

void TK_Color::fields(Coder& io) {
    geometry_mask(io, geometry, {"Mask", "Extended_Mask", "Extended_Colors", "Extended2"});
    // Has to precede the first byte. Diffuse and Environment make 0x101, which becomes 0x181 and
    // goes out as 0x81 and 0x01. No channel uses bit 7, so it is free for this.
    channels |= continuation_bits(channels);
    io.bits<uint8_t>("Channels", channels, 0);
    if (channels & 0x80) io.bits<uint8_t>("Channels_Extended", channels, 8);

    for (const Channel_Row& row : colored_channels) {
        if (!has(row.which)) continue;
        auto& [rgb, name] = channel(row.which);
        // A length of 0 says that the colour follows in place of a name.
        if (const size_t length = name_length(io, row, name)) {
            io.text(row.name_tag, name, length);
        } else {
            io.color(row.rgb_tag, rgb);
        }
    }
    if (has(Gloss)) io.field("Gloss", gloss);
    if (has(Index)) io.field("Index", index);
    // These have no colour to fall back on, so an empty name is just a length of 0.
    for (const Channel_Row& row : named_channels) {
        std::string& name = channel(row.which).name;
        if (has(row.which)) io.text(row.name_tag, name, name_length(io, row, name));
    }
}

void TK_Color_RGB::fields(Coder& io) {
    geometry_mask(io, geometry);
    io.color("RGB", rgb);
}

void TK_Color_By_Value::fields(Coder& io) {
    geometry_mask(io, geometry);
    io.field("Space", space);
    io.field("Value", value);

    const IndentScope at_fields(io.toolkit());
    io.closing_tag();
    io.leave_open();
}

void TK_Color_By_Index::fields(Coder& io) {
    // The opcode alone sets the width of the index, and any opcode but these two fails the check.
    const bool wide = Opcode() == TKE_Color_By_Index_16;
    io.check(wide || Opcode() == TKE_Color_By_Index);
    geometry_mask(io, geometry);
    if (io.binary()) {
        index = wide ? io.value<uint16_t>("Index", index) : io.value<uint8_t>("Index", index);
    } else {
        io.field("Index", index);
        // Comes after the field and changes what the handler holds: -1 becomes 255, or 65535 with
        // the wide opcode.
        if (io.writing()) index &= wide ? UINT16_MAX : UINT8_MAX;
    }
}

void TK_Color_By_FIndex::fields(Coder& io) {
    geometry_mask(io, geometry);
    io.field("Index", index);
}

void TK_Color_Map::SetValues(int count, const float* values) {
    // `count` is in entries of three floats. The product is taken in 64 bits because a large count
    // times three can exceed an int.
    this->values = copied(values, int64_t{3} * count);
    format = of_values;
}

void TK_Color_Map::Reset() {
    // Taken out before the base resets the handler and put back after it, which spares a copy of
    // the floats.
    std::vector<float> kept = std::move(values);
    Handler::Reset();
    values = std::move(kept);
}

void TK_Color_Map::fields(Coder& io) {
    constexpr char bad_length[] = "bad Color Map length";
    io.check(io.reading() || format != of_string || io.since(1345),
             "String Color Maps not supported in this file version");
    io.field("Format", format);
    if (format == of_string) {
        return io.text("Values", string, io.count("Length", string.size(), bad_length, limits::color_map_length));
    }
    io.check(format == of_values, "bad Color Map format");

    const size_t most = io.binary() ? limits::color_map_length : limits::color_map_entries_as_text;
    // The stream counts entries and the vector counts floats, so a length of 256 stands for 768
    // values.
    const size_t count = 3 * io.count("Length", values.size() / 3, bad_length, most);
    // Text carries the floats themselves, while the binary form has one byte for each and goes
    // through `m_bytes`.
    if (!io.binary()) return io.array("Values", values, count);
    if (io.writing()) {
        m_bytes.resize(count);
        FloatsToBytes(values.data(), m_bytes.data(), count);
    }
    io.array("Values", m_bytes, count);
    io.decode([&] {
        // The floats need four times the room of the bytes, 3072 for 768, and this is charged
        // before the vector grows.
        io.charge(count * sizeof(float));
        values.resize(count);
        BytesToFloats(m_bytes.data(), values.data(), count);
    });
}
