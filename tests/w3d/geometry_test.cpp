// Primitives, lights, splines and texts.

#include "dwf/w3dtk/geometry/lights.h"
#include "dwf/w3dtk/geometry/nurbs.h"
#include "dwf/w3dtk/geometry/primitives.h"
#include "dwf/w3dtk/geometry/text.h"
#include "tests/w3d/streams.h"

using namespace w3d;
using namespace w3d::test;
using testing::ElementsAre;
using testing::StartsWith;

namespace {

// The floats from `first` to `last`.
std::string floats(int first, int last) {
    // floats(1, 6) gives the numbers 1 to 6 in order. As neighbours differ, a field that is read
    // from the wrong place shows in the text form.
    std::string bytes;
    for (int value = first; value <= last; ++value) bytes += raw(float(value));
    return bytes;
}

const std::string p123 = floats(1, 3);

// Pairs the bytes of an opcode with the text form of the same object. Some layouts depend on the
// target version: cutting planes have a count at 1305, while at 1304 there is a single plane
// without one. Others depend on flags in the stream: a sphere with flag 1 ends after its radius,
// and with 0 it goes on with axis and ortho.
TEST(Geometry, BothFormsAsSpelt) {
    // Knots have no count of their own; there are degree + control points + 1 of them. The curve
    // of degree 1 with one point has three, 5 6 7, and the surface with degrees 0 and 1 has two U
    // knots and three V knots. A trim list ends with type 0. The surface holds a trim of type 3,
    // which contains a list itself, so its stream closes with two zeros, one for each list.
    const struct {
        // The length of an encoded string counts bytes: four bytes are the two 16-bit units -1 and
        // 0 in encoding 5, but the single 32-bit unit 128512 in encoding 6. Of the two character
        // masks behind it, 0 brings no attributes, and 231 has six bits set for the six that
        // follow, from the name to the width scale.
        std::string binary, text;
        int version = newest_version;
    } cases[] = {
        {"X" + p123, element("Marker", {{"Point", "1 2 3"}})},
        {"d" + p123 + "\xFE", element("Distant_Light", {{"Point", "1 2 3"}, {"Options", "-2"}}), 1170},
        {"." + p123, element("Local_Light", {{"Point", "1 2 3"}}), 1169},
        {"l" + floats(1, 6), element("Line", {{"Points", "1 2 3 4 5 6"}})},
        {"`" + floats(1, 6), element("Infinite_Line", {{"Points", "1 2 3 4 5 6"}}), 1515},
        {"G" + raw(0), element("Polygon", {{"Count", "0"}, {"Points", ""}})},
        {"L" + raw(-2) + floats(1, 6), element("Polyline", {{"Count", "-2"}, {"Points", "1 2 3 4 5 6"}})},
        {"C" + floats(1, 9) + "\1" + p123,
         element(
             "Circle",
             {{"Start", "1 2 3"}, {"Middle", "4 5 6"}, {"End", "7 8 9"}, {"Flags", "0x00000001"}, {"Center", "1 2 3"}}),
         1215},
        {"c" + floats(1, 9), element("Circular_Arc", {{"Start", "1 2 3"}, {"Middle", "4 5 6"}, {"End", "7 8 9"}}),
         1214},
        {"E" + floats(1, 9), element("Ellipse", {{"Center", "1 2 3"}, {"Major", "4 5 6"}, {"Minor", "7 8 9"}})},
        {"e" + floats(1, 11),
         element("Elliptical_Arc", {{"Center", "1 2 3"}, {"Major", "4 5 6"}, {"Minor", "7 8 9"}, {"Limits", "10 11"}})},
        {"\x1A\1" + floats(1, 4),
         element("Sphere", {{"Flags", "0x00000001"}, {"Center", "1 2 3"}, {"Radius", "4.000000"}}), 1155},
        {hex("1A 00") + floats(1, 10), element("Sphere", {{"Flags", "0x00000000"},
                                                          {"Center", "1 2 3"},
                                                          {"Radius", "4.000000"},
                                                          {"Axis", "5 6 7"},
                                                          {"Ortho", "8 9 10"}})},
        {"Y" + floats(1, 7) + "\3",
         "\t<TKE_Cylinder>\r\n\t\t<Axis> \"1 2 3 4 5 6\" </Axis>\r\n\t\t<Radius> \"7.000000\" </Radius>\r\n"
         "\t<Flags> \"0x00000003\" </Flags>\r\n\t</TKE_Cylinder>\r\n",
         650},
        {"g\x81" + floats(1, 9) + raw(4, -5),
         element("Grid",
                 {{"Type", "-127"}, {"Origin", "1 2 3"}, {"Ref1", "4 5 6"}, {"Ref2", "7 8 9"}, {"Counts", "4 -5"}})},
        {"/" + raw(2) + floats(1, 8), element("Cutting_Plane", {{"Count", "2"}, {"Planes", "1 2 3 4 5 6 7 8"}}), 1305},
        {"/" + floats(1, 4), element("Cutting_Plane", {{"Planes", "1 2 3 4"}}), 1304},
        {"a" + raw(1) + p123 + "\x80",
         element("Area_Light", {{"Count", "1"}, {"Points", "1 2 3"}, {"Options", "0xFFFFFF80"}})},
        {"^" + floats(1, 6) + "\x2C" + floats(7, 8), element("Spot_Light", {{"Position", "1 2 3"},
                                                                            {"Target", "4 5 6"},
                                                                            {"Options", "0x0000002C"},
                                                                            {"Inner", "7.000000"},
                                                                            {"Concentration", "8.000000"}})},
        {"N\x0F\1" + raw(1) + floats(1, 9), element("NURBS_Curve", {{"Optionals", "0x0000000F"},
                                                                    {"Degree", "1"},
                                                                    {"Control_Point_Count", "1"},
                                                                    {"Control_Points", "1 2 3"},
                                                                    {"Weights", "4"},
                                                                    {"Knots", "5 6 7"},
                                                                    {"Start", "8.000000"},
                                                                    {"End", "9.000000"}})},
        {hex("41 07 00 01") + raw(1, 1) + floats(1, 9) + hex("03 00  01 00") + raw(1) + floats(1, 2) + hex("02 06") +
             raw(1) + floats(3, 4) + hex("00") + floats(5, 7) + hex("00 00"),
         element("NURBS_Surface", {{"Optionals", "0x00000007"},
                                   {"Degree", "0 1"},
                                   {"Size", "1 1"},
                                   {"Control_Points", "1 2 3"},
                                   {"Weights", "4"},
                                   {"U_Knots", "5 6"},
                                   {"V_Knots", "7 8 9"},
                                   {"Type", "0x00000003"},
                                   {"Options", "0x00000000"},
                                   {"Type", "0x00000001"},
                                   {"Options", "0x00000000"},
                                   {"Count", "1"},
                                   {"Points", "1 2"},
                                   {"Type", "0x00000002"},
                                   {"Options", "0x00000006"},
                                   {"Count", "1"},
                                   {"Points", "3 4"},
                                   {"Degree", "0"},
                                   {"Weights", "5"},
                                   {"Knots", "6 7"},
                                   {"Type", "0x00000000"},
                                   {"Type", "0x00000000"}})},
        {"T" + p123 + "\2hi", element("Text", {{"Position", "1 2 3"}, {"Length", "2"}, {"String", "hi"}}), 1001},
        {"x" + p123 + hex("05 04 FF FF 00 00 00"),
         element("Text_With_Encoding", {{"Position", "1 2 3"},
                                        {"Encoding", "5"},
                                        {"Length", "4"},
                                        {"String", "-1 0"},
                                        {"Options", "0x00000000"}}),
         1002},
        {"x" + p123 + "\6\4" + raw(128'512) + "\3\7\1" + p123 + raw(2) + hex("00 00 E7 00") + raw(1) + "f" + raw(1.f) +
             "\2" + raw(3.f) + "\4" + floats(5, 7),
         element("Text_With_Encoding", {{"Position", "1 2 3"},
                                        {"Encoding", "6"},
                                        {"Length", "4"},
                                        {"String", "128512"},
                                        {"Options", "0x00000003"},
                                        {"Region_Options", "7"},
                                        {"Region_Count", "1"},
                                        {"Region", "1 2 3"},
                                        {"Count", "2"},
                                        {"Mask", "0"},
                                        {"Mask", "231"},
                                        {"Len", "1"},
                                        {"Name", "f"},
                                        {"Size", "1.000000"},
                                        {"Size_units", "2"},
                                        {"Vertical_Offset", "3.000000"},
                                        {"Vertical_Offset_Unit", "4"},
                                        {"Slant", "5.000000"},
                                        {"Rotation", "6.000000"},
                                        {"Width_Scale", "7.000000"}}),
         1210},
        {hex("66 00 01 6E 06 00") + raw(2) + hex("00 22"),
         element("Font", {{"Type", "0x00000000"},
                          {"Name_Length", "1"},
                          {"Name", "n"},
                          {"Encoding", "6"},
                          {"LookUp_Length", "0"},
                          {"Length", "2"},
                          {"Bytes", hex("00 22")}}),
         1210},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        expect_forms(c.binary, c.text, c.version);
    }
}

TEST(Geometry, OldTargetsLeaveOutWhatTheyCannotHold) {
    TK_Font wide_font;
    wide_font.encoding = 6;
    for (const Syntax syntax : {Binary, Text}) {
        // The infinite line is the exception: for 1514 its binary form is left out, but its text
        // form is still written.
        EXPECT_EQ(written(TK_Infinite_Line(), syntax, 1514).empty(), syntax == Binary);
        EXPECT_EQ(written(TK_Sphere(), syntax, 1154), "");
        EXPECT_EQ(written(TK_Cylinder(), syntax, 649), "");
        EXPECT_EQ(written(TK_NURBS_Surface(), syntax, 649), "");
        EXPECT_EQ(written(TK_Cutting_Plane(), syntax, 1304), "");
        EXPECT_EQ(written(wide_font, syntax, 1209), "");
    }

    TK_Cutting_Plane planes;
    planes.SetPlanes(2, std::array<float, 8>{1, 2, 3, 4, 5, 6, 7, 8}.data());
    // A target before 1305 has room for one plane, so the first is written and the second is
    // dropped.
    EXPECT_EQ(written(planes, Binary, 1304), "/" + floats(1, 4));

    TK_Text text(TKE_Text);
    text.SetRegion(1, std::array<float, 3>{1, 2, 3}.data(), 9);
    // Options 03 ask for a region and for character attributes. Version 1209 has no attributes, so
    // the byte goes out as 01, followed by the region options 9, the count 1 and the point.
    text.options |= TK_Text::has_characters;
    text.characters.resize(1);
    EXPECT_EQ(written(text, Binary, 1209), "T" + raw(0, 0, 0) + hex("00 01 09 01") + p123);
    EXPECT_EQ(text.GetNeededVersion(), 1002);
}

TEST(Geometry, WriterRefusesAListThatAReaderWould) {
    // Uses up the opcode's byte budget before the real fields are written, all but 1000 bytes of
    // it. A list of 100 characters is then enough to pass the limit, and the test needs no list of
    // enormous size.
    struct Crowded : TK_Text {
        using TK_Text::TK_Text;
        void fields(Coder& io) override {
            io.once([&] { io.charge(limits::opcode_bytes - 1000); });
            TK_Text::fields(io);
        }
    } text(TKE_Text);
    text.options = TK_Text::has_characters;
    text.characters.resize(100);
    EXPECT_EQ(write_error(text), "opcode too large");
}

TEST(Geometry, WildCountsAreRefused) {
    const std::string surface = hex("41 04 00 00");
    // Products need as much care as single counts: 65,536 by 65,536 is 2^32, which is 0 in 32
    // bits, and -1 by -1 is a harmless looking 1. Both sizes must therefore be checked before they
    // are multiplied. The later cases put a wild count into a trim, a string length, a region and
    // a character's name length.
    const std::pair<std::string, std::string> cases[] = {
        {"G" + raw(-1), "bad Polypoint count"},
        {"G" + raw(limits::count + 1), "bad Polypoint count"},
        {"/" + raw(-1), ""},
        {"a" + raw(-1), "bad Area Light count"},
        {hex("4E 00 00") + raw(INT32_MAX), "bad NURBS Curve count"},
        {surface + raw(65'536, 65'536), "bad NURBS Surface count"},
        {surface + raw(-1, -1), "bad NURBS Surface count"},
        {surface + raw(0, 0) + "\4", "Unknown trim type"},
        {surface + raw(0, 0) + hex("01 00") + raw(-1), "bad NURBS Trim count"},
        {"T" + p123 + "\xFF" + raw(-1), ""},
        {"T" + p123 + hex("00 01 00 05"), ""},
        {"T" + p123 + hex("00 02") + raw(1) + hex("01 00") + raw(-1), ""},
        {"f\1", "Unknown font type"},
    };
    for (const auto& [stream, message] : cases) EXPECT_EQ(read_error(stream), message);

    // Every 03 00 opens another trim list inside the one before, and none is closed. The limit on
    // depth has to stop the reader before it reaches the end of these 100,000 levels.
    std::string deep = surface + raw(0, 0);
    for (int i = 0; i < 100'000; ++i) deep += hex("03 00");
    EXPECT_EQ(read_error(deep), "nested too deeply");
}

TEST(Geometry, WhatAStreamLeavesOutIsNeverStale) {
    std::vector<TK_Spot_Light> lights;
    Toolkit reader;
    collect(reader, TKE_Spot_Light, lights);
    // The first light has option 1 and an outer value of 7. The second has no options and so no
    // such value; it must show 0 and not the 7 of its predecessor.
    reader.parse("^" + floats(1, 6) + "\1" + raw(7.f) + "^" + floats(1, 6) + hex("00"));
    ASSERT_EQ(lights.size(), 2u);
    EXPECT_EQ(lights[0].outer, 7);
    EXPECT_EQ(lights[1].outer, 0);
    // Optionals of 0 mean that the stream gives no end parameter, which then has to be 1 and not
    // 0.
    EXPECT_EQ(read_one<TK_NURBS_Curve>(TKE_NURBS_Curve, hex("4E 00 00") + raw(0)).end, 1);
}

TEST(Geometry, IsTaggedExceptForATextPath) {
    Writer writer;
    writer.options.write_flags = Write_Tag_Everything;
    writer.SetLastKey(1);
    // The text path goes first, so a tag for it would stand between the two opcodes. The single q
    // belongs to the marker.
    writer.put(TK_Point(TKE_Text_Path));
    writer.put(TK_Point(TKE_Marker));
    EXPECT_EQ(writer.bytes(), "|" + raw(0, 0, 0) + "X" + raw(0, 0, 0) + "q");
}

TEST(Geometry, MissingValuesAreRefusedBeforeAnythingIsWritten) {
    TK_Polypoint line(TKE_Polyline);
    // Without an array the points are zeros. A negative count is kept in the stream, but its
    // absolute value, 2, gives the number of points.
    line.SetPoints(-2);
    EXPECT_EQ(written(line), "L" + raw(-2, 0, 0, 0, 0, 0, 0));
    // The object still holds six floats, which is two points, so neither 3 nor 1 agrees with them.
    for (const int count : {3, 1}) {
        line.count = count;
        write_error(line);
    }
    // A count of 0 is worked out from the floats at hand: six make 2 points, and three make 1.
    line.count = 0;
    EXPECT_EQ(written(line), "L" + raw(2, 0, 0, 0, 0, 0, 0));
    line.points.resize(3);
    EXPECT_EQ(written(line), "L" + raw(1, 0, 0, 0));
}

TEST(Nurbs, SettersAnnounceWhatIsGiven) {
    const float values[] = {1, 2, 3};
    TK_NURBS_Curve curve;
    curve.SetCurve(1, 1, values, nullptr, values, 0.25f);
    // Optionals 6 is 2 for the knots plus 4 for the start. Weights and end were not given, so
    // neither their bits nor their values appear. With degree 1 and one point, three knots are
    // taken from the array.
    EXPECT_EQ(written(curve), "N\6\1" + raw(1) + p123 + p123 + raw(0.25f));

    TK_NURBS_Surface surface;
    surface.SetSurface(0, 0, 1, 1, values);
    // Trims are written with the newest first: the polygon, added last, comes before the curve.
    // Points of a trim have two coordinates, so one point takes the values 1 and 2, and the
    // curve's option 02 announces its weight.
    surface.NewTrim(HT_NURBS_Trim::Curve).SetCurve(0, 1, values, values);
    surface.NewTrim(HT_NURBS_Trim::Poly).SetPoly(1, values);
    const std::string start = hex("41 04 00 00") + raw(1, 1) + p123;
    const std::string poly = hex("01 00") + raw(1, 1.f, 2.f);
    const std::string spline = hex("02 02") + raw(1, 1.f, 2.f) + hex("00") + raw(1.f);
    EXPECT_EQ(written(surface), start + poly + spline + hex("00"));
    // Reading adds the trims in stream order, so writing them again turns the order round once
    // more.
    EXPECT_EQ(converted(written(surface), Binary, Binary, newest_version, 1), start + spline + poly + hex("00"));

    // Type 0 marks the end of a trim list. Written as a trim, it would cut off those behind it, so
    // the writer refuses it.
    surface.NewTrim(HT_NURBS_Trim::None);
    EXPECT_EQ(write_error(surface), "Unknown trim type");
}

TEST(Nurbs, WhatASetterDoesNotGetIsGone) {
    const float values[] = {1, 2, 3, 4};
    TK_NURBS_Curve curve, new_curve;
    curve.SetCurve(1, 1, values, values, values, 1, 2);
    // The second call gives neither weights, knots nor range, and whatever is left of the first
    // would show as extra bits and floats.
    curve.SetCurve(1, 1, values);
    new_curve.SetCurve(1, 1, values);
    EXPECT_EQ(written(curve), written(new_curve));

    TK_NURBS_Surface surface, new_surface;
    surface.SetSurface(1, 1, 1, 1, values, values, values, values);
    surface.NewTrim(HT_NURBS_Trim::Poly);
    // Setting the surface anew also has to drop the trim that was just added.
    surface.SetSurface(1, 1, 1, 1, values);
    new_surface.SetSurface(1, 1, 1, 1, values);
    EXPECT_EQ(written(surface), written(new_surface));

    HT_NURBS_Trim& trim = surface.NewTrim(HT_NURBS_Trim::Curve);
    trim.SetCurve(1, 1, values, values, values);
    // The same rule holds for a trim: the weights and knots of the first call must go, along with
    // the option bits that announce them.
    trim.SetCurve(1, 1, values);
    new_surface.NewTrim(HT_NURBS_Trim::Curve).SetCurve(1, 1, values);
    EXPECT_EQ(written(surface), written(new_surface));
}

TEST(Text, LongStringsEscapeTheirLength) {
    // Up to 253 the length is a single byte. FE announces a 16-bit length and FF a 32-bit one, so
    // 254 can no longer stand for itself and becomes FE FE 00. 70,000 is 0x11170, stored with the
    // lowest byte first as 70 11 01 00.
    const std::pair<size_t, std::string> cases[] = {
        {253, hex("FD")}, {254, hex("FE FE 00")}, {65'535, hex("FE FF FF")}, {70'000, hex("FF 70 11 01 00")}};
    TK_Text text(TKE_Text);
    for (const auto& [length, bytes] : cases) {
        text.string.assign(length, 'a');
        // Version 601 is the target here because the checks for 600 below treat long strings
        // differently.
        EXPECT_THAT(written(text, Binary, 601), StartsWith("T" + raw(0, 0, 0) + bytes + "a"));
        EXPECT_EQ(read_one<TK_Text>(TKE_Text, written(text)).string, text.string);
        EXPECT_EQ(read_one<TK_Text>(TKE_Text, written(text, Text), Text).string, text.string);
    }
    write_error(text, Binary, 600);
    // The string still has the 70,000 characters of the last case and is cut to 255 for the older
    // target.
    text.string.resize(255);
    expect_stable(written(text, Binary, 600), Binary, 600);
    // The text form has an escape as well: a Length of 254 says that the actual length follows as
    // Real_Length.
    EXPECT_THAT(written(text, Text), testing::HasSubstr("<Length> \"254\" </Length>\r\n\t\t<Real_Length> \"255\""));
}

TEST(Text, WideStringKeepsItsTerminatorAndNeedsItsOpcode) {
    TK_Text wide(TKE_Text_With_Encoding), narrow(TKE_Text);
    wide.SetString(U"a");
    // A wide string is kept as raw bytes including its terminator: 97 and 0 as 32-bit units.
    EXPECT_EQ(wide.string, raw(97, 0));
    narrow.SetString(u"abcd");
    // Four characters and the terminator make five 16-bit units, or 10 bytes. The plain text
    // opcode has no field for the encoding, so such a string does not fit it.
    EXPECT_EQ(narrow.string.size(), 10u);
    write_error(narrow);
    TK_Text copy(TKE_Text_With_Encoding);
    // Raw bytes do not tell their unit size, so the encoding has to be copied along with them.
    copy.encoding = wide.encoding;
    copy.SetString(wide.string);
    EXPECT_EQ(written(copy), written(wide));
    // Five bytes do not divide into 32-bit units, so the text must not be written as if the
    // earlier wide encoding still held.
    wide.SetString("Width");
    EXPECT_EQ(read_one<TK_Text>(TKE_Text_With_Encoding, written(wide)).string, "Width");
    wide.encoding = 3;
    wide.SetString("Width");
    // An encoding of 3 stays when a char string is set.
    EXPECT_EQ(wide.encoding, 3);
}

}  // namespace
