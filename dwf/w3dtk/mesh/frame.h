#pragma once

// An affine frame for a set of points: four of them that span a large tetrahedron. In the coordinates of its own
// frame a set looks the same however it was moved, turned, scaled or sheared. Points are arrays of x, y, z.

#include <array>
#include <cstdint>
#include <span>

namespace w3d {

using Tetrahedron = std::array<int32_t, 4>;

// Six times the signed volume. REQUIRES: the indices name points.
float TripleProduct(const Tetrahedron& indices, std::span<const float> points);

// Tries a few fixed choices, so that equal sets get equal answers, and gives the largest absolute triple product among
// them. With fewer than four points that is 0, and `indices` stays as it is.
float FindSpanningTetrahedron(std::span<const float> points, Tetrahedron& indices);

// False for a singular matrix, and `out` stays as it is.
bool InvertMatrix4x4(std::span<const float, 16> in, std::span<float, 16> out);

struct AffineFrame {
    // False where the points are fewer than four or nearly flat. Once a frame is found it is kept, whatever the points.
    bool FindAffineFrame(std::span<const float> points);

    // Row by row. A row (x, y, z, 1) times this is the point in the frame, whose origin is the first of the four.
    std::array<float, 16> inverse_matrix{};
    Tetrahedron indices{};
    // One more point, by which two sets can be told apart quickly: the last that is not among the four, else the first.
    std::array<float, 3> fifth_point{};
    int32_t fifth_index = 0;
    bool found = false;
    bool usable = true;  // Cleared whenever no frame is found.
};

}  // namespace w3d
