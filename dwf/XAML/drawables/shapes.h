#pragma once

// The drawables that are the geometry of a Path. An element of the side file, where a class has one, tells a reader
// which object a figure belongs to; the conversion completes the object from it.

#include "dwf/XAML/object.h"
#include "dwf/duzizu/drawables/contour_set.h"
#include "dwf/duzizu/drawables/ellipse.h"
#include "dwf/duzizu/drawables/polyline.h"
#include "dwf/duzizu/drawables/polytriangle.h"

class XamlPathGeometry;

namespace xaml {

// Three points, or four of which the last repeats the first. Such a strip is its own outline.
inline bool is_one_triangle(std::span<const WT_Logical_Point> points) {
    return points.size() == 3 || (points.size() == 4 && points.front() == points.back());
}
// The outline of any other runs up along the odd points, and back down along the even ones.
constexpr size_t place_in_outline(size_t index, size_t count) { return index % 2 ? index / 2 : count - 1 - index / 2; }

// A figure for each contour that has points, behind the file's transform.
void add_contours(XamlPathGeometry& geometry, const WT_Contour_Set& contours, const WT_XAML_File& file);

constexpr Element announcing(std::string_view name, bool may_be_empty = false) {
    return {.name = name, .place = Element::Names_Last, .waits_for_page = true, .may_be_empty = may_be_empty};
}

// The Path has the radii and the tilt, the element the centre and the angles.
template <class Self, class Plain>
class Ellipse : public Object<Self, Plain> {
public:
    using Object<Self, Plain>::Object;
    static constexpr std::tuple side_attributes{
        Field{"CenterX", [](const WT_Ellipse& ellipse) { return ellipse.centre().x; },
              [](WT_Ellipse& ellipse, int32_t x) {
                  ellipse.set_centre({x, ellipse.centre().y});
              },
              Required},
        Field{"CenterY", [](const WT_Ellipse& ellipse) { return ellipse.centre().y; },
              [](WT_Ellipse& ellipse, int32_t y) {
                  ellipse.set_centre({ellipse.centre().x, y});
              },
              Required},
        Field{"Start", &WT_Ellipse::start, &WT_Ellipse::set_start, Required},
        Field{"End", &WT_Ellipse::end, &WT_Ellipse::set_end, Required}};

    WT_Result write(WT_XAML_File& file) const;
};

}  // namespace xaml

// A stroked figure that nothing announces. While the delineation is on, it is closed.
class WT_XAML_Polyline : public xaml::Object<WT_XAML_Polyline, WT_Polyline> {
public:
    using Object::Object;

    WT_Result write(WT_XAML_File& file) const;
};

// A filled figure that nothing announces: the outline of the strip. Fewer than three points write nothing.
class WT_XAML_Polytriangle : public xaml::Object<WT_XAML_Polytriangle, WT_Polytriangle> {
public:
    using Object::Object;

    WT_Result write(WT_XAML_File& file) const;
};

// Comes back with its first point once more at the end. One of fewer than three points is stroked.
class WT_XAML_Polygon : public xaml::Object<WT_XAML_Polygon, WT_Polygon> {
public:
    using Object::Object;
    static constexpr xaml::Element element = xaml::announcing("Polygon", true);

    WT_Result write(WT_XAML_File& file) const;
};

// A Canvas with a short dash at each point.
class WT_XAML_Polymarker : public xaml::Object<WT_XAML_Polymarker, WT_Polymarker> {
public:
    using Object::Object;
    static constexpr xaml::Element element = xaml::announcing("Polymarker", true);

    WT_Result write(WT_XAML_File& file) const;
};

// A figure for each contour that has points.
class WT_XAML_Contour_Set : public xaml::Object<WT_XAML_Contour_Set, WT_Contour_Set> {
public:
    using Object::Object;
    static constexpr xaml::Element element = xaml::announcing("Contour_Set");

    WT_Result write(WT_XAML_File& file) const;
    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);

    // How many figures the side file has promised. The set itself is empty until they have come.
    int32_t announced_contours() const { return m_announced; }

private:
    int32_t m_announced = 0;
};

class WT_XAML_Outline_Ellipse : public xaml::Ellipse<WT_XAML_Outline_Ellipse, WT_Outline_Ellipse> {
public:
    using Ellipse::Ellipse;
    static constexpr xaml::Element element = xaml::announcing("Outline_Ellipse");
};

class WT_XAML_Filled_Ellipse : public xaml::Ellipse<WT_XAML_Filled_Ellipse, WT_Filled_Ellipse> {
public:
    using Ellipse::Ellipse;
    static constexpr xaml::Element element = xaml::announcing("Filled_Ellipse");
};
