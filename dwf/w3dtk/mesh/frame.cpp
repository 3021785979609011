/*
 * Finds four points that span a volume and the matrix that turns positions into coordinates
 * relative to them. The search tries a few fixed candidates, a threshold relative to the size of
 * the data turns flat sets away, and AffineFrame keeps the first success.
 */
#include "dwf/w3dtk/mesh/frame.h"

#include <algorithm>

#include "dwf/w3dtk/mesh/geometry.h"

namespace w3d {
namespace {

// The three edges from the first corner, then that corner.
std::array<float, 16> frame_matrix(const Tetrahedron& indices, std::span<const float> points) {
    std::array<float, 16> matrix{};
    for (size_t axis = 0; axis < 3; ++axis) {
        const auto coordinate = [&](size_t corner) { return points[3 * size_t(indices[corner]) + axis]; };
        for (size_t edge = 0; edge < 3; ++edge) matrix[4 * edge + axis] = coordinate(edge + 1) - coordinate(0);
        matrix[12 + axis] = coordinate(0);
    }
    matrix[15] = 1;
    return matrix;
}

bool spans_a_volume(std::span<const float> points, Tetrahedron& indices) {
    // Must come first, since an empty list has no smallest value.
    if (points.size() / 3 < indices.size()) return false;
    const auto [smallest, largest] = std::ranges::minmax(points);
    // One hundredth of the range of all coordinates together. A range of 10 asks for a triple
    // product of at least 0.1 cubed, or 0.001.
    const float least_edge = (largest - smallest) * 0.01f;
    return FindSpanningTetrahedron(points, indices) >= least_edge * least_edge * least_edge;
}

}  // namespace

float TripleProduct(const Tetrahedron& indices, std::span<const float> points) {
    // Six times the signed volume; the sign depends on the order of the corners.
    const auto edge = [&](size_t corner) { return point_at(points, indices[corner]) - point_at(points, indices[0]); };
    return float(dot(edge(1), cross(edge(2), edge(3))));
}

float FindSpanningTetrahedron(std::span<const float> points, Tetrahedron& indices) {
    const size_t count = points.size() / 3;
    if (count < indices.size()) return 0;
    for (size_t corner = 0; corner < indices.size(); ++corner) indices[corner] = int32_t(corner * count / 4);
    float best = std::abs(TripleProduct(indices, points));

    // Tries up to eight points, replacing the corners in turn. With 100 points the start is 0, 25,
    // 50, 75, and the candidates begin with 53 and 12. The same points give the same corners.
    size_t candidate = 53 % count;
    for (size_t attempt = 0; attempt < std::min<size_t>(count, 8); ++attempt) {
        Tetrahedron tried = indices;
        tried[attempt % 4] = int32_t(candidate);
        if (const float volume = std::abs(TripleProduct(tried, points)); volume >= best) {
            best = volume;
            indices = tried;
        }
        candidate = (13 * candidate + 1023) % count;
    }
    return best;
}

bool InvertMatrix4x4(std::span<const float, 16> in, std::span<float, 16> out) {
    Matrix4 matrix;
    std::ranges::copy(in, matrix.begin());
    const std::optional<Matrix4> result = inverse(matrix);
    // On failure `out` stays as it was.
    if (result) std::ranges::copy(*result, out.begin());
    return result.has_value();
}

bool AffineFrame::FindAffineFrame(std::span<const float> points) {
    // Later calls keep the first frame and do not look at their points. After a failure the search
    // runs again.
    if (found) return true;
    if (!spans_a_volume(points, indices) || !InvertMatrix4x4(frame_matrix(indices, points), inverse_matrix)) {
        usable = false;
        return false;
    }
    // The last point that is not a corner. With just four points it ends at 0, which is one.
    fifth_index = int32_t(points.size() / 3) - 1;
    while (fifth_index > 0 && std::ranges::count(indices, fifth_index)) --fifth_index;
    std::copy_n(&points[3 * size_t(fifth_index)], 3, fifth_point.begin());
    found = true;
    return true;
}

}  // namespace w3d
