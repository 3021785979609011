#include "dwf/w3dtk/mesh/edgebreaker/connectivity.h"

#include <algorithm>
#include <array>
#include <utility>

#include "dwf/w3dtk/limits.h"

namespace w3d::edgebreaker {
namespace {

// What both passes over the ops share: a stack from which an M' may take any entry.
template <class T>
std::optional<T> remove_at(std::vector<T>& stack, int32_t depth) {
    if (depth < 0 || depth >= std::ssize(stack)) return std::nullopt;
    const auto place = stack.end() - 1 - depth;
    const T entry = *place;
    stack.erase(place);
    return entry;
}

// Decodes one connected piece after another. The edge of what is still to be decoded is a loop of nodes.
class OpDecoder {
public:
    explicit OpDecoder(const Workspace& workspace)
        : ops_(workspace.ops),
          extras_(workspace.extras),
          combined_(workspace.form == Form::combined),
          steps_left_(limits::edgebreaker_steps_per_op * std::ssize(ops_)) {}

    std::optional<Connectivity> decode() && {
        result_.corners.reserve(ops_.size());
        while (at_.op < ops_.size()) {
            const std::optional<int32_t> length = measure_piece();
            if (!length || !decode_piece(*length)) return std::nullopt;
        }
        return std::move(result_);
    }

private:
    // In the ops and in the lists that go with them.
    struct Position {
        size_t op = 0, hole = 0, merge = 0;
    };

    struct Node {
        int32_t next, previous;
        int32_t vertex;
        int32_t corner;  // That of the decoded triangle along the edge to the next node, or none.
    };

    struct Front {
        int32_t gate;      // A node. The next triangle stands on the edge from it to the next one.
        int32_t opposite;  // The third vertex of the triangle on the gate's other side, or none.
        int32_t length;    // Of the gate's loop.
    };

    struct OpenSplit {
        size_t number;
        int64_t used_before;
    };

    // Lengths are not stored: each op uses up or adds a known number of edges, so the sum over a piece is the length of
    // its first loop, and the sum from an S to its E that of the part ahead. Keeps the latter and gives the former.
    // As the sum must be positive, holes cannot bring more vertices than the ops use up.
    std::optional<int32_t> measure_piece() {
        lengths_ahead_.clear();
        std::vector<OpenSplit> open;
        int64_t used = 0;
        for (Position at = at_; at.op < ops_.size(); ++at.op) {
            switch (ops_[at.op]) {
                case Op::create: --used; break;
                case Op::left:
                case Op::right: ++used; break;
                case Op::end:
                    used += 3;
                    if (open.empty()) return used >= 1 ? std::optional(int32_t(used)) : std::nullopt;
                    lengths_ahead_[open.back().number] = used - open.back().used_before;
                    open.pop_back();
                    break;
                case Op::split:
                    open.push_back({lengths_ahead_.size(), --used});
                    lengths_ahead_.push_back(0);
                    break;
                case Op::hole:
                    if (at.hole == extras_.hole_sizes.size() || extras_.hole_sizes[at.hole] < 1) return std::nullopt;
                    used -= int64_t{1} + extras_.hole_sizes[at.hole++];
                    break;
                case Op::merge: {
                    if (at.hole == extras_.hole_sizes.size() || at.merge == extras_.merge_offsets.size())
                        return std::nullopt;
                    const int32_t depth = extras_.merge_positions[at.merge++];
                    const std::optional<OpenSplit> split = remove_at(open, depth);
                    if (!split || !spend(depth)) return std::nullopt;
                    lengths_ahead_[split->number] = extras_.hole_sizes[at.hole++] + used-- - split->used_before;
                }
            }
        }
        return std::nullopt;
    }

    // REQUIRES: measure_piece() has found the end of the piece, and all entries that its ops need.
    bool decode_piece(int32_t length) {
        start_loop(length);
        for (auto length_ahead = lengths_ahead_.begin();;) {
            bool ok = true;
            switch (ops_[at_.op++]) {
                case Op::create: create(); break;
                case Op::left: ok = left(); break;
                case Op::right: ok = right(); break;
                case Op::split: ok = split(*length_ahead++); break;
                case Op::hole: hole(); break;
                case Op::merge: ok = merge(); break;
                case Op::end:
                    end();
                    if (saved_.empty()) return !degenerate_;
                    front_ = saved_.back();
                    saved_.pop_back();
            }
            if (!ok) return false;
        }
    }

    void start_loop(int32_t length) {
        nodes_.clear();
        for (int32_t i = 0; i < length; ++i) {
            const int32_t vertex = new_vertex({.a = i == 0 ? none : result_.vertex_count - 1});
            nodes_.push_back({(i + 1) % length, (i + length - 1) % length, vertex, none});
        }
        front_ = {.gate = 0, .opposite = none, .length = length};
    }

    void create() {
        const int32_t tip = new_vertex({gate().vertex, after(front_.gate).vertex, front_.opposite});
        link(advance(tip), front_.gate);
        ++front_.length;
    }

    bool left() {
        const Node gone = before(front_.gate);
        const int32_t corner = add_triangle(gone.vertex);
        result_.corners.join(corner + 2, gone.corner);
        move_gate(gone.vertex, corner);
        link(gone.previous, front_.gate);
        return --front_.length > 0;
    }

    bool right() {
        const Node gone = after(front_.gate);
        const int32_t corner = add_triangle(nodes_[gone.next].vertex);
        result_.corners.join(corner + 1, gone.corner);
        gate().corner = corner + 2;
        front_.opposite = gone.vertex;
        link(front_.gate, gone.next);
        return --front_.length > 0;
    }

    void end() {
        const int32_t corner = add_triangle(before(front_.gate).vertex);
        result_.corners.join(corner + 1, after(front_.gate).corner);
        result_.corners.join(corner + 2, before(front_.gate).corner);
    }

    bool split(int64_t length_ahead) {
        if (length_ahead < 1 || length_ahead >= front_.length) return false;
        const int32_t last_ahead = walk(front_, length_ahead - 1);
        if (last_ahead == none) return false;
        const int32_t opposite = after(front_.gate).vertex;
        saved_.push_back({bridge(last_ahead), opposite, front_.length + 1 - int32_t(length_ahead)});
        front_.length = int32_t(length_ahead);
        return true;
    }

    void hole() {
        const int32_t size = extras_.hole_sizes[at_.hole++], opposite = front_.opposite;
        int32_t last = advance(result_.vertex_count);
        for (int32_t i = 0; i < size; ++i) last = add_node(last, new_vertex({}), none);
        link(last, front_.gate);
        front_.opposite = opposite;
        front_.length += size + 1;
    }

    bool merge() {
        const Front other = *remove_at(saved_, extras_.merge_positions[at_.merge]);
        const int32_t before_tip = walk(other, extras_.merge_offsets[at_.merge]);
        if (before_tip == none) return false;
        bridge(before_tip);
        front_.opposite = other.opposite;
        front_.length += other.length + 1;
        ++at_.merge;
        ++at_.hole;
        return true;
    }

    // Adds the triangle whose tip follows `before_tip`: that splits one loop or joins two. Gives what advance() gives.
    int32_t bridge(int32_t before_tip) {
        const int32_t tip = nodes_[before_tip].next;
        const int32_t behind = advance(nodes_[tip].vertex);
        link(behind, tip);
        link(before_tip, front_.gate);
        return behind;
    }

    // Adds a triangle both of whose other edges become part of a loop. The gate moves to the one that leaves the tip.
    // Gives the node of the one that leads to the tip, which the caller must link onward.
    int32_t advance(int32_t tip) {
        const int32_t corner = add_triangle(tip);
        const int32_t behind = add_node(gate().previous, gate().vertex, corner + 2);
        move_gate(tip, corner);
        return behind;
    }

    void move_gate(int32_t tip, int32_t triangle_corner) {
        front_.opposite = std::exchange(gate().vertex, tip);
        gate().corner = triangle_corner + 1;
    }

    int32_t add_triangle(int32_t tip) {
        const int32_t a = gate().vertex, b = after(front_.gate).vertex;
        if (combined_ && (a == b || a == tip || b == tip)) degenerate_ = true;
        const int32_t corner = result_.corners.add_triangle(a, b, tip);
        result_.corners.join(corner, gate().corner);
        return corner;
    }

    // The node that lies `distance` ahead of a gate, or none. Going round the shorter way keeps nested splits from
    // costing the square of their number.
    int32_t walk(const Front& front, int64_t distance) {
        const int64_t steps = std::min(distance, front.length - distance);
        if (distance < 0 || distance >= front.length || !spend(steps)) return none;
        const auto direction = steps == distance ? &Node::next : &Node::previous;
        int32_t node = front.gate;
        for (int64_t i = 0; i < steps; ++i) node = nodes_[node].*direction;
        return node;
    }

    bool spend(int64_t steps) { return (steps_left_ -= steps) >= 0; }

    int32_t new_vertex(const Predictor& predictor) {
        if (!combined_) result_.predictors.push_back(predictor);
        return result_.vertex_count++;
    }

    int32_t add_node(int32_t previous, int32_t vertex, int32_t corner) {
        nodes_.push_back({none, previous, vertex, corner});
        return nodes_[previous].next = int32_t(nodes_.size() - 1);
    }

    void link(int32_t from, int32_t to) {
        nodes_[from].next = to;
        nodes_[to].previous = from;
    }

    Node& gate() { return nodes_[front_.gate]; }
    const Node& after(int32_t node) const { return nodes_[nodes_[node].next]; }
    const Node& before(int32_t node) const { return nodes_[nodes_[node].previous]; }

    const std::vector<Op>& ops_;
    const edgebreaker_extras& extras_;
    const bool combined_;
    int64_t steps_left_;
    Position at_;
    std::vector<int64_t> lengths_ahead_;  // For each S of the piece.
    std::vector<Node> nodes_;
    Front front_{};
    std::vector<Front> saved_;
    bool degenerate_ = false;
    Connectivity result_;
};

// The point of each vertex; none for a dummy.
std::optional<std::vector<int32_t>> points_of_vertices(const edgebreaker_extras& extras, int32_t vertex_count,
                                                       int32_t point_count) {
    constexpr int32_t unnumbered = -2;
    std::vector<int32_t> points(vertex_count, unnumbered);
    for (const int32_t dummy : extras.dummies) {
        if (dummy < 0 || dummy >= vertex_count) return std::nullopt;
        points[dummy] = none;
    }
    for (const auto [vertex, point] : extras.vertex_merges) {
        if (vertex < 0 || vertex >= vertex_count || point < 0 || point >= point_count) return std::nullopt;
        if (points[vertex] == unnumbered) points[vertex] = point;
    }
    int32_t numbered = 0;
    for (int32_t& point : points)
        if (point == unnumbered) point = numbered++;
    if (numbered != point_count) return std::nullopt;
    return points;
}

}  // namespace

std::optional<Connectivity> decode_ops(const Workspace& workspace) { return OpDecoder(workspace).decode(); }

bool number_points(const edgebreaker_extras& extras, int32_t point_count, Connectivity& connectivity) {
    const auto points = points_of_vertices(extras, connectivity.vertex_count, point_count);
    if (!points) return false;
    if (point_count == connectivity.vertex_count) return true;
    const auto point_of = [&](int32_t vertex) { return vertex == none ? none : (*points)[vertex]; };

    corner_table& corners = connectivity.corners;
    for (int32_t first = 0; first < corners.size(); first += 3) {
        const std::array triangle{first, first + 1, first + 2};
        const bool at_dummy =
            std::ranges::any_of(triangle, [&](int32_t corner) { return point_of(corners.vertex(corner)) == none; });
        for (const int32_t corner : triangle) {
            corners.set_vertex(corner, at_dummy ? none : point_of(corners.vertex(corner)));
            if (at_dummy) corners.cut(corner);
        }
    }

    // The predictor of a merged vertex stays, so the points behind it are predicted by those of their forerunners.
    // It predicts badly, but stored residuals count on it.
    std::vector<Predictor> kept;
    for (size_t vertex = 0; const auto& [a, b, opposite] : connectivity.predictors)
        if ((*points)[vertex++] != none) kept.push_back({point_of(a), point_of(b), point_of(opposite)});
    connectivity.predictors = std::move(kept);
    return true;
}

}  // namespace w3d::edgebreaker
