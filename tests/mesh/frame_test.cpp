// Affine frames of point sets.

#include "dwf/w3dtk/mesh/frame.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/mesh/shapes.h"

namespace w3d {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

// Takes each point as a row vector times the inverse matrix, with the shift in m[12] to m[14],
// which gives its coordinates relative to the frame found for the same set.
std::vector<float> in_own_frame(const std::vector<float>& points) {
    AffineFrame frame;
    EXPECT_TRUE(frame.FindAffineFrame(points));
    const auto& m = frame.inverse_matrix;
    std::vector<float> result;
    for (size_t i = 0; i < points.size(); i += 3)
        for (size_t k = 0; k < 3; ++k)
            result.push_back(points[i] * m[k] + points[i + 1] * m[4 + k] + points[i + 2] * m[8 + k] + m[12 + k]);
    return result;
}

TEST(Frame, ASetLooksTheSameInItsFrameAfterAnAffineMap) {
    const shapes::Shape torus = shapes::shuffled(shapes::torus(7, 11), 3);
    shapes::Shape moved;
    for (size_t i = 0; i < torus.points.size(); i += 3) {
        const float x = torus.points[i], y = torus.points[i + 1], z = torus.points[i + 2];
        // The linear part has determinant -8, so the map stretches, shears and mirrors but can be
        // undone. The coordinates agree only if the same points are picked for both frames.
        moved.add_point(2 * y + z + 1, x - z - 2, 3 * z + x);
    }
    EXPECT_THAT(in_own_frame(moved.points), Pointwise(FloatNear(1e-4f), in_own_frame(torus.points)));
}

TEST(Frame, IsKeptOnceFound) {
    const std::vector<float> points = {0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0.2f, 0.3f, 0.1f};
    EXPECT_EQ(TripleProduct({0, 1, 2, 3}, points), 1);
    // Swapping two indices turns the sign of the volume.
    EXPECT_EQ(TripleProduct({0, 2, 1, 3}, points), -1);
    AffineFrame frame;
    ASSERT_TRUE(frame.FindAffineFrame(points));
    EXPECT_THAT(frame.indices, ElementsAre(0, 1, 2, 3));
    EXPECT_EQ(frame.fifth_index, 4);
    EXPECT_THAT(frame.fifth_point, ElementsAre(0.2f, 0.3f, 0.1f));
    // An empty set has no frame, as the next test shows; this succeeds because the frame found
    // before is kept.
    EXPECT_TRUE(frame.FindAffineFrame({}));
    EXPECT_TRUE(frame.usable);
}

TEST(Frame, IsNotFoundWithoutAVolume) {
    // In turn: no points, three points, a flat disc, four points in one place, four of NaN, and a
    // height of 1e-7 over edges of length 1, which counts as flat.
    const std::vector<float> sets[] = {{},
                                       {0, 0, 0, 1, 0, 0, 0, 1, 1},
                                       shapes::disc(3, 8).points,
                                       std::vector<float>(12, 1),
                                       std::vector<float>(12, NAN),
                                       {0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1e-7f}};
    for (const std::vector<float>& points : sets) {
        AffineFrame frame;
        EXPECT_FALSE(frame.FindAffineFrame(points));
        EXPECT_FALSE(frame.usable);
    }
}

TEST(Frame, InvertsInPlaceAndLeavesTheResultAloneForASingularMatrix) {
    const std::array<float, 16> original = {2, 1, 0, 3, -1, 4, 2, 1, 0, 5, 1, -2, 1, 0, 3, 1};
    std::array<float, 16> matrix = original;
    // Input and output are the same array, so the inverse must not read elements it has already
    // overwritten. Inverting twice has to lead back to the original.
    ASSERT_TRUE(InvertMatrix4x4(matrix, matrix));
    EXPECT_NE(matrix, original);
    ASSERT_TRUE(InvertMatrix4x4(matrix, matrix));
    // The values left out are zero, so the last row is empty and the matrix singular. `matrix`
    // must still hold the earlier result afterwards.
    EXPECT_FALSE(InvertMatrix4x4(std::array<float, 16>{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}, matrix));
    EXPECT_THAT(matrix, Pointwise(FloatNear(1e-5f), original));
}

}  // namespace
}  // namespace w3d
