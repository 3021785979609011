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
        : m_ops(workspace.ops),
          m_extras(workspace.extras),
          m_combined(workspace.form == Form::combined),
          m_steps_left(limits::edgebreaker_steps_per_op * std::ssize(m_ops)) {}

    std::optional<Connectivity> decode(size_t most_vertices) && {
        m_result.corners.reserve(m_ops.size());
        if (!m_combined) m_result.predictors.reserve(most_vertices);
        while (m_at.op < m_ops.size()) {
            const std::optional<Piece> piece = measure_piece();
            if (!piece || size_t(m_result.vertex_count + piece->vertices) > most_vertices || !decode_piece(*piece))
                return std::nullopt;
        }
        return std::move(m_result);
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

    struct Piece {
        int32_t first_loop;  // Its length.
        int64_t vertices;
    };

    // Lengths are not stored: each op uses up or adds a known number of edges, so the sum over a piece is the length of
    // its first loop, and the sum from an S to its E that of the part ahead. Keeps the latter and gives the former.
    // As the sum must be positive, holes cannot bring more vertices than the ops use up.
    std::optional<Piece> measure_piece() {
        m_lengths_ahead.clear();
        std::vector<OpenSplit> open;
        int64_t used = 0, inner_vertices = 0;
        for (Position at = m_at; at.op < m_ops.size(); ++at.op) {
            switch (m_ops[at.op]) {
                case Op::create: --used, ++inner_vertices; break;
                case Op::left:
                case Op::right: ++used; break;
                case Op::end:
                    used += 3;
                    if (open.empty())
                        return used >= 1 ? std::optional(Piece{int32_t(used), used + inner_vertices}) : std::nullopt;
                    m_lengths_ahead[open.back().number] = used - open.back().used_before;
                    open.pop_back();
                    break;
                case Op::split:
                    open.push_back({m_lengths_ahead.size(), --used});
                    m_lengths_ahead.push_back(0);
                    break;
                case Op::hole:
                    if (at.hole == m_extras.hole_sizes.size() || m_extras.hole_sizes[at.hole] < 1) return std::nullopt;
                    inner_vertices += m_extras.hole_sizes[at.hole];
                    used -= int64_t{1} + m_extras.hole_sizes[at.hole++];
                    break;
                case Op::merge: {
                    if (at.hole == m_extras.hole_sizes.size() || at.merge == m_extras.merge_offsets.size())
                        return std::nullopt;
                    const int32_t depth = m_extras.merge_positions[at.merge++];
                    const std::optional<OpenSplit> split = remove_at(open, depth);
                    if (!split || !spend(depth)) return std::nullopt;
                    m_lengths_ahead[split->number] = m_extras.hole_sizes[at.hole++] + used-- - split->used_before;
                }
            }
        }
        return std::nullopt;
    }

    // REQUIRES: measure_piece() has found the end of the piece, and all entries that its ops need.
    bool decode_piece(const Piece& piece) {
        m_nodes.clear();
        m_nodes.reserve(piece.vertices + m_lengths_ahead.size());
        start_loop(piece.first_loop);
        for (auto length_ahead = m_lengths_ahead.begin();;) {
            bool ok = true;
            switch (m_ops[m_at.op++]) {
                case Op::create: create(); break;
                case Op::left: ok = left(); break;
                case Op::right: ok = right(); break;
                case Op::split: ok = split(*length_ahead++); break;
                case Op::hole: hole(); break;
                case Op::merge: ok = merge(); break;
                case Op::end:
                    end();
                    if (m_saved.empty()) return !m_degenerate;
                    m_front = m_saved.back();
                    m_saved.pop_back();
            }
            if (!ok) return false;
        }
    }

    void start_loop(int32_t length) {
        for (int32_t i = 0; i < length; ++i) {
            const int32_t vertex = new_vertex({.a = i == 0 ? none : m_result.vertex_count - 1});
            m_nodes.push_back({(i + 1) % length, (i + length - 1) % length, vertex, none});
        }
        m_front = {.gate = 0, .opposite = none, .length = length};
    }

    void create() {
        const int32_t tip = new_vertex({gate().vertex, after(m_front.gate).vertex, m_front.opposite});
        link(advance(tip), m_front.gate);
        ++m_front.length;
    }

    bool left() {
        const Node gone = before(m_front.gate);
        const int32_t corner = add_triangle(gone.vertex);
        m_result.corners.join(corner + 2, gone.corner);
        move_gate(gone.vertex, corner);
        link(gone.previous, m_front.gate);
        return --m_front.length > 0;
    }

    bool right() {
        const Node gone = after(m_front.gate);
        const int32_t corner = add_triangle(m_nodes[gone.next].vertex);
        m_result.corners.join(corner + 1, gone.corner);
        gate().corner = corner + 2;
        m_front.opposite = gone.vertex;
        link(m_front.gate, gone.next);
        return --m_front.length > 0;
    }

    void end() {
        const int32_t corner = add_triangle(before(m_front.gate).vertex);
        m_result.corners.join(corner + 1, after(m_front.gate).corner);
        m_result.corners.join(corner + 2, before(m_front.gate).corner);
    }

    bool split(int64_t length_ahead) {
        if (length_ahead < 1 || length_ahead >= m_front.length) return false;
        const int32_t last_ahead = walk(m_front, length_ahead - 1);
        if (last_ahead == none) return false;
        const int32_t opposite = after(m_front.gate).vertex;
        m_saved.push_back({bridge(last_ahead), opposite, m_front.length + 1 - int32_t(length_ahead)});
        m_front.length = int32_t(length_ahead);
        return true;
    }

    void hole() {
        const int32_t size = m_extras.hole_sizes[m_at.hole++], opposite = m_front.opposite;
        int32_t last = advance(m_result.vertex_count);
        for (int32_t i = 0; i < size; ++i) last = add_node(last, new_vertex({}), none);
        link(last, m_front.gate);
        m_front.opposite = opposite;
        m_front.length += size + 1;
    }

    bool merge() {
        const Front other = *remove_at(m_saved, m_extras.merge_positions[m_at.merge]);
        const int32_t before_tip = walk(other, m_extras.merge_offsets[m_at.merge]);
        if (before_tip == none) return false;
        bridge(before_tip);
        m_front.opposite = other.opposite;
        m_front.length += other.length + 1;
        ++m_at.merge;
        ++m_at.hole;
        return true;
    }

    // Adds the triangle whose tip follows `before_tip`: that splits one loop or joins two. Gives what advance() gives.
    int32_t bridge(int32_t before_tip) {
        const int32_t tip = m_nodes[before_tip].next;
        const int32_t behind = advance(m_nodes[tip].vertex);
        link(behind, tip);
        link(before_tip, m_front.gate);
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
        m_front.opposite = std::exchange(gate().vertex, tip);
        gate().corner = triangle_corner + 1;
    }

    int32_t add_triangle(int32_t tip) {
        const int32_t a = gate().vertex, b = after(m_front.gate).vertex;
        if (m_combined && (a == b || a == tip || b == tip)) m_degenerate = true;
        const int32_t corner = m_result.corners.add_triangle(a, b, tip);
        m_result.corners.join(corner, gate().corner);
        return corner;
    }

    // The node that lies `distance` ahead of a gate, or none. Going round the shorter way keeps nested splits from
    // costing the square of their number.
    int32_t walk(const Front& front, int64_t distance) {
        const int64_t steps = std::min(distance, front.length - distance);
        if (distance < 0 || distance >= front.length || !spend(steps)) return none;
        const auto direction = steps == distance ? &Node::next : &Node::previous;
        int32_t node = front.gate;
        for (int64_t i = 0; i < steps; ++i) node = m_nodes[node].*direction;
        return node;
    }

    bool spend(int64_t steps) { return (m_steps_left -= steps) >= 0; }

    int32_t new_vertex(const Predictor& predictor) {
        if (!m_combined) m_result.predictors.push_back(predictor);
        return m_result.vertex_count++;
    }

    int32_t add_node(int32_t previous, int32_t vertex, int32_t corner) {
        m_nodes.push_back({none, previous, vertex, corner});
        return m_nodes[previous].next = int32_t(m_nodes.size() - 1);
    }

    void link(int32_t from, int32_t to) {
        m_nodes[from].next = to;
        m_nodes[to].previous = from;
    }

    Node& gate() { return m_nodes[m_front.gate]; }
    const Node& after(int32_t node) const { return m_nodes[m_nodes[node].next]; }
    const Node& before(int32_t node) const { return m_nodes[m_nodes[node].previous]; }

    const std::vector<Op>& m_ops;
    const edgebreaker_extras& m_extras;
    const bool m_combined;
    int64_t m_steps_left;
    Position m_at;
    std::vector<int64_t> m_lengths_ahead;  // For each S of the piece.
    std::vector<Node> m_nodes;
    Front m_front{};
    std::vector<Front> m_saved;
    bool m_degenerate = false;
    Connectivity m_result;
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

std::optional<Connectivity> decode_ops(const Workspace& workspace, size_t most_vertices) {
    return OpDecoder(workspace).decode(most_vertices);
}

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
    std::vector<Predictor>& predictors = connectivity.predictors;
    size_t kept = 0;
    for (size_t vertex = 0; const auto [a, b, opposite] : predictors)
        if ((*points)[vertex++] != none) predictors[kept++] = {point_of(a), point_of(b), point_of(opposite)};
    predictors.resize(kept);
    return true;
}

}  // namespace w3d::edgebreaker
