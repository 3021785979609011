#pragma once

// Versions of the stream format, as major * 100 + minor, at which something changes for more than one class.

#include <cstdint>

namespace w2d {

// Before it, a colour map also sets the background to its first entry.
constexpr int32_t first_version_with_background = 25;

// Before it, binary colours have blue first.
constexpr int32_t first_version_red_first = 33;

// Before it, a viewport has one contour, as a plain list of points.
constexpr int32_t first_version_with_contour_sets = 42;

// From here on a stream ends with a directory of its blocks.
constexpr int32_t first_directory_version = 55;

// From here on a stream is a page of a package, which describes the sheet; it has no blocks and no directory.
constexpr int32_t first_package_version = 600;

// From here on the opcodes of markers stand for macros.
constexpr int32_t first_macro_version = 601;

}  // namespace w2d
