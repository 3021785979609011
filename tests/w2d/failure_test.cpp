// A failure is never forgotten, and no small stream costs much.

#include <cmath>

#include "dwf/duzizu/limits.h"
#include "tests/support/strings.h"
#include "tests/w2d/streams.h"

#define WT_INCLUDE_CLASSES
#include "dwf/duzizu/classes.def"

using namespace w2d_test;

namespace {

// The line from path[0] ends at path[1], where the line from path + 1 begins, so the two are
// candidates for merging. The x values lie beyond the range of 16 bits.
const WT_Logical_Point path[] = {{90'000, 0}, {90'001, 1}, {90'002, 0}};

using testing_support::repeated;

// Once the macro has refused its group end, the refusal sticks to the writer: a polyline that is
// fine by itself gets the same result, and close() repeats it.
TEST(Failure, AnObjectRefusedInsideAListFailsTheFile) {
    WT_Macro_Definition macro;
    macro.add(new WT_Group_End);
    Writer writer(Binary);
    EXPECT_EQ(macro.serialize(writer), WT_Result::Usage_Error);
    EXPECT_EQ(WT_Polyline(2, path, false).serialize(writer), WT_Result::Usage_Error);
    EXPECT_EQ(writer.close(), WT_Result::Usage_Error);
}

// Even with no capacity the first polyline succeeds, because it is held back in memory; the flush
// is where the failure shows. The second polyline continues the first and the polytriangle is of
// another kind, so neither merging nor holding back may hide the kept error.
TEST(Failure, NoDrawableIsMergedOrHeldBackAfterAFailedWrite) {
    Writer writer(Binary);
    writer.capacity = 0;
    EXPECT_EQ(WT_Polyline(2, path, false).serialize(writer), WT_Result::Success);
    EXPECT_EQ(writer.flush(), WT_Result::Write_Failed);
    EXPECT_EQ(WT_Polyline(2, path + 1, false).serialize(writer), WT_Result::Write_Failed);
    EXPECT_EQ(WT_Polytriangle(3, path, false).serialize(writer), WT_Result::Write_Failed);
}

TEST(Failure, OfTheReadActionComesBehindTheBytesBeforeIt) {
    for (bool compressed : {false, true}) {
        Writer writer(Binary);
        writer.options.allow_data_compression = compressed;
        WT_Title("t").serialize(writer);
        Plain_Source source(writer.finish());
        // It fails once, where the stream is held up, and would then go on.
        static const auto give = source.file.stream_read_callback;
        source.memory.arrived = source.memory.data.size() - 15;
        // Being static, `give` needs no capture; it is set in the first round, before the callback
        // is replaced. After the one User_Cancelled all bytes are available, so a file that simply
        // asked again would read to the end and lose the result.
        source.file.stream_read_callback = [](WT_File& file, size_t wanted, size_t& got, void* buffer) -> WT_Result {
            const WT_Result result = give(file, wanted, got, buffer);
            if (result != WT_Result::Need_More_Data) return result;
            static_cast<Memory_Stream*>(file.host)->arrived = SIZE_MAX;
            return WT_Result::User_Cancelled;
        };
        // The header arrived before the fault, so it must still be delivered.
        EXPECT_EQ(source.file.read_and_dispatch_next(), WT_Result::Success);
        EXPECT_EQ(source.read_all(), WT_Result::User_Cancelled);
    }
}

// One bad number sits in each object, for the viewport inside its units. The body must stay empty,
// since a check made halfway would leave the start of an opcode in the stream.
TEST(Failure, NumbersWithoutAFormAreRefusedBeforeTheFirstByte) {
    Writer writer(ASCII, 55);
    WT_Matrix matrix;
    matrix[5] = NAN;
    const WT_Units units(matrix, "mm");
    WT_Viewport viewport(writer, "v", 3, path);
    viewport.set_units(units);
    WT_Plot_Info plot;
    plot.paper_height = INFINITY;
    WT_BlockRef least(WT_BlockRef::Graphics_Hdr), endless(least);
    // `endless` was copied before this assignment, so each of the two blocks has a single bad
    // value. Text reading refuses -32768 for a 16-bit integer as well.
    least.short_27 = INT16_MIN;
    endless.real_25 = -INFINITY;
    for (const WT_Object* object :
         std::initializer_list<const WT_Object*>{&units, &viewport, &plot, &least, &endless}) {
        EXPECT_EQ(object->serialize(writer), WT_Result::Usage_Error) << object->class_id();
    }
    EXPECT_EQ(writer.body(), "");
}

// The NaN scale and the layer, viewport and color map become due together. The refusal of one must
// neither keep the others from being written nor make them be written twice.
TEST(Failure, ARefusedAttributeCostsOneDrawableAndNoOtherAttribute) {
    Writer writer(ASCII);
    writer.options.allow_drawable_merging = false;
    WT_Rendition& wanted = writer.wanted_rendition();
    const WT_Polyline line(2, path, false);
    wanted.line_style().pattern_scale().set(NAN);
    wanted.layer() = WT_Layer(writer, 3, "Walls");
    wanted.viewport() = WT_Viewport(writer, "v", 3, path);
    // It has no text form.
    const std::vector<WT_Color_RGBA> gray(70'000);
    wanted.color_map() = WT_Color_Map(gray.size(), gray.data(), writer);
    // The scale is still NaN in rounds 1 and 2, yet they succeed: a refused value is reported once
    // and not tried again while it stays the same.
    for (int i = 0; i < 3; ++i) {
        wanted.color().set(69'999, std::as_const(wanted).color_map());
        EXPECT_EQ(line.serialize(writer), i == 0 ? WT_Result::Usage_Error : WT_Result::Success);
    }
    wanted.line_style().pattern_scale().set(2);
    EXPECT_EQ(line.serialize(writer), WT_Result::Success);

    const Reader reader(writer.finish());
    // Of four attempts the first was refused, which leaves three lines.
    EXPECT_EQ(reader.all<WT_Polyline>().size(), 3u);
    EXPECT_EQ(reader.first<WT_Layer>().layer_number(), 3);
    EXPECT_EQ(reader.all<WT_Viewport>().size(), 1u);
    EXPECT_EQ(reader.first<WT_Line_Style>().pattern_scale().value(), 2);
}

TEST(Failure, RefusedValuesCanStillBeSkipped) {
    for (const char* body :
         {"(FillPattern Solid (Foo 1))", "(Encryption 'None')", "(Contour 1 2 0,0 x)", "(GourLine 1 x)"}) {
        EXPECT_NE(outcome(body), WT_Result::End_Of_Drawing) << body;
        EXPECT_TRUE(can_be_skipped(body)) << body;
    }
}

// The polyline is still held back when the wanted block changes. It has to be written before the
// new BlockRef, or a reader would place it in the wrong block.
TEST(HeldBackDrawable, StaysInItsBlock) {
    // In front of it comes an origin, and with compression a moniker too.
    for (bool compressed : {false, true}) {
        Writer writer(Binary, 55);
        writer.options.allow_data_compression = compressed;
        WT_Polyline(3, path, false).serialize(writer);
        writer.wanted_rendition().blockref() = WT_BlockRef(WT_BlockRef::Overlay);
        WT_Title("t").serialize(writer);

        const Reader reader(writer.finish());
        const auto place = [&](int id) { return std::ranges::find(reader.objects, id, &WT_Object::class_id); };
        EXPECT_TRUE(place(WT_Object::Polyline_ID) < place(WT_Object::BlockRef_ID));
    }
}

// What ends the reading of `body` when all but 256 KB of the budget is spent.
WT_Result outcome_on_a_budget(const std::string& body) {
    Plain_Source source(stream(body, 55));
    // This leaves 262,144 bytes. A stream of 20,000 items fails as soon as each one keeps 14
    // bytes, while 100 items may keep about 2,600 bytes each.
    EXPECT_EQ(source.file.budget.keep(w2d::limits::kept_bytes - 256 * 1024), WT_Result::Success);
    return source.read_all();
}

TEST(Budget, BoundsAllThatAStreamMakesUsKeep) {
    // A "#" stands for the number of the item.
    const std::array<std::string, 3> lists[] = {
        {"", "(Layer # a)", ""},
        {"", "\x0E", ""},
        {"", "(GroupBegin g#)", ""},
        {"", "(URL (# a b))", ""},
        {"", "(NamedView 0,0 1,1 v)", ""},
        {"", "(BlockRef Null 0 0 0)", ""},
        {"", "(Directory 1 (BlockRef Null 0 0 0 0) 0)", ""},
        {"(Directory N ", "(BlockRef Null 0 0 0 0)", " 0)"},
        {"(Macro 1 1 (", "V", "))"},
        {"(Overpost All True True (", "(Macro 1 1 (V))", "))"},
        {"(URL", " 0", ")"},
        {"(TrustedFontList", " a", ")"},
        {"(UserHatchPattern 1 1,1 N ", "(0 0 0 0)", ")"},
        {"(UserHatchPattern 1 1,1 1 (0 0 0 0 0 N", " 0", "))"},
        {"P N", " 0,0", " "},
        {"(Contour 1 N", " 0,0", ")"},
        {"(Contour N", " 0", ")"},
        {"(GourLine N", " 0,0 0,0,0,0", ")"},
        {"L 0,0 ", std::string(30, ' '), "1,1 "},
    };
    // Replaces only the last character of the sign, so the blank in " N" survives: in "P N" the
    // sign is found at 1, the character at 1 + 2 - 1 = 2 is replaced, and "P 100" results. Text
    // without the sign comes back unchanged.
    const auto with = [](std::string text, std::string_view sign, int number) {
        const size_t at = text.find(sign);
        return at == text.npos ? text : text.replace(at + sign.size() - 1, 1, std::to_string(number));
    };
    // Rows with an empty head repeat whole opcodes; the others grow one opcode from within. Even
    // blanks count there: 20,000 times 30 spaces are 600,000 bytes inside a single line opcode.
    for (const auto& [head, item, tail] : lists) {
        for (const int count : {100, 20'000}) {
            std::string body = with(head, " N", count);
            for (int i = 0; i < count; ++i) body += with(item, "#", i);
            EXPECT_EQ(outcome_on_a_budget(body + tail),
                      count == 100 ? WT_Result::End_Of_Drawing : WT_Result::Out_Of_Memory)
                << head << item << ' ' << count;
        }
    }
}

// 5,000 items share 256 KB, about 52 bytes each, so anything kept anew for every repetition would
// exhaust the budget.
TEST(Budget, IsNotSpentOnWhatIsGoneOrKnown) {
    for (const char* item : {"(Macro 1 1 (V))", "(Layer 1 a)", "(GroupBegin g)(GroupEnd)", "(URL 0)"}) {
        EXPECT_EQ(outcome_on_a_budget(repeated(item, 5'000)), WT_Result::End_Of_Drawing) << item;
    }
    // Fed byte by byte, the list is interrupted again and again; entries already known must not be
    // charged a second time.
    const std::string long_list = stream("(URL" + repeated(" 0", 1'500) + ")");
    EXPECT_EQ(Reader(long_list, Byte_By_Byte).result, WT_Result::End_Of_Drawing);
}

TEST(Limits, OnlyBytesThatAreStoredPayForWork) {
    const std::string opcodes(4 * w2d::limits::block_bytes, 'V');
    const auto outcome_without_free_work = [](const std::string& stream, int64_t stored_bytes) {
        Plain_Source source(stream);
        source.file.options.stored_bytes = stored_bytes;
        // Uses up the free allowance first, so that from here on only stored bytes can pay for
        // opcodes.
        for (int64_t work = 0; work < w2d::limits::free_work; work += w2d::limits::work_per_opcode) {
            source.file.input().count_opcode();
        }
        return source.read_all();
    };
    Writer compressed(Binary);
    compressed.options.allow_data_compression = true;
    compressed.write(opcodes);
    // The same opcodes fail when they come out of a compressed section, pass when each is a byte
    // of the stream, and fail again when the stream itself is said to come from only 300 stored
    // bytes.
    EXPECT_EQ(outcome_without_free_work(compressed.finish(), INT64_MAX), WT_Result::Out_Of_Memory);
    EXPECT_EQ(outcome_without_free_work(stream(opcodes), INT64_MAX), WT_Result::End_Of_Drawing);
    EXPECT_EQ(outcome_without_free_work(stream(opcodes), 300), WT_Result::Out_Of_Memory);
}

TEST(Limits, ASectionThatYieldsNothingIsWorkWhenItComesOutOfAnArchive) {
    using namespace std::string_literals;
    // The s suffix keeps the zero bytes; without it the text would end at the first of them.
    const std::string empty_blocks = repeated("\0\0\0\xFF\xFF"s, w2d::limits::free_work / 128);
    const std::string section = "{\0\0\0\0\x11\0\x78\x9C"s + empty_blocks + "\3\0\0\0\0\1}"s;
    for (const int64_t stored_bytes : {INT64_MAX, int64_t{20'000}}) {
        Plain_Source source(stream(section));
        source.file.options.stored_bytes = stored_bytes;
        EXPECT_EQ(source.read_all(), stored_bytes == INT64_MAX ? WT_Result::End_Of_Drawing : WT_Result::Out_Of_Memory);
    }
}

// The limit is exact in both directions: one byte more is corrupt when read and a usage error when
// written, and that error stays with the writer until close().
TEST(Limits, TheLongestTextIsReadAndALongerOneIsNotWritten) {
    const std::string longest(w2d::limits::text_bytes, 'a');
    EXPECT_EQ(outcome(written(WT_Title(std::string_view(longest)), ASCII)), WT_Result::End_Of_Drawing);
    EXPECT_EQ(outcome("(Title a" + longest + ")"), WT_Result::Corrupt_Data);
    Writer writer(ASCII);
    EXPECT_EQ(WT_Title(std::string_view(longest + 'a')).serialize(writer), WT_Result::Usage_Error);
    EXPECT_EQ(writer.close(), WT_Result::Usage_Error);
}

TEST(Limits, TheEndOfAGroupSharesTheNameOfItsNode) {
    Reader reader(stream("(GroupBegin a)(GroupBegin b)(GroupEnd)", 55));
    // Compares addresses, not texts: after the end of b the current node is a again, and it must
    // refer to the name held in the list instead of a copy.
    EXPECT_EQ(&reader.rendition().object_node().name(), &reader.object_node_list().object_node_at_index(0)->name());
}

TEST(Limits, ALongTextListGoesOnWhereItsDataRanOut) {
    for (const std::string& body :
         {"(Contour 1 50" + repeated(" 1,2", 50) + " )", "(GourLine 50" + repeated(" 1,2 3,4,5,6", 50) + " )"}) {
        Plain_Source source(stream(body));
        // Everything but the closing parenthesis has arrived. The contour has 215 bytes, so 214 of
        // them are there.
        source.memory.arrived = header().size() + body.size() - 1;
        EXPECT_EQ(source.read_all(), WT_Result::Need_More_Data);
        // Reading must stop within the last few bytes and not fall back to the start of the
        // opcode, which would mean reading the whole list again for each new piece of data.
        EXPECT_GT(source.file.bytes_consumed(), int64_t(source.memory.arrived) - 4);
        source.memory.arrived = SIZE_MAX;
        ASSERT_EQ(source.file.read_next_object(), WT_Result::Success);
        // Index 1 is the first object behind the header. Equal binary output shows that no point
        // was lost or doubled at the interruption.
        EXPECT_EQ(written(*source.file.current_object(), Binary), written(*Reader(stream(body)).objects[1], Binary));
    }
}

}  // namespace
