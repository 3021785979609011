#pragma once

// The bounds that the program sets on embedded images.

#include <cstdint>

namespace dwfhost::limits {

inline constexpr uint64_t kImagePixels = 1 << 26;
// Beyond what deflate makes of a blank picture of one bit a pixel. A header that promises more is lying.
inline constexpr uint64_t kPixelsPerByte = 10'000;
// sRGB's own colour profiles are shorter.
inline constexpr uint32_t kProfileBytes = 1 << 16;

// A progressive JPEG is held whole while it is decoded, and gone through once for each scan; ten are usual.
inline constexpr long kJpegMemory = 128 << 20;
inline constexpr int kJpegScans = 32;

}  // namespace dwfhost::limits
