/*
 * Builds a surface of simple fans from a face list that may join triangles in any way. Runs become
 * triangles, corners on the same edge become mates, and vertices where several open fans meet are
 * split. Then all boundaries of a piece but one are closed. Vertices start out as the points
 * themselves, and later ones are only appended, with m_points leading back to the point or to none
 * for a dummy. The steps in build() depend on their order; slit(), cut() and
 * close_all_boundaries() change the finished surface afterwards.
 */
#include "dwf/w3dtk/mesh/edgebreaker/surface.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace w3d::edgebreaker {
namespace {

// More than this share of the vertex capacity must be vertices with several triangles.
constexpr float least_shared_share = 0.2f;

// Calls visit(corners) for each edge, with all corners that run along it either way.
template <class Visit>
void for_each_edge(const corner_table& corners, size_t vertex_count, Visit visit) {
    const auto lower = [&](int32_t corner) { return std::min(corners.vertex(corner), corners.vertex(next(corner))); };
    const auto upper = [&](int32_t corner) { return std::max(corners.vertex(corner), corners.vertex(next(corner))); };

    // A counting sort by the lower vertex leaves only a handful of corners at a time to be sorted by the upper.
    std::vector<int32_t> places(vertex_count + 1), sorted(corners.size());
    // Counting one place further on makes places[v] the start of v's corners after the summing.
    // Scattering then moves it to their end: counts of 2, 0 and 3 give starts 0, 2, 2 and ends 2,
    // 2, 5.
    for (int32_t corner = 0; corner < corners.size(); ++corner) ++places[lower(corner) + 1];
    std::partial_sum(places.begin(), places.end(), places.begin());
    for (int32_t corner = 0; corner < corners.size(); ++corner) sorted[places[lower(corner)]++] = corner;

    auto first = sorted.begin();
    // By now each place is the end of its vertex's corners, and the extra last one gives an empty
    // range.
    for (const int32_t place : places) {
        const auto last = sorted.begin() + place;
        std::ranges::sort(first, last, {}, upper);
        while (first != last) {
            const int32_t vertex = upper(*first);
            const auto others = std::find_if(first + 1, last, [&](int32_t corner) { return upper(corner) != vertex; });
            visit(std::span<const int32_t>(first, others));
            first = others;
        }
    }
}

// Marks all triangles of the piece that has this corner.
void flood(const corner_table& corners, int32_t start, std::vector<uint8_t>& reached) {
    // Triangles are marked when they are put in the list, so none waits twice. A list instead of
    // recursion keeps the call stack flat on large pieces.
    for (std::vector<int32_t> waiting{start}; !waiting.empty();) {
        const int32_t corner = waiting.back();
        waiting.pop_back();
        for (const int32_t mate : {corners.mate(corner), corners.mate(next(corner)), corners.mate(previous(corner))})
            if (mate != none && !std::exchange(reached[mate / 3], true)) waiting.push_back(mate);
    }
}

}  // namespace

Surface::Surface(size_t point_count) : m_points(point_count) { std::iota(m_points.begin(), m_points.end(), 0); }

std::optional<Surface> Surface::build(std::span<const int32_t> faces, FaceForm form, size_t point_count,
                                      size_t vertex_capacity) {
    Surface surface(point_count);
    surface.m_keeps_strips = form == FaceForm::strips;
    surface.m_corners.reserve(faces.size() / 3);  // A third more than a list of triangles has, for the dummies.
    FaceList(faces, point_count, form).for_each_run([&](const Run& run) { surface.add_run(run.indices, form); });
    // With a capacity of 150, 30 shared vertices are too few and 31 are enough. A shell without
    // triangles ends here too.
    if (double(surface.shared_vertex_count()) <= least_shared_share * double(vertex_capacity)) return std::nullopt;

    // Fans are found by following mates, so these come first. Fans must be separated before holes
    // are closed, because closing turns open fans into closed ones, which cannot be split.
    surface.find_mates();
    if (!surface.separate_fans()) return std::nullopt;
    surface.find_boundaries();
    surface.leave_one_boundary_per_piece();
    return surface;
}

void Surface::add_run(Loop run, FaceForm form) {
    if (m_keeps_strips && run.size() >= 3) {
        // Sizes are indexed by a strip's first triangle, so this must run before the triangles are
        // added. After a strip of 5 vertices, the next one of 4 leaves 5, 0, 0, 4.
        m_strip_sizes.resize(m_corners.size() / 3);
        m_strip_sizes.push_back(int32_t(run.size()));
    }
    for (size_t i = 2; i < run.size(); ++i) {
        int32_t a = run[form == FaceForm::strips ? i - 2 : 0], b = run[i - 1];
        // Every other triangle of a strip is turned round so that all face the same way: p q r s
        // gives p q r and then r q s.
        if (form == FaceForm::strips && i % 2 == 1) std::swap(a, b);
        if (a != b && a != run[i] && b != run[i])
            m_corners.add_triangle(a, b, run[i]);
        else
            m_keeps_strips = false;
    }
}

size_t Surface::shared_vertex_count() const {
    std::vector<int32_t> uses(vertex_count());
    for (int32_t corner = 0; corner < m_corners.size(); ++corner) ++uses[m_corners.vertex(corner)];
    return std::ranges::count_if(uses, [](int32_t count) { return count >= 2; });
}

void Surface::find_mates() {
    // These corners are cut only after all edges have been seen, since a later visit could
    // otherwise join their triangles again.
    std::vector<int32_t> crowded;
    for_each_edge(m_corners, vertex_count(), [&](std::span<const int32_t> edge) {
        if (edge.size() > 2)
            crowded.insert(crowded.end(), edge.begin(), edge.end());
        else if (m_corners.vertex(edge.front()) != m_corners.vertex(edge.back()))
            m_corners.join(edge.front(), edge.back());
    });
    // Triangles that crowd on an edge become pieces of their own.
    for (const int32_t corner : crowded) {
        // The crowded edge itself was never joined, so cutting the other two sets the triangle
        // free.
        m_corners.cut(next(corner));
        m_corners.cut(previous(corner));
        m_keeps_strips = false;
    }
}

// Gives every open fan but the first at a vertex a new one. Answers false if a closed fan shares its vertex.
bool Surface::separate_fans() {
    // No room is needed for vertices added below. A fan's starting corner is looked up before the
    // walk renames it, so only old vertices are asked for.
    std::vector<uint8_t> vertex_taken(vertex_count()), in_fan(m_corners.size());
    const auto walk_fan = [&](int32_t corner, int32_t vertex) {
        // The mate of the previous corner starts at the same vertex, so this turns around it. An
        // open fan ends at an edge without a mate, a closed one where it began.
        for (; corner != none && !in_fan[corner]; corner = m_corners.mate(previous(corner))) {
            in_fan[corner] = true;
            m_corners.set_vertex(corner, vertex);
        }
    };
    // An open fan has exactly one corner whose own edge lacks a mate, and walking from there
    // covers all of it. What remains for the second pass is closed.
    for (int32_t corner = 0; corner < m_corners.size(); ++corner) {
        if (m_corners.mate(corner) != none) continue;
        const int32_t vertex = m_corners.vertex(corner);
        walk_fan(corner, std::exchange(vertex_taken[vertex], true) ? add_vertex(m_points[vertex]) : vertex);
    }
    for (int32_t corner = 0; corner < m_corners.size(); ++corner) {
        if (in_fan[corner]) continue;
        if (std::exchange(vertex_taken[m_corners.vertex(corner)], true)) return false;
        walk_fan(corner, m_corners.vertex(corner));
    }
    return true;
}

int32_t Surface::next_on_boundary(int32_t corner) const {
    // Turns around the far end of the edge, from triangle to triangle, until an edge has no mate.
    // The missing mate at the start means that the fan there is open, so the search ends.
    corner = next(corner);
    while (m_corners.mate(corner) != none) corner = next(m_corners.mate(corner));
    return corner;
}

void Surface::find_boundaries() {
    m_boundaries.clear();
    std::vector<bool> found(m_corners.size());
    for (int32_t start = 0; start < m_corners.size(); ++start) {
        if (m_corners.mate(start) != none || found[start]) continue;
        m_boundaries.push_back(start);
        for (int32_t corner = start; !found[corner]; corner = next_on_boundary(corner)) found[corner] = true;
    }
}

// The last boundary of each piece stays open.
void Surface::leave_one_boundary_per_piece() {
    if (m_boundaries.size() < 2) return;
    std::vector<uint8_t> reached(m_corners.size() / 3), stays_open(m_boundaries.size());
    // Going backwards makes the last boundary of a piece the first to claim it. All choices are
    // made before any closing, as the marks cover only the triangles present now.
    for (size_t i = m_boundaries.size(); i-- > 0;) {
        stays_open[i] = !std::exchange(reached[m_boundaries[i] / 3], true);
        if (stays_open[i]) flood(m_corners, m_boundaries[i], reached);
    }
    for (size_t i = 0; const int32_t boundary : std::exchange(m_boundaries, {})) {
        if (stays_open[i++])
            m_boundaries.push_back(boundary);
        else
            close(boundary);
    }
}

void Surface::close_all_boundaries() {
    m_keeps_strips = false;
    separate_fans();  // Cannot fail: cuts make no closed fans.
    // The cuts may have changed, merged or added boundaries, so the old list is of no use. None
    // stays open this time.
    find_boundaries();
    for (const int32_t boundary : std::exchange(m_boundaries, {})) close(boundary);
}

void Surface::close(int32_t boundary) {
    // The whole rim is gathered first, because the joins below take away the missing mates by
    // which it is followed.
    std::vector<int32_t> rim{boundary};
    for (int32_t corner = next_on_boundary(boundary); corner != boundary; corner = next_on_boundary(corner))
        rim.push_back(corner);

    const int32_t dummy = add_vertex(none), first = m_corners.size();
    // For a rim edge v to w the new triangle is w, v, dummy, which runs the edge the other way.
    // Its side v to dummy meets the side dummy to w of the triangle before. With three edges and
    // first = 30, corners 34 and 32 are joined, then 37 and 35, and after the loop 31 and 38.
    for (const int32_t corner : rim) {
        const int32_t added = m_corners.add_triangle(m_corners.vertex(next(corner)), m_corners.vertex(corner), dummy);
        m_corners.join(added, corner);
        if (added != first) m_corners.join(added + 1, added - 1);
    }
    m_corners.join(first + 1, m_corners.size() - 1);
}

void Surface::slit(int32_t corner) {
    const int32_t middle = next(corner);
    m_corners.cut(corner);
    m_corners.cut(middle);
    // Only this triangle's corner moves to the new vertex. Its neighbours keep the old one, whose
    // fan is now open, and both vertices stand for the same point.
    m_corners.set_vertex(middle, add_vertex(point_at(middle)));
}

int32_t Surface::add_vertex(int32_t point) {
    m_points.push_back(point);
    return int32_t(m_points.size() - 1);
}

}  // namespace w3d::edgebreaker
