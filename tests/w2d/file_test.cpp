// The file object: opcodes, values, the read loop, opening and closing.

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/w2d_class_factory.h"
#include "dwfcore/Exception.h"
#include "tests/support/scratch.h"
#include "tests/w2d/streams.h"

using namespace w2d_test;
using namespace std::string_literals;
using Result = WT_Result;

namespace {

// Stands at the first byte of `content`, with no header.
struct Bare_Reader : Memory_File {
    // The mode has to be set before open(), which acts on it. Content that is to have a header
    // must bring it along.
    explicit Bare_Reader(std::string content) : Memory_File(std::move(content)) {
        set_file_mode(Read);
        EXPECT_EQ(open(), Result::Success);
    }
};

// The added parenthesis ends the value, so a number does not run into the end of the data. What
// follows the value is not checked; any failure gives nullopt.
template <class T>
std::optional<T> parsed(std::string text) {
    T value{};
    return Bare_Reader(text + ")").read_text(value) == Result::Success ? std::optional(value) : std::nullopt;
}

// Runs one write action on a fresh writer and returns the body alone, so expected texts need no
// header or trailer.
std::string output(Form form, auto&& write) {
    Writer writer(form);
    EXPECT_EQ(write(writer), Result::Success);
    return writer.body();
}

const WT_Logical_Point corner[] = {{0, 0}, {10, 0}, {10, 10}};

// Many cases come in pairs around a limit: a name of 39 letters passes and one of 40 is corrupt.
// In the binary opcodes the four bytes behind the brace are a size, low byte first, that covers
// the two-byte opcode number and the closing brace. So 3 is the least that fits and 2 is corrupt,
// while a huge positive size only runs into the end of the stream.
TEST(Stream, EndsWithTheResultOfItsFault) {
    const std::pair<std::string, Result> cases[] = {
        {"(DWF V00.55)(EndOfDWF)", Result::End_Of_Drawing},
        {"(W2D V06.00)\0\t\r\n (EndOfDWF)"s, Result::End_Of_Drawing},
        {"(W2D V06.01)", Result::End_Of_Stream},
        {"", Result::End_Of_Stream},
        {" (DWF V00.55)", Result::Not_A_W2D_Stream},
        {"(DWF V00,55)", Result::Not_A_W2D_Stream},
        {"(DWF V0a.55)", Result::Not_A_W2D_Stream},
        {"(DWF V06.00)PK", Result::Package_Not_Stream},
        {stream("(" + std::string(39, 'x') + ")"), Result::End_Of_Drawing},
        {stream("(" + std::string(40, 'x') + ")"), Result::Corrupt_Data},
        {stream("(Color~ 1)"), Result::Corrupt_Data},
        {stream(")"), Result::Corrupt_Data},
        {stream("\x01"), Result::Unknown_Opcode},
        {stream("B"), Result::Wrong_Opcode_Form},
        {stream(bytes("'{' 03 00 00 00 71 01 '}'")), Result::Wrong_Opcode_Form},
        {stream(bytes("'{' 00 00 00 00 00 10")), Result::Unsupported_Data},
        {stream(bytes("'{' 02 00 00 00 00 10")), Result::Corrupt_Data},
        {stream(bytes("'{' FF FF FF FF 00 10")), Result::Corrupt_Data},
        {stream(bytes("'{' FF FF FF 7F 00 10")), Result::End_Of_Stream},
        {stream(bytes("'(New {' 00 00 00 00 ')'")), Result::Corrupt_Data},
        {stream("P 2000000000 1,1 2,2"), Result::Corrupt_Data},
        {stream("(New " + std::string(100'000, '(')), Result::End_Of_Stream},
    };
    // Cut to 80 characters, because one of the streams is over 100,000 bytes long.
    for (const auto& [content, expected] : cases) EXPECT_EQ(Reader(content).result, expected) << content.substr(0, 80);
}

// The same letter can give different classes: P is 52 before the F and 51 behind it, and G gives
// 107 in version 601 but 37 in 600. The 16 in front and the 19 at the end are the header and the
// trailer.
TEST(Stream, ClassesFollowTheFillAndTheVersion) {
    const auto ids = [](std::string_view body, int version) {
        std::vector<int> found;
        for (const auto& object : Reader(stream(body, version)).objects) found.push_back(object->class_id());
        return found;
    };
    const char body[] = "P 2 0,0 1,1 F P 3 0,0 1,1 2,0 G 1 (Commentary x)";
    EXPECT_EQ(ids(body, 601), (std::vector{16, 52, 20, 51, 107, 7, 19}));
    EXPECT_EQ(ids(body, 600), (std::vector{16, 52, 20, 51, 37, 7, 19}));
}

// The samples hide parentheses and braces in quotes, behind a backslash and in counted binary
// data, where they must not end the opcode.
TEST(Stream, UnknownOpcodesAreKeptWholeAndNeverCompressed) {
    for (const std::string& opcode : {"(New ')' (a (b)) \\) c)"s, bytes("'(New {' 03 00 00 00 '))})'"),
                                      bytes("'{' 03 00 00 00 00 10 '}'"), "(Long " + std::string(70'000, 'x') + ")"}) {
        const Reader reader(stream(opcode), opcode.size() < 100 ? Byte_By_Byte : Whole);
        ASSERT_EQ(reader.result, Result::End_Of_Drawing);

        Writer writer(Binary);
        writer.options.allow_data_compression = true;
        WT_Line_Weight(1).serialize(writer);
        reader.first<WT_Unknown>().serialize(writer);
        // The same bytes go in once more as plain data, which is compressed, so the opcode stands
        // in the stream both outside and inside a compressed section.
        writer.write(opcode);
        const std::string mixed = writer.finish();
        // The brace in front closes one compressed section and the one behind opens the next, so
        // the unknown opcode lies between them unchanged.
        EXPECT_NE(mixed.find("}" + opcode + "{"), std::string::npos);

        const Reader again(mixed);
        ASSERT_EQ(again.all<WT_Unknown>().size(), 2u);
        // Index 1 is the copy out of the compressed section. Its bytes stay the same even for a
        // binary opcode written to a text file.
        EXPECT_EQ(written(*again.all<WT_Unknown>()[1], ASCII), opcode);
    }
}

// Each pointer goes into a unique_ptr at once, as the file will not delete it. Header, two
// polylines and trailer make four objects.
TEST(Stream, WithDeferredDeleteEachObjectIsTheCallers) {
    Bare_Reader file(stream("P 2 0,0 1,1 P 2 5,5 6,6"));
    file.options.deferred_delete = true;
    std::vector<std::unique_ptr<WT_Object>> objects;
    while (file.read_next_object() == Result::Success) objects.emplace_back(file.current_object());
    ASSERT_EQ(objects.size(), 4u);
    // Checked after the whole stream was read: the first polyline still has its own points, not
    // the 5 and 6 of the second. The cast relies on index 1 being a polyline.
    EXPECT_EQ(objects[1] ? static_cast<WT_Polyline&>(*objects[1]).bounds().max.x : 0, 1);
    EXPECT_EQ(file.current_object(), nullptr);
}

// The first call delivers the header, the second reaches the V and its action. The exception must
// not leave the read loop but turn into the matching result.
TEST(Stream, WhatAnActionThrowsBecomesTheResult) {
    Bare_Reader file(stream("V"));
    file.visibility_callback = [](WT_Visibility&, WT_File&) -> Result { throw std::bad_alloc(); };
    EXPECT_EQ(file.read_and_dispatch_next(), Result::Success);
    EXPECT_EQ(file.read_and_dispatch_next(), Result::Out_Of_Memory);
}

// The ranges are not symmetric across types: -32768 is refused for 16 bits, but the least 32-bit
// value is accepted. Unsigned types take no sign at all, not even a plus. A blank may follow the
// comma of a point but not precede it.
TEST(Values, AreReadFromTheirTextForms) {
    EXPECT_EQ(parsed<double>("1.5e2"), 150);
    EXPECT_EQ(parsed<double>(",5"), 0.5);
    EXPECT_EQ(parsed<double>(" - 3"), -3);
    EXPECT_EQ(parsed<double>("e5"), std::nullopt);
    EXPECT_EQ(parsed<int16_t>("32767"), 32767);
    EXPECT_EQ(parsed<int16_t>("-32768"), std::nullopt);
    EXPECT_EQ(parsed<uint16_t>("-1"), std::nullopt);
    EXPECT_EQ(parsed<uint32_t>("+1"), std::nullopt);
    EXPECT_EQ(parsed<int32_t>("-2147483648"), INT32_MIN);
    EXPECT_EQ(parsed<WT_Logical_Point>("3, 4"), WT_Logical_Point(3, 4));
    EXPECT_EQ(parsed<WT_Logical_Point>("3 ,4"), std::nullopt);
    EXPECT_EQ(parsed<WT_Color_RGBA>("255,1,2,3"), WT_Color_RGBA(255, 1, 2, 3));
    EXPECT_EQ(parsed<WT_Color_RGBA>("256,1,2,3"), std::nullopt);
    // The escaped quote does not end the string; the next plain one does, and the c behind it is
    // left unread.
    EXPECT_EQ(parsed<std::string>(R"( 'a \' ("b' c)"), R"(a ' ("b)");
    EXPECT_EQ(parsed<std::string>("word"), "word");
    EXPECT_EQ(parsed<std::string>(""), "");
    // A quote, parenthesis or brace in an unquoted word is refused, wherever it stands.
    for (const char* word : {"a'b", "a(b", "(a", "a{b"}) EXPECT_EQ(parsed<std::string>(word), std::nullopt) << word;

    std::string word;
    // A limit of 4 admits three characters and refuses four. The last argument permits the opening
    // parenthesis, which is refused by default.
    EXPECT_EQ(Bare_Reader("(ab ").read_text(word, 4, true), Result::Success);
    EXPECT_EQ(Bare_Reader("abcd ").read_text(word, 4), Result::Corrupt_Data);
}

TEST(Values, AreWrittenInTheirForms) {
    using namespace w2d;
    // Counts up to 255 take one byte. Larger ones take a zero byte and then the count less 256 in
    // 16 bits: 256 becomes 00 00 00, and 300 becomes 00 2C 00, since 300 - 256 = 44.
    EXPECT_EQ(
        output(w2d_test::Binary, [](auto& f) { return write_binary(f, as_count(255), as_count(256), as_count(300)); }),
        bytes("FF 00 00 00 00 2C 00"));
    EXPECT_EQ(output(ASCII, [](auto& f) { return write_ascii(f, 0.5, ' ', 1e20, ' ', 1 / 3.0); }),
              "0.5 1e+20 0.33333333333");
    // Padded numbers have a width fixed by their type: 32-bit integers and doubles are filled with
    // zeros behind the sign, 16-bit integers with blanks.
    EXPECT_EQ(output(ASCII, [](auto& f) { return write_ascii(f, padded(-5), padded(int16_t{7}), ' ', padded(1.5)); }),
              "-0000000005     7 000000001.5");
    // Text form writes four hexadecimal digits per unit, high byte first. Binary form writes the
    // number of units and then each unit with its low byte first.
    EXPECT_EQ(output(ASCII, [](auto& f) { return f.write_text(u"\u20ACa"); }), "\"20AC0061\"");
    EXPECT_EQ(output(w2d_test::Binary, [](auto& f) { return f.write_text(u"\u20AC"); }),
              bytes("'{' 01 00 00 00 AC 20 '}'"));
    // Quotes appear only where a bare word would not read back: for an empty string, a blank such
    // as a tab, or a special character. Inside them, single quotes and backslashes get a
    // backslash.
    const std::pair<const char*, const char*> words[] = {
        {"plain", "plain"}, {"", "''"}, {"a\tb", "'a\tb'"}, {"\"a", "'\"a'"}, {"it's\\", R"('it\'s\\')"}};
    for (const auto& word : words) {
        EXPECT_EQ(output(ASCII, [&](auto& f) { return f.write_quoted_string(word.first); }), word.second);
    }
}

TEST(Values, AShortReadConsumesNothing) {
    Bare_Reader file("0123456789abcdef");
    file.arrived = 2;
    char text[5] = {};
    // Two bytes are there and four are wanted. If the two were consumed, the repeated call below
    // could not return "0123".
    EXPECT_EQ(file.read(4, text), Result::Need_More_Data);
    file.arrived = 4;
    EXPECT_EQ(file.read(4, text), Result::Success);
    EXPECT_STREQ(text, "0123");

    file.put_back(3, "xyz");
    // The nine bytes are the three put back and six of the stream, some of which have not arrived
    // yet. The next read therefore starts at offset 4 + 6 = 10, the letter a.
    file.skip(9);
    file.arrived = SIZE_MAX;
    EXPECT_EQ(file.read(4, text), Result::Success);
    EXPECT_STREQ(text, "abcd");
    // Bytes put back are taken off the count: 4 - 3 + 9 + 4 = 14.
    EXPECT_EQ(file.bytes_consumed(), 14);
}

// Three attributes are set, but only two reach the stream, ahead of the first polyline, and the
// second polyline repeats none. Merging is off so that the two equal polylines stay separate
// objects.
TEST(Writing, ChangedAttributesPrecedeTheDrawableOnceAndInOrder) {
    Writer writer(ASCII);
    writer.options.allow_drawable_merging = false;
    writer.wanted_rendition().line_weight().set(3);
    writer.wanted_rendition().color() = WT_Color(1, 2, 3);
    writer.wanted_rendition().projection().set(1);
    WT_Polyline(3, corner, false).serialize(writer);
    WT_Polyline(3, corner, false).serialize(writer);
    std::vector<int> ids;
    for (const auto& object : Reader(writer.finish()).objects) ids.push_back(object->class_id());
    EXPECT_EQ(ids, (std::vector{16, 5, 35, 52, 52, 19}));
}

TEST(Writing, AttributesAreSavedAndPutBackAroundABlock) {
    using R = WT_Rendition;
    const WT_Logical_Point ends[] = {{0, 0}, {9, 9}, {9, 0}};
    for (const Form form : {ASCII, Binary}) {
        Writer writer(form);
        R& wanted = writer.wanted_rendition();
        // Sets every attribute under test to a value that depends on n, so draw(2) changes all
        // that draw(1) wrote. The viewports share name and points and differ in their units alone.
        const auto draw = [&](int n) {
            const int16_t dashes[] = {int16_t(n), 2};
            WT_Line_Style style;
            // Each style sets a field that the other leaves alone. Going back from the second to
            // the first thus has to undo a start cap that the first style never mentions.
            n == 1 ? style.line_join().set(WT_Line_Join::Round) : style.line_start_cap().set(WT_Line_Cap::Round);
            WT_Viewport viewport(writer, "v", 3, ends);
            viewport.set_units(WT_Units({}, n == 1 ? "mm" : "m"));
            wanted.color() = WT_Color(n, 0, 0);
            wanted.layer() = WT_Layer(writer, n);
            wanted.line_weight() = n;
            wanted.line_style() = style;
            wanted.dash_pattern() = WT_Dash_Pattern(n, 2, dashes);
            wanted.url() = WT_URL(-1, n == 1 ? "own" : "block", {});
            wanted.viewport() = viewport;
            EXPECT_EQ(WT_Polyline(2, ends, true).serialize(writer), WT_Result::Success);
        };
        draw(1);
        // A copy of the whole wanted state; assigning it back later stands for leaving the block.
        const R before = wanted;
        draw(2);
        wanted.line_pattern() = 3;
        EXPECT_EQ(WT_Polyline(2, ends, true).serialize(writer), WT_Result::Success);
        wanted = before;
        EXPECT_EQ(WT_Polyline(2, ends, true).serialize(writer), WT_Result::Success);
        wanted.url() = WT_URL(-1, "behind", {});
        EXPECT_EQ(WT_Polyline(2, ends, true).serialize(writer), WT_Result::Success);

        Plain_Source source(writer.finish());
        std::vector<R> seen;
        // The state is copied at the moment each polyline is dispatched, so the five entries show
        // what was in force for each drawable.
        while (source.file.read_and_dispatch_next() == WT_Result::Success) {
            if (source.file.current_object()->class_id() == WT_Object::Polyline_ID)
                seen.push_back(source.file.rendition());
        }
        ASSERT_EQ(seen.size(), 5u);
        // Index 3 is the first line after the return and must match the line before the block. The
        // line style is left out of the mask and its two fields are compared by value instead.
        EXPECT_EQ(seen[3].differences(seen[0]) & R::All_Bits & ~R::Line_Style_Bit, 0u);
        EXPECT_EQ(seen[3].line_style().line_join().value(), WT_Line_Join::Round);
        EXPECT_EQ(seen[3].line_style().line_start_cap().value(), seen[0].line_style().line_start_cap().value());
        EXPECT_EQ(seen[4].url().url_list()[0].address(), "behind");
    }
}

// The wanted attributes and options are not set again, so they must outlive the closing. What
// counts as already written must not, or the second stream would lack its color and URL.
TEST(Writing, AFileThatIsOpenedAgainWritesAWholeStreamAgain) {
    Writer writer(Binary);
    writer.wanted_rendition().color() = WT_Color(1, 2, 3);
    writer.wanted_rendition().url() = WT_URL(0, "address", "name");
    writer.options.allow_data_compression = true;
    WT_Polyline(3, corner, false).serialize(writer);
    const std::string first = writer.finish();

    writer.set_file_mode(WT_File::Write);
    ASSERT_EQ(writer.open(), Result::Success);
    WT_Polyline(3, corner, false).serialize(writer);
    EXPECT_EQ(writer.finish(), first);
    EXPECT_TRUE(first.starts_with(header()));
}

TEST(Writing, AFailureIsKeptUntilTheFileIsClosed) {
    for (bool compressed : {false, true}) {
        Writer writer(Binary);
        writer.options.allow_data_compression = compressed;
        // Enough for a header such as (W2D V06.00), which takes 12 bytes, but not for what
        // follows.
        writer.capacity = 15;
        WT_Polyline(3, corner, false).serialize(writer);
        writer.flush_deferred_drawable();
        EXPECT_EQ(writer.flush(), Result::Write_Failed);
        // There is room again, so the later failures can only come from the remembered result.
        // Even then close() has to let go of the stream, which the null user data shows.
        writer.capacity = SIZE_MAX;
        EXPECT_EQ(WT_Line_Weight(1).serialize(writer), Result::Write_Failed);
        EXPECT_EQ(writer.close(), Result::Write_Failed);
        EXPECT_EQ(writer.stream_user_data(), nullptr);
    }
}

TEST(NamedFile, IsWrittenAndRead) {
    const testing_support::Scratch scratch;
    const auto path = scratch / "Grundriß \U0001F3E0 \xE9.dwf";  // the last letter is no UTF-8
    WT_File file;
    // A failed open leaves the object usable: the same file is then opened for writing, and an
    // extra open() is refused without harm to the stream under way.
    file.set_filename(path.c_str());
    file.set_file_mode(WT_File::Read);
    EXPECT_EQ(file.open(), Result::Open_Failed);

    file.set_file_mode(WT_File::Write);
    ASSERT_EQ(file.open(), Result::Success);
    EXPECT_EQ(file.open(), Result::Already_Open);
    WT_Line_Weight(1).serialize(file);
    EXPECT_EQ(file.close(), Result::Success);
    EXPECT_EQ(testing_support::readFile(path), header() + bytes("17 01 00 00 00") + "(EndOfDWF)\r\n");

    file.set_file_mode(WT_File::Read);
    ASSERT_EQ(file.open(), Result::Success);
    while (file.read_and_dispatch_next() == Result::Success) continue;
    // The attributes stay readable after the loop has reached the end of the file.
    EXPECT_EQ(file.rendition().line_weight().weight(), 1);
}

TEST(NamedFile, AFullDiskShowsInClose) {
    WT_File file;
    // This Linux device can be opened but fails each write for lack of space. The small stream is
    // still buffered after open(), so closing is the first step that can report it.
    file.set_filename("/dev/full");
    file.set_file_mode(WT_File::Write);
    ASSERT_EQ(file.open(), Result::Success);
    EXPECT_EQ(file.close(), Result::Write_Failed);
}

TEST(NamedFile, DefaultActionsDoNotTakeTheUserDataForTheirHandle) {
    WT_File file;
    file.options.set_target_version(55, &file);
    // The user data is no file handle here, but the default close action is still in place. It
    // must notice that it opened nothing and answer Not_Open instead of closing a foreign pointer.
    file.stream_open_callback = [](WT_File& opened) { return opened.set_stream_user_data(&opened), Result(); };
    file.stream_write_callback = [](WT_File&, size_t, const void*) { return Result(); };
    file.set_file_mode(WT_File::Write);
    ASSERT_EQ(file.open(), Result::Success);
    EXPECT_EQ(file.close(), Result::Not_Open);
}

TEST(Factories, BuildOrSayWhyNot) {
    WT_W2D_Class_Factory plain;
    // Called through the base type, so the overriding of the virtual methods is tested too.
    WT_Class_Factory& factory = plain;
    WT_Color* const color = factory.Create_Color(1, 2, 3, WT_Color::Index_Search_None);
    EXPECT_EQ(color->rgba(), WT_Color_RGBA(1, 2, 3));
    factory.Destroy(color);
    factory.Destroy(factory.Create_File());
    EXPECT_THROW(factory.Create_Color(999, WT_Color_Map()), WT_Result);

    // Gives back the function and message of the exception, or an empty string if none was thrown.
    // One dash is an odd count, which the real factory refuses; the base class refuses any dash
    // pattern as not implemented.
    const auto failure = [](WT_Class_Factory&& failing) -> std::string {
        try {
            const int16_t odd[] = {1};
            failing.Destroy(failing.Create_Dash_Pattern(1, 1, odd));
            return "";
        } catch (const DWFCore::DWFException& exception) {
            return exception.function() + ": "s + exception.what();
        }
    };
    EXPECT_EQ(failure(WT_W2D_Class_Factory()),
              "WT_W2D_Class_Factory::Create_Dash_Pattern: Failed to allocate Dash_Pattern...");
    EXPECT_EQ(failure(WT_Class_Factory()),
              "WT_Class_Factory::Create_Dash_Pattern: This opcode not implemented in the factory...");
}

}  // namespace
