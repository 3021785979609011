#pragma once

// From ops to triangles. The compressor takes these steps too, so that it predicts from just what the reader will have.

#include <cstdint>
#include <optional>
#include <vector>

#include "dwf/w3dtk/mesh/edgebreaker/corner_table.h"
#include "dwf/w3dtk/mesh/edgebreaker/workspace.h"

namespace w3d::edgebreaker {

// Three vertices, each possibly none, from which another is expected at a + b - opposite.
struct Predictor {
    int32_t a = none, b = none, opposite = none;
};

struct Connectivity {
    corner_table corners;               // A triangle for each op. The mates have meaning in the combined form only.
    int32_t vertex_count = 0;           // Dummies and vertices that were split off count.
    std::vector<Predictor> predictors;  // One for each vertex; not in the combined form.
};

// Numbers the vertices as they appear. Gives nothing if the ops and the lists of the extras do not go together, or
// bring more than `most_vertices`.
std::optional<Connectivity> decode_ops(const Workspace& workspace, size_t most_vertices);

// Replaces all vertices by points. A triangle at a dummy is left with no points and no neighbours, and the dummy's
// predictor goes. Answers false unless the extras name existing vertices and points, and leave `point_count` of them.
[[nodiscard]] bool number_points(const edgebreaker_extras& extras, int32_t point_count, Connectivity& connectivity);

}  // namespace w3d::edgebreaker
