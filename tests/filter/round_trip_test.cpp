#include "tests/filter/support.h"
#include "tests/platform/sketch.h"

namespace filter_test {
namespace {

using namespace platform_test;

constexpr int kWidth = 240, kHeight = 180;

// Pixels of `a` that are like none around them in `b`.
int strayPixels(const Bitmap& a, const Bitmap& b) {
    constexpr int kTolerance = 64;
    const auto level = [](const Bitmap& bitmap, int x, int y, int channel) -> int {
        return bitmap.data[size_t(y) * bitmap.bytesPerLine + x * 3 + channel];
    };
    int strays = 0;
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
                    break;
                }
            }
        }
    }
    return strays;
}

TEST(RoundTrip, ADrawingComesBackAsItWasPainted) {
    const struct {
        const char* name;
        std::function<void(Sketch&)> draw;
    } cases[] = {
        {"a hidden layer",
         [&](Sketch& s) {
             s.add(VECTIQ_LINE, {{0, 0}, {40, 30}});
             s.addLayer(u"hidden", false);
             s.add(VECTIQ_POLYGON, {{5, 5}, {35, 5}, {35, 25}}, brush(kRed));
             s.add(VECTIQ_CIRCLE, {{20, 15}}, arc(10));
             s.add(VECTIQ_TEXT, {{5, 15}}, words(u"hidden", 5));
             s.addLayer(u"shown");
             s.add(VECTIQ_LINE, {{40, 0}, {0, 30}});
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
            EXPECT_LE(strayPixels(before, after), 5);
            EXPECT_LE(strayPixels(after, before), 5);
        }
    }
}

}  // namespace
}  // namespace filter_test
