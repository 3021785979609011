#pragma once

#include "dwf/w3dtk/coding/handler.h"

// How the texts of a segment look. A mask says which options are set, and a value whether each is on. Bits that have
// no name here are passed on as they are; a writer adds those that announce the further pieces of the mask.
class TK_Text_Font : public w3d::Handler<TK_Text_Font> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    // For the last two, the mask alone brings the operands.
    enum Option : uint32_t {
        Names = 0x1,
        Size = 0x2,
        Size_Tolerance = 0x4,
        Transforms = 0x8,
        Rotation = 0x10,
        Slant = 0x20,
        Width_Scale = 0x40,
        Extra_Space = 0x100,
        Line_Spacing = 0x200,
        Greeking_Limit = 0x1'0000,
        Greeking_Mode = 0x20'0000,
        Renderer = 0x10'0000,
        Preferences = 0x40'0000,
    };

    struct Measure {
        float value = 0;
        uint8_t units = 0;
    };

    // Two codes from 0 to 14, or -1 for none, and the size at which one gives way to the other.
    struct Choice {
        std::array<int32_t, 2> codes{-1, -1};
        Measure cutoff{-1};
    };

    TK_Text_Font() : Handler(TKE_Text_Font) {}

    uint32_t mask = 0, value = 0;
    std::string names;
    Measure size, size_tolerance, extra_space, greeking_limit;
    float rotation = 0, slant = 0, width_scale = 0, line_spacing = 0;
    uint8_t transforms = 0, greeking_mode = 0;
    Choice renderer;  // before version 1325 a stream has only the first code, and from then on its text only the second
    Choice preferences;

    // Drops the names and both choices. All else stays.
    void Reset() override;

protected:
    void fields(w3d::Coder& io) override;

private:
    uint32_t mask_fields(w3d::Coder& io);
    void renderer_fields(w3d::Coder& io);
    void preference_fields(w3d::Coder& io);
};
