#include "dwf/w3dtk/mesh/simplify/triangulate.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <list>
#include <numeric>
#include <optional>
#include <tuple>
#include <utility>

// The face is projected to a plane (u, v) and swept upwards. The sweep line crosses it in regions, each between a left
// and a right edge. Below the line a region is already cut up, but for a chain of corners that bends away from it.
// Corners of equal v are taken from left to right, as if the line were slightly tilted, so level edges are no case of
// their own.

namespace w3d {
namespace {

struct Corner {
    double u, v;
    int32_t index;
    size_t previous = 0, next = 0;  // Along its loop.
};

bool same_place(const Corner& a, const Corner& b) { return a.u == b.u && a.v == b.v; }
bool below(const Corner& a, const Corner& b) { return std::tie(a.v, a.u) < std::tie(b.v, b.u); }

// Above 0 where c lies to the left of the line from a to b.
double turn(const Corner& a, const Corner& b, const Corner& c) {
    return (b.u - a.u) * (c.v - a.v) - (b.v - a.v) * (c.u - a.u);
}

// Twice the area, as a vector along the normal.
Vector3 area_vector(std::span<const float> points, Loop loop) {
    Vector3 sum;
    for (size_t i = 2; i < loop.size(); ++i)
        sum = sum + raw_normal({point_at(points, loop[0]), point_at(points, loop[i - 1]), point_at(points, loop[i])});
    return sum;
}

size_t largest_axis(const Vector3& size) {
    if (size.y < size.x) return size.z <= size.x ? 0 : 2;
    return size.y < size.z ? 2 : 1;
}

// The thinnest side of the box serves only where there is no normal: a low wall that runs diagonally is thinnest in
// the very direction from which it is a line.
size_t axis_to_drop(std::span<const float> points, std::span<const Loop> loops, const Vector3& normal) {
    if (normal != Vector3{}) return largest_axis({std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)});
    BoundingBox box;
    for (const Loop loop : loops)
        for (const int32_t index : loop) box.add(point_at(points, index));
    return largest_axis(box.min - box.max);
}

// Leaves out corners that repeat the one before them, and the whole loop if it has no height.
void append_projected(std::span<const float> points, Loop loop, size_t dropped_axis, std::vector<Corner>& corners) {
    const size_t first = corners.size();
    for (const int32_t index : loop) {
        const Vector3 point = point_at(points, index);
        const Corner corner{point[(dropped_axis + 1) % 3], point[(dropped_axis + 2) % 3], index};
        if (corners.size() == first || !same_place(corner, corners.back())) corners.push_back(corner);
    }
    if (corners.size() > first && same_place(corners[first], corners.back())) corners.pop_back();

    const size_t count = corners.size() - first;
    const auto level = [&](const Corner& corner) { return corner.v == corners[first].v; };
    if (count < 3 || std::all_of(corners.begin() + first, corners.end(), level)) return corners.resize(first);
    for (size_t i = 0; i < count; ++i) {
        corners[first + i].previous = first + (i + count - 1) % count;
        corners[first + i].next = first + (i + 1) % count;
    }
}

// How far a corner on an edge may lie beside it, since points are floats.
double rounding(const std::vector<Corner>& corners) {
    double greatest = 0;
    for (const Corner& corner : corners) greatest = std::max({greatest, std::abs(corner.u), std::abs(corner.v)});
    return 2 * std::numeric_limits<float>::epsilon() * greatest;
}

class Sweep {
public:
    Sweep(std::vector<Corner> corners, bool clockwise, std::vector<Triangle>& triangles)
        : m_corners(std::move(corners)), m_borders(m_corners.size()), m_clockwise(clockwise), m_triangles(triangles) {}

    // Corners of a slit may lie beside it by the tolerance.
    bool run(double tolerance) {
        std::vector<size_t> order(m_corners.size());
        std::iota(order.begin(), order.end(), 0);
        // Where loops touch, regions end before others begin, and the outline begins before its holes and ends after.
        const auto rank = [&](size_t at) {
            const int rising = rising_edges(at);
            return std::tuple(m_corners[at].v, m_corners[at].u, rising, rising ? at : m_corners.size() - at);
        };
        std::ranges::sort(order, {}, rank);
        const auto coincide = [&](size_t a, size_t b) { return same_place(m_corners[a], m_corners[b]); };
        if (std::ranges::adjacent_find(order, coincide) != order.end()) {
            close_slits(order, tolerance);
            std::ranges::sort(order, {}, rank);
        }
        for (const size_t corner : order) {
            switch (rising_edges(corner)) {
                case 2: open_or_split(corner); break;
                case 1: go_on(corner); break;
                default:
                    if (!close_or_merge(corner)) return false;
            }
        }
        return true;
    }

private:
    enum Side { left, right };

    // Corners that wait for their triangles, the newest last. All but the first lie on `side`.
    struct Chain {
        std::vector<size_t> corners;
        Side side = left;
    };

    // An edge has the number of the corner at which it starts along its loop.
    struct Region {
        std::array<size_t, 2> edges;  // By side.
        Chain chain;
        std::optional<Chain> right_chain = {};  // From the merging of two regions until the next corner.
    };
    using RegionAt = std::list<Region>::iterator;

    // What an edge bounds while the sweep line crosses it.
    struct Border {
        RegionAt region;
        Side side;
    };

    // A slit joins a hole to the outline by edges there and back, between which the sweep cannot tell left from right.
    // Without them, the hole is a loop of its own. One way may have corners that the other lacks.
    void close_slits(std::vector<size_t>& order, double tolerance) {
        // Along a loop, the edge back arrives at the next corner in the place that the edge there has left.
        std::ranges::sort(order, {}, [&](size_t at) { return std::tuple(m_corners[at].v, m_corners[at].u, at); });
        std::vector<size_t> next_here(m_corners.size()), previous_here(m_corners.size());
        const auto link_here = [&](size_t corner, size_t next) {
            next_here[corner] = next;
            previous_here[next] = corner;
        };
        for (size_t i = 0, first = 0; i < order.size(); ++i) {
            if (!same_place(m_corners[order[first]], m_corners[order[i]])) first = i;
            if (i > first) link_here(order[i - 1], order[i]);
            link_here(order[i], order[first]);
        }

        std::vector<bool> closed(m_corners.size());
        const auto drop = [&](size_t corner) {
            link_here(previous_here[corner], next_here[corner]);
            closed[corner] = true;
        };
        std::vector<size_t> waiting = order;
        const auto close = [&](size_t leaving, size_t arriving) {
            const size_t ahead = m_corners[leaving].next, behind = m_corners[arriving].previous;
            if (!run_together(m_corners[leaving], m_corners[ahead], m_corners[behind], tolerance)) return false;
            link(m_corners[leaving].previous, arriving);
            link(behind, ahead);
            drop(leaving);
            if (same_place(m_corners[behind], m_corners[ahead])) {
                link(m_corners[behind].previous, ahead);
                drop(behind);
            }
            waiting.insert(waiting.end(), {arriving, behind, ahead});
            return true;
        };
        while (!waiting.empty()) {
            const size_t corner = waiting.back();
            waiting.pop_back();
            if (closed[corner]) continue;
            close(corner, corner) || close(corner, next_here[corner]) || close(previous_here[corner], corner);
        }
        std::erase_if(order, [&](size_t corner) { return closed[corner]; });
    }

    // Whether the edges between `corner` and a and b lie on one another, as far as the shorter one goes.
    static bool run_together(const Corner& corner, const Corner& a, const Corner& b, double tolerance) {
        const double au = a.u - corner.u, av = a.v - corner.v, bu = b.u - corner.u, bv = b.v - corner.v;
        const double area = au * bv - av * bu, longer = std::max(au * au + av * av, bu * bu + bv * bv);
        return au * bu + av * bv > 0 && area * area <= tolerance * tolerance * longer;
    }

    void link(size_t corner, size_t next) {
        m_corners[corner].next = next;
        m_corners[next].previous = corner;
    }

    bool rises(size_t edge) const { return below(m_corners[edge], m_corners[m_corners[edge].next]); }
    int rising_edges(size_t corner) const { return rises(corner) + !rises(m_corners[corner].previous); }

    // Whether the tip that begins at `corner` lies to the left of an edge; if it begins on the edge, where it leads.
    bool left_of(size_t corner, size_t edge) const {
        const Corner &from = m_corners[edge], &to = m_corners[from.next], &tip = m_corners[corner];
        double side = turn(from, to, tip);
        if (side == 0) side = turn(from, to, m_corners[tip.previous]) + turn(from, to, m_corners[tip.next]);
        return rises(edge) ? side > 0 : side < 0;
    }

    void set_edge(RegionAt region, Side side, size_t edge) {
        region->edges[side] = edge;
        m_borders[edge] = {region, side};
    }

    // Cuts triangles between `corner` and the newest corners of the chain: all of them, or while they lie in the face.
    void cut(Chain& chain, size_t corner, bool all) {
        for (std::vector<size_t>& waiting = chain.corners; waiting.size() >= 2; waiting.pop_back()) {
            const Corner *a = &m_corners[waiting[waiting.size() - 2]], *b = &m_corners[waiting.back()];
            if (chain.side == left) std::swap(a, b);
            if (!all && turn(*a, *b, m_corners[corner]) <= 0) return;
            if (m_clockwise) std::swap(a, b);
            m_triangles.push_back({a->index, b->index, m_corners[corner].index});
        }
    }

    void arrive(Region& region, Side side, size_t corner) {
        Chain& chain = region.chain;
        if (region.right_chain) {
            if (side == left) std::swap(chain, *region.right_chain);
            cut(*region.right_chain, corner, true);
            region.right_chain.reset();
        }
        const size_t newest = chain.corners.back();
        const bool across = side != chain.side;
        cut(chain, corner, across);
        if (across) chain.corners = {newest};
        // A corner that stood twice in the chain would hide those before it.
        if (!same_place(m_corners[newest], m_corners[corner])) chain.corners.push_back(corner);
        chain.side = side;
    }

    void open_or_split(size_t corner) {
        const Corner& tip = m_corners[corner];
        size_t left_edge = tip.previous, right_edge = corner;
        if (turn(tip, m_corners[tip.next], m_corners[tip.previous]) < 0) std::swap(left_edge, right_edge);

        const RegionAt found =
            std::ranges::find_if(m_regions, [&](const Region& region) { return left_of(corner, region.edges[right]); });
        const bool inside = found != m_regions.end() && !left_of(corner, found->edges[left]);
        const RegionAt added = m_regions.insert(found, Region{{}, {{corner}}});
        if (!inside) {
            set_edge(added, left, left_edge);
            set_edge(added, right, right_edge);
            return;
        }
        share_chains(*added, *found);
        arrive(*added, right, corner);
        arrive(*found, left, corner);
        set_edge(added, left, found->edges[left]);
        set_edge(added, right, left_edge);
        set_edge(found, left, right_edge);
    }

    // A region is split along a line down to its newest corner; what waits goes to the part that it lies under.
    static void share_chains(Region& left_part, Region& whole) {
        if (whole.right_chain) {
            left_part.chain = std::exchange(whole.chain, std::move(*whole.right_chain));
            whole.right_chain.reset();
            return;
        }
        left_part.chain = {{whole.chain.corners.back()}};
        if (whole.chain.side == right) std::swap(left_part.chain, whole.chain);
    }

    void go_on(size_t corner) {
        size_t ending = m_corners[corner].previous, beginning = corner;
        if (!rises(corner)) std::swap(ending, beginning);
        const auto [region, side] = m_borders[ending];
        arrive(*region, side, corner);
        set_edge(region, side, beginning);
    }

    bool close_or_merge(size_t corner) {
        Border first = m_borders[corner], second = m_borders[m_corners[corner].previous];
        if (first.region == second.region) {
            cut(first.region->chain, corner, true);
            if (first.region->right_chain) cut(*first.region->right_chain, corner, true);
            m_regions.erase(first.region);
            return true;
        }
        if (first.side == left) std::swap(first, second);
        if (first.side != right || second.side != left || std::next(first.region) != second.region) return false;
        arrive(*first.region, right, corner);
        arrive(*second.region, left, corner);
        first.region->right_chain = std::move(second.region->chain);
        set_edge(first.region, right, second.region->edges[right]);
        m_regions.erase(second.region);
        return true;
    }

    std::vector<Corner> m_corners;
    std::vector<Border> m_borders;  // By edge.
    std::list<Region> m_regions;    // From left to right.
    const bool m_clockwise;
    std::vector<Triangle>& m_triangles;
};

}  // namespace

bool triangulate_face(std::span<const float> points, std::span<const Loop> loops, std::vector<Triangle>& triangles,
                      const Vector3& normal) {
    if (loops.empty() || loops.front().size() < 3) return false;
    const Loop outline = loops.front();
    if (loops.size() == 1 && outline.size() == 3) {
        triangles.push_back({outline[0], outline[1], outline[2]});
        return true;
    }
    for (const Loop loop : loops)
        if (!std::ranges::all_of(loop, [&](int32_t index) { return is_finite(point_at(points, index)); })) return false;

    const Vector3 own_normal = area_vector(points, outline);
    const size_t dropped_axis = axis_to_drop(points, loops, normal == Vector3{} ? own_normal : normal);
    std::vector<Corner> corners;
    for (const Loop loop : loops) append_projected(points, loop, dropped_axis, corners);

    // Where the two sides of a slit have different corners, rounding has moved them apart. So little may also be the
    // width of a part of the face, so this is only tried when the face cannot be cut up as it stands.
    const size_t found_before = triangles.size();
    for (const double tolerance : {0.0, rounding(corners)}) {
        triangles.resize(found_before);
        if (Sweep(corners, own_normal[dropped_axis] < 0, triangles).run(tolerance)) return true;
    }
    return false;
}

bool is_tiled_by_fan(std::span<const float> points, Loop outline) {
    if (outline.size() <= 3) return true;
    // Of the face's area. Corners on a straight side are off it by their rounding.
    constexpr double negligible_share = 1e-5;
    const Vector3 normal = area_vector(points, outline);
    for (size_t i = 2; i < outline.size(); ++i) {
        const Vector3 part = area_vector(points, Triangle{outline[0], outline[i - 1], outline[i]});
        if (dot(part, normal) < -negligible_share * squared_length(normal)) return false;
    }
    return true;
}

}  // namespace w3d
