#pragma once

// From drawing units to the pixels of a canvas. Whatever goes in, the results are finite, and so are their products.

#include "platform/vectiq/geometry.h"
#include "platform/vectiq/limits.h"

namespace vectiq {

struct View {
    Point at(Point position) const { return pixelCenter + step(position - center); }
    Point step(Point step) const { return {held(step.x * scale), held(-step.y * scale)}; }
    Frame at(const Frame& frame) const { return {at(frame.origin), step(frame.xStep), step(frame.yStep)}; }

    // Written so that a NaN, too, ends at a limit.
    static double held(double pixels) {
        return std::min(limits::kFarthestPixel, std::max(-limits::kFarthestPixel, pixels));
    }

    Point center;
    Point pixelCenter;
    double scale;
};

}  // namespace vectiq
