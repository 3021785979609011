#pragma once

// Keeps areas visible that are thinner than a pixel: the walls in an overview, say. What counts is how much all areas
// of the colour cover at a place, since many a shape comes in slices. Strokes as short as those of letters stay faint.

#include <span>
#include <vector>

#include "platform/vectiq/limits.h"
#include "platform/vectiq/paint/canvas.h"
#include "platform/vectiq/paint/figures.h"
#include "platform/vectiq/paint/thin_lines.h"

namespace vectiq {

class FaintAreas {
public:
    explicit FaintAreas(Canvas& canvas) : m_canvas(canvas), m_lines(canvas) {}

    // The outline of an area. REQUIRES: it ends with its first point.
    void watch(std::span<const Point> outline);
    bool isFull() const { return m_edges.size() + m_chain.size() >= limits::kWatchedEdges; }

    // Draws the thinnest line wherever the areas in this colour are thinner than that, and forgets them. They must have
    // been painted, and nothing over them.
    void strengthen(Pixel color);

private:
    struct Edge {
        Point from, to;    // the same for an area smaller than a pixel
        double run;        // the length of the almost straight line to which it belongs
        bool isCollapsed;  // the area may have left no mark
    };

    void watchPiece(std::span<const Point> outline, Point center);
    void finishChain();
    void watchRuns(std::span<const Point> line, bool isCollapsed);
    void findSpeck(Point at, Ink ink);
    void findBars(const Edge& edge, Pixel color);
    void addLine(Point from, Point to);
    bool continuesLatest(Point from) const;

    Canvas& m_canvas;
    ThinLines m_lines;
    std::vector<Edge> m_edges;
    std::vector<Point> m_chain;  // the middles of small areas that follow one another corner to corner
    std::vector<Point> m_piece;  // the corners of the latest of them
    Figures m_found;             // the lines and points to draw
};

}  // namespace vectiq
