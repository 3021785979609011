#pragma once

// A triangle mesh that can be edited: each vertex knows the faces that use it. It need not be manifold, and a face may
// name a vertex twice. Vertices and faces keep their numbers when others go; those that went are no longer valid.
// REQUIRES, everywhere: numbers passed in name vertices and faces of this model.

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "dwf/w3dtk/mesh/face_list.h"
#include "dwf/w3dtk/mesh/geometry.h"

namespace w3d {

// What the values of an attribute belong to.
enum class Binding { unbound, face, vertex };

// Any name but "face" and "vertex" is unbound.
Binding parse_binding(std::string_view name);

template <class Value>
struct ModelAttribute {
    Binding binding = Binding::unbound;
    std::vector<Value> values;
};

// Two vertices becoming one, with all that it takes to part them again.
struct Contraction {
    int32_t kept = 0, removed = 0;
    Vector3 target, kept_from;          // Where `kept` goes, and where it stood.
    std::vector<int32_t> dead_faces;    // Those that use both.
    std::vector<int32_t> moving_faces;  // The other faces of `removed`.
};

// The room that a list of the faces or edges at a vertex starts with. Six are usual; a list that a contraction makes
// outgrow its room moves far away from those of its neighbours, which costs time ever after.
constexpr size_t room_at_vertex = 10;

// Takes one `value` out of a list whose order does not matter.
inline void erase_unordered(std::vector<int32_t>& list, int32_t value) {
    const auto found = std::ranges::find(list, value);
    if (found == list.end()) return;
    *found = list.back();
    list.pop_back();
}

class lod_model {
public:
    // With a vertex for each x, y, z.
    explicit lod_model(std::span<const float> points = {});

    int32_t add_vertex(const Vector3& position);
    int32_t add_face(const Triangle& corners);
    // The vertices do not learn of this face, so no change to them reaches it.
    int32_t add_unlinked_face(const Triangle& corners);
    // Channels from 0 to 1.
    void add_colour(double red, double green, double blue);

    int32_t vertex_count() const { return int32_t(m_positions.size()); }
    int32_t face_count() const { return int32_t(m_faces.size()); }
    size_t valid_vertex_count() const { return std::ranges::count(m_vertex_valid, true); }
    size_t valid_face_count() const { return m_valid_faces; }
    bool vertex_is_valid(int32_t vertex) const { return m_vertex_valid[vertex]; }
    bool face_is_valid(int32_t face) const { return m_face_valid[face]; }

    const Vector3& position(int32_t vertex) const { return m_positions[vertex]; }
    const Triangle& face(int32_t face) const { return m_faces[face]; }
    Corners corners(int32_t face) const;
    bool uses(int32_t face, int32_t vertex) const { return std::ranges::count(m_faces[face], vertex) > 0; }
    std::span<const int32_t> faces_at(int32_t vertex) const { return m_faces_at[vertex]; }

    // Replaces the content of `result` by the vertices that share a face with this one, each once.
    void find_neighbours(int32_t vertex, std::vector<int32_t>& result);
    // Replaces the content of `result` by the faces that use both vertices.
    void find_faces_of_edge(int32_t a, int32_t b, std::vector<int32_t>& result) const;

    // For each vertex the one that it has become, through any number of contractions; itself if it was in none.
    std::vector<int32_t> survivors() const;

    void kill_face(int32_t face);
    // With its faces. Its attributes go when the vertices are compacted.
    void remove_vertex(int32_t vertex);

    // Fills `plan`, changing nothing. REQUIRES: two different vertices; they need not share an edge.
    void plan_contraction(int32_t kept, int32_t removed, const Vector3& target, Contraction& plan) const;
    // REQUIRES: the model is as it was when the plan was made.
    void apply(const Contraction& plan);
    // REQUIRES: the model is as the contraction left it.
    void undo(const Contraction& plan);

    // Cuts each face of the edge in two at a new vertex, which it returns; by default in the middle.
    int32_t split_edge(int32_t a, int32_t b, std::optional<Vector3> position = {});
    // Into four, at the middles of its edges. The faces next to it are cut in two, so that no crack opens.
    void split_face(int32_t face);
    // Puts the other diagonal of its two faces in place of the edge. False unless it has exactly two.
    bool flip_edge(int32_t a, int32_t b);

    // Renumbers the valid vertices from 0 in their order, and their attributes with them. Earlier contractions are
    // forgotten. Returns the new number of each old vertex, or -1.
    std::vector<int32_t> compact_vertices();

    ModelAttribute<std::array<uint8_t, 3>> colours;
    ModelAttribute<Vector3> normals;
    ModelAttribute<std::array<double, 2>> texture_coordinates;

private:
    void link(int32_t face);
    void unlink(int32_t face);
    void replace_corner(int32_t face, int32_t from, int32_t to);
    int32_t opposite_corner(int32_t face, int32_t a, int32_t b) const;

    std::vector<Vector3> m_positions;
    std::vector<std::vector<int32_t>> m_faces_at;
    std::vector<int32_t> m_merged_into;
    std::vector<bool> m_vertex_valid;
    std::vector<bool> m_visited;  // All false between calls.

    std::vector<Triangle> m_faces;
    std::vector<bool> m_face_valid;
    size_t m_valid_faces = 0;
};

}  // namespace w3d
