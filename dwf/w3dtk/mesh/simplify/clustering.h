#pragma once

// Simplifies a shell by laying a grid over it and merging the points of each cell. Fast, and indifferent to how the
// faces hang together, but it meets its share only roughly. Faces stay polygons; holes are lost. Points are arrays of
// x, y, z; what is no number, or lies outside the box, falls into a cell at the rim.

#include <cstdint>
#include <span>
#include <vector>

#include "dwf/w3dtk/mesh/geometry.h"
#include "dwf/w3dtk/mesh/simplify/lod_result.h"

namespace w3d {

// At least one level, each with about `ratio` of the points of the one before, to which its vertex map refers.
std::vector<lod_result> simplify_by_clustering(std::span<const float> points, std::span<const int32_t> faces,
                                               float ratio, int level_count = 1);

// The number of cells along each axis that leaves about `ratio` of the points. At least 1.
int32_t estimate_cluster_resolution(std::span<const float> points, const BoundingBox& box, float ratio);

// One level. Its points are in the order in which the input first reaches their cells.
lod_result cluster_vertices(std::span<const float> points, std::span<const int32_t> faces, const BoundingBox& box,
                            int32_t resolution);

}  // namespace w3d
