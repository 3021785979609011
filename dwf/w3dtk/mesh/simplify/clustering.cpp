#include "dwf/w3dtk/mesh/simplify/clustering.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>

#include "dwf/w3dtk/mesh/face_list.h"
#include "dwf/w3dtk/mesh/simplify/quadric.h"

namespace w3d {
namespace {

// Three coordinates of this many bits make one 64-bit key.
constexpr int max_bits = 21;
constexpr int32_t max_resolution = 1 << max_bits;

// Moves bit k to bit 3k.
uint64_t spread_bits(uint64_t bits) {
    bits = (bits | bits << 32) & 0x001F00000000FFFF;
    bits = (bits | bits << 16) & 0x001F0000FF0000FF;
    bits = (bits | bits << 8) & 0x100F00F00F00F00F;
    bits = (bits | bits << 4) & 0x10C30C30C30C30C3;
    return (bits | bits << 2) & 0x1249249249249249;
}

class cluster_grid {
public:
    cluster_grid(const BoundingBox& box, int32_t resolution) : m_last(std::clamp(resolution, 1, max_resolution) - 1) {
        for (size_t axis = 0; axis < 3; ++axis) {
            m_min[axis] = float(box.min[axis]);
            const float extent = float(box.max[axis]) - m_min[axis];
            m_scales[axis] = extent > 0 ? float(m_last) / extent : 0;
        }
    }

    // The bits of the cell's coordinates, interleaved: without its lowest three it is the key in a grid half as fine.
    uint64_t key_of(const Vector3& point) const {
        return spread_bits(cell_of(point, 0)) << 2 | spread_bits(cell_of(point, 1)) << 1 |
               spread_bits(cell_of(point, 2));
    }

    BoundingBox cell_around(const Vector3& point) const {
        const auto bound = [&](size_t axis, int side) {
            return m_min[axis] + (m_scales[axis] > 0 ? (cell_of(point, axis) + side) / double(m_scales[axis]) : 0);
        };
        return {{bound(0, 0), bound(1, 0), bound(2, 0)}, {bound(0, 1), bound(1, 1), bound(2, 1)}};
    }

private:
    int32_t cell_of(const Vector3& point, size_t axis) const {
        const float place = (float(point[axis]) - m_min[axis]) * m_scales[axis];
        return place > 0 ? int32_t(std::min(place, float(m_last))) : 0;
    }

    int32_t m_last;
    std::array<float, 3> m_min, m_scales;
};

struct PointInCell {
    uint64_t key;
    int32_t point;
};

// In the order of their cells, and within a cell in their own.
std::vector<PointInCell> sort_into_cells(std::span<const float> points, const cluster_grid& grid) {
    std::vector<PointInCell> sorted(points.size() / 3);
    for (size_t i = 0; i < sorted.size(); ++i) sorted[i] = {grid.key_of(point_at(points, i)), int32_t(i)};
    std::ranges::stable_sort(sorted, {}, &PointInCell::key);
    return sorted;
}

// Entry b is the number of cells that hold a point in a grid of 2^b cells along each axis, for b from 0 to `bits`.
std::vector<size_t> count_occupied_cells(std::span<const float> points, const BoundingBox& box, int bits) {
    const std::vector<PointInCell> sorted = sort_into_cells(points, cluster_grid(box, 1 << bits));
    std::vector<size_t> counts(bits + 1);
    counts[0] = 1;
    // Two neighbours in that order are apart in all grids from the one that sees their highest differing bit.
    for (size_t i = 1; i < sorted.size(); ++i)
        if (const uint64_t difference = sorted[i - 1].key ^ sorted[i].key)
            ++counts[bits - (std::bit_width(difference) - 1) / 3];
    std::partial_sum(counts.begin(), counts.end(), counts.begin());
    return counts;
}

struct cluster_cell {
    int32_t first_point;
    lod_quadric quadric = {};
};

// Makes the cells, and fills `vertex_map` with the cell of each point.
std::vector<cluster_cell> make_cells(std::span<const float> points, const cluster_grid& grid,
                                     std::vector<int32_t>& vertex_map) {
    const std::vector<PointInCell> sorted = sort_into_cells(points, grid);
    // For now each point is mapped to the first of its cell.
    vertex_map.resize(sorted.size());
    size_t cell_count = 0;
    for (size_t i = 0; i < sorted.size(); ++i) {
        const bool first = i == 0 || sorted[i].key != sorted[i - 1].key;
        vertex_map[sorted[i].point] = first ? sorted[i].point : vertex_map[sorted[i - 1].point];
        cell_count += first;
    }
    std::vector<cluster_cell> cells;
    cells.reserve(cell_count);
    for (int32_t point = 0; point < int32_t(vertex_map.size()); ++point) {
        const int32_t first = vertex_map[point];
        vertex_map[point] = first == point ? int32_t(cells.size()) : vertex_map[first];
        if (first == point) cells.push_back({point});
    }
    return cells;
}

}  // namespace

int32_t estimate_cluster_resolution(std::span<const float> points, const BoundingBox& box, float ratio) {
    const size_t wanted = share_of(points.size() / 3, ratio);
    if (wanted <= 1) return 1;
    int bits = std::clamp(int(1.75 * std::log(wanted) - 6), 2, max_bits);
    const std::vector<size_t> counts = count_occupied_cells(points, box, bits);
    // For a large shell that first guess gives nearly every point a cell of its own, which tells nothing.
    while (counts[bits - 1] >= wanted) --bits;

    // The count grows as a power of the resolution; two grids tell which.
    const double fine = double(counts[bits]), coarse = double(counts[bits - 1]);
    const double doublings = fine > coarse ? std::log(double(wanted) / coarse) / std::log(fine / coarse) : 1;
    const double resolution = std::max(std::exp2(bits - 1 + doublings) + 1, std::cbrt(wanted));
    return int32_t(std::min<double>(resolution, max_resolution));
}

lod_result cluster_vertices(std::span<const float> points, std::span<const int32_t> faces, const BoundingBox& box,
                            int32_t resolution) {
    const cluster_grid grid(box, resolution);
    lod_result level;
    std::vector<cluster_cell> cells = make_cells(points, grid, level.vertex_map);

    level.faces.reserve(faces.size());
    FaceList(faces, points.size() / 3).for_each_run([&](const Run& run) {
        const Loop at = run.indices;
        if (run.negative || at.size() < 3) return;
        const Corners corners{point_at(points, at[0]), point_at(points, at[1]), point_at(points, at[2])};
        const lod_quadric plane(raw_normal(corners), corners[0], 0);
        for (const int32_t index : at) cells[level.vertex_map[index]].quadric += plane;
        append_merged_run(run, level.vertex_map, level.faces);
    });
    level.faces.shrink_to_fit();

    level.point_count = cells.size();
    level.points.reserve(3 * cells.size());
    for (const cluster_cell& cell : cells) {
        const Vector3 first = point_at(points, cell.first_point);
        const std::optional<Vector3> optimum = cell.quadric.optimum();
        const auto [x, y, z] = optimum && grid.cell_around(first).contains(*optimum) ? *optimum : first;
        level.points.insert(level.points.end(), {float(x), float(y), float(z)});
    }
    return level;
}

std::vector<lod_result> simplify_by_clustering(std::span<const float> points, std::span<const int32_t> faces,
                                               float ratio, int level_count) {
    const BoundingBox box = bounding_box(points);
    std::vector<lod_result> levels(std::max(level_count, 1));
    for (lod_result& level : levels) {
        level = cluster_vertices(points, faces, box, estimate_cluster_resolution(points, box, ratio));
        points = level.points;
        faces = level.faces;
    }
    return levels;
}

}  // namespace w3d
