#pragma once

// Areas much thinner than a pixel. Cairo looks at 15 lines in each, and would leave gaps in them.

#include <span>

#include "platform/vectiq/paint/coverage.h"

namespace vectiq {

// On average, in pixels. The two differ where an outline crosses itself or leads to islands.
struct Thickness {
    double least, most;
};

// REQUIRES: the outline ends with its first point, here and below.
Thickness thicknessOf(std::span<const Point> outline);

// Not so for an outline that crosses itself around a larger area. Only what is not thin must be filled.
inline bool isThin(Thickness thickness) { return thickness.most <= 0.25; }

// Marks the outline of an area that is thin at least in part, with as much ink as the area has if it is thin, and next
// to none otherwise. Does nothing for others. REQUIRES: the thickness is that of the outline.
void markThinArea(Coverage& coverage, std::span<const Point> outline, Thickness thickness);

}  // namespace vectiq
