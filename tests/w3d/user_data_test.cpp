// What a stream only carries, and what it refers to.

#include "dwf/w3dtk/attributes/user_data.h"

#include <filesystem>

#include "dwf/w3dtk/attributes/references.h"
#include "tests/support/scratch.h"
#include "tests/w3d/streams.h"

using namespace w3d;
using namespace w3d::test;
using testing::ElementsAre;
using testing::Pair;
using testing::StartsWith;

namespace {

// Each row pairs the bytes of one opcode with its text. The rows also fix what depends on content:
// a Conditional of length 0 has no String line, while an empty External_Reference still has one,
// and a User_Index with count 0 drops its Values.
TEST(UserData, BothFormsAsSpelt) {
    const std::string text_254(254, 't');
    const struct {
        std::string binary, text;
    } cases[] = {
        {hex("07 02 00") + "go", element("Callback", {{"Length", "2"}, {"String", "go"}})},
        {hex("3F 00"), element("Conditional", {{"Length", "0"}})},
        {"?\1c", element("Conditional", {{"Length", "1"}, {"String", "c"}})},
        {hex("55 03 00") + "a=b", element("User_Options", {{"Length", "3"}, {"String", "a=b"}})},
        {hex("16 02 00 41 00 FF FF"),
         "\t<TKE_Unicode_Options>\r\n\t\t<Length> \"2\" </Length>\r\n\t\t<String> \"65 65535\" </String>\r\n"
         "\t\t</TKE_Unicode_Options>\r\n"},
        {"n" + raw(0), element("User_Index", {{"Count", "0"}, {"Indices", ""}})},
        {"n" + raw(2, 1, 2, -3, 4),
         element("User_Index", {{"Count", "2"}, {"Indices", "1 2"}, {"Values", "-3"}, {"Values", "4"}})},
        {"v" + raw(-7), element("User_Value", {{"Value", "-7"}})},
        {"[" + raw(3) + hex("01 00 02 5D"),
         element("Start_User_Data", {{"Size", "3"}, {"Data", hex("01 00 02")}, {"Stop_User_Data", "93"}})},
        {"\x18" + raw(4) + "<a/>", element("XML", {{"Size", "4"}, {"Data", "<a/>"}})},
        {hex("12 00"), element("External_Reference", {{"Length", "0"}, {"String", ""}})},
        {hex("15 FE FE 00") + text_254,
         element("URL", {{"Length", "254"}, {"Real_Length", "254"}, {"String", text_254}})},
        {"\xE0\1i" + raw(2, 3) + "\x18",
         "\t<TKE_W3D_Image>\r\n\t<Name_Length> \"1\" </Name_Length>\r\n\t<Name> \"i\" </Name>\r\n"
         "\t<Width> \"2\" </Width>\r\n\t<Height> \"3\" </Height>\r\n\t<Bits_Per_Pixel> \"24\" </Bits_Per_Pixel>\r\n"
         "\t</TKE_W3D_Image>\r\n"},
        {hex("E0 00") + raw(2, 3) + "\x18",
         "\t<TKE_W3D_Image>\r\n\t<Width> \"2\" </Width>\r\n\t<Height> \"3\" </Height>\r\n"
         "\t<Bits_Per_Pixel> \"24\" </Bits_Per_Pixel>\r\n\t</TKE_W3D_Image>\r\n"},
    };
    for (const auto& [binary, text] : cases) {
        SCOPED_TRACE(text);
        expect_forms(binary, text);
    }
}

// Two ways of escaping a length meet here. Opcode 3F counts up to 253 in one byte, then uses FE
// with 16 bits, then FF with 32 bits. Opcodes 55 and 16 start with 16 bits and keep FF FF as the
// mark for a 32-bit length, so exactly 65535 already needs the long form. Opcode 07 has no mark,
// and FF FF is simply its largest length. The bytes of opcode 16 are doubled because it counts
// two-byte units.
TEST(UserData, LongLengths) {
    const struct {
        std::string head;
        size_t bytes;
    } cases[] = {
        {hex("3F FD"), 253},
        {hex("3F FE FE 00"), 254},
        {hex("3F FE FF FF"), 65'535},
        {hex("3F FF 00 00 01 00"), 65'536},
        {hex("07 FF FF"), 65'535},
        {hex("55 FE FF"), 65'534},
        {hex("55 FF FF") + raw(65'535), 65'535},
        {hex("55 FF FF") + raw(70'000), 70'000},
        {hex("16 FF FF") + raw(65'535), 2 * 65'535},
    };
    for (const auto& [head, bytes] : cases) {
        const std::string stream = head + std::string(bytes, 'x');
        // Compared inside EXPECT_TRUE so that a failure prints the byte count and not two strings
        // of up to 131,000 characters.
        EXPECT_TRUE(converted(converted(stream, Binary, Text), Text, Binary) == stream) << bytes;
    }

    TK_Unicode_Options unicode;
    unicode.SetOptions(std::u16string(70'000, u'x'));
    EXPECT_THAT(written(unicode, Text), StartsWith("\t<TKE_Unicode_Options>\r\n\t\t<Length> \"65535\" </Length>\r\n"
                                                   "\t\t<Real_Length> \"70000\" </Real_Length>\r\n"));
    TK_Callback callback;
    // One more than 16 bits can hold. This opcode has no longer form, so writing has to fail
    // instead of cutting the text.
    callback.string.resize(65'536);
    write_error(callback);
}

TEST(UserData, BadCountsAndEndings) {
    // The heads end just where a signed 32-bit length is due, so -1 and INT32_MIN must be refused
    // before they turn into a size.
    for (const char* head : {"3F FF", "55 FF FF", "16 FF FF", "5B", "18", "12 FF", "15 FF"}) {
        for (const int32_t length : {-1, INT32_MIN}) read_error(hex(head) + raw(length));
    }
    EXPECT_EQ(read_error("n" + raw(16'777'217)), "bad User Index count");
    EXPECT_EQ(read_error(element("User_Index", {{"Count", "16777217"}}), Text), "bad User Index count");
    // One byte of data was promised, so the b stands where the closing 5D belongs.
    read_error("[" + raw(1) + "ab");

    TK_User_Index index;
    index.SetIndices(2);
    // Makes the two arrays differ in length, which the writer has to notice because one count
    // speaks for both.
    index.values.pop_back();
    write_error(index);
    write_error(index, Text);
}

TEST(UserData, NothingForEmptyTextsOrOlderTargets) {
    EXPECT_EQ(written(TK_Callback()) + written(TK_User_Options()) + written(TK_Unicode_Options()), "");
    const auto expect_since = [](BBaseOpcodeHandler&& handler, int version) {
        EXPECT_EQ(written(handler, Binary, version - 1), "");
        EXPECT_NE(written(handler, Binary, version), "");
    };
    TK_Unicode_Options unicode;
    // Needs a character, because an empty text writes nothing, as checked above, and the second
    // check of expect_since would fail.
    unicode.SetOptions(u"x");
    expect_since(std::move(unicode), 905);
    expect_since(TK_Conditions(), 1150);
    expect_since(TK_XML(), 705);
    expect_since(TK_External_Reference(), 805);
    expect_since(TK_URL(), 805);
}

TEST(UserData, AttachedHandlersFollowTheOptions) {
    TK_XML xml;
    xml.data = "x";
    TK_User_Options options;
    options.attached[1] = &xml;
    EXPECT_EQ(written(options, Text), written(xml, Text));
    options.string = "o";
    expect_forms(written(options), written(options, Text));
    EXPECT_EQ(written(options), hex("55 01 00") + "o" + written(xml));
    options.Reset();
    // Reset reaches through to the attached handler and clears its data. An empty TK_XML still
    // writes bytes, so the empty output that follows shows that the attachment itself is gone as
    // well.
    EXPECT_EQ(xml.data, "");
    EXPECT_EQ(written(options), "");
}

TEST(UserData, DataIsNoObjectButAnImageIs) {
    Writer writer;
    writer.options.write_flags = Write_Tag_Everything;
    writer.SetLastKey(5);
    writer.put(TK_User_Data());
    writer.put(TK_XML());
    EXPECT_EQ(writer.state.object_count, 0);
    const std::string data = writer.bytes();
    writer.put(W3D_Image());
    // The image's own bytes are an empty name, two zero sizes and a depth of 00. The 71 behind
    // them is there because an image is tagged.
    EXPECT_EQ(writer.bytes(), data + hex("E0 00") + raw(0, 0) + hex("00 71"));

    Toolkit reader;
    reader.options.read_flags = Read_Strict;
    reader.SetLastKey(5);
    EXPECT_EQ(reader.parse(data + "\x12\1a"), TK_NeedMoreData);
    EXPECT_THAT(reader.GetLastKeys(), ElementsAre(5));
}

std::string reference(const std::string& name) {
    TK_External_Reference handler;
    handler.string = name;
    return written(handler);
}

TEST(References, AreResolvedAgainstTheCurrentFile) {
    // The name is joined to the directory of the current file and its leading steps are worked off
    // in turn. For a/b\c\d.hsf and .\..\.x the directory a/b\c loses c, which leaves a/b\.x. Steps
    // with nothing left to cancel stay, so a/b.hsf with ../../../x gives ../../x. A final ..
    // without a slash is taken as a name, and absolute names pass unchanged.
    const struct {
        std::string current, name, queued;
    } cases[] = {
        {"models/chair/chair.hsf", "../textures/wood.hsf", "models/textures/wood.hsf"},
        {"models/chair.hsf", "c:/x.hsf", "c:/x.hsf"},
        {"models/chair.hsf", "/x.hsf", "/x.hsf"},
        {"", "a.hsf", "a.hsf"},
        {"chair.hsf", "./a.hsf", "./a.hsf"},
        {"a/b\\c\\d.hsf", ".\\..\\.x", "a/b\\.x"},
        {"a/b.hsf", "../../../x", "../../x"},
        {"../b.hsf", "../x", "../../x"},
        {"./b.hsf", "../x", "./../x"},
        {"/b.hsf", "../x", "/../x"},
        {"a/b.hsf", "..", "a/.."},
    };
    for (const auto& [current, name, queued] : cases) {
        Toolkit reader;
        if (!current.empty()) reader.AddExternalFile(current);
        reader.parse(reference(name));
        EXPECT_STREQ(reader.GetExternalReferenceName(), queued.c_str());
        EXPECT_EQ(reader.GetExternalReferenceContext(), -1);
    }
}

// Files whose user values show the order in which they were read, and in which context. A segment is a context here.
class ReferringFiles : public testing::Test {
protected:
    using Seen = std::vector<std::pair<int, int>>;

    struct Value : TK_User_Value {
        explicit Value(Seen& seen) : m_seen(seen) {}
        TK_Status Execute(BStreamFileToolkit& toolkit) override {
            m_seen.emplace_back(value, toolkit.GetContext());
            return TK_Ok;
        }
        Seen& m_seen;
    };
    struct Segment : TK_Unavailable {
        using TK_Unavailable::TK_Unavailable;
        TK_Status Read(BStreamFileToolkit&) override { return TK_Ok; }
        TK_Status Execute(BStreamFileToolkit& toolkit) override {
            Opcode() == TKE_Open_Segment ? toolkit.PushContext(7) : void(toolkit.PopContext());
            return TK_Ok;
        }
    };

    ReferringFiles() {
        reader.ReplaceOpcodeHandler(TKE_User_Value, new Value(seen));
        for (const int opcode : {TKE_Open_Segment, TKE_Close_Segment})
            reader.ReplaceOpcodeHandler(opcode, new Segment(opcode));
        std::filesystem::create_directory(path("parts"));
    }

    std::string path(const std::string& name) const { return m_scratch / name; }
    // The opcodes go in front of the value, so a value seen before those of the referred files
    // shows that references wait until their file has ended.
    void put(const std::string& name, int value, const std::string& opcodes = "") {
        testing_support::writeFile(path(name), ";; HSF V15.55 \n" + opcodes + "v" + raw(value) + hex("00"));
    }
    TK_Status parse(const std::string& name) { return ParseStreamFile(path(name).c_str(), &reader); }

    // Declared before reader and so destroyed after it, because the Value handler keeps a
    // reference to it.
    Seen seen;
    Toolkit reader;

private:
    testing_support::Scratch m_scratch;
};

TEST_F(ReferringFiles, AreReadInTurnEachInItsContext) {
    // The references form a queue. File a notes 1 and leaves b in context 7 and d in -1; b notes 2
    // and adds c in 7; d notes 4 and adds c in -1. So c is read twice, once for each context, and
    // after d.
    put("a", 1, "(" + reference("parts\\b") + ")" + reference("d"));
    put("parts/b", 2, reference("../c"));
    put("c", 3);
    put("d", 4, reference("c"));
    ASSERT_EQ(parse("a"), TK_Done) << reader.message;
    EXPECT_THAT(seen, ElementsAre(Pair(1, -1), Pair(2, 7), Pair(4, -1), Pair(3, 7), Pair(3, -1)));
}

TEST_F(ReferringFiles, EndWhenTheyFormARing) {
    put("a", 1, reference("a") + reference("parts/b"));
    // Two more spellings of a, by a detour and by its full path, and a name which, cut at its null
    // byte, means parts/b itself. All share the context -1, so none is read again.
    put("parts/b", 2, reference("../parts/../a") + reference(path("a")) + reference(hex("62 00 62")));
    ASSERT_EQ(parse("a"), TK_Done) << reader.message;
    EXPECT_THAT(seen, ElementsAre(Pair(1, -1), Pair(2, -1)));
}

TEST_F(ReferringFiles, MustExistUnlessTheFlagsLeaveThemAlone) {
    put("a", 1, reference("missing"));
    EXPECT_EQ(parse("a"), TK_Error);
    EXPECT_EQ(reader.message, "file open failure");
    reader.options.read_flags = Read_No_References;
    EXPECT_EQ(parse("a"), TK_Done);
    EXPECT_EQ(reader.GetExternalReferenceName(), path("missing"));

    std::string many = "\x12\xFE" + raw(uint16_t{5000}) + std::string(5000, 'x');
    for (int i = 0; i < 20'000; ++i) many += "\x12\1a";
    put("a", 1, many);
    EXPECT_EQ(parse("a"), TK_Done) << reader.message;
    // Starts at 1 because the first reference is current before any call moves on.
    int waiting = 1;
    while (reader.NextExternalReference()) ++waiting;
    EXPECT_EQ(waiting, 20'001);

    // The stream itself has about 65,000 bytes, far below this limit of 1,048,576, so what is kept
    // for the 20,001 references has to be counted too.
    reader.options.memory_limit = 1 << 20;
    EXPECT_EQ(parse("a"), TK_Error);
    EXPECT_TRUE(reader.state.over_limit);
}

}  // namespace
