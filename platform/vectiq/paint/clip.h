#pragma once

// Cuts lines and polygons to a box. What comes out lies within the box, however far away the points were.

#include <span>
#include <vector>

#include "platform/vectiq/geometry.h"

namespace vectiq {

// Moves the ends of a line into the box. False when no part of it lies there.
bool clipLine(const Box& box, Point& from, Point& to);

// Within the box, the result winds round every point as often as `corners` does.
std::vector<Point> clipPolygon(const Box& box, std::span<const Point> corners);

}  // namespace vectiq
