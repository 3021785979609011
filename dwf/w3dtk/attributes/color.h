#pragma once

// The colour attributes, and the mask that says which kinds of geometry one is for.

#include "dwf/w3dtk/coding/handler.h"

namespace w3d {

enum Colored_Geometry : int32_t {
    Color_Faces = 0x1,
    Color_Edges = 0x2,
    Color_Lines = 0x4,
    Color_Markers = 0x8,
    Color_Text = 0x10,
    Color_Window = 0x20,
    Color_Face_Contrast = 0x400,
    Color_Window_Contrast = 0x800,
    Color_Back_Faces = 0x2000,
    Color_Vertices = 0x4000,
    Color_Edge_Contrast = 0x1'0000,
    Color_Line_Contrast = 0x2'0000,
    Color_Marker_Contrast = 0x4'0000,
    Color_Vertex_Contrast = 0x8'0000,
    Color_Cut_Edges = 0x10'0000,
    Color_Simple_Reflection = 0x20'0000,
    Color_Cut_Faces = 0x40'0000,
    Color_Text_Contrast = 0x100'0000,
};

// The bits 0x80, 0x8000 and 0x800000 that `mask` needs in a stream, where each says that a further byte follows.
constexpr int32_t continuation_bits(int32_t mask) {
    const uint32_t bits = mask;
    return (bits > 0xFF ? 0x80 : 0) | (bits > 0xFFFF ? 0x8000 : 0) | (bits > 0xFF'FFFF ? 0x80'0000 : 0);
}

// A mask of one to four bytes. A writer adds the continuation bits that are missing; a reader leaves them in.
void geometry_mask(Coder& io, int32_t& mask,
                   const std::array<std::string_view, 4>& tags = {"Mask", "Mask", "Mask", "Mask"});

// What all colours of geometry share.
class GeometryColor : public FieldHandler {
public:
    using FieldHandler::FieldHandler;

    int32_t geometry = 0;  // of `Colored_Geometry`

protected:
    bool prepare(BStreamFileToolkit& toolkit) override;
};

}  // namespace w3d

// A material: each channel is a colour or the name of a texture.
class TK_Color : public w3d::Handler<TK_Color, w3d::GeometryColor> {
public:
    // The numbers of the bits of `channels`.
    enum Which { Diffuse, Specular, Mirror, Transmission, Emission, Gloss, Index, Environment = 8, Bump };

    struct Channel {
        w3d::Color rgb{};
        std::string name;  // goes before `rgb`
    };

    TK_Color() : Handler(TKE_Color) {}
    // The copy's masks are as the setters make them.
    TK_Color(const TK_Color& other);
    TK_Color(TK_Color&&) = default;
    TK_Color& operator=(const TK_Color&) = default;

    uint16_t channels = 0;
    Channel diffuse, specular, mirror, transmission, emission;
    Channel environment, bump;  // names only
    float gloss = 0, index = 0;

    bool has(Which which) const { return channels >> which & 1; }
    // Throws std::out_of_range for Gloss and Index.
    Channel& channel(Which which);

    // Drops the bits that mean nothing, and adds the continuation bits.
    void SetGeometry(int32_t mask);

    // Each of these also sets the channel's bit. A null name clears it.
    void SetChannelColor(Which which, float red, float green, float blue);
    void SetChannelName(Which which, const char* name);
    void SetEmission(float red, float green, float blue) { SetChannelColor(Emission, red, green, blue); }
    void SetEmissionName(const char* name) { SetChannelName(Emission, name); }
    void SetEnvironmentName(const char* name) { SetChannelName(Environment, name); }
    void SetBumpName(const char* name) { SetChannelName(Bump, name); }
    void SetGloss(float value);
    void SetIndex(float value);

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Color_RGB : public w3d::Handler<TK_Color_RGB, w3d::GeometryColor> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    TK_Color_RGB() : Handler(TKE_Color_RGB) {}

    w3d::Color rgb{};

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Color_By_Value : public w3d::Handler<TK_Color_By_Value, w3d::GeometryColor> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    TK_Color_By_Value() : Handler(TKE_Color_By_Value) {}

    uint8_t space = 0;
    std::array<float, 3> value{};  // in that colour space

protected:
    void fields(w3d::Coder& io) override;
};

// An entry of the colour map: TKE_Color_By_Index or TKE_Color_By_Index_16.
class TK_Color_By_Index : public w3d::Handler<TK_Color_By_Index, w3d::GeometryColor> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    explicit TK_Color_By_Index(uint8_t opcode) : Handler(opcode) {}

    int32_t index = -1;  // `Write` cuts it to the opcode's 8 or 16 bits

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Color_By_FIndex : public w3d::Handler<TK_Color_By_FIndex, w3d::GeometryColor> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    TK_Color_By_FIndex() : Handler(TKE_Color_By_FIndex) {}

    float index = -1;

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Color_Map : public w3d::Handler<TK_Color_Map> {
public:
    static constexpr uint8_t of_values = 0, of_string = 1;

    TK_Color_Map() : Handler(TKE_Color_Map) {}

    uint8_t format = of_values;  // which of the two is written
    std::vector<float> values;   // red, green and blue of each entry
    std::string string;
    void SetValues(int count, const float* values = nullptr);

    // Keeps the values.
    void Reset() override;

protected:
    void fields(w3d::Coder& io) override;

private:
    std::vector<uint8_t> m_bytes;  // `values` as the binary form has them
};
