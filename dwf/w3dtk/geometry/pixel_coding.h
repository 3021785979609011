#pragma once

// The two compressions of images: runs of equal bytes, and JPEG.

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace w3d {

using Bytes = std::vector<uint8_t>;
using Image_Size = std::array<int32_t, 2>;  // width and height

// Records that begin with a signed byte h: from 1 up, h bytes follow as they are; else one follows, for 3 - h of it.
Bytes encode_runs(std::span<const uint8_t> pixels);
// Null when the records give exactly `count` pixels, else the message that says why not.
const char* decode_runs(std::span<const uint8_t> records, size_t count, Bytes& pixels);

// Pixels are red, green and blue. Nothing comes back when libjpeg fails, or when the picture has another size, is
// cut short or has too few bytes for its pixels. Decoded rows take memory as they come.
std::optional<Bytes> encode_jpeg(std::span<const uint8_t> pixels, Image_Size size, int quality);
std::optional<Bytes> decode_jpeg(std::span<const uint8_t> jpeg, Image_Size size);
std::optional<Image_Size> read_jpeg_header(std::span<const uint8_t> jpeg);

}  // namespace w3d
