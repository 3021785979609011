#pragma once

// Things that get a name here, and that attributes then ask for by it.
// A binary stream counts their texts in one or two bytes, and a writer refuses what is too long for that.

#include "dwf/w3dtk/coding/handler.h"

// How an image is laid on geometry. Nothing is written for a texture that is only its image under the same name.
class TK_Texture : public w3d::Handler<TK_Texture> {
public:
    // Which members are in the stream. A writer adds the bit that announces the upper half.
    enum Flag : uint32_t {
        Param_Source = 0x1,
        Tiling = 0x2,
        Interpolation = 0x4,
        Decimation = 0x8,
        Red_Mapping = 0x10,
        Green_Mapping = 0x20,
        Blue_Mapping = 0x40,
        Alpha_Mapping = 0x80,
        Param_Function = 0x100,
        Layout = 0x200,
        Transform = 0x400,
        Value_Scale = 0x800,
        Extended = 0x8000,
        Apply_Mode = 0x3'0000,
        Param_Offset = 0x4'0000,
    };

    TK_Texture() : Handler(TKE_Texture) {}

    std::string name, image;  // of any length
    uint32_t flags = 0;
    uint8_t param_source = 0, tiling = 0, decimation = 0, param_function = 0, layout = 0;
    int8_t interpolation = 0;
    uint8_t red_mapping = 0, green_mapping = 0, blue_mapping = 0, alpha_mapping = 0;
    std::array<float, 2> value_scale{};
    std::string transform;
    uint8_t apply_mode = 0, param_offset = 0;

protected:
    void fields(w3d::Coder& io) override;
    bool prepare(BStreamFileToolkit&) override { return flags != 0 || name != image; }
};

class TK_Glyph_Definition : public w3d::Handler<TK_Glyph_Definition> {
public:
    static constexpr w3d::Traits traits{.since = 1160};

    TK_Glyph_Definition() : Handler(TKE_Glyph_Definition) {}

    std::string name;
    std::string definition;  // any bytes

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Line_Style : public w3d::Handler<TK_Line_Style> {
public:
    static constexpr w3d::Traits traits{.since = 1160};

    TK_Line_Style() : Handler(TKE_Line_Style) {}

    std::string name, definition;

protected:
    void fields(w3d::Coder& io) override;
};
