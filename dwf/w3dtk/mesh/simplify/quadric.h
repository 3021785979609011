#pragma once

// The error quadric of a set of planes: a function that gives, for any point, the weighted sum of its squared
// distances from them all. The quadric of two sets is the sum of theirs.

#include <optional>

#include "dwf/w3dtk/mesh/geometry.h"

namespace w3d {

class lod_quadric {
public:
    lod_quadric() = default;

    // Of the plane through `point`. A normal of length n weighs it by n squared.
    lod_quadric(const Vector3& normal, const Vector3& point, double area);

    lod_quadric& operator+=(const lod_quadric& other) { return add(other, 1); }
    lod_quadric& operator-=(const lod_quadric& other) { return add(other, -1); }
    friend lod_quadric operator+(lod_quadric a, const lod_quadric& b) { return a += b; }

    // With its errors multiplied; the area stays.
    lod_quadric scaled(double factor) const;

    // Of the same planes after `matrix` has moved them, points being columns. Nothing for a singular matrix.
    std::optional<lod_quadric> transformed(const Matrix4& matrix) const;

    // Of the faces that it was made from.
    double area() const { return m_area; }

    double error_at(const Vector3& p) const { return dot(p, times(p)) + 2 * dot(m_linear, p) + m_constant; }

    // The point of least error. Nothing where the planes do not pin one down.
    std::optional<Vector3> optimum() const;

    // The point of least error between two points. Nothing where the error is the same all along.
    std::optional<Vector3> optimum_between(const Vector3& from, const Vector3& to) const;

private:
    lod_quadric& add(const lod_quadric& other, double sign) {
        m_squares = m_squares + other.m_squares * sign;
        m_mixed = m_mixed + other.m_mixed * sign;
        m_linear = m_linear + other.m_linear * sign;
        m_constant += other.m_constant * sign;
        m_area += other.m_area * sign;
        return *this;
    }

    // Of the symmetric 3 by 3 part.
    std::array<Vector3, 3> rows() const {
        return {{{m_squares.x, m_mixed.z, m_mixed.y},
                 {m_mixed.z, m_squares.y, m_mixed.x},
                 {m_mixed.y, m_mixed.x, m_squares.z}}};
    }

    Vector3 times(const Vector3& p) const {
        const auto [first, second, third] = rows();
        return {dot(first, p), dot(second, p), dot(third, p)};
    }

    // Sums over the planes ax + by + cz + d = 0.
    Vector3 m_squares;      // aa, bb, cc
    Vector3 m_mixed;        // bc, ac, ab
    Vector3 m_linear;       // ad, bd, cd
    double m_constant = 0;  // dd
    double m_area = 0;
};

}  // namespace w3d
