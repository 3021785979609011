// Walking face lists, good and bad.

#include "dwf/w3dtk/mesh/face_list.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <climits>
#include <string>

namespace w3d {
namespace {

using testing::ElementsAre;
using Words = std::vector<int32_t>;

// Each face as its indices, with "-" before a hole and ";" behind the face.
std::string spell(const FaceList& list) {
    std::string text;
    list.for_each_face([&](std::span<const Loop> loops) {
        for (const Loop& loop : loops) {
            // The first loop is the outline and the others are holes, so only the others get the
            // "-".
            if (&loop != loops.data()) text += '-';
            for (const int32_t index : loop) text += std::to_string(index);
        }
        text += ';';
    });
    return text;
}

TEST(FaceList, GivesTheGoodFacesAndCountsAllWholeOnes) {
    using enum FaceForm;
    // With 6 points, indices 0 to 5 are good. `faces` leaves out a face with a bad index, while
    // `count` still includes it as long as its run is complete; a cut run is not counted. In the
    // last case the runs of 1 and 2 give no triangle, the strip of 4 gives two and the fan one, so
    // the count is 3, though only 345 is spelled.
    const struct {
        Words words;
        FaceForm form;
        const char* faces;
        size_t count;
        bool sound;
    } cases[] = {
        {{}, polygons, "", 0, true},
        {{4, 0, 1, 2, 3, -3, 3, 4, 5, 0, 3, 2, 1, 0}, polygons, "0123-345;210;", 2, true},
        {{-3, 3, 4, 5, 3, 0, 1, 2}, polygons, "012;", 1, true},
        {{3, 0, 1, 2, 3, 0, 1, 6, -3, 3, 4, 5}, polygons, "012;", 2, false},
        {{3, 0, 1, 2, -3, 3, -1, 5, -3, 3, 4, 5}, polygons, "012-345;", 1, false},
        {{3, 0, 1, 2, 253, 3, 4, 5}, polygons, "012;", 1, false},
        {{3, 0, 1}, polygons, "", 0, false},
        {{INT_MIN, 0, 1, 2}, polygons, "", 0, false},
        {{5, 0, 1, 2, 3, 4, -4, 5, 0, 1, 2}, strips, "012;213;234;501;512;", 5, true},
        {{1, 0, -2, 0, 1, 4, 0, 1, 2, 9, -3, 3, 4, 5}, strips, "345;", 3, false},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::PrintToString(expected.words));
        const FaceList list(expected.words, 6, expected.form);
        EXPECT_EQ(spell(list), expected.faces);
        EXPECT_EQ(list.face_count(), expected.count);
        EXPECT_EQ(list.is_sound(), expected.sound);
    }
}

TEST(FaceList, FacesKeepTheirNumbersBehindOneThatIsPassedOver) {
    // The first run holds a bad index, 9, but still uses up number 0. As polygons, the run of 4 is
    // face 1, its hole shares that number and the last run is face 2. As strips, the run of 4
    // takes numbers 1 and 2, the negative run is a triangle of its own, 3, and the last is 4.
    const Words words = {3, 0, 1, 9, 4, 0, 1, 2, 3, -3, 3, 4, 5, 3, 0, 1, 2};
    const auto numbers = [&](FaceForm form) {
        std::vector<size_t> found;
        FaceList(words, 6, form).for_each_run([&](const w3d::Run& run) { found.push_back(run.face); });
        return found;
    };
    EXPECT_THAT(numbers(FaceForm::polygons), ElementsAre(1, 1, 2));
    EXPECT_THAT(numbers(FaceForm::strips), ElementsAre(1, 3, 4));
    // Only the counts matter here: the answer holds even with no valid point, and a negative index
    // inside a run does not make the run negative.
    EXPECT_TRUE(FaceList(words, 0).has_negative_runs());
    EXPECT_FALSE(FaceList(Words{3, 0, -1, 2}, 6).has_negative_runs());
}

TEST(FaceList, ListsEachEdgeOnceInOrder) {
    EXPECT_THAT(FaceList(Words{3, 0, 1, 2, -3, 3, 4, 5, 3, 2, 1, 0}, 6).edges(),
                ElementsAre(0, 1, 0, 2, 1, 2, 3, 4, 3, 5, 4, 5));
    // A strip of 0 1 2 3 has the inner edge 1 2 and no edge 0 3. The same indices as a fan, below,
    // have the inner edge 0 2 and no edge 1 3.
    EXPECT_THAT(FaceList(Words{4, 0, 1, 2, 3}, 4, FaceForm::strips).edges(), ElementsAre(0, 1, 0, 2, 1, 2, 1, 3, 2, 3));
    EXPECT_THAT(FaceList(Words{-4, 0, 1, 2, 3}, 4, FaceForm::strips).edges(),
                ElementsAre(0, 1, 0, 2, 0, 3, 1, 2, 2, 3));
}

}  // namespace
}  // namespace w3d
