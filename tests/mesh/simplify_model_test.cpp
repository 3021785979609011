// The tools of the simplifiers: heap, quadrics and the editable mesh.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "dwf/w3dtk/mesh/simplify/heap.h"
#include "dwf/w3dtk/mesh/simplify/model.h"
#include "dwf/w3dtk/mesh/simplify/quadric.h"

namespace w3d {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAreArray;

// A plain map mirrors the heap, and after each extraction the two are compared. The keys are
// compared and not the items: with keys from 0 to 999 several items can share the greatest one,
// and the heap may give any of them.
TEST(LodHeap, GivesTheGreatestKeyThroughChangesAndRemovals) {
    std::mt19937 random(1);
    lod_heap heap;
    std::map<int32_t, double> keys;
    for (int step = 0; step < 3000; ++step) {
        const int32_t item = int32_t(random() % 300);
        if (step % 5 == 4 && !keys.empty()) {
            const int32_t top = heap.extract().value();
            ASSERT_EQ(keys.at(top),
                      std::ranges::max_element(keys, {}, [](const auto& entry) { return entry.second; })->second);
            // extract() has already taken the item out of the heap, so the map must drop it too.
            keys.erase(top);
        } else if (random() % 4) {
            // The item may be new or present, so this both inserts and changes keys, upwards and
            // downwards.
            heap.set(item, keys[item] = double(random() % 1000));
        } else {
            // Often the item is not in the heap, which must do no harm.
            heap.remove(item);
            keys.erase(item);
        }
    }
    std::vector<double> order;
    while (const std::optional<int32_t> item = heap.extract()) order.push_back(keys.at(*item));
    EXPECT_EQ(order.size(), keys.size());
    EXPECT_TRUE(std::ranges::is_sorted(order, std::greater()));
}

TEST(LodQuadric, FindsWherePlanesMeet) {
    const Vector3 corner{1, 2, 3};
    const lod_quadric floor({0, 0, 1}, corner, 2);
    // The point is 2 above the plane z = 3, so the squared distance is 4, and the factor 3 makes
    // it 12. The 2 given to the constructor does not enter the error.
    EXPECT_EQ(floor.scaled(3).error_at({7, 7, 5}), 12);
    EXPECT_FALSE(floor.optimum());
    // This segment runs level with the plane, so no point of it is better than another.
    EXPECT_FALSE(floor.optimum_between({0, 0, 0}, {1, 1, 0}));
    // The segment climbs from z = 0 to 4 and meets z = 3 three quarters of the way along.
    EXPECT_EQ(floor.optimum_between({0, 0, 0}, {4, 0, 4}), (Vector3{3, 0, 3}));
    // This one ends at z = 1, below the plane, so its nearer end is the answer.
    EXPECT_EQ(floor.optimum_between({0, 0, 0}, {4, 0, 1}), (Vector3{4, 0, 1}));

    lod_quadric sum = floor + lod_quadric({1, 2, 3}, corner, 1) + lod_quadric({2, -1, 1}, corner, 1);
    EXPECT_EQ(sum.optimum(), corner);
    const Matrix4 turn_and_move = {0, -1, 0, 10, 1, 0, 0, 20, 0, 0, 1, 30, 0, 0, 0, 1};
    // The turn takes (x, y) to (-y, x) and the move adds (10, 20, 30), so (1, 2, 3) becomes (8,
    // 21, 33).
    EXPECT_EQ(sum.transformed(turn_and_move).value().optimum(), (Vector3{8, 21, 33}));
    EXPECT_FALSE(sum.transformed({}));
    // Two planes are left. They meet in a line, so there is no single best point, and their areas
    // add up to 1 + 1.
    sum -= floor;
    EXPECT_EQ(sum.area(), 2);
    EXPECT_FALSE(sum.optimum());
}

// A square of side 2, cut along the diagonal from vertex 0 to vertex 2.
class LodModel : public testing::Test {
protected:
    LodModel() {
        model.add_face({0, 1, 2});
        model.add_face({0, 2, 3});
    }

    // Also checks that each vertex knows just its faces.
    void expect_faces(size_t count, double total_area) {
        std::vector<std::vector<int32_t>> faces_at(model.vertex_count());
        double sum = 0;
        for (int32_t face = 0; face < model.face_count(); ++face) {
            if (!model.face_is_valid(face)) continue;
            // A face that was folded over or turned round would have a normal that points down.
            EXPECT_GT(raw_normal(model.corners(face)).z, 0);
            sum += area(model.corners(face));
            for (const int32_t corner : model.face(face)) faces_at[corner].push_back(face);
        }
        for (int32_t vertex = 0; vertex < model.vertex_count(); ++vertex)
            EXPECT_THAT(faces_at[vertex], UnorderedElementsAreArray(model.faces_at(vertex)));
        EXPECT_EQ(model.valid_face_count(), count);
        EXPECT_EQ(sum, total_area);
    }

    lod_model model{std::vector<float>{0, 0, 0, 2, 0, 0, 2, 2, 0, 0, 2, 0}};
};

TEST_F(LodModel, SplitsAndFlipsKeepTheSurface) {
    std::vector<int32_t> neighbours;
    model.find_neighbours(0, neighbours);
    EXPECT_THAT(neighbours, ElementsAre(1, 2, 3));
    // Only one face is at this outer edge, so there is no second one to flip it with.
    EXPECT_FALSE(model.flip_edge(0, 1));
    ASSERT_TRUE(model.flip_edge(0, 2));
    model.find_neighbours(0, neighbours);
    // The diagonal now joins 1 and 3, which leaves vertex 0 just those two as neighbours.
    EXPECT_EQ(neighbours.size(), 2u);
    expect_faces(2, 4);
    model.split_face(0);
    expect_faces(6, 4);
    // The edge is on the boundary and has one face, so splitting it adds a single face.
    EXPECT_EQ(model.position(model.split_edge(2, 3)), (Vector3{1, 2, 0}));
    expect_faces(7, 4);
}

TEST_F(LodModel, UndoesAContraction) {
    Contraction plan;
    model.plan_contraction(1, 2, {2, 1, 0}, plan);
    model.apply(plan);
    // The face between 0, 1 and 2 is gone. The other one now has the corners (0, 0), (2, 1) and
    // (0, 2), hence the area 2.
    expect_faces(1, 2);
    EXPECT_THAT(model.survivors(), ElementsAre(0, 1, 1, 3));
    model.undo(plan);
    expect_faces(2, 4);
    EXPECT_EQ(model.valid_vertex_count(), 4u);
}

TEST_F(LodModel, CompactsVerticesWithTheirAttributes) {
    model.colours.binding = parse_binding("vertex");
    model.normals = {parse_binding("face"), {{0, 0, 1}, {0, 0, 1}}};
    // Out of range values are clamped and the rest is cut down to whole numbers: 0.5 * 255 = 127.5
    // becomes 127. Vertex 1 takes its 0.2 along when it goes.
    for (const double red : {-1.0, 0.2, 0.5, 7.0}) model.add_colour(red, 0, 0);
    model.remove_vertex(1);
    EXPECT_THAT(model.compact_vertices(), ElementsAre(0, -1, 1, 2));
    expect_faces(1, 2);
    EXPECT_THAT(model.colours.values,
                ElementsAre(ElementsAre(0, 0, 0), ElementsAre(127, 0, 0), ElementsAre(255, 0, 0)));
    // These belong to faces, so compacting the vertices must leave them alone, even though one
    // face went with vertex 1.
    EXPECT_EQ(model.normals.values.size(), 2u);
}

}  // namespace
}  // namespace w3d
