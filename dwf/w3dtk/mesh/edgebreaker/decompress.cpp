/*
 * Turns a workspace back into a shell. The block is parsed, the ops are replayed into a corner
 * table, and its vertices are renumbered as points. The values and faces are then read off that
 * table. Connectivity has to come first, because the residuals mean nothing until the order and
 * the predictors of the points are known. Failure in any of these steps gives up the whole shell,
 * except that strips which do not fit are dropped in favour of triangles.
 */
#include <algorithm>
#include <utility>

#include "dwf/w3dtk/mesh/edgebreaker/edgebreaker.h"
#include "dwf/w3dtk/mesh/edgebreaker/prediction.h"

namespace w3d {
namespace edgebreaker {
namespace {

std::vector<int32_t> list_triangles(const corner_table& corners) {
    std::vector<int32_t> faces;
    faces.reserve(corners.size() / 3 * 4);
    for (int32_t first = 0; first < corners.size(); first += 3) {
        // number_points() leaves a triangle at a dummy without points, so looking at its first
        // corner is enough to skip the filling of a hole.
        if (corners.vertex(first) == none) continue;
        faces.push_back(3);
        for (int32_t corner = first; corner < first + 3; ++corner) faces.push_back(corners.vertex(corner));
    }
    return faces;
}

// Gives nothing if a strip leaves the surface, or if the strips have not as many triangles as the surface.
std::optional<std::vector<int32_t>> list_strips(const corner_table& corners, const std::vector<Strip>& strips) {
    int64_t triangles_left = 0;
    for (int32_t first = 0; first < corners.size(); first += 3) triangles_left += corners.vertex(first) != none;

    std::vector<int32_t> faces;
    // A strip takes one word for its size and two more than it has triangles: 3 triangles make 5
    // vertices and 6 words. The second bound keeps a long list of strips from reserving more than
    // single triangles would need.
    faces.reserve(std::min<size_t>(triangles_left + 3 * strips.size(), 4 * triangles_left));
    for (const auto [first, size] : strips) {
        if (corners.vertex(first) == none) return std::nullopt;
        faces.insert(faces.end(),
                     {size, corners.vertex(first), corners.vertex(next(first)), corners.vertex(previous(first))});
        int32_t exit = next(first);
        for (int32_t i = 3; i < size; ++i) {
            // The fill of a closed hole has lost its neighbours by now, so a strip that runs into
            // one ends here as well.
            const int32_t entry = corners.mate(exit);
            if (entry == none) return std::nullopt;
            faces.push_back(corners.vertex(previous(entry)));
            // The sides alternate. After v0 v1 v2 the exit is the edge v1 to v2, and the neighbour
            // brings v3. At i = 3 the strip leaves by v3 to v2, at i = 4 by v3 to v4.
            exit = i % 2 == 1 ? previous(entry) : next(entry);
        }
        triangles_left -= size - 2;
    }
    if (triangles_left != 0) return std::nullopt;
    return faces;
}

// Uses the residuals up.
bool decode_values(Workspace& workspace, const Connectivity& connectivity, const edgebreaker_decompress_config& config,
                   DecompressedShell& shell) {
    if (!workspace.points && !workspace.normals) return true;
    const edgebreaker_extras& extras = workspace.extras;
    if (workspace.points && !extras.box && !config.box) return false;

    const Prediction prediction(workspace.form, connectivity, workspace.point_count);
    // decode() takes three residuals for each seed and step without looking for their end, so the
    // counts in the workspace must match those that the surface yields.
    if (prediction.seed_count() != workspace.seed_count || prediction.predicted_count() != workspace.predicted_count)
        return false;
    if (workspace.points)
        shell.points =
            prediction.decode(std::move(*workspace.points), extras.box ? *extras.box : *config.box, extras.point_bits);
    if (workspace.normals)
        shell.normals = prediction.decode(std::move(*workspace.normals), normal_box, extras.normal_bits);
    return true;
}

}  // namespace
}  // namespace edgebreaker

uint64_t show_edgebreaker_decompress_size(std::span<const uint8_t> bytes) { return edgebreaker::decoding_size(bytes); }

std::optional<DecompressedShell> edgebreaker_decompress(std::span<const uint8_t> bytes,
                                                        const edgebreaker_decompress_config& config) {
    using namespace edgebreaker;
    std::optional<Workspace> workspace = read_workspace(bytes);
    if (!workspace) return std::nullopt;
    const edgebreaker_extras& extras = workspace->extras;
    // Each dummy and each merge accounts for one vertex beyond the points: 100 points, 2 dummies
    // and 3 merges allow 105.
    std::optional<Connectivity> connectivity =
        decode_ops(*workspace, workspace->point_count + extras.dummies.size() + extras.vertex_merges.size());
    if (!connectivity || !number_points(extras, workspace->point_count, *connectivity)) return std::nullopt;

    DecompressedShell shell;
    shell.point_count = workspace->point_count;
    if (!decode_values(*workspace, *connectivity, config, shell)) return std::nullopt;

    // Only the form of the list depends on the strips, so a failure here does not cost the shell.
    auto strips = workspace->strips ? list_strips(connectivity->corners, *workspace->strips) : std::nullopt;
    shell.face_form = strips ? FaceForm::strips : FaceForm::polygons;
    shell.faces = strips ? std::move(*strips) : list_triangles(connectivity->corners);
    return shell;
}

}  // namespace w3d
