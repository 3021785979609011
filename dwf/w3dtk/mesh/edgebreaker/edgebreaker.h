#pragma once

// Edgebreaker compression: the triangles of a shell, and if wanted its points and normals, as one block of bytes, the
// "workspace" (docs/edgebreaker.md). The functions keep no state and may run on any number of threads. They throw
// nothing but std::bad_alloc.
//
// What comes back is the same surface, not the same lists. The points are renumbered, and those that no triangle uses
// are gone. Faces come in another order and start at another corner, but turn as they did. Polygons have become fans
// around their first point, and triangles that name a point twice are gone.

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "dwf/w3dtk/mesh/face_list.h"

namespace w3d {

// The least x, y and z, then the greatest.
using QuantizationBox = std::array<float, 6>;

// For x, y and z.
using BitCounts = std::array<int32_t, 3>;
constexpr BitCounts default_bit_counts{11, 11, 11};

// A number of -1 stands for its default.
struct edgebreaker_config {
    // From 1 to 32, or to 16 for a target version below 1000. Above 29 compression may fail.
    BitCounts point_bits = default_bit_counts;
    BitCounts normal_bits = default_bit_counts;

    // Holes, handles and edges of more than two triangles need vertices of their own. There may be this many times
    // as many vertices as points.
    float vertex_capacity_factor = 1.5f;

    // A box that the reader will know. It is not stored, and points outside are moved onto it. Without one, the
    // points' own box is used and stored.
    std::optional<QuantizationBox> box;

    // The form of the face list. From version 906 on strips come back as strips, unless the surface had to be cut
    // across one of them.
    FaceForm face_form = FaceForm::polygons;

    // The version of the stream. Below 651 normals are not stored.
    int target_version = 100000;
};

struct CompressedShell {
    std::vector<uint8_t> workspace;
    std::vector<int32_t> vertex_map;  // For each point that the reader will get, its index among those given.
};

// REQUIRES: `points` and `normals` hold three floats for each point, or none if they are not to be stored. Of a normal
// only the direction is stored, whatever its length.
//
// Gives nothing for a shell that must be written in another coding. That is no error: the face list may have holes,
// fans, bad indices, or more than 8 words for each point; the triangles may share too few points, or need too many
// vertices; a point may have a closed ring of triangles and others besides, or not be finite; the bit counts may be too
// great.
std::optional<CompressedShell> edgebreaker_compress(size_t point_count, std::span<const float> points,
                                                    std::span<const float> normals, std::span<const int32_t> faces,
                                                    const edgebreaker_config& config = {});

struct edgebreaker_decompress_config {
    std::optional<QuantizationBox> box;  // For the points of a workspace that has no box of its own.
};

struct DecompressedShell {
    size_t point_count = 0;      // At most limits::count.
    std::vector<float> points;   // Three for each point, or none if the workspace has none, whatever the count is.
    std::vector<float> normals;  // Likewise. They are not of unit length exactly.
    std::vector<int32_t> faces;  // Whole runs, none negative, in which every index is below the point count.
    FaceForm face_form = FaceForm::polygons;  // As polygons they are all triangles.
};

// About how many bytes of memory `edgebreaker_decompress` takes for a workspace, without decoding it.
uint64_t show_edgebreaker_decompress_size(std::span<const uint8_t> workspace);

// Takes any bytes. Gives nothing if they are cut or senseless, or hold points for which there is no box. Time and
// memory are in proportion to the number of bytes, never to what they claim.
std::optional<DecompressedShell> edgebreaker_decompress(std::span<const uint8_t> workspace,
                                                        const edgebreaker_decompress_config& config = {});

}  // namespace w3d
