#pragma once

// The small values that operands are made of. Drawings live on a grid of signed 32-bit "logical" coordinates.

#include <cstdint>
#include <limits>

#include "dwfcore/Truncate.h"

namespace w2d {

using DWFCore::trunc_i32;

// Coordinates wrap round, so that every difference of two has a 32-bit form.
constexpr int32_t wrapping_add(int32_t a, int32_t b) { return static_cast<int32_t>(uint32_t(a) + uint32_t(b)); }
constexpr int32_t wrapping_sub(int32_t a, int32_t b) { return static_cast<int32_t>(uint32_t(a) - uint32_t(b)); }

// The greatest coordinate. Quarter turns keep the square from 0 to this in its place.
constexpr int32_t logical_max = std::numeric_limits<int32_t>::max();

}  // namespace w2d

// A short step from the point before.
struct WT_Logical_Point_16 {
    int16_t x = 0, y = 0;
};

struct WT_Transform;

struct WT_Logical_Point {
    int32_t x = 0, y = 0;

    constexpr WT_Logical_Point() = default;
    constexpr WT_Logical_Point(int32_t x, int32_t y) : x(x), y(y) {}
    constexpr WT_Logical_Point(WT_Logical_Point_16 step) : x(step.x), y(step.y) {}

    // The point scaled, moved and then turned. Throws `Internal_Error` unless the rotation is a quarter turn.
    [[nodiscard]] WT_Logical_Point transform(const WT_Transform& transform) const;

    constexpr bool fits_16() const { return x == int16_t(x) && y == int16_t(y); }
    // REQUIRES: fits_16().
    constexpr WT_Logical_Point_16 narrowed() const { return {int16_t(x), int16_t(y)}; }

    friend constexpr bool operator==(WT_Logical_Point, WT_Logical_Point) = default;
    friend constexpr WT_Logical_Point operator+(WT_Logical_Point a, WT_Logical_Point b) {
        return {w2d::wrapping_add(a.x, b.x), w2d::wrapping_add(a.y, b.y)};
    }
    friend constexpr WT_Logical_Point operator-(WT_Logical_Point a, WT_Logical_Point b) {
        return {w2d::wrapping_sub(a.x, b.x), w2d::wrapping_sub(a.y, b.y)};
    }
};

struct WT_Logical_Box {
    WT_Logical_Point min, max;

    friend constexpr bool operator==(const WT_Logical_Box&, const WT_Logical_Box&) = default;
};

struct WT_Point_Double {
    double x = 0, y = 0;

    friend constexpr bool operator==(const WT_Point_Double&, const WT_Point_Double&) = default;
};

// What a file applies to all geometry when `WT_File_Options::apply_transform` is on. All of logical space is turned, so
// a drawing near 0,0 comes to a far end of it. To keep it, translate by `w2d::logical_max` less the drawing's height in
// y (90 degrees), its width in x (270), or both (180).
struct WT_Transform {
    WT_Logical_Point translation;
    double x_scale = 1, y_scale = 1;
    int32_t rotation = 0;                    // degrees, counter-clockwise: 0, 90, 180 or 270
    int32_t turned_side = w2d::logical_max;  // of the square from 0,0 that stays in its place when turned

    WT_Transform() = default;
    // Throws `Usage_Error` for any other rotation.
    WT_Transform(WT_Logical_Point translation, double x_scale, double y_scale, int32_t rotation = 0);

    // For points that are counted from another one, which is transformed by itself: scales, and turns about 0,0.
    WT_Transform without_move() const;
};

// As one 32-bit word it reads 0xAARRGGBB. Streams and texts carry red, green, blue, alpha.
struct WT_Color_RGBA {
    uint8_t b = 0, g = 0, r = 0, a = 0;

    constexpr WT_Color_RGBA() = default;
    constexpr WT_Color_RGBA(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha = 255)
        : b(blue), g(green), r(red), a(alpha) {}

    friend constexpr bool operator==(WT_Color_RGBA, WT_Color_RGBA) = default;
};
