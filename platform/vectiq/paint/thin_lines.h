#pragma once

// Smooth lines one pixel wide, straight into the canvas. Most of a drawing is made of them.

#include <span>
#include <vector>

#include "platform/vectiq/paint/canvas.h"

namespace vectiq {

class ThinLines {
public:
    explicit ThinLines(Canvas& canvas) : m_canvas(canvas) {}

    // A polyline without length shows as a dot. REQUIRES: there is a point.
    void draw(std::span<const Point> polyline, Pixel color);

private:
    void keepDistinctPoints(std::span<const Point> polyline);
    void drawPiece(Point from, Point to, bool capFrom, bool capTo, Ink ink);

    Canvas& m_canvas;
    std::vector<Point> m_points;
};

}  // namespace vectiq
