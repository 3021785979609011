#pragma once

// The pixel in which both kernels compute, and its other spellings.

#include <cstdint>

#include "platform/rastiq/rastiq.h"

namespace rastiq {

// 0xFFRRGGBB. The top byte is never read.
using Pixel = uint32_t;

inline constexpr Pixel kOpaque = 0xFF000000;

// By how much a pixel of a picture of 1 bit differs from the paper in one of its colours to become ink. It is under one
// half, which is all that a line between two rows gives to either.
inline constexpr int kInkContrast = 112;

constexpr RastiqColor toColor(Pixel pixel) { return (pixel & 0xFF) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 0xFF); }

// Swapping red and blue is its own inverse.
constexpr Pixel toPixel(RastiqColor color) { return kOpaque | toColor(color); }

constexpr uint32_t toRgb555(Pixel pixel) { return (pixel >> 9 & 0x7C00) | (pixel >> 6 & 0x3E0) | (pixel >> 3 & 0x1F); }

constexpr Pixel fromRgb555(uint32_t word) {
    const Pixel top = (word & 0x7C00) << 9 | (word & 0x3E0) << 6 | (word & 0x1F) << 3;
    return kOpaque | top | (top >> 5 & 0x070707);
}

}  // namespace rastiq
