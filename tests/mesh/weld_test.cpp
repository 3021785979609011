// Welding, alone and before a simplifier.

#include "dwf/w3dtk/mesh/weld.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "dwf/w3dtk/mesh/geometry.h"
#include "tests/mesh/shapes.h"

namespace w3d {
namespace {

using testing::ElementsAre;
using Floats = std::vector<float>;
using Words = std::vector<int32_t>;

// Every triangle with three points of its own.
shapes::Shape torn(const shapes::Shape& shape) {
    // Every fourth word is a count and is copied as it is, so the shape must consist of triangles.
    // Each index in between gets a new point at the same place, so no two faces share one any
    // more.
    shapes::Shape result;
    for (size_t i = 0; i < shape.faces.size(); ++i) {
        if (i % 4 == 0) {
            result.faces.push_back(3);
            continue;
        }
        const auto [x, y, z] = point_at(shape.points, shape.faces[i]);
        result.faces.push_back(result.add_point(x, y, z));
    }
    return result;
}

TEST(Weld, MendsATornSphere) {
    const shapes::Shape sphere = shapes::sphere(12, 16), pieces = torn(sphere);
    const Welded welded = weld({pieces.points, pieces.faces});
    EXPECT_EQ(welded.points.size(), sphere.points.size());
    // The welded points may be numbered differently from those of the sphere. Tearing the shell
    // again removes the numbering and shows that each corner is where it was.
    EXPECT_EQ(torn({welded.points, welded.faces}).points, pieces.points);

    const lod_result collapsed = shell_weld_and_simplify(pieces.points, pieces.faces, 0.5, true);
    EXPECT_EQ(collapsed.faces.size(), sphere.faces.size() / 2);
    // The face list has four words for each triangle, so an eighth of its length is half the
    // number of faces.
    EXPECT_EQ(collapsed.point_count, collapsed.faces.size() / 8 + 2);  // Closed, and in one piece.
    const lod_result clustered = shell_weld_and_simplify(sphere.points, sphere.faces, 0.5, false);
    // The map covers the points that were passed in, and not the fewer ones that welding leaves.
    EXPECT_EQ(int(clustered.vertex_map.size()), sphere.point_count());
    EXPECT_LT(clustered.faces.size(), sphere.faces.size());
}

TEST(Weld, KeepsToEachTolerance) {
    // Points 0 and 3 are 0.001 apart; the shortest edge is 0.02.
    const Floats points = {0, 0, 0, 0.02f, 0, 0, 0, 5, 0, 0, 0, 0.001f};
    const Floats normals = {1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 1, 0}, parameters = {0, 0, 0, 0, 0, 0, 0, 0.5f};
    const Words faces = {3, 0, 1, 2};
    const auto joined = [](const WeldInput& shell, const WeldOptions& options) {
        const Words map = weld(shell, options).vertex_map;
        return map[0] == map[3];
    };
    EXPECT_TRUE(joined({points, faces}, {0.01}));
    EXPECT_FALSE(joined({points, faces}, {0.0005}));
    // A negative distance is relative to the edges of the shell. For this shell, -1 reaches across
    // the gap of 0.001 and -0.2 does not. Without faces there are no edges to measure by, and the
    // points stay apart.
    EXPECT_TRUE(joined({points, faces}, {-1}));
    EXPECT_FALSE(joined({points, faces}, {-0.2}));
    EXPECT_FALSE(joined({points, {}}, {-1}));
    EXPECT_FALSE(joined({points, faces, normals}, {0.01, 0.5}));
    // The normals are at a right angle, about 1.57 radians, which is between the two limits.
    EXPECT_TRUE(joined({points, faces, normals}, {0.01, 1.6}));
    for (const float length : {0.001f, 100.f}) {
        // Only the direction of a normal may count. Perpendicular ones must keep the points apart
        // and parallel ones must let them join, however long they are.
        const Floats across = {length, 0, 0, 1, 0, 0, 1, 0, 0, 0, length, 0},
                     along = {.3F, .5F, .7F, 1, 0, 0, 1, 0, 0, length * .3F, length * .5F, length * .7F};
        EXPECT_FALSE(joined({points, faces, across}, {0.01, 0.5})) << length;
        EXPECT_TRUE(joined({points, faces, along}, {0.01})) << length;
    }
    // The second parameters of the two points differ by 0.5.
    EXPECT_FALSE(joined({points, faces, {}, parameters, 2}, {0.01, 0, 0.4}));
    EXPECT_TRUE(joined({points, faces, {}, parameters, 2}, {0.01, 0, 0.6}));
    EXPECT_FALSE(joined({points, faces}, {.distance = 0.01, .same = [](int32_t, int32_t) { return false; }}));
    // No face uses point 3, so it gets no number at all.
    EXPECT_EQ(weld({points, faces}, {.distance = 0.01, .referenced_only = true}).vertex_map[3], -1);
}

TEST(Weld, GroupsDoNotCreepAndTakeNoPointThatIsNoNumber) {
    const Floats points = {NAN, 0, 0, 0, 0, 0, 0.8f, 0, 0, -0.8f, 0, 0, NAN, 0, 0};
    // Points 1 and 3 are 0.8 apart and join. Point 2 is as near to point 1 but 1.6 from point 3,
    // so it stays out; otherwise a chain of near points could pull a shape together. The two NAN
    // points do not even join each other.
    EXPECT_THAT(weld({points, {}}, {1}).vertex_map, ElementsAre(2, 0, 1, 0, 3));
}

TEST(Weld, DropsCollapsedFacesWithTheirHolesAndNumbersFacesOnly) {
    const Floats points = {0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 3, 0, 0, 0};  // The last is the first again.
    const Words faces = {3, 0, 1, 2, -3, 1, 2, 3, 3, 0, 4, 1, -3, 3, 2, 1, 3, 0, 1, 7, 4, 0, 1, 2, 4};
    const Welded welded = weld({points, faces});
    // The second face has two corners that are now one, so it goes with the hole behind it. The
    // third has an index past the end. The last loses its repeated corner and stays as a triangle.
    EXPECT_THAT(welded.faces, ElementsAre(3, 0, 1, 2, -3, 1, 2, 3, 3, 1, 2, 0));
    // Holes have no entry of their own: four faces were given, so the map has four.
    EXPECT_THAT(welded.face_map, ElementsAre(0, -1, -1, 1));

    const Words strip = {5, 0, 4, 1, 2, 3};
    const Welded strips = weld({.points = points, .faces = strip, .form = FaceForm::strips});
    // A strip keeps its repeated corner, as taking it out would reverse the sense of every
    // triangle after it. Five corners make three triangles, each with its own entry in the map.
    EXPECT_THAT(strips.faces, ElementsAre(5, 0, 0, 1, 2, 3));
    EXPECT_THAT(strips.face_map, ElementsAre(0, 1, 2));
}

}  // namespace
}  // namespace w3d
