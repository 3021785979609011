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

// Images in the size in which they are shown, of which so many pixels are remembered before the list starts afresh.
inline constexpr size_t kReducedPixels = size_t{16} << 20;

// What the steps of painting count against a vector's paint limit: about their time, beside a pixel inside a fill.
inline constexpr int kSmoothPixelWork = 12;        // along an edge
inline constexpr int kImagePixelWork = 20;         // as it is shown
inline constexpr int kHatchWork = 48;              // for eight pixels, beside filling them
inline constexpr int kStoredPixelWork = 40;        // reading it to make the image smaller
inline constexpr int kPointWork = 192;             // of a line or a flattened curve
inline constexpr int kRowWork = 128;               // for each edge or wide piece that passes it
inline constexpr int kFillWork = 2048;             // handing an outline to cairo
inline constexpr int kGlyphWork = 8192;            // having the font render one
inline constexpr double kEdgePairWork = 1.0 / 16;  // two edges of a fill in one row, which may cross there
// The limit holds for a tile of up to so many pixels, and grows in step with a larger one.
inline constexpr double kPlainPicturePixels = 1600 * 1600;

}  // namespace vectiq::limits
