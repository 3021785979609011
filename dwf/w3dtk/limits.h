#pragma once

// Bounds of the 3D stream format, and those that we set against hostile streams.

#include <cstddef>
#include <cstdint>

namespace w3d::limits {

// The greatest count of points, faces or anything else but bytes that an opcode may announce.
constexpr int32_t count = 1 << 24;

// The most memory that reading one opcode may take, with all that is nested in it. Compression lets a few bytes of a
// file bring any number of real ones.
constexpr size_t opcode_bytes = size_t{384} << 20;

// A shell whose workspace would take a reader more of that is written in a simple coding, which takes less.
constexpr size_t edgebreaker_bytes = opcode_bytes / 4 * 3;

// What a nested opcode costs of that, before its arrays.
constexpr size_t nested_opcode_bytes = 1024;

// The work of reading, for `Options::work_limit`. A unit is a byte that is handed in or inflated, or a byte of memory
// that an opcode takes, for keeping or for decoding. The rest is priced by the time that it takes beside that.
constexpr uint64_t work_per_opcode = 32;
constexpr uint64_t work_per_step = 8;
constexpr uint64_t work_per_resumption = 2048;   // of an opcode in which the input had ended
constexpr uint64_t work_per_deflated_byte = 48;  // blocks may hold nothing but their code tables
constexpr uint64_t work_per_sorted_item = 32;
constexpr uint64_t work_per_tag = 16;

// How deep opcodes and trims may stand inside one another.
constexpr int nesting = 64;

// The most pixels that are made for an image that is compressed or only named, and the most scans of a JPEG.
constexpr int64_t image_pixels = 1 << 25;
constexpr int jpeg_scans = 64;

// Huffman codes take at least a bit for each block of 64 pixels, so a whole picture has half of this at the most.
constexpr size_t jpeg_pixels_per_byte = 1024;

// The most entries or characters of a colour map, and the most entries in the text form.
constexpr size_t color_map_length = 65'536;
constexpr size_t color_map_entries_as_text = 256;

// The longest tag or number of the text form.
constexpr size_t token_bytes = 1024;

// How many objects of a stream may be tagged, and of how many a dictionary that is read keeps the places.
constexpr int32_t tagged_objects = 1 << 24;
constexpr size_t placed_objects = 1 << 20;

// The dictionary counts the pauses in 16 bits.
constexpr size_t pauses = 65'535;

// The memory of the external references that wait, and how many files `ParseFile` reads.
constexpr size_t reference_bytes = size_t{64} << 20;
constexpr size_t external_files = 16'384;

// How far an edgebreaker decoder may walk along its loops, on average for each op. Splits alone stay below this; only
// loops that are merged and split again and again could make the work grow with the square of the ops.
constexpr int64_t edgebreaker_steps_per_op = 64;

}  // namespace w3d::limits
