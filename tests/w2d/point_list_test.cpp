// Point sets, the drawables that are one, and origins.

#include <gmock/gmock.h>

#include "dwf/duzizu/drawables/gouraud.h"
#include "dwf/duzizu/drawables/macro.h"
#include "dwf/duzizu/drawables/origin.h"
#include "dwf/duzizu/drawables/polyline.h"
#include "dwf/duzizu/drawables/polytriangle.h"
#include "tests/w2d/points.h"

using namespace w2d_test;

namespace {

Points staircase(int count) {
    Points points;
    for (int i = 0; i < count; ++i) points.emplace_back(i, i / 2);
    return points;
}

TEST(PointList, TakesTheShortestBinaryForm) {
    // The first point counts as a step too, from the last point or origin. The third row shows the
    // trade: an origin of 9 bytes and a list of 14 with 16-bit steps make 23, against 26 with
    // 32-bit ones. For two points the sums are 18 and 17, so the origin no longer pays. Steps wrap
    // round in 32 bits, so from INT32_MAX to INT32_MIN is a step of 1.
    const std::pair<Points, const char*> cases[] = {
        {{{1, 2}, {0, 4}, {32'767, -32'764}}, "10 03 0100 0200 FFFF 0200 FF7F 0080"},
        {{{10, 10}, {20, 5}, {20, 100'000}}, "'p' 03 0A000000 0A000000 0A000000 FBFFFFFF 00000000 9B860100"},
        {{{100'000, 0}, {100'010, 0}, {100'020, 0}}, "'O' A0860100 00000000 10 03 0000 0000 0A00 0000 0A00 0000"},
        {{{32'768, 0}}, "'p' 01 00800000 00000000"},
        {{{1, 2}, {3, 1}}, "0C 0100 0200 0200 FFFF"},
        {{{100'000, 0}, {100'010, 0}}, "'l' A0860100 00000000 0A000000 00000000"},
        {{{INT32_MAX, 0}, {INT32_MIN, 0}}, "'l' FFFFFF7F 00000000 01000000 00000000"},
    };
    for (const auto& [points, hex] : cases) expect_round_trip(make<WT_Polyline>(points), Binary, bytes(hex));
}

TEST(PointList, HasFourPointsToALineOfText) {
    expect_round_trip(make<WT_Polyline>(staircase(6)), ASCII, "\r\n   P 6 0,0 1,0 2,1 3,1\r\n       4,2 5,2");
    expect_round_trip(make<WT_Polyline>({{5, -6}, {-7, 8}}), ASCII, "\r\n   L 5,-6 -7,8");
}

// `before` is the fill that has to go out ahead of the opcode for the list to be a polygon. As
// text it has a line of its own; in binary it stands directly against the opcode.
template <class Class>
void expect_forms(const std::string& before, char ascii, char wide, char narrow, int version = 601) {
    const std::string line = before.empty() ? "" : "\r\n";
    expect_round_trip(make<Class>({{1, 2}, {3, 4}, {5, 7}}), ASCII,
                      line + before + "\r\n   " + ascii + " 3 1,2 3,4 5,7", version);
    expect_round_trip(make<Class>({{1, 2}, {3, 4}, {5, 7}}), Binary,
                      before + narrow + bytes("03 0100 0200 0200 0200 0200 0300"), version);
    // A step of 65,536 is too long for 16 bits and no origin can shorten it, so the whole list
    // goes wide. The 16 zero bytes are the first point and the first step.
    expect_round_trip(make<Class>({{0, 0}, {0, 0}, {65'536, 0}}), Binary,
                      before + wide + '\3' + std::string(16, 0) + bytes("00000100 00000000"), version);
}

TEST(PointList, EachClassHasItsOpcodes) {
    expect_forms<WT_Polygon>("F", 'P', 'p', '\x10');
    expect_forms<WT_Polytriangle>("", 'T', 't', '\x14');
    // Markers and macros have the same opcodes and give the same bytes here; what differs between
    // the two calls is the version, 600 or 601.
    expect_forms<WT_Polymarker>("", 'M', 'm', '\x8D', 600);
    expect_forms<WT_Macro_Draw>("", 'M', 'm', '\x8D');
}

TEST(PointList, LongOnesHaveALongCountOrGoAsText) {
    // Above 255 the count is a zero byte and then the count less 256 in 16 bits: 300 - 256 = 44 =
    // 0x2C. The last that fits is 65,791, as 65,535 + 256; with one point more the list goes as
    // text, even in a binary file.
    const std::pair<int, std::string> cases[] = {
        {255, bytes("10 FF")}, {300, bytes("10 00 2C00")}, {65'791, bytes("10 00 FFFF")}, {65'792, "P 65792 0,0 1,0"}};
    for (const auto& [count, start] : cases) {
        const std::string body = written(make<WT_Polyline>(staircase(count)), Binary);
        EXPECT_THAT(body, testing::StartsWith(start));
        EXPECT_EQ(points_of(Reader(stream(body)).first<WT_Polyline>()), staircase(count));
    }
}

TEST(PointList, GoesOnWhereTheDataRanOut) {
    const Reader reader(stream(written(make<WT_Polyline>(staircase(20'000)), ASCII)), Byte_By_Byte);
    EXPECT_EQ(points_of(reader.first<WT_Polyline>()), staircase(20'000));
}

TEST(PointList, BadOperandsAreRefused) {
    for (const char* body : {"P 0 ", "P -1 1,1", "P 2 1,1 2 ,2", "L 1,1 x", "P 2000000000 1,1", "(GourLine 0)",
                             "(Gouraud 2000000000 1,1 1,1,1,1)"}) {
        EXPECT_EQ(outcome(body), WT_Result::Corrupt_Data) << body;
    }
    // This count is a legal one, 65,535 + 256 = 65,791. It is the points that are missing, so the
    // result is not the one for malformed operands.
    EXPECT_EQ(outcome(bytes("'p' 00 FFFF")), WT_Result::End_Of_Stream);
}

// A plain file has a faster way through the points, and reads one operand after another into the same object.
TEST(PointList, StepsStartFromTheLastBinaryPointOrOrigin) {
    // The first list ends at 2,2. The text line is absolute and does not move that point, so the
    // two steps of 1,0 after it give 3,2 and 4,2. Then the origin 100,0 takes over, and the step
    // 1,2 gives 101,2. The polygon after 'F' moves on to 102,2 without reaching the polyline
    // callback, and the last pair starts from there.
    const std::string body = bytes(
        "10 03 0100 0100 0100 0000 0000 0100   'L 50,50 60,60'   0C 0100 0000 0100 0000   'P 1 7,7 '"
        "'O' 64000000 00000000   'p' 01 01000000 02000000   'F' 10 01 0100 0000   0C 0000 0000 0000 0100");
    struct Seen {
        std::string bytes;
        std::vector<Points> lines;
        std::vector<int32_t> right_ends;
    } seen{stream(body), {}, {}};
    WT_File file;
    file.context = &seen;
    file.stream_open_callback = [](WT_File&) { return WT_Result(); };
    file.stream_read_callback = [](WT_File& f, size_t wanted, size_t& got, void* buffer) {
        std::string& rest = static_cast<Seen*>(f.context)->bytes;
        // `copy` stops at what is left, so `got` may be less than `wanted` and is 0 at the end.
        // Erasing the same number keeps `rest` as the part not yet read.
        rest.erase(0, got = rest.copy(static_cast<char*>(buffer), wanted));
        return WT_Result();
    };
    file.polyline_callback = [](WT_Polyline& line, WT_File& f) {
        static_cast<Seen*>(f.context)->lines.push_back(points_of(line));
        // The right ends fall from 60 to 4, so bounds kept from an earlier line in the reused
        // object would show.
        static_cast<Seen*>(f.context)->right_ends.push_back(line.bounds().max.x);
        return WT_Result();
    };
    file.set_file_mode(WT_File::Read);
    ASSERT_EQ(file.open(), WT_Result::Success);
    while (file.read_and_dispatch_next() == WT_Result::Success) {
    }

    const std::vector<Points> expected = {
        {{1, 1}, {2, 1}, {2, 2}}, {{50, 50}, {60, 60}}, {{3, 2}, {4, 2}}, {{7, 7}}, {{101, 2}}, {{102, 2}, {102, 3}}};
    EXPECT_EQ(seen.lines, expected);
    EXPECT_THAT(seen.right_ends, testing::ElementsAre(2, 60, 4, 7, 101, 102));
    EXPECT_EQ(points_of(*Reader(stream(body)).all<WT_Polyline>().back()), expected.back());
}

TEST(PointList, SkippingMovesTheLastPointToo) {
    Memory_File file(stream(bytes("10 01 0500 0500  0C 0100 0000 0000 0100")));
    file.set_file_mode(WT_File::Read);
    ASSERT_EQ(file.open(), WT_Result::Success);
    ASSERT_EQ(file.read_and_dispatch_next(), WT_Result::Success);
    // The shells are read without asking for any points, yet the steps 1,0 and 0,1 must still be
    // added to 5,5, or later steps would start from the wrong place.
    for (int i = 0; i < 3; ++i) ASSERT_EQ(file.read_next_object_shell(), WT_Result::Success);
    EXPECT_EQ(file.last_point(), WT_Logical_Point(6, 6));
}

TEST(PointList, WritingLeavesTheObjectAndTheCallersPointsAlone) {
    const Points points = {{100'000, 0}, {100'001, 0}, {100'001, 1}};
    const WT_Polygon polygon(3, points.data(), false);
    Writer writer(Binary);
    applying({{1, 0}, 2, 3})(writer);
    // The transform takes 100'001,1 to 200'003,3. Writing twice would show one that was done in
    // place, as the second polygon would have it applied again.
    for (int i = 0; i < 2; ++i) ASSERT_EQ(polygon.serialize(writer), WT_Result::Success);

    EXPECT_EQ(polygon.points().data(), points.data());
    EXPECT_EQ(points, Points({{100'000, 0}, {100'001, 0}, {100'001, 1}}));
    const Reader reader(writer.finish());
    ASSERT_EQ(reader.all<WT_Polygon>().size(), 2u);
    for (auto* read : reader.all<WT_Polygon>())
        EXPECT_EQ(points_of(*read), Points({{200'001, 0}, {200'003, 0}, {200'003, 3}}));
}

TEST(PointList, IsTransformedOnceEvenWhenHeldBack) {
    const WT_Transform shift({10, 0}, 1, 1);
    auto moved = make<WT_Polyline>({{0, 0}, {1, 1}});
    moved.transform(shift);
    Writer writer(ASCII);
    applying(shift)(writer);
    moved.serialize(writer);
    // This line meets the one before at 11,1 as it is given, and at 10,0 once it is shifted. One
    // is shifted already and the other is not, and they go out apart.
    make<WT_Polyline>({{11, 1}, {0, 0}}).serialize(writer);
    make<WT_Polymarker>({{2, 2}}).serialize(writer);
    EXPECT_EQ(writer.body(), "\r\n   L 10,0 11,1\r\n   L 21,1 10,0\r\n   L 12,2 12,2");
}

TEST(PointList, IsTransformedWhenRead) {
    // Steps are added up before the transform: 4,4 and two steps of 1,1 give 5,5 and 6,6, which
    // become 10,105 and 12,106. Stepping from the transformed 8,104 would give other points.
    const Reader reader(stream(bytes("'L 1,1 2,2 P 1 3,3 ' 10 01 0400 0400 0C 0100 0100 0100 0100 11 01 0100 0100 "
                                     "'rgba(GourLine 1 8,8 1,2,3,4)'")),
                        Whole, applying({{0, 100}, 2, 1}));
    Points all;
    for (auto* set : reader.all<WT_Point_Set_Data>()) all.insert(all.end(), set->points().begin(), set->points().end());
    EXPECT_EQ(all, Points({{2, 101}, {4, 102}, {6, 103}, {8, 104}, {10, 105}, {12, 106}, {14, 107}, {16, 108}}));
}

TEST(PointList, TooFewPointsWriteNothingAtAll) {
    Writer writer(Binary);
    // This leaves an attribute waiting. A drawable that sent its attributes before it looked at
    // its count would leave the visibility in the body.
    writer.wanted_rendition().visibility().set(false);
    const auto add = [&](const WT_Object& object) { EXPECT_EQ(object.serialize(writer), WT_Result::Success); };
    add(WT_Polyline());
    add(WT_Polygon());
    add(WT_Polymarker());
    add(WT_Macro_Draw());
    add(WT_Gouraud_Polyline());
    add(make<WT_Polytriangle>({{0, 0}, {1, 1}}));
    EXPECT_EQ(writer.body(), "");
}

TEST(PointList, CopiesBorrowOnlyWhatTheirSourceBorrows) {
    const Points points = staircase(3);
    const WT_Polyline borrowing(3, points.data(), false), owning(3, points.data(), true);
    const WT_Macro_Draw draw(3, points.data(), false);
    // A copy of a borrowing line points at the caller's array as well, so that array must outlive
    // both. A copy of an owning line has its own.
    EXPECT_EQ(WT_Polyline(borrowing).points().data(), points.data());
    EXPECT_NE(WT_Polyline(owning).points().data(), owning.points().data());
    EXPECT_NE(WT_Macro_Draw(draw).points().data(), points.data());
    EXPECT_TRUE(WT_Polyline(owning) == borrowing);
    EXPECT_FALSE(owning == make<WT_Polyline>(staircase(2)));
}

TEST(PointList, TheFillTellsPolygonsFromPolylines) {
    const Points points = {{1, 1}};
    const std::string list = bytes("10 01 0000 0000");
    Writer writer(Binary);
    WT_Origin({1, 1}).serialize(writer);
    // The drawable's need overrides the wanted fill. The first polyline needs no opcode, the first
    // polygon sends 'F', the second finds it still in force although `false` is now wanted, and
    // the last polyline has to send 'f'.
    writer.wanted_rendition().fill().set(true);
    make<WT_Polyline>(points).serialize(writer);
    make<WT_Polygon>(points).serialize(writer);
    writer.wanted_rendition().fill().set(false);
    make<WT_Polygon>(points).serialize(writer);
    make<WT_Polyline>(points).serialize(writer);
    EXPECT_EQ(writer.body(), bytes("'O' 01000000 01000000") + list + 'F' + list + list + 'f' + list);
    const Reader reader(writer.finish());
    EXPECT_EQ(reader.all<WT_Polyline>().size(), 2u);
    EXPECT_EQ(reader.all<WT_Polygon>().size(), 2u);
}

TEST(PointList, BoundsGrowByHalfTheLineWeight) {
    WT_File file;
    file.rendition().line_weight().set(5);
    const Points points = {{0, 10}, {INT32_MAX, 0}};
    const WT_Color_RGBA colors[2];
    // Half of 5 is taken as 2. The right side is at INT32_MAX already and stays there, where
    // adding 2 would overflow. The Gouraud line does not grow.
    EXPECT_EQ(make<WT_Polyline>(points).bounds(&file), WT_Logical_Box({{-2, -2}, {INT32_MAX, 12}}));
    EXPECT_EQ(WT_Gouraud_Polyline(2, points.data(), colors, false).bounds(&file),
              WT_Logical_Box({{0, 0}, {INT32_MAX, 10}}));
}

// Each letter is a point; "" where the two do not join.
template <class Class>
std::string merged(std::string_view first, std::string_view second) {
    const auto drawable = [](std::string_view letters) {
        Points points;
        for (char letter : letters) points.emplace_back(letter, 0);
        return make<Class>(points);
    };
    Class result = drawable(first);
    const bool joined = result.merge(drawable(second));
    std::string letters;
    for (const WT_Logical_Point point : result.points()) letters += static_cast<char>(point.x);
    if (!joined) {
        EXPECT_EQ(letters, first);
    }
    return joined ? letters : "";
}

TEST(Merging, PolylinesJoinAtTheirEnds) {
    // The second line may go at either end, turned round if need be: axy goes in front as yx.
    // Where both ends meet, one way has to win: cxa is added behind, but axc is turned round and
    // put in front. Sharing an inner point such as b is not enough.
    const char* const cases[][3] = {{"abc", "axy", "yxabc"}, {"abc", "cxy", "abcxy"}, {"abc", "xyc", "abcyx"},
                                    {"abc", "xya", "xyabc"}, {"abc", "cxa", "abcxa"}, {"abc", "axc", "cxabc"},
                                    {"abc", "bxy", ""},      {"", "ab", ""},          {"ab", "", ""}};
    for (const auto& [first, second, result] : cases) EXPECT_EQ(merged<WT_Polyline>(first, second), result) << second;
}

TEST(Merging, StripsJoinAtTheirEndEdges) {
    // Strips must share an edge, and its direction counts: cdxy carries on from abcd, dcxy does
    // not. A single triangle may be turned, so dxc only adds x behind cd, and abc itself becomes
    // bca to take the x of axc. The edge bc lies inside abcd, so bcx is refused there but joins
    // abc. In abcc the last two points are the same one, which makes no edge to share.
    const char* const cases[][3] = {{"abcd", "xyab", "xyabcd"}, {"abcd", "cdxy", "abcdxy"}, {"abcd", "xydc", "abcdyx"},
                                    {"abcd", "baxy", "yxabcd"}, {"abcd", "dcxy", ""},       {"abcd", "dxc", "abcdx"},
                                    {"abcd", "bxa", "xabcd"},   {"abcd", "bcx", ""},        {"abc", "bcx", "abcx"},
                                    {"abc", "axc", "bcax"},     {"abc", "axy", ""},         {"abcc", "cxy", ""}};
    for (const auto& [first, second, result] : cases)
        EXPECT_EQ(merged<WT_Polytriangle>(first, second), result) << second;
}

TEST(Merging, MarkersAndMacrosAlwaysJoin) {
    EXPECT_EQ(merged<WT_Polymarker>("ab", "xyz"), "abxyz");
    EXPECT_EQ(merged<WT_Macro_Draw>("ab", "b"), "abb");
}

TEST(Merging, EndsAtAChangeOfAttributeOrWhenSwitchedOff) {
    Writer writer(ASCII);
    const auto segment = [&](int from) { make<WT_Polyline>({{from, 0}, {from + 1, 0}}).serialize(writer); };
    // A line is held back to see whether the next one joins it. The first two must go out before
    // the new weight does, or they would be drawn with it.
    segment(0);
    segment(1);
    writer.wanted_rendition().line_weight().set(3);
    segment(2);
    writer.options.allow_drawable_merging = false;
    segment(3);
    EXPECT_EQ(writer.body(), "\r\n   P 3 0,0 1,0 2,0\r\n(LineWeight 3)\r\n   L 2,0 3,0\r\n   L 3,0 4,0");
}

TEST(Merging, AChainThatGrowsAtBothEndsIsSeldomMoved) {
    auto chain = make<WT_Polyline>({{-1, 0}, {0, 0}, {1, 0}});
    // After each round the chain runs from -i to i, so the point 0,0 is at index i, and its
    // address changes only if the points are moved in memory. So few moves in 4,999 rounds need
    // spare room at both ends that grows with the chain.
    const WT_Logical_Point* middle = nullptr;
    int moves = 0;
    for (int i = 2; i <= 5000; ++i) {
        ASSERT_TRUE(chain.merge(make<WT_Polyline>({{i - 1, 0}, {i, 0}})));
        ASSERT_TRUE(chain.merge(make<WT_Polyline>({{-i, 0}, {1 - i, 0}})));
        moves += std::exchange(middle, &chain.points()[i]) != &chain.points()[i];
    }
    EXPECT_LT(moves, 20);
    for (int i = 0; i < chain.count(); ++i) ASSERT_EQ(chain.points()[i].x, i - 5000);
}

TEST(Gouraud, EachPointIsFollowedByItsColour) {
    const Points points = {{1, 2}, {2, 2}, {2, 3}, {70'000, 3}};
    const WT_Color_RGBA colors[] = {{1, 2, 3, 4}, {5, 6, 7, 8}, {9, 10, 11, 12}, {13, 14, 15, 16}};
    const auto line = [&](int from, int count) {
        return WT_Gouraud_Polyline(count, &points[from], &colors[from], false);
    };
    const auto strip = [&](int from, int count) {
        return WT_Gouraud_Polytriangle(count, &points[from], &colors[from], true);
    };

    // Only the points are steps; each colour is written whole. In the wide strip further down the
    // last step is 70,000 - 2 = 69,998, or 0x1116E.
    expect_round_trip(line(0, 2), Binary, bytes("11 02 0100 0200 01020304 0100 0000 05060708"));
    expect_round_trip(line(3, 1), Binary, bytes("'q' 01 70110100 03000000 0D0E0F10"));
    expect_round_trip(
        line(0, 4), ASCII,
        "\r\n   (GourLine 4\r\n       1,2 1,2,3,4 2,2 5,6,7,8 2,3 9,10,11,12\r\n       70000,3 13,14,15,16)");
    expect_round_trip(strip(0, 3), Binary, bytes("'F' 07 03 0100 0200 01020304 0100 0000 05060708 0000 0100 090A0B0C"));
    expect_round_trip(
        strip(1, 3), Binary,
        bytes("'Fg' 03 02000000 02000000 05060708 00000000 01000000 090A0B0C 6E110100 00000000 0D0E0F10"));
    expect_round_trip(strip(0, 3), ASCII, "\r\nF\r\n   (Gouraud 3\r\n       1,2 1,2,3,4 2,2 5,6,7,8 2,3 9,10,11,12)",
                      600);

    // Nothing goes out at version 55, nor for two points, which make no triangle; missing colours
    // are an error of the caller and are reported.
    EXPECT_EQ(written(strip(0, 3), Binary, 55), "");
    EXPECT_EQ(written(strip(0, 2), Binary), "");
    Writer writer(Binary);
    EXPECT_EQ(WT_Gouraud_Polyline(2, points.data(), nullptr, true).serialize(writer), WT_Result::Usage_Error);
    EXPECT_EQ(writer.body(), "");
}

}  // namespace
