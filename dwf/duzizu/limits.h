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

// The most bytes that one text or real number takes in a stream, without its quotes and escapes.
constexpr size_t text_bytes = size_t{4} << 20;

// The most bytes of one operand that are held while it is read. It bounds the data of an image.
constexpr size_t operand_bytes = size_t{128} << 20;

// The most memory for all that a reader keeps of a stream at one time; see budget.h.
constexpr size_t kept_bytes = size_t{192} << 20;

// The work that a stream may ask for: a unit for each byte once it is expanded, and more for each opcode. Some is
// free, and each byte that the stream really has pays for more, so only a stream that is compressed can run out.
constexpr int64_t work_per_opcode = 32;
constexpr int64_t free_work = int64_t{256} << 20;
constexpr int64_t work_per_stored_byte = 64;

// How many bytes go to or come from the stream actions at a time.
constexpr size_t block_bytes = 64 * 1024;

}  // namespace w2d::limits
