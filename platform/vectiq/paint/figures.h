#pragma once

// Figures of straight pieces, in pixels: what is stroked and filled in the end.

#include <span>
#include <vector>

#include "platform/vectiq/geometry.h"

namespace vectiq {

class Figures {
public:
    // Keeps its memory.
    void clear() {
        m_points.clear();
        m_starts.clear();
    }

    // REQUIRES: a figure begins with moveTo() and is not continued after close().
    void moveTo(Point point) {
        m_starts.push_back({m_points.size(), false});
        m_points.push_back(point);
    }
    void lineTo(Point point) { m_points.push_back(point); }
    void curveTo(Point first, Point second, Point to);
    void close();

    // A whole closed figure. REQUIRES: there is a corner.
    void addPolygon(std::span<const Point> corners);

    size_t count() const { return m_starts.size(); }
    size_t pointCount() const { return m_points.size(); }
    bool isClosed(size_t figure) const { return m_starts[figure].closed; }
    bool hasClosed() const { return std::ranges::any_of(m_starts, &Start::closed); }
    // A closed figure ends with its first point.
    std::span<const Point> operator[](size_t figure) const {
        const size_t end = figure + 1 < count() ? m_starts[figure + 1].point : m_points.size();
        return std::span(m_points).first(end).subspan(m_starts[figure].point);
    }

private:
    struct Start {
        size_t point;
        bool closed;
    };

    std::vector<Point> m_points;
    std::vector<Start> m_starts;
};

}  // namespace vectiq
