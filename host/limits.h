#pragma once

// The bounds that the program sets on embedded images, beside the filter's on their pixels.

#include <cstdint>

namespace dwfhost::limits {

// Beyond what deflate makes of a blank picture of one bit a pixel. A header that promises more is lying.
inline constexpr uint64_t kPixelsPerByte = 10'000;
// sRGB's own colour profiles are shorter.
inline constexpr uint32_t kProfileBytes = 1 << 16;
// A progressive JPEG is gone through once for each scan; ten are usual.
inline constexpr int kJpegScans = 32;

}  // namespace dwfhost::limits
