#pragma once

// Looks into font and image files. What lies beyond their end reads as 0.

#include <algorithm>
#include <cstdint>
#include <string_view>

namespace xaml::big_endian {

inline uint8_t u8(std::string_view bytes, size_t offset) { return offset < bytes.size() ? bytes[offset] : 0; }
inline uint16_t u16(std::string_view bytes, size_t offset) { return u8(bytes, offset) << 8 | u8(bytes, offset + 1); }
inline uint32_t u32(std::string_view bytes, size_t offset) {
    return uint32_t{u16(bytes, offset)} << 16 | u16(bytes, offset + 2);
}

inline std::string_view slice(std::string_view bytes, size_t offset, size_t length = std::string_view::npos) {
    return bytes.substr(std::min(offset, bytes.size()), length);
}

}  // namespace xaml::big_endian
