#pragma once

// Choosing a palette for a picture, and finding colours in one.

#include <cstdint>
#include <span>
#include <vector>

#include "platform/rastiq/pixel.h"

namespace rastiq {

// The first entry with the least squared distance; 0 when there is none.
int nearestIndex(std::span<const RastiqColor> palette, RastiqColor color);

// Learns the colours of a picture, chooses a palette for them, and then maps its pixels.
class Quantizer {
public:
    void count(std::span<const Pixel> pixels);

    // At most `size` colours. Two are always black and white. REQUIRES: some pixels were counted.
    std::vector<RastiqColor> choose(int size);

    // REQUIRES: choose() was called and `pixel` was counted.
    uint8_t indexOf(Pixel pixel) const { return m_cells[toRgb555(pixel)].index; }

private:
    // The colours that agree in their top five bits. They share a palette entry.
    struct Cell {
        uint32_t count = 0;
        uint32_t lead = 0;  // of `pixel` in a majority vote, so that paper and ink keep their exact colours
        Pixel pixel = 0;
        uint8_t index = 0;
    };

    std::vector<RastiqColor> chooseBlackAndWhite(Pixel paper);

    std::vector<Cell> m_cells = std::vector<Cell>(1 << 15);
};

}  // namespace rastiq
