// Sizes, patterns, fonts, textures, glyphs and line styles.

#include "dwf/w3dtk/attributes/styles.h"

#include <cmath>

#include "dwf/w3dtk/attributes/definitions.h"
#include "dwf/w3dtk/attributes/text_font.h"
#include "tests/w3d/streams.h"

using namespace w3d;
using namespace w3d::test;
using testing::ElementsAre;

namespace {

TEST(Styles, BothFormsAsSpelt) {
    // In a texture the length byte 255 announces a full length in four bytes. A name of exactly
    // 255 therefore needs both too, as 254 is the longest that one byte can state.
    const std::string long_name(300, 'n'), limit_name(255, 'i');
    // Sizes bring their units when negative: -2.5 is followed by 3, 2.5 by nothing. Pattern 255 is
    // likewise a marker, followed by a name and its length. The texture's int 0x5'8FFF is two
    // halves: flags 0x8FFF, whose top bit announces the second half, and 5. In the font, 2F packs
    // two codes, -1 in the low four bits and 2 in the high.
    const struct {
        std::string binary, text;
        int version = newest_version;
    } cases[] = {
        {"=" + raw(2.5f), element("Line_Weight", {{"Value", "2.500000"}})},
        {"+" + raw(-2.5f) + "\3", element("Marker_Size", {{"Value", "-2.500000"}, {"Units", "3"}})},
        {"\x0E" + raw(0.f), element("Edge_Weight", {{"Value", "0.000000"}})},
        {"P\xFE", element("Face_Pattern", {{"Index", "-2"}})},
        {hex("2D 03 00"), element("Line_Pattern", {{"Pattern", "3"}}), 1160},
        {hex("40 C8"), element("Marker_Symbol", {{"Pattern", "200"}})},
        {"-\xFF\4dash", element("Line_Pattern", {{"Pattern", "255"}, {"Name_Length", "4"}, {"Name", "dash"}})},
        {hex("40 FF 00"), element("Marker_Symbol", {{"Pattern", "255"}, {"Name_Length", "0"}})},
        {"j\1g" + hex("02 00 00 22"),
         element("Glyph Definition", {{"Name_Length", "1"}, {"Name", "g"}, {"Size", "2"}, {"Data", hex("00 22")}}),
         1160},
        {"J\1s" + hex("01 00") + "d",
         element("Line_Style", {{"Name_Length", "1"}, {"Name", "s"}, {"Definition_Length", "1"}, {"Definition", "d"}}),
         1160},
        {"F\2\2" + raw(9.f) + "\4",
         element("Text_Font",
                 {{"Mask", "0x00000002"}, {"Value", "0x00000002"}, {"Font_Size", "9.000000"}, {"Size_Units", "4"}})},
        {hex("46 FD 7D 83 03 71 00 21 00 01 61") + raw(1.f) + "\2\3" + raw(4.f, 5.f, 6.f, 7.f) + "\1" + raw(8.f, 9.f) +
             "\2\3\xF0" + raw(1.f) + "\4\x2F" + raw(2.f) + "\5",
         element("Text_Font", {{"Mask", "0x000000FD"},
                               {"Value", "0x0000007D"},
                               {"Extended_Mask", "0x00000083"},
                               {"Extended_Value", "3"},
                               {"Font_Extended2", "113"},
                               {"Font_Extended2", "33"},
                               {"Name_Length", "1"},
                               {"Font_Name", "a"},
                               {"Font_Size_Tolerence", "1.000000"},
                               {"Font_Size_Tolerence", "2"},
                               {"Font_Transforms", "3"},
                               {"Font_Rotation", "4.000000"},
                               {"Font_Slant", "5.000000"},
                               {"Font_Width_Scale", "6.000000"},
                               {"Font_Extra_Space", "7.000000"},
                               {"Font_Extra_Space_Units", "1"},
                               {"Font_Line_Spacing", "8.000000"},
                               {"Greeking_Limit", "9.000000"},
                               {"Greeking_Units", "2"},
                               {"Greeking_Mode", "3"},
                               {"Font_Renderer", "-1"},
                               {"Font_Renderer_Cutoff", "1.000000"},
                               {"Font_Renderer_Cutoff_Units", "4"},
                               {"Font_Preferences", "-1"},
                               {"Font_Preferences", "2"},
                               {"Font_Preferences_Cutoff", "2.000000"},
                               {"Font_Preferences_Cutoff", "5"}}),
         1325},
        {hex("46 80 00 80 00 10 00 00 00 02"),
         element("Text_Font", {{"Mask", "0x00000080"},
                               {"Value", "0x00000000"},
                               {"Extended_Mask", "0x00000080"},
                               {"Extended_Value", "0"},
                               {"Font_Extended2", "16"},
                               {"Font_Extended2", "0"},
                               {"Font_Renderer", "2"}}),
         1324},
        {"t\1n\1i" + raw(0x5'8FFF) + "\1a\xFF" + "bcdefgh" + raw(1.f, 2.f) + "\1xjk",
         element("Texture", {{"Name_Length", "1"},
                             {"Name", "n"},
                             {"Image_Length", "1"},
                             {"Image", "i"},
                             {"Flags", "0x00008FFF"},
                             {"Texture_Extended", "5"},
                             {"Texture_Param_Source", "1"},
                             {"Texture_Tiling", "a"},
                             {"Texture_Interpolation", "-1"},
                             {"Texture_Decimation", "b"},
                             {"Texture_Red_Mapping", "c"},
                             {"Texture_Green_Mapping", "d"},
                             {"Texture_Blue_Mapping", "e"},
                             {"Texture_Alpha_Mapping", "f"},
                             {"Texture_Parameter_Function", "g"},
                             {"Texture_Layout", "h"},
                             {"Texture_Value_Scale", "1 2"},
                             {"Length", "1"},
                             {"Texture_Transform", "x"},
                             {"Apply_Mode", "j"},
                             {"Texture_Param_Offset", "k"}}),
         1165},
        {"t\xFF" + raw(300) + long_name + "\xFF" + raw(255) + limit_name + hex("00 00"),
         element("Texture", {{"Name_Length", "255"},
                             {"Name_Length", "300"},
                             {"Name", long_name},
                             {"Image_Length", "255"},
                             {"Image_Length", "255"},
                             {"Image", limit_name},
                             {"Flags", "0x00000000"}})},
    };
    for (const auto& [binary, text, version] : cases) {
        SCOPED_TRACE(text);
        expect_forms(binary, text, version);
    }

    TK_Linear_Pattern pattern(TKE_Line_Pattern);
    // The low byte goes first, 0F then F0, while text has the number in decimal: 0xF00F is 61455.
    pattern.pattern = 0xF00F;
    EXPECT_EQ(written(pattern), "-\x0F\xF0");
    EXPECT_EQ(written(pattern, Text), element("Line_Pattern", {{"Pattern", "61455"}}));
}

// In the binary form the sign is no part of the size. A negative number says that a units byte
// follows, so -2.5 and 1 are read as size 2.5 in units 1.
TEST(Styles, TheSignOfASizeAlwaysTellsWhetherUnitsFollow) {
    TK_Size size = read_one<TK_Size>(TKE_Line_Weight, "=" + raw(-2.5f) + "\1");
    EXPECT_EQ(size.size, 2.5f);
    EXPECT_EQ(size.units, 1);
    // -0 does not compare below zero, so no units byte is awaited and units stays at 6.
    EXPECT_EQ(read_one<TK_Size>(TKE_Line_Weight, "=" + raw(-0.f)).units, 6);

    // Negating zero gives nothing below zero, so its units are dropped in binary, but text has a
    // field of its own for them.
    size.size = 0;
    EXPECT_EQ(written(size), "=" + raw(0.f));
    EXPECT_EQ(read_one<TK_Size>(TKE_Line_Weight, written(size, Text), Text).units, 1);
    size.size = NAN;
    EXPECT_EQ(written(size).size(), 5u);
    // A size that is negative in the object would claim units on reading and come back as 1, so it
    // is refused.
    size.size = -1;
    write_error(size);
}

TEST(Styles, OlderTargetsGetNoNames) {
    // `written` expects success, so an older target gets no bytes rather than an error. Joining
    // the two results checks both syntaxes at once.
    const auto expect_since_1160 = [](BBaseOpcodeHandler&& handler) {
        EXPECT_EQ(written(handler, Binary, 1159) + written(handler, Text, 1159), "");
        EXPECT_NE(written(handler, Binary, 1160), "");
        EXPECT_EQ(handler.GetNeededVersion(), 1160);
    };
    expect_since_1160(TK_Named(TKE_Edge_Pattern));
    expect_since_1160(TK_Glyph_Definition());
    expect_since_1160(TK_Line_Style());
}

TEST(Styles, TextsBeyondTheirLengthAreRefusedInBinaryOnly) {
    const std::string name(256, 'n');
    // The handler comes by value and its text by member pointer, so one check serves different
    // classes: binary must fail without leaving bytes, and text must bring the string back whole.
    const auto expect_refused = [](auto handler, auto member, const std::string& text) {
        handler.*member = text;
        write_error(handler);
        EXPECT_EQ(read_one<decltype(handler)>(handler.Opcode(), written(handler, Text), Text).*member, text);
    };
    TK_Text_Font font;
    // The bits have to be set, since a text whose bit is clear is not written and could not fail.
    font.mask = font.value = font.Names;
    TK_Texture texture;
    texture.flags = texture.Transform;
    expect_refused(font, &TK_Text_Font::names, name);
    expect_refused(texture, &TK_Texture::transform, name);
    expect_refused(TK_Named(TKE_Marker_Symbol), &TK_Named::name, name);
    expect_refused(TK_Line_Style(), &TK_Line_Style::name, name);
    // A definition has two bytes for its length, so it ends at 65,535 where these names end at
    // 255.
    expect_refused(TK_Glyph_Definition(), &TK_Glyph_Definition::definition, std::string(65'536, 'd'));
    // FF announces a four-byte length, and -1 there must not turn into a huge allocation.
    read_error("t\xFF" + raw(-1));
}

TEST(Styles, FontForEachTarget) {
    TK_Text_Font font;
    // 0x2'0000 is a bit beside the renderer's that must outlive it: the mask byte after the head
    // is 12 with the renderer, and 02 at 1219 and 1210, where the renderer is left out.
    font.mask = font.Renderer | 0x2'0000;
    // Codes 2 and -1 share the byte F2, the first in the low half; 4 and 5 are the cutoff and its
    // units. At 1324 and 1220 the byte is a single code, 02, which stands for both on reading, and
    // the cutoff is left out.
    font.renderer = {{2, -1}, {4, 5}};
    const std::string head = hex("46 80 00 80 00");
    for (const auto& [version, bytes] : {std::pair{1325, head + hex("12 00 00 00 F2") + raw(4.f) + "\5"},
                                         {1324, head + hex("12 00 00 00 02")},
                                         {1220, head + hex("12 00 00 00 02")},
                                         {1219, head + hex("02 00 00 00")},
                                         {1210, head + hex("02 00 00 00")},
                                         {1209, hex("46 00 00")}}) {
        EXPECT_EQ(written(font, Binary, version), bytes) << version;
        expect_stable(bytes, Binary, version);
    }
    // The last write was for 1209, yet the answer covers the fullest form written.
    EXPECT_EQ(font.GetNeededVersion(), 1325);
    EXPECT_THAT(read_one<TK_Text_Font>(TKE_Text_Font, written(font)).renderer.codes, ElementsAre(2, -1));
    EXPECT_THAT(read_one<TK_Text_Font>(TKE_Text_Font, written(font, Binary, 1324), Binary, 1324).renderer.codes,
                ElementsAre(2, 2));
    // The bits 0x8080 announce the further masks. They are set by hand here, so the head stays
    // although at 1324 nothing but zeros is left behind it.
    font.mask = font.Preferences | 0x8080;
    EXPECT_EQ(written(font, Binary, 1324), head + raw(0));
}

TEST(Styles, TextureForEachTarget) {
    TK_Texture texture;
    texture.name = texture.image = "a";
    // Name and image alone are not enough: with no flag set, nothing is written in either form.
    EXPECT_EQ(written(texture) + written(texture, Text), "");
    texture.flags = texture.Decimation | texture.Param_Offset;
    // Older targets get 3 in place of this 7: version 1409 still has 03 where 1410 has 07.
    texture.decimation = 7;
    texture.param_offset = 9;
    // The offset's flag lies in the second half, which 1164 does not get, so flags 0x0008 go out
    // without 0x8000 and without the 9. At 1409 they are 0x8008 and 4, and the 9 follows.
    EXPECT_EQ(written(texture, Binary, 1164), "t\1a\1a" + hex("08 00 03"));
    EXPECT_EQ(texture.GetNeededVersion(), 1165);
    EXPECT_EQ(written(texture, Binary, 1409), "t\1a\1a" + hex("08 80 04 00 03 09"));
    EXPECT_EQ(written(texture, Binary, 1410), "t\1a\1a" + hex("08 80 04 00 07 09"));
}

}  // namespace
