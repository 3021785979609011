/*
 * Fixes the stream forms of the colour opcodes: RGB, by value, by index, colour maps and the
 * general colour with its channels. Objects are filled through setters or fields, written in
 * binary or text for some target version, and compared with literal bytes; other tests go from
 * bytes back to objects or to an error message. Writing can change the object, since what the
 * target or opcode cannot hold is cut from it. Tests that write the same object twice therefore
 * set the affected field again in between.
 */
#include "dwf/w3dtk/attributes/color.h"

#include "tests/w3d/streams.h"

using namespace w3d;
using namespace w3d::test;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

TEST(Colors, BothFormsAsSpelt) {
    // The top bit of a mask byte announces another one. In the longest case 80 80 A0 01 are four
    // geometry bytes and FF 03 two channel bytes. Channels then follow in a fixed order: a length
    // above zero brings a name, as 04 does for "wood", and zero brings three colour bytes, as for
    // the mirror. Environment and bump have no colour, so the last zero is just an empty name.
    const struct {
        std::string binary, text;
        // String maps need 1345, so the two map cases stand on either side of that version.
        int version = newest_version;
    } cases[] = {
        {hex("7E 85 01 FF 00 FF"),
         element("Color_RGB", {{"Mask", "0x00000085"}, {"Mask", "0x00000001"}, {"RGB", "1 0 1"}})},
        {hex("0B 01 C8") + raw(1.f, 2.f, 3.f),
         "\t<TKE_Color_By_Value>\r\n\t\t<Mask> \"0x00000001\" </Mask>\r\n\t\t<Space> \"200\" </Space>\r\n"
         "\t\t<Value> \"1 2 3\" </Value>\r\n\t\t</TKE_Color_By_Value>\r\n"},
        {hex("08 02 FE"), element("Color_By_Index", {{"Mask", "0x00000002"}, {"Index", "254"}})},
        {hex("09 02 FE FF"), element("Color_By_Index_16", {{"Mask", "0x00000002"}, {"Index", "65534"}})},
        {hex("0A 04") + raw(1.5f), element("Color_By_FIndex", {{"Mask", "0x00000004"}, {"Index", "1.500000"}})},
        {hex("0C 00") + raw(2) + hex("FF 00 00 00 FF FF"),
         element("Color_Map", {{"Format", "0"}, {"Length", "2"}, {"Values", "1 0 0 0 1 1"}}), 1344},
        {hex("0C 01") + raw(3) + "red", element("Color_Map", {{"Format", "1"}, {"Length", "3"}, {"Values", "red"}}),
         1345},
        {hex("22 01 01 00 00 FF 00"),
         element("Color",
                 {{"Mask", "0x00000001"}, {"Channels", "0x00000001"}, {"Length", "0"}, {"Diffuse_RGB", "0 1 0"}})},
        {hex("22 80 80 A0 01  FF 03  04") + "wood\1s" + hex("00 FF 00 00  01") + "t" + hex("00 00 00 FF") +
             raw(5.f, 6.f) + "\3sky" + hex("00"),
         element("Color", {{"Mask", "0x00000080"},
                           {"Extended_Mask", "0x00000080"},
                           {"Extended_Colors", "0x000000A0"},
                           {"Extended2", "0x00000001"},
                           {"Channels", "0x000000FF"},
                           {"Channels_Extended", "0x00000003"},
                           {"Length", "4"},
                           {"Diffuse_Name", "wood"},
                           {"Length", "1"},
                           {"Specular_Name", "s"},
                           {"Length", "0"},
                           {"Mirror_RGB", "1 0 0"},
                           {"Length", "1"},
                           {"Transmission_Name", "t"},
                           {"Length", "0"},
                           {"Emission_RGB", "0 0 1"},
                           {"Gloss", "5.000000"},
                           {"Index", "6.000000"},
                           {"Length", "3"},
                           {"Environment", "sky"},
                           {"Length", "0"},
                           {"Bump", ""}}),
         1550},
    };
    for (const auto& [binary, text, version] : cases) {
        SCOPED_TRACE(text);
        expect_forms(binary, text, version);
    }
}

TEST(Colors, MasksAnnounceTheirFurtherBytes) {
    TK_Color color;
    // Bits 0, 2 and 16 give 85 80 01: the second byte is empty but must be there to announce the
    // third. Diffuse and bump give the channel bytes 81 02 in the same way.
    color.SetGeometry(0x1'0005);
    color.SetChannelColor(TK_Color::Diffuse, 1, 0.5f, 0);
    color.SetChannelName(TK_Color::Bump, "b");
    const std::string bytes = written(color);
    EXPECT_EQ(bytes, hex("22 85 80 01  81 02  00 FF 7F 00  01 62"));
    // 0.5 becomes 127 of 255, as the fraction is dropped, and is read back as 0.498.
    EXPECT_THAT(read_one<TK_Color>(TKE_Color, bytes).diffuse.rgb, ElementsAre(1, testing::FloatEq(0.49803925f), 0));

    color.SetChannelName(TK_Color::Bump, nullptr);
    EXPECT_FALSE(color.has(TK_Color::Bump));
    color.geometry = 0x200'0001;
    // The announcing bits 7, 15 and 23 are part of the value after a copy, while bit 25 is gone.
    EXPECT_EQ(TK_Color(color).geometry, 0x80'8081);

    TK_Color_RGB rgb;
    rgb.geometry = Color_Text_Contrast;
    // Here the fourth byte survives: bit 24 together with the three announcing bits.
    EXPECT_EQ(read_one<TK_Color_RGB>(TKE_Color_RGB, written(rgb)).geometry, 0x180'8080);
}

TEST(Colors, ChannelsAreCutToTheirRange) {
    TK_Color_RGB color;
    // The cut must come before the conversion to a byte, because converting a float that is out of
    // range, or NaN, to an integer is undefined in C++.
    for (const auto& [value, byte] : {std::pair(1.2f, "FF"), {-0.2f, "00"}, {1e30f, "FF"}, {NAN, "00"}}) {
        color.rgb.fill(value);
        EXPECT_EQ(written(color), hex("7E 00") + hex(byte) + hex(byte) + hex(byte)) << value;
    }
}

TEST(Colors, ChannelsHaveSettersOfTheirOwn) {
    TK_Color color;
    // A channel holds either a colour or a name, and setting one replaces the other. Emission is
    // bit 10 of the first channel byte, which stays 90 throughout; a null environment name clears
    // its bit and turns 03 into 02.
    color.SetEmission(1, 0, 1);
    color.SetEnvironmentName("sky");
    color.SetBumpName("b");
    EXPECT_EQ(written(color), hex("22 00 90 03  00 FF 00 FF  03") + "sky\1b");
    color.SetEmissionName("e");
    color.SetEnvironmentName(nullptr);
    EXPECT_EQ(written(color), hex("22 00 90 02  01") + "e\1b");
    color.SetEmission(0, 1, 0);
    EXPECT_EQ(written(color), hex("22 00 90 02  00 00 FF 00  01") + "b");
}

TEST(Colors, OldTargetsLoseSimpleReflection) {
    TK_Color color;
    color.SetGeometry(Color_Simple_Reflection);
    EXPECT_EQ(written(color, Binary, 1550), hex("22 80 80 20 00"));
    EXPECT_EQ(written(color, Binary, 1549), "");
    // Writing for 1549 took the bit out of the object itself, so it has to be set again for the
    // next check.
    EXPECT_EQ(color.geometry, 0);
    color.SetGeometry(Color_Simple_Reflection | Color_Faces);
    // The faces remain, and the third mask byte is still written although it is now empty.
    EXPECT_EQ(written(color, Binary, 1549), hex("22 81 80 00 00"));
}

TEST(Colors, OnlyTheDiffuseNameMayBeLong) {
    const auto named = [](TK_Color::Which which, const std::string& name) {
        TK_Color color;
        color.geometry = Color_Faces;
        color.SetChannelName(which, name.c_str());
        return color;
    };
    // For the diffuse name FF is an escape, followed by the length in four bytes, so 254 is the
    // longest name with a plain length byte. For other channels FF is simply the length 255.
    const std::string name(255, 'n');
    EXPECT_EQ(written(named(TK_Color::Diffuse, name)), hex("22 01 01 FF") + raw(255) + name);
    EXPECT_EQ(written(named(TK_Color::Diffuse, name.substr(1))), hex("22 01 01 FE") + name.substr(1));
    EXPECT_EQ(written(named(TK_Color::Specular, name)), hex("22 01 02 FF") + name);
    // Both meanings of FF in one colour: a diffuse name of 256 characters, then a specular name of
    // 255.
    expect_stable(hex("22 01 03 FF") + raw(256) + name + "n\xFF" + name, Binary);
    expect_stable(written(named(TK_Color::Diffuse, name + name), Text), Text);

    const std::pair<TK_Color::Which, std::string> limited[] = {
        {TK_Color::Specular, "specular"},         {TK_Color::Mirror, "mirror"},
        {TK_Color::Transmission, "transmission"}, {TK_Color::Emission, "emission"},
        {TK_Color::Environment, "environment"},   {TK_Color::Bump, "bump"}};
    for (const auto& [which, word] : limited) {
        // One character more than a length byte can hold; both syntaxes must refuse it.
        TK_Color color = named(which, name + "n");
        for (const Syntax syntax : {Binary, Text}) {
            EXPECT_EQ(write_error(color, syntax), ">255 " + word + " texture not yet supported");
        }
    }

    // A comma in the diffuse name raises the needed version to 1450, but not when the target is
    // older than that.
    for (const auto& [target, needed] : {std::pair(1449, 0), {1450, 1450}}) {
        TK_Color layered = named(TK_Color::Diffuse, "oak,varnish");
        written(layered, Binary, target);
        EXPECT_EQ(layered.GetNeededVersion(), needed);
    }
}

TEST(Colors, AnIndexIsCutToItsOpcode) {
    TK_Color_By_Index color(TKE_Color_By_Index);
    color.index = 300;
    // 300 - 256 = 44, or 2C. The object is cut too, and even the text form, which still spells
    // 300, leaves 44 behind.
    EXPECT_EQ(written(color), hex("08 00 2C"));
    EXPECT_EQ(color.index, 44);
    color.index = 300;
    EXPECT_THAT(written(color, Text), HasSubstr("\"300\""));
    EXPECT_EQ(color.index, 44);

    TK_Color_By_Index other(TKE_Color);
    EXPECT_EQ(write_error(other), "");
}

TEST(Colors, MapsHaveBounds) {
    TK_Color_Map map;
    map.SetValues(65'536);
    // A mark in the last entry lets the comparison notice a map that loses its end.
    map.values.back() = 1;
    EXPECT_EQ(read_one<TK_Color_Map>(TKE_Color_Map, written(map)).values, map.values);
    // The text form refuses 257 entries, although binary has just taken 65,536.
    map.SetValues(257);
    EXPECT_EQ(write_error(map, Text), "bad Color Map length");
    map.format = TK_Color_Map::of_string;
    EXPECT_EQ(write_error(map, Text, 1344), "String Color Maps not supported in this file version");
    // The limit on entries does not hold for a string map, whose length counts characters.
    map.string.assign(300, 's');
    expect_forms(written(map), written(map, Text));

    // Setting values also leaves the string format: the map is written as format 0 with one black
    // entry, the same as after a reset.
    map.SetValues(1);
    EXPECT_EQ(written(map), hex("0C 00") + raw(1) + hex("00 00 00"));
    map.Reset();
    EXPECT_EQ(written(map), hex("0C 00") + raw(1) + hex("00 00 00"));

    EXPECT_EQ(read_error(hex("0C 00") + raw(65'537)), "bad Color Map length");
    EXPECT_EQ(read_error(hex("0C 01") + raw(-1)), "bad Color Map length");
    EXPECT_EQ(read_error(element("Color_Map", {{"Format", "0"}, {"Length", "257"}}), Text), "bad Color Map length");
    EXPECT_EQ(read_error(hex("0C 02")), "bad Color Map format");
    EXPECT_EQ(read_error(hex("22 01 01 FF") + raw(-1)), "");
}

}  // namespace
