/*
 * Compresses a shell of faces, points and normals into an edgebreaker stream that readers of the
 * target version can take. A surface is built from the faces and traversed into ops, and these ops
 * are at once decoded again, which shows how a reader will number the vertices. From that
 * numbering comes the map of kept points, by which points and normals are reordered before they
 * are predicted and encoded. The workspace gathers the results until it is written as bytes, and a
 * step that fails ends everything with nullopt.
 */
#include <algorithm>
#include <utility>

#include "dwf/w3dtk/limits.h"
#include "dwf/w3dtk/mesh/edgebreaker/edgebreaker.h"
#include "dwf/w3dtk/mesh/edgebreaker/prediction.h"
#include "dwf/w3dtk/mesh/edgebreaker/traversal.h"
#include "dwf/w3dtk/mesh/quantize.h"

namespace w3d {
namespace edgebreaker {
namespace {

// The first versions of the stream whose readers can take each of these.
namespace since {
constexpr int residual_streams = 601;
constexpr int normals = 651;
constexpr int combined_form = 906;
constexpr int wide_codes = 1000;
constexpr int normals_without_box = 1025;
}  // namespace since

// A closed surface of triangles has just under 8.
constexpr size_t most_face_words_per_point = 8;
constexpr int most_attempts = 3;

bool is_suitable(size_t point_count, std::span<const int32_t> words, FaceForm form) {
    const FaceList faces(words, point_count, form);
    // The test for zero points must stand before the division. That rounds down, so 8 points may
    // have 71 words but not 72.
    return point_count > 0 && point_count <= limits::count && words.size() / point_count <= most_face_words_per_point &&
           !faces.has_negative_runs() && faces.is_sound();
}

edgebreaker_config with_defaults(edgebreaker_config config) {
    const edgebreaker_config defaults;
    std::ranges::replace(config.point_bits, -1, default_bit_counts[0]);
    std::ranges::replace(config.normal_bits, -1, default_bit_counts[0]);
    if (config.vertex_capacity_factor == -1) config.vertex_capacity_factor = defaults.vertex_capacity_factor;
    if (config.target_version == -1) config.target_version = defaults.target_version;
    return config;
}

// A workspace that lacks only what comes from the shell.
std::optional<Workspace> start_workspace(const edgebreaker_config& config) {
    const int version = config.target_version;
    Workspace workspace;
    // Each threshold is the first version that has the feature: 906 gives the combined form, 905
    // separate normals and 650 points only.
    workspace.form = version >= since::combined_form ? Form::combined
                     : version >= since::normals     ? Form::separate_normals
                                                     : Form::points_only;
    workspace.short_residuals = version < since::residual_streams;
    edgebreaker_extras& extras = workspace.extras;
    extras.point_bits = config.point_bits;
    if (version >= since::normals) extras.normal_bits = config.normal_bits;
    const int most_bits = version >= since::wide_codes ? 32 : 16;
    if (!are_bit_counts(extras.point_bits, most_bits) || !are_bit_counts(extras.normal_bits, most_bits))
        return std::nullopt;
    return workspace;
}

// When a traversal gives nothing, all boundaries are closed and the changed surface is tried
// again, three times at the most. Room is checked before each attempt and once more after a
// success, as the traversal also gets the surface to change.
std::optional<Traversal> traverse_without_handles(Surface& surface, size_t vertex_capacity) {
    const auto has_room = [&] {
        return surface.vertex_count() <= vertex_capacity && surface.corners().size() / 3 <= limits::count;
    };
    for (int attempt = 0; attempt < most_attempts && has_room(); ++attempt) {
        if (std::optional<Traversal> traversal = traverse(surface))
            return has_room() ? std::move(traversal) : std::nullopt;
        surface.close_all_boundaries();
    }
    return std::nullopt;
}

// For each vertex that the reader will decode, the given point that it stands for; none for a dummy.
std::vector<int32_t> sources_of(const Connectivity& decoded, const Surface& surface, std::span<const int32_t> gates) {
    std::vector<int32_t> sources(decoded.vertex_count);
    // The decoder adds one triangle for each op, with its corners in the order gate, next, tip.
    // Walking the gates in the order of the ops therefore pairs each decoded corner with a corner
    // of the surface.
    for (int32_t decoded_corner = 0; const int32_t gate : gates)
        for (const int32_t corner : {gate, next(gate), previous(gate)})
            sources[decoded.corners.vertex(decoded_corner++)] = surface.point_at(corner);
    return sources;
}

// Gives the vertex map, and enters the vertices that get no point of their own into the extras.
std::vector<int32_t> map_vertices(std::span<const int32_t> sources, size_t point_count, edgebreaker_extras& extras) {
    // Numbers go to vertices in rising order, just as number_points() hands them out again.
    // Sources {5, none, 5, 2} give the map {5, 2}, the dummy 1 and the merge {2, 0}. A point that
    // no vertex stands for drops out.
    std::vector<int32_t> map, new_numbers(point_count, none);
    map.reserve(point_count);
    for (int32_t vertex = 0; vertex < std::ssize(sources); ++vertex) {
        const int32_t source = sources[vertex];
        if (source == none) {
            extras.dummies.push_back(vertex);
        } else if (new_numbers[source] != none) {
            extras.vertex_merges.push_back({vertex, new_numbers[source]});
        } else {
            new_numbers[source] = int32_t(map.size());
            map.push_back(source);
        }
    }
    return map;
}

std::vector<Strip> locate_strips(const Surface& surface, std::span<const int32_t> gates) {
    std::vector<Strip> strips;
    for (int32_t triangle = 0; triangle < std::ssize(gates); ++triangle) {
        // A decoded triangle starts at its gate, so its first corner in the surface may come
        // later. Gate 7 needs 2 turns: the decoded corners are 7, 8 and 6, and 6 is the first of
        // surface triangle 2.
        const int32_t gate = gates[triangle], turns_to_first_corner = (3 - gate % 3) % 3;
        if (const int32_t size = surface.strip_size(gate / 3))
            strips.push_back({3 * triangle + turns_to_first_corner, size});
    }
    return strips;
}

std::vector<float> in_map_order(std::span<const float> values, std::span<const int32_t> map) {
    std::vector<float> ordered(3 * map.size());
    // The values need three floats for every point that the map names; entry 5 takes floats 15 to
    // 17.
    for (size_t i = 0; i < map.size(); ++i) std::copy_n(&values[3 * map[i]], 3, &ordered[3 * i]);
    return ordered;
}

bool encode_values(const Prediction& prediction, std::span<const float> points, std::span<const float> normals,
                   std::span<const int32_t> map, const edgebreaker_config& config, Workspace& workspace) {
    edgebreaker_extras& extras = workspace.extras;
    workspace.seed_count = prediction.seed_count();
    workspace.predicted_count = prediction.predicted_count();
    if (!points.empty()) {
        const std::vector<float> ordered = in_map_order(points, map);
        // The box is measured over the mapped points alone, so a point that no face uses cannot
        // widen it and coarsen the others. It goes into the extras only if the caller has set
        // none.
        if (!config.box) std::ranges::copy(bounding_box(ordered, 3), extras.box.emplace().begin());
        const QuantizationBox& box = config.box ? *config.box : *extras.box;
        if (!are_finite(ordered) || !are_finite(box)) return false;
        workspace.points = prediction.encode(ordered, box, extras.point_bits);
        if (!workspace.points) return false;
    }
    if (!normals.empty() && config.target_version >= since::normals) {
        // Normals are always quantized in their own box. Only for targets below 1025, and only if
        // there is no other box, must that one be entered for the reader as well.
        if (!config.box && !extras.box && config.target_version < since::normals_without_box) extras.box = normal_box;
        std::vector<float> ordered = in_map_order(normals, map);
        make_unit_normals(ordered, extras.normal_bits, Quantizer::Step::divided);
        workspace.normals = prediction.encode(ordered, normal_box, extras.normal_bits);
        if (!workspace.normals) return false;
    }
    return true;
}

}  // namespace
}  // namespace edgebreaker

std::optional<CompressedShell> edgebreaker_compress(size_t point_count, std::span<const float> points,
                                                    std::span<const float> normals, std::span<const int32_t> faces,
                                                    const edgebreaker_config& options) {
    using namespace edgebreaker;
    const edgebreaker_config config = with_defaults(options);
    std::optional<Workspace> workspace = start_workspace(config);
    if (!workspace || !is_suitable(point_count, faces, config.face_form)) return std::nullopt;

    const double capacity = double(point_count) * config.vertex_capacity_factor;
    // Written as a negation so that a NaN factor fails too. The check must come before the cast,
    // which is undefined for a double outside the range of size_t.
    if (!(capacity >= 0 && capacity <= INT32_MAX)) return std::nullopt;
    const auto vertex_capacity = size_t(capacity);
    std::optional<Surface> surface = Surface::build(faces, config.face_form, point_count, vertex_capacity);
    if (!surface) return std::nullopt;
    std::optional<Traversal> traversal = traverse_without_handles(*surface, vertex_capacity);
    if (!traversal) return std::nullopt;
    workspace->ops = std::move(traversal->ops);
    if (surface->keeps_strips() && workspace->form == Form::combined)
        workspace->strips = locate_strips(*surface, traversal->gates);

    // Ops that the decoder refuses are never written, for instance when 100 ops need more than
    // 6400 steps along the loops, or when a triangle of the combined form uses a vertex twice.
    std::optional<Connectivity> decoded = decode_ops(*workspace, surface->vertex_count());
    if (!decoded) return std::nullopt;
    // This needs the decoder's own vertex numbers, so it must run before number_points() replaces
    // them with point numbers.
    std::vector<int32_t> map =
        map_vertices(sources_of(*decoded, *surface, traversal->gates), point_count, workspace->extras);
    workspace->point_count = int32_t(map.size());
    if (!number_points(workspace->extras, workspace->point_count, *decoded)) return std::nullopt;

    // Built only now, because prediction must work on point numbers, with dummies cut off and
    // merged vertices joined, as in the order of the map.
    const Prediction prediction(workspace->form, *decoded, workspace->point_count);
    if (!encode_values(prediction, points, normals, map, config, *workspace)) return std::nullopt;
    std::optional<std::vector<uint8_t>> bytes = write_workspace(*workspace);
    if (!bytes) return std::nullopt;
    // Entry i of the map is the caller's index of stored point i, for putting other data of the
    // points in the same order.
    return CompressedShell{std::move(*bytes), std::move(map)};
}

}  // namespace w3d
