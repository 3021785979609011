#pragma once

#include <cstddef>
#include <cstdint>

namespace vectiq::limits {

// Of one vector: objects, styles and links are numbered in 32 bits.
inline constexpr size_t kObjects = INT32_MAX;

inline constexpr size_t kLinkNameLength = 1024;

// A larger picture is painted tile by tile. That bounds the painter's memory, and cairo takes no side above 32767.
inline constexpr int kTileSide = 16384;
inline constexpr int kTilePixels = 1 << 24;

// Positions in pixels are held within this distance, so that their products stay finite.
inline constexpr double kFarthestPixel = 1e100;

inline constexpr double kWidestPen = 1e7;  // pixels

// Straight pieces for one cubic curve; enough for a circle of a million pixels.
inline constexpr int kCurvePieces = 512;

// Painted glyphs that are remembered before the list starts afresh.
inline constexpr size_t kGlyphCacheBytes = size_t{16} << 20;

}  // namespace vectiq::limits
