// Files that are opened at their directory, and the copying between files.

#include <gmock/gmock.h>

#include "dwf/duzizu/blocks/directory.h"
#include "dwf/duzizu/drawables/origin.h"
#include "dwf/duzizu/drawables/polyline.h"
#include "tests/support/scratch.h"
#include "tests/w2d/streams.h"

using namespace w2d_test;
using namespace testing_support;
using testing::ElementsAre;
using testing::StartsWith;

namespace {

// Written by write_line and compared against wherever a polyline is read back, so both ends differ
// from zero and from each other.
constexpr WT_Logical_Point line[] = {{10, 20}, {30, 45}};

// The GUIDs differ only in their first number and the rest keeps its starting value. A reference
// made afresh can therefore name a block that a stream already holds, which is how titles_of_block
// asks for one.
WT_BlockRef block(uint32_t id) {
    WT_BlockRef reference(WT_BlockRef::Graphics);
    reference.block_guid = {id, 0, 0, {}};
    return reference;
}

// Version and mode have to be set before the call to open, which decides by them whether the
// stream is acceptable. The default of 55 is the version that two_blocks writes.
WT_Result open(WT_File& file, WT_File::WT_File_Mode mode, int version = 55) {
    file.options.set_target_version(version);
    file.set_file_mode(mode);
    return file.open();
}

void write_title(WT_File& file, const char* title) { EXPECT_EQ(WT_Title(title).serialize(file), WT_Result::Success); }

void write_line(WT_File& file) { EXPECT_EQ(WT_Polyline(2, line, false).serialize(file), WT_Result::Success); }

// Blocks 1 and 2, each with its title.
std::string two_blocks(Form form, bool compressed = false, int tab_level = 0) {
    Writer writer(form, 55);
    writer.options.allow_data_compression = compressed;
    writer.tab_level = tab_level;
    // This only states a wish. The title written next brings the reference into the stream ahead
    // of itself, so the order of reference and title decides which block the title belongs to.
    writer.wanted_rendition().blockref() = block(1);
    write_title(writer, "one");
    writer.wanted_rendition().blockref() = block(2);
    write_title(writer, "two");
    // Back to zero before finish, so that what closing writes does not take over the indentation
    // of the blocks.
    writer.tab_level = 0;
    return writer.finish();
}

// The list keeps the order of the stream. A stream that breaks off early fails the expectation on
// the result, but the titles found so far are still returned.
std::vector<std::string> titles(const std::string& stream) {
    const Reader reader(stream);
    EXPECT_EQ(reader.result, WT_Result::End_Of_Drawing);
    std::vector<std::string> found;
    for (const WT_Title* title : reader.all<WT_Title>()) found.emplace_back(title->text().ascii());
    return found;
}

// By way of the directory. The block's own reference must agree with it about the size.
std::vector<std::string> titles_of_block(const std::string& stream, uint32_t id) {
    // The copy is never opened here: copy_blocks_into does that and leaves a finished stream in
    // copy.data. The size is compared with the distance from the end of the header to the end
    // marker, so nothing but the block, not even a directory, may stand between them.
    Memory_File file(stream), copy;
    EXPECT_EQ(open(file, WT_File::Block_Read), WT_Result::Success);
    copy.options.set_target_version(54);
    EXPECT_EQ(file.copy_blocks_into(copy, block(id)), WT_Result::Success);
    EXPECT_EQ(Reader(copy.data).first<WT_BlockRef>().block_size, copy.data.rfind("(EndOfDWF)") - header().size());
    // Copying has to leave the source at its directory, where opening had put it, so that the next
    // object read is the directory and not whatever follows the copied block.
    EXPECT_EQ(file.read_next_object(), WT_Result::Success);
    EXPECT_EQ(file.current_object()->class_id(), WT_Object::Directory_ID);
    return titles(copy.data);
}

// The pair holds the form and whether compression is allowed, which makes four runs of each test
// in the suite.
class BlockModes : public testing::TestWithParam<std::tuple<Form, bool>> {
protected:
    const Form form = std::get<0>(GetParam());
    const bool compressed = std::get<1>(GetParam());
};
INSTANTIATE_TEST_SUITE_P(, BlockModes, testing::Combine(testing::Values(ASCII, Binary), testing::Bool()));

TEST_P(BlockModes, EachBlockCanBeTakenOutAlone) {
    // Indented by 2, so that the offsets and sizes in the directory have to hold for a layout
    // other than the plain one.
    const std::string stream = two_blocks(form, compressed, 2);
    EXPECT_THAT(titles_of_block(stream, 1), ElementsAre("one"));
    EXPECT_THAT(titles_of_block(stream, 2), ElementsAre("two"));
}

TEST_P(BlockModes, ABlockShowsTheSameWithoutThoseBeforeIt) {
    Writer writer(form, 55);
    writer.options.allow_data_compression = compressed;
    // Layer name and link address are the same word, so the text collected below shows at once
    // when one of them was carried over and the other was not.
    const auto write_line_on = [&](int32_t number, const char* name) {
        writer.wanted_rendition().layer() = WT_Layer(writer, number, name);
        writer.wanted_rendition().url() = {0, name, ""};
        write_line(writer);
    };
    writer.wanted_rendition().blockref() = block(1);
    writer.wanted_rendition().color() = WT_Color(255, 0, 0);
    WT_Background(WT_Color(0, 0, 0)).serialize(writer);
    write_line_on(1, "walls");
    write_line_on(2, "doors");
    writer.wanted_rendition().blockref() = block(2);
    // Sets nothing of its own: red, layer 2 and the link to "doors" are all left over from block
    // 1, and the copy has to state them although block 1 is not in it.
    write_line(writer);
    // Layer 1 was already named in block 1. The copy lacks that block, so the name has to come
    // along with block 2, or the lookup by number in the layer list would find no "walls".
    write_line_on(1, "walls");
    Memory_File file(writer.finish()), copy;
    ASSERT_EQ(open(file, WT_File::Block_Read), WT_Result::Success);
    ASSERT_EQ(file.copy_blocks_into(copy, block(2)), WT_Result::Success);

    Plain_Source source(copy.data);
    std::string shown;
    // The callbacks capture nothing and reach the string through this pointer, so the string has
    // to live until read_all is done.
    source.file.context = &shown;
    source.file.polyline_callback = [](WT_Polyline& polyline, WT_File& file) {
        const WT_Rendition& drawn = file.rendition();
        EXPECT_TRUE(std::ranges::equal(polyline.points(), line));
        EXPECT_EQ(drawn.color(), WT_Color(255, 0, 0));
        const WT_Layer* layer = file.layer_list().layer_at_index(drawn.layer().layer_number());
        *static_cast<std::string*>(file.context) +=
            std::string(layer->layer_name().ascii()) + "=" + drawn.url().url_list()[0].address().ascii() + " ";
        return WT_Result();
    };
    source.file.background_callback = [](WT_Background& background, WT_File& file) {
        EXPECT_EQ(background.color().rgba(), WT_Color_RGBA(0, 0, 0));
        *static_cast<std::string*>(file.context) += "on black: ";
        return WT_Result();
    };
    EXPECT_EQ(source.read_all(), WT_Result::End_Of_Drawing);
    // Both callbacks append to one string, so this also fixes the order: the background comes once
    // and before the first line, then the two lines of block 2.
    EXPECT_EQ(shown, "on black: doors=doors walls=walls ");
}

TEST_P(BlockModes, AppendingContinuesTheLastBlockAndAddsOthers) {
    const Scratch scratch;
    const auto path = writeFile(scratch / "blocks.dwf", two_blocks(form, compressed));
    WT_File file;
    file.set_filename(path.c_str());
    ASSERT_EQ(open(file, WT_File::Block_Append), WT_Result::Success);
    // Opening takes the form over from the directory it finds, so that the appended part matches
    // the rest. Compression is chosen by the test itself on the next line.
    EXPECT_EQ(file.options.allow_binary_data, form == Binary);
    file.options.allow_data_compression = compressed;
    // No new reference is wanted yet, so this title falls to block 2 and has to enlarge the size
    // that the directory gives for it.
    write_title(file, "more");
    file.wanted_rendition().blockref() = block(3);
    write_title(file, "three");
    // Still waiting when the file is closed.
    file.wanted_rendition().blockref() = block(4);
    ASSERT_EQ(file.close(), WT_Result::Success);

    const std::string stream = readFile(path);
    EXPECT_THAT(titles(stream), ElementsAre("one", "two", "more", "three"));
    EXPECT_THAT(titles_of_block(stream, 2), ElementsAre("two", "more"));
    EXPECT_THAT(titles_of_block(stream, 3), ElementsAre("three"));
    // Block 4 got no object. Its reference must still have been written on closing and listed,
    // since the copy by way of the directory has to succeed and yield an empty block.
    EXPECT_THAT(titles_of_block(stream, 4), ElementsAre());
}

TEST_P(BlockModes, AppendingNothingChangesNothing) {
    Memory_File file(two_blocks(form, compressed));
    ASSERT_EQ(open(file, WT_File::Block_Append), WT_Result::Success);
    EXPECT_EQ(file.close(), WT_Result::Success);
    // Byte for byte, so whatever closing writes has to equal the directory and the end that stood
    // there before.
    EXPECT_EQ(file.data, two_blocks(form, compressed));
}

TEST(BlockAppend, OpcodesOfAnotherLayoutAreNotWrittenOver) {
    std::string indented = two_blocks(ASCII, false, 9);
    // The offset stated in a text directory counts up to the line break in front of it. The five
    // spaces go in behind that break, so the stated offset remains true while the directory itself
    // moves.
    indented.insert(indented.find("(Directory"), "     ");
    Memory_File file(indented);
    ASSERT_EQ(open(file, WT_File::Block_Append), WT_Result::Success);
    // Read before closing, because the new directory gets another offset. Everything up to the old
    // one is blocks and has to survive unchanged.
    const size_t blocks_end = file.directory().file_offset();
    EXPECT_EQ(file.close(), WT_Result::Success);
    EXPECT_THAT(file.data, StartsWith(indented.substr(0, blocks_end)));
    // The new directory is shorter than the old one, and is still found from the end.
    ASSERT_EQ(open(file, WT_File::Block_Read), WT_Result::Success);
    EXPECT_EQ(file.directory().count(), 2u);
    EXPECT_GT(file.directory().file_offset(), blocks_end);
}

TEST(BlockAppend, WhatIsAppendedHasItsOwnPointsAttributesAndLinks) {
    Writer file(Binary, 55);
    file.wanted_rendition().line_weight() = 7;
    file.wanted_rendition().url() = {0, "old", ""};
    write_line(file);
    Memory_File appended(file.finish());
    ASSERT_EQ(open(appended, WT_File::Block_Append), WT_Result::Success);
    // "old" was already named in the first part and the second "new" repeats the first. A link
    // number that clashed with the earlier part would give the wrong address at the end.
    for (const char* address : {"new", "old", "new"}) {
        appended.wanted_rendition().url() = {0, address, ""};
        write_line(appended);
    }
    ASSERT_EQ(appended.close(), WT_Result::Success);

    Reader reader(appended.data);
    EXPECT_TRUE(std::ranges::equal(reader.all<WT_Polyline>().back()->points(), line));
    // The appended part never asks for a line weight, so its starting value of 0 has to be written
    // out over the 7 that a reader still holds from the first part.
    EXPECT_EQ(reader.rendition().line_weight().weight(), 0);
    EXPECT_EQ(reader.rendition().url().url_list()[0].address(), "new");
}

TEST(BlockAppend, AStreamThatCannotBeContinuedIsLeftAsItIs) {
    const std::string sound = two_blocks(ASCII);
    const std::string early_directory = "(Directory 0 12)(Title kept)";
    // In turn: no directory, an end cut down to "(En", a lone byte, a directory with a title
    // behind it, and a directory that claims offset 12, where the title stands, though it comes 9
    // bytes later.
    for (const std::string& unsound : {stream("(Title t)", 55), sound.substr(0, sound.size() - 9), stream("\x01", 55),
                                       stream(early_directory, 55), stream("(Title t)(Directory 0 12)", 55)}) {
        Memory_File file(unsound);
        EXPECT_EQ(open(file, WT_File::Block_Append), WT_Result::Open_Failed) << unsound;
        // Closing after the failed opening succeeds and must not write an end or a directory.
        EXPECT_EQ(file.close(), WT_Result::Success);
        EXPECT_EQ(file.data, unsound);
    }
}

TEST(BlockRead, FindsTheDirectoryBeforeEachKindOfEnd) {
    // Both state 12 as their offset, the length of the header they follow. The size 13 hex of the
    // binary one is 19: opcode 2, count 4, nested reference 8, offset 4 and brace 1.
    const std::pair<std::string, bool> directories[] = {
        {"(Directory 1 (BlockRef Null 0 0 0 0) 00000000012)", false},
        {bytes("'{' 13 00 00 00 60 01 01 00 00 00 '{' 03 00 00 00 5E 01 '}' 0C 00 00 00 '}'"), true}};
    for (const auto& [directory, binary] : directories) {
        // Line breaks before the end may be plain, carry a doubled carriage return, or be absent,
        // and the search from the end has to step over each.
        for (const char* end : {"\r\n(EndOfDWF)\r\n", "\r\r\n(EndOfDWF)\r\r\n", "(EndOfDWF)\r\n"}) {
            Memory_File file(header(55) + directory + end);
            // A directory cannot be written for a target of 600, but a target of 601 must not keep
            // one from being read.
            ASSERT_EQ(open(file, WT_File::Block_Read, 601), WT_Result::Success);
            EXPECT_EQ(file.directory().count(), 1u);
            EXPECT_EQ(file.options.allow_binary_data, binary);
        }
    }
}

TEST(BlockRead, Refusals) {
    // The last case imitates the tail of a text directory: its digits lead to offset 12, but the
    // object found there is a title.
    const std::tuple<std::string, int, WT_Result> cases[] = {
        {two_blocks(Binary), 54, WT_Result::Open_Failed},
        {header(55), 55, WT_Result::Open_Failed},
        {stream("(Title t)", 55), 55, WT_Result::End_Of_Stream},
        {stream("(Title 00000000012)", 55) + "\r\n", 55, WT_Result::Open_Failed}};
    for (const auto& [stream, version, result] : cases) {
        Memory_File file(stream);
        EXPECT_EQ(open(file, WT_File::Block_Read, version), result) << stream;
    }
    Writer writer(Binary, 55);
    Memory_File copy;
    // The writer was not opened for Block_Read, so it cannot serve as a source of blocks.
    EXPECT_EQ(writer.copy_blocks_into(copy, block(1)), WT_Result::Usage_Error);
}

TEST(BlockRead, ABlockThatRunsPastTheEndIsAFailure) {
    Memory_File file(two_blocks(Binary)), copy;
    ASSERT_EQ(open(file, WT_File::Block_Read), WT_Result::Success);
    file.directory()[0].block_size = UINT32_MAX;
    EXPECT_EQ(file.copy_blocks_into(copy, block(1)), WT_Result::End_Of_Stream);
    // The target was opened by the copying, so the copying also has to close it when it fails
    // halfway.
    EXPECT_EQ(copy.file_mode(), WT_File::Closed);
}

TEST(CopyInto, WritesEachWholeObjectOnceAndLeavesOutTheFrame) {
    Writer source(Binary, 55);
    source.options.allow_data_compression = true;
    write_title(source, "t");
    EXPECT_EQ(WT_Origin({1, 2}).serialize(source), WT_Result::Success);
    write_line(source);
    Memory_File file(source.finish());
    file.arrived = 0;
    ASSERT_EQ(open(file, WT_File::Read), WT_Result::Success);
    Writer target(ASCII);
    WT_Result result;
    // Bytes are let in one at a time, and only when reading asks for more. The count rises from 0,
    // so the incremented value is non-zero and keeps the loop going. An object that is still
    // incomplete must not reach the target, nor be written again on the next try.
    while (result == WT_Result::Success || (result == WT_Result::Need_More_Data && ++file.arrived)) {
        result = file.read_and_dispatch_next_into(target);
    }
    EXPECT_EQ(result, WT_Result::End_Of_Drawing);
    // The header, the compression, the origin and the end of the source leave no trace in the
    // target.
    EXPECT_EQ(target.body(), "\r\n(Title t)" + written(WT_Polyline(2, line, false), ASCII));
}

TEST(CopyInto, ReportsAWriteThatFailed) {
    Memory_File file(stream("(GroupEnd)", 55));
    ASSERT_EQ(open(file, WT_File::Read), WT_Result::Success);
    Writer target(ASCII);
    EXPECT_EQ(file.read_next_object_into(target), WT_Result::Success);
    // The header went through with the first call. (GroupEnd) can be read, but the target refuses
    // it, and that refusal has to come back from the reading call.
    EXPECT_EQ(file.read_next_object_into(target), WT_Result::Usage_Error);
}

class CopyObjects : public testing::Test {
protected:
    // The source gets only a name, since copy_objects_from opens it itself. It is gone when this
    // returns, so whatever the target does later cannot lean on it. A second call in one test
    // overwrites the same scratch file.
    WT_Result copy(const std::string& stream, WT_File& target) {
        WT_File source;
        source.set_filename(writeFile(m_scratch / "source.dwf", stream).c_str());
        return target.copy_objects_from(source);
    }

private:
    Scratch m_scratch;
};

TEST_F(CopyObjects, GivesTheSameStream) {
    for (Form form : {ASCII, Binary}) {
        Writer target(form, 55);
        // The source is compressed and in the opposite form, so block sizes, offsets and the
        // directory cannot be taken over as they are but have to be worked out anew for the
        // target.
        EXPECT_EQ(copy(two_blocks(form == ASCII ? Binary : ASCII, true), target), WT_Result::Success);
        EXPECT_EQ(target.finish(), two_blocks(form));
    }
}

TEST_F(CopyObjects, TheSourceKeepsItsLookBehindWhatTheTargetHadWritten) {
    Writer target(Binary);
    target.wanted_rendition().line_weight() = 7;
    target.wanted_rendition().url() = {0, "own", ""};
    write_line(target);
    // Link 0 means "theirs" in the source, while the target has already used a link of its own.
    // The later (URL 0) has to be resolved by the source's list, not the target's.
    ASSERT_EQ(copy(stream("(Title t)(URL (0 theirs ''))(URL)(URL 0)(Layer 3 x) P 2 0,0 1,1"), target),
              WT_Result::Success);
    EXPECT_EQ(target.wanted_rendition().layer().layer_number(), 3);
    EXPECT_EQ(target.rendition().drawing_info().get<WT_Title>().text(), "t");

    Reader reader(target.finish());
    // The source never mentions a weight and so means 0. The 7 that the target had written must
    // not spill over to the copied line.
    EXPECT_EQ(reader.rendition().line_weight().weight(), 0);
    EXPECT_EQ(reader.rendition().url().url_list()[0].address(), "theirs");
    EXPECT_EQ(reader.all<WT_Layer>().size(), 1u);
}

TEST_F(CopyObjects, AnswersWhyItStopped) {
    const std::pair<std::string, WT_Result> cases[] = {{header() + "(Title t)(Author cut", WT_Result::End_Of_Stream},
                                                       {header() + "(Title t)", WT_Result::End_Of_Stream},
                                                       {stream("(Title t)(Created x)"), WT_Result::Corrupt_Data},
                                                       {stream("(Title t)(GroupEnd)", 55), WT_Result::Usage_Error}};
    for (const auto& [stream, result] : cases) {
        Writer target(Binary);
        EXPECT_EQ(copy(stream, target), result);
        // The title before the trouble is kept in each case, and nothing of the object that failed
        // is left behind it.
        EXPECT_EQ(target.body(), "(Title t)");
    }
    WT_File closed;
    Writer old(Binary, 54), target(Binary);
    // The same empty stream is refused for two reasons that lie with the target: one is not open,
    // the other was opened for version 54. Below, the source without a file name is what fails.
    EXPECT_EQ(copy(stream(""), closed), WT_Result::Usage_Error);
    EXPECT_EQ(copy(stream(""), old), WT_Result::Internal_Error);
    EXPECT_EQ(target.copy_objects_from(closed), WT_Result::Open_Failed);
}

}  // namespace
