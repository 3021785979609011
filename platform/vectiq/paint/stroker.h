#pragma once

// Draws polylines with a pen: cuts them into its dashes and hands those to the road for its width.

#include <span>
#include <vector>

#include "platform/vectiq/paint/coverage.h"
#include "platform/vectiq/paint/thin_lines.h"

namespace vectiq {

struct Stroke {
    Pixel color;
    double width;  // pixels; one up to 1 is the thinnest line
    int style = VECTIQ_PEN_SOLID;
};

class Stroker {
public:
    Stroker(Canvas& canvas, Coverage& coverage) : m_coverage(coverage), m_thin(canvas) {}

    // An unknown style is solid. REQUIRES: there is a point, and for a wide pen nothing is marked in the coverage.
    void draw(std::span<const Point> polyline, Stroke stroke);

private:
    void drawSolid(std::span<const Point> polyline, const Stroke& stroke);
    void drawDashed(std::span<const Point> polyline, const Stroke& stroke, std::span<const double> pattern);
    void endDash(const Stroke& stroke);

    Coverage& m_coverage;
    ThinLines m_thin;
    std::vector<Point> m_dash;
};

}  // namespace vectiq
