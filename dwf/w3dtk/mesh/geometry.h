#pragma once

// Vectors, triangles and 4 by 4 matrices in double precision, for the algorithms that reshape a mesh.

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <optional>
#include <span>

namespace w3d {

// A length or a determinant below this counts as zero.
constexpr double degenerate_below = 1e-12f;

struct Vector3 {
    double x = 0, y = 0, z = 0;

    double operator[](size_t axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
    bool operator==(const Vector3&) const = default;
};

inline Vector3 operator+(const Vector3& a, const Vector3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline Vector3 operator-(const Vector3& a, const Vector3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline Vector3 operator*(const Vector3& a, double factor) { return {a.x * factor, a.y * factor, a.z * factor}; }
inline Vector3 operator/(const Vector3& a, double divisor) { return {a.x / divisor, a.y / divisor, a.z / divisor}; }
inline double dot(const Vector3& a, const Vector3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline double squared_length(const Vector3& a) { return dot(a, a); }
inline double length(const Vector3& a) { return std::sqrt(dot(a, a)); }
inline bool is_finite(const Vector3& a) { return std::isfinite(a.x) && std::isfinite(a.y) && std::isfinite(a.z); }

inline Vector3 cross(const Vector3& a, const Vector3& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// Nothing for a vector that is too short to have a direction, or not finite.
inline std::optional<Vector3> normalised(const Vector3& a) {
    const double size = length(a);
    if (size < degenerate_below || !std::isfinite(size)) return std::nullopt;
    return a / size;
}

// One point of an array of x, y, z.
inline Vector3 point_at(std::span<const float> points, size_t index) {
    return {points[3 * index], points[3 * index + 1], points[3 * index + 2]};
}

// Empty until a point is added. Bounds are inclusive.
struct BoundingBox {
    Vector3 min{HUGE_VAL, HUGE_VAL, HUGE_VAL}, max{-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};

    void add(const Vector3& p) {
        min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
    }

    bool contains(const Vector3& p) const {
        return min.x <= p.x && p.x <= max.x && min.y <= p.y && p.y <= max.y && min.z <= p.z && p.z <= max.z;
    }
};

// The box around those points of an array of x, y, z that are finite.
BoundingBox bounding_box(std::span<const float> points);

// The corners of a triangle.
using Corners = std::array<Vector3, 3>;

// Its length is twice the area.
inline Vector3 raw_normal(const Corners& p) { return cross(p[1] - p[0], p[2] - p[0]); }
inline std::optional<Vector3> unit_normal(const Corners& p) { return normalised(raw_normal(p)); }
inline double area(const Corners& p) { return length(raw_normal(p)) / 2; }
double perimeter(const Corners& p);

// In radians; 0 where an edge at that corner has no length.
double corner_angle(const Corners& p, size_t corner);

// 1 for an equilateral triangle, down to 0 for one without area.
double compactness(const Corners& p);

// Row by row.
using Matrix4 = std::array<double, 16>;

Matrix4 transposed(const Matrix4& m);
Matrix4 product(const Matrix4& a, const Matrix4& b);

// Nothing where the determinant is 0 or not finite.
std::optional<Matrix4> inverse(const Matrix4& m);

}  // namespace w3d
