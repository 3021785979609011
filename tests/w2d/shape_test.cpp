// Ellipses and contour sets, and which attributes go out before each drawable.

#include <gmock/gmock.h>

#include <complex>
#include <numbers>

#include "tests/w2d/points.h"

#define WT_INCLUDE_CLASSES
#include "dwf/duzizu/classes.def"

using namespace w2d_test;

namespace {

using Numbers = std::vector<int64_t>;

Numbers numbers_of(const WT_Ellipse& e) {
    return {e.centre().x, e.centre().y, e.major(), e.minor(), e.start(), e.end(), e.tilt()};
}

TEST(Ellipse, ReadsEveryForm) {
    // Angles have 65,536 units to a turn, and the end is kept above the start: 0x4000 to 0x2000
    // ends at 0x12000, and 9 to 9 becomes 9 to 65,545. Whole turns in the text are taken off, so
    // 65,541 and 131,082 become 5 and 10. Version 30 differs twice: the binary end of 200 is read
    // as 201, and a plain R has an end of 0 where E has a full turn.
    const std::tuple<std::string, int, Numbers> cases[] = {
        {bytes("12 FFFF 0200 FFFF"), 601, {-1, 2, 65'535, 65'535, 0, 65'536, 0}},
        {bytes("'r' 01000000 02000000 00000100"), 601, {1, 2, 65'536, 65'536, 0, 65'536, 0}},
        {bytes("92 01000000 02000000 03000000 0040 0020"), 601, {1, 2, 3, 3, 0x4000, 0x12000, 0}},
        {bytes("'e' 01000000 02000000 03000000 04000000 6400 C800 0700"), 31, {1, 2, 3, 4, 100, 200, 7}},
        {bytes("'e' 01000000 02000000 03000000 04000000 6400 C800 0700"), 30, {1, 2, 3, 4, 100, 201, 7}},
        {"R 1,2 3", 601, {1, 2, 3, 3, 0, 65'536, 0}},
        {"R 1,2 3", 30, {1, 2, 3, 3, 0, 0, 0}},
        {"E 1,2 3,4", 30, {1, 2, 3, 4, 0, 65'536, 0}},
        {"(Circle 1,2 3 65541,131082 more)", 601, {1, 2, 3, 3, 5, 10, 0}},
        {"(Ellipse 1,2 3,4 9,9 8)", 601, {1, 2, 3, 4, 9, 65'545, 8}},
    };
    for (const auto& [body, version, expected] : cases) {
        EXPECT_EQ(numbers_of(Reader(stream(body, version), Byte_By_Byte).first<WT_Outline_Ellipse>()), expected)
            << body;
        EXPECT_EQ(numbers_of(Reader(stream('F' + body, version)).first<WT_Filled_Ellipse>()), expected) << body;
        EXPECT_TRUE(can_be_skipped(body, version)) << body;
    }
    for (const char* body : {"(Circle 0,0 1 -1,5)", "(Ellipse 0,0 1,2 0,-5 0)", "E 0,0 1 2"}) {
        EXPECT_EQ(outcome(body), WT_Result::Corrupt_Data) << body;
    }
}

TEST(Ellipse, WritesTheFormThatFits) {
    // Equal axes make a circle, which has no tilt of its own, so the tilt goes into both angles:
    // 4096 + 57,344 = 61,440, and 12,288 + 57,344 - 65,536 = 4096. In binary an end of 65,536 is
    // cut to 16 bits and written as 0.
    const std::tuple<WT_Outline_Ellipse, const char*, const char*> cases[] = {
        {{1, 2, 3, 3}, "R 1,2 3", "92 01000000 02000000 03000000 0000 0000"},
        {{1, 2, 3, 3, 4096, 12'288, 57'344}, "(Circle 1,2 3 61440,4096)", "92 01000000 02000000 03000000 00F0 0010"},
        {{1, 2, 3, 4}, "(Ellipse 1,2 3,4 0,65536 0)", "'e' 01000000 02000000 03000000 04000000 0000 0000 0000"},
        {{1, 2, 3, 4, 6, 5, 7},
         "(Ellipse 1,2 3,4 6,65541 7)",
         "'e' 01000000 02000000 03000000 04000000 0600 0500 0700"},
    };
    for (const auto& [ellipse, text, hex] : cases) {
        expect_round_trip(ellipse, ASCII, std::string("\r\n   ") + text);
        expect_round_trip(ellipse, Binary, bytes(hex));
    }
    expect_round_trip(WT_Filled_Ellipse(1, 2, 3, 3), ASCII, "\r\nF\r\n   R 1,2 3");
}

TEST(Ellipse, HasShortFormsWhenItsAnglesAreEqual) {
    const std::tuple<WT_Outline_Ellipse, Form, std::string> cases[] = {
        {{1, 2, 3, 4}, ASCII, "\r\n   E 1,2 3,4"},
        {{1, -2, 3, 3}, Binary, bytes("12 0100 FEFF 0300")},
        {{40'000, 0, 3, 3}, Binary, bytes("'r' 409C0000 00000000 03000000")},
        {{0, 0, 32'768, 32'768}, Binary, bytes("'r' 00000000 00000000 00800000")},
        {{0, 0, -1, -1}, Binary, bytes("'r' 00000000 00000000 FFFFFFFF")},
    };
    for (auto [ellipse, form, expected] : cases) {
        // The constructor turns equal angles into a full turn, so only setting the end afterwards
        // makes them equal and brings out the short forms. The binding is a copy because `cases`
        // is const.
        ellipse.set_end(0);
        EXPECT_EQ(written(ellipse, form), expected);
    }
}

TEST(Ellipse, IsTransformedOnce) {
    const auto turn = applying({{0, 0}, -2, 0.5, 90});
    // Scaling comes before turning: the x of 10 becomes -20 and then, after 90 degrees, the y. The
    // axes take the size of the scale without its sign, and 51 * 0.5 is cut to 25. The tilt grows
    // by a quarter turn, 16,384.
    const Numbers expected = {INT32_MAX - 10, -20, 200, 25, 0, 65'536, 16'385};
    Writer writer(Binary);
    turn(writer);
    WT_Outline_Ellipse(10, 20, 100, 51, 0, 0, 1).serialize(writer);
    // This ellipse is transformed as it is read and then goes through a writer with the same
    // transform, which must leave it alone.
    const Reader turned(stream("(Ellipse 10,20 100,51 0,0 1)"), Whole, turn);
    turned.first<WT_Outline_Ellipse>().serialize(writer);

    const Reader reader(writer.finish());
    ASSERT_EQ(reader.all<WT_Ellipse>().size(), 2u);
    for (auto* ellipse : reader.all<WT_Ellipse>()) EXPECT_EQ(numbers_of(*ellipse), expected);
}

TEST(Ellipse, BoundsFitTheArc) {
    EXPECT_EQ(WT_Outline_Ellipse(1000, 2000, 100, 50).bounds(), WT_Logical_Box({{900, 1950}, {1101, 2051}}));
    for (uint16_t tilt : {0, 5000, 16'384, 40'000}) {
        for (const auto& [start, end] :
             {std::pair(0, 0), {1000, 9000}, {10'000, 40'000}, {60'000, 20'000}, {45'000, 52'000}}) {
            WT_Outline_Ellipse arc(-30, 70, 1000, 400, start, end, tilt);
            constexpr double unit = 2 * std::numbers::pi / 65'536;
            double sides[] = {1e9, 1e9, -1e9, -1e9};
            // The angle needs more than 16 bits, as the arc from 60,000 to 20,000 ends at 85,536.
            // Samples are at most about 0.4 apart on the long axis, and the tolerance of 2 also
            // covers rounding and the extra unit on the upper sides.
            for (uint32_t angle = arc.start(); angle <= arc.end(); angle += 4) {
                const auto at = std::complex(1000 * std::cos(angle * unit), 400 * std::sin(angle * unit)) *
                                std::polar(1.0, tilt * unit);
                sides[0] = std::min(sides[0], at.real() - 30), sides[1] = std::min(sides[1], at.imag() + 70);
                sides[2] = std::max(sides[2], at.real() - 30), sides[3] = std::max(sides[3], at.imag() + 70);
            }
            const auto [min, max] = arc.bounds();
            EXPECT_THAT(std::vector<double>({1. * min.x, 1. * min.y, 1. * max.x, 1. * max.y}),
                        testing::Pointwise(testing::DoubleNear(2), sides))
                << start << ' ' << tilt;
        }
    }
    // Start and end are both 0 here, which still has to give the bounds of the whole circle and
    // not of one point.
    EXPECT_EQ(Reader(stream("R 0,0 9", 30)).first<WT_Ellipse>().bounds(), WT_Logical_Box({{-9, -9}, {10, 10}}));
}

WT_Contour_Set contours(const std::vector<int32_t>& counts, const Points& points) {
    WT_Contour_Set set;
    // A function that returns a value cannot use ASSERT, so a refused set is reported and the test
    // goes on.
    EXPECT_EQ(set.set(-1, counts.size(), counts.data(), points.size(), points.data(), true), WT_Result::Success);
    return set;
}

TEST(ContourSet, HasThreeForms) {
    const auto two = contours({2, 1}, {{0, 0}, {100, 0}, {100, 100}});
    const auto far = contours({3}, {{100'000, 0}, {100'001, 0}, {100'001, 1}});
    expect_round_trip(two, ASCII, "\r\n   (Contour 2 2 1 0,0 100,0 100,100)");
    expect_round_trip(two, Binary, bytes("0B 02 02 01 0000 0000 6400 0000 0000 6400"));
    expect_round_trip(far, Binary, bytes("'O' A0860100 00000000 0B 01 03 0000 0000 0100 0000 0000 0100"));
    // With two points an origin would cost more than it saves, 20 bytes against 19; with the three
    // of `far` it is 24 against 27.
    expect_round_trip(contours({2}, {{100'000, 0}, {100'001, 0}}), Binary,
                      bytes("'k' 01 02 A0860100 00000000 01000000 00000000"));
    // A count byte of 0 announces a long count, so an empty contour has no binary form and the set
    // goes as text.
    expect_round_trip(contours({0, 1}, {{1, 2}}), Binary, "(Contour 2 0 1 1,2)");
    EXPECT_EQ(written(contours({0}, {}), Binary), "");

    Writer writer(Binary);
    far.serialize(writer, true);
    EXPECT_EQ(writer.body(), bytes("'k' 01 03 A0860100 00000000 01000000 00000000 00000000 01000000"));
}

TEST(ContourSet, KeepsMorePointsThanTheBinaryFormHolds) {
    const auto large = contours({40'000, 30'000}, Points(70'000, {1, 2}));
    const std::string body = written(large, Binary);
    EXPECT_THAT(body, testing::StartsWith("(Contour 2 40000 30000 1,2 "));
    EXPECT_TRUE(Reader(stream(body)).first<WT_Contour_Set>() == large);
}

TEST(ContourSet, CountsMustAddUp) {
    // 0xFF00 + 256 is 65,536, both for the number of contours and for each count. Their sum is
    // 2^32, which would be 0 in 32 bits and agree with the points that follow, namely none. The
    // text with 2147483647 twice and 3 would wrap to 1 in the same way.
    std::string wrapping = bytes("'k' 00 00FF");
    for (int i = 0; i < 65'536; ++i) wrapping += bytes("00 00FF");
    for (const std::string& body : {wrapping, std::string("(Contour -1)"), std::string("(Contour 2 3 -2 1,1)"),
                                    std::string("(Contour 3 2147483647 2147483647 3 1,1)"),
                                    std::string("(Contour 2000000000 1)"), std::string("(Contour 1 2000000000 1,1)")}) {
        EXPECT_EQ(outcome(body), WT_Result::Corrupt_Data) << body.substr(0, 40);
    }
    const int32_t counts[] = {2};
    const WT_Logical_Point point;
    EXPECT_EQ(WT_Contour_Set().set(1, 1, counts, 1, &point, true), WT_Result::Usage_Error);
}

TEST(ContourSet, IsKnownByItsIncarnationOrItsContents) {
    WT_File file;
    const Points points = {{1, 2}, {3, 4}};
    const WT_Contour_Set set(file, 2, points.data());
    const auto moved = set.copy(false);
    moved->transform({{5, 5}, 1, 1});
    EXPECT_EQ(points_of(set), points);
    EXPECT_EQ(moved->bounds(), WT_Logical_Box({{6, 7}, {8, 9}}));
    // These are equal although the points of one have moved, so the incarnation decides. The sets
    // from `contours` are given -1 in its place and are compared by counts and points.
    EXPECT_TRUE(*moved == set);
    EXPECT_TRUE(contours({2}, points) == set);
    EXPECT_FALSE(contours({1, 1}, points) == contours({2}, points));
}

// A line for each, so that a failure shows which are too many or too few.
std::string names_of(uint32_t members) {
    std::string names;
#define WT_MEMBER(Name, field, id, bit) \
    if (members & WT_Rendition::Name##_Bit) names += #Name "\n";
#include "dwf/duzizu/classes.def"
    return names;
}

// The members that are no longer marked as changed once `object` is written.
uint32_t synchronised_by(const WT_Object& object, bool filled) {
    Writer writer(Binary);
    // With the same fill in force and wanted, the fill is touched only by a drawable that needs
    // the other one.
    writer.rendition().fill() = writer.wanted_rendition().fill() = filled;
    writer.wanted_rendition().changed = UINT32_MAX;
    EXPECT_EQ(object.serialize(writer), WT_Result::Success);
    return ~writer.wanted_rendition().changed;
}

TEST(Drawable, SynchronisesTheAttributesThatItDependsOn) {
    // Three points are the fewest that a strip accepts; with less it would write nothing and mark
    // no attribute as synchronised.
    const Points points(3);
    const WT_Color_RGBA colors[3];
    const uint8_t data[3] = {};
    const auto image = [&](uint8_t format) {
        return WT_Image(1, 1, format, 0, nullptr, 3, data, nullptr, nullptr, false);
    };
    const auto expect = [](const WT_Object& object, uint32_t when_off, uint32_t when_on = 0) {
        EXPECT_EQ(names_of(synchronised_by(object, false)), names_of(when_off)) << object.class_id();
        EXPECT_EQ(names_of(synchronised_by(object, true)), names_of(when_on ? when_on : when_off)) << object.class_id();
    };
    expect(make<WT_Polyline>(points), 0x022FA53F);
    // The two masks of a polygon differ in bit 2, cleared only when the fill was off and had to be
    // switched on. The outline ellipse has it the other way round.
    expect(make<WT_Polygon>(points), 0x1E2F210F, 0x1E2F210D);
    expect(make<WT_Polytriangle>(points), 0x1C2F210D);
    expect(make<WT_Polymarker>(points), 0x002C214D);
    expect(make<WT_Macro_Draw>(points), 0x1FFFFFFF);
    expect(WT_Filled_Ellipse(), 0x1C27210F, 0x1C27210D);
    expect(WT_Outline_Ellipse(), 0x002FA53D, 0x002FA53F);
    expect(WT_Gouraud_Polytriangle(3, points.data(), colors, false), 0x1E27210E, 0x1E27210C);
    expect(WT_Gouraud_Polyline(3, points.data(), colors, false), 0x002FA53C, 0x002FA53E);
    expect(contours({3}, points), 0x1E2CA51F);
    expect(WT_Text(), 0x11FC310D);
    expect(image(WT_Image::RGB), 0x0024210C);
    expect(image(WT_Image::Indexed), 0x0024230C);
    expect(WT_PNG_Group4_Image(), 0x0024210C);
    expect(WT_Overpost(), 0x1FFFFFFF);
}

}  // namespace
