/*
 * Derives from a page matrix the mirror image, offset and scale that lead between logical and
 * markup coordinates. It first splits off a rotation in quarter turns, then works with what
 * remains, and gives no result if one of the main values is not finite.
 */
#include "dwf/XAML/page_transform.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace xaml {
namespace {

constexpr double units_per_inch = 96;

// Goes by where the x axis points: (1, 0.2) gives 0 and (0.2, 1) gives 90. The exact diagonal (1,
// 1) counts as 90.
int rotation_of(const WT_Matrix2D& page) {
    if (std::abs(page(0, 0)) <= page(0, 1)) return 90;
    if (std::abs(page(0, 1)) <= -page(0, 0)) return 180;
    return -page(0, 1) >= std::abs(page(0, 0)) ? 270 : 0;
}

bool is_finite(WT_Point_Double point) { return std::isfinite(point.x) && std::isfinite(point.y); }

}  // namespace

std::optional<Page_Transform> Page_Transform::make(const WT_Matrix2D& page, double width, double height,
                                                   double unit_factor) {
    const int rotation = rotation_of(page);
    const bool sideways = rotation % 180 != 0;
    const double sign = rotation == 180 ? -1 : 1;
    // The page matrix without its rotation: the rows (a, b) and (c, d).
    const double a = sideways ? std::abs(page(0, 1)) : sign * page(0, 0), b = sideways ? 0 : page(0, 1);
    const double d = sideways ? std::abs(page(1, 0)) : sign * page(1, 1), c = sideways ? 0 : page(1, 0);
    const double determinant = a * d - b * c;
    if (width == 0 || height == 0 || unit_factor == 0 || determinant == 0) return std::nullopt;

    Page_Transform made;
    const double extent = sideways ? width : height;
    // The mirroring happens in logical units: with a = d = 2, no skew and a height of 100, the
    // origin is (0, 50), so y = 10 becomes 40.
    made.m_x_axis = {(a * d + b * c) / determinant, -2 * a * b / determinant};
    made.m_y_axis = {2 * c * d / determinant, -made.m_x_axis.x};
    made.m_origin = {-c * extent / determinant, a * extent / determinant};

    const double tx = page(2, 0), ty = page(2, 1);
    made.m_offset = {(b * ty - d * tx) / determinant, (c * tx - a * ty) / determinant};
    // On a sideways page the paper's x comes from the logical y, so the offsets change places.
    if (sideways) std::swap(made.m_offset.x, made.m_offset.y);
    const double scale = unit_factor * units_per_inch;
    made.m_root_translation = {made.m_offset.x / scale, made.m_offset.y / scale};
    made.m_length_factor = units_per_inch * std::hypot(a, b);
    made.m_page_size = {width, height};
    made.m_to_paper = page;
    if (rotation == 90 || rotation == 180) made.m_to_paper(2, 0) = width - tx;
    if (rotation == 180 || rotation == 270) made.m_to_paper(2, 1) = height - ty;

    // A tiny determinant can make the quotients overflow, and a NaN one passes the test for 0;
    // both end here.
    const WT_Point_Double results[] = {made.m_x_axis, made.m_y_axis, made.m_origin, made.m_root_translation};
    return std::ranges::all_of(results, is_finite) ? std::optional(made) : std::nullopt;
}

}  // namespace xaml
