#include "dwf/w3dtk/mesh/edgebreaker/traversal.h"

#include <utility>

namespace w3d::edgebreaker {
namespace {

// The corners along the edge of what is still to be visited are linked into loops.
class Traverser {
public:
    explicit Traverser(Surface& surface)
        : surface_(surface),
          corners_(surface.corners()),
          links_(corners_.size()),
          visited_(corners_.size() / 3),
          met_(surface.vertex_count()) {}

    std::optional<Traversal> run() && {
        result_.ops.reserve(visited_.size());
        result_.gates.reserve(visited_.size());
        for (const int32_t boundary : surface_.boundaries()) visit_piece(boundary);
        for (int32_t corner = 0; corner < corners_.size(); corner += 3) {
            if (visited_[corner / 3]) continue;
            surface_.slit(corner);
            met_.resize(surface_.vertex_count());
            visit_piece(corner);
        }
        if (found_handle_) return std::nullopt;
        return std::move(result_);
    }

private:
    struct Links {
        int32_t next = none, previous = none;
    };

    void visit_piece(int32_t boundary) {
        for (int32_t corner = boundary; !on_loop(corner); corner = links_[corner].next) {
            met_[corners_.vertex(corner)] = true;
            link(corner, surface_.next_on_boundary(corner));
        }
        for (saved_.push_back(boundary); !saved_.empty();) {
            int32_t gate = saved_.back();
            saved_.pop_back();
            // A loop that a handle led to has been visited as a part of another.
            if (visited_[gate / 3]) continue;
            while (gate != none) gate = visit_triangle(gate);
        }
    }

    // Gives the next gate, or none at the end of the loop.
    int32_t visit_triangle(int32_t gate) {
        visited_[gate / 3] = true;
        result_.gates.push_back(gate);
        const auto [after, before] = links_[gate];
        const bool closes_left = before == previous(gate), closes_right = after == next(gate);
        const int32_t left = corners_.mate(previous(gate)), right = corners_.mate(next(gate));

        if (closes_left && closes_right) {
            result_.ops.push_back(Op::end);
            return none;
        }
        if (closes_right) {
            result_.ops.push_back(Op::right);
            link(before, left, links_[after].next);
            return left;
        }
        if (closes_left) {
            result_.ops.push_back(Op::left);
            link(links_[before].previous, right, after);
        } else if (!std::exchange(met_[corners_.vertex(previous(gate))], true)) {
            result_.ops.push_back(Op::create);
            link(before, left, right);
            link(right, after);
        } else {
            const int32_t to_tip = loop_edge_to_tip(gate), from_tip = links_[to_tip].next;
            if (share_loop(gate, to_tip)) {
                result_.ops.push_back(Op::split);
                saved_.push_back(left);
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
            if (on_loop(from_tip)) return links_[from_tip].previous;
            to_tip = previous(corners_.mate(to_tip));
            from_tip = next(corners_.mate(from_tip));
        }
    }

    bool share_loop(int32_t gate, int32_t corner) const {
        for (int32_t ahead = links_[gate].next, behind = links_[gate].previous; ahead != gate;) {
            if (ahead == corner || behind == corner) return true;
            ahead = links_[ahead].next;
            behind = links_[behind].previous;
        }
        return false;
    }

    // A loop that meets another one runs around a handle.
    void cut_handle(int32_t gate) {
        found_handle_ = true;
        int32_t corner = gate;
        do {
            surface_.cut(corner);
            corner = links_[corner].next;
        } while (corner != gate);
    }

    // REQUIRES: the corner's triangle was not visited before the current one.
    bool on_loop(int32_t corner) const { return links_[corner].next != none; }

    void link(int32_t from, int32_t to) {
        links_[from].next = to;
        links_[to].previous = from;
    }

    void link(int32_t from, int32_t by, int32_t to) {
        link(from, by);
        link(by, to);
    }

    Surface& surface_;
    const corner_table& corners_;
    std::vector<Links> links_;      // For each corner.
    std::vector<uint8_t> visited_;  // For each triangle.
    std::vector<uint8_t> met_;      // For each vertex.
    std::vector<int32_t> saved_;    // A gate for each loop that waits.
    bool found_handle_ = false;
    Traversal result_;
};

}  // namespace

std::optional<Traversal> traverse(Surface& surface) { return Traverser(surface).run(); }

}  // namespace w3d::edgebreaker
