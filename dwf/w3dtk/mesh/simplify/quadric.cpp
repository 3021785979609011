/*
 * Builds a plane's quadric as the entries of a symmetric 4 by 4 matrix and finds where the summed
 * error is least. Both searches set the slope of `error_at` to zero, one in all of space, the
 * other along a segment, which can still answer where the first returns nothing. The area is
 * carried along and takes no part in the error.
 */
#include "dwf/w3dtk/mesh/simplify/quadric.h"

namespace w3d {

lod_quadric::lod_quadric(const Vector3& normal, const Vector3& point, double area) : m_area(area) {
    const auto [a, b, c] = normal;
    // For normal (0, 0, 2) and point (0, 0, 3), d is -6, and the error at height 4 is 4 * 16 - 2 *
    // 12 * 4 + 36 = 4: distance 1 squared, times 2 squared.
    const double d = -dot(normal, point);
    m_squares = {a * a, b * b, c * c};
    m_mixed = {b * c, a * c, a * b};
    m_linear = normal * d;
    m_constant = d * d;
}

lod_quadric lod_quadric::scaled(double factor) const {
    lod_quadric result;
    // `add` scales the area as well, so it is put back.
    result.add(*this, factor).m_area = m_area;
    return result;
}

std::optional<lod_quadric> lod_quadric::transformed(const Matrix4& matrix) const {
    const std::optional<Matrix4> back = inverse(matrix);
    if (!back) return std::nullopt;
    const auto [first, second, third] = rows();
    const Matrix4 form = {first.x,    first.y,    first.z,    m_linear.x,  //
                          second.x,   second.y,   second.z,   m_linear.y,  //
                          third.x,    third.y,    third.z,    m_linear.z,  //
                          m_linear.x, m_linear.y, m_linear.z, m_constant};
    // A moved point is taken back by the inverse and measured by the old form, hence the inverse
    // on both sides.
    const Matrix4 moved = product(transposed(*back), product(form, *back));
    lod_quadric result = *this;
    result.m_squares = {moved[0], moved[5], moved[10]};
    result.m_mixed = {moved[6], moved[2], moved[1]};
    result.m_linear = {moved[3], moved[7], moved[11]};
    result.m_constant = moved[15];
    return result;
}

std::optional<Vector3> lod_quadric::optimum() const {
    const auto [first, second, third] = rows();
    const double determinant = dot(first, cross(second, third));
    // Negated so that a NaN determinant also gives nothing.
    if (!(std::abs(determinant) >= degenerate_below)) return std::nullopt;
    const Vector3 by_adjugate{dot(cross(second, third), m_linear), dot(cross(third, first), m_linear),
                              dot(cross(first, second), m_linear)};
    return by_adjugate / -determinant;
}

std::optional<Vector3> lod_quadric::optimum_between(const Vector3& from, const Vector3& to) const {
    const Vector3 along = to - from;
    const double curvature = dot(along, times(along));
    if (std::abs(2 * curvature) < degenerate_below || !std::isfinite(curvature)) return std::nullopt;
    // May fall outside 0 to 1 when the least error lies beyond an end; the clamp then picks that
    // end.
    const double share = -(dot(along, times(from)) + dot(m_linear, along)) / curvature;
    return from + along * std::clamp(share, 0.0, 1.0);
}

}  // namespace w3d
