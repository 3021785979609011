/*
 * Draws a series of sketches, saves each as DWF and then as DWFx, loads the file into a fresh
 * sketch and compares how the two look when painted. A table pairs each case's name with a
 * function that fills a sketch, and the loop after it runs them all. Comparing pictures rather
 * than records leaves the saver free to turn a shape into another kind, such as a pie into a
 * polygon. Both sides are painted at the same size, as the comparison needs.
 */
#include <numbers>

#include "tests/filter/support.h"
#include "tests/platform/sketch.h"

namespace filter_test {
namespace {

using namespace platform_test;

constexpr int kWidth = 240, kHeight = 180;

// Pixels of `a` that are like none around them in `b`. A thin area may be saved as a line, which is darker.
int strayPixels(const Bitmap& a, const Bitmap& b) {
    // Where `b` is white all around, a pixel strays once one of its channels is below 255 - 110 =
    // 145.
    constexpr int kTolerance = 110;
    const auto level = [](const Bitmap& bitmap, int x, int y, int channel) -> int {
        return bitmap.data[size_t(y) * bitmap.bytesPerLine + x * 3 + channel];
    };
    int strays = 0;
    // The outermost pixels are skipped because the square of nine around them would reach outside
    // the bitmap. `b` must be at least as large as `a`.
    for (int y = 1; y < a.height - 1; ++y) {
        for (int x = 1; x < a.width - 1; ++x) {
            for (int channel = 0; channel < 3; ++channel) {
                int low = 255, high = 0;
                for (int i = 0; i < 9; ++i) {
                    const int near = level(b, x + i % 3 - 1, y + i / 3 - 1, channel);
                    low = std::min(low, near);
                    high = std::max(high, near);
                }
                const int own = level(a, x, y, channel);
                if (own < low - kTolerance || own > high + kTolerance) {
                    ++strays;
                    // One bad channel is enough; going on would count the same pixel up to three
                    // times.
                    break;
                }
            }
        }
    }
    return strays;
}

TEST(RoundTrip, ADrawingComesBackAsItWasPainted) {
    const Change grey = brush(0xC0C0C0), red = brush(kRed), blue = brush(kBlue), noPen = pen(0, VECTIQ_PEN_NONE);
    const struct {
        const char* name;
        std::function<void(Sketch&)> draw;
    } cases[] = {
        {"a hidden layer",
         [&](Sketch& s) {
             s.add(VECTIQ_LINE, {{0, 0}, {40, 30}});
             s.addLayer(u"hidden", false);
             s.add(VECTIQ_POLYGON, {{5, 5}, {35, 5}, {35, 25}}, red);
             s.add(VECTIQ_CIRCLE, {{20, 15}}, arc(10));
             s.add(VECTIQ_TEXT, {{5, 15}}, words(u"hidden", 5));
             s.addLayer(u"shown");
             s.add(VECTIQ_LINE, {{40, 0}, {0, 30}});
         }},
        {"a table with pale cells",
         [&](Sketch& s) {
             for (int i = 0; i < 12; ++i) {
                 // Twelve cells in rows of four: i = 7 lands at 30,10. Together they span 40 by
                 // 30, so the ellipse and circle below sit in the middle.
                 const double x = i % 4 * 10, y = i / 4 * 10;
                 s.add(VECTIQ_RECTANGLE, {{x, y}, {x + 10, y + 10}}, i % 2 ? grey : grey + pen(1, 0, kBlue));
             }
             s.add(VECTIQ_ELLIPSE, {{20, 15}}, red + arc(12, 6) + pen(1));
             s.add(VECTIQ_CIRCLE, {{20, 15}}, red + arc(3) + pen(1, 0, kRed));
         }},
        {"a pie chart",
         [&](Sketch& s) {
             // The sweeps of -60, 100 and 200 degrees make up one full turn, so the three slices
             // meet without a gap or an overlap.
             s.add(VECTIQ_PIE, {{0, 0}}, grey + noPen + arc(10, 0, 0, -60));
             s.add(VECTIQ_PIE, {{0, 0}}, red + arc(10, 0, 0, 100));
             s.add(VECTIQ_PIE, {{0, 0}}, blue + arc(10, 0, 100, 200));
             s.add(VECTIQ_PIE, {{0, 0}}, brush(kWhite) + noPen + arc(5, 0, 120, 150));
             s.add(VECTIQ_CHORD, {{20, 0}}, red + arc(8, 0, 30, 100));
             s.add(VECTIQ_CHORD, {{20, -5}}, arc(6, 0, 200, 100));
         }},
        {"curved paths",
         [&](Sketch& s) {
             // Among the point types 6 begins a figure, 2 and 3 are lines, 4 and 5 belong to
             // curves, and 3 and 5 also close the figure.
             s.add(VECTIQ_PATH, {{0, 0}, {0, 20}, {30, 20}, {20, 0}}, pointTypes({6, 4, 4, 5}));
             s.add(VECTIQ_PATH, {{30, 0}, {30, 20}, {45, 20}, {50, 0}, {40, 8}}, red + pointTypes({6, 4, 4, 4, 3}));
             s.add(VECTIQ_PATH, {{0, -9}, {9, -9}, {9, -1}, {4, -1}, {2, -5}}, red + pointTypes({6, 2, 2, 2, 2}));
             s.add(VECTIQ_PATH, {{0, 22}, {9, 22}, {9, 30}, {0, 22}}, red + pointTypes({6, 2, 3, 6}));
             s.rotate(s.add(VECTIQ_ELLIPSE, {{25, -10}}, blue + arc(12, 3)), 30, {25, -10});
             s.rotate(s.add(VECTIQ_ELLIPSE, {{45, -10}}, pen(1) + arc(12, 0.5)), 60, {45, -10});
         }},
        {"areas of a point or a line beside a wide line",
         [&](Sketch& s) {
             s.add(VECTIQ_LINE, {{0, 0}, {40, 0}}, pen(3));
             s.add(VECTIQ_PIE, {{5, 10}}, red + pen(0, 0, kRed) + arc(0.001, 0, 0, 90));
             s.rotate(s.add(VECTIQ_ELLIPSE, {{15, 10}}, red + arc(0.001, 0.0005)), 30, {15, 10});
             s.add(VECTIQ_PATH, {{0, 20}, {40, 25}}, red + pen(1, VECTIQ_PEN_DASH) + pointTypes({6, 3}));
         }},
        {"white slits whose pens are wide",
         [&](Sketch& s) {
             const Change white = brush(kWhite) + pen(3, 0, kWhite);
             s.add(VECTIQ_RECTANGLE, {{0, 0}, {40, 30}}, red);
             s.add(VECTIQ_POLYGON, {{10, 10}, {30, 10}, {30, 10.2}, {10, 10.2}}, white);
             s.add(VECTIQ_ELLIPSE, {{20, 5}}, white + arc(10, 0.1));
             s.add(VECTIQ_CHORD, {{20, 10}}, white + arc(10, 0, 80, 20));
             s.add(VECTIQ_PATH, {{10, 25}, {30, 25}, {10, 27}, {30, 27}}, white + pointTypes({6, 3, 6, 3}));
         }},
        {"arcs on large circles",
         [&](Sketch& s) {
             for (const double radius : {1e2, 1e4, 1e6}) {
                 // Each begins at the left end of a line and ends at its right one.
                 const double y = std::log10(radius) * 4, half = std::asin(10 / radius) * 180 / std::numbers::pi;
                 // For radius 100 this is about 99.5, which puts both ends of the arc at y = 8 and
                 // its top 0.5 higher. At radius 1e6 a single step of 1/65536 turn is about 96
                 // long, far more than the arc's whole width of 20.
                 const double depth = std::sqrt(radius * radius - 100);
                 s.add(VECTIQ_ARC, {{10, y - depth}}, arc(radius, 0, 90 + half, -2 * half));
                 s.add(VECTIQ_LINE, {{-5, y}, {0, y}});
                 s.add(VECTIQ_LINE, {{20, y}, {25, y}});
             }
         }},
    };
    const Scratch scratch;
    for (const auto& [name, draw] : cases) {
        Sketch drawn;
        draw(drawn);
        drawn.measure();
        const Bitmap before = drawn.paintExtents(kWidth, kHeight);
        for (const int32_t format : {FLT_FORMAT_DWF, FLT_FORMAT_DWFX}) {
            SCOPED_TRACE(name + (format == FLT_FORMAT_DWF ? " as DWF"s : " as DWFx"s));
            // The requests hold bare pointers to this string, so it has to outlive both calls. The
            // second format is saved over the first.
            const std::u16string file = unicode::from_utf8((scratch / "saved").string());
            SaveRequest save{file.c_str(), format, FLT_DATA_VECTOR, &drawn};
            ASSERT_EQ(fltSave(&save), FLT_SUCCESS);

            Sketch opened;
            PageOptions page{};
            LoadRequest load{};
            load.fileName = file.c_str();
            load.pageOptions = &page;
            load.mode = FLT_LOAD_INTO_VECTOR;
            load.vector = &opened;
            ASSERT_EQ(fltLoad(&load), FLT_SUCCESS);
            opened.measure();
            const Bitmap after = opened.paintExtents(kWidth, kHeight);
            // One direction is not enough. If a thin red line is lost, its pixels stray from
            // `after`, yet the white ones in its place still find white neighbours in `before`.
            EXPECT_LE(strayPixels(before, after), 5);
            EXPECT_LE(strayPixels(after, before), 5);
        }
    }
}

}  // namespace
}  // namespace filter_test
