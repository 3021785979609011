#pragma once

// Cuts a face with any number of corners and holes into triangles.

#include <span>
#include <vector>

#include "dwf/w3dtk/mesh/face_list.h"
#include "dwf/w3dtk/mesh/geometry.h"

namespace w3d {

// Appends triangles that tile the face and turn as its outline does: n - 2 for n different corners, and two more for
// each hole. `loops` are the outline and the holes, which may turn either way. The face is looked at along the axis
// nearest to `normal`, or to its own normal.
//
// False for fewer than three corners, for corners that are not finite, and where loops cross so that the work cannot
// go on; the triangles found until then stay. REQUIRES: the indices name points.
bool triangulate_face(std::span<const float> points, std::span<const Loop> loops, std::vector<Triangle>& triangles,
                      const Vector3& normal = {});

// Whether the triangles around its first corner tile a face without holes, as they do any convex one.
bool is_tiled_by_fan(std::span<const float> points, Loop outline);

}  // namespace w3d
