// The parse loop, buffers and compression, keys, files and the log.

#include <random>
#include <thread>

#include "dwf/w3dtk/attributes/color.h"
#include "dwf/w3dtk/attributes/user_data.h"
#include "dwf/w3dtk/geometry/primitives.h"
#include "dwf/w3dtk/structure/dictionary.h"
#include "dwf/w3dtk/structure/segments.h"
#include "dwf/w3dtk/structure/stream_control.h"
#include "dwfcore/BufferStream.h"
#include "tests/support/scratch.h"
#include "tests/support/zip.h"
#include "tests/w3d/streams.h"

using namespace w3d;
using namespace w3d::test;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The plain reader accepts 15.55, whereas StopsAreCountedSoThatACallerCanGoOn shows 15.56 refused
// as too new. The number arrives in the state without its point, so V8.05 becomes 805.
const std::string header = ";; HSF V15.55 \n";
// An opcode of one zero byte. A parse that reaches it answers TK_Done; one that runs out of bytes
// before it answers TK_NeedMoreData.
const std::string termination = hex("00");

// The level matters: several tests compare these bytes with what the writer itself has compressed,
// and another level could give a different, equally valid zlib stream.
std::string deflated(const std::string& bytes) { return testing_support::zlibOf(bytes, Z_BEST_COMPRESSION); }

// Gives `count` segments of seven bytes and two opcodes each: an opening with a four-byte name,
// then a closing. The fixed seed makes every call begin with the same names. Random names hardly
// compress, so a large count also stays large once deflated.
std::string segments(int count) {
    std::mt19937 random(1);
    std::string stream;
    for (int i = 0; i < count; ++i) stream += "(\4" + raw(uint32_t(random())) + ")";
    return stream;
}

// The 15,000 segments hold 60,000 random bytes, so even deflated they span several chunks of
// 16384. Behind them come an empty stretch, a plain opcode and a short stretch, which together
// check that the reader can leave compression and enter it again.
TEST(Parse, CompressedStretchesGiveTheSameInPiecesOfAnySize) {
    const std::string stream = header + "Z" + deflated(segments(15'000) + "z") + "Z" + deflated("z") + "K" + raw(1) +
                               "Z" + deflated(segments(3) + "z") + termination;
    for (const size_t chunk : {SIZE_MAX, size_t{1}, size_t{5}, size_t{16384}}) {
        EXPECT_TRUE(converted(stream, Binary, Binary, newest_version, chunk) == stream) << chunk;
    }
}

// The stretch ends without a "z", two bytes into the operand of K, and the other two follow
// uncompressed. Little-endian, 01 02 03 04 gives 0x04030201. Cutting at every chunk size also puts
// the border between two calls at each byte in turn.
TEST(Parse, OperandMayBeginInsideAStretchAndEndBehindIt) {
    const std::string stream = "Z" + deflated("K\1\2") + "\3\4";
    for (size_t chunk = 1; chunk <= stream.size(); ++chunk) {
        std::vector<TK_Renumber> read;
        Toolkit reader;
        collect(reader, TKE_Renumber_Key_Global, read);
        reader.parse(stream, chunk);
        ASSERT_EQ(read.size(), 1u);
        EXPECT_EQ(read[0].value, 0x04030201);
    }
}

TEST(Parse, DamagedOrNestedStretchIsAnError) {
    std::string stream = "Z" + deflated(segments(3) + "z") + termination;
    // The last byte is the termination, so this one is the end of the zlib checksum. The segments
    // still inflate correctly and just the check at the end of the stretch can notice the change.
    stream[stream.size() - 2] ^= 1;
    read_error(stream);
    read_error("Z" + deflated("Z" + deflated("z") + "z"));

    // The writer refuses a stop without a start, a second start and a dictionary inside a stretch.
    // A refused call must leave no bytes behind, which is why the result is exactly one empty
    // stretch.
    Writer writer;
    EXPECT_EQ(writer.put(TK_Compression(TKE_Stop_Compression)), TK_Error);
    EXPECT_EQ(writer.put(TK_Compression(TKE_Start_Compression)), TK_Ok);
    EXPECT_EQ(writer.put(TK_Compression(TKE_Start_Compression)), TK_Error);
    EXPECT_EQ(writer.put(TK_Dictionary()), TK_Error);
    EXPECT_EQ(writer.put(TK_Compression(TKE_Stop_Compression)), TK_Ok);
    EXPECT_EQ(writer.bytes(), "Z" + deflated("z"));
}

TEST(Parse, StopsAreCountedSoThatACallerCanGoOn) {
    Toolkit reader;
    EXPECT_EQ(reader.parse(";; HSF V15.56 \n(\1a"), TK_VersionTooNew);
    // The header has been consumed when the version is refused. What remains are the three bytes
    // of the opening, and a caller that accepts the version can hand them in again, as the next
    // call does.
    EXPECT_EQ(reader.GetUnconsumed(), 3);
    EXPECT_EQ(reader.parse("(\1a" + termination + "junk"), TK_Done);
    EXPECT_EQ(reader.GetUnconsumed(), 4);

    Toolkit lenient;
    lenient.options.read_flags = Read_Any_Version;
    EXPECT_EQ(lenient.parse(";; HSF V15.56 \n"), TK_NeedMoreData);
}

// An object is a whole segment with everything in it, so the parse does not stop after the inner
// closing. K is opcode 1, the two nested segments are 2 to 5, and the last object ends with opcode
// 9.
TEST(Parse, ObjectByObjectAlsoInsideAStretch) {
    const std::string objects = "K" + raw(1) + "(\1a(\1b))" + hex("3A 39 00") + "K" + raw(2);
    for (std::string rest : {objects, "Z" + deflated(objects)}) {
        Toolkit reader;
        std::vector<int64_t> stops;
        // The "Z" counts as an opcode too, so it is taken off to make the stops of both streams
        // comparable.
        const int64_t start = rest[0] == 'Z';
        while (reader.parse(rest, SIZE_MAX, Parse_One_Object) == TK_Done) {
            stops.push_back(reader.state.sequence - start);
            // Keeps just the bytes that the reader has not consumed. Inside a stretch these are
            // compressed bytes; objects that are already inflated must come from the reader
            // itself.
            rest.erase(0, rest.size() - reader.GetUnconsumed());
        }
        EXPECT_THAT(stops, ElementsAre(1, 5, 9));
    }
}

// The first pause is passed over, because no dictionary has been announced yet. Once the "I"
// opcode has set the flag 0x400, the next pause stops the parse and leaves the byte 29. Both
// pauses are counted, including the one that did not stop anything.
TEST(Parse, PausesStopOnlyAStreamWithDictionary) {
    Toolkit reader;
    EXPECT_EQ(reader.parse(hex("01 2C"), SIZE_MAX, Parse_To_Pause), TK_NeedMoreData);
    EXPECT_EQ(reader.parse("I" + raw(0x400) + hex("01 29"), SIZE_MAX, Parse_To_Pause), TK_Done);
    EXPECT_EQ(reader.GetUnconsumed(), 1);
    EXPECT_EQ(reader.state.pause_count, 2);
}

// An error must not leave the reader in the middle of the failed opcode. After an opcode without a
// handler, and after a dictionary refused over its first operand byte, the next byte given is
// again taken as an opcode.
TEST(Parse, GoesOnAtAnOpcodeAfterAnError) {
    Toolkit reader;
    EXPECT_EQ(reader.parse("m"), TK_Error);
    EXPECT_EQ(reader.message, "unhandled opcode 0x6D (m)    -- m --              read");
    EXPECT_EQ(reader.parse(hex("44 09")), TK_Error);
    EXPECT_EQ(reader.parse(termination), TK_Done);
}

// The parse hands the answer of an Execute to its caller as it is, but even TK_Done from there is
// not the end of the stream, so OnStreamEnd must wait for the termination.
TEST(Parse, WhatAnExecuteAnswersDoesNotEndTheStream) {
    struct Ending : Toolkit {
        void OnStreamEnd() override { ++ends; }
        int ends = 0;
    };
    struct Stopping : TK_Renumber {
        explicit Stopping(TK_Status answer) : TK_Renumber(TKE_Renumber_Key_Global), answer(answer) {}
        TK_Status Execute(BStreamFileToolkit&) override { return value == 1 ? answer : TK_Ok; }
        TK_Status answer;
    };
    const std::string stream = "Z" + deflated("K" + raw(1) + "K" + raw(2) + "z") + termination;
    for (const TK_Status answer : {TK_Error, TK_Done, TK_Cancelled}) {
        Ending reader;
        reader.ReplaceOpcodeHandler(TKE_Renumber_Key_Global, new Stopping(answer));
        EXPECT_EQ(reader.parse(stream), answer);
        EXPECT_EQ(reader.ends, 0);
        EXPECT_EQ(reader.parse(stream.substr(stream.size() - reader.GetUnconsumed())), TK_Done) << reader.message;
        // Z, K, K, z and the termination make five. A higher number would mean that going on had
        // repeated an opcode, a lower one that it had skipped some.
        EXPECT_EQ(reader.state.sequence, 5);
        EXPECT_EQ(reader.ends, 1);
    }
}

TEST(Parse, StrictReaderWantsEveryOpcodeExecuted) {
    Toolkit reader;
    reader.options.read_flags = Read_Strict;
    EXPECT_EQ(reader.parse(header + ")"), TK_Error);
    EXPECT_THAT(reader.message, HasSubstr("Execute function not implemented for opcode 0x29"));
}

// A run of one repeated byte deflates to almost nothing, so the size of the input cannot bound the
// work. With a limit of 100,000, a thousand opcodes must pass and ten thousand must not, which
// puts the cost of an opcode roughly between 10 and 100.
TEST(Parse, EveryOpcodeIsWorkAlsoOneWithoutOperands) {
    for (const char opcode : {',', ')', '\1', 'q'}) {
        Toolkit reader;
        reader.options.work_limit = 100'000;
        EXPECT_EQ(reader.parse("Z" + deflated(std::string(1000, opcode) + "z")), TK_NeedMoreData) << opcode;
        EXPECT_EQ(reader.parse("Z" + deflated(std::string(10'000, opcode) + "z")), TK_Error) << opcode;
        EXPECT_TRUE(reader.state.over_limit);
    }
}

// Both kinds of failure answer TK_Error, and over_limit tells them apart. A size of 8192 by 8192,
// about 67 million pixels, is well formed but too much, while a negative size or an unknown opcode
// is damage. The hundred "Q" opcodes are just 1,100 bytes, so the limit cannot go by the length of
// the stream.
TEST(Parse, WhatWouldTakeTooMuchIsToldFromDamage) {
    const std::string size_of_image = "i" + raw(0.f, 0.f, 0.f) + "\2";
    std::string tubes;
    for (int i = 0; i < 100; ++i) tubes += "Q" + raw(0, 0) + hex("10 63");
    const std::pair<std::string, bool> cases[] = {
        {tubes, true},          {size_of_image + raw(8192, 8192) + "\2", true}, {"q", true},  {"[" + raw(-1), false},
        {"n" + raw(-1), false}, {size_of_image + raw(-1, -1) + "\2", false},    {"m", false},
    };
    for (const auto& [stream, too_much] : cases) {
        Toolkit reader;
        // Puts the numbering at its limit, so that the single "q" among the cases is already one
        // tag too many.
        reader.state.next_tag_index = limits::tagged_objects;
        EXPECT_EQ(reader.parse(stream), TK_Error);
        EXPECT_EQ(reader.state.over_limit, too_much) << reader.message;
    }

    // What is announced must come, or the count is damaged.
    for (const std::string& announced : {"[" + raw(INT32_MAX), "L" + raw(INT32_MIN), "[" + raw(10'000'000)}) {
        Toolkit reader;
        reader.options.memory_limit = 1 << 20;
        // A huge count alone is no error and must not make the reader allocate for it. With the
        // limit at 1 MiB, the first 1000 bytes are accepted and more are asked for; the error
        // comes when another 1 MiB has really arrived.
        EXPECT_EQ(reader.parse(announced + std::string(1000, 'x')), TK_NeedMoreData) << reader.message;
        EXPECT_FALSE(reader.state.over_limit);
        EXPECT_EQ(reader.parse(std::string(1 << 20, 'x')), TK_Error);
        EXPECT_TRUE(reader.state.over_limit);
    }
}

TEST(Parse, RestartForgetsAHalfReadStream) {
    Toolkit reader;
    reader.options.vertex_bits = 48;
    // Leaves as much as possible unfinished: a version has been read, a tag numbered, and the
    // compressed stretch is cut off after twelve bytes.
    reader.parse(header + "q" + "Z" + deflated("(\5ab" + segments(9)).substr(0, 12));
    reader.Restart();
    EXPECT_EQ(reader.parse(";; HSF V8.05 \n" + termination), TK_Done);
    EXPECT_EQ(reader.state.file_version, 805);
    EXPECT_EQ(reader.keys.size(), 0);
    // Options belong to the caller, so a restart keeps them, unlike version, keys and the
    // half-read stretch.
    EXPECT_EQ(reader.options.vertex_bits, 48);
}

// Else each of a dozen handlers could be left with all the memory that one opcode may take.
TEST(Parse, HandlersKeepNoRoomOfAFinishedOpcode) {
    const std::string text = raw(5000) + std::string(5000, 'x');
    Toolkit reader;
    ASSERT_EQ(reader.parse("\x18" + text + hex("22 01 01 FF") + text + termination), TK_Done);
    // Clearing a std::string usually keeps its capacity, so a handler has to give the memory back
    // explicitly. The bound of 100 leaves room for the small buffer inside a string.
    EXPECT_LT(dynamic_cast<TK_XML&>(reader.GetOpcodeHandler(TKE_XML)).data.capacity(), 100u);
    EXPECT_LT(dynamic_cast<TK_Color&>(reader.GetOpcodeHandler(TKE_Color)).diffuse.name.capacity(), 100u);
}

// The front of the queue is the current reference, and NextExternalReference drops it and tells
// whether another is there. With two entries it answers true once and then false, however often it
// is called on the empty queue.
TEST(Parse, ExternalReferencesWaitInTheirOrder) {
    Toolkit toolkit;
    ASSERT_EQ(toolkit.AddExternalReference("first", 1), TK_Ok);
    ASSERT_EQ(toolkit.AddExternalReference("second", 2), TK_Ok);
    EXPECT_STREQ(toolkit.GetExternalReferenceName(), "first");
    EXPECT_TRUE(toolkit.NextExternalReference());
    EXPECT_STREQ(toolkit.GetExternalReferenceName(), "second");
    EXPECT_EQ(toolkit.GetExternalReferenceContext(), 2);
    for (int again = 0; again < 2; ++again) EXPECT_FALSE(toolkit.NextExternalReference());
    EXPECT_EQ(toolkit.GetExternalReferenceName(), nullptr);

    const std::string half(limits::reference_bytes / 2, 'x');
    for (int again = 0; again < 3; ++again) {
        // Two halves come to no more than the limit and yet the second is refused, so names cannot
        // fill the limit to the last byte.
        EXPECT_EQ(toolkit.AddExternalReference(half, 0), again < 1 ? TK_Ok : TK_Error);
        EXPECT_EQ(toolkit.state.over_limit, again > 0);
    }
    // Dropping the front gives its share back. That the next one fits also shows that the two
    // refused references were not counted.
    toolkit.NextExternalReference();
    EXPECT_EQ(toolkit.AddExternalReference(half, 0), TK_Ok);
}

TEST(Parse, ToolkitsOnTwoThreadsShareNothing) {
    const std::string text = converted(header + "Z" + deflated(segments(300) + "z"), Binary, Text);
    const auto work = [&] { EXPECT_EQ(converted(converted(text, Text, Binary), Binary, Text), text); };
    // The thread uses `work` and `text` by reference. It is declared after them, so its destructor
    // joins before they are destroyed.
    std::jthread other(work);
    work();
}

// A request that cannot be met takes nothing. The "a" is still there after the failed call, and
// KeepRemainder has to save it before SetInput puts other input in its place.
TEST(Accumulator, RequestsAreWholeOrNothing) {
    ByteAccumulator bytes;
    char out[5] = {};
    bytes.SetInput("a");
    EXPECT_EQ(bytes.TakeBytes(out, 4), TK_NeedMoreData);
    bytes.KeepRemainder();
    bytes.SetInput("bcde");
    EXPECT_EQ(bytes.TakeBytes(out, 4), TK_Ok);
    EXPECT_STREQ(out, "abcd");
    unsigned char next = 0;
    EXPECT_EQ(bytes.PeekByte(next), TK_Ok);
    EXPECT_EQ(next, 'e');

    // An append may be larger than the buffer: "12" fills it and "345" waits. While something
    // waits, the next append is refused whole, so "6" does not appear in the output and its caller
    // would have to repeat it.
    bytes.PrepareBuffer({out, 2});
    EXPECT_EQ(bytes.AppendBytes("12345", 5), TK_Ok);
    EXPECT_EQ(bytes.AppendBytes("6", 1), TK_NeedMoreData);
    EXPECT_EQ(bytes.PrepareBuffer({out, 4}), TK_Ok);
    EXPECT_EQ(std::string_view(out, bytes.OutputLength()), "345");

    // The end of the compressed data does not fit into the space left, so stopping has to be
    // repeated with new buffers. It succeeds once PrepareBuffer has nothing left to deliver, and
    // one call more is an error because no stretch is open any longer.
    bytes.StartCompression();
    EXPECT_EQ(bytes.StopCompression(true), TK_NeedMoreData);
    while (bytes.PrepareBuffer({out, 2}) != TK_Ok) EXPECT_EQ(bytes.StopCompression(true), TK_NeedMoreData);
    EXPECT_EQ(bytes.StopCompression(true), TK_Ok);
    EXPECT_EQ(bytes.StopCompression(true), TK_Error);
}

TEST(Accumulator, ServesAHandlerThatIsWrittenByHand) {
    struct Pair : BBaseOpcodeHandler {
        Pair() : BBaseOpcodeHandler('m') {}
        // This handler keeps no stage of its own. ReadData takes both values or nothing, so after
        // TK_NeedMoreData, Read can simply be called again from the start.
        TK_Status Read(BStreamFileToolkit& toolkit) override { return ReadData(toolkit, values, count); }
        TK_Status Write(BStreamFileToolkit& toolkit) override {
            // Opcode and values go out together or not at all. Otherwise a full buffer between the
            // two would make the repeated Write put the opcode a second time.
            return toolkit.accumulator.AppendWhole([&] {
                TK_TRY(WriteOpcode(toolkit));
                return WriteData(toolkit, values, count);
            });
        }
        int16_t values[2] = {1, -2};
        int count = 2;
    };
    EXPECT_EQ(written(Pair()), hex("6D 01 00 FE FF"));

    Toolkit reader;
    auto* pair = new Pair;
    // 300 does not fit into an opcode byte. The handler must survive this call, since the next
    // line registers the same pointer and the test goes on using it.
    reader.ReplaceOpcodeHandler(300, pair);
    reader.ReplaceOpcodeHandler('m', pair);
    EXPECT_EQ(reader.parse(hex("6D 05 00 06 00 00"), 1), TK_Done);
    EXPECT_THAT(pair->values, ElementsAre(5, 6));
    // A negative count must be refused as an error, not turned into a huge length.
    pair->count = -1;
    EXPECT_EQ(reader.parse("m"), TK_Error);
}

// Each "q" gives the next numbers to the keys set since the last one. The first finds no key, so
// index 0 stands for -1. The second numbers both appended keys, 65'537 as 1 and 0 as 2. Between
// the two, GetLastKey fails because there is no single last key.
TEST(Keys, TagsNumberTheLastKeys) {
    Toolkit reader;
    reader.parse("q");
    reader.append_last_key(65'537);
    reader.append_last_key(0);
    int key = 0, index = 0;
    EXPECT_EQ(reader.GetLastKey(key), TK_Error);
    reader.parse("q");
    EXPECT_EQ(reader.KeyOfIndex(0, key), TK_Ok);
    EXPECT_EQ(key, -1);
    EXPECT_EQ(reader.IndexOfKey(0, index), TK_Ok);
    EXPECT_EQ(index, 2);
    for (const int wild : {3, -1, INT32_MIN, INT32_MAX}) EXPECT_EQ(reader.KeyOfIndex(wild, key), TK_NotFound);

    // Another external file starts its own numbering, so index 0 now leads to 9 and no longer to
    // -1.
    reader.AddExternalFile("second");
    reader.SetLastKey(9);
    reader.parse("q");
    EXPECT_EQ(reader.KeyOfIndex(0, key), TK_Ok);
    EXPECT_EQ(key, 9);
    EXPECT_EQ(reader.KeyOfIndex(-1, key), TK_NotFound);
    EXPECT_EQ(reader.KeyOfIndex(INT32_MAX, key), TK_NotFound);
}

TEST(Keys, WriterTagsEachKeyOnce) {
    Writer writer(Binary, newest_version, 1);
    writer.options.write_flags = Write_Tag_Everything;
    writer.append_last_key(4);
    writer.append_last_key(5);
    writer.put(TK_Close_Segment());
    writer.put(TK_Close_Segment());
    // The first closing is followed by one "q" for each of the two keys. They are used up by that,
    // so the second closing gets no tag.
    EXPECT_EQ(writer.bytes(), ")qq)");
}

TEST(Keys, ObjectsLieWhereTheirWriterSaysOrElseWhereTheirOpcodeBegins) {
    Writer writer(Binary, newest_version, 1);
    writer.put(TK_Header());
    // The rvalue reference lets temporaries be passed, but nothing is moved from: `put` receives
    // the handler as an lvalue. That is why `tagged` can be used for two objects.
    const auto put_object = [&](int key, std::optional<int64_t> start, BBaseOpcodeHandler&& handler) {
        writer.SetLastKey(key);
        if (start) writer.state.object_offset = *start;
        ASSERT_EQ(writer.put(handler), TK_Ok);
    };
    const auto place = [&](int key) {
        int offset = 0, length = 0, index = 0;
        EXPECT_EQ(writer.keys.GetKeyVariant(key, 0, offset, length, index), TK_Ok);
        return offset;
    };
    TK_Close_Segment tagged;
    // A closing segment would not be tagged by itself here; with the tag, its key gets a place in
    // the table that `place` can read.
    tagged.SetNeedsTag(true);

    const int64_t outer = writer.accumulator.Total();
    writer.put(TK_Open_Segment());
    const int64_t inner = writer.accumulator.Total();
    writer.put(TK_Open_Segment());
    put_object(1, inner, std::move(tagged));
    const int64_t alone = writer.accumulator.Total();
    put_object(2, std::nullopt, TK_Instance());
    put_object(3, outer, std::move(tagged));

    const int64_t stretch = writer.accumulator.Total();
    // A position inside compressed data cannot be sought, so an object in a stretch lies where the
    // "Z" of that stretch begins. Key 4 gets this place without naming one itself.
    writer.state.object_offset = stretch;
    writer.put(TK_Compression(TKE_Start_Compression));
    writer.put(TK_Color_RGB());
    put_object(4, std::nullopt, TK_Instance());
    writer.put(TK_Open_Segment());
    put_object(5, stretch, TK_Close_Segment());
    put_object(7, stretch, TK_Line());
    writer.put(TK_Compression(TKE_Stop_Compression));
    const int64_t last = writer.accumulator.Total();
    // Keys 5 and 7 named the start of the stretch. Key 6 names none and must lie at its own
    // opcode, so a start that was given must not last beyond its object.
    put_object(6, std::nullopt, TK_Instance());

    EXPECT_THAT((std::vector{place(1), place(2), place(3), place(4), place(6)}),
                ElementsAre(inner, alone, outer, stretch, last));
}

TEST(Keys, InstancesVisitsAndRevisits) {
    // The three numbers select the candidates and Match has the final word. Key 1 has the right
    // numbers but is turned down, key 2 passes both, and with 3, 2, 1 there is no candidate to ask
    // about.
    struct Matching : TK_Close_Segment {
        bool Match(BStreamFileToolkit&, const Instance_Record& record) override { return record.key == 2; }
    } handler;
    Toolkit toolkit;
    toolkit.StoreInstanceKey(1, 0, handler, 1, 2, 3);
    EXPECT_FALSE(toolkit.LookUpInstance(handler, 1, 2, 3));
    toolkit.StoreInstanceKey(2, 0, handler, 1, 2, 3);
    EXPECT_TRUE(toolkit.LookUpInstance(handler, 1, 2, 3));
    EXPECT_FALSE(toolkit.LookUpInstance(handler, 3, 2, 1));

    toolkit.AddVisited(-1);
    toolkit.AddVisited(8);
    EXPECT_FALSE(toolkit.IsVisited(-1));
    EXPECT_TRUE(toolkit.IsVisited(8));

    // A revisit is recorded for the last key, and none has been set yet.
    EXPECT_EQ(toolkit.RecordRevisit(0, 1, 0), TK_Error);
    for (const int key : {1, 3, 2}) {
        toolkit.SetLastKey(key);
        toolkit.RecordRevisit(0, float(key), 0);
    }
    // Sorts by the second number, highest first: keys 1, 3, 2 carry their own value there and come
    // out as 3, 2, 1.
    toolkit.SortRevisits();
    EXPECT_EQ(toolkit.GetRevisits().front().key, 3);
    EXPECT_EQ(toolkit.GetRevisits().back().key, 1);
}

TEST(Keys, PausesEndWhereTheDictionaryCanCountThem) {
    Writer writer;
    for (int i = 0; i < 65'537; ++i) writer.put(TK_Terminator(TKE_Pause));
    // 65,535 is the largest number that fits into 16 bits. The two pauses beyond it are still
    // written but not recorded. A recorded offset is the place behind the pause, hence 1 for the
    // first.
    EXPECT_EQ(writer.state.pause_offsets.size(), 65'535u);
    EXPECT_EQ(writer.state.pause_offsets.front(), 1);
}

class Files : public testing::Test {
protected:
    // Returns the full path, so that a call can stand where a file name is wanted. Using a name
    // again replaces the earlier file.
    std::string put(const std::string& name, const std::string& bytes) {
        testing_support::writeFile(path(name), bytes);
        return path(name);
    }
    std::string path(const std::string& name) const { return m_scratch / name; }

private:
    testing_support::Scratch m_scratch;
};

TEST_F(Files, DictionaryLeadsToAnObject) {
    Writer writer;
    writer.options.write_flags = Write_Dictionary | Write_Tag_Everything;
    writer.put(TK_Header());
    const size_t object = writer.bytes().size();
    writer.SetLastKey(7);
    writer.put(TK_Instance(0, 0, 0, 1, 0, nullptr));
    writer.put(TK_Dictionary());
    writer.put(TK_Terminator());

    Toolkit reader;
    const std::string name = put("model", writer.bytes());
    ASSERT_EQ(ParseStreamFile(name.c_str(), &reader), TK_Done) << reader.message;
    // Directly after the parse this fails, and it works further down, once FindEntity has
    // succeeded.
    EXPECT_EQ(reader.FindDictionary(), TK_Error);
    char byte = 0;
    int got = 0;
    // Key 7 was known to the writer alone. The reader numbered the object without a key, so it is
    // sought as -1, and the second argument has to be 1, as 0 finds nothing.
    ASSERT_EQ(reader.FindEntity(-1, 1), TK_Ok) << reader.message;
    reader.ReadBuffer(&byte, 1, got);
    EXPECT_EQ(byte, writer.bytes()[object]);
    EXPECT_EQ(reader.FindEntity(-1, 0), TK_NotFound);
    ASSERT_EQ(reader.FindDictionary(), TK_Ok);
    reader.ReadBuffer(&byte, 1, got);
    EXPECT_EQ(byte, 'D');

    // The last five bytes of a stream with a dictionary are the dictionary's offset and the
    // termination. "12345" is just long enough for that but leads nowhere, and "1" is too short.
    for (const char* broken : {"12345", "1"}) {
        reader.OpenFile(put("broken", broken).c_str());
        EXPECT_EQ(reader.FindDictionary(), TK_Error);
    }
}

// Its objects are Renumbers, whose values are their keys.
struct Keyed_Reader : Toolkit {
    struct Object : TK_Renumber {
        explicit Object(std::vector<int>& values) : TK_Renumber(TKE_Renumber_Key_Global), values(values) {}
        TK_Status Execute(BStreamFileToolkit& toolkit) override {
            values.push_back(value);
            // Makes the value the key that the "q" behind the object numbers, which is how
            // FindEntity can later find it.
            toolkit.SetLastKey(value);
            return TK_Ok;
        }
        std::vector<int>& values;
    };
    // The body runs after `values` has been constructed, so the handler may keep a reference to
    // it.
    Keyed_Reader() { ReplaceOpcodeHandler(TKE_Renumber_Key_Global, new Object(values)); }

    // The objects from there to where `mode` stops.
    std::vector<int> read_from(int key, int mode, size_t block) {
        values.clear();
        EXPECT_EQ(FindEntity(key), TK_Ok) << message;
        std::string bytes(block, '\0');
        TK_Status status = TK_NeedMoreData;
        // Reads on until the parse stops by itself. If the file ends first, the status is still
        // TK_NeedMoreData and the check below fails.
        for (int got = 0; status == TK_NeedMoreData && ReadBuffer(bytes.data(), int(block), got) == TK_Ok;) {
            status = ParseStreamBuffer(bytes.data(), got, mode);
        }
        EXPECT_EQ(status, TK_Done) << message;
        return values;
    }

    std::vector<int> values;
};

TEST_F(Files, ASoughtObjectIsReadAloneWhereverTheReaderStoodBefore) {
    // Builds the file by hand. An entry of the dictionary holds the index, counted from 0 and thus
    // key - 1, and the offset taken before the object is appended. Objects 1 and 2 lie in
    // stretches of their own, so their offset is that of the "Z"; object 3 is plain. The \1 behind
    // each is the pause for Parse_To_Pause.
    std::string stream = header + "I" + raw(Write_Dictionary) + "(\1s";
    std::string places;
    for (const int key : {1, 2, 3}) {
        places += raw(key - 1) + "\1" + raw(int(stream.size()));
        const std::string object = "K" + raw(key) + "q\1";
        stream += key < 3 ? "Z" + deflated(object + "z") : object;
    }
    stream += ")";
    stream += "D" + hex("00") + raw(3) + places + raw(int(stream.size())) + termination;

    Keyed_Reader reader;
    ASSERT_EQ(ParseStreamFile(put("model", stream).c_str(), &reader), TK_Done) << reader.message;
    for (const size_t block : {size_t{1}, size_t{7}, stream.size()}) {
        for (const int mode : {Parse_To_Pause, Parse_One_Object}) {
            for (const int key : {1, 2, 1, 3, 2}) {
                EXPECT_THAT(reader.read_from(key, mode, block), ElementsAre(key)) << mode << ", " << block;
            }
        }
        EXPECT_THAT(reader.read_from(2, Parse_All, block), ElementsAre(2, 3));
        // Leaves the reader within an open segment and an unfinished operand. The next FindEntity
        // must drop all that, or the first bytes it reads would complete the old K.
        reader.parse("(\1a:K\1");
    }
}

// The parsed bytes come from memory and the open file is another one, so a seek within an Execute
// must not cost the reader its place in the stretch. The count proves it: Z, six opcodes for three
// segments, z and the termination make nine.
TEST_F(Files, AnExecuteMayLookElsewhere) {
    struct Looking : TK_Close_Segment {
        TK_Status Execute(BStreamFileToolkit& toolkit) override { return toolkit.SeekFile(0); }
    };
    const std::string stream = "Z" + deflated(segments(3) + "z") + termination;
    for (const int mode : {Parse_All, Parse_One_Object}) {
        Toolkit reader;
        reader.OpenFile(put("other", "x").c_str());
        reader.ReplaceOpcodeHandler(TKE_Close_Segment, new Looking);
        for (std::string rest = stream; !rest.empty(); rest = rest.substr(rest.size() - reader.GetUnconsumed())) {
            EXPECT_EQ(reader.parse(rest, SIZE_MAX, mode), TK_Done) << reader.message;
        }
        EXPECT_EQ(reader.state.sequence, 9);
    }
}

TEST_F(Files, AnExecuteMayLookElsewhereAndPause) {
    struct Looking : TK_Renumber {
        Looking(std::vector<int>& values, const int64_t& place)
            : TK_Renumber(TKE_Renumber_Key_Global), values(values), place(place) {}
        TK_Status Execute(BStreamFileToolkit& toolkit) override {
            values.push_back(value);
            // Goes away and comes back to the end of the block that the caller has just read.
            // `place` is a reference, so it follows the caller's count.
            toolkit.SeekFile(0);
            toolkit.SeekFile(place);
            return TK_Pause;
        }
        std::vector<int>& values;
        const int64_t& place;
    };
    std::string stretch;
    for (const int key : {1, 2, 3, 4}) stretch += "K" + raw(key);
    const std::string stream = header + "Z" + deflated(stretch + "z") + termination;
    for (size_t block = 1; block <= stream.size(); ++block) {
        std::vector<int> values;
        int64_t place = 0;
        Toolkit reader;
        reader.ReplaceOpcodeHandler(TKE_Renumber_Key_Global, new Looking(values, place));
        reader.OpenFile(put("model", stream).c_str());
        std::string held(block, '\0');
        TK_Status status = TK_NeedMoreData;
        for (int got = 0; status == TK_NeedMoreData && reader.ReadBuffer(held.data(), int(block), got) == TK_Ok;) {
            place += got;
            const char* rest = held.data();
            // After a pause the rest of the block is parsed again, even when no bytes are left,
            // because inflated objects may still be waiting in the reader. `rest` has to move on
            // before `got` is overwritten.
            do {
                status = reader.ParseStreamBuffer(rest, got);
                rest += got - reader.GetUnconsumed();
                got = reader.GetUnconsumed();
            } while (status == TK_Pause);
        }
        EXPECT_EQ(status, TK_Done) << reader.message;
        EXPECT_THAT(values, ElementsAre(1, 2, 3, 4)) << block;
    }
}

TEST_F(Files, ACallerMayLookElsewhereBetweenTwoBlocks) {
    const std::string stream = header + "Z" + deflated("K" + raw(1) + "K" + raw(2) + "z") + termination;
    for (size_t cut = 1; cut < stream.size(); ++cut) {
        Keyed_Reader reader;
        reader.OpenFile(put("model", stream).c_str());
        std::string bytes(stream.size(), '\0');
        int got = 0;
        reader.ReadBuffer(bytes.data(), int(cut), got);
        ASSERT_EQ(reader.ParseStreamBuffer(bytes.data(), got), TK_NeedMoreData);
        reader.SeekFile(-1);
        // This overwrites the start of the caller's buffer as well as moving the file, so the
        // reader must have its own copy of an opcode that was cut in two.
        reader.ReadBuffer(bytes.data(), 1, got);
        reader.SeekFile(int64_t(cut));
        reader.ReadBuffer(bytes.data(), int(bytes.size()), got);
        EXPECT_EQ(reader.ParseStreamBuffer(bytes.data(), got), TK_Done) << reader.message;
        EXPECT_THAT(reader.values, ElementsAre(1, 2)) << cut;
    }
}

TEST_F(Files, ACallerMaySeekBackToWhatAStopHasLeft) {
    std::string stretch;
    for (const int key : {1, 2, 3}) stretch += "K" + raw(key);
    const std::string stream = header + "Z" + deflated(stretch + "z") + "Z" + deflated(stretch + "z") + termination;
    for (size_t block = 1; block <= stream.size(); ++block) {
        Keyed_Reader reader;
        reader.OpenFile(put("model", stream).c_str());
        std::string bytes(block, '\0');
        int got = 0;
        // `at` is the place up to which bytes were consumed, so every round seeks back and reads
        // the leftover again. Within a stretch it may stand still while several inflated objects
        // come out one by one, and these must outlast the seek.
        for (int64_t at = 0; at < int64_t(stream.size()); at += got - reader.GetUnconsumed()) {
            reader.SeekFile(at);
            reader.ReadBuffer(bytes.data(), int(block), got);
            ASSERT_NE(reader.ParseStreamBuffer(bytes.data(), got, Parse_One_Object), TK_Error) << reader.message;
        }
        EXPECT_THAT(reader.values, ElementsAre(1, 2, 3, 1, 2, 3)) << block;
    }

    // The next stretch is another place, also when all of the first has been inflated, and the file stands there.
    const size_t next = header.size() + 1 + deflated(stretch + "z").size();
    Keyed_Reader reader;
    reader.OpenFile(put("model", stream).c_str());
    std::string first(next, '\0');
    int got = 0;
    reader.ReadBuffer(first.data(), int(next), got);
    reader.parse(stream, SIZE_MAX, Parse_One_Object);
    // Stops right after object 1, while 2 and 3 of the first stretch are still to come. If the
    // seek to `next` did not discard them, they would turn up before the second 1, 2, 3.
    while (reader.values.empty()) {
        reader.parse(stream.substr(stream.size() - reader.GetUnconsumed()), SIZE_MAX, Parse_One_Object);
    }
    reader.SeekFile(int64_t(next));
    reader.values.clear();
    reader.parse(stream.substr(next));
    EXPECT_THAT(reader.values, ElementsAre(1, 2, 3));
}

TEST_F(Files, ACallerMayLookElsewhereWhileItHoldsBytesThatItHasRead) {
    std::string stretch;
    for (const int key : {1, 2, 3}) stretch += "K" + raw(key);
    std::string stream = header + "I" + raw(Write_Dictionary) + "Z" + deflated(stretch + "z") + "K" + raw(4);
    stream += "D" + hex("00") + raw(0) + raw(int(stream.size())) + termination;
    for (size_t block = 1; block <= stream.size(); ++block) {
        Keyed_Reader reader;
        reader.OpenFile(put("model", stream).c_str());
        std::string held(block, '\0');
        for (int64_t at = 0; at < int64_t(stream.size());) {
            int got = 0;
            held.resize(block);
            reader.ReadBuffer(held.data(), int(block), got);
            at += got;
            for (held.resize(got); !held.empty(); held.erase(0, held.size() - reader.GetUnconsumed())) {
                reader.FindDictionary();
                // `at` is the end of the bytes read, not the place of the parse, which may be
                // anywhere in `held`. Coming back there must leave both the stretch and an
                // unfinished opcode intact.
                reader.SeekFile(at);
                ASSERT_NE(reader.ParseStreamBuffer(held.data(), int(held.size()), Parse_One_Object), TK_Error);
            }
        }
        EXPECT_THAT(reader.values, ElementsAre(1, 2, 3, 4)) << block;
    }
}

TEST_F(Files, ParseFileBeginsAfreshWhereverAnExecuteHasStoppedIt) {
    struct Stopping : TK_Renumber {
        Stopping() : TK_Renumber(TKE_Renumber_Key_Global) {}
        // The first file thus ends with TK_Done inside its stretch. If K 2 were still waiting when
        // the next file is parsed, it would answer TK_Error.
        TK_Status Execute(BStreamFileToolkit&) override { return value == 1 ? TK_Done : TK_Error; }
    };
    const std::string stopped = put("stopped", header + "Z" + deflated("K" + raw(1) + "K" + raw(2) + "z"));
    Toolkit reader;
    reader.ReplaceOpcodeHandler(TKE_Renumber_Key_Global, new Stopping);
    for (const std::string& file : {stopped, put("next", header + segments(3) + termination)}) {
        reader.SetFileName(file.c_str());
        EXPECT_EQ(reader.ParseFile(), TK_Done) << reader.message;
    }
}

TEST_F(Files, ParseFileSaysWhyItStopped) {
    const auto parse = [&](const std::string& bytes) { return ParseStreamFile(put("model", bytes).c_str(), 0u); };
    EXPECT_EQ(parse(header + segments(10'000) + termination), TK_Done);
    EXPECT_EQ(parse(header + segments(1)), TK_Error);
    // A file of a newer version is tried all the same. The version is given as the reason just
    // when something in it fails, as the unknown opcode in the next line does.
    EXPECT_EQ(parse(";; HSF V16.00 \n" + termination), TK_Done);
    EXPECT_EQ(parse(";; HSF V16.00 \nm"), TK_VersionTooNew);
    EXPECT_EQ(parse(";; HSF V16"), TK_Error);
    EXPECT_EQ(ParseStreamFile(u"no such file", 0u), TK_Error);

    Toolkit reader;
    reader.options.block_size = 4;
    // Header and termination are 16 bytes, read in blocks of 4. The answer turns false once 8
    // bytes are done, and that cancels the parse.
    reader.options.progress = [](uint64_t done, uint64_t size) { return done < size / 2; };
    EXPECT_EQ(ParseStreamFile(put("model", header + termination).c_str(), &reader), TK_Cancelled);
}

TEST_F(Files, AreWrittenAndReadThroughTheToolkit) {
    Toolkit toolkit;
    EXPECT_EQ(toolkit.WriteBuffer("x", 1), TK_Error);
    // On Linux this device can be opened, but writing to it fails for lack of space. As the write
    // is buffered, the failure may show only on closing, so the result of WriteBuffer is not
    // checked.
    ASSERT_EQ(toolkit.OpenFile("/dev/full", true), TK_Ok);
    toolkit.WriteBuffer("x", 1);
    EXPECT_EQ(toolkit.CloseFile(), TK_Error);
    EXPECT_EQ(toolkit.message, "file close failure");

    DWFCore::DWFBufferInputStream stream("abc", 3);
    toolkit.OpenStream(&stream);
    uint64_t size = 0;
    char bytes[4] = {};
    int got = 0;
    toolkit.GetFileSize(size);
    EXPECT_EQ(size, 3u);
    toolkit.SeekFile(1);
    // Fewer bytes than asked for are no error as long as there are some; the following read gets
    // none and fails.
    EXPECT_EQ(toolkit.ReadBuffer(bytes, 3, got), TK_Ok);
    EXPECT_STREQ(bytes, "bc");
    EXPECT_EQ(toolkit.ReadBuffer(bytes, 3, got), TK_Error);
    EXPECT_EQ(toolkit.message, "end of stream");
}

TEST_F(Files, LogMayBeSwitchedInTheMiddleOfAnOpcode) {
    for (const bool at_first : {false, true}) {
        std::vector<TK_Reference> references;
        Toolkit reader;
        collect(reader, TKE_Reference, references);
        reader.SetLogFile(path("log").c_str());
        reader.options.logging = at_first;
        // Stops between the two characters of the condition. The handler must go on from there
        // although logging is switched at that point, in either direction.
        reader.parse("r" + raw(7) + "\2a");
        reader.options.logging = !at_first;
        EXPECT_EQ(reader.parse("b" + termination), TK_Done);
        ASSERT_EQ(references.size(), 1u);
        EXPECT_EQ(references[0].condition, "ab");
    }
}

TEST_F(Files, LogHasALineForEachOpcodeHoweverItArrives) {
    Toolkit reader;
    reader.options.logging = true;
    reader.SetLogFile(path("log").c_str());
    // Single bytes make the handlers start over or resume many times, yet each opcode may be
    // logged just once. The log is read while the reader still exists, so its lines must already
    // be in the file.
    reader.parse("(\2abq\x89", 1);
    EXPECT_EQ(testing_support::readFile(path("log")),
              "     1: 0x28 (()    Open_Segment        (ab)\n"
              "     2: 0x71 (q)    Tag                 [0]\n"
              "     3: 0x89        -- 0x88 --          \n"
              "TK_Error.  unhandled opcode 0x89        -- 0x88 --           read");
}

}  // namespace
