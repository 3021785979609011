/*
 * Checks that matrices, cameras, views, windows and clip shapes keep their content between the
 * binary and the text form, and what is left out for older versions. The expected streams are put
 * together from shared blocks of floats, and the handlers are read and written through the helpers
 * of streams.h. The later tests cover what a round trip or a reset changes and the bounds on names
 * and counts.
 */
#include "dwf/w3dtk/attributes/viewing.h"

#include "tests/w3d/streams.h"

using namespace w3d;
using namespace w3d::test;

namespace {

const std::string four = raw(1.f, 2.f, 3.f, 4.f);
const std::string setting = four + four + raw(5.f, 6.f, 7.f);
const std::string setting_text = "1 2 3 4 1 2 3 4 5 6 7";

TEST(Viewing, BothFormsAsSpelt) {
    // The one-byte flags are printed sign-extended to 32 bits, so 9D becomes 0xFFFFFF9D. In the
    // first Camera row its bits 04, 08 and 10 announce the three floats after the setting.
    const struct {
        std::string binary, text;
        int version = newest_version;
    } cases[] = {
        {"%" + four + four + four,
         element(
             "Modelling_Matrix",
             {{"Matrix_0-3", "1 2 3"}, {"Matrix_4-8", "4 1 2"}, {"Matrix_9-12", "3 4 1"}, {"Matrix_13-16", "2 3 4"}})},
        {">\x9D" + setting + raw(8.f, 9.f, 10.f),
         element("Camera", {{"Projection", "0xFFFFFF9D"},
                            {"Setting", setting_text},
                            {"Camera_Oblique_Y", "8.000000"},
                            {"Camera_Oblique_X", "9.000000"},
                            {"Camera_Near_Limit", "10.000000"}}),
         1001},
        {">\1" + setting, element("Camera", {{"Projection", "0x00000001"}, {"Setting", setting_text}}), 609},
        {"}\1" + setting + "\3top",
         element("View", {{"Projection", "0x00000001"}, {"Setting", setting_text}, {"Length", "3"}, {"Name", "top"}}),
         610},
        {"}\1" + setting + hex("00"),
         element("View", {{"Projection", "0x00000001"}, {"Setting", setting_text}, {"Length", "0"}})},
        {"W" + four, element("Window", {{"Window", "1 2 3 4"}})},
        {"o\x80" + four, element("Clip_Rectangle", {{"Options", "0xFFFFFF80"}, {"Rect", "1 2 3 4"}})},
        {"O\1" + raw(1, 1.f, 2.f, 3.f),
         element("Clip_Region", {{"Options", "0x00000001"}, {"Count", "1"}, {"Points", "1 2 3"}})},
        {"O\1" + raw(0), element("Clip_Region", {{"Options", "0x00000001"}, {"Count", "0"}, {"Points", ""}})},
    };
    for (const auto& [binary, text, version] : cases) {
        SCOPED_TRACE(text);
        expect_forms(binary, text, version);
    }
}

TEST(Viewing, AMatrixLosesItsLastColumn) {
    TK_Matrix matrix(TKE_Texture_Matrix);
    matrix.SetMatrix(Matrix{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}.data());
    for (const Syntax syntax : {Binary, Text}) {
        // Twelve of the sixteen numbers travel. On reading, the fourth column is filled up as 0,
        // 0, 0, 1.
        EXPECT_EQ(read_one<TK_Matrix>(TKE_Texture_Matrix, written(matrix, syntax), syntax).matrix,
                  (Matrix{1, 2, 3, 0, 5, 6, 7, 0, 9, 10, 11, 0, 13, 14, 15, 1}));
    }
}

TEST(Viewing, OldTargetsGetNoViewAndNoNearLimit) {
    const std::string near = ">\x14" + setting + raw(8.f, 9.f);
    TK_Camera camera = read_one<TK_Camera>(TKE_Camera, near, Binary, 1000);
    // Flags 14 are the bits 04 and 10. Below version 1001 the near limit is dropped, so bit 10
    // goes together with its float 9, leaving flags 04 and the 8.
    EXPECT_EQ(written(camera, Binary, 1000), ">\4" + setting + raw(8.f));
    expect_stable(written(camera, Text, 1000), Text, 1000);
    EXPECT_EQ(written(camera, Binary, 1001), near);

    TK_Camera view(TKE_View);
    EXPECT_EQ(written(view, Binary, 609) + written(view, Text, 609), "");
}

TEST(Viewing, ResetKeepsTheSidesOfAClipRectangle) {
    TK_Clip_Rectangle clip;
    clip.options = 1;
    clip.rectangle = {1, 2, 3, 4};
    clip.Reset();
    EXPECT_EQ(written(clip), "o" + hex("00") + four);
}

TEST(Viewing, CountsHaveBounds) {
    TK_Camera view(TKE_View);
    // The length of the name is one byte, so 256 is the first that cannot be written.
    view.name.assign(256, 'v');
    EXPECT_EQ(write_error(view), "");
    EXPECT_EQ(read_error("O\1" + raw(0x100'0001)), "bad Clip Region count");
    EXPECT_EQ(read_error(element("Clip_Region", {{"Options", "0x0"}, {"Count", "-1"}}), Text), "bad Clip Region count");
    // Exactly 2 to the power of 24 is still allowed, so the reader goes on to wait for the points.
    EXPECT_EQ(Toolkit().parse("O\1" + raw(0x100'0000)), TK_NeedMoreData);
}

}  // namespace
