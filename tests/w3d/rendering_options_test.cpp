/*
 * Checks the rendering options opcode, whose masks decide which operands follow. Long literal
 * streams pair the binary form with the text form. A table then compares each addition with what a
 * target one version older receives, and further cases read old streams whose missing operands
 * have to be derived or whose options have to be dropped. The order of operands is fixed and
 * nothing separates them, so a bit that is misread shifts what comes after it. Many cases
 * therefore compare whole streams.
 */
#include "dwf/w3dtk/attributes/rendering_options.h"

#include "tests/w3d/streams.h"

using namespace w3d;
using namespace w3d::test;
using testing::ElementsAre;
using testing::FieldsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using Rendering = TK_Rendering_Options;
using Locks = Rendering::Locks;

// The opcode with these options set and on.
std::string with(int32_t bits) { return "R" + raw(bits, bits); }
// Bit 31 of the mask announces the second pair of words. The order is mask, extended mask, value,
// extended value, and bit 31 is not repeated in the value.
std::string with_extended(int32_t bits) { return "R" + raw(INT32_MIN, bits, 0, bits); }
// 0x10'0000 brings the locks, and the 4 in their mask and value brings the two words for colours.
std::string color_locks(int32_t mask, int32_t value) { return with(0x10'0000) + raw(4, 4, mask, value); }

Rendering parsed(const std::string& bytes, int version = newest_version, Syntax syntax = Binary) {
    return read_one<Rendering>(TKE_Rendering_Options, bytes, syntax, version);
}

TEST(RenderingOptions, BothFormsAsSpelt) {
    const auto text = [](std::initializer_list<std::pair<std::string, std::string>> fields) {
        return element("Rendering_Options", fields);
    };
    expect_forms(with(0), text({{"Mask", "0x00000000"}, {"Value", "0"}}));
    // The face locks are two-byte numbers, FF FF and 05 00. The mask is sign-extended when read,
    // which is why the text shows it as 0xFFFFFFFF. The value 0x40F2'0000 lacks two bits of the
    // mask: those options are set, but off.
    expect_forms("R" + raw(0x40F6'1000, 0x40F2'0000) + hex("C8 02") + raw(-3, 0x800'0004, 0x800'0004, 1, 0x1000) +
                     hex("FF FF 05 00") + raw(6, 7, 1.f, 2.f, 8, 3.f) + hex("11 01") + raw(9),
                 text({{"Mask", "0x40F61000"},
                       {"Value", "1089601536"},
                       {"HSR", "200"},
                       {"TQ", "2"},
                       {"Face_Displacement", "-3"},
                       {"Lock_Mask", "134217732"},
                       {"Lock_Value", "134217732"},
                       {"Lock_Color_Mask", "0x00000001"},
                       {"Lock_Color_Value", "4096"},
                       {"Lock_Color_Face_Mask", "0xFFFFFFFF"},
                       {"Lock_Color_Face_Value", "5"},
                       {"Lock_Visibility_Mask", "0x00000006"},
                       {"Lock_Visibility_Value", "0x00000007"},
                       {"Fog_Limits", "1 2"},
                       {"Rendering_Options_Debug", "8"},
                       {"Stereo_Seperation", "3.000000"},
                       {"Buffer_Options_Mask", "0x00000011"},
                       {"Buffer_Options_Value", "1"},
                       {"Buffer_Size_Limit", "9"}}));
    // The mask of the hidden line options grows in parts. 0x13'809C is stored as 9C 80 13 00: bit
    // 0x80 of the first byte announces the second, and 0x80 of the second announces a two-byte
    // part, here 19. The text form gives each part a line of its own under one name.
    expect_forms(with(0x100'0000) + raw(0x13'809C, 1, 2.f, 3.f, 4.f, 5.f, 6.f, 7.f) + hex("08 09"),
                 text({{"Mask", "0x01000000"},
                       {"Value", "16777216"},
                       {"HLR_Mask", "0x0000009C"},
                       {"HLR_Mask", "0x00000080"},
                       {"HLR_Mask", "19"},
                       {"HLR_Line_Pattern", "1"},
                       {"HLR_Dim_Factor", "2.000000"},
                       {"HLR_Face_Displacement", "3.000000"},
                       {"Hidden_Line_Color", "4 5 6"},
                       {"HLR_Weight", "7.000000"},
                       {"HLR_Weight_Units", "8"},
                       {"HLR_HSR_Algorithm", "9"}}),
                 1150);
    // The bytes are mask, further mask, value, further value. It is 0x80 in the mask FB that
    // announces the further bytes, and the value 7B does without that bit.
    expect_forms(with(0x1800'0000) + hex("FB 37 7B 37") + raw(1, 2, 3, 4, 1.f, 2.f, 3.f, 4.f, 5.f, 6.f, 7.f),
                 text({{"Mask", "0x18000000"},
                       {"Value", "402653184"},
                       {"Nurbs_Mask", "0x000000FB"},
                       {"Nurbs_Options_Mask", "0x00000037"},
                       {"Nurbs_Options_Value", "123"},
                       {"Nurbs_Options_Value", "55"},
                       {"Curve_Budget", "1"},
                       {"Curve_Continued_Budget", "2"},
                       {"Surface_Budget", "3"},
                       {"Surface_Trim_Budget", "4"},
                       {"Surface_Max_Trim_Curve_Deviation", "1.000000"},
                       {"Surface_Max_Facet_Angle", "2.000000"},
                       {"Surface_Max_Facet_Deviation", "3.000000"},
                       {"Surface_Max_Facet_Width", "4.000000"},
                       {"Curve_Max_Angle", "5.000000"},
                       {"Curve_Max_Deviation", "6.000000"},
                       {"Curve_Max_Length", "7.000000"}}),
                 806);
    // Lists are a count and then the entries, as in "\2" before 8 and 9. The empty threshold list
    // is a lone 00 in binary but still has two lines in the text. Some single bytes appear in the
    // text as characters, such as the cutoff's "\1", and others as numbers, such as the clamp's 2.
    expect_forms(with(0x400'0000) + raw(0xB'BF80, 0x3'A880) + "a" + raw(1.f, 2.f, 3.f, 4.f, 5.f, 6.f) + "\1" +
                     raw(7.f) + "\2\5" + raw(3, 4) + "\6\2" + raw(8.f, 9.f) + hex("00 04 07"),
                 text({{"Mask", "0x04000000"},
                       {"Value", "67108864"},
                       {"LOD_Options_Mask", "0x000BBF80"},
                       {"LOD_Options_Value", "0x0003A880"},
                       {"LOD_Algorithm", "a"},
                       {"LOD_Bounding", "1 2 3 4 5 6"},
                       {"LOD_Calculation_Cutoff", "\1"},
                       {"LOD_Calculation_Cutoff", "7"},
                       {"LOD_Clamp", "2"},
                       {"LOD_FallBack", "5"},
                       {"LOD_Max_Degree", "3"},
                       {"LOD_Min_Triangle_Count", "4"},
                       {"LOD_Num_Levels", "6"},
                       {"LOD_Ratio", "2"},
                       {"LOD_Ratio", "8 9"},
                       {"LOD_Threshold", hex("00")},
                       {"LOD_Threshold", ""},
                       {"Threshold_Type", "\4"},
                       {"LOD_Usefullness_Heuristic", "7"}}),
                 1315);
    // 0xC77B is the 51067 of the text form, and bit 31 stands in the mask while the value is 0.
    // Colours are bytes in binary and fractions in text, so FF 00 00 becomes 1 0 0. The shadow
    // resolution is a two-byte number, low byte first: 00 02 is 512.
    expect_forms(with_extended(0xC77B) + hex("03 02 00 22 01 41  30 04") + raw(1.f) + "\7\5" + raw(2.f) + "\6" +
                     raw(3.f, 4.f) + "\7" + raw(5.f, 6.f) + "\xFC\1" + raw(1.f, 2.f, 3.f, 4.f, 5.f, 6.f, 7.f) +
                     hex("FF 00 00  08  00 02  01") + raw(9.f) + hex("00 FF 00") + raw(10, 11),
                 text({{"Mask", "0x80000000"},
                       {"Extended_Mask", "0x0000C77B"},
                       {"Value", "0"},
                       {"Extended_Value", "51067"},
                       {"Rendo_Tessellation", "3"},
                       {"Tessellation_Cylinder", "\2"},
                       {"Tessellation_Cylinder", hex("00 22")},
                       {"Tessellation_Sphere", "\1"},
                       {"Tessellation_Sphere", "A"},
                       {"Rendo_Transparency_Options", "0x00000030"},
                       {"Transparency_Peeling_Layers", "0x00000004"},
                       {"Transparency_Peeling_Min_Area", "1.000000"},
                       {"Rendo_Cut_Geometry", "7"},
                       {"Cut_Geometry_Level", "5"},
                       {"Cut_Geometry_Tolerance", "2.000000"},
                       {"Cut_Geometry_Match_Color", "6"},
                       {"Rendo_Depth_Range", "3 4"},
                       {"Rendo_Mask_Transform", "0x00000007"},
                       {"Rendo_Image_Scale", "5 6"},
                       {"Rendo_Simple_Shadow_Mask", "0x000000FC"},
                       {"Simple_Shadow_Extended", "0x00000001"},
                       {"Simple_Shadow_Plane", "1 2 3 4"},
                       {"Simple_Shadow_Light_Direction", "5 6 7"},
                       {"Simple_Shadow_RGB", "1 0 0"},
                       {"Simple_Shadow_Blur", "8"},
                       {"Simple_Shadow_Resolution", "512"},
                       {"Rendo_Geometry_Options", "0x00000001"},
                       {"Geometry_Options_Dihedral", "9.000000"},
                       {"Image_Tint_RGB", "0 1 0"},
                       {"General_Displacement", "10"},
                       {"Join Cutoff Angle", "11"}}),
                 1405);
}

TEST(RenderingOptions, OperandsDependOnMoreThanTheirBit) {
    // A second opcode follows the float directly. A reader that expected one more operand would
    // swallow its first bytes, and the stream would no longer come back the same.
    expect_stable(with(0x100'0000) + raw(0x2'8080, -1.f) + with(0), Binary);
    // Curves are set but off, so of the two budgets only the surface's follows.
    EXPECT_EQ(parsed("R" + raw(0x1800'0000, 0x1000'0000) + "\x11\x11" + raw(7)).nurbs.surface_budget, 7);
    // The curves are set but off, and surfaces are not set at all. Mask and value are still
    // stored, but neither budget comes after them.
    expect_stable("R" + raw(0x800'0000, 0) + "\x11\x11", Binary);
}

TEST(RenderingOptions, LateOperandsAreOnlyInTheBinaryForm) {
    // The four words are the mask with bit 31 for the extended pair, the extended mask, the value
    // and the extended value.
    const std::string head = "R" + raw(0x8001'0000, 0xF'0100, 0x1'0000, 0xF'0100);
    const std::string bytes = head + raw(1) + "\x80\2" + raw(2) + hex("0C 03 00 04  CC 01") +
                              raw(5, 6, 7, 8, 9, 10, 11, 12) + raw(13, 14, 15, 16) + "\x11";
    expect_stable(bytes, Binary, 1515);
    // The option bits survive the text form but these operands do not, so on the way back they are
    // zero. They still have to be written, because the bits announce them. Masks that have become
    // zero bring nothing further: two zero bytes stand where 0C 03 00 04 CC 01 and eight numbers
    // were.
    EXPECT_EQ(converted(converted(bytes, Binary, Text), Text, Binary),
              head + raw(0) + "\x80\2" + raw(0) + hex("00 00") + raw(0, 0, 0, 0) + hex("00"));
}

TEST(RenderingOptions, OlderTargetsLoseWhatCameLater) {
    const std::string lod = with(0x400'0000), none = with(0);
    // `since` is the first version that knows the option, and `before` is what a target one
    // version older gets. Usually the mask bit goes together with its operand. Some rows keep the
    // bit and lose the operand, as at 1220, or get a substitute: at 1315 the operand 5 of 0x2'0000
    // becomes 1, while 0x200 is dropped with its operands. At 806 the bit 0x80 has to go with the
    // further bytes it announces, or an old reader would take the budget for them.
    const struct {
        int since;
        std::string bytes, before;
    } cases[] = {
        {650, with(0x80'0001) + hex("00 00"), "R" + raw(1, 0x80'0001)},
        {650, with_extended(0x1) + hex("00"), none},
        {710, with_extended(0x6) + hex("00"), none},
        {806, with_extended(0x18) + hex("00") + raw(1.f, 2.f), none},
        {806, with(0x800'0000) + "\x81\x10\1\x10" + raw(1, 2.f), with(0x800'0000) + "\1\1" + raw(1)},
        {908, lod + raw(0x200, 0) + hex("00 01"), lod + raw(0x200, 0) + hex("00")},
        {1001, with_extended(0x40) + raw(1.f, 2.f), none},
        {1002, with_extended(0x120) + hex("01 00"), none},
        {1106, color_locks(2, 2) + raw(1), color_locks(2, 2)},
        {1150, with(0x100'0000) + raw(0x10'8080) + "\1", with(0x100'0000) + hex("80 00")},
        {1170, with_extended(0x100) + "\x81\1", with_extended(0x100) + "\1"},
        {1205, with_extended(0x200) + hex("00"), none},
        {1210, with_extended(0x400) + hex("00 FF 00"), none},
        {1220, color_locks(0, 0x40'0000) + raw(1), color_locks(0, 0x40'0000)},
        {1310, with_extended(0x2000) + hex("00"), none},
        {1315, lod + raw(0x2'0200, 0x2'0000) + hex("05 00 04"), lod + raw(0x2'0000, 0x2'0000) + "\1"},
        {1335, with_extended(0x4000) + raw(1), none},
        {1405, with_extended(0x8000) + raw(1), none},
        {1410, with_extended(0x100) + "\x80\2" + raw(1), with_extended(0x100) + hex("80 00")},
        {1505, with_extended(0x1'0000) + raw(1, 2, 3, 4), none},
        {1510, with_extended(0x2'0000) + raw(1), none},
        {1515, with_extended(0xC'0000) + hex("00 00"), none},
        {1515, with(0x1'0000) + "\1", with(0x1'0000)},
        {1550, color_locks(0, 0x20'0000) + raw(1), color_locks(0, 0)},
    };
    for (const auto& [since, bytes, before] : cases) {
        SCOPED_TRACE(since);
        expect_stable(bytes, Binary, since);
        // The shortened stream has to be valid in its own right for the older version, and not
        // just equal to what the writer produced.
        expect_stable(before, Binary, since - 1);
        EXPECT_EQ(written(parsed(bytes, since), Binary, since - 1), before);
        const std::string text = written(parsed(bytes, since), Text, since - 1);
        // Values can get lost in the text form, so just the length is compared. It shows that the
        // same operands are present.
        EXPECT_EQ(converted(text, Text, Binary, since - 1).size(), before.size());
    }
}

TEST(RenderingOptions, OlderStreamsHaveTheirOwnColorLocks) {
    // Before 1106 there are no operands for details, so they are derived from the plain bits. A
    // bit in both mask and value gives -1 and -1, that is, every detail locked. Bit 4 is in the
    // mask alone, which gives the lines -1 and 0. Bit 0x10 is in the value alone and locks
    // nothing.
    const Locks derived = parsed(color_locks(0x1006, 0x1012), 1105).locks;
    EXPECT_THAT(derived.colors[Locks::Face], FieldsAre(-1, -1));
    EXPECT_THAT(derived.colors[Locks::Line], FieldsAre(-1, 0));
    EXPECT_THAT(derived.colors[Locks::Text], FieldsAre(0, 0));

    // Version 1210 has the two bits but no operands for them. The locks are then taken as
    // complete, 511 being nine bits that are all set.
    const Locks assumed = parsed(color_locks(0, 0x60'0000), 1210).locks;
    EXPECT_THAT(assumed.colors[Locks::Simple_Reflection], FieldsAre(511, 511));
    EXPECT_THAT(assumed.colors[Locks::Cut_Face], FieldsAre(511, 511));

    // Two two-byte numbers, a mask of 1 and a value of 2. Version 1555 reads them as locks of cut
    // edges. In 1554 the same bit means text contrast, and four more bytes belong to the stream.
    const std::string cut_edges = color_locks(0, 0x10'0000) + hex("01 00 02 00");
    EXPECT_THAT(parsed(cut_edges, 1555).locks.colors[Locks::Cut_Edge], FieldsAre(1, 2));
    EXPECT_THAT(parsed(cut_edges + raw(0), 1554).locks.colors[Locks::Text_Contrast], FieldsAre(1, 2));
}

TEST(RenderingOptions, AnOptionWithoutItsOperandIsNotSet) {
    // 0x4000 has its operand from 1335 on and 0x8000 from 1405 on. In 1334 both bits are therefore
    // dropped, and in 1404 just the second. If they stayed, the options would count as set without
    // a value having been read.
    EXPECT_EQ(parsed(with_extended(0xC004), 1334).extended_mask, 0x4);
    EXPECT_EQ(parsed(with_extended(0xC004) + raw(1), 1404).extended_mask, 0x4004);
}

TEST(RenderingOptions, MasksAnnounceWhatFollows) {
    Rendering options;
    // The writer works this bit out from the extended mask. That mask is empty here, so the bit
    // does not reach either form.
    options.mask = Rendering::Extended;
    EXPECT_EQ(written(options), with(0));
    EXPECT_THAT(written(options, Text), Not(HasSubstr("Extended")));

    options.mask = options.value = Rendering::Hidden_Line_Options;
    options.extended_mask = options.extended_value = Rendering::Simple_Shadow;
    options.hidden_line.options = 0x4'0000;
    options.shadow.options = 0x100;
    // Nobody set the bits that announce more: the writer adds bit 31 to the mask, turns 0x4'0000
    // into 0x4'8080 and puts 0x80 before the shadow's second byte. Without them a reader would
    // stop too early and take the rest for the next operand.
    EXPECT_EQ(written(options), "R" + raw(0x8100'0000, 0x100, 0x100'0000, 0x100, 0x4'8080) + "\x80\1");
    // The hidden line mask in this length needs 1150 and the second shadow byte 1170, and the
    // higher of the two counts.
    EXPECT_EQ(options.GetNeededVersion(), 1170);

    // Reset must clear the nested options and the extended words too, or the object would carry
    // them into its next use.
    options.Reset();
    EXPECT_EQ(written(options), with(0));
}

TEST(RenderingOptions, ListsHoldEightEntries) {
    // Ten entries are announced and present, of which eight are kept. The other two still have to
    // be read past, and the depth range of 1 and 2 shows that they were.
    Rendering options = parsed(with_extended(0x11) + "\1\x0A" + "abcdefghij" + raw(1.f, 2.f));
    EXPECT_THAT(options.tessellation.cylinder, testing::ElementsAreArray(std::string("abcdefgh")));
    EXPECT_THAT(options.depth_range, ElementsAre(1, 2));
    // The ninth entry. The writer refuses it rather than store a shortened list.
    options.tessellation.cylinder.push_back(1);
    write_error(options);
    // Here an excessive count, FF, is an error when read, unlike the ten entries above, which were
    // cut to eight.
    read_error(with(0x400'0000) + raw(0x100, 0) + "\xFF");
}

}  // namespace
