/*
 * Checks the coding of sets of polylines, where an axis may be left out, given once, given per
 * polyline or given per point, and where values may be quantized. Hand-made streams fix the layout
 * and the bit packing. Random sets are then sent from a writer to a reader and compared within the
 * quantization error. The rest covers inconsistent streams, the memory limit, and how a tag
 * numbers the polylines just read.
 */
#include "dwf/w3dtk/shapes/polypolypoint.h"

#include <random>

#include "tests/w3d/streams.h"

using namespace w3d;
using namespace w3d::test;
using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

namespace {

using Lines = TK_PolyPolypoint;

// The suboptions take two bytes and the point count four, as raw follows the types of its
// arguments.
std::string start(uint16_t suboptions, int points) { return "\x10" + raw(suboptions, points); }
Lines read(const std::string& stream) { return read_one<Lines>(TKE_PolyPolyline, stream); }

TEST(PolyPolyline, BothFormsAsSpelt) {
    // Bit 1 says that the number of polylines is given. Without it, lengths are read until they
    // add up to the point count, and bit 2 means one polyline with no lengths. Above that are two
    // bits per axis, from 0x100 for x, 0x400 for y and 0x1000 for z: 0 is a value per point, 1 is
    // zero, 2 is one value throughout and 3 is one per polyline. So 0x3800 is 0 for x, 2 for y and
    // 3 for z.
    const std::pair<std::string, std::string> cases[] = {
        {start(0x0002, 2) + raw(2, 2, 0) + raw(1.f, 2.f, 3.f, 4.f, 5.f, 6.f),
         element("PolyPolyline", {{"Suboptions", "2"},
                                  {"Point_Count", "2"},
                                  {"Primitive_Count", "2"},
                                  {"Length", "2 0"},
                                  {"Points", "1 2 3 4 5 6"}})},
        // x varies, y is 7 throughout, z is 1 in the first polyline and 2 in the second.
        {start(0x3800, 3) + raw(2, 1) + raw(4.f, 5.f, 6.f, 7.f, 1.f, 2.f),
         element("PolyPolyline",
                 {{"Suboptions", "14336"}, {"Point_Count", "3"}, {"Length", "2 1"}, {"Points", "4 5 6 7 1 2"}})},
        {start(0x1004, 2) + raw(1.f, 2.f, 3.f, 4.f),
         element("PolyPolyline", {{"Suboptions", "4100"}, {"Point_Count", "2"}, {"Points", "1 2 3 4"}})},
        {start(0, 0),
         element("PolyPolyline", {{"Suboptions", "0"}, {"Point_Count", "0"}, {"Length", ""}, {"Points", ""}})},
    };
    for (const auto& [binary, text] : cases) {
        SCOPED_TRACE(text);
        expect_forms(binary, text, 702);
    }
    // In memory the points are full triples again, whatever was left out of the stream.
    EXPECT_THAT(read(cases[1].first).points, ElementsAre(4, 7, 1, 5, 7, 1, 6, 7, 2));
    // Version 701 does not have this opcode, so nothing is written.
    EXPECT_EQ(converted(cases[0].first, Binary, Binary, 701), "");
}

TEST(PolyPolyline, CompressedAsSpelt) {
    // x in 0..255 as 8 bits, and the two values of z as a list of their own.
    const std::string quantized = start(0x3401, 3) + raw(2, 1) + "\1" + raw(0.f, 255.f, 8, 4) + hex("00 09 FF 00") +
                                  "\1" + raw(1.f, 2.f, 4) + hex("00 00 FF 00");
    EXPECT_THAT(read(quantized).points, ElementsAre(0, 0, 1, 255, 0, 1, 9, 0, 2));
    expect_stable(quantized, Binary);

    // x is 0, 85, 170, 255: stored in 9 bits as 255, 170, 255, 255. The one z follows as a float.
    const std::string extended =
        start(0x2405, 4) + "\6" + raw(0.f, 255.f, 8, 8) + hex("EF 9F AA 7F 00 00 00 F0") + raw(5.f);
    EXPECT_THAT(read(extended).points, ElementsAre(0, 0, 5, 85, 0, 5, 170, 0, 5, 255, 0, 5));
    expect_stable(extended, Binary);
}

TEST(PolyPolyline, RandomSetsComeBackFromEveryCoding) {
    std::mt19937 random(5);
    for (int round = 0; round < 300; ++round) {
        // Which may be too small for the lines.
        const Box scene = {-1, -1, -1, 101, 101, round % 4 ? 101.f : 70.f};
        Lines lines;
        // These flags are drawn without regard to the data, such as a single polyline for a set of
        // several. The lengths must come back right even so.
        lines.suboptions = random() % 16;
        lines.scheme = random() % 2 ? Lines::Line_Extend : Lines::Quantized;
        // One kind per axis: 0 is zero throughout, 1 the same value throughout, 2 one value per
        // polyline, and the other three vary by point. This gives the writer cause to use the four
        // axis codings.
        const unsigned kinds[] = {unsigned(random() % 6), unsigned(random() % 6), unsigned(random() % 6)};
        for (int line = 0, count = random() % 5; line < count; ++line) {
            lines.lengths.push_back(random() % 4);
            for (int i = 0; i < 3 * lines.lengths.back(); ++i) {
                const unsigned kind = kinds[i % 3];
                lines.points.push_back(kind == 0 ? 0 : kind == 1 ? 50 : kind == 2 ? 20 * line : random() % 100);
            }
        }
        const Syntax syntax = round % 3 ? Binary : Text;
        Writer writer(syntax);
        writer.options.vertex_bits = round % 2 ? 24 : 39;
        Toolkit reader(syntax);
        writer.SetSceneBounds(scene.data());
        // Both ends need the same bounds, because points quantized over the whole scene carry no
        // range of their own.
        reader.SetSceneBounds(scene.data());
        std::vector<Lines> back;
        collect(reader, TKE_PolyPolyline, back);

        ASSERT_EQ(writer.put(lines), TK_Ok) << writer.message;
        // Pieces of 1 to 9 bytes make the reader stop and resume in the middle of values.
        reader.parse(writer.bytes(), 1 + round % 9);
        ASSERT_EQ(back.size(), 1u) << round << reader.message;
        EXPECT_LE(reader.state.opcode_bytes, writer.state.opcode_bytes) << "a writer must refuse what a reader would";
        EXPECT_EQ(back[0].lengths, lines.lengths);
        // Rounding to the nearest step is off by half a step at most. The extra 1 % allows for
        // float arithmetic.
        EXPECT_THAT(back[0].points, Pointwise(FloatNear(writer.GetQuantizationError() / 2 * 1.01f), lines.points));
    }
}

TEST(PolyPolyline, InfiniteCoordinatesComeBack) {
    for (const uint8_t scheme : {Lines::Quantized, Lines::Line_Extend}) {
        Lines lines;
        lines.suboptions = Lines::Compressed;
        lines.scheme = scheme;
        lines.lengths = {2, 1};
        // An infinite range cannot be divided into steps, so the values must come back exactly.
        // Here x has its infinity among values per point, while z is constant within each
        // polyline.
        lines.points = {1, 2, 3, 4, 2, 3, INFINITY, 2, -INFINITY};
        EXPECT_EQ(read(written(lines)).points, lines.points);
    }
}

TEST(PolyPolyline, SenselessSetsAreRefused) {
    const std::string invalid = "invalid data in TK_PolyPolypoint: ";
    // The later cases test the packed data. Zero bits is refused, and so is 31 for the scheme that
    // adds one. Nine points of 9 bits need 81 bits, more than the 4 bytes announced. The last
    // stream opens with a bounding box, to get past the check that stops suboptions 13 above.
    const std::pair<std::string, std::string> cases[] = {
        {start(0, 2) + raw(-1), invalid + "negative length"},
        {start(0, 2) + raw(3), invalid + "sum of lengths should be equal to the point count"},
        {start(2, 2) + raw(-1), ""},
        {start(5, 1) + "\2", "unhandled compression scheme in TK_PolyPolypoint::Read"},
        {start(13, 1) + "\1",
         "error in TK_PolyPolypoint::read_compressed_points: global quantization requested without bounding"},
        {start(0x1405, 9) + "\1" + raw(0.f, 1.f, 0), invalid + "packed points"},
        {start(0x1405, 9) + "\6" + raw(0.f, 1.f, 31), invalid + "packed points"},
        {start(0x1405, 9) + "\6" + raw(0.f, 1.f, 8, 4, 0), invalid + "packed points"},
        {hex("42 00") + raw(0, 0, 0, 0, 0, 0) + start(0x280D, 0) + "\1" + raw(8, 0),
         invalid + "leftovers without a range"},
    };
    for (const auto& [stream, message] : cases) EXPECT_EQ(read_error(stream), message);

    Lines lines;
    lines.SetPoints(1000);
    // Without lengths the 1000 points do not add up. The same object is written again below, so
    // the failed attempt must not spoil the next one.
    write_error(lines);
    lines.lengths = {1000};
    EXPECT_EQ(read(written(lines)).points.size(), 3000u);
}

// Each dot is a polyline whose two points are one.
TEST(PolyPolyline, PointsMayRepeatAsLongAsThereIsRoom) {
    constexpr int count = 1000;
    std::string dots = start(0x3F02, 2 * count) + raw(count);
    for (int i = 0; i < count; ++i) dots += raw(2);
    // The x of all dots come first, then the y, then the z. The last dot is therefore 999, 1999,
    // 2999, given once and used for both of its points.
    for (int i = 0; i < 3 * count; ++i) dots += raw(float(i));
    const Lines lines = read(dots);
    ASSERT_EQ(lines.points.size(), 6u * count);
    EXPECT_THAT(std::span(lines.points).last(6), ElementsAre(999, 1999, 2999, 999, 1999, 2999));
    EXPECT_EQ(written(Lines(lines)), dots);

    Toolkit reader;
    reader.options.memory_limit = 1 << 20;
    // With no axis in the stream, a few bytes can ask for a lot of memory. At 12 bytes a point
    // 50'000 take 600'000 bytes, within the limit of 1'048'576, but 100'000 would take 1'200'000.
    EXPECT_EQ(reader.parse(start(0x1504, 50'000)), TK_NeedMoreData) << reader.message;
    EXPECT_EQ(reader.parse(start(0x1504, 100'000)), TK_Error);
    EXPECT_TRUE(reader.state.over_limit);
}

TEST(PolyPolyline, TagNumbersOnlyTheLastSet) {
    const std::string two = start(0x1500, 2) + raw(1, 1);
    Toolkit reader;
    reader.parse(two + two + "q");
    // Two sets of two polylines were read, and numbering both would give 4 keys.
    EXPECT_EQ(reader.keys.size(), 2);
}

}  // namespace
