#pragma once

// Triangles and their neighbours. Triangle t has the corners 3t, 3t + 1 and 3t + 2. A corner also stands for the edge
// from it to the next corner, and its mate is the corner of the neighbour that runs the same edge the other way.

#include <cstddef>
#include <cstdint>
#include <vector>

namespace w3d::edgebreaker {

// No corner, vertex or point.
constexpr int32_t none = -1;

constexpr int32_t next(int32_t corner) { return corner % 3 == 2 ? corner - 2 : corner + 1; }
constexpr int32_t previous(int32_t corner) { return corner % 3 == 0 ? corner + 2 : corner - 1; }

class corner_table {
public:
    int32_t size() const { return int32_t(m_corners.size()); }
    void reserve(size_t triangles) { m_corners.reserve(3 * triangles); }

    int32_t vertex(int32_t corner) const { return m_corners[corner].vertex; }
    int32_t mate(int32_t corner) const { return m_corners[corner].mate; }
    void set_vertex(int32_t corner, int32_t vertex) { m_corners[corner].vertex = vertex; }

    // Gives the first corner of the new triangle, which has no neighbours.
    int32_t add_triangle(int32_t a, int32_t b, int32_t c) {
        for (const int32_t vertex : {a, b, c}) m_corners.push_back({vertex, none});
        return size() - 3;
    }

    // Makes two corners mates. `other` may be none.
    void join(int32_t corner, int32_t other) {
        m_corners[corner].mate = other;
        if (other != none) m_corners[other].mate = corner;
    }

    // Parts a corner from its mate, if it has one.
    void cut(int32_t corner) {
        if (mate(corner) != none) m_corners[mate(corner)].mate = none;
        m_corners[corner].mate = none;
    }

private:
    struct Corner {
        int32_t vertex, mate;
    };

    std::vector<Corner> m_corners;
};

}  // namespace w3d::edgebreaker
