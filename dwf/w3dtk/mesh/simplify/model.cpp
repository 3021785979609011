/*
 * Edits a triangle mesh held in parallel arrays, where each vertex lists the linked faces that
 * name it and each face names its three corners. Edits keep both directions in step by taking a
 * face out of the lists before its corners change and putting it back afterwards. Contractions go
 * through a plan, which is made first, then applied, and can be undone while the model is still as
 * the contraction left it. Dead faces and vertices are only marked, so numbers stay stable until
 * the vertices are compacted.
 */
#include "dwf/w3dtk/mesh/simplify/model.h"

#include <numeric>
#include <utility>

namespace w3d {
namespace {

// Drops the values whose new index is -1.
template <class Value>
void close_gaps(std::vector<Value>& values, std::span<const int32_t> new_index) {
    std::vector<Value> kept;
    for (size_t i = 0; i < std::min(values.size(), new_index.size()); ++i)
        if (new_index[i] >= 0) kept.push_back(std::move(values[i]));
    values = std::move(kept);
}

// Values bound to faces or to nothing stay as they are, since only vertices are renumbered.
template <class Value>
void close_gaps(ModelAttribute<Value>& attribute, std::span<const int32_t> new_index) {
    if (attribute.binding == Binding::vertex) close_gaps(attribute.values, new_index);
}

}  // namespace

Binding parse_binding(std::string_view name) {
    return name == "face" ? Binding::face : name == "vertex" ? Binding::vertex : Binding::unbound;
}

// Numbers left over after the last full triple are ignored.
lod_model::lod_model(std::span<const float> points) {
    m_positions.reserve(points.size() / 3);
    m_faces_at.reserve(points.size() / 3);
    for (size_t i = 0; i < points.size() / 3; ++i) add_vertex(point_at(points, i));
}

int32_t lod_model::add_vertex(const Vector3& position) {
    const int32_t vertex = vertex_count();
    m_positions.push_back(position);
    m_faces_at.emplace_back().reserve(room_at_vertex);
    m_merged_into.push_back(vertex);
    m_vertex_valid.push_back(true);
    m_visited.push_back(false);
    return vertex;
}

int32_t lod_model::add_face(const Triangle& corners) {
    const int32_t face = add_unlinked_face(corners);
    link(face);
    return face;
}

int32_t lod_model::add_unlinked_face(const Triangle& corners) {
    m_faces.push_back(corners);
    m_face_valid.push_back(true);
    ++m_valid_faces;
    return face_count() - 1;
}

void lod_model::add_colour(double red, double green, double blue) {
    // Rounds down, so 0.5 becomes 127. Channels above 1 give 255, and negative ones or NaN give 0.
    const auto byte = [](double channel) { return uint8_t(channel > 0 ? std::min(channel, 1.0) * 255 : 0); };
    colours.values.push_back({byte(red), byte(green), byte(blue)});
}

Corners lod_model::corners(int32_t face) const {
    const auto [a, b, c] = m_faces[face];
    return {m_positions[a], m_positions[b], m_positions[c]};
}

// Marks each corner when it is first met, so one shared by several faces is added once. Only the
// marks that were set are cleared again, which keeps the cost to the neighbourhood and not the
// whole mesh.
void lod_model::find_neighbours(int32_t vertex, std::vector<int32_t>& result) {
    result.clear();
    for (const int32_t face : m_faces_at[vertex])
        for (const int32_t corner : m_faces[face]) {
            if (corner == vertex || m_visited[corner]) continue;
            m_visited[corner] = true;
            result.push_back(corner);
        }
    for (const int32_t neighbour : result) m_visited[neighbour] = false;
}

void lod_model::find_faces_of_edge(int32_t a, int32_t b, std::vector<int32_t>& result) const {
    // Either list holds all faces of the edge, so the shorter one is searched.
    if (m_faces_at[a].size() > m_faces_at[b].size()) std::swap(a, b);
    result.clear();
    for (const int32_t face : m_faces_at[a])
        if (uses(face, b)) result.push_back(face);
}

// If 3 went into 2 and 2 into 1, the walk from 3 ends at 1, and the entries of 3 and 2 both become
// 1. Works on a copy, because undo needs the single steps.
std::vector<int32_t> lod_model::survivors() const {
    std::vector<int32_t> result = m_merged_into;
    for (int32_t vertex = 0; vertex < vertex_count(); ++vertex) {
        int32_t last = vertex;
        while (result[last] != last) last = result[last];
        // The whole chain learns its end, so that no chain is walked twice.
        for (int32_t step = vertex; step != last;) step = std::exchange(result[step], last);
    }
    return result;
}

// A face that names a vertex twice is listed there once.
void lod_model::link(int32_t face) {
    for (const int32_t corner : m_faces[face])
        if (std::vector<int32_t>& list = m_faces_at[corner]; list.empty() || list.back() != face) list.push_back(face);
}

void lod_model::unlink(int32_t face) {
    for (const int32_t corner : m_faces[face]) erase_unordered(m_faces_at[corner], face);
}

// The order matters: unlink finds the lists through the corners, so after the replacement it would
// no longer reach the list of `from`.
void lod_model::replace_corner(int32_t face, int32_t from, int32_t to) {
    unlink(face);
    std::ranges::replace(m_faces[face], from, to);
    link(face);
}

// -1 for a face that has no third vertex.
int32_t lod_model::opposite_corner(int32_t face, int32_t a, int32_t b) const {
    for (const int32_t corner : m_faces[face])
        if (corner != a && corner != b) return corner;
    return -1;
}

// The corners stay stored, because undo links the face again from them. The early return keeps a
// face from being counted out twice.
void lod_model::kill_face(int32_t face) {
    if (!m_face_valid[face]) return;
    m_face_valid[face] = false;
    --m_valid_faces;
    unlink(face);
}

// Each kill takes the face out of this very list, so the loop runs until the list is empty.
void lod_model::remove_vertex(int32_t vertex) {
    while (!m_faces_at[vertex].empty()) kill_face(m_faces_at[vertex].front());
    m_vertex_valid[vertex] = false;
}

void lod_model::plan_contraction(int32_t kept, int32_t removed, const Vector3& target, Contraction& plan) const {
    plan.kept = kept;
    plan.removed = removed;
    plan.target = target;
    plan.kept_from = m_positions[kept];
    plan.dead_faces.clear();
    plan.moving_faces.clear();
    // Faces that use only `kept` are in neither list: their corners stay the same and just the
    // position moves.
    for (const int32_t face : m_faces_at[removed])
        (uses(face, kept) ? plan.dead_faces : plan.moving_faces).push_back(face);
}

void lod_model::apply(const Contraction& plan) {
    m_positions[plan.kept] = plan.target;
    // All faces of `removed` leave it, so its list is emptied in one go instead of being searched
    // for each face.
    m_faces_at[plan.removed].clear();
    for (const int32_t face : plan.dead_faces) kill_face(face);
    for (const int32_t face : plan.moving_faces) {
        std::ranges::replace(m_faces[face], plan.removed, plan.kept);
        // A moving face did not use `kept` before, so it cannot be in this list already.
        m_faces_at[plan.kept].push_back(face);
    }
    m_vertex_valid[plan.removed] = false;
    m_merged_into[plan.removed] = plan.kept;
}

void lod_model::undo(const Contraction& plan) {
    m_merged_into[plan.removed] = plan.removed;
    m_vertex_valid[plan.removed] = true;
    // Since no moving face named `kept` before the contraction, every `kept` found in one now was
    // `removed`, and replacing it restores the old corners exactly.
    for (const int32_t face : plan.moving_faces) replace_corner(face, plan.kept, plan.removed);
    for (const int32_t face : plan.dead_faces) {
        m_face_valid[face] = true;
        ++m_valid_faces;
        link(face);
    }
    m_positions[plan.kept] = plan.kept_from;
}

// A face a, b, c becomes a, m, c and m, b, c, both wound as before. The faces are collected first
// because the loop changes the lists they come from. Without any face on the edge, the new vertex
// is still added.
int32_t lod_model::split_edge(int32_t a, int32_t b, std::optional<Vector3> position) {
    const int32_t middle = add_vertex(position.value_or((m_positions[a] + m_positions[b]) / 2));
    std::vector<int32_t> faces;
    find_faces_of_edge(a, b, faces);
    for (const int32_t face : faces) {
        Triangle other_half = m_faces[face];
        std::ranges::replace(other_half, a, middle);
        replace_corner(face, b, middle);
        add_face(other_half);
    }
    return middle;
}

void lod_model::split_face(int32_t face) {
    const auto [a, b, c] = m_faces[face];
    // Killed before its edges are split, so that split_edge cuts only the neighbours and not this
    // face. The four parts then share the new vertices with them.
    kill_face(face);
    const int32_t ab = split_edge(a, b), bc = split_edge(b, c), ca = split_edge(c, a);
    for (const Triangle& part : {Triangle{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {ab, bc, ca}}) add_face(part);
}

bool lod_model::flip_edge(int32_t a, int32_t b) {
    std::vector<int32_t> faces;
    find_faces_of_edge(a, b, faces);
    if (faces.size() != 2) return false;
    const int32_t first_tip = opposite_corner(faces[0], a, b), second_tip = opposite_corner(faces[1], a, b);
    // A missing tip means that a face names an end twice. With equal tips, the replacement would
    // leave each face naming that tip twice.
    if (first_tip < 0 || second_tip < 0 || first_tip == second_tip) return false;
    // Faces a, b, c and b, a, d become a, d, c and b, c, d, which keeps their winding.
    replace_corner(faces[0], b, second_tip);
    replace_corner(faces[1], a, first_tip);
    return true;
}

std::vector<int32_t> lod_model::compact_vertices() {
    std::vector<int32_t> new_index;
    int32_t count = 0;
    for (const bool valid : m_vertex_valid) new_index.push_back(valid ? count++ : -1);

    for (int32_t face = 0; face < face_count(); ++face) {
        // Dead faces keep their old corner numbers, which mean nothing from here on.
        if (!m_face_valid[face]) continue;
        for (int32_t& corner : m_faces[face]) corner = new_index[corner];
    }
    close_gaps(m_positions, new_index);
    // The lists hold face numbers, which do not change, so they only move along with their
    // vertices.
    close_gaps(m_faces_at, new_index);
    close_gaps(colours, new_index);
    close_gaps(normals, new_index);
    close_gaps(texture_coordinates, new_index);
    m_vertex_valid.assign(count, true);
    // All marks are false between calls, so it does not matter which ones are cut off.
    m_visited.resize(count);
    m_merged_into.resize(count);
    std::iota(m_merged_into.begin(), m_merged_into.end(), 0);
    return new_index;
}

}  // namespace w3d
