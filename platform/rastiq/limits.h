#pragma once

#include <cstddef>
#include <cstdint>

namespace rastiq::limits {

// Enough for an A0 sheet at 400 dots per inch, and at most 1 GiB of data.
inline constexpr int64_t kBitmapPixels = int64_t{1} << 28;

inline constexpr size_t kOpenFiles = 1024;

}  // namespace rastiq::limits
