/*
 * Turns lines, areas, markers and ellipses into Path markup, and announces some of them by an
 * element in the side file. Each write() lets begin_path() bring the attributes into force and
 * copy them to the Path, with the figures added before or after that. The Path then goes to the
 * file, which may merge it or hold it back, or is written at once, as areas with several hatch
 * families need. The element, where a class has one, comes after its Path.
 */
#include "dwf/XAML/drawables/shapes.h"

#include "dwf/XAML/markup/elements.h"
#include "dwf/XAML/rendition.h"
#include "dwf/duzizu/drawables/needs.h"

using namespace xaml;
using w2d::Outgoing_Points;

namespace {

using Points = std::span<const WT_Logical_Point>;

// A Path has the attributes of both lines and areas, whichever it is.
constexpr uint32_t path_needs = w2d::needs::polyline | w2d::needs::area | WT_Rendition::Color_Map_Bit;

// Brings the attributes up to date, and gives them to a Path without figures.
WT_Result begin_path(XamlPath& path, WT_XAML_File& file, bool filled) {
    // The sync has to come first, because the next lines copy what is in force.
    WT_TRY(file.sync(path_needs, filled));
    file.in_force().providePathAttributes(path, file.page_transform());
    return convey_color(file, !path.get<attr::Fill>().resource());
}

WT_Result begin_path(XamlPath& path, WT_XAML_File& file, bool filled, Points points, bool closed) {
    path.get<attr::Data>().add_polyline(points, file.page_transform(), closed);
    return begin_path(path, file, filled);
}

// A brush has one family of lines, so the area is painted again for each further one. These Paths have no name.
WT_Result write_with_all_hatches(XamlPath& path, std::string name, WT_XAML_File& file) {
    path.get<attr::Name>() = std::move(name);
    WT_TRY(file.write_path(path));
    path.get<attr::Name>().clear();
    // Starts at 1, since the first Path went out with the brush from begin_path(). With no family
    // or a single one nothing is repeated.
    for (size_t index = 1; index < file.in_force().shown_hatches(); ++index) {
        path.get<attr::Fill>() = file.in_force().hatch_brush(index);
        WT_TRY(file.write_path(path));
    }
    return WT_Result::Success;
}

std::vector<WT_Logical_Point> outline_of(Points strip) {
    // Reordering a, b, c, a would give b, a, c, a, which encloses nothing, so a single triangle
    // keeps its order.
    if (is_one_triangle(strip)) return {strip.begin(), strip.end()};
    std::vector<WT_Logical_Point> outline(strip.size());
    // Five points p0 to p4 go to the places 4, 0, 3, 1 and 2, so the outline reads p1, p3, p4, p2,
    // p0.
    for (size_t i = 0; i < strip.size(); ++i) outline[place_in_outline(i, strip.size())] = strip[i];
    return outline;
}

}  // namespace

void xaml::add_contours(XamlPathGeometry& geometry, const WT_Contour_Set& contours, const WT_XAML_File& file) {
    WT_Contour_Set outgoing(contours, false);
    // Works on a copy, so the caller's set keeps its own coordinates.
    if (file.options.apply_transform) outgoing.transform(file.options.transform);
    Points rest = outgoing.points();
    for (const int32_t count : outgoing.counts()) {
        // The points of all contours lie one after another, and each count cuts its share off the
        // front. The counts must not add up to more than there are points.
        geometry.add_polyline(rest.first(count), file.page_transform());
        rest = rest.subspan(count);
    }
}

WT_Result WT_XAML_Polyline::write(WT_XAML_File& file) const {
    if (count() == 0) return WT_Result::Success;
    // Closing takes at least three points; a line of two stays open even with the delineation on.
    const bool closed = file.wanted().delineate().delineate() && count() > 2;
    XamlPath path;
    WT_TRY(begin_path(path, file, false, Outgoing_Points(file, *this).points(), closed));
    return file.merge_or_delay_drawable(std::move(path));
}

// Never merged: a reader gives all figures of a filled Path to the objects that are announced for it.
WT_Result WT_XAML_Polytriangle::write(WT_XAML_File& file) const {
    if (count() < 3) return WT_Result::Success;
    XamlPath path;
    WT_TRY(begin_path(path, file, true, outline_of(Outgoing_Points(file, *this).points()), false));
    return write_with_all_hatches(path, file.take_name(), file);
}

WT_Result WT_XAML_Polygon::write(WT_XAML_File& file) const {
    const Outgoing_Points outgoing(file, *this);
    const WT_Logical_Point origin;
    const bool filled = count() > 2;
    XamlPath path;
    // A polygon without points still gets a figure, of one default point, so that its element has
    // something to belong to. The span refers to `outgoing` or `origin`, and both live until the
    // figure is added.
    WT_TRY(begin_path(path, file, filled, count() > 0 ? outgoing.points() : Points(&origin, 1), true));
    // Several Paths for one polygon are held together by a Canvas. A single one can go the usual
    // way and be merged.
    if (filled && file.in_force().shown_hatches() > 1) {
        WT_TRY(file.write_canvas({}, [&] { return write_with_all_hatches(path, {}, file); }));
    } else {
        WT_TRY(file.merge_or_delay_drawable(std::move(path)));
    }
    return write_element(file);
}

WT_Result WT_XAML_Polymarker::write(WT_XAML_File& file) const {
    if (count() == 0) return WT_Result::Success;
    // begin_path() asks for an unfilled Path, so the fill is read before it and asked for again
    // afterwards; later drawables would otherwise lose it.
    const bool was_filled = file.in_force().fill().fill();
    XamlPath path;
    WT_TRY(begin_path(path, file, false));
    file.wanted_rendition().fill().set(was_filled);

    const double length = file.page_transform().transformLength(file.in_force().line_weight().weight());
    // The dash is as long as the line weight on the page, or 1 if that is 0. A length of 4 at (10,
    // 20) runs from (8, 20) to (12, 20).
    const double half = (length > 0 ? length : 1) / 2;
    const Outgoing_Points outgoing(file, *this);
    for (const WT_Logical_Point point : outgoing.points()) {
        const auto [x, y] = file.page_transform().transformToXaml(point);
        const WT_Point_Double dash[] = {{x - half, y}, {x + half, y}};
        // These ends are page coordinates already, so no page transform is passed.
        path.get<attr::Data>().add_polyline(dash, true);
    }
    WT_TRY(file.write_canvas({}, [&] { return file.write_path(path); }));
    return write_element(file);
}

WT_Result WT_XAML_Contour_Set::write(WT_XAML_File& file) const {
    if (total_points() == 0) return WT_Result::Success;
    XamlPath path;
    WT_TRY(begin_path(path, file, true));
    add_contours(path.get<attr::Data>(), *this, file);
    WT_TRY(write_with_all_hatches(path, file.take_name(), file));
    return write_element(file);
}

WT_Result WT_XAML_Contour_Set::write_content(WT_XAML_File& file) const {
    // Contours without points are not counted, as they have no figure: counts of 4, 0 and 3 give
    // "Contours" 2 and "Count" 7.
    write_value(file.w2x(), "Contours", contour_count() - std::ranges::count(counts(), 0));
    write_value(file.w2x(), "Count", total_points());
    return WT_Result::Success;
}

WT_Result WT_XAML_Contour_Set::parseAttributeList(const Attribute_Map& map, WT_XAML_File&) {
    // A missing "Contours" becomes -1 and is refused like a negative one. "Count" has to be
    // present, but its value is not used.
    m_announced = value_of<int32_t>(map, "Contours", -1);
    return m_announced >= 0 && map.find("Count") ? WT_Result::Success : WT_Result::Corrupt_Data;
}

template <class Self, class Plain>
WT_Result Ellipse<Self, Plain>::write(WT_XAML_File& file) const {
    constexpr bool filled = std::same_as<Plain, WT_Filled_Ellipse>;
    // The Path and the element are both written from this transformed copy, so that the centre and
    // angles of the one fit the radii of the other.
    Self outgoing(this->self());
    if (file.options.apply_transform) outgoing.transform(file.options.transform);
    XamlPath path;
    WT_TRY(begin_path(path, file, filled));
    path.get<attr::Data>().add_arc(outgoing, filled, file.page_transform());
    if (filled && file.in_force().shown_hatches() > 1) {
        WT_TRY(write_with_all_hatches(path, file.take_name(), file));
    } else {
        WT_TRY(file.merge_or_delay_drawable(std::move(path)));
    }
    return outgoing.write_element(file);
}

// write() is defined in this file and not in the header, so both classes have to be instantiated
// here for others to link.
template class xaml::Ellipse<WT_XAML_Outline_Ellipse, WT_Outline_Ellipse>;
template class xaml::Ellipse<WT_XAML_Filled_Ellipse, WT_Filled_Ellipse>;
