/*
 * Draws sketches into bitmaps and measures the result, mostly as ink, which is 0 for paper and 1
 * for full black in a pixel. A Sketch collects objects, whose records are adjusted by Change
 * functions joined with +; paint draws them with one unit per pixel, and paintExtents fits the
 * measured extents into a bitmap, so measure or setExtents must come first. Whole coordinates are
 * pixel centres, and y counts upwards. Many tests draw one shape in two ways, cut or whole, in
 * bands or at once, and ask for the same picture. The last ones feed in extreme numbers.
 */
#include <gmock/gmock.h>

#include <cfloat>
#include <cmath>
#include <cstring>
#include <numbers>
#include <random>
#include <span>

#include "tests/platform/sketch.h"

namespace {

using namespace platform_test;
using std::numbers::pi;

Bitmap paintOne(int type, const std::vector<Xy>& points, const Change& change = {}) {
    Sketch sketch;
    sketch.add(type, points, change);
    return sketch.paint();
}

// '#' for ink, '.' for paper and '+' for anything between.
std::string rowOf(const Bitmap& bitmap, int y, int count) {
    std::string row;
    for (int x = 0; x < count; ++x) row += bitmap.ink(x, y) > 0.9 ? '#' : bitmap.ink(x, y) < 0.1 ? '.' : '+';
    return row;
}

// The frame of 0.9 by 0.3 takes the 30 steps between 31 columns, so it is 10 steps high. Of the 20
// steps between the rows 10 are left, 5 on each side, which puts its edges in rows 5 and 15.
TEST(Painter, ALineAlongTheEdgeOfTheExtentsIsShownWholeAndSharp) {
    Sketch sketch;
    Vectiq_SetBackgroundColor(&sketch, kBlue);
    sketch.add(VECTIQ_FRAME, {{0.1, 0.1}, {1.0, 0.4}}, pen(0, VECTIQ_PEN_SOLID, kRed) + brush());
    sketch.measure();
    const Bitmap bitmap = sketch.paintExtents(31, 21);
    for (int y = 0; y < 21; ++y) {
        for (int x = 0; x < 31; ++x) {
            const bool onFrame = y == 5 || y == 15 || (y > 5 && y < 15 && (x == 0 || x == 30));
            EXPECT_EQ(bitmap.at(x, y), onFrame ? kRed : kBlue) << x << "," << y;
        }
    }
}

// Without width there is nothing to scale by, so the point goes to the middle, column 2 of row 1.
// With a width but no height the line fills the columns and stays in the middle row.
TEST(Painter, ADrawingWithoutWidthOrHeightLiesInTheMiddle) {
    Sketch sketch;
    sketch.add(VECTIQ_POINT, {{7, 7}});
    sketch.measure();
    EXPECT_EQ(rowOf(sketch.paintExtents(5, 3), 1, 5), "..#..");
    sketch.add(VECTIQ_LINE, {{7, 7}, {9, 7}});
    sketch.measure();
    EXPECT_EQ(rowOf(sketch.paintExtents(5, 3), 1, 5), "#####");
}

TEST(Painter, LinesHaveTheirTrueWidthAtEveryAngleAndAreSmooth) {
    for (const double width : {0.0, 0.3, 1.2, 4.0, 15.0}) {
        for (double angle = 0.1; angle < 2 * pi; angle += 0.7) {
            // A width below one pixel is shown as one pixel, so the thinnest three cases are
            // measured against at most 1.2.
            const double x = 35 * std::cos(angle), y = 35 * std::sin(angle), shown = std::max(width, 1.0);
            const Bitmap bitmap = paintOne(VECTIQ_LINE, {{50 - x, 50 - y}, {50 + x, 50 + y}}, pen(width));
            // The two round ends together make one circle. At width 4 this is 280 + 12.6 = 292.6,
            // and the ink may be off by 3 percent.
            const double area = 70 * shown + pi * shown * shown / 4;
            EXPECT_NEAR(bitmap.ink(), area, area * 0.03) << width << " at " << angle;
            // Grey pixels in one of these rows show that the edge is smoothed and not stepped.
            EXPECT_THAT(rowOf(bitmap, 49, 100) + rowOf(bitmap, 52, 100), testing::HasSubstr("+"));
        }
    }
}

TEST(Painter, ACurveOfTinyPiecesIsAsEvenAsOneLine) {
    // The circle of radius 40 is cut into 2000 pieces of about 0.13 pixels, so many of them share
    // a pixel. If their coverage were added up piece by piece, the line would become too dark and
    // uneven.
    std::vector<Xy> points;
    for (int i = 0; i <= 2000; ++i)
        points.push_back({50 + 40 * std::cos(i * pi / 1000), 50 + 40 * std::sin(i * pi / 1000)});
    for (const double width : {1.0, 3.0}) {
        for (const Bitmap& bitmap : {paintOne(VECTIQ_POLYLINE, points, pen(width)),
                                     paintOne(VECTIQ_CIRCLE, {{50, 50}}, arc(40) + pen(width))}) {
            for (int y = 0; y < 100; ++y) {
                for (int x = 0; x < 100; ++x) {
                    // The ideal ink falls from 1 to 0 over one pixel at the edge of the line. At
                    // width 3 a pixel centre that is 1.5 away from the circle has 1.5 + 0.5 - 1.5
                    // = 0.5.
                    const double ideal =
                        std::clamp(width / 2 + 0.5 - std::abs(std::hypot(x - 50, y - 50) - 40), 0., 1.);
                    ASSERT_NEAR(bitmap.ink(x, y), ideal, width > 1 ? 0.06 : 0.3) << width << " at " << x << "," << y;
                }
            }
        }
    }
}

TEST(Painter, DashesCarryOnAcrossPointsAndFromFarOutside) {
    const std::pair<int, std::string> cases[] = {{VECTIQ_PEN_DASH, "########....########...."},
                                                 {VECTIQ_PEN_DOT, "#..#..#..#..#..#..#..#.."},
                                                 {VECTIQ_PEN_DASH_DOT, "########...#...########."},
                                                 {VECTIQ_PEN_DASH_DOT_DOT, "########...#..#...######"},
                                                 {VECTIQ_PEN_NONE, "........................"}};
    for (const auto& [style, expected] : cases) {
        // The points at 4 and 9 lie inside the pattern, which must carry on there and not start
        // again.
        EXPECT_EQ(rowOf(paintOne(VECTIQ_POLYLINE, {{0, 5}, {4, 5}, {9, 5}, {99, 5}}, pen(0, style)), 5, 24), expected);
        // The start at -180,000,000,000 is a whole number of repeats for the pattern lengths 12,
        // 3, 15 and 18, so the row must look as if the line began at 0. Stepping through the
        // dashes one by one from there would take too long.
        EXPECT_EQ(rowOf(paintOne(VECTIQ_LINE, {{-18e10, 5}, {1e15, 5}}, pen(0, style)), 5, 24), expected);
    }
    // A width of 3 stretches the dots to 3 on and 6 off. The first one lies around the start at 1,
    // in columns 0 to 2.
    EXPECT_EQ(rowOf(paintOne(VECTIQ_LINE, {{1, 5}, {200, 5}}, pen(3, VECTIQ_PEN_DOT)), 5, 13), "###......###.");
}

TEST(Painter, FillsCoverTheAreaOfClosedShapesOnly) {
    // A square of 80 around one of 40, both in the same direction. The default rule leaves the
    // inner one as a hole, 6400 - 1600, while the winding rule counts it twice and fills it.
    const std::vector<Xy> nested = {{10, 10}, {90, 10}, {90, 90}, {10, 90}, {30, 30}, {70, 30}, {70, 70}, {30, 70}};
    const Change twoSquares = pointTypes({6, 2, 2, 3, 6, 2, 2, 3}), noPen = pen(0, VECTIQ_PEN_NONE);
    const Change winding = [](ObjectRecord& record) { record.fillRule = VECTIQ_FILL_WINDING; };
    // The last number is the expected ink. The pen is switched off because an outline would add to
    // it. The triangle with corners at 1e30 covers the upper 50 rows, 5000 pixels, and the hatch
    // inks one pixel in eight, 6400 / 8 = 800.
    const std::tuple<int, std::vector<Xy>, Change, double> cases[] = {
        {VECTIQ_RECTANGLE, {{10.3, 10.3}, {30.3, 50.3}}, noPen, 800},
        {VECTIQ_POLYGON, {{0, 0}, {0, 60}, {40, 0}}, noPen, 1200},
        {VECTIQ_POLYGON, {{-1e30, 49.5}, {1e30, 49.5}, {0, 1e30}}, noPen, 5000},
        {VECTIQ_ELLIPSE, {{50, 50}}, arc(40, 20) + noPen, pi * 800},
        {VECTIQ_PIE, {{50, 50}}, arc(40, 0, 10, 90) + noPen, pi * 400},
        {VECTIQ_CHORD, {{50, 50}}, arc(40, 0, 10, 90) + noPen, pi * 400 - 800},
        {VECTIQ_PATH, nested, noPen + twoSquares, 6400 - 1600},
        {VECTIQ_PATH, nested, noPen + twoSquares + winding, 6400},
        {VECTIQ_RECTANGLE, {{9.5, 9.5}, {89.5, 89.5}}, noPen + brush(kBlack, VECTIQ_BRUSH_HATCHED), 800},
        {VECTIQ_ARC, {{50, 50}}, arc(40, 0, 0, 180) + noPen, 0},
        {VECTIQ_POLYLINE, nested, noPen, 0},
        {VECTIQ_RING, nested, noPen, 0},
    };
    // The tolerance is a share of the area, so for the shapes that are not filled, with 0, there
    // must be no ink at all.
    for (const auto& [type, points, change, area] : cases) {
        EXPECT_NEAR(paintOne(type, points, brush() + change).ink(), area, area * 0.01) << "type " << type;
    }
}

// Returns the four corners of a bar around the line. From (20, 20) to (20, 80) with thickness 0.2,
// reach is 60 / 0.2 x 2 = 600 and across is (-0.1, 0), half the thickness to each side. The two
// ends must differ, since otherwise reach is 0 and divides the corners.
std::vector<Xy> wall(Xy from, Xy to, double thickness) {
    const double reach = std::hypot(to.x - from.x, to.y - from.y) / thickness * 2;
    const Xy across = {(from.y - to.y) / reach, (to.x - from.x) / reach};
    return {{from.x + across.x, from.y + across.y},
            {to.x + across.x, to.y + across.y},
            {to.x - across.x, to.y - across.y},
            {from.x - across.x, from.y - across.y}};
}

TEST(Painter, AWallIsNeverFainterThanAThinnerOneAndNoneVanishes) {
    for (const double lean : {0.0, 0.8, 33.0, 80.0}) {
        for (const double x : {10.0, 10.3, 10.5}) {
            // Carries the ink of the former thickness, so the list below must rise. Starting at
            // 0.4 demands that even the wall of 0.001 gets at least 0.34 of ink per unit of
            // length.
            double thinner = 0.4;  // of a line
            for (const double thickness : {0.001, 0.02, 0.1, 0.2, 0.3, 0.45, 0.6, 0.8, 1.0, 1.3, 2.0}) {
                const Bitmap bitmap = paintOne(VECTIQ_POLYGON, wall({x, 10}, {x + lean, 90}, thickness), brush());
                const double shown = bitmap.ink() / std::hypot(lean, 80);
                EXPECT_GT(shown, thinner * 0.85) << thickness << " at " << x << ", " << lean;
                // Thin walls are strengthened, but to no more than about 0.6 of a line; from there
                // on the true thickness counts.
                EXPECT_LT(shown, std::max(thickness, 0.6) * 1.1) << thickness << " at " << x << ", " << lean;
                thinner = shown;
                for (int y = 12; y < 88; ++y) {
                    // The sum over a row finds gaps that the total would hide: no row may fall
                    // below three quarters of the average.
                    double here = 0;
                    for (int column = 0; column < 100; ++column) here += bitmap.ink(column, y);
                    ASSERT_GT(here, shown * 0.75) << thickness << " at " << x << ", " << lean << ", " << y;
                }
            }
        }
    }
}

TEST(Painter, AThinWallIsAsDarkHoweverItIsCut) {
    for (const double thickness : {0.05, 0.4}) {
        for (const double lean : {0.0, 9.0}) {
            const std::vector<Xy> whole = wall({20.3, 10}, {20.3 + lean, 90}, thickness);
            const double ink = paintOne(VECTIQ_POLYGON, whole, brush()).ink();
            // Painted one by one, the parts of a thin wall could each be raised to the least
            // visible ink, which would make the cut wall darker than the whole. Both ways of
            // cutting must stay within 5 percent.
            Sketch triangles, slices;
            triangles.add(VECTIQ_POLYGON, {whole[0], whole[1], whole[2]}, brush());
            triangles.add(VECTIQ_POLYGON, {whole[0], whole[2], whole[3]}, brush());
            for (int i = 0; i < 40; ++i) {
                // Part 0 is the lower end and part 40 the upper one, so a slice is 2 units high
                // and the slices meet without overlapping.
                const auto at = [&](int part) { return Xy{20.3 + lean * part / 40, 10 + 2.0 * part}; };
                slices.add(VECTIQ_POLYGON, wall(at(i), at(i + 1), thickness), brush());
            }
            for (Sketch* sketch : {&triangles, &slices})
                EXPECT_NEAR(sketch->paint().ink(), ink, ink * 0.05) << thickness << ", " << lean;
        }
    }
}

// Around (50, 50), from one angle to the other. Its corners go there outside and come back inside.
std::vector<Xy> band(double outer, double inner, int pieces, double from = 0, double to = 2 * pi) {
    std::vector<Xy> corners;
    const auto add = [&](double radius, int i) {
        // Index 0 and index pieces are both included, so a full circle ends on its first corner
        // again. The outline has 2 x (pieces + 1) corners.
        const double angle = from + (to - from) * i / pieces;
        corners.push_back({50 + radius * std::cos(angle), 50 + radius * std::sin(angle)});
    };
    for (int i = 0; i <= pieces; ++i) add(outer, i);
    for (int i = pieces; i >= 0; --i) add(inner, i);
    return corners;
}

TEST(Painter, CurvedWallsAndDotsThinnerThanAPixelShow) {
    for (const int pieces : {64, 200}) {
        for (const double width : {0.05, 0.4}) {
            const std::vector<Xy> ring = band(30, 30 - width, pieces);
            Sketch whole, cut;
            whole.add(VECTIQ_POLYGON, ring, brush());
            // The inner corners were added backwards, so ring[last - i] lies opposite ring[i].
            // Each quadrilateral takes two neighbours outside and the two facing them inside.
            for (size_t i = 0, last = ring.size() - 1; i < size_t(pieces); ++i)
                cut.add(VECTIQ_POLYGON, {ring[i], ring[i + 1], ring[last - i - 1], ring[last - i]}, brush());
            for (Sketch* sketch : {&whole, &cut})
                EXPECT_NEAR(sketch->paint().ink() / (2 * pi * 30), 0.56, 0.06) << width << " in " << pieces;
        }
    }
    for (const double side : {0.001, 0.005, 0.1, 0.4, 0.7}) {
        // Moves the dot in steps of 0.3 through a pixel, because the ink must not depend on
        // whether it lies near a centre or between two pixels.
        for (double x = 50; x < 51; x += 0.3) {
            const std::vector<Xy> dot = {{x, x}, {x + side, x}, {x + side, x + side}, {x, x + side}};
            EXPECT_GT(paintOne(VECTIQ_POLYGON, dot, brush()).ink(), 0.5) << side << " at " << x;
            EXPECT_GT(paintOne(VECTIQ_POLYGON, {dot[0], dot[1], dot[2]}, brush()).ink(), 0.4) << side << " at " << x;
        }
    }
}

TEST(Painter, AWindingRoadThinnerThanAPixelHasNoGaps) {
    for (const double width : {0.05, 0.4, 0.7}) {
        std::vector<Xy> middle, road;
        for (int i = 0; i <= 400; ++i) middle.push_back({10 + i * 0.2, 50 + 12 * std::sin(i * 0.04)});
        // The upper edge runs forward and the lower one back, so that they form one closed area.
        // The width is measured straight up, not across the road.
        for (const Xy& point : middle) road.push_back({point.x, point.y + width / 2});
        for (size_t i = middle.size(); i-- > 0;) road.push_back({middle[i].x, middle[i].y - width / 2});
        const Bitmap bitmap = paintOne(VECTIQ_POLYGON, road, brush());
        // Leaves out ten points at the start and eleven at the end, where the neighbourhood would
        // reach past the road.
        for (const Xy& point : std::span(middle).subspan(10, 380)) {
            double ink = 0;
            // Adds up the 3 x 3 pixels around the point. A line passes through about three of
            // them, so the limit of 1.2 asks for 0.4 in each.
            for (int i = 0; i < 9; ++i)
                ink += bitmap.ink(int(point.x + 0.5) - 1 + i % 3, int(point.y + 0.5) - 1 + i / 3);
            ASSERT_GT(ink, 1.2) << width << " at " << point.x;
        }
    }
}

TEST(Painter, TheSeamBetweenThinIslandsIsNotSeen) {
    for (const double thickness : {0.01, 0.2}) {
        std::vector<Xy> corners = wall({20, 20}, {20, 80}, thickness);
        // Closes the first island, then goes over to the second, closes that one too with corner
        // 5, and the polygon returns to corner 0 by itself. The way over and the way back are the
        // same line, so the seam has no area.
        corners.push_back(corners[0]);
        for (const Xy& corner : wall({80, 20}, {80, 80}, thickness)) corners.push_back(corner);
        corners.push_back(corners[5]);
        const Bitmap bitmap = paintOne(VECTIQ_POLYGON, corners, brush());
        EXPECT_GT(bitmap.ink(), 60) << thickness;
        // Column 50 is crossed by the seam alone. Strengthening thin areas must not make it
        // visible.
        for (int y = 0; y < 100; ++y) EXPECT_EQ(bitmap.ink(50, y), 0) << thickness << ", " << y;
    }
}

TEST(Painter, ABentLineThatIsGivenAsAnAreaShows) {
    // The outline goes along three sides and returns on the same way, so its area is 0. Unlike a
    // seam between islands it is all there is, and must show. Its length is 70 + 50 + 67 = 187.
    const std::vector<Xy> there = {{10, 10}, {80, 10}, {80, 60}, {20, 90}}, back = {{80, 60}, {80, 10}};
    std::vector<Xy> corners = there;
    corners.insert(corners.end(), back.begin(), back.end());
    EXPECT_GT(paintOne(VECTIQ_POLYGON, corners, brush()).ink(), 187 * 0.5);
}

TEST(Painter, AThinFrameShowsWhicheverWayItsHoleRuns) {
    const auto square = [](double low, double high) {
        return std::vector<Xy>{{low, low}, {high, low}, {high, high}, {low, high}, {low, low}};
    };
    for (const bool isReversed : {false, true}) {
        std::vector<Xy> corners = square(20.3, 80.3), hole = square(20.4, 80.2);
        // The hole is 0.1 inside the outer square. Its direction decides whether it counts against
        // the outline or with it, and the ink along the 240 units of the frame must be the same in
        // both cases.
        if (isReversed) std::ranges::reverse(hole);
        corners.insert(corners.end(), hole.begin(), hole.end());
        EXPECT_NEAR(paintOne(VECTIQ_POLYGON, corners, brush()).ink(), 240 * 0.6, 10) << isReversed;
    }
}

TEST(Painter, ADenseHatchOfThinAreasIsEvenAndGrey) {
    Sketch sketch;
    // A strip lies every 1.3 pixels, and its place within the pixel keeps changing, which could
    // give a pattern of dark and light columns.
    for (double x = 10; x < 90; x += 1.3) sketch.add(VECTIQ_POLYGON, wall({x, 10}, {x, 90}, 0.1), brush());
    const Bitmap bitmap = sketch.paint();
    for (int x = 12; x < 88; ++x) {
        EXPECT_NEAR(bitmap.ink(x, 20), bitmap.ink(x, 80), 0.01) << x;
        // Two neighbouring columns may hold 0.2 to 0.6 together. The true area is 2 x 0.1 / 1.3 =
        // 0.15, so the strips are strengthened, but less than single ones.
        EXPECT_NEAR(bitmap.ink(x, 50) + bitmap.ink(x + 1, 50), 0.4, 0.2) << x;
    }
}

// Letters as they are plotted at a size of five pixels: whole, in slices and in triangles.
TEST(Painter, SmallLettersAreEvenAndHardlyBolderThanTheirStrokes) {
    for (const int slices : {1, 12}) {
        for (const bool inTriangles : {false, true}) {
            Sketch sketch;
            for (int letter = 0; letter < 10; ++letter) {
                for (int i = 0; i < slices; ++i) {
                    // The step of 8.3 gives the letters different places within a pixel, so a
                    // stroke that depended on its place would come out uneven.
                    const double x = 10 + letter * 8.3, low = 50 + 4.6 * i / slices, high = 50 + 4.6 * (i + 1) / slices;
                    const Xy corners[] = {{x, low}, {x + 0.7, low}, {x + 0.7, high}, {x, high}};
                    if (inTriangles) {
                        sketch.add(VECTIQ_POLYGON, {corners[0], corners[1], corners[2]}, brush());
                        sketch.add(VECTIQ_POLYGON, {corners[0], corners[2], corners[3]}, brush());
                    } else {
                        sketch.add(VECTIQ_POLYGON, {corners, corners + 4}, brush());
                    }
                }
            }
            const Bitmap bitmap = sketch.paint();
            for (int letter = 0; letter < 10; ++letter) {
                double ink = 0;
                // The window of 6 columns holds the stroke and its soft edges but not the next
                // letter, which is 8.3 away.
                for (int x = 0; x < 6; ++x) {
                    for (int y = 45; y < 60; ++y) ink += bitmap.ink(int(10 + letter * 8.3) - 2 + x, y);
                }
                // The stroke has an area of 0.7 x 4.6 = 3.22, and 10 percent more is expected. The
                // same limits hold for one piece, twelve slices and triangles.
                EXPECT_NEAR(ink, 0.7 * 4.6 * 1.1, 0.7 * 4.6 * 0.15)
                    << letter << " in " << slices << ", " << inTriangles;
            }
        }
    }
}

TEST(Painter, AnAreaCutIntoTrianglesLooksWhole) {
    for (const double radius : {0.8, 5.0, 40.0}) {
        std::vector<Xy> corners;
        for (int i = 0; i < 300; ++i)
            corners.push_back({50 + radius * std::cos(i * pi / 150), 50 + radius * std::sin(i * pi / 150)});
        const Bitmap whole = paintOne(VECTIQ_POLYGON, corners, brush());
        Sketch open, closed, ofFour, joined;
        std::vector<Xy> outline = {corners[0]};
        for (size_t i = 1; i < corners.size(); ++i) {
            // The area is cut like a fan: each triangle has one piece of the rim and corner 0. For
            // i = 1 a and c are the same point, which gives a flat triangle.
            const Xy a = corners[i - 1], b = corners[i], c = corners[0];
            // Where a curve is cut, some triangles are left flat.
            for (const Xy& last : {a, c}) {
                open.add(VECTIQ_POLYGON, {a, b, last}, brush());
                closed.add(VECTIQ_POLYGON, {a, b, last, a}, brush());
            }
            // Repeating b gives the triangle as a quadrilateral with one side of length 0, which
            // must not change the picture.
            ofFour.add(VECTIQ_POLYGON, {a, b, b, c}, brush());
            // Strings the triangles together in one outline that comes back to corner 0 after
            // each, so inner edges are passed in both directions and must not be seen.
            outline.insert(outline.end(), {a, b, c});
        }
        joined.add(VECTIQ_POLYGON, outline, brush());
        std::vector<Sketch*> sketches = {&open, &closed, &ofFour};
        if (radius > 1) sketches.push_back(&joined);  // a smaller one gets blurred
        for (Sketch* sketch : sketches) {
            const Bitmap cut = sketch->paint();
            for (int y = 0; y < 100; ++y) {
                for (int x = 0; x < 100; ++x)
                    ASSERT_NEAR(cut.ink(x, y), whole.ink(x, y), 0.1) << radius << " at " << x << "," << y;
            }
        }
    }
}

TEST(Painter, LettersSmallerThanAPixelAreGrey) {
    const std::vector<Xy> letter = band(0.25, 0.2, 24);
    Sketch sketch;
    // 160 rings of diameter 0.5 touch each other over 80 pixels. Together they are to look like
    // one thin line with an ink of 0.6 per pixel, not like 160 dots that are strengthened one by
    // one.
    for (double x = -40; x < 40; x += 0.5) {
        std::vector<Xy> corners = letter;
        for (Xy& corner : corners) corner.x += x;
        sketch.add(VECTIQ_POLYGON, corners, brush());
    }
    EXPECT_NEAR(sketch.paint().ink(), 80 * 0.6, 3);
}

TEST(Painter, AGradientOfThinStripsIsSmoothAndCoversThePaper) {
    for (const double strip : {0.13, 0.7, 1.9}) {
        Sketch sketch;
        for (double x = 10; x < 90; x += strip) {
            // The grey is twice the x of the strip, and the paper is white. Any paper shining
            // through between two strips would lift a pixel out of the tolerance of 6.
            const RastiqColor color = uint8_t(x * 2) * 0x010101;
            sketch.add(VECTIQ_RECTANGLE, {{x, 10}, {x + strip, 90}}, brush(color) + pen(0, VECTIQ_PEN_SOLID, color));
        }
        const Bitmap bitmap = sketch.paint();
        for (int x = 12; x < 88; ++x) {
            for (const int y : {15, 50, 85}) EXPECT_NEAR(bitmap.at(x, y) & 0xFF, x * 2, 6) << strip << " at " << x;
        }
    }
}

TEST(Painter, APictureInBandsIsTheSameAsWhole) {
    Sketch sketch;
    for (int i = 0; i < 30; ++i) {
        sketch.add(VECTIQ_POLYGON, wall({5, 3 + i * 3.1}, {95, 5 + i * 3.1}, 0.05 * (i + 1)), brush());
        sketch.add(VECTIQ_POLYGON, wall({3 + i * 3.1, 5}, {5 + i * 3.1, 95}, 0.3), brush(i % 2 ? kRed : kBlack));
    }
    sketch.add(VECTIQ_RECTANGLE, {{20, 20}, {80, 80}},
               pen(0, VECTIQ_PEN_NONE) + brush(kBlue, VECTIQ_BRUSH_HATCHED, VECTIQ_HATCH_DIAGONAL_CROSS));
    const Bitmap whole = sketch.paint();
    // Shows the same seven rows in three ways: by a view rectangle in the full bitmap, by a
    // shifted paintRect and by a view offset in a bitmap of the height of the band. Walls, hatch
    // and smoothing must not depend on where a band is cut.
    for (int top = 0; top < 100; top += 7) {
        const PixelRect view = {0, top, 100, top + 7};
        Vectiq_SetViewRect(&sketch, &view);
        const Bitmap part = sketch.paint();
        // The view stays set in the sketch, so it must be reset before the picture is moved by
        // other means.
        Vectiq_ResetView(&sketch, 0);
        // A host may also have room for the band alone, and move the picture.
        sketch.paintRect = {0, -top, 100, 100 - top};
        const Bitmap byRect = sketch.paintExtents(100, 7);
        // Undoes the shift of paintRect, which would otherwise add to the offset and also displace
        // the next band.
        sketch.paintRect = {0, 0, 100, 100};
        Vectiq_SetViewOffset(&sketch, 0, -top);
        const Bitmap byOffset = sketch.paintExtents(100, 7);
        Vectiq_ResetView(&sketch, 0);
        // Rows count from the bottom, so the band at top = 14 is y = 85 down to 79, which is row 6
        // down to 0 in the small bitmap. The last band starts at 98 and has just the rows 1 and 0;
        // the limit of -1 keeps y in the picture.
        for (int y = 99 - top; y > std::max(92 - top, -1); --y) {
            for (int x = 0; x < 100; ++x) {
                for (const auto& [band, row] :
                     {std::pair(&part, y), {&byRect, y - 93 + top}, {&byOffset, y - 93 + top}})
                    ASSERT_EQ(band->at(x, row), whole.at(x, y)) << x << "," << y;
            }
        }
    }
}

TEST(Painter, AreasOfOneColourCloseUpWhateverLiesBetweenThem) {
    const Change plain = brush() + pen(0);
    for (const double slant : {0.0, 13.0, 99.0}) {
        for (double x = 0.5; x < 1.5; x += 0.1) {
            // Both areas have this edge in common. In a pixel that it halves, plain blending would
            // give 0.5 + 0.5 x 0.5 = 0.75 and the paper would show, but more than 0.97 is asked
            // for.
            const Xy low = {x, -1}, high = {x + slant, 100};
            Sketch sketch;
            sketch.add(VECTIQ_POLYGON, {{-9, -1}, low, high, {-9, 100}}, plain);
            // Neither the line nor the rectangle touches row 50. They just come between the two
            // areas in the order of drawing, and must not keep these from being joined.
            sketch.add(VECTIQ_LINE, {{0, 70}, {99, 70}});
            sketch.add(VECTIQ_RECTANGLE, {{0, 80}, {99, 90}}, brush(kRed) + pen(0, VECTIQ_PEN_SOLID, kRed));
            sketch.add(VECTIQ_POLYGON, {{999, 50}, low, high}, plain);
            const Bitmap bitmap = sketch.paint();
            for (int column = 0; column < 100; ++column) ASSERT_GT(bitmap.ink(column, 50), 0.97) << slant << ", " << x;
        }
    }
}

TEST(Painter, AnAreaLeavesTheOuterHalfOfABorderThatWasDrawnBefore) {
    const std::vector<Xy> room = {{20, 20}, {80, 20}, {80, 80}, {20, 80}, {20, 20}};
    for (const int type : {VECTIQ_POLYGON, VECTIQ_RECTANGLE}) {
        Sketch sketch;
        sketch.add(VECTIQ_POLYLINE, room);
        // The white area ends at the middle of the black line, so in pixel 20 it covers the inner
        // half and leaves 0.5. Its pen has the same colour and must not wipe out the outer half as
        // a line of its own would.
        sketch.add(type, type == VECTIQ_POLYGON ? room : std::vector{room[0], room[2]},
                   brush(kWhite) + pen(0, VECTIQ_PEN_SOLID, kWhite));
        const Bitmap bitmap = sketch.paint();
        for (const auto& [x, y] : {std::pair{20, 50}, {80, 50}, {50, 20}, {50, 80}}) {
            EXPECT_NEAR(bitmap.ink(x, y), 0.5, 0.02) << x << "," << y;
        }
        EXPECT_EQ(bitmap.ink(21, 50), 0);
    }
}

TEST(Painter, AWideLineAlongTheExtentsIsAsWideAsAnyOther) {
    Sketch sketch;
    sketch.add(VECTIQ_FRAME, {{0, 0}, {90, 40}}, pen(10));
    sketch.add(VECTIQ_LINE, {{45, 0}, {45, 40}}, pen(10));
    sketch.add(VECTIQ_RECTANGLE, {{0, 0}, {1, 1}}, pen(50) + brush());
    // The extents follow the points and not the pens, even with the pen of 50.
    EXPECT_EQ(sketch.measure(), (std::vector<double>{0, 0, 90, 40}));
    const Bitmap bitmap = sketch.paintExtents(100, 100);
    // Each window of 20 columns holds one upright wall. The outer two would lose half of their 10
    // units if the picture left no room for the pen.
    for (const int left : {0, 40, 80}) {
        double wall = 0;
        for (int x = left; x < left + 20; ++x) wall += bitmap.ink(x, 50);
        EXPECT_NEAR(wall, 10, 0.2) << left;
    }
}

TEST(Painter, ATextWrittenAgainShowsOnlyWhereItWasCovered) {
    Sketch sketch;
    const auto write = [&] { sketch.add(VECTIQ_TEXT, {{20, 20}}, words(u"ab", 40)); };
    write();
    const double once = sketch.paint().ink();
    write();
    // Smoothed edges that are blended twice would get darker, so the sum must be exactly the same.
    EXPECT_EQ(sketch.paint().ink(), once);
    // Covers the text in white. What is written after that is no repetition and must be painted
    // again, or nothing would show.
    sketch.add(VECTIQ_POLYGON, {{-200, 0}, {300, 0}, {50, 300}}, brush(kWhite) + pen(0, VECTIQ_PEN_NONE));
    write();
    EXPECT_EQ(sketch.paint().ink(), once);
}

// Paints over a bitmap that exists already and returns the result code, for tests that expect a
// failure. The DC must be deleted before the return, as it belongs to this function.
int paintAgain(const Sketch& sketch, Bitmap& bitmap) {
    RastiqDC* dc = Rastiq_CreateBitmapDC(&bitmap);
    const int result = Vectiq_PaintToDC(dc, &sketch, 1);
    Rastiq_DeleteBitmapDC(dc);
    return result;
}

TEST(Painter, EveryRoadCountsAgainstThePaintLimit) {
    const Bitmap dot(1, 1);
    const Change fill = brush() + pen(0, VECTIQ_PEN_NONE);
    // Covers the different ways of painting: thin and wide lines, simple and crossing areas,
    // curves, images, and small and large text.
    const std::tuple<int, std::vector<Xy>, Change> cases[] = {
        {VECTIQ_LINE, {{0, 0}, {99, 99}}, pen(0)},
        {VECTIQ_LINE, {{0, 0}, {99, 99}}, pen(20)},
        {VECTIQ_POLYGON, {{0, 0}, {99, 0}, {99, 99}}, fill},
        {VECTIQ_POLYGON, {{0, 0}, {99, 99}, {99, 0}, {0, 99}}, fill},
        {VECTIQ_CIRCLE, {{-900, 0}}, arc(500)},
        {VECTIQ_IMAGE, {{0, 0}, {99, 99}}, picture(dot)},
        {VECTIQ_TEXT, {{0, 0}}, words(u"WM", 90)},
        {VECTIQ_TEXT, {{0, 0}}, words(u"W", 400)},
    };
    for (const auto& [type, points, change] : cases) {
        SCOPED_TRACE(type);
        Sketch sketch;
        Vectiq_SetPaintLimit(&sketch, 1'000'000);
        sketch.add(type, points, change);
        Bitmap bitmap = sketch.paint();
        // The colours differ, so that no object repeats an earlier one and could be left out. A
        // thousand of them have to exceed the limit together, which shows that the cost is added
        // up over the picture.
        for (RastiqColor color = 0; color < 1000; ++color) {
            sketch.add(
                type, points, change + [=](ObjectRecord& record) { record.pen.color = color; });
        }
        EXPECT_EQ(paintAgain(sketch, bitmap), RASTIQ_NO_MEMORY);
    }
}

TEST(Painter, ACurveCountsForItsPieces) {
    for (const auto& [type, result] :
         {std::pair<int, int>{VECTIQ_FRAME, RASTIQ_SUCCESS}, {VECTIQ_CIRCLE, RASTIQ_NO_MEMORY}}) {
        Sketch sketch;
        Bitmap bitmap = sketch.paint();
        for (int i = 0; i < 100; ++i) {
            // Frames and circles come in the same number and under the same limit. The circle
            // fails because it is drawn as many short pieces, each of which counts.
            sketch.add(type, type == VECTIQ_CIRCLE ? std::vector<Xy>{{50, 50}} : std::vector<Xy>{{5, 5}, {95, 95}},
                       arc(40));
        }
        Vectiq_SetPaintLimit(&sketch, 1'500'000);
        EXPECT_EQ(paintAgain(sketch, bitmap), result);
    }
}

TEST(Painter, EdgesThatCrowdIntoOneRowCountAgainstThePaintLimit) {
    for (const auto& [rows, result] : {std::pair<int, int>{90, RASTIQ_SUCCESS}, {1, RASTIQ_NO_MEMORY}}) {
        std::vector<Xy> corners;
        // The division is one of whole numbers, so with rows = 1 it gives 0 and the 30,000 edges
        // lie in one row; with 90 there are about 333 in each. The number of edges is the same,
        // and their crowding alone decides the result.
        for (int i = 0; i < 30'000; ++i) corners.push_back({5.0 + i % 3, 5 + i * rows / 30'000 + i % 2 * 0.4});
        Sketch sketch;
        Bitmap bitmap = sketch.paint();
        sketch.add(VECTIQ_POLYGON, corners, brush() + pen(0, VECTIQ_PEN_NONE));
        Vectiq_SetPaintLimit(&sketch, 30'000'000);
        EXPECT_EQ(paintAgain(sketch, bitmap), result);
    }
}

TEST(Painter, ASmallSquareLooksLikeItsTwoHalves) {
    for (const Xy size : {Xy{2, 2}, Xy{0.9, 2.7}, Xy{2.95, 0.6}}) {
        Sketch whole, halves;
        for (int i = 0; i < 400; ++i) {
            // The step of 5.013 shifts each of the 20 x 20 squares a little further within its
            // pixel, so 400 places are tried at once.
            const double left = i % 20 * 5.013 - 0.5, bottom = i / 20 * 5.013 - 0.5;
            const double right = left + size.x, top = bottom + size.y;
            const std::vector<Xy> corners = {{left, bottom}, {right, bottom}, {right, top}, {left, top}};
            // Starts at another corner for each square, so the cut from a to c runs along both
            // diagonals in turn.
            const Xy a = corners[i % 4], b = corners[(i + 1) % 4], c = corners[(i + 2) % 4], d = corners[(i + 3) % 4];
            whole.add(VECTIQ_POLYGON, {a, b, c, d, a}, brush());
            halves.add(VECTIQ_POLYGON, {a, b, c}, brush());
            halves.add(VECTIQ_POLYGON, {a, c, d}, brush());
        }
        const Bitmap one = whole.paint(), other = halves.paint();
        // Compares the bitmaps byte by byte, so not even a rounding difference is allowed between
        // a square and its two triangles.
        EXPECT_EQ(std::memcmp(one.data, other.data, size_t(one.bytesPerLine) * one.height), 0) << size.x;
    }
}

TEST(Painter, AStripOfTrianglesShowsNoSeams) {
    Sketch sketch;
    // Corners alternate between the lower and the upper edge and move on by 0.15. A triangle is
    // thus 0.15 wide at half height, and each pixel of row 50 is shared by several.
    const auto corner = [](int i) { return Xy{-3 + i * 0.15 + i % 2 * 2.5, i % 2 ? 104.0 : -4.0}; };
    for (int i = 0; i < 720; ++i) sketch.add(VECTIQ_POLYGON, {corner(i), corner(i + 1), corner(i + 2)}, brush());
    EXPECT_EQ(rowOf(sketch.paint(), 50, 100), std::string(100, '#'));
}

TEST(Painter, LaterObjectsLieOnTopAndHiddenLayersAreLeftOut) {
    Sketch sketch;
    const auto triangle = [&](double left, RastiqColor color) {
        sketch.add(VECTIQ_POLYGON, {{left, 0}, {left, 99}, {200, 50}}, brush(color) + pen(0, VECTIQ_PEN_SOLID, color));
    };
    triangle(0, kRed);
    sketch.add(VECTIQ_LINE, {{10, 50}, {99, 50}});
    // Has the colour of the first triangle, with a line between them. Joining the two must not
    // move this one below the line: at 15 the line is seen, at 30 it is covered.
    triangle(20, kRed);
    triangle(40, kGreen);
    sketch.add(VECTIQ_RECTANGLE, {{60, 40}, {80, 60}}, brush(kBlue) + pen(3));
    sketch.addLayer(u"hidden", false);
    // Belongs to the hidden layer, since objects go into the layer added last. If it were painted,
    // it would turn the samples white.
    triangle(0, kWhite);
    const Bitmap bitmap = sketch.paint();
    const auto at = [&](int x) { return bitmap.at(x, 50); };
    EXPECT_THAT((std::vector{at(5), at(15), at(30), at(50), at(60), at(70)}),
                testing::ElementsAre(kRed, kBlack, kRed, kGreen, kBlack, kBlue));
}

TEST(Painter, AnImageStandsUprightTurnsAndKeepsItsMeanWhenReduced) {
    Bitmap quarters(2, 2), stripes(1000, 3, 1);
    quarters.set(0, 0, kRed);
    quarters.set(1, 0, kGreen);
    quarters.set(0, 1, kBlue);
    Sketch sketch;
    const ObjectHandle image = sketch.add(VECTIQ_IMAGE, {{10, 30}, {90, 70}}, picture(quarters));
    // An image without data is skipped and must not cover or clear the one below.
    const BitmapRecord withoutData{};
    sketch.add(VECTIQ_IMAGE, {{0, 0}, {99, 99}}, picture(withoutData));
    const Bitmap upright = sketch.paint();
    EXPECT_THAT((std::vector{upright.at(12, 32), upright.at(88, 32), upright.at(12, 68), upright.at(50, 28)}),
                testing::ElementsAre(kRed, kGreen, kBlue, kWhite));
    // Turns against the clock: the red corner goes from (12, 32) to (50 + 18, 50 - 38) = (68, 12).
    sketch.rotate(image, 90, {50, 50});
    const Bitmap turned = sketch.paint();
    EXPECT_THAT((std::vector{turned.at(68, 12), turned.at(68, 88), turned.at(32, 12), turned.at(28, 50)}),
                testing::ElementsAre(kRed, kGreen, kBlue, kWhite));

    Rastiq_FillBitmap(&stripes, 0b01111111);
    // Puts 1000 columns into 25 pixels, 40 for each. One column in eight is black, so the mean is
    // 5 / 40 = 1/8; picking single columns would give stripes.
    const Bitmap reduced = paintOne(VECTIQ_IMAGE, {{9.5, 10}, {34.5, 90}}, picture(stripes));
    for (int x = 10; x < 35; ++x) EXPECT_NEAR(reduced.ink(x, 50), 1 / 8.0, 0.01);
}

TEST(Painter, AnImageMayBeShownInAnyNumberOfSizes) {
    Bitmap scan(400, 400, 1);
    Rastiq_FillBitmap(&scan, 0b01111111);
    Sketch sketch;
    const ObjectHandle first = sketch.add(VECTIQ_IMAGE, {{0, 0}, {99, 99}}, picture(scan));
    for (int i = 0; i < 1000; ++i) {
        // 40 widths and 25 heights make 1000 different sizes. They share the bits of the first
        // image, so they need not be stored again.
        const ObjectHandle image =
            sketch.add(VECTIQ_IMAGE, {{0, 0}, {10.0 + i % 40, 10.0 + i / 40}}, picture(BitmapRecord{}));
        ASSERT_EQ(Vectiq_ShareBitmap(&sketch, image, first), RASTIQ_SUCCESS);
    }
    // Lower than what 1000 complete readings of the bitmap would need, so small sizes have to be
    // made from something smaller than the original.
    Vectiq_SetPaintLimit(&sketch, 320'000'000);  // for reading it 50 times
    EXPECT_NEAR(sketch.paint().ink(), 100 * 100 / 8, 20);
}

TEST(Painter, TilesOfAPictureJoinAndAThinImageShows) {
    Bitmap dark(4, 4);
    Rastiq_FillBitmap(&dark, 0);
    for (const double angle : {0.0, 17.0}) {
        // Also tiles of which several share a pixel.
        for (const double side : {7.3, 0.7}) {
            Sketch sketch;
            for (double x = 20; x < 80 - side; x += side) {
                for (double y = 20; y < 80 - side; y += side) {
                    sketch.rotate(sketch.add(VECTIQ_IMAGE, {{x, y}, {x + side, y + side}}, picture(dark)), angle,
                                  {50, 50});
                }
            }
            const Bitmap bitmap = sketch.paint();
            // Just the middle is looked at, since it stays covered when the square of tiles is
            // turned by 17 degrees.
            for (int x = 35; x < 65; ++x) {
                for (int y = 35; y < 65; ++y) ASSERT_EQ(bitmap.ink(x, y), 1) << angle << ", " << side;
            }
        }
        // An image 0.1 high is shown as one full pixel, 80 of ink over its length of 80, wherever
        // it lies between two rows.
        for (double y = 40; y < 41; y += 0.1) {
            Sketch sketch;
            sketch.rotate(sketch.add(VECTIQ_IMAGE, {{10, y}, {90, y + 0.1}}, picture(dark)), angle, {50, 50});
            EXPECT_NEAR(sketch.paint().ink(), 80, 3) << angle << ", " << y;
        }
    }
    // The edges at 0 and 99 pass through pixel centres, and those pixels count as fully covered.
    EXPECT_EQ(paintOne(VECTIQ_IMAGE, {{0, 0}, {99, 99}}, picture(dark)).ink(), 100 * 100);
}

TEST(Painter, SmallAndLargeGlyphsHaveOneShapeInTheMeasuredPlace) {
    const auto inkOf = [](
                           double height, double angle, const Change& more = [](ObjectRecord&) {}) {
        Sketch sketch;
        sketch.rotate(sketch.add(VECTIQ_TEXT, {{600, 600}}, words(u"g\u4E2D", height) + more), angle, {600, 600});
        // Only ink inside the measured box is added up, so glyphs that are painted beside it lower
        // the result.
        const std::vector<double> box = sketch.measure();
        const Bitmap bitmap = sketch.paint(1200, 1200);
        double inside = 0;
        for (int y = int(box[1]); y <= box[3] + 1; ++y) {
            for (int x = int(box[0]); x <= box[2] + 1; ++x) inside += bitmap.ink(x, y);
        }
        // Dividing by the square of the height makes the sizes comparable. If small and large
        // glyphs are drawn in different ways, the change must not alter their weight by more than
        // 3 percent.
        return inside / (height * height);
    };
    const double share = inkOf(320, 0);
    EXPECT_GT(share, 0.2);
    for (const auto& [height, angle] : {std::pair{12, 0}, {40, 90}, {120, 200}, {320, 300}}) {
        EXPECT_NEAR(inkOf(height, angle), share, share * 0.03) << height << " at " << angle;
    }
    EXPECT_GT(inkOf(40, 0, [](ObjectRecord& record) { record.font.underline = 1; }), share * 1.1);
    EXPECT_GT(inkOf(40, 0, [](ObjectRecord& record) { record.font.weight = VECTIQ_WEIGHT_BOLD; }), share * 1.1);
}

TEST(Painter, TheViewShiftsAndCutsButDoesNotScale) {
    Sketch sketch;
    sketch.add(VECTIQ_LINE, {{0, 0}, {4, 0}}, pen(0, VECTIQ_PEN_SOLID, kWhite));
    sketch.measure();
    Vectiq_SetBackgroundColor(&sketch, 0x808080);
    sketch.paintRect = {2, 0, 7, 3};
    // The line fills the five columns of paintRect, 2 to 6. The others keep the dark of the
    // bitmap, as the background is confined to paintRect too.
    EXPECT_EQ(rowOf(sketch.paintExtents(9, 3), 1, 9), "##.....##");
    const PixelRect view = {-50, -50, 6, 50};
    Vectiq_SetViewRect(&sketch, &view);
    Vectiq_SetViewOffset(&sketch, 2, 1);
    // The offset moves the line to column 4 and one row down, the view ends before column 6, and
    // background shows in 2 and 3. Fitting the line into the smaller view would have shown it
    // whole.
    EXPECT_EQ(rowOf(sketch.paintExtents(9, 3), 0, 9), "##++..###");
    Vectiq_ResetView(&sketch, 0);
    EXPECT_EQ(sketch.paintExtents(9, 3, 8).at(6, 1), kWhite);
}

TEST(Painter, TilesJoinWithoutATrace) {
    const auto paintAround = [](double x, int width) {
        Sketch sketch;
        sketch.add(VECTIQ_LINE, {{x - 20, 2}, {x + 20, 9}}, pen(0, VECTIQ_PEN_DASH));
        sketch.add(VECTIQ_LINE, {{x - 20, 9}, {x + 20, 12}}, pen(2.5, VECTIQ_PEN_DOT));
        sketch.add(VECTIQ_RECTANGLE, {{x - 9, 14}, {x + 9, 19}}, brush(kBlack, VECTIQ_BRUSH_HATCHED, 2));
        sketch.add(VECTIQ_TEXT, {{x - 7, 21}}, words(u"W", 12));
        return sketch.paint(width, 32);
    };
    // Draws the same things around 32 and around 32768, which is 2^15. Dashes, hatch and glyphs
    // have to continue across that column with a difference of at most 0.01.
    const Bitmap whole = paintAround(32, 64), tiled = paintAround(32768, 32800);
    for (int y = 0; y < 32; ++y) {
        for (int x = 0; x < 64; ++x) ASSERT_NEAR(tiled.ink(32768 - 32 + x, y), whole.ink(x, y), 0.01) << x << "," << y;
    }
}

TEST(Painter, NoNumbersMakeItFailOrStrayFromThePicture) {
    const double numbers[] = {0,   1,    -1,    7.5,   20,     31.49,   -40,      360,      1e-320, 1e-9,
                              3e4, -9e6, 2.2e9, -1e18, -1e200, DBL_MAX, -DBL_MAX, INFINITY, NAN};
    std::mt19937 random;
    // Takes two numbers out of three from the first seven, which are harmless, so that many
    // objects have one odd value among ordinary ones and are not dropped at once.
    const auto any = [&] { return numbers[random() % (random() % 3 ? 7 : std::size(numbers))]; };
    const Bitmap bitmap(3, 2);
    for (int round = 0; round < 950; ++round) {
        SCOPED_TRACE(round);
        const int type = 1 + round % 19;
        // The number of points for each type; index 0 is a filler, as types start at 1. The 950
        // rounds give each of the 19 types 50 turns.
        const int counts[] = {0, 1, 2, 2, 4, 4, 3, 1, 1, 1, 1, 1, 1, 4, 1, 2, 2, 1, 4, 4};
        std::vector<Xy> points(counts[type]);
        for (Xy& point : points) point = {any(), any()};
        const Change decorated = [&](ObjectRecord& r) {
            r.font.underline = 1;
            r.textWidth = any();
        };
        Sketch sketch;
        const ObjectHandle object =
            sketch.add(type, points,
                       pen(any(), random() % 6) + brush(kRed, random() % 3) + arc(any(), any(), any(), any()) +
                           pointTypes({uint8_t(random() % 8), uint8_t(random() % 8), 4, 3}) + words(u"a", any()) +
                           decorated + picture(bitmap) + listSizes({1, 3}));
        sketch.rotate(object, random() % 2 * 33, {any(), any()});
        sketch.paint(32, 24);
        sketch.measure();
        // Uses widths of 1, 9, 17, 25 and 33 in turn, with the extents just measured. After that
        // the extents themselves are made of odd numbers.
        sketch.paintExtents(1 + round % 5 * 8, 24);
        sketch.setExtents({any(), any()}, {any(), any()});
        sketch.paintExtents(32, 24);
    }
}

}  // namespace
