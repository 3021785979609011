#include "dwf/w3dtk/mesh/simplify/quadric.h"

namespace w3d {

lod_quadric::lod_quadric(const Vector3& normal, const Vector3& point, double area) : area_(area) {
    const auto [a, b, c] = normal;
    const double d = -dot(normal, point);
    squares_ = {a * a, b * b, c * c};
    mixed_ = {b * c, a * c, a * b};
    linear_ = normal * d;
    constant_ = d * d;
}

lod_quadric lod_quadric::scaled(double factor) const {
    lod_quadric result;
    result.add(*this, factor).area_ = area_;
    return result;
}

std::optional<lod_quadric> lod_quadric::transformed(const Matrix4& matrix) const {
    const std::optional<Matrix4> back = inverse(matrix);
    if (!back) return std::nullopt;
    const auto [first, second, third] = rows();
    const Matrix4 form = {first.x,   first.y,   first.z,   linear_.x,  //
                          second.x,  second.y,  second.z,  linear_.y,  //
                          third.x,   third.y,   third.z,   linear_.z,  //
                          linear_.x, linear_.y, linear_.z, constant_};
    const Matrix4 moved = product(transposed(*back), product(form, *back));
    lod_quadric result = *this;
    result.squares_ = {moved[0], moved[5], moved[10]};
    result.mixed_ = {moved[6], moved[2], moved[1]};
    result.linear_ = {moved[3], moved[7], moved[11]};
    result.constant_ = moved[15];
    return result;
}

std::optional<Vector3> lod_quadric::optimum() const {
    const auto [first, second, third] = rows();
    const double determinant = dot(first, cross(second, third));
    if (!(std::abs(determinant) >= degenerate_below)) return std::nullopt;
    const Vector3 by_adjugate{dot(cross(second, third), linear_), dot(cross(third, first), linear_),
                              dot(cross(first, second), linear_)};
    return by_adjugate / -determinant;
}

std::optional<Vector3> lod_quadric::optimum_between(const Vector3& from, const Vector3& to) const {
    const Vector3 along = to - from;
    const double curvature = dot(along, times(along));
    if (std::abs(2 * curvature) < degenerate_below || !std::isfinite(curvature)) return std::nullopt;
    const double share = -(dot(along, times(from)) + dot(linear_, along)) / curvature;
    return from + along * std::clamp(share, 0.0, 1.0);
}

}  // namespace w3d
