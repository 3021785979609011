// The opcodes that frame a stream and build its tree.

#include "dwf/w3dtk/structure/bounding.h"
#include "dwf/w3dtk/structure/dictionary.h"
#include "dwf/w3dtk/structure/segments.h"
#include "dwf/w3dtk/structure/stream_control.h"
#include "tests/w3d/streams.h"

using namespace w3d;
using namespace w3d::test;
using testing::ElementsAre;

namespace {

TEST(Structure, BothFormsAsSpelt) {
    // A matrix travels as twelve of its sixteen numbers, three from each row, which is why the
    // tags count 0, 4, 8, 12.
    const std::string rows = raw(1.f, 2.f, 3.f, 4.f, 5.f, 6.f, 7.f, 8.f, 9.f, 10.f, 11.f, 1e-7f);
    // A string's end is given by its length and not by a quote or a zero, so 22 00 0A can stand
    // inside one. With length 0, opcode 28 has no String field in text, whereas 3C has an empty
    // one. Bounding type 1 brings four numbers and type 0 six.
    const struct {
        std::string binary, text;
    } cases[] = {
        {hex("3B 3B 20 48 53 46 20 56 31 35 2E 35 35 20 0A 49 00 00 00 00"),
         "\t<TKE_Comment>; HSF V15.55 \t</TKE_Comment>\r\n" + element("File_Info", {{"Flags", "0x00000000"}})},
        {hex("28 01 61 29"),
         element("Open_Segment", {{"Length", "1"}, {"String", "a"}}) + "\t<TKE_Close_Segment/>\r\n"},
        {hex("28 00"), element("Open_Segment", {{"Length", "0"}})},
        {hex("28 03 22 00 0A"), element("Open_Segment", {{"Length", "3"}, {"String", hex("22 00 0A")}})},
        {"s" + raw(-7), element("Reopen_Segment", {{"Index", "-7"}})},
        {hex("3C 01 78"), element("Include_Segment", {{"Length", "1"}, {"String", "x"}})},
        {hex("7B 00 01 78 01 63"), element("Style_Segment", {{"Has_Condition_Length_Flag", "0"},
                                                             {"Length", "1"},
                                                             {"String", "x"},
                                                             {"Condition_Length", "1"},
                                                             {"Condition", "c"}})},
        {hex("3C 00 00 00"), element("Include_Segment", {{"Length", "0"}, {"String", ""}})},
        {"r" + raw(5) + hex("00"), element("Reference", {{"Index", "5"}, {"Condition_Length", "0"}})},
        {"r" + raw(5) + "\1c", element("Reference", {{"Index", "5"}, {"Condition_Length", "1"}, {"Condition", "c"}})},
        {"&" + raw(1, 2, 3, 4) + "\xC8" + rows, element("Repeat_Object", {{"From_Index", "1"},
                                                                          {"From_Variant", "2"},
                                                                          {"To_Index", "3"},
                                                                          {"To_Variant", "4"},
                                                                          {"Options", "200"},
                                                                          {"Matrix_0", "1 2 3"},
                                                                          {"Matrix_4", "4 5 6"},
                                                                          {"Matrix_8", "7 8 9"},
                                                                          {"Matrix_12", "10 11 1e-07"}})},
        {"0" + raw(1) + "K" + raw(2),
         element("Priority", {{"Value", "1"}}) + element("Renumber_Key_Global", {{"Value", "2"}})},
        {"\x7F" + raw(9), element("Delete_Object", {{"Index", "9"}})},
        {hex("3A 39 00 71 01"),
         "\t<TKE_Geometry_Attibutes/>\r\n\t<TKE_Close_GeoAttributes/>\r\n\t<TKE_Termination/>\r\n\t<TKE_Tag/>\r\n"
         "\t<TKE_Pause/>\r\n"},
        {"_" + raw(10, 20), element("Dictionary_Locater", {{"Size", "10"}, {"Offset", "20"}})},
        {"b\1" + raw(1.f, 2.f, 3.f, 0.1234567f), element("Bounding", {{"Type", "1"}, {"Values", "1 2 3 0.123456702"}})},
        {hex("42 00") + raw(0.f, 0.f, 0.f, 1.f, 2.5f, 3.f),
         element("Bounding_Info", {{"Type", "0"}, {"Values", "0 0 0 1 2.5 3"}})},
        {hex("19 02 29 00 FF"),
         "\t<TKE_LOD>\r\n\t\t<LOD_Level> \"2\" "
         "</LOD_Level>\r\n\t\t\t<TKE_Close_Segment/>\r\n\t\t\t<TKE_Termination/>\r\n"
         "\t\t<LOD_Escape> \"255\" </LOD_Escape>\r\n\t</TKE_LOD>\r\n"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        expect_forms(c.binary, c.text);
    }
}

// Pieces of three bytes make the header span several buffers. The header writes the version
// comment and File_Info, and in text it also opens HSX, which the terminator closes.
TEST(Structure, ShortestStream) {
    for (const Syntax syntax : {Binary, Text}) {
        Writer writer(syntax, newest_version, 3);
        ASSERT_EQ(writer.put(TK_Header()), TK_Ok);
        ASSERT_EQ(writer.put(TK_Terminator()), TK_Ok);
        EXPECT_EQ(writer.bytes(), syntax == Binary
                                      ? hex("3B 3B 20 48 53 46 20 56 31 35 2E 35 35 20 0A 49 00 00 00 00 00")
                                      : "<HSX>\r\n\t<TKE_Comment>; HSF V15.55 \t</TKE_Comment>\r\n" +
                                            element("File_Info", {{"Flags", "0x00000000"}}) +
                                            "\t<TKE_Termination/>\r\n</HSX>\r\n");
        Toolkit reader(syntax, 0);
        EXPECT_EQ(reader.parse(writer.bytes()), TK_Done);
        EXPECT_EQ(reader.state.file_version, 1555);
    }
}

// In text the terminator of the document also closes HSX. A termination that ends a group of
// geometry attributes, or follows its close, is spelt the same but must leave HSX open, or the
// rest of the document would come after its end.
TEST(Structure, AGroupOfGeometryAttributesLeavesTheDocumentItsEnd) {
    const std::vector<std::vector<uint8_t>> groups = {
        {TKE_Geometry_Attributes, TKE_Termination},
        {TKE_Geometry_Attributes, TKE_Close_Geometry_Attributes},
        {TKE_Geometry_Attributes, TKE_Close_Geometry_Attributes, TKE_Tag},
        {TKE_Open_Segment, TKE_Geometry_Attributes, TKE_Close_Geometry_Attributes, TKE_Close_Segment},
        {TKE_Open_Segment, TKE_Geometry_Attributes, TKE_Close_Geometry_Attributes, TKE_Termination, TKE_Close_Segment}};
    for (const auto& group : groups) {
        Writer writer(Text);
        writer.put(TK_Header());
        for (const uint8_t opcode : group) writer.put(writer.GetOpcodeHandler(opcode));
        writer.put(TK_Terminator());
        EXPECT_THAT(writer.bytes(), testing::EndsWith("\t<TKE_Termination/>\r\n</HSX>\r\n"));
        // The closing tag and its line break are 8 bytes, so finding its first occurrence at size
        // - 8 proves that no earlier one was written.
        EXPECT_EQ(writer.bytes().find("</HSX>"), writer.bytes().size() - 8);
        EXPECT_EQ(Toolkit(Text).parse(writer.bytes()), TK_Done);
    }
}

// The first comment has to carry the mark and a version with a blank behind it: V15.55 directly
// before the newline is an error, V15.55 and a blank is read. Once the header is through, a
// comment such as ;hello is accepted.
TEST(Structure, OnlyTheFirstCommentIsAHeader) {
    EXPECT_EQ(read_error(";hello\n"), "file does not appear to be HSF format");
    EXPECT_EQ(read_error(";; HSF V15.55\n"), "error reading version number");
    EXPECT_EQ(read_error("<hsx>\r\n;; HSF V1x \r\n", Text), "error reading version number");
    EXPECT_EQ(Toolkit().parse(";; HSF V15.55 \n;hello\n" + hex("00")), TK_Done);
    EXPECT_EQ(Toolkit().parse(";; HSF V99999999999999999999 \n"), TK_VersionTooNew);
}

TEST(Structure, CommentStaysOneLine) {
    EXPECT_EQ(written(TK_Comment("a\n")), ";a\n");
    // In binary a newline ends the comment, so one inside the text becomes a blank; what followed
    // it would otherwise be read as opcodes.
    EXPECT_EQ(written(TK_Comment("a\nb")), ";a b\n");
}

// At version 104 a 0 in the stream means that the flag is set, at 105 that it is clear. Writing
// for 104 inverts it again, so the stream comes out with the same 0.
TEST(Structure, EarliestStreamsInvertTheDictionaryFlag) {
    EXPECT_EQ(read_one<TK_File_Info>(TKE_File_Info, "I" + raw(0), Binary, 104).flags, Write_Dictionary);
    EXPECT_EQ(read_one<TK_File_Info>(TKE_File_Info, "I" + raw(0), Binary, 105).flags, 0u);
    expect_stable("I" + raw(0), Binary, 104);
}

TEST(Structure, OldTargetsLeaveOutWhatTheyCannotHold) {
    TK_Referenced_Segment include(TKE_Include_Segment);
    include.SetSegment("x");
    include.SetCondition("c");
    // At 1149 the condition is dropped and the short form of length and name is written. At 1150 a
    // leading 00 tells that a condition length follows the name.
    EXPECT_EQ(written(include, Binary, 1149), hex("3C 01 78"));
    EXPECT_EQ(include.GetNeededVersion(), 0);
    EXPECT_EQ(written(include, Binary, 1150), hex("3C 00 01 78 01 63"));
    EXPECT_EQ(include.GetNeededVersion(), 1150);
    include.name.clear();
    // Without a name the short form would begin with length 0, the same byte that opens the long
    // form, so the write has to fail.
    write_error(include, Binary, 1149);

    // Leaving an object out still counts as success: `written` expects TK_Ok and gets no bytes.
    // Text takes the reference at 1519, where binary does not.
    EXPECT_EQ(written(TK_Reference(), Binary, 1519), "");
    EXPECT_NE(written(TK_Reference(), Text, 1519), "");
    EXPECT_NE(written(TK_Reference(), Binary, 1520), "");
}

TEST(Structure, LongNameIsRefusedInBinaryOnly) {
    TK_Open_Segment open;
    open.name.assign(256, 'n');
    write_error(open);
    expect_stable(written(open, Text), Text);
}

// The fourth column is not written, and reading fills it with 0 0 0 1 whatever the sender had
// there, here nines.
TEST(Structure, InstanceGetsItsLastColumn) {
    const std::array<float, 16> nines = {9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9};
    EXPECT_THAT(read_one<TK_Instance>(TKE_Repeat_Object, written(TK_Instance(0, 0, 0, 0, 0, nines.data()))).matrix,
                ElementsAre(9, 9, 9, 0, 9, 9, 9, 0, 9, 9, 9, 0, 9, 9, 9, 1));
}

TEST(Structure, InstanceOfAnImpossibleVariantIsRefused) {
    Writer writer;
    writer.SetLastKey(1);
    EXPECT_EQ(writer.put(TK_Instance(0, 0, 0, 8, 0, nullptr)), TK_Error);
    EXPECT_EQ(writer.bytes(), "");
}

// Type 1 is a centre and a radius: 1 2 3 with radius 1 gives the box from 0 1 2 to 2 3 4. The
// lowercase opcode has the same layout but leaves the scene bounds unset.
TEST(Structure, BoundingInfoSetsTheSceneBounds) {
    Toolkit reader;
    reader.parse("b\1" + raw(9.f, 9.f, 9.f, 9.f));
    EXPECT_FALSE(reader.GetSceneBounds());
    reader.parse("B\1" + raw(1.f, 2.f, 3.f, 1.f));
    EXPECT_THAT(*reader.GetSceneBounds(), ElementsAre(0, 1, 2, 2, 3, 4));
}

TEST(Structure, LevelsAreReadBackToFront) {
    // 19 opens the object and 01 is the level that comes first, so `levels` needs two entries, 0
    // and 1. The level holds an open segment named a and its close, 00 ends it, and FF in place of
    // a next level ends the object. Within the level, too, the last object read stands first.
    const std::string stream = hex("19 01 28 01 61 29 00 FF");
    const auto lod = read_one<TK_LOD>(TKE_LOD, stream);
    ASSERT_EQ(lod.levels.size(), 2u);
    ASSERT_EQ(lod.levels[1].size(), 2u);
    EXPECT_EQ(lod.levels[1][0]->Opcode(), TKE_Close_Segment);

    EXPECT_EQ(Toolkit().parse(stream), TK_Error);
    EXPECT_EQ(read_error(hex("19 00 71")), "BBaseOpcodeHandler clone failed during TK_LOD::Read");
    EXPECT_EQ(converted(stream, Binary, Binary, 906), "");
}

TEST(Structure, NestingAndNestedObjectsAreBounded) {
    std::string deep;
    // 19 00 starts an object whose level 0 begins with the next 19 00, so without a limit the
    // depth would grow with the length of the input.
    for (int i = 0; i < 100'000; ++i) deep += hex("19 00");
    EXPECT_EQ(read_error(deep), "nested too deeply");
    // Here the depth is one, but a level of a million close segments, 29 being the closing
    // bracket, must meet a limit on size.
    EXPECT_EQ(read_error(hex("19 00") + std::string(1'000'000, ')')), "opcode too large");
}

// Key 7 has index 0, the variants 0 and 2, and a bounding if asked.
void place_key(BStreamFileToolkit& toolkit, bool bounded) {
    const Box box = {0, 0, 0, 1, 2, 3};
    toolkit.AssignIndex(7);
    toolkit.keys.AddKeyVariant(7, 0, 100, 10);
    toolkit.keys.AddKeyVariant(7, 2, 300, 30);
    toolkit.keys.AddKeyVariant(7, 3, 0, 40);
    if (bounded) toolkit.keys.SetKeyBounding(7, box.data());
    toolkit.NotePause(55);
}

TEST(Dictionary, FormatFollowsTheTarget) {
    // One entry: index 0, variant bits 5 for variants 0 and 2, then the offset and length of each,
    // and 00 since there is no bounding. Variant 3, placed with offset 0, does not appear.
    const std::string entry = raw(1, 0) + "\5" + raw(100, 10, 300, 30) + hex("00");
    const struct {
        int version, format;
        std::string expected;
    } cases[] = {
        {1154, 3, hex("44 02 01 00") + raw(55) + entry + raw(0)},
        {710, 1, hex("44 01") + entry + raw(55, 0)},
        {709, 1, hex("44 00") + raw(1, 0) + "\5" + raw(100, 300, 0)},
    };
    for (const auto& c : cases) {
        Writer writer(Binary, c.version);
        // The option is a wish that the target limits: 3 asked for version 1154 comes out as 2,
        // and 1 for 709 as 0, which also loses the lengths 10 and 30 and the pause 55.
        writer.options.dictionary_format = c.format;
        place_key(writer, false);
        ASSERT_EQ(writer.put(TK_Dictionary()), TK_Ok);
        EXPECT_EQ(writer.bytes(), c.expected) << c.version;
    }
}

TEST(Dictionary, ComesBackInEveryFormat) {
    for (const Syntax syntax : {Binary, Text}) {
        for (int format = 0; format <= 3; ++format) {
            SCOPED_TRACE(testing::Message() << "syntax " << syntax << ", format " << format);
            Writer writer(syntax, newest_version, 5);
            writer.options.dictionary_format = format;
            place_key(writer, true);
            writer.put(TK_Close_Segment());
            const int offset = int(writer.bytes().size());
            ASSERT_EQ(writer.put(TK_Dictionary()), TK_Ok);
            writer.put(TK_Terminator());

            Toolkit reader(syntax);
            // Entries name an index and not a key. The key -3 takes index 0 here as 7 did in the
            // writer, so it receives what was stored for 7.
            reader.AssignIndex(-3);
            ASSERT_EQ(reader.parse(writer.bytes(), 1), TK_Done) << reader.message;
            int place = 0, length = 0, index = -1;
            ASSERT_EQ(reader.keys.GetKeyVariant(-3, 2, place, length, index), TK_Ok);
            // Format 0 keeps offsets alone, so the length reads as 0, and there is neither a
            // bounding nor a pause.
            EXPECT_EQ(std::tuple(place, length, index), std::tuple(300, format > 0 ? 30 : 0, 0));
            Box box{};
            EXPECT_EQ(reader.keys.GetKeyBounding(-3, box.data()), format > 0 ? TK_Ok : TK_NotFound);
            EXPECT_EQ(box[5], format > 0 ? 3 : 0);
            EXPECT_EQ(reader.state.pause_offsets, format > 0 ? std::vector{55} : std::vector<int>{});
            EXPECT_EQ(reader.state.dictionary_offset, offset);
        }
    }
}

TEST(Dictionary, EntriesGoByIndexAndUnknownOnesAreDropped) {
    const auto entry = [](int index, int offset) { return raw(index) + "\1" + raw(offset); };
    Toolkit reader;
    // Two tags, 71, use up the indices 0 and 1. Of the four entries, those for 2 and -5 have no
    // object and are dropped without failing the read.
    ASSERT_EQ(reader.parse(hex("71 71 44 00") + raw(4) + entry(0, 11) + entry(1, 22) + entry(2, 33) + entry(-5, 44) +
                           raw(0) + hex("00")),
              TK_Done);
    EXPECT_EQ(reader.keys.record(0)->variants[0].offset, 11);
    EXPECT_EQ(reader.keys.record(1)->variants[0].offset, 22);
    EXPECT_EQ(reader.keys.record(2), nullptr);

    read_error(hex("44 04"));
    read_error(element("Dictionary", {{"Format", "0"}, {"Count", "1"}, {"PlaceHolder", "3"}}), Text);
}

TEST(TextForm, IsLenientInElementsAndStrictInFields) {
    EXPECT_EQ(Toolkit(Text).parse("<hsx>\n<tke_close_SEGMENT/>\n<TKE_<Streaming_Mode>>\n</Hsx>", 1), TK_Done);
    EXPECT_EQ(read_error("<Shell>", Text), " error, expected <OPCODE\n");
    EXPECT_EQ(read_error("<TKE_Nothing>", Text), "unknown element <TKE_Nothing>");
    EXPECT_EQ(read_error("<" + std::string(5000, 'x'), Text), "tag or number too long");
    // Tags of fields are matched with their case, unlike the element names above.
    EXPECT_EQ(read_error(element("Priority", {{"value", "1"}}), Text), "expected Value not found");
    EXPECT_EQ(read_error(element("Priority", {{"Value", "1 2"}}), Text), "expected Value not found");
    EXPECT_EQ(read_error(element("Priority", {{"Value", "x"}}), Text), "");
    EXPECT_EQ(read_error(element("File_Info", {{"Flags", "12"}}), Text), "");
    EXPECT_EQ(read_error(element("Open_Segment", {{"Length", "1"}, {"String", "ab"}}), Text), "expected \"  not found");
    EXPECT_EQ(read_error(element("Include_Segment", {{"Size", "1"}}), Text),
              "TK_Referenced_Segment::expected Has_Condition_Length_Flag: or Length");
    // 4294967297 is one more than 32 bits hold twice over the sign: cut to 32 bits it would be 1
    // and fit the string, so the number must be refused before it is narrowed. The others are
    // negative or beyond an int.
    for (const char* length : {"-1", "2147483648", "4294967297", "99999999999999999999"}) {
        read_error(element("Open_Segment", {{"Length", length}, {"String", "a"}}), Text);
    }
}

TEST(TextForm, FloatsReadBackExactly) {
    const auto single = [](float value) {
        std::string text;
        FormatFloat(text, value, true);
        return text;
    };
    EXPECT_EQ(single(1.5f), "1.500000");
    EXPECT_EQ(single(1e-7f), "1.00000001e-07");
    EXPECT_EQ(ParseFloat(single(-3.4e38f)), -3.4e38f);
    EXPECT_EQ(ParseFloat("+1e-007"), 1e-7f);
    // A value too small for a float becomes 0 and is no error, while text without a digit gives no
    // value.
    EXPECT_EQ(ParseFloat("1e-60"), 0.f);
    EXPECT_EQ(ParseFloat("."), std::nullopt);
}

}  // namespace
