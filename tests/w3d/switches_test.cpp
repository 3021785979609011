/*
 * Pins down how heuristics, visibility and selectability are spelt in both syntaxes and how much
 * of them a given target version receives. The tests spell streams by hand or fill an object and
 * write it for versions on both sides of a step. Bits and the operands they announce have to be
 * dropped together, or a reader of that version would lose its place in the stream.
 */
#include "dwf/w3dtk/attributes/switches.h"

#include "tests/w3d/streams.h"

using namespace w3d;
using namespace w3d::test;
using testing::HasSubstr;
using testing::Not;

namespace {

TEST(Switches, BothFormsAsSpelt) {
    // A mask decides which operands follow, and one of its bits announces a further mask: C4 80 is
    // 0x80C4 with 0x8000 set, so 41 00 comes next. Visibility does the same with 0x80 and then
    // 0x8000. The weight mask 21 has bits 0 and 5, so two numbers follow, for weights 0 and 5. In
    // Selectability 0x80 widens the mask and the five values from one byte to two.
    const struct {
        std::string binary, text;
        int version = newest_version;
    } cases[] = {
        {hex("48 C4 80 41 00  C4 00 41 00") + raw(1, 2) + hex("F0 86 02") + raw(3, 4, 5, 6),
         element("Heuristics", {{"Mask_Extended", "0x000080C4"},
                                {"Mask_Extended", "0x00000041"},
                                {"Value_Extended", "0x000000C4"},
                                {"Value_Extended", "0x00000041"},
                                {"Related_Select_Limit", "1"},
                                {"Internal_Select_Limit", "2"},
                                {"Extras", "0x000000F0"},
                                {"Culling", "0x00000286"},
                                {"Pixel_Threshold", "3"},
                                {"Extent_Culling", "4"},
                                {"Maximum_Extent_Mode", "5"},
                                {"Internal_Polyline_Limit", "6"}})},
        // A value without its bit in the mask brings no operand.
        {hex("48 00 00 CC 00"),
         element("Heuristics", {{"Mask_Extended", "0x00000000"}, {"Value_Extended", "0x000000CC"}})},
        {hex("48 00 80 20 00  00 00 00 00  21") + raw(1.f, 2.f),
         "\t<TKE_Heuristics>\r\n"
         "\t\t<Mask_Extended> \"0x00008000\" </Mask_Extended>\r\n"
         "\t\t<Mask_Extended> \"0x00000020\" </Mask_Extended>\r\n"
         "\t\t<Value_Extended> \"0x00000000\" </Value_Extended>\r\n"
         "\t\t<Value_Extended> \"0x00000000\" </Value_Extended>\r\n"
         "\t\t<Ordered_Weight_Mask> \"33\" </Ordered_Weight_Mask>\r\n"
         "\t<Ordered_Weight_0> \"1.000000\" </Ordered_Weight_0>\r\n"
         "\t<Ordered_Weight_5> \"2.000000\" </Ordered_Weight_5>\r\n\t</TKE_Heuristics>\r\n",
         1401},
        {hex("56 05 01"), element("Visibility", {{"Mask", "0x00000005"}, {"Value", "0x00000001"}})},
        {hex("56 81 02 03 80 04 05 01 07"),
         element("Visibility", {{"Mask", "0x00000081"},
                                {"Value", "0x00000002"},
                                {"Geo_Extended_Mask", "0x00008003"},
                                {"Geo_Extended_Value", "0x00000504"},
                                {"Geo_Extended2_Mask", "0x00000001"},
                                {"Geo_Extended2_Value", "0x00000007"}}),
         1305},
        {hex("21 7F 01 02 03 04 FF"),
         element("Selectability", {{"Mask", "0x0000007F"},
                                   {"Mouse_Down", "0x00000001"},
                                   {"Mouse_Up", "0x00000002"},
                                   {"Mouse_Move_Down", "0x00000003"},
                                   {"Mouse_Move_Up", "0x00000004"},
                                   {"Invisible", "0x000000FF"}}),
         650},
        {hex("21 80 01  01 01 02 00 03 00 04 00 FF FF"), element("Selectability", {{"Mask", "0x00000180"},
                                                                                   {"Mouse_Down", "0x00000101"},
                                                                                   {"Mouse_Up", "0x00000002"},
                                                                                   {"Mouse_Move_Down", "0x00000003"},
                                                                                   {"Mouse_Move_Up", "0x00000004"},
                                                                                   {"Invisible", "0x0000FFFF"}})},
    };
    for (const auto& [binary, text, version] : cases) {
        SCOPED_TRACE(text);
        expect_forms(binary, text, version);
    }
}

TEST(Switches, HeuristicsGiveEachTargetWhatItHolds) {
    TK_Heuristics all;
    // The upper half, 0x0161, reaches the targets in steps: nothing of it at 705, 01 from 1201, 61
    // from 1401 and 161 from 1515, and the operands follow suit. The culling bits grow likewise,
    // from 02 to 82 at 1415, where they take a second byte, then 0x282 at 1510 and 0xE82 at 1550.
    all.mask = all.value = 0x161'8001;
    all.culling = 0xE82;
    all.pixel_threshold = 1;
    all.maximum_extent_mode = 2;
    all.ordered_weight_mask = 0x2;
    all.ordered_weights[1] = 3;
    all.internal_polyline_limit = 4;
    all.late_option = 5;
    all.culling_values = {6, 7, 8};
    all.culling_value = 9;

    // From 705 on the value goes out whole, 01 80 61 01, even where the mask is trimmed, so it is
    // the mask that tells a reader what to expect.
    const auto start = [](const std::string& high_mask) { return hex("48 01 80 " + high_mask + " 01 80 61 01"); };
    const std::string weights_and_limit = "\2" + raw(3.f, 4);
    const struct {
        int first, last;
        std::string bytes;
    } cases[] = {
        {600, 704, hex("48 01 00 01 80")},
        {705, 1200, start("00 00")},
        {1201, 1400, start("01 00") + "\2" + raw(1)},
        {1401, 1414, start("61 00") + "\2" + raw(1) + weights_and_limit},
        {1415, 1509, start("61 00") + hex("82 00") + raw(1) + weights_and_limit},
        {1510, 1514, start("61 00") + hex("82 02") + raw(1, 2) + weights_and_limit},
        {1515, 1549, start("61 01") + hex("82 02") + raw(1, 2) + weights_and_limit + "\5"},
        {1550, 1555, start("61 01") + hex("82 0E") + raw(1, 2) + weights_and_limit + "\5" + raw(6, 7, 8, 9)},
    };
    for (const auto& [first, last, bytes] : cases) {
        // Both ends of a range are tried, so that a step moved by one version is caught.
        for (const int version : {first, last}) {
            SCOPED_TRACE(version);
            EXPECT_EQ(written(all, Binary, version), bytes);
            expect_stable(bytes, Binary, version);
            expect_stable(written(all, Text, version), Text, version);
        }
    }

    // Text carries the culling bits in full but not culling_value, which was 9 and comes back as
    // 0.
    const auto via_text = read_one<TK_Heuristics>(TKE_Heuristics, written(all, Text), Text);
    EXPECT_EQ(via_text.culling, 0xE82);
    EXPECT_EQ(via_text.culling_value, 0u);
}

TEST(Switches, CullingNeedsBothItsBitsAndItsVersion) {
    TK_Heuristics heuristics;
    // 0x1'0000 is the culling bit. Version 1200 loses it in the mask, and with it the operands 2
    // and 8, while the 7 that belongs to 0x80 stays.
    heuristics.mask = 0x1'8080;
    heuristics.value = 0x1'0080;
    heuristics.culling = 0x2;
    heuristics.internal_select_limit = 7;
    heuristics.pixel_threshold = 8;
    EXPECT_EQ(written(heuristics, Binary, 1200), hex("48 80 80 00 00 80 00 01 00") + raw(7));
    EXPECT_EQ(heuristics.GetNeededVersion(), 0);
    EXPECT_EQ(written(heuristics), hex("48 80 80 01 00 80 00 01 00") + raw(7) + "\2" + raw(8));
    EXPECT_EQ(heuristics.GetNeededVersion(), 1200);
    // With the value cleared the mask still goes out, but neither the limit nor the culling
    // follows.
    heuristics.value = 0;
    EXPECT_EQ(written(heuristics), hex("48 80 80 01 00 00 00 00 00"));
    EXPECT_THAT(written(heuristics, Text), Not(HasSubstr("Pixel_Threshold")));

    // Version 1000 loses 0x1'0000, after which no upper half is left, so there is no 0x8000 and no
    // second mask or value.
    heuristics.mask = heuristics.value = 0x1'0040;
    EXPECT_EQ(written(heuristics, Text, 1000), element("Heuristics", {{"Mask_Extended", "0x00000040"},
                                                                      {"Value_Extended", "0x00000040"},
                                                                      {"Related_Select_Limit", "0"}}));

    // Reading draws its line elsewhere than writing: at 705 the stream ends after the value, while
    // at 706 a culling byte follows, and at 1200 too, although a write for 1200 leaves it out.
    const std::string culled = hex("48 00 80 01 00 00 00 01 00");
    EXPECT_EQ(read_one<TK_Heuristics>(TKE_Heuristics, culled, Binary, 705).culling, 0);
    for (const int version : {706, 1200}) {
        EXPECT_EQ(read_one<TK_Heuristics>(TKE_Heuristics, culled + "\2", Binary, version).culling, 2);
    }
}

TEST(Switches, MasksAnnounceWhatTheTargetHolds) {
    TK_Visibility visibility;
    // The geometry bits are stored with the bits that announce them: 0x100'0001 becomes
    // 0x180'0081, with 0x80 for the second mask and 0x80'0000 for the third. For 1304 the third
    // goes, together with its announcement.
    visibility.SetGeometry(0x100'0001);
    visibility.value = 0x100'0000;
    EXPECT_EQ(visibility.mask, 0x180'0081);
    EXPECT_EQ(written(visibility, Binary, 1304), hex("56 81 00 00 00 00 00"));
    EXPECT_EQ(written(visibility, Binary, 1305), hex("56 81 00 00 80 00 00 01 01"));
    visibility.mask = 0x400'0100;
    EXPECT_EQ(TK_Visibility(visibility).mask, 0x80'0180);
    // Writing adds 0x80 as well when it was not set by hand, or the 01 00 behind it would not be
    // expected.
    visibility.mask = 0x100;
    EXPECT_EQ(written(visibility), hex("56 80 00 01 00 00 00"));

    TK_Selectability selectability;
    // 0x100 does not fit a one-byte mask, so 0x80 is added, and the mask and the five values take
    // two bytes apiece.
    selectability.mask = selectability.invisible = 0x100;
    EXPECT_EQ(written(selectability), hex("21 80 01  00 00 00 00 00 00 00 00 00 01"));
    EXPECT_EQ(written(selectability, Binary, 649) + written(selectability, Text, 649), "");
}

}  // namespace
