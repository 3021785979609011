#pragma once

// The angle of a text: tenths of a degree in the kernel, and 65,536ths of a turn in a file. Both ways round to the
// nearest, so that a text stays where it is however often its drawing is saved.

#include <cmath>
#include <cstdint>

#include "dwf/duzizu/drawables/ellipse.h"

namespace dwffilter {

// From 0 to 3599.
inline int32_t EscapementOf(double degrees) {
    const double tenths = std::round(10 * degrees);
    return static_cast<int32_t>(tenths - 3600 * std::floor(tenths / 3600));
}

inline uint16_t RotationOf(int32_t escapement) {
    return static_cast<uint16_t>(std::lround(escapement * (WT_Ellipse::full_turn / 3600.0)));
}

}  // namespace dwffilter
