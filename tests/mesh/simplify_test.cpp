// Both simplifiers on real shapes, and on senseless ones.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "dwf/w3dtk/mesh/simplify/clustering.h"
#include "dwf/w3dtk/mesh/simplify/edge_collapse.h"
#include "tests/mesh/shapes.h"

namespace w3d {
namespace {

using shapes::Shape;
using testing::Each;
using testing::ElementsAre;
using Floats = std::vector<float>;
using Words = std::vector<int32_t>;

// Takes just the first three corners of the first loop of each face, so it is for lists of
// triangles. The soundness check comes first, since the indices are then used to look up points.
std::vector<Corners> triangles_of(std::span<const float> points, const Words& words) {
    const FaceList faces(words, points.size() / 3);
    EXPECT_TRUE(faces.is_sound());
    std::vector<Corners> triangles;
    faces.for_each_face([&](std::span<const Loop> loops) {
        const Loop at = loops[0];
        triangles.push_back({point_at(points, at[0]), point_at(points, at[1]), point_at(points, at[2])});
    });
    return triangles;
}

double area_of(const lod_result& level) {
    double sum = 0;
    for (const Corners& triangle : triangles_of(level.points, level.faces)) sum += area(triangle);
    return sum;
}

// Adds up the signed volumes of the pyramids from the origin to each triangle. Only a closed shell
// that faces outwards comes near 4/3 pi this way; a gap or an inside-out face takes volume away.
// Volume goes with the cube of the radius, hence three times the tolerance.
void expect_unit_sphere(std::span<const float> points, const Words& faces, double tolerance) {
    double volume = 0, farthest = 0;
    for (const Corners& triangle : triangles_of(points, faces)) {
        volume += dot(triangle[0], raw_normal(triangle)) / 6;
        for (const Vector3& corner : triangle) farthest = std::max(farthest, std::abs(length(corner) - 1));
    }
    EXPECT_LT(farthest, tolerance);
    EXPECT_NEAR(volume / (4 * std::numbers::pi / 3), 1, 3 * tolerance);
}

// Steps four words at a time, a count and three indices, so the shape must have nothing but
// triangles.
lod_model model_of(const Shape& shape) {
    lod_model model(shape.points);
    for (size_t i = 0; i < shape.faces.size(); i += 4)
        model.add_face({shape.faces[i + 1], shape.faces[i + 2], shape.faces[i + 3]});
    return model;
}

TEST(EdgeCollapse, EachLevelOfASphereHasItsShareAndIsASphere) {
    const Shape sphere = shapes::shuffled(shapes::sphere(26, 40), 1);
    size_t faces = 2000;
    for (const lod_result& level : simplify_by_edge_collapse(sphere.points, sphere.faces, 0.5f, 3)) {
        faces /= 2;
        // Each triangle takes four words: its count and three indices.
        EXPECT_EQ(level.faces.size(), 4 * faces);
        // A closed shell of triangles in one piece, without handles, has half as many points as
        // faces, plus two. The 1000 faces of the first level thus need 502 points.
        EXPECT_EQ(level.point_count, faces / 2 + 2);
        expect_unit_sphere(level.points, level.faces, 0.025);
    }
    // Three halvings of 2000 give 250. Without this, too few levels would go unnoticed.
    EXPECT_EQ(faces, 250u);
}

TEST(EdgeCollapse, EveryPolicyKeepsASphereAndMapsEachPointNearby) {
    const Shape sphere = shapes::sphere(21, 15);
    for (const int placement : {-1, 0, 1, 2, 3, 4})
        for (const int weighting : {0, 1, 2, 5}) {
            SCOPED_TRACE(testing::PrintToString(std::pair(placement, weighting)));
            lod_result level;
            simplify_into_buffers(sphere.points, sphere.faces, {Placement(placement), Weighting(weighting)}, 0.5f,
                                  level);
            // Placement 0 makes no new points, and its faces go on using the indices of the old
            // ones. That is why the lines below choose between two point lists.
            EXPECT_EQ(level.points.empty(), placement == 0);
            EXPECT_EQ(level.faces.size(), sphere.faces.size() / 2);
            const Floats& points = placement == 0 ? sphere.points : level.points;
            expect_unit_sphere(points, level.faces, 0.03);
            for (int32_t i = 0; i < sphere.point_count(); ++i) {
                // The cast turns a negative index into a huge number, so this refuses points that
                // are mapped to nothing as well as indices past the end.
                ASSERT_LT(size_t(level.vertex_map.at(i)), points.size() / 3);
                ASSERT_LT(length(point_at(points, level.vertex_map[i]) - point_at(sphere.points, i)), 0.6);
            }
        }
}

TEST(EdgeCollapse, BoundariesHoldUnlessLetGo) {
    Shape square = shapes::sheet(10, 10);
    // With every face in one plane, moving points about within it costs nothing as far as the
    // faces go. What holds the outline is then the boundary weight alone.
    for (size_t z = 2; z < square.points.size(); z += 3) square.points[z] = 0;
    lod_result level;
    simplify_into_buffers(square.points, square.faces, {.boundary_weight = -1}, 0.01f, level);
    EXPECT_NEAR(area_of(level), 1, 1e-5);
    // The buffers of the run before are used again, so the simplifier must replace what is in them
    // and not add to it.
    simplify_into_buffers(square.points, square.faces, {.boundary_weight = 0}, 0.01f, level);
    EXPECT_LT(area_of(level), 0.9);

    // The corners of the square must be the ones whose indices survive.
    simplify_into_buffers(square.points, square.faces, {Placement::endpoint}, 0.01f, level);
    // Endpoint placement leaves the point list empty, so the old points are put in to measure the
    // faces by. The area is 1 only if all four corners of the square are still in use.
    level.points = square.points;
    EXPECT_NEAR(area_of(level), 1, 1e-5);
}

TEST(EdgeCollapse, CutsPolygonsUp) {
    const Floats points = {0, 0, 0, 4, 0, 0, 4, 4, 0, 0, 4, 0, 2, 1, 0, 3, 1, 0, 3, 2, 0};
    const Words square = {4, 0, 1, 2, 3, -3, 4, 5, 6}, triangle = {3, 0, 1, 2, -3, 4, 5, 6};
    // The ratio 1 takes no faces away, so this shows the cutting alone. The square has the area 16
    // and the hole, which the count -3 opens, has 0.5.
    EXPECT_EQ(area_of(simplify_by_edge_collapse(points, square, 1)[0]), 15.5);
    // A face that is a triangle already passes through as it is, and its hole is dropped.
    EXPECT_THAT(simplify_by_edge_collapse(points, triangle, 1)[0].faces, ElementsAre(3, 0, 1, 2));
    lod_result level;
    simplify_into_buffers(points, square, {}, 1, level);
    // Here the hole is dropped from the square too, and the outline becomes a fan about its first
    // corner.
    EXPECT_THAT(level.faces, ElementsAre(3, 0, 1, 2, 3, 0, 2, 3));
}

TEST(EdgeCollapse, EdgesAtABusyVertexComeLast) {
    for (const int32_t max_valence : {15, 16}) {
        // The centre has 16 faces and is in the plane of all, so that its edges cost nothing.
        lod_model model = model_of(shapes::disc(1, 16));
        collapse_engine engine(model, {.max_valence = max_valence});
        std::vector<bool> at_centre;
        // Vertices 0 to 15 are the rim and 16 is the centre.
        engine.observer = [&](const Contraction& plan) { at_centre.push_back(plan.kept == 16 || plan.removed == 16); };
        // One contraction is enough either way: an edge of the rim takes one face with it and an
        // edge at the centre takes two, which leaves 15 or 14. The observer is thus called just
        // once.
        EXPECT_TRUE(engine.decimate(15));
        // With a limit of 16 the centre is not too busy and its free edges win. With 15 they must
        // wait, and an edge of the rim goes first although it costs more.
        EXPECT_THAT(at_centre, ElementsAre(max_valence == 16));
    }
}

TEST(EdgeCollapse, PointsThatAreNoNumbersDoNotPileUpOnOneVertex) {
    const shapes::Shape sheet = shapes::sheet(40, 40);
    // With NAN everywhere the positions say nothing about which edge is best, so only the valence
    // limit can spread the contractions out.
    const lod_result level = simplify_by_edge_collapse(std::vector(sheet.points.size(), NAN), sheet.faces, 0.25f)[0];
    std::vector<int> uses(level.point_count);
    FaceList(level.faces, level.point_count).for_each_run([&](const w3d::Run& run) {
        for (const int32_t index : run.indices) ++uses[index];
    });
    // Two vertices that are each within the limit can be joined into one with nearly twice as many
    // faces.
    EXPECT_LE(std::ranges::max(uses), 2 * collapse_options{}.max_valence);
}

TEST(EdgeCollapse, ThePenaltyKeepsFacesCompact) {
    const auto worst_face = [](float meshing_penalty) {
        const Shape sheet = shapes::sheet(20, 20);
        lod_result level;
        simplify_into_buffers(sheet.points, sheet.faces,
                              {.compactness_ratio = 0.5f, .meshing_penalty = meshing_penalty}, 0.3f, level);
        double worst = 1;
        // One sliver is enough to spoil a mesh, so the least compact face counts and not the
        // average.
        for (const Corners& face : triangles_of(level.points, level.faces)) worst = std::min(worst, compactness(face));
        return worst;
    };
    EXPECT_GT(worst_face(1), worst_face(0) + 0.1);
}

TEST(EdgeCollapse, JoinsPiecesAndCountsFolds) {
    Shape pieces = shapes::disc(1, 4);
    pieces.add_piece(shapes::disc(1, 4), 2);
    lod_model model = model_of(pieces);
    collapse_engine engine(model, {.join_only = 1});
    // Vertex 4 is the centre of the first disc and 0 is on its rim. The two faces at their edge
    // vanish, so only the other two can fold. At x = 0.5 the centre is still on the same side of
    // their outer edges, but at x = -2 it has passed both.
    EXPECT_EQ(engine.count_folds(4, 0, {0.5, 0, 0}), 0);
    EXPECT_EQ(engine.count_folds(4, 0, {-2, 0, 0}), 2);
    // Vertex 7 is on the rim of the second disc, where it touches the first. The two share no
    // face, so none is lost, and vertex 0 now has two faces from each disc.
    engine.contract(0, 7, {1, 0, 0});
    EXPECT_EQ(model.faces_at(0).size(), 4u);
    // With join_only set no face may be removed, so the target of 0 faces is missed and the count
    // stays at 8.
    EXPECT_FALSE(engine.decimate(0));
    EXPECT_EQ(model.valid_face_count(), 8u);
}

TEST(Clustering, LeavesAboutTheShareOfASphereOfAnySizeAnywhere) {
    for (const int bands : {30, 120})
        for (const float ratio : {0.1f, 0.5f}) {
            const Shape sphere = shapes::sphere(bands, 2 * bands);
            const lod_result level = simplify_by_clustering(sphere.points, sphere.faces, ratio)[0];
            EXPECT_NEAR(double(level.faces.size()) / double(sphere.faces.size()), ratio, 0.2 * ratio) << bands;
            expect_unit_sphere(level.points, level.faces, 0.03);

            Shape far_away;
            far_away.add_piece(sphere, 20000);
            // Near 20000 neighbouring floats are about 0.002 apart, so the points are slightly off
            // and some land in other cells. The count may therefore differ a little.
            EXPECT_NEAR(simplify_by_clustering(far_away.points, far_away.faces, ratio)[0].point_count,
                        level.point_count, 0.05 * double(level.point_count));
        }
}

TEST(Clustering, EachLevelMapsThePointsOfTheOneBefore) {
    const Shape torus = shapes::torus(30, 60);
    const std::vector<lod_result> levels = simplify_by_clustering(torus.points, torus.faces, 0.4f, 2);
    ASSERT_EQ(levels.size(), 2u);
    ASSERT_EQ(levels[1].vertex_map.size(), levels[0].point_count);
    EXPECT_LT(levels[1].point_count, levels[0].point_count);
    for (int32_t i = 0; i < torus.point_count(); ++i) {
        // The second map starts from the points of the first level and not from those of the
        // torus, so the maps must be applied one after the other.
        const int32_t last = levels[1].vertex_map.at(levels[0].vertex_map[i]);
        ASSERT_LT(length(point_at(levels[1].points, last) - point_at(torus.points, i)), 0.5);
    }
}

TEST(Clustering, PolygonsKeepTheCornersThatAreInDifferentCells) {
    const Floats points = {0, 0, 0, 0.1f, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0};
    const Words faces = {4, 0, 1, 2, 3, -3, 0, 2, 3, 4, 0, 2, 1, 2, 4, 1, 2, 3, 4};
    // With two cells along a side, points 0 and 1 share one. The first face becomes a triangle and
    // its hole goes, the second has corners in only two cells and is dropped, and the third keeps
    // four corners.
    const lod_result level = cluster_vertices(points, faces, bounding_box(points), 2);
    EXPECT_THAT(level.vertex_map, ElementsAre(0, 0, 1, 2, 3));
    EXPECT_THAT(level.faces, ElementsAre(3, 0, 1, 2, 4, 0, 1, 2, 3));

    const lod_result one_cell = cluster_vertices(points, faces, bounding_box(points), 1);
    // The point that is left lies where point 0 was, not at the average, which would be (0.42,
    // 0.4, 0).
    EXPECT_THAT(one_cell.points, ElementsAre(0, 0, 0));
    EXPECT_TRUE(one_cell.faces.empty());
}

TEST(Simplifiers, SurviveSenselessShells) {
    std::mt19937 random(1);
    const float coordinates[] = {0, 0, 1, 1, 2, 3, -1, 0.5f, 1e-40f, 3e38f, -3e38f, INFINITY, NAN};
    const float ratios[] = {0, 0.3f, 0.7f, 1, -1, 1e30f, NAN};
    for (int round = 0; round < 500; ++round) {
        Floats points(3 * (random() % 12));
        // Odd rounds take only the first eight values, which are harmless by themselves, so that
        // they test bad faces. Even rounds add the tiny, huge, infinite and undefined ones. As
        // there are seven ratios, each of them meets both kinds of round.
        for (float& value : points) value = coordinates[random() % (round % 2 ? 8 : std::size(coordinates))];
        Words faces;
        for (int run = 0; run < 20; ++run) {
            faces.push_back(int32_t(random() % 10) - 3);
            // There are at most 11 points and often fewer than 10, so many of these indices point
            // past the end.
            for (int left = std::abs(faces.back()); left > 0; --left) faces.push_back(int32_t(random() % 10));
        }
        // Cuts off up to two words, so that the last run can promise more indices than there are.
        faces.resize(faces.size() - random() % 3);
        for (const auto simplify : {simplify_by_edge_collapse, simplify_by_clustering})
            for (const lod_result& level : simplify(points, faces, ratios[round % std::size(ratios)], 2)) {
                ASSERT_EQ(level.points.size(), 3 * level.point_count);
                ASSERT_TRUE(FaceList(level.faces, level.point_count).is_sound()) << round;
                // Negative entries pass, as a point may be mapped to nothing. The cast keeps the
                // comparison signed, without which -1 would count as huge.
                ASSERT_THAT(level.vertex_map, Each(testing::Lt(int32_t(level.point_count))));
            }
    }
}

}  // namespace
}  // namespace w3d
