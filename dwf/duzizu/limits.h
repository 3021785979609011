#pragma once

// Bounds of the 2D stream format, and those that we set against hostile streams.

#include <cstddef>
#include <cstdint>

namespace w2d::limits {

// The longest token of an extended ASCII opcode, its "(" included.
constexpr size_t token_bytes = 40;

// The greatest number that the one- or three-byte count form holds. The least is 1.
constexpr int32_t count = 65'791;

// The most values of a dash pattern that any reader holds.
constexpr int32_t dash_values = 32'759;

// How deep macros and overposts may stand inside one another.
constexpr int list_depth = 64;

// The most bytes of one operand that are held while it is read.
constexpr size_t operand_bytes = size_t{1} << 31;

// How many bytes go to or come from the stream actions at a time.
constexpr size_t block_bytes = 64 * 1024;

}  // namespace w2d::limits
