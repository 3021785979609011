/*
 * Pins down the exact bytes that line attributes are written as and what a reader makes of them.
 * Simple cases hand expect_round_trip an object, a form, the expected spelling and sometimes a
 * stream version. Tests of order and state change a Writer's wanted_rendition(), which says what
 * the stream should hold next, then sync or serialize and compare body() or read it back.
 * rendition() records what the stream says already, so it decides what later calls leave out.
 */
#include <cmath>

#include "tests/w2d/streams.h"

using namespace w2d_test;

namespace {

// Tests take a prefix by passing a count of at most 8, so two patterns can share an id and differ
// in their values alone.
constexpr int16_t dashes[] = {10, 5, 2, 5, -1, 6, 7, 8};

void sync_all(Writer& writer) {
    EXPECT_EQ(writer.wanted_rendition().sync(writer, WT_Rendition::All_Bits), WT_Result::Success);
}

// The version decides as well as the form: at 37 the weight is opcode 17 and four bytes, lowest
// first, so 12 is 0C000000, while at 36 a Binary stream still gets the text. The last check shows
// that extra operands, nested parentheses included, are skipped up to the closing one.
TEST(LineWeight, IsBinaryFromVersion37) {
    expect_round_trip(WT_Line_Weight(12), Binary, bytes("17 0C000000"), 37);
    expect_round_trip(WT_Line_Weight(12), Binary, "(LineWeight 12)", 36);
    expect_round_trip(WT_Line_Weight(-3), ASCII, "\r\n(LineWeight -3)");
    EXPECT_EQ(Reader(stream("(LineWeight -3 more (nested))")).rendition().line_weight().weight(), -3);
}

TEST(LinePattern, IsANumberOrAName) {
    // 28 is hexadecimal for 40, in a single byte. Id 0 has no such form here and falls back to
    // text even in a Binary stream.
    expect_round_trip(WT_Line_Pattern(40), Binary, bytes("CC 28"));
    expect_round_trip(WT_Line_Pattern(0), Binary, "(LinePattern '')");
    expect_round_trip(WT_Line_Pattern(35), ASCII, "\r\n(LinePattern Decorated_Square_Fence)");
    // Id 40 shares the name Solid in text, so the number itself does not survive an ASCII stream.
    EXPECT_EQ(written(WT_Line_Pattern(40), ASCII), "\r\n(LinePattern Solid)");

    const auto id_of = [](const std::string& body) { return Reader(stream(body)).first<WT_Line_Pattern>().value(); };
    for (int32_t id = 0; id <= 35; ++id) EXPECT_EQ(id_of(written(WT_Line_Pattern(id), ASCII)), id);
    // Other spellings that are read but map to the same ids. The first two differ only in a blank
    // before the closing quote, so blanks inside quotes must be kept.
    const std::pair<std::string, int32_t> other_names[] = {
        {"'- -'", 2}, {"'- - '", 5}, {"center", 16}, {"'__    __'", 19}, {"dashed", 1}};
    for (const auto& [name, id] : other_names) EXPECT_EQ(id_of("(LinePattern " + name + ")"), id) << name;
}

// A pending style change is flushed only for patterns that it can affect: id 1 goes out alone,
// while id 2 and a dash pattern put the changed miter angle in front of themselves.
TEST(LinePattern, ABrokenLineIsPrecededByAChangedStyle) {
    const auto behind_a_change = [](const WT_Object& pattern) {
        Writer writer(Binary);
        writer.wanted_rendition().line_style().miter_angle().set(15);
        EXPECT_EQ(pattern.serialize(writer), WT_Result::Success);
        return writer.body();
    };
    EXPECT_EQ(behind_a_change(WT_Line_Pattern(1)), "\xCC\x01");
    EXPECT_EQ(behind_a_change(WT_Line_Pattern(2)), "(LineStyle (MiterAngle 15))\xCC\x02");
    EXPECT_EQ(behind_a_change(WT_Dash_Pattern(4)), "(LineStyle (MiterAngle 15))(DashPattern 4)");
}

// A line pattern cancels the dash pattern on the reader's side, so the writer has to forget it
// too. Otherwise the second request for the same dashes would look already satisfied and nothing
// would be written.
TEST(LinePattern, EndsTheDashPatternForReaderAndWriter) {
    const WT_Dash_Pattern dashed(5, 2, dashes);
    Writer writer(Binary);
    writer.wanted_rendition().dash_pattern() = dashed;
    sync_all(writer);
    writer.wanted_rendition().line_pattern().set(3);
    sync_all(writer);
    EXPECT_TRUE(Reader(stream(writer.body())).rendition().dash_pattern() == WT_Dash_Pattern::null());

    writer.wanted_rendition().dash_pattern() = dashed;
    sync_all(writer);
    EXPECT_TRUE(Reader(stream(writer.body())).rendition().dash_pattern() == dashed);

    // After finish() a line pattern set on the wanted rendition must not wipe out the dashes
    // wanted there.
    writer.finish();
    writer.wanted_rendition().line_pattern().set(3);
    EXPECT_TRUE(WT_Rendition(writer.wanted_rendition()).dash_pattern() == dashed) << "for the next stream";
}

TEST(DashPattern, WritesSixValuesToALine) {
    // Eight values break after the sixth, whose comma stays at the end of the line. Binary text
    // drops the line breaks but keeps the tab, and the null pattern is id -1 with no values.
    expect_round_trip(WT_Dash_Pattern(5, 8, dashes), ASCII, "\r\n(DashPattern 5 \r\n\t10,5,2,5,-1,6,\r\n\t7,8)");
    expect_round_trip(WT_Dash_Pattern(5, 2, dashes), Binary, "(DashPattern 5 \t10,5)");
    expect_round_trip(WT_Dash_Pattern::null(), Binary, "(DashPattern -1)");
}

// Both patterns have id 5, and the one added last is what the id stands for. So newer shrinks to
// its id, while older must still be spelled out with its four values.
TEST(DashPattern, OneThatTheFileListsIsWrittenAsItsId) {
    const WT_Dash_Pattern older(5, 4, dashes), newer(5, 2, dashes);
    Writer writer(Binary);
    writer.item_list().add(older);
    writer.item_list().add(newer);
    EXPECT_EQ(newer.serialize(writer), WT_Result::Success);
    EXPECT_EQ(older.serialize(writer), WT_Result::Success);
    EXPECT_EQ(writer.body(), "(DashPattern 5)(DashPattern 5 \t10,5,2,5)");
}

// Reading is more lenient than setting: three values are accepted from a stream, but set() refuses
// them and leaves id 7 in place. Values keep 16 bits, so 70000 becomes 70000 - 65536 = 4464. The
// index operator and the constructor return no result code and throw instead.
TEST(DashPattern, AnOddCountIsReadButCannotBeSet) {
    Reader reader(stream("(DashPattern 7 10,5,70000)"));
    ASSERT_EQ(reader.result, WT_Result::End_Of_Drawing);
    WT_Dash_Pattern pattern = reader.rendition().dash_pattern();
    EXPECT_EQ(pattern.set(1, 3, dashes), WT_Result::Usage_Error);
    EXPECT_EQ(pattern.pattern_id(), 7);
    EXPECT_TRUE(std::ranges::equal(pattern.values(), std::array{10, 5, 4464}));
    EXPECT_THROW(pattern[3], WT_Result);
    EXPECT_THROW(WT_Dash_Pattern(1, 3, dashes), WT_Result);
}

// Here source and target share their values, so set() must not discard the old ones before it has
// copied them.
TEST(DashPattern, SurvivesBeingSetToItself) {
    WT_Dash_Pattern pattern(5, 8, dashes);
    EXPECT_EQ(pattern.set(pattern), WT_Result::Success);
    EXPECT_TRUE(pattern == WT_Dash_Pattern(5, 8, dashes));
}

TEST(DashPattern, HoldsNoMoreThan32759Values) {
    std::string body = "(DashPattern 1 1";
    // Starts at 1 because the body already holds one value. The loop brings it to 32,759, and the
    // second check adds one more.
    for (int i = 1; i < 32'759; ++i) body += ",1";
    EXPECT_EQ(outcome(body + ")"), WT_Result::End_Of_Drawing);
    EXPECT_EQ(outcome(body + ",1)"), WT_Result::Corrupt_Data);
}

// The options are set in exactly the reverse of the expected order, so the output order can only
// come from the serializer.
TEST(LineStyle, WritesItsOptionsInOrder) {
    WT_Line_Style style;
    style.miter_length().set(65'535);
    style.miter_angle().set(15);
    style.line_end_cap().set(WT_Line_Cap::Square);
    style.line_start_cap().set(WT_Line_Cap::Diamond);
    style.dash_end_cap().set(WT_Line_Cap::Round);
    style.dash_start_cap().set(WT_Line_Cap::Square);
    style.line_join().set(WT_Line_Join::Bevel);
    style.pattern_scale().set(2.5);
    style.adapt_patterns().set(true);
    expect_round_trip(style, Binary,
                      "(LineStyle (AdaptPatterns true) (LinePatternScale 2.5) (LineJoin bevel) (DashStartCap square)"
                      " (DashEndCap round) (LineStartCap diamond) (LineEndCap square) (MiterAngle 15)"
                      " (MiterLength 65535))");
}

// The miter length of 6 is set but left out, since the stream's state has that value already. The
// second pass finds the scale known as well and writes nothing.
TEST(LineStyle, WritesOnlyWhatTheStreamDoesNotSayAlready) {
    Writer writer(ASCII);
    WT_Line_Style style;
    style.pattern_scale().set(2.5);
    style.miter_length().set(6);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(style.serialize(writer), WT_Result::Success);
    EXPECT_EQ(writer.body(), "\r\n(LineStyle \r\n(LinePatternScale 2.5))");
    // Two bits for the two fields set: the length counts as defined although it was not written.
    EXPECT_EQ(writer.rendition().line_style().fields_defined(), 0x180);
}

// Options add up over several opcodes, so 0x55 has four bits for the four options given. An empty
// LineStyle clears nothing and an unknown option is skipped. A repeated option is ignored without
// a look at its value, which is why "perhaps" passes here but is refused below, where it comes
// first.
TEST(LineStyle, OpcodesAreMergedIntoTheRendition) {
    Reader reader(
        stream("(LineStyle (DashStartCap round) (AdaptPatterns 1) (AdaptPatterns perhaps))(LineStyle)"
               "(LineStyle (Unknown 1) (LineJoin round) (MiterAngle 15))"));
    ASSERT_EQ(reader.result, WT_Result::End_Of_Drawing);
    const WT_Line_Style& style = reader.rendition().line_style();
    EXPECT_EQ(style.fields_defined(), 0x55);
    EXPECT_TRUE(style.adapt_patterns().value());
    EXPECT_EQ(style.dash_start_cap().value(), WT_Line_Cap::Round);
    EXPECT_EQ(style.line_join().value(), WT_Line_Join::Round);

    for (std::string option :
         {"(LineJoin Round)", "(LineEndCap miter)", "(AdaptPatterns perhaps)", "(MiterAngle -1)"}) {
        EXPECT_EQ(outcome("(LineStyle " + option + ")"), WT_Result::Corrupt_Data) << option;
    }
}

// The valid AdaptPatterns comes before the bad cap in the output order, yet it must not leak out.
// The rendition stays at its default too, or a later style would be left out as already written.
TEST(LineStyle, AValueWithoutAFormLeavesNothingInTheStream) {
    WT_Line_Style bad_cap, bad_scale;
    bad_cap.adapt_patterns().set(true);
    bad_cap.line_end_cap().set(WT_Line_Cap{4});
    bad_scale.pattern_scale().set(NAN);
    Writer writer(ASCII);
    EXPECT_EQ(bad_cap.serialize(writer), WT_Result::Internal_Error);
    EXPECT_EQ(bad_scale.serialize(writer), WT_Result::Usage_Error);
    EXPECT_EQ(writer.body(), "");
    EXPECT_TRUE(writer.rendition().line_style() == WT_Line_Style());
}

TEST(LineStyle, PendingPageAttributesStandBeforeItAndNotInsideIt) {
    Writer writer(Binary);
    WT_Rendition_Page_Group& page = writer.wanted_rendition().page_group();
    page.penpat_options = {false, false, false, false};
    // The options are assigned straight to the member, so their bit has to be raised by hand or
    // they would not count as pending.
    page.changed |= WT_Rendition_Page_Group::PenPat_Options_Bit;
    WT_Line_Style style;
    style.adapt_patterns().set(true);
    // Pending attributes must be flushed before the opening "(LineStyle", since an opcode written
    // after it would land among the options.
    EXPECT_EQ(style.serialize(writer), WT_Result::Success);
    EXPECT_EQ(writer.body(), "(PenPat_Options 0 0 0 0 )(LineStyle (AdaptPatterns true))");
}

TEST(Visibility, IsOneByte) {
    expect_round_trip(WT_Visibility(true), Binary, "V");
    expect_round_trip(WT_Visibility(false), ASCII, "\r\nv");
}

// Mode 1 has no name and leaves the operand empty. When reading, an empty or unknown name gives
// 309. The merge in front matters: it sets 310, so 309 proves that the second opcode took effect.
TEST(MergeControl, TakesAnUnknownModeAsOpaque) {
    expect_round_trip(WT_Merge_Control(310), Binary, "(LinesOverwrite 'merge')");
    expect_round_trip(WT_Merge_Control(311), ASCII, "\r\n(LinesOverwrite 'transparent')");
    EXPECT_EQ(written(WT_Merge_Control(1), Binary), "(LinesOverwrite )");
    for (std::string name : {"", "sideways"}) {
        Reader reader(stream("(LinesOverwrite merge)(LinesOverwrite " + name + ")"));
        EXPECT_EQ(reader.result, WT_Result::End_Of_Drawing);
        EXPECT_EQ(reader.rendition().merge_control().merge_control(), 309);
    }
}

// A chop that was read leaves the rendition's projection at Normal. Unlike an unknown merge mode,
// an unknown projection is an error, both when read and when written.
TEST(Projection, KnowsThreeModesAndStaysOutOfTheRendition) {
    expect_round_trip(WT_Projection(WT_Projection::Stretch), ASCII, "(Projection stretch)");
    EXPECT_EQ(Reader(stream("(Projection chop)")).rendition().projection().projection(), WT_Projection::Normal);
    EXPECT_EQ(outcome("(Projection fit)"), WT_Result::Corrupt_Data);

    Writer writer(ASCII);
    EXPECT_EQ(WT_Projection(3).serialize(writer), WT_Result::Internal_Error);
    EXPECT_EQ(writer.body(), "");
}

}  // namespace
