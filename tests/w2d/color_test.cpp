/*
 * Checks how colors, color maps, backgrounds and contrast colors are written as text and binary,
 * read back, and refused when out of range. A color is either a value or an index, and an index
 * means something only together with a map. Writing therefore compares the color's map with the
 * one in the wanted rendition, and puts a changed map into the stream before an index that needs
 * it. The stream version matters as well, because it selects the default palette and the order of
 * the color bytes.
 */
#include "dwf/duzizu/drawables/polyline.h"
#include "tests/w2d/streams.h"

using namespace w2d_test;

namespace {

constexpr WT_Color_RGBA red(255, 0, 0), blue(0, 0, 255);

// The file and the entries are gone soon after the call, while the tests go on using the map, so
// the map has to own its colors.
WT_Color_Map map_of(const std::vector<WT_Color_RGBA>& entries) {
    WT_File file;
    return {static_cast<int32_t>(entries.size()), entries.data(), file};
}

TEST(Color, HasAFormForValuesAndForIndexes) {
    const WT_Color value(255, 1, 2, 128), indexed(5, WT_Color_Map());
    expect_round_trip(value, Binary, bytes("03 FF 01 02 80"));
    expect_round_trip(value, ASCII, "\r\n(Color 255,1,2,128)");
    expect_round_trip(indexed, Binary, bytes("'c' 05"));
    expect_round_trip(indexed, ASCII, "\r\nC 5");
}

TEST(Color, IsReadAgainstTheVersionAndTheCurrentMap) {
    // An index of -1 means the color is held as a value. Up to version 32 the bytes come with blue
    // first, so FF 00 00 reads as blue. Number 1 is red in the palette of version 37 and dark red
    // in that of 38. An index beyond its map keeps its number and shows as transparent black.
    const struct {
        std::string body;
        int version;
        WT_Color_RGBA rgba;
        int32_t index;
    } cases[] = {
        {bytes("03 FF 00 00 80"), 33, {255, 0, 0, 128}, -1},
        {bytes("03 FF 00 00 80"), 32, {0, 0, 255, 128}, -1},
        {"(Color 1)", 37, red, -1},
        {"(Color 1 (more))", 38, {128, 0, 0}, -1},
        {"(ColorMap 2 0,0,0,0 0,0,255,255)C 1", 601, blue, 1},
        {"(ColorMap 0)C 3", 601, {0, 0, 0, 0}, 3},
    };
    for (const auto& [body, version, rgba, index] : cases) {
        SCOPED_TRACE(body);
        Reader reader(stream(body, version));
        ASSERT_EQ(reader.result, WT_Result::End_Of_Drawing);
        EXPECT_EQ(reader.rendition().color().rgba(), rgba);
        EXPECT_EQ(reader.rendition().color().index(), index);
    }
}

TEST(Color, RefusesValuesOutOfRange) {
    // Each body has one thing wrong: a component or index outside its range, too few components,
    // or a map with too many, a negative number of, or missing entries. The two binary ones have
    // correct sizes but end in a parenthesis instead of a brace.
    for (const std::string& body : std::vector<std::string>{
             "C -1", "(Color 256)", "(Color -1)", "(Color 256,0,0,0)", "(Color 0,0,256,0)", "(Color 0,0,0,-1)",
             "(Color 0,0,0)", "(Background 256)", "(ContrastColor 5)", "(ColorMap 65536)", "(ColorMap -1)",
             "(ColorMap 65535 1,2,3,4)", bytes("'{' 08000000 0100 01 01020304 ')'"),
             bytes("'{' 07000000 8201 01020304 ')'")}) {
        EXPECT_EQ(outcome(body), WT_Result::Corrupt_Data) << body;
    }
    EXPECT_THROW(WT_Color(256, WT_Color_Map()), WT_Result);
}

TEST(Color, SearchesForAnIndexAsAsked) {
    // Red is entry 190 (BE) of the default palette, which the exact search finds, while the cube
    // search settles for 180 (B4). A search that fails, as for 254,0,0 with the exact one, falls
    // back to writing the value.
    const struct {
        WT_Color color;
        std::string expected;
    } cases[] = {
        {{red, WT_Color::Index_Search_None}, bytes("03 FF0000FF")},
        {{red, WT_Color::Index_Search_Cube_Exact}, bytes("03 FF0000FF")},
        {{0, 0, 0, WT_Color::Index_Search_Cube_Exact}, bytes("'c' 00")},
        {{red, WT_Color::Index_Search_Cube}, bytes("'c' B4")},
        {{red, WT_Color::Index_Search_Exact}, bytes("'c' BE")},
        {{254, 0, 0, WT_Color::Index_Search_Exact}, bytes("03 FE0000FF")},
        {{254, 0, 0, WT_Color::Index_Search_Nearest}, bytes("'c' BE")},
    };
    for (const auto& [color, expected] : cases) EXPECT_EQ(written(color, Binary), expected);

    Writer writer(Binary);
    // With indexes switched off the value is written, although the search would have found entry
    // 190.
    writer.options.allow_indexed_colors = false;
    EXPECT_EQ(WT_Color(red, WT_Color::Index_Search_Exact).serialize(writer), WT_Result::Success);
    EXPECT_EQ(writer.body(), bytes("03 FF0000FF"));
}

TEST(Color, AnIndexBeyondOneByteGoesOutAsItsValue) {
    for (Form form : {ASCII, Binary}) {
        Writer writer(form);
        // All entries are blue, so the value expected for index 299 in binary is 0,0,255. The map
        // itself is written first, which is why only the end of the body is compared.
        writer.wanted_rendition().color_map() = map_of(std::vector(300, blue));
        EXPECT_EQ(WT_Color(299, writer.wanted_rendition().color_map()).serialize(writer), WT_Result::Success);
        EXPECT_TRUE(writer.body().ends_with(form == ASCII ? "\r\nC 299" : bytes("03 0000FFFF")));
    }
}

TEST(Color, AChangedMapPrecedesTheIndex) {
    // Even when only the color is asked for, the map has to come along, since the index would
    // otherwise be looked up in the old one. The size 0C hex is 12: opcode 2, count 1, two entries
    // of 4, brace 1.
    for (uint32_t mask : {WT_Rendition::Color_Bit, WT_Rendition::All_Bits}) {
        Writer writer(Binary);
        WT_Rendition& wanted = writer.wanted_rendition();
        wanted.color_map() = map_of({red, blue});
        wanted.color().set(1, wanted.color_map());
        EXPECT_EQ(wanted.sync(writer, mask), WT_Result::Success);
        EXPECT_EQ(writer.body(), bytes("'{' 0C000000 0100 02 FF0000FF 0000FFFF '}c' 01"));
    }
}

TEST(Color, AnIndexOfAnotherMapGoesOutAsItsValue) {
    const WT_Logical_Point line[] = {{0, 0}, {1, 1}};
    for (Form form : {ASCII, Binary}) {
        Writer writer(form, 55);
        WT_Rendition& wanted = writer.wanted_rendition();
        wanted.color_map() = map_of({blue, red});
        wanted.color() = WT_Color(1, wanted.color_map());
        wanted.page_group().background = wanted.color();
        // The background is assigned as a plain field, so its changed bit is set along with it.
        wanted.page_group().changed |= WT_Rendition_Page_Group::Background_Bit;
        // Index 1 was red in the first map and is blue in this one. Writing the bare index would
        // change both colors, so they have to go out as values.
        wanted.color_map() = map_of({red, blue});
        EXPECT_EQ(WT_Polyline(2, line, false).serialize(writer), WT_Result::Success);
        Reader reader(writer.finish());
        EXPECT_EQ(reader.rendition().color().rgba(), red);
        EXPECT_EQ(reader.rendition().page_group().background.color().rgba(), red);
    }
}

TEST(Color, AnIndexThatIsSetAloneStandsForTheEntry) {
    WT_Color color;
    color.set_index(5);
    EXPECT_EQ(written(color, ASCII), "\r\nC 5");
}

TEST(ColorMap, DefaultPalettesFollowTheVersion) {
    // Version 38 is the first with the current palette and 37 the last with the older one. The
    // entries below are samples, and entry 255 is white in both.
    const WT_Color_Map current(38), legacy(37);
    const struct {
        int32_t index;
        WT_Color_RGBA current, legacy;
    } entries[] = {
        {9, {0xA6, 0xCA, 0xF0}, {0xDC, 0xDC, 0xDC}},   {11, {0x00, 0x00, 0x33}, {0xFF, 0x7F, 0x7F}},
        {46, {0x33, 0x00, 0x00}, {0x95, 0x70, 0x00}},  {180, {0xCC, 0xCC, 0x66}, {0x3F, 0x00, 0xFF}},
        {229, {0x28, 0x28, 0x28}, {0x72, 0x39, 0x64}}, {246, {0xFF, 0xFB, 0xF0}, {0x95, 0x00, 0x25}},
        {255, {0xFF, 0xFF, 0xFF}, {0xFF, 0xFF, 0xFF}},
    };
    for (const auto& entry : entries) {
        EXPECT_EQ(current[entry.index], entry.current) << entry.index;
        EXPECT_EQ(legacy[entry.index], entry.legacy) << entry.index;
    }
    EXPECT_FALSE(current == legacy);
}

TEST(ColorMap, AnOldTargetIsToldThePaletteThatItsReadersLack) {
    Writer writer(Binary, 37);
    // Entry 1 is 128,0,0 in the default map but red in the palette of version 37, so the writer
    // has to send the map before the index.
    EXPECT_EQ(WT_Color(1, WT_Color_Map()).serialize(writer), WT_Result::Success);
    EXPECT_EQ(Reader(writer.finish()).first<WT_Color>().rgba(), WT_Color_RGBA(128, 0, 0));
}

TEST(ColorMap, IsWrittenInAFormThatHoldsItsSize) {
    const uint8_t triples[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
    WT_File file;
    // Triples have no alpha, so each entry gets 255. Text puts four entries on a line.
    expect_round_trip(WT_Color_Map(5, triples, file), ASCII,
                      "\r\n(ColorMap 5\r\n\t1,2,3,255 4,5,6,255 7,8,9,255 10,11,12,255\r\n\t13,14,15,255)");

    // The count has one byte, in which 0 stands for 256. The size 0404 hex is 1028: opcode 2,
    // count 1, 256 entries of 4 and brace 1. An empty map cannot use that 0 and is written as text
    // even in binary.
    std::string full = bytes("'{' 04040000 0100 00");
    for (int i = 0; i < 256; ++i) full += bytes("FF0000FF");
    expect_round_trip(map_of(std::vector(256, red)), Binary, full + "}");

    expect_round_trip(map_of({}), Binary, "(ColorMap 0)");
    const WT_Color_Map large = map_of(std::vector(257, red));
    EXPECT_TRUE(Reader(stream(written(large, Binary))).first<WT_Color_Map>() == large);

    Writer writer(ASCII);
    EXPECT_EQ(map_of(std::vector(65'536, red)).serialize(writer), WT_Result::Usage_Error);
    EXPECT_EQ(writer.body(), "");
}

TEST(ColorMap, SearchesPreferTheOwnIndexThenTheLowest) {
    // Red stands at 1 and 3: a plain search gives the lower, a color that already carries index 3
    // keeps it. 20 is 10 away from both 10 and 30, so the lower index wins, while 21 is closer to
    // 30.
    const WT_Color_Map map = map_of({{10, 0, 0}, red, {30, 0, 0}, red});
    EXPECT_EQ(map.exact_index(red), 1);
    EXPECT_EQ(map.exact_index(WT_Color(3, map)), 3);
    EXPECT_EQ(map.exact_index(WT_Color_RGBA(255, 0, 0, 254)), -1);
    EXPECT_EQ(map.nearest_index(WT_Color(20, 0, 0)), 0);
    EXPECT_EQ(map.nearest_index(WT_Color(21, 0, 0)), 2);
    EXPECT_EQ(map_of({}).nearest_index(red), -1);

    std::vector entries(256, blue);
    entries.push_back(red);
    // Red sits at index 256, which does not fit in one byte. The nearest search looks only at the
    // first 256 entries and settles for blue at 0.
    EXPECT_EQ(map_of(entries).nearest_index(red), 0);
}

TEST(ColorMap, GivesTheOldestStreamsTheirBackground) {
    const auto background = [](std::string_view body, int version) {
        Reader reader(stream(body, version));
        EXPECT_EQ(reader.result, WT_Result::End_Of_Drawing);
        return reader.rendition().page_group().background.color().rgba();
    };
    // Up to version 24 the first entry of a map also serves as the background, and from 25 on the
    // background stays black. An empty map has no first entry, so a background set before it
    // remains.
    EXPECT_EQ(background("(ColorMap 1 255,0,0,255)", 24), red);
    EXPECT_EQ(background("(ColorMap 1 255,0,0,255)", 25), WT_Color_RGBA(0, 0, 0));
    EXPECT_EQ(background("(Background 0,0,255,255)(ColorMap 0)", 24), blue);
}

TEST(Background, IsTextBelowVersion600AndAbsentFromThere) {
    const WT_Background value(WT_Color(1, 2, 3)), indexed(WT_Color(7, WT_Color_Map()));
    expect_round_trip(value, Binary, "(Background 1,2,3,255)", 42);
    expect_round_trip(indexed, ASCII, "\r\n(Background 7)", 42);
    EXPECT_EQ(written(value, ASCII, 600), "");

    Writer writer(Binary, 42);
    // Without indexes, entry 7 of the default palette goes out as its value, 192,192,192.
    writer.options.allow_indexed_colors = false;
    EXPECT_EQ(indexed.serialize(writer), WT_Result::Success);
    EXPECT_EQ(writer.body(), "(Background 192,192,192,255)");
}

TEST(ContrastColor, HasBothForms) {
    expect_round_trip(WT_Contrast_Color(1, 2, 3, 4), Binary, bytes("'{' 07000000 8201 01020304 '}'"));
    expect_round_trip(WT_Contrast_Color(1, 2, 3, 4), ASCII, "\r\n(ContrastColor 1,2,3,4)");
}

}  // namespace
