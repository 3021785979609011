#pragma once

#include <cstddef>

namespace text::limits {

// Code units of one text that are shaped; the rest is not shown.
inline constexpr size_t kShapedLength = 65536;

// A longer text is shaped in pieces of this length: for nested brackets and piles of accents the cost is its square.
inline constexpr size_t kPieceLength = 256;

// Requests whose fonts are remembered before the list starts afresh. A caller that takes faces from a file asks for
// fewer, since each new one costs a search of the system's fonts.
inline constexpr size_t kRememberedFaces = 2048;

// The same for the characters that those faces have borrowed, or found nowhere.
inline constexpr size_t kRememberedFallbacks = 1 << 18;

// What must be free, beside twice the font's size, before a font is cut down.
inline constexpr size_t kSubsetterBytes = 4 << 20;

}  // namespace text::limits
