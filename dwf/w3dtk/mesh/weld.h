#pragma once

// Welding merges the points of a shell that lie within a tolerance of each other, and drops the faces that collapse.

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "dwf/w3dtk/mesh/face_list.h"
#include "dwf/w3dtk/mesh/simplify/lod_result.h"

namespace w3d {

// REQUIRES: normals and parameters are empty or cover every point.
struct WeldInput {
    std::span<const float> points;  // x, y, z
    std::span<const int32_t> faces;
    std::span<const float> normals = {};
    std::span<const float> parameters = {};
    size_t parameter_width = 0;
    FaceForm form = FaceForm::polygons;  // Strips and fans are only renumbered: their collapsed triangles stay.
};

struct WeldOptions {
    // Below 0 it is relative: -1 is a tenth of the shortest edge, -4 two tenths.
    double distance = 0;
    double normal_angle = 0;  // Radians. Normals may have any length.
    double parameter = 0;
    bool referenced_only = false;  // Drop the points that no face uses.
    // In place of the three tolerances: whether two points, by index, are one. Only points near enough for `distance`
    // are sure to be asked about.
    std::function<bool(int32_t, int32_t)> same = {};
};

struct Welded {
    std::vector<float> points;  // In ascending order of x + y + z.
    std::vector<int32_t> faces;
    // The new number of each old point and face; -1 for those dropped. Holes have no number.
    std::vector<int32_t> vertex_map, face_map;
};

// Any two points that become one are within the tolerances of each other; points that are not finite stay apart.
Welded weld(const WeldInput& shell, const WeldOptions& options = {});

// One level of detail. With `weld_first` equal points are joined and edges collapsed; without, points are clustered.
lod_result shell_weld_and_simplify(std::span<const float> points, std::span<const int32_t> faces, double ratio,
                                   bool weld_first);

}  // namespace w3d
