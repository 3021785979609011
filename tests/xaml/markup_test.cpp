// The elements of a page as values: their text, and what is read from it.

#include <gmock/gmock.h>

#include <cmath>

#include "dwf/XAML/markup/elements.h"
#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/markup/pattern_brushes.h"
#include "tests/xaml/pages.h"

namespace xaml_test {
namespace {

using namespace DWFCore;
using testing::HasSubstr;
using Page_Points = std::vector<WT_Point_Double>;

constexpr WT_Color_RGBA red(255, 0, 0), blue(0, 0, 255);

// With apostrophes for quotation marks.
struct Written {
    // The paths share one resource table, so a later path can refer to a brush that an earlier one
    // put into the dictionary. Both serializers are detached before their buffers are viewed.
    explicit Written(const std::vector<XamlPath>& paths) {
        DWFUUID ids;
        DWFBufferOutputStream page_bytes(64), dictionary_bytes(64);
        DWFXMLSerializer page(ids), resources(ids);
        page.attach(page_bytes);
        resources.attach(dictionary_bytes);
        XamlResourceDictionary table(resources);
        for (const XamlPath& path : paths) result.keep_first(path.serialize({page, table}));
        page.detach();
        resources.detach();
        std::ranges::replace_copy(page_bytes.view(), std::back_inserter(markup), '"', '\'');
        std::ranges::replace_copy(dictionary_bytes.view(), std::back_inserter(dictionary), '"', '\'');
    }

    std::string markup, dictionary;
    WT_Result result;
};

template <class Attribute>
XamlPath with(auto value) {
    XamlPath path;
    path.get<Attribute>() = value;
    return path;
}

// The list alternates names and values. The map gets a bare pointer without a length, so the null
// pushed here marks the end; taking the list by value keeps it out of the caller's copy.
WT_Result read_tag(auto& element, std::vector<const char*> attributes) {
    attributes.push_back(nullptr);
    return element.materialize(xaml::Attribute_Map(attributes.data()), {});
}

// The figures with y as the text has it, and the result.
std::string parsed(std::string_view text) {
    // Parsing turns the sign of y, hence -y puts it back. An arc is a figure of its own without
    // points, and figures read before a failure are still listed in front of the result's number.
    XamlPathGeometry geometry;
    const WT_Result result = geometry.parse(text, {});
    std::string all;
    for (const XamlPathFigure& figure : geometry.figures()) {
        for (const auto [x, y] : geometry.points(figure)) all += xaml::point_text({x, -y}) + " ";
        if (figure.is_arc()) all += "arc " + std::to_string(geometry.arc(figure).majorRadius) + " ";
        all += figure.closed ? "z; " : "; ";
    }
    return all + std::to_string(result);
}

TEST(Numbers, RoundHalfUpAndSaturate) {
    // Halves go up, not away from zero: 2.5 gives 3 but -2.5 gives -2, while -2.51 is past the
    // half and gives -3. NAN gives 0, and values out of range stop at its nearer end.
    const std::pair<double, int32_t> cases[] = {
        {2.5, 3}, {-2.5, -2},         {-2.51, -3},         {-3, -3},
        {NAN, 0}, {1e300, INT32_MAX}, {-1e300, INT32_MIN}, {-2147483648.7, INT32_MIN}};
    for (const auto& [value, rounded] : cases) EXPECT_EQ(xaml::round_i32(value), rounded) << value;
}

TEST(Numbers, AreReadExactlyAndWrittenWithoutLosingAUnit) {
    // The comparison asks for equality with strtod, not nearness: 0.30000000000000004 has a double
    // of its own next to 0.3. The last text is too large for a signed 64-bit integer, so digits
    // cannot simply be gathered in one.
    for (const char* text :
         {"0.1", "-.5", "+7", "1E-005", "2e3", "123456789.123456", "0.30000000000000004", "12345678901234567890"}) {
        double value = 0;
        EXPECT_TRUE(xaml::Number_Reader(text).read(value));
        EXPECT_EQ(value, std::strtod(text, nullptr)) << text;
    }
    // Eleven significant digits are needed to keep this half, more than a float has.
    EXPECT_EQ(xaml::point_text({2147483646.5, 1e-5}), "2147483646.5,1E-05");
    EXPECT_EQ(xaml::point_text({NAN, -INFINITY}), "0,-3.40282346639E+38");
}

TEST(Geometry, IsWrittenInStepsFromOneAbsoluteStart) {
    // The polyline is added twice, so the second part shows where the pen was left. After an open
    // figure it stands on the last point, hence m-10,0 behind h10; after z it is back at the
    // start, hence m0,0. A last point equal to the first is dropped when z draws that side.
    // Repeated points stay as steps of no length.
    const std::tuple<Page_Points, bool, const char*> cases[] = {
        {{}, true, ""},
        {{{1, 2}}, true, "M1,2h0zm0,0h0z"},
        {{{0, 0}, {10, 0}}, false, "M0,0h10m-10,0h10"},
        {{{0, 0}, {1, 1}, {1, 1}, {1, 3}, {2, 5.5}, {2, 5.5}},
         false,
         "M0,0l1,1 0,0v2l1,2.5h0m-2,-5.5l1,1 0,0v2l1,2.5h0"},
        {{{5, 5}, {6, 5}, {6, 7}, {5, 5}}, false, "M5,5h1v2zm0,0h1v2z"},
    };
    for (const auto& [points, closed, expected] : cases) {
        XamlPathGeometry geometry;
        geometry.add_polyline(points, closed);
        geometry.add_polyline(points, closed);
        std::string text;
        geometry.serialize(text);
        EXPECT_EQ(text, expected);
    }
}

TEST(Geometry, IsReadInEveryFormAndNeverRunsAway) {
    // In 'M0,0h5 7V1E1' the 7 repeats h, so x goes 0, 5, 12, and 1E1 is 10. After z, steps count
    // from the figure's start: in 'M9,9l1,0a2.5,2 0 0 0 5,5zm1,1h1' the radius 2.5 becomes 3, z
    // returns from the arc to 9,9, and m1,1 leads to 10,10. Of a curve just the end point is kept.
    const std::pair<const char*, const char*> cases[] = {
        {"M0,0L10,10 20,0z", "0,0 10,10 20,0 z; 0"},
        {"M0,0h5 7V1E1", "0,0 5,0 12,0 12,10 ; 0"},
        {"M1 2L3 4-5-6\n7\t8 , 9 10z", "1,2 3,4 -5,-6 7,8 9,10 z; 0"},
        {"M0 0a1000 600 0 1 1 5 5h1-2.5", "arc 1000 ; 5,5 6,5 3.5,5 ; 0"},
        {"F1 M 1, 2 L 3,4 Z l1,1", "1,2 3,4 z; 1,2 2,3 ; 0"},
        {"M9,9l1,0a2.5,2 0 0 0 5,5zm1,1h1", "9,9 10,9 ; arc 3 ; 10,10 11,10 ; 0"},
        {"M0,0c1,1 2,2 3,0h1", "0,0 3,0 4,0 ; 0"},
        {"M0,0 4,0 4,4zm9,9 1,0", "0,0 4,0 4,4 z; 9,9 10,9 ; 0"},
        {"M0,0a1,1 0 0 0 2,2 3,3 0 0 0 4,4h1", "arc 1 ; arc 3 ; 6,6 7,6 ; 0"},
        {"M0,0 z", "2"},
        {"M0,0h1M1", "0,0 1,0 ; 10"},
        {"M0,0L-", "10"},
        {"a1,1", "10"},
        {"hv.e-\xC3\xA4", "0"},
    };
    for (const auto& [text, figures] : cases) EXPECT_EQ(parsed(text), figures) << text;
}

TEST(Elements, LeaveOutWhatIsUsualAndKeepTheirOrder) {
    XamlPath path = with<attr::StrokeMiterLimit>(1);
    EXPECT_EQ(Written({path}).markup, "<Path/>");
    // The names come in another order than the expected text, so writing must follow an order of
    // its own. Unknown is skipped without an error, and the address loses everything from its
    // question mark on.
    ASSERT_EQ(read_tag(path, {"Data",
                              "M0,0h1",
                              "FixedPage.NavigateUri",
                              "a&b?c",
                              "StrokeThickness",
                              "0",
                              "Unknown",
                              "1",
                              "StrokeLineJoin",
                              "Bevel",
                              "StrokeDashCap",
                              "round",
                              "StrokeDashArray",
                              " 1 2.5",
                              "Stroke",
                              "#80ff0000",
                              "RenderTransform",
                              "1,2,3,4,5,6",
                              "Name",
                              "N"}),
              WT_Result::Success);
    // The gradient is written as a child element behind the attributes, with its two colours as
    // stops at 0 and 1.
    path.get<attr::Fill>() = XamlLinearGradientBrush{{1, 2}, {3, 4}, red, blue};
    EXPECT_EQ(Written({path}).markup,
              "<Path Name='N' RenderTransform='1,2,3,4,5,6' Stroke='#80FF0000' StrokeDashArray='1 2.5' "
              "StrokeLineJoin='Bevel' StrokeThickness='0' FixedPage.NavigateUri='a&amp;b' Data='M0,0h1'><Path.Fill>"
              "<LinearGradientBrush MappingMode='Absolute' StartPoint='1,2' EndPoint='3,4'>"
              "<LinearGradientBrush.GradientStops><GradientStop Color='#FF0000' Offset='0'/>"
              "<GradientStop Color='#0000FF' Offset='1'/></LinearGradientBrush.GradientStops></LinearGradientBrush>"
              "</Path.Fill></Path>");

    // Five numbers where a matrix needs six, and a reference that finds no resource, are dropped
    // without failing the tag.
    EXPECT_OK(read_tag(path, {"RenderTransform", "1,2,3,4,5", "Stroke", "{StaticResource R0}"}));
    EXPECT_EQ(Written({path}).markup, "<Path/>") << "nothing stays from the tag before";
    EXPECT_EQ(Written({with<attr::StrokeDashCap>(xaml::Line_Cap(4))}).result, WT_Result::Internal_Error);
}

TEST(Elements, RefuseValuesThatCannotBeRead) {
    XamlPath path;
    XamlGlyphs glyphs;
    // Three dash lengths do not make pairs and are refused; the two in the test above were read.
    EXPECT_EQ(read_tag(path, {"StrokeDashArray", "1 2 3"}), WT_Result::Corrupt_Data);
    EXPECT_EQ(read_tag(glyphs, {"UnicodeString", "{a"}), WT_Result::Corrupt_Data);
    for (const char* color : {"#12345", "#GGGGGG", "#"})
        EXPECT_EQ(read_tag(path, {"Fill", color}), WT_Result::Internal_Error);
    // The length is right and reading stops at the G, so 0x12 is the whole number. It lands in the
    // lowest byte, which is blue.
    EXPECT_OK(read_tag(path, {"Fill", "#12G456"}));
    EXPECT_TRUE(path.get<attr::Fill>() == WT_Color_RGBA(0, 0, 0x12));
}

TEST(Elements, PathsMergeOnlyWhereThePictureStaysTheSame) {
    const auto square = [](XamlPath path, double x) {
        path.get<attr::Data>().add_polyline(Page_Points{{x, 0}, {x + 2, 0}, {x + 2, 2}, {x, 2}}, true);
        return path;
    };
    // Strokes of one colour may overlap, as at 0 and 1. Areas may not: under the even-odd rule,
    // the default for XAML paths, the shared part would become a hole. The squares at 0 and 2 just
    // touch and merge; the one at 3 cuts into the merged area, which ends at 4, and is refused.
    XamlPath line = square(with<attr::Stroke>(red), 0), area = square(with<attr::Fill>(red), 0);
    EXPECT_TRUE(line.merge(square(with<attr::Stroke>(red), 1)));
    EXPECT_FALSE(line.merge(square(with<attr::Stroke>(blue), 9)));
    EXPECT_TRUE(area.merge(square(with<attr::Fill>(red), 2)));
    EXPECT_FALSE(area.merge(square(with<attr::Fill>(red), 3)));
    EXPECT_EQ(Written({area}).markup, "<Path Fill='#FF0000' Data='M0,0h2v2h-2zm2,0h2v2h-2z'/>");
}

TEST(Brushes, AreWrittenOncePerLook) {
    const auto hatch = [](std::vector<double> dashes, WT_Color_RGBA color, int32_t weight) {
        const auto lines = WT_User_Hatch_Pattern::Hatch_Pattern::Construct(0, 0, 0, 1, 0, dashes.size(), dashes.data());
        return with<attr::Fill>(XamlUserHatchPatternBrush(lines, color, weight));
    };
    // Colour and weight both belong to the look, so the first three hatches get their own keys and
    // the fourth finds R0 again. The last has a single dash length and becomes a plain colour,
    // which needs no resource.
    const Written written(
        {hatch({}, red, 1), hatch({}, blue, 1), hatch({}, red, 2), hatch({}, red, 1), hatch({1}, blue, 1)});
    EXPECT_EQ(written.markup,
              "<Path Fill='{StaticResource R0}'/><Path Fill='{StaticResource R1}'/><Path Fill='{StaticResource R2}'/>"
              "<Path Fill='{StaticResource R0}'/><Path Fill='#0000FF'/>");
    EXPECT_EQ(count(written.dictionary, "x:Key"), 3u);
}

TEST(Brushes, DrawTheirTiles) {
    const double dashes[] = {0.1, 0.001};
    const uint8_t bits[] = {0xC3, 0x00, 0x00, 0x00, 0x40};
    // An image 100 by 50 at 192 dots per inch covers 50 by 25 units of 1/96 inch, and a resolution
    // of 0 acts like 96. The hatch is scaled by 100: the dash 0.1 becomes 10 and the spacing -0.05
    // becomes 5 without its sign, while 0.001 is raised to 1, hence the width 10 + 1 = 11.
    const std::pair<XamlBrush, std::vector<std::string>> cases[] = {
        {XamlImageBrush("a.png", {}, 192, 100, 50), {"Transform='2,0,0,2,0,0' Viewport='0, 0, 50, 25'"}},
        {XamlImageBrush("a.png", {}, 0, 100, 50), {"Transform='1,0,0,1,0,0' Viewport='0, 0, 100, 50'"}},
        {XamlFillPatternBrush(2, 0.5, red), {"Viewport='0,0,8,8' Transform='4,0,0,4,0,0'", "<Path Fill='#ffff0000'"}},
        {XamlFillPatternBrush(4, NAN, red), {"Transform='7.200,6.363,-7.200,6.363,0,0'"}},
        {XamlFillPatternBrush(7, 1, red),
         {"'0.707,0.707,-0.707,0.707,0,0' Viewbox='0,0,90,90'", "'M0,0L0,90Z'/></Canvas>"}},
        {XamlUserHatchPatternBrush(WT_User_Hatch_Pattern::Hatch_Pattern::Construct(0, 0, 0, -0.05, 0, 2, dashes), red,
                                   0),
         {"Viewbox='0, 0, 11.000, 5.000'", "StrokeThickness='1.000' StrokeDashArray='10 1 ' Data='M 0,0 L 11.000,0'"}},
        // Nine columns take two bytes, and the data ends inside the third of many rows.
        {XamlUserFillPatternBrush(WT_User_Fill_Pattern::Fill_Pattern::Construct(60'000, 9, 5, bits), blue),
         {"' 2 4 2 1' Data='M0,0L9,0'/><Path Stroke='#ff0000ff' StrokeThickness='1' StrokeDashArray=' 0 1 1 7' "
          "Data='M0,2L9,2'/></Canvas>"}},
    };
    for (const auto& [brush, pieces] : cases) {
        const Written written({with<attr::Fill>(brush)});
        for (const std::string& piece : pieces) EXPECT_THAT(written.dictionary, HasSubstr(piece));
    }
}

}  // namespace
}  // namespace xaml_test
