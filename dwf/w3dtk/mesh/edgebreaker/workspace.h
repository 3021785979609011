#pragma once

// What a workspace holds, and the one reader and writer of its bytes (docs/edgebreaker.md).

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "dwf/w3dtk/mesh/edgebreaker/edgebreaker.h"

namespace w3d::edgebreaker {

// Numbered as in the first byte.
enum class Form : uint8_t { points_only, separate_normals, combined };

// Where the tip of the next triangle lies. Its other two vertices are those of the gate, an edge of the current loop.
enum class Op : uint8_t {
    create,  // C: it is a new vertex.
    left,    // L: before the gate.
    end,     // E: before and behind it; the loop is finished.
    right,   // R: behind it.
    split,   // S: elsewhere on the loop, which falls in two; one part is saved for later.
    hole,    // M: on the rim of a hole, which joins the loop. Not in the combined form.
    merge,   // M': on a saved loop, which joins this one. Not in the combined form.
};

// A vertex that was split off another, and is one point with it again after decoding.
struct VertexMerge {
    int32_t vertex;  // Its number in decoding order.
    int32_t point;   // Below the point count.
};

struct edgebreaker_extras {
    std::vector<int32_t> hole_sizes;       // For each M its rim's length, and for each M' that of the current loop.
    std::vector<int32_t> merge_positions;  // For each M', which saved loop it meets; 0 is the latest.
    std::vector<int32_t> merge_offsets;    // And how far along that loop.
    std::vector<int32_t> dummies;          // Vertices that only close a hole.
    std::vector<VertexMerge> vertex_merges;
    std::optional<QuantizationBox> box;
    BitCounts point_bits = default_bit_counts;
    BitCounts normal_bits = default_bit_counts;
};

struct Strip {
    int32_t corner;  // Of its first vertex in its first triangle.
    int32_t size;    // In vertices, at least 3.
};

// Three for each seed, then three for each predicted point: the quantised value less its prediction.
using Residuals = std::vector<int32_t>;

struct Workspace {
    Form form = Form::combined;
    bool short_residuals = false;  // Whether those of the points are plain 16-bit numbers. Not in the combined form.
    std::vector<Op> ops;
    int32_t point_count = 0;
    edgebreaker_extras extras;
    int32_t seed_count = 0;  // Only the combined form has seeds.
    int32_t predicted_count = 0;
    std::optional<Residuals> points, normals;
    std::optional<std::vector<Strip>> strips;  // Only in the combined form.
};

// Gives nothing unless every section lies within the bytes and holds what it announces, every op is one of its form,
// the bit counts in use are in 1..32, and the strips start at corners and take no more room than triangles would.
// The lists of the extras are not checked: only decoding shows what they may hold.
std::optional<Workspace> read_workspace(std::span<const uint8_t> bytes);

// About the memory that decoding takes, by what the header claims. The decoder holds it to these claims.
uint64_t decoding_size(std::span<const uint8_t> bytes);

// Gives nothing if a number is too great for its coding.
std::optional<std::vector<uint8_t>> write_workspace(const Workspace& workspace);

// Whether each is in 1..most.
bool are_bit_counts(const BitCounts& counts, int most = 32);

}  // namespace w3d::edgebreaker
