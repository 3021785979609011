/*
 * Checks how fills, hatches and pen patterns are spelled as text and as binary, and what happens
 * to values that one of the forms cannot hold. The helpers build a pattern, write it, read it back
 * and compare, or verify that a refused object leaves the body empty. Tests with a longer life
 * keep one Writer across several objects, because its record of what the reader knows decides what
 * is repeated, left out or put in front of a shape.
 */
#include <cmath>

#include "dwf/duzizu/drawables/polyline.h"
#include "tests/w2d/streams.h"

using namespace w2d_test;

namespace {

using Hatch = WT_User_Hatch_Pattern::Hatch_Pattern;

// Serves both as pattern data and as a colour. The 7D is the code of a closing brace, so a binary
// reader that looked for the brace instead of using the length would stop too early.
constexpr uint8_t bitmap[] = {0xAA, 0x7D, 0x29};
constexpr double dashes[] = {0.5, -2};

// The column count is free, since the number of data bytes is passed separately and stays 3.
WT_User_Fill_Pattern user_fill(uint16_t columns, std::optional<double> scale = {}) {
    WT_User_Fill_Pattern pattern(3, 2, columns, sizeof bitmap, bitmap);
    pattern.set_scale(scale);
    return pattern;
}

// Makes a new shared definition on each call, so two results are never equal, even for the same
// hatch.
WT_User_Hatch_Pattern hatch_of(const Hatch& hatch, uint16_t x_size = 8) {
    WT_User_Hatch_Pattern pattern(7, x_size, 9);
    pattern.add_pattern(std::make_shared<Hatch>(hatch));
    return pattern;
}

// Hatches that were read never equal their sources, so the definitions are compared.
void expect_hatch(const Hatch& hatch, uint16_t x_size, Form form, const std::string& expected) {
    SCOPED_TRACE(expected);
    EXPECT_EQ(written(hatch_of(hatch, x_size), form), expected);
    EXPECT_TRUE(can_be_skipped(expected));
    const Reader reader(stream(expected), Byte_By_Byte);
    ASSERT_EQ(reader.result, WT_Result::End_Of_Drawing);
    const auto& read = reader.first<WT_User_Hatch_Pattern>();
    // Writing the hatch that was read must give the same bytes, which covers the size and count
    // that the comparison below leaves out.
    EXPECT_EQ(written(read, form), expected);
    EXPECT_EQ(*read.patterns().at(0), hatch);
}

// The body is compared as well as the result, so an error found halfway through writing would show
// up.
void expect_refused(const WT_Object& object, WT_Result result, int version = 601) {
    for (Form form : {ASCII, Binary}) {
        Writer writer(form, version);
        EXPECT_EQ(object.serialize(writer), result);
        EXPECT_EQ(writer.body(), "");
    }
}

// The binary length of 3 counts the two bytes of the opcode and the closing brace. Delineation has
// no form for "off": it writes nothing, and in version 600 it is a usage error. Even a blank
// before the closing parenthesis is refused.
TEST(Fill, AndDelineationHaveTheirForms) {
    expect_round_trip(WT_Fill(true), Binary, "F");
    expect_round_trip(WT_Fill(false), ASCII, "\r\nf");
    expect_round_trip(WT_Delineate(true), Binary, bytes("'{' 03000000 7C01 '}'"));
    expect_round_trip(WT_Delineate(true), ASCII, "\r\n(Delineate)");
    EXPECT_EQ(written(WT_Delineate(false), ASCII), "");
    expect_refused(WT_Delineate(false), WT_Result::Usage_Error, 600);
    EXPECT_EQ(outcome("(Delineate )"), WT_Result::Corrupt_Data);
}

// The two exclude each other for the reader. Even f, which turns fill off, ends a delineation.
TEST(Fill, AndDelineationSwitchEachOtherOff) {
    EXPECT_FALSE(Reader(stream("F(Delineate)")).rendition().fill().fill());
    EXPECT_FALSE(Reader(stream("(Delineate)f")).rendition().delineate().delineate());
}

TEST(Fill, EveryShapeIsReadAsDelineatedOrFilledAsItWasWritten) {
    const WT_Logical_Point points[] = {{0, 0}, {9, 0}, {9, 9}};
    const WT_Polygon polygon(3, points, false);
    const WT_Polyline polyline(3, points, false);
    Writer writer(Binary);
    // The body keeps growing and is read from the beginning each time, so the state seen is the
    // one that holds for the newest shape.
    const auto expect_state = [&](const WT_Object& shape, bool filled, bool delineated) {
        EXPECT_EQ(shape.serialize(writer), WT_Result::Success);
        Reader reader(stream(writer.body()));
        EXPECT_EQ(reader.rendition().fill().fill(), filled) << reader.objects.size();
        EXPECT_EQ(reader.rendition().delineate().delineate(), delineated) << reader.objects.size();
    };
    writer.wanted_rendition().delineate().set(true);
    expect_state(polygon, false, true);
    expect_state(polygon, false, true);
    writer.wanted_rendition().delineate().set(false);
    expect_state(polygon, true, false);
    writer.wanted_rendition().delineate().set(true);
    expect_state(polygon, false, true);
    writer.wanted_rendition().delineate().set(false);
    // A polyline needs both off, although the last polygon before it left the stream delineated.
    expect_state(polyline, false, false);
}

// The scale is an option inside the opcode and must be finite. Id 11 is written as Solid, and an
// unknown name is read as 1, but a foreign option in place of the scale is an error.
TEST(FillPattern, IsANameAndPerhapsAScale) {
    WT_Fill_Pattern pattern(WT_Fill_Pattern::Horizontal_Bars);
    expect_round_trip(pattern, Binary, "(FillPattern 'Horizontal Bars')");
    pattern = WT_Fill_Pattern::Diamonds;
    pattern.set_scale(2);
    expect_round_trip(pattern, ASCII, "\r\n(FillPattern Diamonds \r\n(FillPatternScale 2))");
    pattern.set_scale(INFINITY);
    expect_refused(pattern, WT_Result::Usage_Error);

    EXPECT_EQ(written(WT_Fill_Pattern(11), Binary), "(FillPattern Solid)");
    EXPECT_EQ(Reader(stream("(FillPattern Tartan )")).first<WT_Fill_Pattern>().pattern_id(), 1);
    EXPECT_EQ(outcome("(FillPattern Solid (LinePatternScale 2))"), WT_Result::Internal_Error);
}

// A reader drops the scale with each new FillPattern, so the change from 2 to 3 has to repeat it.
// The third call changes neither id nor scale and writes nothing.
TEST(FillPattern, AnUnchangedScaleIsWrittenAgainBecauseReadersForgetIt) {
    Writer writer(Binary);
    WT_Fill_Pattern pattern;
    pattern.set_scale(2);
    for (int32_t id : {2, 3, 3}) EXPECT_EQ((pattern = id).sync(writer), WT_Result::Success);
    EXPECT_EQ(writer.body(),
              "(FillPattern Checkerboard (FillPatternScale 2))(FillPattern Crosshatch (FillPatternScale 2))");
}

// Serializing directly must also update what the writer wants. Otherwise the polygon would first
// put the old pattern back.
TEST(FillPattern, WrittenByItselfHoldsForTheNextShape) {
    const WT_Logical_Point points[] = {{0, 0}, {9, 0}, {9, 9}};
    Writer writer(Binary);
    EXPECT_EQ(WT_Fill_Pattern(WT_Fill_Pattern::Diamonds).serialize(writer), WT_Result::Success);
    EXPECT_EQ(WT_Polygon(3, points, false).serialize(writer), WT_Result::Success);
    EXPECT_EQ(Reader(writer.finish()).rendition().fill_pattern().pattern_id(), WT_Fill_Pattern::Diamonds);
}

// An id alone takes 5 bytes after the length: opcode, id and closing brace. The longest case takes
// 14 hexadecimal, or 20: opcode, id, width and height of two bytes each, scale and count of four,
// three data bytes and the brace. The scale is in units of 1/65536, so 1.5 is 98304, stored as
// 00800100.
TEST(UserFillPattern, HasBothForms) {
    expect_round_trip(WT_User_Fill_Pattern(125), Binary, bytes("'{' 05000000 7E01 7D00 '}'"));
    expect_round_trip(WT_User_Fill_Pattern(-2), ASCII, "\r\n(UserFillPattern -2)");
    expect_round_trip(user_fill(8), ASCII, "\r\n(UserFillPattern 3 8,2 (3 \r\n\tAA7D29))");
    expect_round_trip(WT_User_Fill_Pattern(3, 0, 0, 5, nullptr), ASCII, "\r\n(UserFillPattern 3 0,0 (0 ))");
    // The width's first byte is a closing brace.
    expect_round_trip(user_fill(125, 1.5), Binary,
                      bytes("'{' 14000000 7E01 0300 7D00 0200 00800100 03000000 AA7D29 '}'"));
}

// The scale must survive text, binary and a repeated sync, which finds it unchanged and stays
// silent. A scale of 32,768 is too large for the fixed-point field and one of -1 is not put there
// either, so both make a Binary stream fall back to text.
TEST(UserFillPattern, KeepsItsScaleOnEveryRoad) {
    const std::string text = "\r\n(UserFillPattern 3 8,2 \r\n(FillPatternScale 1.5) (3 \r\n\tAA7D29))";
    Writer writer(ASCII);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(user_fill(8, 1.5).sync(writer), WT_Result::Success);
    EXPECT_EQ(writer.body(), text);
    EXPECT_EQ(written(Reader(stream(written(user_fill(8, 1.5), Binary))).first<WT_User_Fill_Pattern>(), ASCII), text);

    expect_round_trip(user_fill(8, 32'768), Binary, "(UserFillPattern 3 8,2 (FillPatternScale 32768) (3 \tAA7D29))");
    expect_round_trip(user_fill(8, -1), Binary, "(UserFillPattern 3 8,2 (FillPatternScale -1) (3 \tAA7D29))");
    expect_refused(user_fill(8, NAN), WT_Result::Usage_Error);
}

// Text leaves out the skew and the dashes when there are none. Binary numbers are in units of
// 1/65536: 45 is 00002D00, 0.125 is 00200000 and -2 is 0000FEFF. A width of 125 again puts a
// closing brace among the data.
TEST(UserHatchPattern, HasBothForms) {
    expect_round_trip(WT_User_Hatch_Pattern(7), Binary, bytes("'{' 05000000 8001 0700 '}'"));
    expect_round_trip(WT_User_Hatch_Pattern(7), ASCII, "\r\n(UserHatchPattern 7)");
    const Hatch plain{0, 0, 45, 0.125, 0, {}}, dashed = *Hatch::Construct(1, -1, 45, 0.125, 0.25, 2, dashes);
    expect_hatch(plain, 8, ASCII, "\r\n(UserHatchPattern 7 8,9 1 (0 0 45 0.125))");
    expect_hatch(dashed, 8, ASCII, "\r\n(UserHatchPattern 7 8,9 1 (1 -1 45 0.125 0.25 2 0.5 -2))");
    expect_hatch(dashed, 125, Binary,
                 bytes("'{' 2B000000 8001 0700 7D00 0900 0100 00000100 0000FFFF 00002D00 00200000 00400000"
                       " 02000000 00800000 0000FEFF '}'"));
}

// Fixed point cuts off the rest: 0.1 * 65536 is 6553.6, stored as 6553, which reads back as
// 0.09999. That loss is accepted, but a number that is too large, even a dash just under 32,768,
// turns the whole opcode into text.
TEST(UserHatchPattern, NumbersBeyondTheFixedPointAreWrittenAsText) {
    const Reader reader(stream(written(hatch_of({0, 0, 0, 0.1, 0, {}}), Binary)));
    EXPECT_EQ(reader.first<WT_User_Hatch_Pattern>().pattern(0)->spacing, 0.0999908447265625);

    expect_hatch({40'000, 0, 0, 1, 0, {}}, 8, Binary, "(UserHatchPattern 7 8,9 1 (40000 0 0 1))");
    expect_hatch({0, 0, 0, 1, 0, {32767.9995}}, 8, Binary, "(UserHatchPattern 7 8,9 1 (0 0 0 1 0 1 32767.9995))");
    expect_refused(hatch_of({0, 0, NAN, 1, 0, {}}), WT_Result::Usage_Error);
}

// Patterns compare the shared pointers and not the numbers behind them. Adding the same pointer
// twice gives -1, while an equal definition made separately is accepted as number 2. A copied
// pattern shares its definitions and is therefore equal.
TEST(UserHatchPattern, DefinitionsAreKnownByIdentity) {
    const auto hatch = Hatch::Construct(0, 0, 1, 1);
    WT_User_Hatch_Pattern pattern(7, 8, 9);
    EXPECT_EQ(pattern.add_pattern(hatch), 1);
    EXPECT_EQ(pattern.add_pattern(hatch), -1);
    EXPECT_TRUE(pattern == WT_User_Hatch_Pattern(pattern));
    EXPECT_FALSE(pattern == hatch_of(*hatch));
    EXPECT_EQ(pattern.add_pattern(Hatch::Construct(0, 0, 1, 1)), 2);
    EXPECT_EQ(Reader(stream(written(pattern, ASCII))).rendition().user_hatch_pattern().patterns().size(), 2u);
}

// Several cases promise far more data than follows, such as 2,000,000,000 bytes or 65,535 hatches.
// They must end in an error and not in a read beyond the data. Too many digits for the count and a
// dash count of zero are refused as well.
TEST(UserPatterns, BrokenOperandsAndEmptyPromisesAreRefused) {
    const std::pair<std::string, WT_Result> cases[] = {
        {"(UserFillPattern 3 8 8 (1 00))", WT_Result::Corrupt_Data},
        {"(UserFillPattern 3 8,8 (Foo 1) (1 00))", WT_Result::Corrupt_Data},
        {"(UserFillPattern 3 8,8 (1 0000))", WT_Result::Corrupt_Data},
        {"(UserFillPattern 3 8,8 (2000000000 00))", WT_Result::End_Of_Stream},
        {bytes("'{' 12000000 7E01 0300 0800 0800 00000000 FFFFFFFF 00 '}'"), WT_Result::Corrupt_Data},
        {"(UserHatchPattern 7 8,8 1 (0 0 45 0.125 0.5 0))", WT_Result::Corrupt_Data},
        {"(UserHatchPattern 7 8,8 65535 (0 0 45 1))", WT_Result::Corrupt_Data},
        {"(UserHatchPattern 7 8,8 1 (0 0 45 1 0 2000000000 1))", WT_Result::Corrupt_Data},
        {bytes("'{' 23000000 8001 0700 0800 0800 0100") + std::string(20, 0) + bytes("FFFFFF1F '}'"),
         WT_Result::End_Of_Stream},
    };
    for (const auto& [body, result] : cases) EXPECT_EQ(outcome(body), result) << body;
}

// Ids up to 5 carry a screening value, higher ones do not, and text then has a second blank in its
// place. The map is written only if its flag is set, so the one passed to screened does not
// appear. Its three bytes come out as 170,125,41 with 255 added. An empty map turns the binary
// form into text.
TEST(PenPattern, HasAScreeningUpToId5AndPerhapsAMap) {
    WT_File file;
    const WT_Color_Map map(1, bitmap, file), empty(0, bitmap, file);
    const WT_Pen_Pattern screened(5, 40, false, &map, false), mapped(6, 0, true, &map, true);
    expect_round_trip(screened, ASCII, "\r\n(PenPattern 5 40 0 )");
    expect_round_trip(screened, Binary, bytes("'{' 0C000000 6401 05000000 28000000 '0}'"));
    expect_round_trip(WT_Pen_Pattern(112), ASCII, "\r\n(PenPattern 112 0  )");
    expect_round_trip(mapped, ASCII, "\r\n(PenPattern 6 1  \r\n(ColorMap 1\r\n\t170,125,41,255) )");
    expect_round_trip(mapped, Binary, bytes("'{' 0D000000 6401 06000000 '1' 01 AA7D29FF '}'"));
    expect_round_trip(WT_Pen_Pattern(1, 9, true, &empty, false), Binary, "(PenPattern 1 9 1 (ColorMap 0) )");
}

// Valid ids run from 1 to 112, and the flag is the character 0 or 1, so a raw byte 01 is wrong. A
// failed sync must leave the writer's rendition at its old id.
TEST(PenPattern, RefusesIdsAndFlagsOutOfRange) {
    for (const std::string& body :
         std::vector<std::string>{"(PenPattern 113 0 )", "(PenPattern 0 0 )", "(PenPattern 7 2 )",
                                  bytes("'{' 08000000 6401 07000000 01 '}'")}) {
        EXPECT_EQ(outcome(body), WT_Result::Internal_Error) << body;
    }
    expect_refused(WT_Pen_Pattern(113), WT_Result::Internal_Error);

    Writer writer(Binary);
    EXPECT_EQ(WT_Pen_Pattern(0).sync(writer), WT_Result::Internal_Error);
    EXPECT_EQ(writer.rendition().pen_pattern().pattern_id(), 1);
}

// A copy of a borrowing pattern points to the same map, but the writer's rendition must hold its
// own. The map is gone after the block, and the next sync still compares against it. An equal map
// elsewhere in memory then counts as unchanged.
TEST(PenPattern, TheRenditionOutlivesABorrowedMap) {
    Writer writer(Binary);
    {
        const auto map = std::make_unique<WT_Color_Map>(37);
        const WT_Pen_Pattern borrower(7, 0, true, map.get(), false);
        EXPECT_EQ(WT_Pen_Pattern(borrower).color_map(), map.get());
        EXPECT_EQ(borrower.sync(writer), WT_Result::Success);
    }
    const std::string once = writer.body();
    const WT_Color_Map same(37);
    EXPECT_EQ(WT_Pen_Pattern(7, 0, true, &same, false).sync(writer), WT_Result::Success);
    EXPECT_EQ(writer.body(), once);
}

// Any number other than 0 reads as true, so 1 0 -7 2 equals the options above. Reading also raises
// their bit in the page group's changed set.
TEST(PenPatternOptions, AreFourDigitsOfThePageGroup) {
    const WT_PenPat_Options options(true, false, true, true);
    expect_round_trip(options, Binary, "(PenPat_Options 1 0 1 1 )");
    Reader reader(stream("(PenPat_Options 1 0 -7 2)"));
    EXPECT_TRUE(reader.rendition().page_group().penpat_options == options);
    EXPECT_EQ(reader.rendition().page_group().changed, 0x10u);
}

}  // namespace
