#pragma once

// The bounds that we set against hostile pages. Those of the XML itself are in dwfcore/limits.h.

#include <cstddef>

namespace xaml::limits {

// What the objects of a side file may take while they wait for one element of the page.
constexpr size_t queued_bytes = size_t{256} << 20;

// The Base64 text of one element of a side file.
constexpr size_t text_bytes = size_t{256} << 20;

// The points and arcs of one "Data" or "Clip".
constexpr size_t path_points = size_t{1} << 24;

// A font or an image that a page reads from its package, and all that it reads: it may name one part again and again.
constexpr size_t part_bytes = size_t{256} << 20;
constexpr size_t all_part_bytes = size_t{2} << 30;

// The longest name that an object node gets again when it is read by its number alone.
constexpr int repeated_name_length = 4096;

// The names of faces and of their parts that a page keeps.
constexpr size_t font_name_bytes = size_t{16} << 20;

// A Path of this many points is not continued, so that a reader never has to hold more than it would accept.
constexpr size_t merged_points = size_t{1} << 20;

// How deep a macro may draw other macros, and how many drawables one macro draw may come to for each of its points.
constexpr size_t macro_depth = 64;
constexpr size_t macro_drawables = size_t{1} << 20;

}  // namespace xaml::limits
