// What a public viewer makes of our pages.

#include "tests/xaml/pages.h"

namespace xaml_test {
namespace {

constexpr uint32_t white = 0xFFFFFF, red = 0xFF0000, blue = 0x0000FF;

WT_XAML_Polygon box(int32_t x, int32_t y, int32_t side) {
    return through<WT_XAML_Polygon>({{x, y}, {x + side, y}, {x + side, y + side}, {x, y + side}});
}

TEST(Viewer, ShowsLinesArcsAndAreasWhereTheyBelong) {
    const Picture picture(write([](WT_File& file) {
        // This is a reference to the file's own state, so a change holds for the shapes serialized
        // after it until it is changed again.
        WT_Rendition& wanted = file.wanted_rendition();
        wanted.color() = WT_Color(255, 0, 0);
        wanted.line_weight() = 100;
        through<WT_XAML_Polyline>({{500, 9500}, {3000, 9500}}).serialize(file);
        WT_XAML_Outline_Ellipse({5000, 8000}, 1000, 1000, 0, 16384).serialize(file);
        // A full turn is 65536, so the tilt of 8192 is 45 degrees. The tip lies 1200 * 0.707 = 848
        // from the centre on both axes, which is the probe at (9348, 9348).
        WT_XAML_Outline_Ellipse({8500, 8500}, 1200, 300, 0, 0, 8192).serialize(file);
        wanted.line_weight() = 0;
        through<WT_XAML_Polyline>({{500, 9000}, {3000, 9000}}).serialize(file);
        wanted.line_weight() = 50;
        // With a weight of 50 the first dash covers 6 * 50 = 300 units, from 500 to 800, and the
        // gap reaches to 1000. The probes at 650 and 900 lie in one each.
        const int16_t dashes[] = {6, 4};
        wanted.dash_pattern() = WT_Dash_Pattern(100, 2, dashes);
        through<WT_XAML_Polyline>({{500, 8500}, {3000, 8500}}).serialize(file);

        wanted.color() = WT_Color(0, 0, 255);
        through<WT_XAML_Polygon>({{500, 5000}, {2500, 5000}, {2500, 7000}, {1500, 5500}, {500, 7000}}).serialize(file);
        box(3000, 5000, 1000).serialize(file);
        // The two boxes share the square from 3500 to 4000 by 5500 to 6000. If they were joined
        // into one even-odd path, the probe at (3750, 5750) would be white.
        box(3500, 5500, 1000).serialize(file);
        // Running from 16384 round to 0 covers three quarters and leaves the upper right one
        // empty.
        WT_XAML_Filled_Ellipse({6000, 6000}, 800, 800, 16384, 0).serialize(file);
        through<WT_XAML_Polytriangle>({{7500, 5000}, {7500, 6000}, {8500, 5000}, {8500, 6000}, {9500, 5000}})
            .serialize(file);
        const Points ring = {{500, 2500},  {2500, 2500}, {2500, 4500}, {500, 4500},
                             {1000, 3000}, {2000, 3000}, {1500, 4000}};
        // The first four points are the outer square and the next three the triangular hole.
        const int32_t counts[] = {4, 3};
        WT_XAML_Contour_Set(file, 2, counts, 7, ring.data(), true).serialize(file);

        const Points window = {{3000, 2500}, {5000, 2500}, {3000, 4500}};
        wanted.viewport() = WT_Viewport(file, "window", 3, window.data());
        box(3000, 2500, 2000).serialize(file);
        // Without this reset the next boxes would lie outside the window and be clipped away, so
        // the visibility probes would prove nothing.
        wanted.viewport() = WT_Viewport();
        box(5500, 2500, 500).serialize(file);
        wanted.visibility() = false;
        box(6500, 2500, 500).serialize(file);
    }));
    const struct {
        const char* what;
        WT_Logical_Point painted, bare;
        uint32_t color;
    } probes[] = {
        {"weight", {1000, 9530}, {1000, 9570}, red},         {"arc", {5707, 8707}, {5707, 7293}, red},
        {"tilted ellipse", {9348, 9348}, {9348, 7652}, red}, {"dashes", {650, 8500}, {900, 8500}, red},
        {"concave area", {600, 6500}, {1500, 6500}, blue},   {"areas that cross", {3750, 5750}, {3250, 6250}, blue},
        {"slice", {6300, 5700}, {6300, 6300}, blue},         {"strip", {8700, 5300}, {9300, 5800}, blue},
        {"hole", {700, 4300}, {1500, 3300}, blue},           {"clip", {3500, 3000}, {4500, 4000}, blue},
        {"visibility", {5750, 2750}, {6750, 2750}, blue},
    };
    for (const auto& [what, painted, bare, color] : probes) {
        EXPECT_EQ(picture.at(painted.x, painted.y), color) << what;
        EXPECT_EQ(picture.at(bare.x, bare.y), white) << what;
    }
    // The box holds 101 by 5 samples. One full row of ink is a share of 0.2, so 0.15 still passes
    // when a quarter of that row is missing.
    EXPECT_GT(picture.ink({{1000, 8980}, {2000, 9020}}), 0.15) << "the thinnest line";
}

TEST(Viewer, ShowsEachHatchInItsColour) {
    const Picture picture(write([](WT_File& file) {
        WT_User_Hatch_Pattern crossed(1);
        for (const double angle : {0., 1.5707963}) {
            crossed.add_pattern(WT_User_Hatch_Pattern::Hatch_Pattern::Construct(0, 0, angle, 5));
        }
        file.wanted_rendition().user_hatch_pattern() = crossed;
        file.wanted_rendition().line_weight() = 200;
        for (const uint8_t redness : {255, 0}) {
            file.wanted_rendition().color() = WT_Color(redness, 0, 255 - redness);
            box(redness ? 1000 : 6000, 1000, 3000).serialize(file);
        }
    }));
    // A tile of one unit's length is paler than its colour.
    EXPECT_EQ(picture.at(1250, 1950) & 0x808080, red & 0x808080);
    // The mask keeps the top bit of each channel, so a paler shade still counts as blue. This
    // point lies on a horizontal line, the next on a vertical one, and the last takes the
    // coordinate off the lines from both.
    EXPECT_EQ(picture.at(6250, 1950) & 0x808080, blue & 0x808080);
    EXPECT_EQ(picture.at(6950, 1250) & 0x808080, blue & 0x808080);
    EXPECT_EQ(picture.at(6250, 1250), white);
}

TEST(Viewer, ShowsAMacroAtEachPointOnAPageWithAnOffset) {
    const WT_Matrix2D shifted({0.001, 0, 0, 0, 0.001, 0, 0.96, 0, 1});
    Page page = write(
        [](WT_File& file) {
            // Defined at scale 10 and drawn at 50, the box of 100 becomes 500 wide. The offset of
            // 0.96 inch adds 960 to x, so the copy at 3000 spans 3960 to 4460: 4400 is red and
            // 4500 is white.
            WT_XAML_Macro_Definition macro(1, 10);
            macro.add(new WT_XAML_Color(255, 0, 0));
            macro.add(new WT_XAML_Polygon(box(0, 0, 100)));
            EXPECT_OK(macro.serialize(file));
            file.wanted_rendition().macro_index() = 1;
            file.wanted_rendition().macro_scale() = 50;
            file.wanted_rendition().color() = WT_Color(0, 0, 255);
            EXPECT_OK(through<WT_XAML_Macro_Draw>({{1000, 1000}, {3000, 6000}}).serialize(file));
            // The macro sets its own red; this box shows that the colour does not leak into what
            // follows.
            EXPECT_OK(box(5000, 5000, 500).serialize(file));
        },
        shifted);
    const Picture picture(page);
    EXPECT_EQ(picture.at(2000, 1050), red);
    EXPECT_EQ(picture.at(4400, 6450), red);
    EXPECT_EQ(picture.at(4500, 6450), white);
    EXPECT_EQ(picture.at(6200, 5250), blue);
}

}  // namespace
}  // namespace xaml_test
