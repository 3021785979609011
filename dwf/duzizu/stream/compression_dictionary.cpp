#include "dwf/duzizu/stream/compression_dictionary.h"

#include <array>

// The format has a built-in dictionary of 13,524 bytes, which we do not have. While this table is empty, our sections
// are not primed, which every reader accepts, and primed sections of other writers are refused. Putting the bytes
// here is all that it takes to read and write those.
constexpr std::array<uint8_t, 0> table{};

std::span<const uint8_t> w2d::compression_dictionary() { return table; }
