/*
 * Pins down how a text drawable is written and read: its exact bytes in binary, its exact
 * characters in ASCII, and how both depend on the target version. The tests build a WT_Text or a
 * stream by hand, send it through Writer or Reader and compare bytes or fields. The shared corners
 * and values reappear as literal numbers in the expected streams, so the two must change together.
 * Font and transform belong to the file and not to the text, so tests that need them prepare the
 * file before they write, read or measure.
 */
#include <gmock/gmock.h>

#include "dwf/duzizu/drawables/text.h"
#include "tests/w2d/points.h"

using namespace w2d_test;
using testing::ElementsAre;

namespace {

const Points corners = {{10, 20}, {15, 20}, {15, 23}, {10, 23}};
// 255 is the smallest value whose binary form needs the 16-bit escape, because values are stored
// one higher.
const uint16_t values[] = {0, 255, 7};

// Between apostrophes.
std::string in_quotes(const char* text) { return '\'' + std::string(text) + '\''; }

WT_Text with_all_options() {
    WT_Text text({10, 20}, "abc", corners.data(), 2, values, 0, nullptr);
    text.char_pos().set(1, values + 2);
    return text;
}

TEST(TextDrawable, IsWrittenInEachForm) {
    const std::string position = bytes("0A000000 14000000");
    // Corners are stored as steps, the first from the position and the others from the corner
    // before: 0,0, then 5,0, then 0,3, then -5,0, where FBFFFFFF is -5.
    const std::string steps = bytes("00000000 00000000 05000000 00000000 00000000 03000000 FBFFFFFF 00000000");
    // Counts and values are stored one higher, and a zero byte announces a 16-bit number that is
    // 256 less. So 03 means two overscores, 01 is the value 0, 00 0000 is 255 (255 + 1 - 256), and
    // the last 01 is an empty underscore list.
    const std::string full = '\x18' + position + in_quotes("abc") + bytes("03 01 000000  01") + steps;
    const std::string line = "\r\n   (Text 10,20 abc (Overscore (2 0,255)) (Bounds 10,20 15,20 15,23 10,23)";

    expect_round_trip(WT_Text({10, 20}, "abc"), Binary, 'x' + position + in_quotes("abc"));
    // The number before the UTF-16 units counts units, not bytes: one unit here, in two bytes.
    expect_round_trip(WT_Text({10, 20}, u"\u4E2D"), Binary, 'x' + position + bytes("'{' 01000000 2D4E '}'"));
    // At 600 the character positions follow as 02 08, one value of 7. At 55 neither form has room
    // for them.
    expect_round_trip(with_all_options(), Binary, full + bytes("02 08"), 600);
    expect_round_trip(with_all_options(), Binary, full, 55);
    expect_round_trip(WT_Text({10, 20}, "a b"), ASCII, "\r\n   (Text 10,20 'a b')");
    expect_round_trip(WT_Text({1, 2}, "u", nullptr, 0, nullptr, 1, values), ASCII,
                      "\r\n   (Text 1,2 u (Underscore (1 0)))");
    expect_round_trip(with_all_options(), ASCII, line + " (CharPos (1 7)))", 600);
    expect_round_trip(with_all_options(), ASCII, line + ")", 55);
}

TEST(TextDrawable, GoesAsTextWhereTheBinaryFormsHaveOtherLayouts) {
    const std::string body = written(WT_Text({1, 2}, "a"), Binary, 31);
    EXPECT_EQ(Reader(stream(body, 31)).first<WT_Text>().string(), "a");
}

TEST(TextDrawable, ScoreLinesWithoutBoundPointsGoAsTextAmongBinaryOpcodes) {
    const WT_Text underlined({1, 2}, "a", nullptr, 0, nullptr, 1, values);
    expect_round_trip(underlined, Binary, "\r\n   (Text 1,2 a (Underscore (1 0)))");
    // The text form stands between two binary ones, so the third position comes out right if
    // writer and reader agree on the state that the middle one leaves behind.
    Writer writer(Binary);
    for (const WT_Text& text : {WT_Text({5, 5}, "b"), underlined, WT_Text({9, 9}, "c")}) text.serialize(writer);
    EXPECT_EQ(Reader(writer.finish()).all<WT_Text>().at(2)->position(), WT_Logical_Point(9, 9));
}

TEST(TextDrawable, OptionsComeInAnyOrderAmongForeignOnes) {
    // The quoted parenthesis must not close the unknown option, and the loose word must not end
    // the list, or the overscore behind them would be lost.
    const Reader reader(stream("(Text 1,2 a (CharPos (0)) (New (')')) (Underscore ( 2 4, 5 )) word (Overscore (1 9)))"),
                        Byte_By_Byte);
    EXPECT_EQ(reader.result, WT_Result::End_Of_Drawing);
    EXPECT_THAT(reader.first<WT_Text>().underscore().values(), ElementsAre(4, 5));
    EXPECT_THAT(reader.first<WT_Text>().overscore().values(), ElementsAre(9));
}

TEST(TextDrawable, BadOptionsAreRefused) {
    // In order: a missing comma, missing inner parentheses, a count above 65535, and two bound
    // points instead of four.
    for (const char* option : {"(Overscore (2 0 3))", "(Overscore 1 0)", "(CharPos (65536 1))", "(Bounds 1,1 2,2)"}) {
        EXPECT_EQ(outcome(std::string("(Text 0,0 a ") + option + ")"), WT_Result::Corrupt_Data) << option;
    }
    EXPECT_EQ(outcome("(Text 0,0 a (CharPos (0)) (CharPos (0)))"), WT_Result::Internal_Error);
    // The escape again: 0xFF01 + 256 - 1 gives a count of 65536, one too many.
    EXPECT_EQ(outcome(bytes("18 00000000 00000000") + in_quotes("a") + bytes("00 01FF")), WT_Result::Corrupt_Data);
}

TEST(TextDrawable, OldLayoutsCarryTheFont) {
    // Rotation 0x4000, height 100, position 1,2 and two UTF-16 units. The y scale of 2.5 turns
    // these into position 1,5 and height 250.
    const std::string plain = bytes("18 0040 64000000 01000000 02000000 02 6100 2D4E");
    const std::string full = bytes(
        "'x' 0002 0003 05000000 0600  02 04  01  0700 08000000  E7030000 E6030000"
        " 01000000 02000000  0A000000 14000000  64000000 C8000000  2C010000 90010000  01 6200");

    // Passing a preparation also turns off Reader's comparison with a plain file, which would not
    // have the transform.
    Reader first(stream(plain, 31), Byte_By_Byte, applying({{0, 0}, 1, 2.5}));
    ASSERT_EQ(first.result, WT_Result::End_Of_Drawing);
    EXPECT_EQ(first.first<WT_Text>().position(), WT_Logical_Point(1, 5));
    EXPECT_EQ(first.first<WT_Text>().string().units(), u"a\u4E2D");

    Reader both(stream(plain + full, 31), Byte_By_Byte);
    ASSERT_EQ(both.result, WT_Result::End_Of_Drawing);
    const WT_Text& text = *both.all<WT_Text>().at(1);
    // The stored 999,998 counts from the first text at 1,2.
    EXPECT_EQ(text.position(), WT_Logical_Point(1000, 1000));
    EXPECT_EQ(points_of(text.bound_points()), Points({{1100, 1300}, {1500, 1500}, {1510, 1520}, {1101, 1302}}));
    EXPECT_THAT(text.overscore().values(), ElementsAre(3));
    EXPECT_EQ(both.last_point(), text.position());

    const auto fields = [](const WT_Font& font) {
        return std::vector<int64_t>{font.width_scale().value(), font.spacing().value(),  font.flags().value(),
                                    font.oblique().value(),     font.rotation().value(), font.height().value()};
    };
    EXPECT_THAT(fields(first.rendition().font()), ElementsAre(1024, 1024, 0, 0, 0x4000, 250));
    EXPECT_THAT(fields(both.rendition().font()), ElementsAre(0x200, 0x300, 5, 6, 7, 8));
}

TEST(TextDrawable, WritingLeavesItAsItIs) {
    const WT_Text text = with_all_options();
    Writer writer(Binary);
    applying({{1, 0}, 1, 1})(writer);
    // Had the first writing moved the text by the writer's offset, the second copy would be read
    // at another place.
    for (int i = 0; i < 2; ++i) text.serialize(writer);
    EXPECT_EQ(points_of(text.bound_points()), corners);

    const Reader reader(writer.finish(), Whole, applying({{0, 1}, 1, 1}));
    ASSERT_EQ(reader.all<WT_Text>().size(), 2u);
    for (const WT_Text* read : reader.all<WT_Text>()) {
        EXPECT_EQ(read->position(), WT_Logical_Point(11, 21));
        EXPECT_EQ(points_of(read->bound_points()), Points({{11, 21}, {16, 21}, {16, 24}, {11, 24}}));
    }
}

TEST(TextDrawable, IsMeasuredInTheCurrentFont) {
    WT_File file;
    // A heavy line weight must not widen the box of a text.
    file.rendition().line_weight().set(100);
    const auto box = [&](WT_Logical_Point at, const char* string) { return WT_Text(at, string).bounds(&file); };
    EXPECT_EQ(with_all_options().bounds(&file), WT_Logical_Box({{10, 20}, {15, 23}}));
    EXPECT_EQ(box({1, 2}, ""), WT_Logical_Box({{1, 2}, {1, 2}}));
    EXPECT_EQ(WT_Text({1, 2}, "a").bounds(), WT_Logical_Box({{1, 2}, {1, 2}}));
    // Four bound points that all equal the position count as none, so the text is measured.
    const Points nothing(4, {1, 2});
    EXPECT_EQ(WT_Text({1, 2}, "a", nothing.data(), 0, nullptr, 0, nullptr).bounds(&file), box({1, 2}, "a"));

    // In the default face an "M" is 1706 units wide and an "i" 455, in a cell that is 2288 high.
    const WT_Logical_Box wide = box({1, 2}, "MM");
    EXPECT_EQ(wide.min, WT_Logical_Point(1, 2));
    EXPECT_EQ(wide.max.y, 1002);
    EXPECT_NEAR(wide.max.x, 1 + 2 * 1706 * 1000 / 2288, 2);
    file.rendition().font().height().set(2288);
    EXPECT_NEAR(box({0, 0}, "ii").max.x, 2 * 455, 2);
    // The right edge stops at the largest coordinate instead of wrapping round to a negative one.
    EXPECT_EQ(box({INT32_MAX - 47, 0}, "MM").max.x, INT32_MAX);
}

}  // namespace
