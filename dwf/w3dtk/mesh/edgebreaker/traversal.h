#pragma once

// From triangles to ops.

#include <cstdint>
#include <optional>
#include <vector>

#include "dwf/w3dtk/mesh/edgebreaker/surface.h"
#include "dwf/w3dtk/mesh/edgebreaker/workspace.h"

namespace w3d::edgebreaker {

struct Traversal {
    std::vector<Op> ops;         // Never M or M'.
    std::vector<int32_t> gates;  // For each op, the corner of the surface that the reader will have as its first.
};

// Visits every triangle, slitting closed pieces on the way. If the surface has handles it gives nothing, but has cut
// through them: another attempt can follow Surface::close_all_boundaries().
std::optional<Traversal> traverse(Surface& surface);

}  // namespace w3d::edgebreaker
