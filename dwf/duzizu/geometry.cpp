/*
 * Applies a file's transform to points: scale and move first, then a quarter turn within the
 * square that `turned_side` spans.
 */
#include "dwf/duzizu/geometry.h"

#include "dwf/duzizu/result.h"

using namespace w2d;

WT_Logical_Point WT_Logical_Point::transform(const WT_Transform& transform) const {
    const int32_t u = trunc_i32(x * transform.x_scale + transform.translation.x);
    const int32_t v = trunc_i32(y * transform.y_scale + transform.translation.y);
    switch (transform.rotation) {
        case 0: return {u, v};
        // With a `turned_side` of 100, the point 10,20 goes to 80,10.
        case 90: return {wrapping_sub(transform.turned_side, v), u};
        case 180: return {wrapping_sub(transform.turned_side, u), wrapping_sub(transform.turned_side, v)};
        case 270: return {v, wrapping_sub(transform.turned_side, u)};
        // `rotation` is a public field, so it can change after the constructor's check.
        default: throw WT_Result(WT_Result::Internal_Error);
    }
}

WT_Transform::WT_Transform(WT_Logical_Point translation, double x_scale, double y_scale, int32_t rotation)
    : translation(translation), x_scale(x_scale), y_scale(y_scale), rotation(rotation) {
    if (rotation < 0 || rotation > 270 || rotation % 90 != 0) throw WT_Result(WT_Result::Usage_Error);
}

WT_Transform WT_Transform::without_move() const {
    WT_Transform rest = *this;
    rest.translation = {};
    // Steps turn about 0,0: at 90 degrees 3,5 becomes -5,3, without the side added.
    rest.turned_side = 0;
    return rest;
}
