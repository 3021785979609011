#include "dwf/w3dtk/mesh/edgebreaker/traversal.h"

#include <utility>

namespace w3d::edgebreaker {
namespace {

// The corners along the edge of what is still to be visited are linked into loops.
class Traverser {
public:
    explicit Traverser(Surface& surface)
        : m_surface(surface),
          m_corners(surface.corners()),
          m_links(m_corners.size()),
          m_visited(m_corners.size() / 3),
          m_met(surface.vertex_count()) {}

    std::optional<Traversal> run() && {
        m_result.ops.reserve(m_visited.size());
        m_result.gates.reserve(m_visited.size());
        for (const int32_t boundary : m_surface.boundaries()) visit_piece(boundary);
        for (int32_t corner = 0; corner < m_corners.size(); corner += 3) {
            if (m_visited[corner / 3]) continue;
            m_surface.slit(corner);
            m_met.resize(m_surface.vertex_count());
            visit_piece(corner);
        }
        if (m_found_handle) return std::nullopt;
        return std::move(m_result);
    }

private:
    struct Links {
        int32_t next = none, previous = none;
    };

    void visit_piece(int32_t boundary) {
        for (int32_t corner = boundary; !on_loop(corner); corner = m_links[corner].next) {
            m_met[m_corners.vertex(corner)] = true;
            link(corner, m_surface.next_on_boundary(corner));
        }
        for (m_saved.push_back(boundary); !m_saved.empty();) {
            int32_t gate = m_saved.back();
            m_saved.pop_back();
            // A loop that a handle led to has been visited as a part of another.
            if (m_visited[gate / 3]) continue;
            while (gate != none) gate = visit_triangle(gate);
        }
    }

    // Gives the next gate, or none at the end of the loop.
    int32_t visit_triangle(int32_t gate) {
        m_visited[gate / 3] = true;
        m_result.gates.push_back(gate);
        const auto [after, before] = m_links[gate];
        const bool closes_left = before == previous(gate), closes_right = after == next(gate);
        const int32_t left = m_corners.mate(previous(gate)), right = m_corners.mate(next(gate));

        if (closes_left && closes_right) {
            m_result.ops.push_back(Op::end);
            return none;
        }
        if (closes_right) {
            m_result.ops.push_back(Op::right);
            link(before, left, m_links[after].next);
            return left;
        }
        if (closes_left) {
            m_result.ops.push_back(Op::left);
            link(m_links[before].previous, right, after);
        } else if (!std::exchange(m_met[m_corners.vertex(previous(gate))], true)) {
            m_result.ops.push_back(Op::create);
            link(before, left, right);
            link(right, after);
        } else {
            const int32_t to_tip = loop_edge_to_tip(gate), from_tip = m_links[to_tip].next;
            if (share_loop(gate, to_tip)) {
                m_result.ops.push_back(Op::split);
                m_saved.push_back(left);
            } else {
                cut_handle(gate);
            }
            link(before, left, from_tip);
            link(to_tip, right, after);
        }
        return right;
    }

    // A vertex may lie on several loops; the one that counts borders the same unvisited fan as this triangle.
    // This search and the next go both ways at once: they cost as much as the smaller of the parts that they separate,
    // which keeps the sum of all from growing with the square of the size.
    int32_t loop_edge_to_tip(int32_t gate) const {
        for (int32_t to_tip = next(gate), from_tip = previous(gate);;) {
            if (on_loop(to_tip)) return to_tip;
            if (on_loop(from_tip)) return m_links[from_tip].previous;
            to_tip = previous(m_corners.mate(to_tip));
            from_tip = next(m_corners.mate(from_tip));
        }
    }

    bool share_loop(int32_t gate, int32_t corner) const {
        for (int32_t ahead = m_links[gate].next, behind = m_links[gate].previous; ahead != gate;) {
            if (ahead == corner || behind == corner) return true;
            ahead = m_links[ahead].next;
            behind = m_links[behind].previous;
        }
        return false;
    }

    // A loop that meets another one runs around a handle.
    void cut_handle(int32_t gate) {
        m_found_handle = true;
        int32_t corner = gate;
        do {
            m_surface.cut(corner);
            corner = m_links[corner].next;
        } while (corner != gate);
    }

    // REQUIRES: the corner's triangle was not visited before the current one.
    bool on_loop(int32_t corner) const { return m_links[corner].next != none; }

    void link(int32_t from, int32_t to) {
        m_links[from].next = to;
        m_links[to].previous = from;
    }

    void link(int32_t from, int32_t by, int32_t to) {
        link(from, by);
        link(by, to);
    }

    Surface& m_surface;
    const corner_table& m_corners;
    std::vector<Links> m_links;      // For each corner.
    std::vector<uint8_t> m_visited;  // For each triangle.
    std::vector<uint8_t> m_met;      // For each vertex.
    std::vector<int32_t> m_saved;    // A gate for each loop that waits.
    bool m_found_handle = false;
    Traversal m_result;
};

}  // namespace

std::optional<Traversal> traverse(Surface& surface) { return Traverser(surface).run(); }

}  // namespace w3d::edgebreaker
