#pragma once

// The bounds that we set against hostile pages. Those of the XML itself are in dwfcore/limits.h.

#include <cstddef>

namespace xaml::limits {

// What the objects of a side file may take while they wait for one element of the page.
constexpr size_t queued_bytes = size_t{256} << 20;

// The Base64 text of one element of a side file.
constexpr size_t text_bytes = size_t{128} << 20;

// The memory for the objects of one macro or overpost.
constexpr size_t nested_stream_bytes = size_t{64} << 20;

// What a reader takes from the budget of the archive that the page comes out of (dwfcore/Budget.h), beside what the XML
// parser takes. It is about the memory that each thing takes. The first is paid for the largest tag of each depth only,
// since that memory is used again, and so is the memory of the parsed figures.
constexpr size_t cost_per_tag_byte = 1;
constexpr size_t cost_per_item = 128;   // an element of the page, or a child of one in the side file
constexpr size_t cost_per_figure = 16;  // on its way to the caller
constexpr size_t cost_per_point = 8;
constexpr size_t cost_per_text_byte = 4;     // of a name, a string or Base64
constexpr size_t cost_per_stream = 8 << 10;  // for opening a nested stream
constexpr size_t cost_per_part = 2 << 10;    // for opening one
constexpr size_t cost_per_part_byte = 2;     // until the next turn
constexpr size_t cost_per_nested_byte = 8;
constexpr size_t work_per_stream = 1 << 10;  // from a file's `sharedWork`, since opening one takes little time

// The points and arcs of one "Data" or "Clip" that is written. More could need a tag that no XML parser of ours takes.
constexpr size_t path_points = size_t{1} << 24;

// The room for parsed figures that a reader gives back at once, so that there is more for the objects made of them.
constexpr size_t returned_geometry_bytes = size_t{1} << 20;

// A font or an image that a page reads from its package, and all that it reads: it may name one part again and again.
constexpr size_t part_bytes = size_t{256} << 20;
constexpr size_t all_part_bytes = size_t{2} << 30;

// The names of faces and of their parts that a page keeps.
constexpr size_t font_name_bytes = size_t{16} << 20;

// A Path of this many points is not continued, so that a reader can afford it however well the page is compressed.
constexpr size_t merged_points = size_t{1} << 19;

// How deep a macro may draw other macros, and how many drawables one macro draw may come to for each of its points.
constexpr size_t macro_depth = 64;
constexpr size_t macro_drawables = size_t{1} << 20;

}  // namespace xaml::limits
