/*
 * Measures boxes and triangles, and transposes, multiplies and inverts 4 by 4 matrices stored row
 * by row. Nothing is kept between calls. An inverse is built from signed 3 by 3 determinants, the
 * cofactors, whose transposed array divided by the determinant is the result.
 */
#include "dwf/w3dtk/mesh/geometry.h"

namespace w3d {
namespace {

double cofactor(const Matrix4& m, size_t row, size_t column) {
    const auto minor_row = [&](size_t number) {
        // Skips the given row and column: with column 1 the three picks are 0, 2 and 3.
        const double* from = &m[4 * (number + (number >= row))];
        return Vector3{from[0 + (column <= 0)], from[1 + (column <= 1)], from[2 + (column <= 2)]};
    };
    const double determinant = dot(minor_row(0), cross(minor_row(1), minor_row(2)));
    return (row + column) % 2 ? -determinant : determinant;
}

}  // namespace

BoundingBox bounding_box(std::span<const float> points) {
    BoundingBox box;
    for (size_t i = 0; i < points.size() / 3; ++i)
        if (const Vector3 point = point_at(points, i); is_finite(point)) box.add(point);
    return box;
}

double perimeter(const Corners& p) { return length(p[1] - p[0]) + length(p[2] - p[1]) + length(p[0] - p[2]); }

double corner_angle(const Corners& p, size_t corner) {
    const auto to_next = normalised(p[(corner + 1) % 3] - p[corner]);
    const auto to_previous = normalised(p[(corner + 2) % 3] - p[corner]);
    // Rounding can push the product of two unit vectors just past 1, where acos gives NaN.
    return to_next && to_previous ? std::acos(std::clamp(dot(*to_next, *to_previous), -1.0, 1.0)) : 0;
}

double compactness(const Corners& p) {
    constexpr float four_root_three = 6.9282032f;
    const double squares = squared_length(p[1] - p[0]) + squared_length(p[2] - p[1]) + squared_length(p[0] - p[2]);
    // An equilateral triangle of side 1 has area 0.433 and squares that sum to 3, so 6.928 * 0.433
    // / 3 gives 1.
    return squares > 0 ? four_root_three * area(p) / squares : 0;
}

Matrix4 transposed(const Matrix4& m) {
    Matrix4 result;
    for (size_t i = 0; i < 16; ++i) result[i] = m[i % 4 * 4 + i / 4];
    return result;
}

Matrix4 product(const Matrix4& a, const Matrix4& b) {
    Matrix4 result{};
    for (size_t row = 0; row < 4; ++row)
        for (size_t column = 0; column < 4; ++column)
            for (size_t k = 0; k < 4; ++k) result[4 * row + column] += a[4 * row + k] * b[4 * k + column];
    return result;
}

std::optional<Matrix4> inverse(const Matrix4& m) {
    Matrix4 cofactors;
    for (size_t i = 0; i < 16; ++i) cofactors[i] = cofactor(m, i / 4, i % 4);
    double determinant = 0;
    // Expansion along the first row; the cofactors already carry their signs.
    for (size_t column = 0; column < 4; ++column) determinant += m[column] * cofactors[column];
    if (determinant == 0 || !std::isfinite(determinant)) return std::nullopt;

    const double reciprocal = 1 / determinant;
    for (double& value : cofactors) value *= reciprocal;
    return transposed(cofactors);
}

}  // namespace w3d
