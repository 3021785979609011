#pragma once

// Simplifies a shell by collapsing its edges one by one, always the one that takes the surface least far from where it
// was. Slower than clustering, but it meets its number of faces and keeps the shape better. Faces must share their
// points to hang together: weld first. Points are arrays of x, y, z, and face lists hold polygons.

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "dwf/w3dtk/mesh/simplify/heap.h"
#include "dwf/w3dtk/mesh/simplify/lod_result.h"
#include "dwf/w3dtk/mesh/simplify/model.h"
#include "dwf/w3dtk/mesh/simplify/quadric.h"

namespace w3d {

// Where the two ends of an edge meet. Where a policy finds no point, the one before it is asked.
enum class Placement : int32_t {
    not_set = -1,
    endpoint,
    endpoint_or_midpoint,
    on_edge,
    optimum,
    bounded_optimum,  // Only inside the box around the neighbours; else an end or the middle.
};

// How much the plane of a face counts at its corners.
enum class Weighting : int32_t { not_set = -1, uniform, area, angle, raw_normal = 5 };

// A field of -1 stands for its default.
struct collapse_options {
    Placement placement_policy = Placement::bounded_optimum;
    Weighting weighting_policy = Weighting::area;
    float boundary_weight = 1000;  // How firmly open boundaries are held; 0 lets them go.
    float compactness_ratio = 0;   // Collapses that leave a face less compact than this come later,
    float meshing_penalty = 0;     // provided that this is above 0 too.
    int32_t join_only = 0;         // Not 0: no collapse may remove a face.
    float level_ratio = 0.5f;      // The share of faces that one level keeps of the one before.
    int32_t max_valence = 15;      // Edges at a vertex with more faces come last.
};

// At least one level, each with `ratio` of the triangles of the one before, or as near as the edges allow.
std::vector<lod_result> simplify_by_edge_collapse(std::span<const float> points, std::span<const int32_t> faces,
                                                  float ratio, int level_count = 1);

// One level with a vertex map, in place of what `level` held. Faces are taken to be convex, and holes are ignored.
// With Placement::endpoint the level has no points of its own.
void simplify_into_buffers(std::span<const float> points, std::span<const int32_t> faces,
                           const collapse_options& settings, float ratio, lod_result& level);

// Works on a model, which must outlive it and must not be changed by anybody else meanwhile.
class collapse_engine {
public:
    // `transform` moves the planes that errors are measured against.
    explicit collapse_engine(lod_model& model, const collapse_options& options = {},
                             const std::optional<Matrix4>& transform = {});

    // Collapses until the model has at most `target` faces. False if the edges ran out before.
    bool decimate(size_t target);

    // Makes one vertex of two, whether an edge joins them or not. REQUIRES: two different valid vertices.
    void contract(int32_t kept, int32_t removed, const Vector3& target);

    // Both look at the faces of `vertex` that do not use `partner`, as they would be with the vertex at `position`.
    double local_compactness(int32_t vertex, int32_t partner, const Vector3& position) const;
    int count_folds(int32_t vertex, int32_t partner, const Vector3& position) const;

    // As set, with the defaults filled in.
    const collapse_options& options() const { return m_options; }

    // Is told of each contraction before it happens.
    std::function<void(const Contraction&)> observer;
    // A face folds when the cosine between its old and its new normal is below this.
    double local_validity_threshold = 0;

private:
    struct collapse_vertex {
        lod_quadric quadric;
        std::vector<int32_t> edges;
        bool joined = false;  // Only during a collapse.
    };

    struct collapse_edge {
        int32_t a, b;
        Vector3 target;

        int32_t other_end(int32_t vertex) const { return vertex == a ? b : a; }
    };

    void add_face_quadrics(int32_t face);
    void hold_boundary(int32_t a, int32_t b, int32_t face);
    template <class Visit>
    void for_each_model_edge(Visit visit);

    // Finds the target and the cost of an edge, and gives it its place in the heap.
    void rate(int32_t edge);
    Vector3 best_target(const collapse_edge& edge, const lod_quadric& quadric) const;
    bool among_neighbours(const collapse_edge& edge, const Vector3& point) const;
    double penalty(const collapse_edge& edge) const;
    Corners corners_after_move(int32_t face, int32_t vertex, const Vector3& position) const;

    void collapse(collapse_edge edge);
    void carry_out_plan();
    void hand_over_edges(int32_t kept, int32_t removed);

    lod_model& m_model;
    const collapse_options m_options;
    std::vector<collapse_vertex> m_vertices;
    std::vector<collapse_edge> m_edges;
    lod_heap m_heap;  // Of edges, keyed by their negated cost.
    Contraction m_plan;
};

}  // namespace w3d
