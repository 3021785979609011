#pragma once

// What both simplifiers give back.

#include <cstddef>
#include <cstdint>
#include <vector>

namespace w3d {

// One level of detail of a shell.
struct lod_result {
    std::vector<float> points;        // x, y, z. Empty where the faces index the points of the input.
    size_t point_count = 0;           // The points that the level has left, its own or not.
    std::vector<int32_t> faces;       // A face list of polygons without holes.
    std::vector<int32_t> vertex_map;  // For each point of the input, the one that stands for it. Not always made.
};

// `ratio` of `count`, rounded down and kept between 0 and `count`.
inline size_t share_of(size_t count, float ratio) {
    const float share = float(count) * ratio;
    return share >= float(count) ? count : share > 0 ? size_t(share) : 0;
}

}  // namespace w3d
