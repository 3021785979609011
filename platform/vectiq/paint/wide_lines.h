#pragma once

// Smooth lines wider than a pixel. With round ends and joints such a line is just the pixels near its polyline, which
// are several times quicker to find than the polygon around it is to fill.

#include <span>

#include "platform/vectiq/paint/coverage.h"

namespace vectiq {

// REQUIRES: there is a point, and 1 < width <= limits::kWidestPen.
void markWideLine(Coverage& coverage, std::span<const Point> polyline, double width);

}  // namespace vectiq
