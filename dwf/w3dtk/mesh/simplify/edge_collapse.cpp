/*
 * Thins out a triangle mesh by merging the two ends of one edge after another, the cheapest first.
 * Each vertex has a quadric summed from the planes of its faces; the sum for both ends gives the
 * error of a target point, and the heap orders edges by that error plus penalties. decimate takes
 * an edge, collapse plans the contraction, and carry_out_plan updates quadrics, edge lists and
 * model before it rates the edges around the kept vertex again. The model must have its faces
 * before the engine is built, because the constructor gathers quadrics and edges from them.
 */
#include "dwf/w3dtk/mesh/simplify/edge_collapse.h"

#include <algorithm>
#include <cmath>

#include "dwf/w3dtk/mesh/simplify/triangulate.h"

namespace w3d {
namespace {

// Near 1e27 neighbouring doubles are about 1.4e11 apart, so adding this to `hopeless_cost` still
// changes the sum.
constexpr double valence_penalty = 1e12;
constexpr double compactness_penalty = 100;
// Stands for an infinite cost, but still lets the valence penalty show. Else one vertex would gather all such edges,
// and the work grow with the square of their number.
constexpr double hopeless_cost = 1e27;

collapse_options with_defaults(collapse_options options) {
    const auto fill = [&]<class Field>(Field collapse_options::*field) {
        if (options.*field == Field(-1)) options.*field = collapse_options{}.*field;
    };
    fill(&collapse_options::placement_policy);
    fill(&collapse_options::weighting_policy);
    fill(&collapse_options::boundary_weight);
    fill(&collapse_options::compactness_ratio);
    fill(&collapse_options::meshing_penalty);
    fill(&collapse_options::join_only);
    fill(&collapse_options::level_ratio);
    fill(&collapse_options::max_valence);
    return options;
}

// Always a number, so that costs can be ordered; a point that is not finite is the worst choice.
double cost_at(const lod_quadric& quadric, const Vector3& point) {
    const double error = quadric.error_at(point);
    return std::isfinite(error) ? error : HUGE_VAL;
}

// Returns the index that each valid vertex has in the level.
std::vector<int32_t> emit_level(const lod_model& model, bool own_points, lod_result& level) {
    // Vertices that are gone keep -1. With `own_points` the valid ones are numbered without gaps,
    // so 0, 2 and 5 become 0, 1 and 2; otherwise they keep their numbers and no points are
    // written.
    std::vector<int32_t> new_index(model.vertex_count(), -1);
    level.points.clear();
    level.point_count = 0;
    for (int32_t vertex = 0; vertex < model.vertex_count(); ++vertex) {
        if (!model.vertex_is_valid(vertex)) continue;
        new_index[vertex] = own_points ? int32_t(level.point_count) : vertex;
        ++level.point_count;
        const auto [x, y, z] = model.position(vertex);
        if (own_points) level.points.insert(level.points.end(), {float(x), float(y), float(z)});
    }
    level.faces.clear();
    for (int32_t face = 0; face < model.face_count(); ++face) {
        if (!model.face_is_valid(face)) continue;
        const auto [a, b, c] = model.face(face);
        level.faces.insert(level.faces.end(), {3, new_index[a], new_index[b], new_index[c]});
    }
    return new_index;
}

}  // namespace

std::vector<lod_result> simplify_by_edge_collapse(std::span<const float> points, std::span<const int32_t> faces,
                                                  float ratio, int level_count) {
    lod_model model(points);
    std::vector<Triangle> triangles;
    FaceList(faces, points.size() / 3).for_each_face([&](std::span<const Loop> loops) {
        triangles.clear();
        // A triangle stays whole, holes or not.
        triangulate_face(points, loops.front().size() == 3 ? loops.first(1) : loops, triangles);
        for (const Triangle& triangle : triangles) model.add_face(triangle);
    });

    collapse_engine engine(model, {.level_ratio = ratio});
    std::vector<lod_result> levels(std::max(level_count, 1));
    size_t target = model.face_count();
    for (lod_result& level : levels) {
        // The ratio is read back from the engine, which has put the default in place of -1. Each
        // target is a share of the one before, not of the faces actually left.
        target = share_of(target, engine.options().level_ratio);
        engine.decimate(target);
        emit_level(model, true, level);
    }
    return levels;
}

void simplify_into_buffers(std::span<const float> points, std::span<const int32_t> faces,
                           const collapse_options& settings, float ratio, lod_result& level) {
    lod_model model(points);
    FaceList(faces, points.size() / 3).for_each_face([&](std::span<const Loop> loops) {
        const Loop outline = loops.front();
        // A fan around the first corner, over the outline alone: corners 0 to 4 give (0, 1, 2),
        // (0, 2, 3) and (0, 3, 4).
        for (size_t i = 2; i < outline.size(); ++i) model.add_face({outline[0], outline[i - 1], outline[i]});
    });
    collapse_engine(model, settings).decimate(share_of(model.face_count(), ratio));

    const std::vector<int32_t> new_index = emit_level(model, settings.placement_policy != Placement::endpoint, level);
    level.vertex_map = model.survivors();
    // From the surviving vertex to its number in the level: if 7 went into 4, and 4 is the third
    // point written, entry 7 becomes 2.
    for (int32_t& vertex : level.vertex_map) vertex = new_index[vertex];
}

template <class Visit>
void collapse_engine::for_each_model_edge(Visit visit) {
    std::vector<int32_t> neighbours;
    for (int32_t a = 0; a < m_model.vertex_count(); ++a) {
        m_model.find_neighbours(a, neighbours);
        for (const int32_t b : neighbours)
            if (b > a) visit(a, b);
    }
}

collapse_engine::collapse_engine(lod_model& model, const collapse_options& options,
                                 const std::optional<Matrix4>& transform)
    : m_model(model), m_options(with_defaults(options)), m_vertices(model.vertex_count()) {
    for (int32_t face = 0; face < m_model.face_count(); ++face)
        if (m_model.face_is_valid(face)) add_face_quadrics(face);

    std::vector<int32_t> faces;
    if (m_options.boundary_weight > 0)
        for_each_model_edge([&](int32_t a, int32_t b) {
            m_model.find_faces_of_edge(a, b, faces);
            if (faces.size() == 1) hold_boundary(a, b, faces.front());
        });
    if (transform)
        for (collapse_vertex& vertex : m_vertices)
            vertex.quadric = vertex.quadric.transformed(*transform).value_or(vertex.quadric);

    // Exact for a surface with the shape of a disc, and near for others.
    m_edges.reserve(size_t(m_model.vertex_count()) + m_model.face_count());
    for (collapse_vertex& vertex : m_vertices) vertex.edges.reserve(room_at_vertex);
    for_each_model_edge([&](int32_t a, int32_t b) {
        const int32_t edge = int32_t(m_edges.size());
        m_edges.push_back({a, b, {}});
        m_vertices[a].edges.push_back(edge);
        m_vertices[b].edges.push_back(edge);
        // Listed at both ends first, because rating may look through these lists. The quadrics
        // must be finished by now too, since each cost sums two of them.
        rate(edge);
    });
}

void collapse_engine::add_face_quadrics(int32_t face) {
    const Weighting weighting = m_options.weighting_policy;
    const Corners corners = m_model.corners(face);
    const std::optional<Vector3> normal =
        weighting == Weighting::raw_normal ? raw_normal(corners) : unit_normal(corners);
    // A face without a usable normal adds nothing; NaN would spread into the sums of its vertices
    // and of those that they merge with.
    if (!normal || !is_finite(*normal)) return;

    const lod_quadric quadric(*normal, corners[0], area(corners));
    for (size_t corner = 0; corner < 3; ++corner) {
        const double weight = weighting == Weighting::area    ? quadric.area()
                              : weighting == Weighting::angle ? corner_angle(corners, corner)
                                                              : 1;
        m_vertices[m_model.face(face)[corner]].quadric += quadric.scaled(weight);
    }
}

// A plane that stands upright on the face along the edge makes it costly to pull the boundary in.
void collapse_engine::hold_boundary(int32_t a, int32_t b, int32_t face) {
    const Corners corners = m_model.corners(face);
    const std::optional<Vector3> face_normal = unit_normal(corners);
    if (!face_normal) return;
    // Perpendicular to both the edge and the face normal: an edge along x in a face that looks
    // along z gives -y.
    const std::optional<Vector3> normal = normalised(cross(m_model.position(b) - m_model.position(a), *face_normal));
    if (!normal) return;

    const double weight = m_options.weighting_policy == Weighting::area ? area(corners) : 1;
    const lod_quadric wall =
        lod_quadric(*normal, m_model.position(a), weight).scaled(m_options.boundary_weight * weight);
    m_vertices[a].quadric += wall;
    m_vertices[b].quadric += wall;
}

void collapse_engine::rate(int32_t number) {
    collapse_edge& edge = m_edges[number];
    const lod_quadric quadric = m_vertices[edge.a].quadric + m_vertices[edge.b].quadric;
    edge.target = best_target(edge, quadric);
    const double cost = cost_at(quadric, edge.target);
    // The heap hands out its greatest key first, so costs go in negated. The target must be set
    // before, as the penalty measures the triangles that it would leave.
    m_heap.set(number, -(std::isinf(cost) ? hopeless_cost : cost) - penalty(edge));
}

Vector3 collapse_engine::best_target(const collapse_edge& edge, const lod_quadric& quadric) const {
    const Placement policy = m_options.placement_policy;
    const Vector3 &a = m_model.position(edge.a), &b = m_model.position(edge.b);
    const std::optional<Vector3> optimum = policy >= Placement::optimum ? quadric.optimum() : std::nullopt;
    if (optimum) {
        // An optimum that is turned down here is not replaced by the best point on the edge: the
        // choice falls through to the ends and the middle.
        if (policy == Placement::optimum || among_neighbours(edge, *optimum)) return *optimum;
    } else if (policy >= Placement::on_edge) {
        if (const std::optional<Vector3> on_edge = quadric.optimum_between(b, a)) return *on_edge;
    }
    // On a tie `b` wins over `a`, and an end over the middle.
    const Vector3 end = cost_at(quadric, a) < cost_at(quadric, b) ? a : b, middle = (a + b) / 2;
    return policy != Placement::endpoint && cost_at(quadric, middle) < cost_at(quadric, end) ? middle : end;
}

bool collapse_engine::among_neighbours(const collapse_edge& edge, const Vector3& point) const {
    BoundingBox box;
    for (const int32_t end : {edge.a, edge.b})
        for (const int32_t other : m_vertices[end].edges) {
            box.add(m_model.position(m_edges[other].other_end(end)));
            // The box only grows, so once it holds the point the answer is settled. The edge
            // itself is in both lists, so its own ends count as well.
            if (box.contains(point)) return true;
        }
    return false;
}

double collapse_engine::penalty(const collapse_edge& edge) const {
    double sum = 0;
    const size_t valence = std::max(m_model.faces_at(edge.a).size(), m_model.faces_at(edge.b).size());
    if (int64_t(valence) > m_options.max_valence) sum += valence_penalty;
    if (m_options.meshing_penalty > 0 && m_options.compactness_ratio > 0) {
        // Both ends move to the target, so the triangles around each are tried. With a ratio of
        // 0.2 and a worst compactness of 0.05 this adds 100 * 0.15 = 15.
        const double worst =
            std::min(local_compactness(edge.a, edge.b, edge.target), local_compactness(edge.b, edge.a, edge.target));
        sum += compactness_penalty * std::max(0.0, m_options.compactness_ratio - worst);
    }
    return sum;
}

Corners collapse_engine::corners_after_move(int32_t face, int32_t vertex, const Vector3& position) const {
    Corners corners = m_model.corners(face);
    for (size_t corner = 0; corner < 3; ++corner)
        if (m_model.face(face)[corner] == vertex) corners[corner] = position;
    return corners;
}

double collapse_engine::local_compactness(int32_t vertex, int32_t partner, const Vector3& position) const {
    // Stays 1, the value of an equilateral triangle, if no face is left to try. Faces that also
    // use the partner are left out, since they vanish with the edge.
    double least = 1;
    for (const int32_t face : m_model.faces_at(vertex))
        if (!m_model.uses(face, partner))
            least = std::min(least, compactness(corners_after_move(face, vertex, position)));
    return least;
}

int collapse_engine::count_folds(int32_t vertex, int32_t partner, const Vector3& position) const {
    return int(std::ranges::count_if(m_model.faces_at(vertex), [&](int32_t face) {
        const auto before = unit_normal(m_model.corners(face));
        const auto after = unit_normal(corners_after_move(face, vertex, position));
        // A face that has no normal before or after the move gives nothing to compare, so it does
        // not count as folded.
        return !m_model.uses(face, partner) && before && after && dot(*before, *after) < local_validity_threshold;
    }));
}

bool collapse_engine::decimate(size_t target) {
    // A collapse may take more than one face, so the count can end below the target. False means
    // that the heap ran out first.
    while (m_model.valid_face_count() > target) {
        const std::optional<int32_t> cheapest = m_heap.extract();
        if (!cheapest) return false;
        collapse(m_edges[*cheapest]);
    }
    return true;
}

void collapse_engine::collapse(collapse_edge edge) {
    // Each collapse lies somewhere else, so in a large model nothing that it needs is in the cache. Asked for at once,
    // the surroundings arrive side by side and not one piece after the other.
    for (const int32_t end : {edge.a, edge.b}) {
        for (const int32_t other : m_vertices[end].edges) __builtin_prefetch(&m_edges[other]);
        for (const int32_t face : m_model.faces_at(end)) __builtin_prefetch(&m_model.face(face));
    }
    for (const int32_t end : {edge.a, edge.b})
        for (const int32_t other : m_vertices[end].edges) {
            const int32_t neighbour = m_edges[other].other_end(end);
            __builtin_prefetch(&m_vertices[neighbour].quadric);
            __builtin_prefetch(m_vertices[neighbour].edges.data());
            __builtin_prefetch(&m_model.position(neighbour));
            __builtin_prefetch(m_model.faces_at(neighbour).data());
        }

    // Such a level indexes the points of the input, so the vertex that stays must be the one that does not move.
    if (m_options.placement_policy == Placement::endpoint && edge.target != m_model.position(edge.a))
        std::swap(edge.a, edge.b);
    m_model.plan_contraction(edge.a, edge.b, edge.target, m_plan);
    // With `join_only` a plan that costs faces is dropped; the edge is off the heap already, so
    // decimate moves on to the next.
    if (!m_options.join_only || m_plan.dead_faces.empty()) carry_out_plan();
}

// The caller picks the pair: neither the heap nor `join_only` has a say, and no edge between the
// two is needed. They must differ, or the quadric would be added to itself.
void collapse_engine::contract(int32_t kept, int32_t removed, const Vector3& target) {
    m_model.plan_contraction(kept, removed, target, m_plan);
    carry_out_plan();
}

void collapse_engine::carry_out_plan() {
    // The observer sees the plan while the model is still unchanged. Rating comes last, as it
    // reads the new position and faces of the kept vertex and its complete edge list.
    if (observer) observer(m_plan);
    m_vertices[m_plan.kept].quadric += m_vertices[m_plan.removed].quadric;
    hand_over_edges(m_plan.kept, m_plan.removed);
    m_model.apply(m_plan);
    for (const int32_t edge : m_vertices[m_plan.kept].edges) rate(edge);
}

// Keeps two vertices from being joined by two edges. If 1 has the neighbours 2 and 3, and 2, with
// the neighbours 1, 3 and 4, is merged into it, then 2-1 and 2-3 are dropped and 2-4 becomes 1-4.
void collapse_engine::hand_over_edges(int32_t kept, int32_t removed) {
    const auto mark_neighbours = [&](bool mark) {
        // The kept vertex is marked too, so that an edge between the pair is dropped like a
        // duplicate.
        m_vertices[kept].joined = mark;
        for (const int32_t edge : m_vertices[kept].edges) m_vertices[m_edges[edge].other_end(kept)].joined = mark;
    };
    mark_neighbours(true);
    for (const int32_t edge : m_vertices[removed].edges) {
        const int32_t other = m_edges[edge].other_end(removed);
        if (m_vertices[other].joined) {
            erase_unordered(m_vertices[other].edges, edge);
            m_heap.remove(edge);
        } else {
            // Reuses the number, so the list of `other` stays valid; the empty target is filled
            // when carry_out_plan rates the edge.
            m_edges[edge] = {kept, other, {}};
            m_vertices[kept].edges.push_back(edge);
        }
    }
    m_vertices[removed].edges.clear();
    // The second marking no longer reaches this vertex, because its edge to the kept one is gone
    // from the list.
    m_vertices[removed].joined = false;
    mark_neighbours(false);
}

}  // namespace w3d
