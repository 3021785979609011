#pragma once

// The lines of a shape as figures of straight and curved pieces. Every figure begins with a move, and every curve has
// its three points.

#include <vector>

#include "platform/vectiq/shape.h"

namespace vectiq {

class Path {
public:
    // Replaces the figures by those of `shape`; texts and images have none. Keeps its memory for the next shape.
    void trace(const Shape& shape);

    const std::vector<Point>& points() const { return m_points; }
    const std::vector<uint8_t>& pointTypes() const { return m_types; }

    // Calls moveTo(Point), lineTo(Point), curveTo(Curve) and close().
    template <class Follower>
    void replay(Follower& follower) const {
        for (size_t i = 0; i < m_points.size(); ++i) {
            switch (m_types[i] & ~VECTIQ_CLOSE_FIGURE) {
                case VECTIQ_MOVE_TO: follower.moveTo(m_points[i]); break;
                case VECTIQ_LINE_TO: follower.lineTo(m_points[i]); break;
                default: follower.curveTo({m_points[i - 1], m_points[i], m_points[i + 1], m_points[i + 2]}); i += 2;
            }
            if (m_types[i] & VECTIQ_CLOSE_FIGURE) follower.close();
        }
    }

    // Around the curves themselves, not their control points.
    Box bounds() const;

private:
    void add(uint8_t type, std::span<const Point> points);
    void add(uint8_t type, Point point) { add(type, {&point, 1}); }
    void addPolyline(std::span<const Point> points);
    void addArc(Point center, const Arc& arc);
    void addRound(int type, Point center, Arc arc);
    void addTyped(std::span<const Point> points, std::span<const uint8_t> types);
    void close();

    std::vector<Point> m_points;
    std::vector<uint8_t> m_types;
};

// Around a shape of any type, without the width of its pen.
Box boundsOf(const Shape& shape, Path& scratch);

}  // namespace vectiq
