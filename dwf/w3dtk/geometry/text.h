#pragma once

// Texts that stand in the scene, and fonts that travel with it.

#include "dwf/w3dtk/coding/handler.h"

// Text, whose characters are bytes, and Text_With_Encoding.
class TK_Text : public w3d::Handler<TK_Text> {
public:
    static constexpr w3d::Traits traits{.tagged = true};
    static constexpr uint8_t units_16 = 5, units_32 = 6;  // every other encoding has units of 8 bits
    static constexpr uint8_t has_region = 0x01, has_characters = 0x02;

    // How one character differs from the others. The mask says which values are there.
    struct Character {
        enum : uint16_t { Name = 0x01, Size = 0x02, Offset = 0x04, Slant = 0x20, Width_Scale = 0x40, Rotation = 0x80 };

        uint16_t mask = 0;
        std::string name;
        float size = 0, vertical_offset = 0, slant = 0, rotation = 0, width_scale = 0;
        uint8_t size_units = 0, vertical_offset_units = 0;
    };

    explicit TK_Text(uint8_t opcode) : Handler(opcode) {}

    w3d::Point position{};
    uint8_t encoding = 0;
    std::string string;   // the bytes of the units
    uint8_t options = 0;  // which of region and characters are written: whoever assigns them says so
    uint8_t region_options = 0;
    std::vector<float> region;  // up to four points
    std::vector<Character> characters;

    // The wide forms set the encoding, and keep a terminating unit. They need the opcode Text_With_Encoding. The first
    // form ends a wide encoding, unless it is given terminated units, and keeps any other.
    void SetString(std::string_view text);
    void SetString(std::u16string_view text);
    void SetString(std::u32string_view text);
    void SetRegion(int count, const float* points, uint8_t region_options = 0);

protected:
    void fields(w3d::Coder& io) override;

private:
    bool is_wide() const { return encoding == units_16 || encoding == units_32; }
    void string_fields(w3d::Coder& io);
};

class TK_Font : public w3d::Handler<TK_Font> {
public:
    TK_Font() : Handler(TKE_Font) {}

    uint8_t type = 0;  // the only one there is
    std::string name;
    uint8_t encoding = 0;
    std::string lookup;
    std::string bytes;

    void SetName(std::string_view text) { name = text; }
    void SetLookup(std::string_view text) { lookup = text; }
    void SetBytes(std::string_view data) { bytes = data; }

protected:
    void fields(w3d::Coder& io) override;
    bool prepare(BStreamFileToolkit& toolkit) override;
};
