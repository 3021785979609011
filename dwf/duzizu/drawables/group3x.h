#pragma once

// Group 3X, a coding of images that have one bit for each pixel. It is a stream of bits, filled into bytes from the
// lowest bit up. Each row starts with two bits for its mode:
//   0  runs of alternating colour, the first of colour 0, in the codes of ITU-T T.4; the row ends with its last pixel
//   1  the same, and the result is combined with the row above by exclusive or
//   2  the pixels themselves

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "dwf/duzizu/result.h"

namespace w2d::group3x {

// Packed rows hold the first pixel in the highest bit, and start on whole bytes.
constexpr size_t packed_row_bytes(size_t columns) { return (columns + 7) / 8; }

// REQUIRES: `packed` holds all the rows.
std::vector<uint8_t> encode(std::span<const uint8_t> packed, size_t rows, size_t columns);

// Calls `take_row` with each row, a byte of 0 or 1 for each pixel. `Corrupt_Data` for bad codes or too few.
WT_Result decode(std::span<const uint8_t> coded, size_t rows, size_t columns,
                 const std::function<void(std::span<const uint8_t>)>& take_row);

}  // namespace w2d::group3x
