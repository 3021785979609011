/*
 * Turns Gouraud triangle strips and polylines into Paths with linear gradients, and gathers their
 * points again when such Paths are read. Both `write` methods go through `write_shape`, which
 * settles the attributes, converts the points to page coordinates, writes the element and then
 * lets the shape's own lambda fill the Canvas. On the way back `addPoint` must be called in the
 * order in which the Paths were written, since it drops the points that neighbouring Paths share
 * by counting calls.
 */
#include "dwf/XAML/drawables/gouraud.h"

#include "dwf/XAML/markup/elements.h"
#include "dwf/XAML/rendition.h"
#include "dwf/duzizu/drawables/needs.h"

using namespace xaml;
using Page_Points = std::span<const WT_Point_Double>;

namespace {

// Not the dash pattern: a reader would look for its values in these Paths, which have dashes of their own.
constexpr uint32_t line_needs =
    w2d::needs::any | w2d::needs::paint | WT_Rendition::Pen_Pattern_Bit | WT_Rendition::Delineate_Bit;

// The element of the side file, and a Canvas around what `draw` makes of the points on the page.
WT_Result write_shape(const auto& shape, WT_XAML_File& file, uint32_t needs, bool filled, auto&& draw) {
    // Colours are looked up by the index of their point, so a shorter list would be read past its
    // end. Surplus colours are left unused.
    if (shape.colors().size() < shape.points().size()) return WT_Result::Usage_Error;
    WT_TRY(file.flush_deferred_drawable());
    WT_TRY(file.sync(needs, filled));

    const w2d::Outgoing_Points outgoing(file, shape);
    std::vector<WT_Point_Double> points;
    for (const WT_Logical_Point point : outgoing.points())
        points.push_back(file.page_transform().transformToXaml(point));
    WT_TRY(shape.write_element(file));
    return file.write_canvas({}, [&] { return draw(points); });
}

XamlPath path_through(Page_Points points, bool closed, const WT_XAML_File& file) {
    XamlPath path;
    path.get<attr::Data>().add_polyline(points, closed);
    file.in_force().provideLinkAndVisibility(path);
    return path;
}

// The point of the line through `b` and `c` that is nearest to `apex`.
WT_Point_Double foot_of_perpendicular(WT_Point_Double apex, WT_Point_Double b, WT_Point_Double c) {
    // Besides vertical lines this takes the case of `b` equal to `c`, where the division below
    // would be by zero.
    if (b.x == c.x) return {c.x, apex.y};
    const double dx = c.x - b.x, dy = c.y - b.y;
    // The share of the way from `b` to `c`. For an apex at (0,0), `b` at (4,0) and `c` at (0,4) it
    // is 16 / 32 = 0.5, so the foot is (2,2).
    const double along = ((apex.x - b.x) * dx + (apex.y - b.y) * dy) / (dx * dx + dy * dy);
    return {b.x + along * dx, b.y + along * dy};
}

WT_Result write_triangle(Page_Points corners, std::span<const WT_Color_RGBA> colors, WT_XAML_File& file) {
    XamlPath path = path_through(corners, false, file);
    for (size_t apex = 0; apex < 3; ++apex) {
        // The two corners other than the apex: 2 and 1 for apex 0, 0 and 2 for apex 1, 1 and 0 for
        // apex 2.
        const auto foot = foot_of_perpendicular(corners[apex], corners[(apex + 2) % 3], corners[(apex + 1) % 3]);
        XamlLinearGradientBrush fading{corners[apex], foot, colors[apex], colors[apex]};
        fading.endColor.a = 0;
        path.get<attr::Fill>() = fading;
        WT_TRY(file.write_path(path));
    }
    return WT_Result::Success;
}

}  // namespace

WT_Result WT_XAML_Gouraud_Polytriangle::write(WT_XAML_File& file) const {
    if (count() < 3) return WT_Result::Success;
    return write_shape(*this, file, w2d::needs::gouraud_polytriangle, true, [&](Page_Points points) -> WT_Result {
        // Neighbouring triangles share two points: five points give 0-1-2, 1-2-3 and 2-3-4.
        for (size_t i = 0; i + 2 < points.size(); ++i) {
            WT_TRY(write_triangle(points.subspan(i, 3), colors().subspan(i, 3), file));
        }
        return WT_Result::Success;
    });
}

// Of every triangle but the first, only the last pass brings a new vertex.
WT_Result WT_XAML_Gouraud_Polytriangle::addPoint(WT_Point_Double vertex, WT_Color_RGBA color, WT_XAML_File& file) {
    if (has_all_points()) return WT_Result::Internal_Error;
    // Calls 1 to 3 bring vertices 0, 1 and 2. Calls 4 to 6 bring 1, 2 and 3, of which only the
    // last, with `m_pass` at 2, is new.
    if (count() < 3 || m_pass == 2) store(vertex, color, file);
    m_pass = (m_pass + 1) % 3;
    return WT_Result::Success;
}

WT_Result WT_XAML_Gouraud_Polyline::write(WT_XAML_File& file) const {
    return write_shape(*this, file, line_needs, false, [&](Page_Points points) -> WT_Result {
        const bool closed = file.wanted().delineate().value() && points.size() > 2;
        for (size_t i = 0; i + 1 < points.size(); ++i) {
            XamlPath path = path_through(points.subspan(i, 2), closed, file);
            path.get<attr::Stroke>() = XamlLinearGradientBrush{points[i], points[i + 1], colors()[i], colors()[i + 1]};
            path.get<attr::StrokeDashArray>() = {1, 0};
            path.get<attr::StrokeDashOffset>() = -2;
            WT_TRY(file.write_path(path));
        }
        return WT_Result::Success;
    });
}

WT_Result WT_XAML_Gouraud_Polyline::addPoint(WT_Point_Double from, WT_Point_Double to, WT_Color_RGBA from_color,
                                             WT_Color_RGBA to_color, WT_XAML_File& file) {
    if (has_all_points()) return WT_Result::Internal_Error;
    // Later segments start where the one before ended, so `from` counts only in the first call.
    if (count() == 0) store(from, from_color, file);
    store(to, to_color, file);
    return WT_Result::Success;
}
