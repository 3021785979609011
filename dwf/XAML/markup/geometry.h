#pragma once

// The value of a "Data" or "Clip" attribute: a list of figures.
//
// A geometry is either built and written, and then holds page coordinates, or parsed and looked at, and then holds
// logical ones. All points lie in one array, so that a Path of a million figures costs a few allocations.

#include <span>
#include <string>
#include <vector>

#include "dwf/XAML/page_transform.h"

class WT_Ellipse;

// An arc or a whole ellipse. The text tells a reader only the radii and the tilt.
struct XamlArcSegment {
    int32_t majorRadius = 0, minorRadius = 0;
    float tilt = 0, start = 0, end = 0;  // radians, counter-clockwise
    WT_Point_Double center = {};
    bool filled = false, full = false;
};

struct XamlPathFigure {
    uint32_t first = 0;  // its first point, or its arc
    uint32_t count = 0;  // of its points, without the one that closing repeats
    bool closed = false;

    bool is_arc() const { return count == 0; }
};

class XamlPathGeometry {
public:
    // No points make no figure.
    void add_polyline(std::span<const WT_Point_Double> page_points, bool closed = false);
    void add_polyline(std::span<const WT_Logical_Point> points, const xaml::Page_Transform& page, bool closed = false);
    // A filled arc is a pie slice.
    void add_arc(const WT_Ellipse& ellipse, bool filled, const xaml::Page_Transform& page);
    void append(const XamlPathGeometry& other);
    // Keeps the memory.
    void clear();

    // Whether the boxes around two built geometries have more than an edge in common.
    bool overlaps(const XamlPathGeometry& other) const { return m_box.overlaps(other.m_box); }

    bool empty() const { return m_figures.empty(); }
    size_t point_count() const { return m_points.size() + m_arcs.size(); }
    std::span<const XamlPathFigure> figures() const { return m_figures; }
    // None for an arc. A parsed polyline has at least two.
    std::span<const WT_Point_Double> points(const XamlPathFigure& figure) const {
        return {figure.is_arc() ? nullptr : &m_points[figure.first], figure.count};
    }
    // Whether areas are filled wherever the figures run round them, as the text may ask, and not only where they do so
    // an odd number of times.
    bool is_winding() const { return m_is_winding; }
    // Whether one of its areas may lie over a part of another, as a hole does. REQUIRES: it was parsed.
    bool may_overlap_itself() const;
    // REQUIRES: figure.is_arc().
    const XamlArcSegment& arc(const XamlPathFigure& figure) const { return m_arcs[figure.first]; }

    // Appends the text.
    void serialize(std::string& text) const;

    // Appends the figures of the text; those before an error stay. A pie slice gives a polyline and an arc, a whole
    // ellipse two arcs, and a curve its chord. `Internal_Error` for half a point; `Corrupt_Data` for a close
    // before any figure; `Out_Of_Memory` when the figures take more than the room that was set.
    WT_Result parse(std::string_view text, const xaml::Page_Transform& page);
    void set_room(size_t bytes) { m_room = bytes; }
    size_t bytes() const {
        return std::span(m_points).size_bytes() + std::span(m_figures).size_bytes() + std::span(m_arcs).size_bytes();
    }

    // Geometries never count as the same, unless there is nothing in them.
    bool operator==(const XamlPathGeometry& other) const { return empty() && other.empty(); }

private:
    class Parser;

    struct Box {
        static constexpr double far = std::numeric_limits<double>::infinity();
        WT_Point_Double min{far, far}, max{-far, -far};

        void add(const Box& other);
        bool overlaps(const Box& other) const;
    };

    void add_figure_from(size_t first_point, bool closed);
    void add_figure(const XamlArcSegment& arc);

    std::vector<XamlPathFigure> m_figures;
    std::vector<WT_Point_Double> m_points;
    std::vector<XamlArcSegment> m_arcs;
    Box m_box;
    size_t m_room = SIZE_MAX;
    bool m_is_winding = false;
};
