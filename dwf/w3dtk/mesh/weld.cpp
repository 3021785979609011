/*
 * Merges near points in a sweep and rewrites the faces to match. Points are sorted by the sum of
 * their coordinates, so each unmerged point only has to look a short way ahead for others to join
 * it. This fills the vertex map, which the renumbering of polygons or strips then reads, so the
 * points must be done first. The last function feeds the welded shell to edge collapse, or skips
 * welding and clusters the points as they are.
 */
#include "dwf/w3dtk/mesh/weld.h"

#include <algorithm>
#include <cmath>

#include "dwf/w3dtk/mesh/geometry.h"
#include "dwf/w3dtk/mesh/quantize.h"
#include "dwf/w3dtk/mesh/simplify/clustering.h"
#include "dwf/w3dtk/mesh/simplify/edge_collapse.h"

namespace w3d {
namespace {

// Points that are near each other have keys that are near each other, so a sweep by key finds them all.
struct Candidate {
    float key;
    int32_t point;

    auto operator<=>(const Candidate&) const = default;
};

std::vector<Candidate> sorted_candidates(std::span<const float> points, const FaceList& faces, bool referenced_only) {
    std::vector<bool> wanted(points.size() / 3, !referenced_only);
    if (referenced_only)
        faces.for_each_run([&](const Run& run) {
            for (const int32_t index : run.indices) wanted[index] = true;
        });
    std::vector<Candidate> candidates;
    for (size_t i = 0; i < wanted.size(); ++i) {
        const float key = points[3 * i] + points[3 * i + 1] + points[3 * i + 2];
        // NaN has no place in an order, and the sort needs one. As infinity it goes to the end,
        // where infinity minus infinity is NaN and fails the window test, so such points stay
        // alone.
        if (wanted[i]) candidates.push_back({std::isnan(key) ? HUGE_VALF : key, int32_t(i)});
    }
    std::sort(candidates.begin(), candidates.end());
    return candidates;
}

// Of the edges that have a length; 0 without any.
double shortest_squared_edge(std::span<const float> points, const FaceList& faces) {
    double shortest = HUGE_VAL;
    faces.for_each_face([&](std::span<const Loop> loops) {
        for (const Loop loop : loops)
            for (size_t i = 0; i < loop.size(); ++i) {
                const Vector3 edge = point_at(points, loop[i]) - point_at(points, loop[(i + 1) % loop.size()]);
                // Edges of no length are passed over, or one repeated point would make every
                // relative tolerance 0. The comparison also fails for NaN.
                if (squared_length(edge) > 0) shortest = std::min(shortest, squared_length(edge));
            }
    });
    return std::isfinite(shortest) ? shortest : 0;
}

// The tolerances, squared.
struct Thresholds {
    double distance, normal, parameter;
};

std::vector<float> unit_vectors(std::span<const float> normals) {
    std::vector<float> units(normals.begin(), normals.end());
    for (size_t i = 0; i + 2 < units.size(); i += 3) {
        const std::span normal = std::span(units).subspan(i).first<3>();
        const double length = normal_length(normal);
        for (float& value : normal) value = float(value / length);
    }
    return units;
}

// REQUIRES: the shell's normals are unit vectors.
bool within(const Thresholds& limit, const WeldInput& shell, size_t a, size_t b) {
    const auto near = [&](std::span<const float> vectors, double threshold) {
        return squared_length(point_at(vectors, a) - point_at(vectors, b)) <= threshold;
    };
    if (!near(shell.points, limit.distance) || !(shell.normals.empty() || near(shell.normals, limit.normal)))
        return false;
    const size_t width = shell.parameters.empty() ? 0 : shell.parameter_width;
    for (size_t k = 0; k < width; ++k) {
        const double difference = shell.parameters[a * width + k] - shell.parameters[b * width + k];
        // Each parameter is held to the limit on its own, unlike points and normals, which are
        // compared by distance. The negation makes NaN count as different.
        if (!(difference * difference <= limit.parameter)) return false;
    }
    return true;
}

void weld_points(WeldInput shell, const FaceList& faces, const WeldOptions& options, Welded& result) {
    constexpr double rounding = 1e-12;  // of unit vectors that have one direction
    // A negative distance scales the squared edge: with -4 and a shortest edge of 5, 0.04 * 25 =
    // 1. Unit vectors at an angle are 2 - 2 cos(angle) apart, squared, so 60 degrees gives 1. At
    // angle 0 that would be 0, and the floor keeps float rounding from parting equal directions.
    const Thresholds limit{
        options.distance >= 0 ? options.distance * options.distance
                              : options.distance * -0.01 * shortest_squared_edge(shell.points, faces),
        std::max(2 - 2 * std::cos(options.normal_angle), rounding), options.parameter * options.parameter};
    // The sums of two points differ by at most the root of 3, about 1.73, times their distance.
    // The factor 3 covers that with some slack for keys rounded to float.
    const double window = 3 * std::sqrt(limit.distance);
    const std::vector<float> normals = unit_vectors(shell.normals);
    // `shell` is a copy made of spans, so this redirects it to the unit vectors without touching
    // the caller's. They must live as long as `same` is in use.
    shell.normals = normals;
    const auto same = [&](int32_t a, int32_t b) {
        return options.same ? options.same(a, b) : within(limit, shell, a, b);
    };

    const std::vector<Candidate> candidates = sorted_candidates(shell.points, faces, options.referenced_only);
    std::vector<int32_t>& map = result.vertex_map;
    map.assign(shell.points.size() / 3, -1);
    std::vector<int32_t> group;
    for (auto opener = candidates.begin(); opener != candidates.end(); ++opener) {
        if (map[opener->point] >= 0) continue;
        group = {opener->point};
        for (auto next = opener + 1; next != candidates.end() && next->key - opener->key <= window; ++next) {
            const auto matches = [&](int32_t member) { return same(member, next->point); };
            // A newcomer must match the whole group, not just one member, or a row of points could
            // creep together. With distance 1 and points at 0, 0.8 and 1.6 on an axis, the first
            // two merge, while the third is too far from the first and opens its own group.
            if (map[next->point] < 0 && std::ranges::all_of(group, matches)) group.push_back(next->point);
        }
        // The new number is the count of points so far, so it has to be read before the opener is
        // appended. The group takes the opener's exact position, not an average, which also keeps
        // the result in ascending order of keys.
        for (const int32_t member : group) map[member] = int32_t(result.points.size() / 3);
        const auto point = shell.points.subspan(3 * size_t(opener->point), 3);
        result.points.insert(result.points.end(), point.begin(), point.end());
    }
}

void renumber_polygons(const FaceList& faces, Welded& result) {
    int32_t kept = 0;
    faces.for_each_run([&](const Run& run) {
        // Still -1 unless an outline has been kept under this number, so an outline has to come
        // before its holes.
        int32_t& face = result.face_map[run.face];
        // A hole that outlived its face would be cut out of the face before.
        if (run.negative && face < 0) return;
        if (append_merged_run(run, result.vertex_map, result.faces) && !run.negative) face = kept++;
    });
}

// To leave a point out of a strip would turn all the triangles behind it over.
void renumber_strips(const FaceList& faces, Welded& result) {
    int32_t kept = 0;
    faces.for_each_run([&](const Run& run) {
        const int32_t count = int32_t(run.indices.size());
        result.faces.push_back(run.negative ? -count : count);
        // Never -1: a point that a face uses is always a candidate, and each candidate ends up in
        // a group.
        for (const int32_t index : run.indices) result.faces.push_back(result.vertex_map[index]);
        // Every triangle of a strip is a face of its own: a run of 5 points fills 3 entries,
        // starting at `run.face`.
        for (int32_t triangle = 0; triangle < count - 2; ++triangle) result.face_map[run.face + triangle] = kept++;
    });
}

}  // namespace

Welded weld(const WeldInput& shell, const WeldOptions& options) {
    const FaceList faces(shell.faces, shell.points.size() / 3, shell.form);
    Welded result;
    weld_points(shell, faces, options, result);
    // Has to be filled before the renumbering, since polygons read -1 as "dropped".
    result.face_map.assign(faces.face_count(), -1);
    if (shell.form == FaceForm::polygons)
        renumber_polygons(faces, result);
    else
        renumber_strips(faces, result);
    return result;
}

lod_result shell_weld_and_simplify(std::span<const float> points, std::span<const int32_t> faces, double ratio,
                                   bool weld_first) {
    if (!weld_first) return std::move(simplify_by_clustering(points, faces, float(ratio)).front());
    // With the default distance of 0, only points at equal positions merge, which joins faces that
    // have their own copies of a corner.
    const Welded welded = weld({points, faces});
    return std::move(simplify_by_edge_collapse(welded.points, welded.faces, float(ratio)).front());
}

}  // namespace w3d
