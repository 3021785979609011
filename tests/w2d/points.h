#pragma once

// For the tests of drawables.

#include "tests/w2d/streams.h"

inline void PrintTo(WT_Logical_Point point, std::ostream* out) { *out << point.x << ',' << point.y; }
inline void PrintTo(const WT_Logical_Box& box, std::ostream* out) {
    *out << testing::PrintToString(std::pair(box.min, box.max));
}

namespace w2d_test {

using Points = std::vector<WT_Logical_Point>;

Points points_of(const auto& holder) { return {holder.points().begin(), holder.points().end()}; }

template <class Drawable>
Drawable make(const Points& points) {
    return Drawable(static_cast<int32_t>(points.size()), points.data(), true);
}

// Makes a file, or a `Reader` that is given it, apply the transform.
inline auto applying(const WT_Transform& transform) {
    return [transform](WT_File& file) {
        file.options.apply_transform = true;
        file.options.transform = transform;
    };
}

}  // namespace w2d_test
