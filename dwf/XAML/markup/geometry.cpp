/*
 * Collects the figures of a path and turns them into compact path text. Polylines and arcs lie in
 * two arrays, and each figure holds an index into one of them. While figures are built, a box
 * grows around them, which answers whether two geometries may overlap. For the text, one writer
 * goes through the figures in order and carries the current point from each to the next.
 */
#include "dwf/XAML/markup/geometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "dwf/XAML/markup/numbers.h"
#include "dwf/duzizu/drawables/ellipse.h"

namespace {

float radians(uint32_t angle) { return angle * 6.283185308f / WT_Ellipse::full_turn; }

// Writes figures as steps from the current point. Only the first move is absolute.
class Figure_Writer {
public:
    explicit Figure_Writer(std::string& text) : m_text(text) {}

    // REQUIRES: at least one point. A last point that repeats the first becomes a close: (0,0)
    // (10,0) (10,10) (0,0) gives "M0,0h10v10z".
    void write(std::span<const WT_Point_Double> points, bool closed) {
        move_to(points.front());
        // A move alone is no figure to a reader.
        if (points.size() == 1) m_text += "h0";
        for (size_t i = 1; i < points.size(); ++i) {
            const bool last = i + 1 == points.size();
            if (last && points[i] == m_current) {
                m_text += "h0";
            } else if (last && i >= 2 && points[i] == points.front()) {
                closed = true;
            } else {
                line_to(points[i]);
            }
        }
        if (closed) close(points.front());
    }

    void write(const XamlArcSegment& arc) {
        // One arc command cannot end where it began, so a whole ellipse is two halves between the same points.
        constexpr float half_turn = 3.14159f;
        // The angles run counter-clockwise but y grows downwards on the page, hence the minus
        // signs. An arc from 0 to a quarter turn ends at -1.57, straight above the centre, and is
        // drawn with both flags 0.
        const float start = -arc.start, end = arc.full ? start + half_turn : -arc.end;
        const bool large = std::abs(arc.end - arc.start) > std::numbers::pi, clockwise = end > start;
        const bool pie = arc.filled && !arc.full;
        const WT_Point_Double from = point_at(arc, start), to = point_at(arc, end);

        move_to(pie ? arc.center : from);
        if (pie) step_to('l', from);
        arc_to(to, arc, large, clockwise);
        if (pie) close(arc.center);
        if (arc.full) {
            move_to(from);
            // Between the same two points on one ellipse, the other way round is also the other
            // size, so both flags flip together.
            arc_to(to, arc, !large, !clockwise);
        }
    }

private:
    static WT_Point_Double point_at(const XamlArcSegment& arc, float angle) {
        const double x = double(arc.majorRadius) * std::cos(angle), y = double(arc.minorRadius) * std::sin(angle);
        const double cos = std::cos(double(arc.tilt)), sin = std::sin(double(arc.tilt));
        return {arc.center.x + x * cos + y * sin, arc.center.y - x * sin + y * cos};
    }

    void step_to(char command, WT_Point_Double point) {
        m_text += command;
        xaml::append_point(m_text, {point.x - m_current.x, point.y - m_current.y});
        m_current = point;
    }

    void move_to(WT_Point_Double point) {
        step_to(std::exchange(m_move, 'm'), point);
        // The letter must be written again after a move: bare numbers behind "M" would be read as
        // absolute points.
        m_line = 'l';
    }

    void line_to(WT_Point_Double point) {
        const double dx = point.x - m_current.x, dy = point.y - m_current.y;
        // True when both differences are zero or neither is. Otherwise one is zero, and the sum
        // below is the other. From (0,0), the points (3,4) (6,8) (6,10) give "l3,4 3,4v2".
        if ((dx == 0) == (dy == 0)) return step_to(std::exchange(m_line, ' '), point);
        m_text += dx == 0 ? 'v' : 'h';
        xaml::append_coordinate(m_text, dx + dy);
        m_current = point;
        m_line = 'l';
    }

    void arc_to(WT_Point_Double point, const XamlArcSegment& arc, bool large, bool clockwise) {
        m_text += 'a';
        xaml::append_point(m_text, {double(arc.majorRadius), double(arc.minorRadius)});
        m_text += ' ';
        // The text wants degrees, clockwise on the page, while tilt is in radians and
        // counter-clockwise.
        xaml::append_number(m_text, -arc.tilt * (180 / std::numbers::pi), 17);
        m_text += large ? " 1" : " 0";
        m_text += clockwise ? " 1" : " 0";
        step_to(' ', point);
    }

    void close(WT_Point_Double start) {
        m_text += 'z';
        // After a close the reader stands at the start of the figure, and the next relative move
        // counts from there.
        m_current = start;
    }

    std::string& m_text;
    WT_Point_Double m_current;
    char m_move = 'M';
    char m_line = 'l';  // a blank while a run of slanted steps shares one letter
};

}  // namespace

void XamlPathGeometry::Box::add(const Box& other) {
    // An empty box has its minimum at +infinity and its maximum at -infinity, so adding it changes
    // nothing.
    min = {std::min(min.x, other.min.x), std::min(min.y, other.min.y)};
    max = {std::max(max.x, other.max.x), std::max(max.y, other.max.y)};
}

bool XamlPathGeometry::Box::overlaps(const Box& other) const {
    // The comparisons are strict: 0..10 and 10..20 share an edge and do not overlap. An empty box
    // overlaps nothing.
    return min.x < other.max.x && other.min.x < max.x && min.y < other.max.y && other.min.y < max.y;
}

void XamlPathGeometry::add_polyline(std::span<const WT_Point_Double> page_points, bool closed) {
    m_points.insert(m_points.end(), page_points.begin(), page_points.end());
    add_figure_from(m_points.size() - page_points.size(), closed);
}

void XamlPathGeometry::add_polyline(std::span<const WT_Logical_Point> points, const xaml::Page_Transform& page,
                                    bool closed) {
    const size_t first = m_points.size();
    m_points.resize(first + points.size());
    std::ranges::transform(points, m_points.begin() + first, [&](auto point) { return page.transformToXaml(point); });
    add_figure_from(first, closed);
}

void XamlPathGeometry::add_figure_from(size_t first_point, bool closed) {
    const auto points = std::span(m_points).subspan(first_point);
    // A figure with a count of 0 would pass for an arc.
    if (points.empty()) return;
    m_figures.push_back({uint32_t(first_point), uint32_t(points.size()), closed});
    for (const WT_Point_Double point : points) m_box.add({point, point});
}

void XamlPathGeometry::add_arc(const WT_Ellipse& ellipse, bool filled, const xaml::Page_Transform& page) {
    const WT_Point_Double center = page.transformToXaml(ellipse.centre());
    const bool full = ellipse.start() == ellipse.end() % WT_Ellipse::full_turn;
    add_figure({ellipse.major(), ellipse.minor(), radians(ellipse.tilt()), radians(ellipse.start()),
                radians(ellipse.end()), center, filled, full});
    // The larger radius on all sides covers the ellipse at any tilt. Radii 30 and 10 around
    // (100,100) give 70..130 both ways, so the box may be larger than what is drawn.
    const double radius = std::max(std::abs(double(ellipse.major())), std::abs(double(ellipse.minor())));
    m_box.add({{center.x - radius, center.y - radius}, {center.x + radius, center.y + radius}});
}

void XamlPathGeometry::add_figure(const XamlArcSegment& arc) {
    m_arcs.push_back(arc);
    // The count stays 0, which marks an arc. The box is left to the caller, as the parser keeps
    // none.
    m_figures.push_back({.first = uint32_t(m_arcs.size() - 1)});
}

void XamlPathGeometry::append(const XamlPathGeometry& other) {
    // The indices are shifted by the old sizes, so this loop must run before the inserts: with 4
    // points here, a figure that began at 2 begins at 6. REQUIRES: other is not this geometry.
    for (XamlPathFigure figure : other.m_figures) {
        figure.first += figure.is_arc() ? m_arcs.size() : m_points.size();
        m_figures.push_back(figure);
    }
    m_points.insert(m_points.end(), other.m_points.begin(), other.m_points.end());
    m_arcs.insert(m_arcs.end(), other.m_arcs.begin(), other.m_arcs.end());
    m_box.add(other.m_box);
}

void XamlPathGeometry::clear() {
    m_figures.clear();
    m_points.clear();
    m_arcs.clear();
    m_box = {};
    m_is_winding = false;
}

bool XamlPathGeometry::may_overlap_itself() const {
    // The boxes are computed afresh, since parsing does not fill m_box. Each is held against the
    // union of those before it, so the answer may be yes for areas that do not meet: 12..18
    // overlaps the union of 0..10 and 20..30.
    Box before;
    return std::ranges::any_of(m_figures, [&](const XamlPathFigure& figure) {
        // Two points enclose no area. Arcs, with a count of 0, are passed over here too.
        if (figure.count <= 2) return false;
        Box box;
        for (const WT_Point_Double point : points(figure)) box.add({point, point});
        const bool overlaps = before.overlaps(box);
        before.add(box);
        return overlaps;
    });
}

void XamlPathGeometry::serialize(std::string& text) const {
    Figure_Writer writer(text);
    for (const XamlPathFigure& figure : m_figures) {
        if (figure.is_arc()) {
            writer.write(arc(figure));
        } else {
            writer.write(points(figure), figure.closed);
        }
    }
}
