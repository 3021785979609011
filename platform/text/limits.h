#pragma once

#include <cstddef>

namespace text::limits {

// Code units of one text that are shaped; the rest is not shown.
inline constexpr size_t kShapedLength = 65536;

// Requests whose fonts are remembered before the list starts afresh.
inline constexpr size_t kRememberedFaces = 1024;

}  // namespace text::limits
