#pragma once

// Paints shaped text. Small glyphs are rendered once and then stamped; large ones are filled like any other shape.

#include <array>
#include <unordered_map>

#include "platform/text/shaper.h"
#include "platform/vectiq/paint/filler.h"

namespace vectiq {

class Lettering {
public:
    Lettering(Canvas& canvas, Filler& filler) : m_canvas(canvas), m_filler(filler) {}

    // `frame` leads from ems to pixels.
    void draw(std::span<const text::Glyph> glyphs, const Frame& frame, Pixel color);

private:
    // A glyph in one size and direction, and at one place within a pixel.
    struct Pose {
        bool operator==(const Pose&) const = default;

        const text::Font* font;
        uint32_t glyph;
        std::array<int16_t, 4> steps;
        uint8_t shiftX, shiftY;
    };
    struct PoseHash {
        size_t operator()(const Pose& pose) const noexcept;
    };
    struct Stamp {
        int left, top;
        int quadsInRow, height;
        std::vector<Quad> shares;
    };

    static Stamp cutStamp(const Pose& pose);
    const Stamp& stampOf(const Pose& pose);
    void press(const Stamp& stamp, int x, int y, Ink ink);
    void fill(const text::Glyph& glyph, const Frame& frame, Pixel color);

    Canvas& m_canvas;
    Filler& m_filler;
    std::unordered_map<Pose, Stamp, PoseHash> m_stamps;
    size_t m_stampBytes = 0;
    Figures m_contours;
};

}  // namespace vectiq
