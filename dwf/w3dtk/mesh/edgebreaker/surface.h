#pragma once

// The triangles of a shell, made into what the ops can describe: a surface on which every edge has one or two triangles
// and every vertex one fan of them, and each connected piece at most one boundary. To that end edges are cut, vertices
// split, and holes closed by a fan around a dummy vertex.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "dwf/w3dtk/mesh/edgebreaker/corner_table.h"
#include "dwf/w3dtk/mesh/face_list.h"

namespace w3d::edgebreaker {

class Surface {
public:
    // Gives nothing if the triangles share too few points to gain from compression, or if a point has a closed fan and
    // another one. REQUIRES: a sound list without negative runs.
    static std::optional<Surface> build(std::span<const int32_t> faces, FaceForm form, size_t point_count,
                                        size_t vertex_capacity);

    const corner_table& corners() const { return m_corners; }
    size_t vertex_count() const { return m_points.size(); }

    // The point that stands at a corner; none for a dummy.
    int32_t point_at(int32_t corner) const { return m_points[m_corners.vertex(corner)]; }

    // A corner on each boundary that was left open.
    const std::vector<int32_t>& boundaries() const { return m_boundaries; }

    // REQUIRES: the corner has no mate.
    int32_t next_on_boundary(int32_t corner) const;

    // Whether the triangles came as strips that are worth recording.
    bool keeps_strips() const { return m_keeps_strips; }

    // The number of vertices in the strip that starts with this triangle, or 0.
    int32_t strip_size(size_t triangle) const { return triangle < m_strip_sizes.size() ? m_strip_sizes[triangle] : 0; }

    // Gives a closed piece a boundary of four edges, by cutting this corner's edge and the next.
    void slit(int32_t corner);

    // Cuts an edge. The vertices are not right again before close_all_boundaries().
    void cut(int32_t corner) { m_corners.cut(corner); }

    void close_all_boundaries();

private:
    explicit Surface(size_t point_count);

    void add_run(Loop run, FaceForm form);
    size_t shared_vertex_count() const;
    void find_mates();
    bool separate_fans();
    void find_boundaries();
    void leave_one_boundary_per_piece();
    void close(int32_t boundary);
    int32_t add_vertex(int32_t point);

    corner_table m_corners;
    std::vector<int32_t> m_points;  // For each vertex.
    std::vector<int32_t> m_boundaries;
    std::vector<int32_t> m_strip_sizes;
    bool m_keeps_strips = false;
};

}  // namespace w3d::edgebreaker
