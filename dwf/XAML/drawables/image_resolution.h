#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace xaml {

// The dots per inch by which a viewer measures a PNG or JFIF file: those of its header, or 96. None for other data.
// A brush that goes by any other figure shows a corner of the image, or a small copy of it.
std::optional<int32_t> resolution_for_viewers(std::string_view image);

}  // namespace xaml
