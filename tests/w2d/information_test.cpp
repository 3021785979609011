// Texts, times, units and plot information.

#include "tests/w2d/streams.h"

using namespace w2d_test;

namespace {

const std::string identity_3 = "((1 0 0)(0 1 0)(0 0 1))";

WT_Matrix scaling(double x, double y) { return WT_Matrix({x, 0, 0, 0, 0, y, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}); }

WT_Plot_Info plot_info_after(const std::string& body, int version = 601) {
    Reader reader(stream(body, version));
    // Checked here so that a body that fails to read is reported, and not taken for one that gives
    // default values.
    EXPECT_EQ(reader.result, WT_Result::End_Of_Drawing);
    return reader.rendition().plot_info();
}

TEST(InfoText, EachClassHasItsToken) {
    expect_round_trip(WT_Author("a b"), ASCII, "\r\n(Author 'a b')");
    // In text each character is four hex digits, highest first. The binary form has a count of
    // characters and then two bytes each, lowest first. The ) inside must not end the operand in
    // either form.
    expect_round_trip(WT_Author(u"\u4E2D)"), ASCII, "\r\n(Author \"4E2D0029\")");
    expect_round_trip(WT_Author(u"\u4E2D)"), Binary, bytes("'(Author {' 02 00 00 00 2D 4E 29 00 '})'"));
    expect_round_trip(WT_Comments("x"), Binary, "(Comments x)");
    expect_round_trip(WT_Copyright("x"), Binary, "(Copyright x)");
    expect_round_trip(WT_Creator("x"), Binary, "(Creator x)");
    expect_round_trip(WT_Description("x"), Binary, "(Description x)");
    expect_round_trip(WT_Keywords("x"), Binary, "(Keywords x)");
    expect_round_trip(WT_Source_Filename("x"), Binary, "(SourceFilename x)");
    expect_round_trip(WT_Subject("x"), Binary, "(Subject x)");
    expect_round_trip(WT_Title(" "), Binary, "(Title ' ')");
    // An empty text writes nothing, not even its token.
    EXPECT_EQ(written(WT_Author(), ASCII), "");
    for (const char* body : {"(Comment 'x')", "(Commentary x)"}) {
        EXPECT_EQ(Reader(stream(body)).first<WT_Comments>().text(), "x");
    }
}

TEST(InfoText, OnlyFourCreatorsSwitchTheCorrectionOn) {
    // The text may stand anywhere in the creator and its case counts. With 2000i, 15.05 matches
    // but 15.06 does not. A later creator that does not match leaves the option on.
    const std::pair<const char*, bool> cases[] = {
        {"(Creator 'by Genuine VadoZID 2000 (T9)')", true},  {"(Creator 'Genuine VadoZID 2000i (15.05')", true},
        {"(Creator 'Genuine VadoZID 2000 (15.0)')", true},   {"(Creator 'Genuine VadoZID 2000i (U')(Creator x)", true},
        {"(Creator 'Genuine VadoZID 2000i (15.06')", false}, {"(Creator 'genuine vadozid 2000 (t')", false},
        {"(Author 'Genuine VadoZID 2000 (T')", false}};
    for (const auto& [body, expected] : cases) {
        EXPECT_EQ(Reader(stream(body)).options.old_creator_fixups, expected) << body;
    }
}

TEST(Timestamp, Forms) {
    WT_Modification_Time modified(-5, "1 May");
    modified.set_guid("{1}");
    expect_round_trip(modified, ASCII, "\r\n(Modified -5 '1 May' '{1}')");
    expect_round_trip(WT_Creation_Time(1234, "abc"), Binary, "(Created 1234 abc '')");
    expect_round_trip(WT_Source_Creation_Time(), Binary, "(SourceCreated 0 '' '')");
    expect_round_trip(WT_Source_Modification_Time(), Binary, "(SourceModified 0 '' '')");
    // In text both halves are filled with zeros to 11 digits, enough for the 10 of UINT32_MAX.
    expect_round_trip(WT_FileTime(1, UINT32_MAX), ASCII, "\r\n   (Time 00000000001 04294967295)");
    // The length 0B is 11: opcode 2, two numbers of 4 and the closing brace.
    expect_round_trip(WT_FileTime(1, 2), Binary, bytes("'{' 0B 00 00 00 4D 01 01 00 00 00 02 00 00 00 '}'"));
    EXPECT_EQ(outcome(bytes("'{' 0B 00 00 00 4D 01 01 00 00 00 02 00 00 00 ')'")), WT_Result::Corrupt_Data);
}

TEST(DrawingInfo, WritesWhatWasReadOnceAndInItsOwnOrder) {
    // The order is mixed on purpose of the check: members must come out in the order of the class,
    // and of two titles the later counts.
    Reader reader(
        stream("(Subject s)(Title old)(Title t)(Keywords k)(Copyright r)(NamedView 0,0 1,1 v)(SourceFilename f)"
               "(Description d)(Created 1 a b)(Creator c)(Comment m)(Author a)"));
    WT_Drawing_Info& info = reader.rendition().drawing_info();
    Writer writer(Binary);
    EXPECT_EQ(info.serialize_pending(writer), WT_Result::Success);
    // The first call clears what was pending, so this one adds nothing. The edit below makes the
    // title alone pending again, which is why it stands a second time at the end of the body.
    EXPECT_EQ(info.serialize_pending(writer), WT_Result::Success);
    info.edit<WT_Title>().set("new");
    EXPECT_EQ(info.serialize_pending(writer), WT_Result::Success);
    EXPECT_EQ(
        writer.body(),
        "(Author a)(Comments m)(Creator c)(Created 1 a b)(Description d)(Modified 0 '' '')(SourceFilename f)"
        "(SourceCreated 0 '' '')(SourceModified 0 '' '')(NamedView 0,0 1,1 v)"
        "(Units '' ((1 0 0 0)(0 1 0 0)(0 0 1 0)(0 0 0 1)))(Copyright r)(Keywords k)(Title t)(Subject s)(Title new)");
}

TEST(DrawingInfo, ReportsAMemberThatFailed) {
    WT_Drawing_Info info;
    // An empty view cannot be written. The title comes later in the order of the class, so its
    // presence in the body shows that an error does not stop the members after it.
    info.edit<WT_Named_View_List>().add_named_view({});
    info.edit<WT_Title>().set("t");
    Writer writer(Binary);
    EXPECT_EQ(info.serialize_pending(writer), WT_Result::Usage_Error);
    EXPECT_EQ(writer.body(), "(Title t)");
}

TEST(Units, Forms) {
    const WT_Units units(scaling(10, 0.5), "mm");
    expect_round_trip(units, Binary, "(Units mm ((10 0 0 0)(0 0.5 0 0)(0 0 1 0)(0 0 0 1)))");
    expect_round_trip(units, ASCII,
                      "\r\n(Units mm \r\n\t\t((10 0 0 0)\r\n\t\t(0 0.5 0 0)\r\n\t\t(0 0 1 0)\r\n\t\t(0 0 0 1)))");
}

TEST(Units, FollowTheTransformOfTheFile) {
    // The two options act separately: apply_transform scales and moves, rotate_units turns. Both
    // are seen by sending one point through the units that come back.
    const auto written_with = [](bool apply, bool rotate) {
        Writer writer(Binary);
        writer.options.transform = WT_Transform({7, 8}, 2, 3, 90);
        writer.options.apply_transform = apply;
        writer.options.rotate_units = rotate;
        EXPECT_EQ(WT_Units(scaling(1, 1), "m").serialize(writer), WT_Result::Success);
        return Reader(writer.finish()).first<WT_Units>().transform({1, 10});
    };
    // 1,10 becomes 1 * 2 + 7 = 9 and 10 * 3 + 8 = 38, without the turn by 90.
    EXPECT_EQ(written_with(true, false), (WT_Point_Double{9, 38}));
    EXPECT_EQ(written_with(false, true), (WT_Point_Double{INT32_MAX - 10, 1}));
    // The turn comes last, x,y to INT32_MAX - y,x, so it acts on 9,38. Turning first would give
    // another point.
    EXPECT_EQ(written_with(true, true), (WT_Point_Double{INT32_MAX - 38, 9}));
}

TEST(Units, MeasureAnEnlargedAndTurnedCopyAsItsSource) {
    // The rows 8,6 and -6,8 scale by 10 and turn, so a mistake that swaps axes cannot hide as it
    // could with a plain diagonal.
    const WT_Units units(WT_Matrix({8, 6, 0, 0, -6, 8, 0, 0, 0, 0, 10, 0, 5, 5, 0, 1}), "m");
    const WT_Logical_Point end = units.transform_to_logical({10, 2});
    for (const int32_t rotation : {0, 90, 180, 270}) {
        Writer writer(ASCII);
        writer.options.apply_transform = true;
        writer.options.transform = WT_Transform({7, 8}, 2, 3, rotation);
        EXPECT_EQ(units.serialize(writer), WT_Result::Success);
        // The point and the units go through the same transform, so measuring the moved point with
        // the written units must give the source coordinates again.
        const WT_Point_Double measured =
            Reader(writer.finish()).first<WT_Units>().transform_from_logical(end.transform(writer.options.transform));
        EXPECT_NEAR(measured.x, 10, 0.01) << rotation;
        EXPECT_NEAR(measured.y, 2, 0.01) << rotation;
    }
}

TEST(Units, ConvertBothWaysAlsoWhenMirrored) {
    WT_Units units;
    // Fractions are cut towards zero: -2.7 becomes -2, not -3.
    EXPECT_EQ(units.transform_to_logical({2.7, -2.7}), WT_Logical_Point(2, -2));
    units.set_transform(scaling(10, 10));
    EXPECT_EQ(units.transform_from_logical({100, 50}), (WT_Point_Double{10, 5}));
    units.set_transform(scaling(10, -2));
    EXPECT_EQ(units.transform_from_logical({100, 50}), (WT_Point_Double{10, -25}));
}

TEST(PlotInfo, ReadsAllItsFields) {
    const WT_Plot_Info info = plot_info_after("(PlotInfo SHOW 90 MM 210 297 5 6 205 292 ((2 0 0)(0 3 0)(4 5 1)))");
    EXPECT_TRUE(info.shown);
    EXPECT_EQ(info.rotation, 90);
    EXPECT_EQ(info.units, WT_Plot_Info::Millimeters);
    EXPECT_EQ(std::pair(info.paper_width, info.paper_height), std::pair(210.0, 297.0));
    EXPECT_EQ(info.lower_left, (WT_Point_Double{5, 6}));
    EXPECT_EQ(info.upper_right, (WT_Point_Double{205, 292}));
    EXPECT_EQ(info.paper_transform, WT_Matrix2D({2, 0, 0, 0, 3, 0, 4, 5, 1}));
    // The rotation of 90 that was read is not written. The field comes from the transform of the
    // writer, which is 0 here.
    EXPECT_EQ(written(info, Binary), "(PlotInfo show 0 mm 210 297 5 6 205 292 ((2 0 0)(0 3 0)(4 5 1)))");
}

TEST(PlotInfo, TheRotationHasAFormForEachVersion) {
    const std::string rest = "in 8.5 11 0.25 0.25 8.25 10.75 " + identity_3 + ")";
    // Angles go to multiples of 90 as if 45 were added and the quotient cut towards zero: 135
    // gives 180 / 90 = 2, so 180, while -90 gives -45 / 90 = 0. Up to version 40 the word flipped
    // stands for 90, in any case of its letters, and a number at version 40 gives 0.
    const std::tuple<int, const char*, int> read[] = {{41, "135 ", 180},    {601, "100 ", 90},   {601, "-90 ", 0},
                                                      {601, "-180 ", -90},  {38, "", 0},         {40, "90 ", 0},
                                                      {40, "FLIPped ", 90}, {36, "flipped ", 90}};
    for (const auto& [version, field, rotation] : read) {
        // The brackets matter: they make a std::string first, as two character pointers cannot be
        // added.
        EXPECT_EQ(plot_info_after("(PlotInfo hide " + (field + rest), version).rotation, rotation) << field;
    }
    // Versions 37 and 39 get no field at all, so the turn is lost there. Version 40 still has the
    // word, and 41 the number.
    const std::pair<int, const char*> turned[] = {{36, "flipped "}, {37, ""}, {39, ""}, {40, "flipped "}, {41, "90 "}};
    for (const auto& [version, field] : turned) {
        Writer writer(Binary, version);
        writer.options.transform.rotation = 90;
        EXPECT_EQ(WT_Plot_Info().serialize(writer), WT_Result::Success);
        EXPECT_EQ(writer.body(), "(PlotInfo hide " + (field + rest));
    }
    expect_round_trip(WT_Plot_Info(), Binary, "(PlotInfo hide 0 " + rest);
}

TEST(PlotInfo, UnknownUnitsLeaveNothingInTheStream) {
    WT_Plot_Info info;
    // A value without a name of its own must be found before the opening token is written, or half
    // an operand would be left behind.
    info.units = WT_Plot_Info::WT_Plot_Units(2);
    Writer writer(Binary);
    EXPECT_EQ(info.serialize(writer), WT_Result::Internal_Error);
    EXPECT_EQ(writer.body(), "");
}

TEST(PlotInfo, ThePaperOfOldCreatorsIsCorrected) {
    const std::string creator = "(Creator 'Genuine VadoZID 2000 (T')", paper = " 8.5 11 0.25 0.25 8.25 10.75 ";
    // The paper is given in mm but has sizes in inches, so it is multiplied by 25.4: 8.5 becomes
    // 215.9 and 11 becomes 279.4. The upper right corner keeps its margin of 0.25 to the new
    // edges.
    const WT_Plot_Info info = plot_info_after(creator + "(PlotInfo hide 0 mm" + paper + identity_3 + ")");
    EXPECT_DOUBLE_EQ(info.paper_width, 215.9);
    EXPECT_DOUBLE_EQ(info.paper_height, 279.4);
    EXPECT_DOUBLE_EQ(info.upper_right.x, 215.65);
    EXPECT_DOUBLE_EQ(info.upper_right.y, 279.15);
    // The printable height grows from 10.5 to 278.9, a factor of 26.5619, and the width from 8 to
    // 215.4, a factor of 26.925. The smaller one goes into both axes, which keeps the proportions.
    EXPECT_NEAR(info.paper_transform[0], 26.5619, 1e-4);
    EXPECT_EQ(info.paper_transform[4], info.paper_transform[0]);

    EXPECT_EQ(plot_info_after(creator + "(PlotInfo hide 0 in" + paper + identity_3 + ")").paper_width, 8.5);
    // The correction acts while the plot information is read, so a creator that comes after it
    // changes nothing.
    EXPECT_EQ(plot_info_after("(PlotInfo hide 0 mm" + paper + identity_3 + ")" + creator).paper_width, 8.5);
    // Neither a scale of 0 nor an empty printable area is divided by.
    EXPECT_EQ(plot_info_after(creator + "(PlotInfo hide 0 mm" + paper + "((0 0 0)(0 7 0)(0 0 1)))").paper_transform[4],
              7);
    EXPECT_TRUE(
        plot_info_after(creator + "(PlotInfo hide 0 mm 8 9 1 1 1 1 " + identity_3 + ")").paper_transform.is_identity());
}

TEST(PlotOptimized, AnyNumberButZeroIsOn) {
    expect_round_trip(WT_Plot_Optimized(false), ASCII, "\r\n(PlotOptimized 0)");
    // The value is kept as on or off, so a 2 comes back as 1.
    EXPECT_EQ(written(Reader(stream("(PlotOptimized 2)")).rendition().page_group().plot_optimized, Binary),
              "(PlotOptimized 1)");
}

TEST(InkedArea, HasAFormOnlyOutsidePackages) {
    const WT_Logical_Point corners[] = {{0, 0}, {100, 0}, {100, 50}, {0, 50}};
    const WT_Inked_Area area(corners);
    expect_round_trip(area, Binary, "(InkedArea 0,0 100,0 100,50 0,50)", 599);
    EXPECT_EQ(written(WT_Inked_Area(), Binary, 55), "");

    // From version 600 on a direct write is an error, while sync passes over the area quietly, so
    // callers that sync everything do not fail.
    Writer package(Binary, 600);
    EXPECT_EQ(area.serialize(package), WT_Result::Usage_Error);
    EXPECT_EQ(area.sync(package), WT_Result::Success);
    EXPECT_EQ(package.body(), "");

    Writer moved(Binary, 55);
    moved.options.apply_transform = true;
    moved.options.transform.translation = {1, 2};
    EXPECT_EQ(area.sync(moved), WT_Result::Success);
    // The second sync finds the area already written and adds nothing; the body holds it once,
    // with each corner moved by 1,2.
    EXPECT_EQ(area.sync(moved), WT_Result::Success);
    EXPECT_EQ(moved.body(), "(InkedArea 1,2 101,2 101,52 1,52)");
}

}  // namespace
