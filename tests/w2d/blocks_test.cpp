// Block references and what stands in them, the directory, and the opcodes that carry data for others.

#include <gmock/gmock.h>

#include "dwf/duzizu/blocks/directory.h"
#include "dwf/duzizu/blocks/embed.h"
#include "dwf/duzizu/blocks/user_data.h"
#include "tests/w2d/streams.h"

using namespace w2d_test;
using testing::EndsWith;

namespace {

const WT_Guid guid(1, 2, 3, {0xA0, 1, 2, 3, 4, 5, 6, 7});
// The three numbers are written in decimal, the last eight bytes as hexadecimal on a line of their
// own.
const std::string guid_text = "\r\n   (Guid 1 2 3 \r\n\tA001020304050607 )";
// The size 13 hex is 19 and counts what follows it: opcode 2, the numbers 4, 2 and 2, the eight
// bytes, and the closing brace.
const std::string guid_binary = bytes("'{' 13 00 00 00 4A 01 01 00 00 00 02 00 03 00 A0 01 02 03 04 05 06 07 '}'");
// The second byte is the brace that closes a binary opcode, so a reader that looked for the brace
// instead of trusting the stated size would stop one byte early.
constexpr uint8_t payload[] = {0xAB, '}'};

const uint8_t* as_bytes(const char* text) { return reinterpret_cast<const uint8_t*>(text); }

// No field has its starting value.
WT_BlockRef filled(WT_BlockRef::WT_BlockRef_Format format) {
    WT_BlockRef block(format);
    block.block_size = 77;
    block.block_guid = block.guid_9 = block.guid_10 = block.guid_13 = block.guid_17 = block.guid_19 = guid;
    block.time_3 = block.time_4 = block.time_12 = block.time_14 = block.time_16 = block.time_18 =
        block.time_20 = {3, 4};
    block.flag_6 = block.flag_7 = block.flag_15 = block.flag_22 = block.flag_23 = block.flag_24 = true;
    block.encryption = WT_Encryption::Reserved1;
    block.block_meaning = WT_Block_Meaning::Seal;
    block.orientation = WT_Orientation::Decoupled;
    block.alignment = WT_Alignment::Align_Top;
    block.int_11 = block.int_21 = -21;
    block.real_25 = 2.5;
    block.short_27 = 27;
    block.short_30 = -30;
    block.reals_29 = {2, -9};
    block.reals_31 = {3, 1e20};
    block.points_32 = {{{1, -2}, {3, 4}}};
    // The quote and the parenthesis could each end a text field too early if the password were not
    // read by its fixed length.
    block.password.set(WT_Counted_String("it's (secret"));
    block.ints_34 = {5, 6, 7};
    block.matrix_35[12] = 0.5;
    return block;
}

TEST(BlockDefinitions, Forms) {
    // Keywords are padded with blanks to a width of their kind, here 9 and for an alignment 18, so
    // the length of the text does not depend on the value.
    expect_round_trip(WT_Block_Meaning(2), ASCII, "\r\n   (BlockMeaning 'Seal     ')");
    expect_round_trip(WT_Block_Meaning(64), Binary, bytes("'{' 05 00 00 00 42 01 40 00 '}'"));
    expect_round_trip(WT_Encryption(8), ASCII, "\r\n   (Encryption 'Reserved3')");
    expect_round_trip(WT_Encryption(), Binary, bytes("'{' 05 00 00 00 43 01 01 00 '}'"));
    expect_round_trip(WT_Orientation(4), ASCII, "\r\n   (Orientation 'Decoupled       ')");
    expect_round_trip(WT_Orientation(2), Binary, bytes("'{' 05 00 00 00 45 01 02 00 '}'"));
    expect_round_trip(WT_Alignment(256), ASCII, "\r\n   (Alignment 'Align_Bottom_Left ')");
    expect_round_trip(WT_Alignment(), Binary, bytes("'{' 05 00 00 00 47 01 00 04 '}'"));
    expect_round_trip(guid, ASCII, guid_text);
    expect_round_trip(guid, Binary, guid_binary);

    // The password takes 32 bytes, the two characters and 30 zeros, and is not escaped even in
    // text. The binary size 23 hex is 35: opcode 2, password 32, brace 1.
    const std::string password = "')" + std::string(30, 0);
    expect_round_trip(WT_Password({'\'', ')'}), ASCII, "\r\n   (Psswd '" + password + "')");
    expect_round_trip(WT_Password({'\'', ')'}), Binary, bytes("'{' 23 00 00 00 4B 01") + password + '}');
    // A zero ends the password, so the character behind it is not carried and the result equals an
    // empty one.
    EXPECT_EQ(written(WT_Password({0, 'x'}), Binary), written(WT_Password(), Binary));
}

TEST(BlockDefinitions, ValuesWithoutAKeyword) {
    EXPECT_EQ(outcome("(Encryption None)"), WT_Result::Internal_Error);
    EXPECT_EQ(outcome(bytes("'{' 05 00 00 00 42 01 03 00 '}'")), WT_Result::Internal_Error);
    // A meaning is more lenient in text than an encryption: a word that it does not match reads as
    // None, and a number without a keyword leaves the place empty when written. The same number 3
    // in binary is an error.
    EXPECT_EQ(Reader(stream("(BlockMeaning Seal)")).first<WT_Block_Meaning>().get(), WT_Block_Meaning::None);
    EXPECT_EQ(written(WT_Block_Meaning(3), ASCII), "\r\n   (BlockMeaning )");
}

TEST(BlockRef, EachFormatHasItsSizeAndSurvivesBothForms) {
    // In the order of the format numbers, starting at Graphics_Hdr. A size counts the opcode, the
    // fields and the closing brace.
    const uint32_t sizes[] = {162, 236, 226, 242, 242, 266, 64, 64, 64, 64, 88, 9, 84, 201, 88};
    for (uint16_t i = 0; i < std::size(sizes); ++i) {
        SCOPED_TRACE(i);
        const WT_BlockRef block = filled(WT_BlockRef::WT_BlockRef_Format(WT_BlockRef::Graphics_Hdr + i));
        EXPECT_EQ(block.compute_size(false), sizes[i]);
        // An opcode in the stream adds 5 bytes to its size, the opening brace and the size field.
        // An entry in the directory has 4 more for the offset of its block, hence 9.
        EXPECT_EQ(block.binary_length(true), sizes[i] + 9);
        EXPECT_EQ(written(block, Binary, 55).size(), sizes[i] + 5);
        // Guards the round trip below: if the filled reference equalled a fresh one, a field lost
        // on the way would go unnoticed.
        EXPECT_FALSE(block == WT_BlockRef(block.format()));
        for (Form form : {ASCII, Binary}) expect_round_trip(block, form, written(block, form, 55), 55);
    }
}

TEST(BlockRef, Bytes) {
    // 4D hex is the block size of 77, and the two flags are written as the digits '1', not as
    // bytes of value 1. The size 9 is opcode 2, block size 4, flags 2 and brace 1.
    EXPECT_EQ(written(filled(WT_BlockRef::Null), Binary, 55), bytes("'{' 09 00 00 00 5A 01 4D 00 00 00 '11}'"));
    expect_round_trip(WT_BlockRef(WT_BlockRef::Bare), Binary, bytes("'{' 03 00 00 00 5E 01 '}'"), 55);

    const WT_BlockRef header = filled(WT_BlockRef::Graphics_Hdr);
    const std::string time = " \r\n   (Time 00000000003 00000000004) ";
    // Numbers are padded to 11 characters and the short ones to 6. The fixed width lets the block
    // size be filled in later without moving what follows it.
    EXPECT_EQ(written(header, ASCII, 55),
              "\r\n(BlockRef 'Graphics_Hdr' 00000000077  " + guid_text + ' ' + time + time +
                  " \r\n   (Encryption 'Reserved1') 1 1 -0000000021 1 1 1 000000002.5"
                  " \r\n   (Orientation 'Decoupled       ')     27  \r\n   (Alignment 'Align_Top         ') "
                  "00000000002 -0000000009    -30 00000000003 0000001e+20 "
                  "00000000001,-0000000002 00000000003,00000000004 )");
    // Numbers stand with the low byte first: EB FF FF FF is -21, 1B 00 is 27 and E2 FF is -30.
    // Orientation and alignment are nested opcodes with their own braces and sizes.
    EXPECT_THAT(written(header, Binary, 55),
                EndsWith(bytes("'11' EB FF FF FF '111' 00 00 00 00 00 00 04 40 '{' 05 00 00 00 45 01 04 00 '}' 1B 00"
                               "'{' 05 00 00 00 47 01 04 00 '}' 00 00 00 00 00 00 00 40 00 00 00 00 00 00 22 C0 E2 FF"
                               "00 00 00 00 00 00 08 40 40 8C B5 78 1D AF 15 44"
                               "01 00 00 00 FE FF FF FF 03 00 00 00 04 00 00 00 '}'")));
}

TEST(BlockRef, OneWithoutAFormLeavesNothingInTheStream) {
    WT_BlockRef misaligned(WT_BlockRef::Graphics_Hdr);
    // No keyword belongs to 3. The alignment comes late among the fields, so the failure must be
    // noticed before the earlier ones reach the stream.
    misaligned.alignment = 3;
    Writer writer(ASCII, 55), package(Binary, 600);
    EXPECT_EQ(misaligned.serialize(writer), WT_Result::Internal_Error);
    EXPECT_EQ(WT_BlockRef(WT_BlockRef::Bare).serialize(writer), WT_Result::Internal_Error);
    // A refused reference must not be listed either, or the directory would point to a block that
    // was never written.
    EXPECT_TRUE(writer.directory().is_empty());
    EXPECT_EQ(WT_BlockRef().serialize(package), WT_Result::Usage_Error);
    EXPECT_EQ(WT_Directory().serialize(package), WT_Result::Usage_Error);
    EXPECT_EQ(WT_SignData().serialize(package), WT_Result::Usage_Error);
    EXPECT_EQ(writer.body() + package.body(), "");
}

TEST(BlockRef, AssignmentTakesWhatTheFormatCarries) {
    WT_BlockRef block = filled(WT_BlockRef::Thumbnail);
    // The new value has the format Null, which carries the two flags. So flag_6 is replaced and
    // int_21 keeps its -21, while the matrix goes back to the identity although Null does not
    // carry it.
    block = WT_BlockRef();
    EXPECT_FALSE(block.flag_6);
    EXPECT_EQ(block.int_21, -21);
    EXPECT_TRUE(block.matrix_35.is_identity());
}

TEST(BlockRef, ReadingListsItAndMakesItTheWantedOne) {
    // Of the three numbers, 5 is the block size. The flag given as 2 reads as false, since only 1
    // stands for true here.
    Reader reader(stream("(BlockRef Null 5 2 1)", 55), Byte_By_Byte);
    ASSERT_EQ(reader.directory().count(), 1u);
    EXPECT_EQ(reader.directory()[0].block_size, 5u);
    EXPECT_FALSE(reader.wanted_rendition().blockref().flag_6);
    EXPECT_TRUE(reader.wanted_rendition().blockref().flag_7);
    EXPECT_EQ(outcome("(BlockRef Newer 5 0 1)", 55), WT_Result::Corrupt_Data);
}

TEST(Directory, ClosingWritesItAndFillsInTheSizes) {
    const auto one_block = [](Form form) {
        Writer writer(form, 55);
        // Changing one flag makes the wanted reference differ from the starting one, so the title
        // has to bring it into the stream.
        writer.wanted_rendition().blockref().flag_7 = true;
        EXPECT_EQ(WT_Title("t").serialize(writer), WT_Result::Success);
        return writer.finish().substr(header().size());
    };
    // The reference takes 14 bytes and the title 9, which gives the block size 17 hex, or 23. The
    // block starts at 0C, behind the 12 bytes of header, so the directory starts at 12 + 23 = 35,
    // or 23 hex, its last number.
    EXPECT_EQ(one_block(Binary),
              bytes("'{' 09 00 00 00 5A 01 17 00 00 00 '01}(Title t)'"
                    "'{' 1D 00 00 00 60 01 01 00 00 00"
                    "'{' 0D 00 00 00 5A 01 0C 00 00 00 17 00 00 00 '01}' 23 00 00 00 '}(EndOfDWF)\r\n'"));
    // The same sum in text: reference 36 and title 11, line breaks included, make 47, and 12 + 47
    // = 59 is where the directory starts.
    EXPECT_EQ(one_block(ASCII),
              "\r\n(BlockRef 'Null' 00000000047 0 1 )\r\n(Title t)\r\n(Directory 00000000001 "
              "\r\n(BlockRef 'Null' 00000000012 00000000047 0 1 ) 00000000059)\r\n(EndOfDWF)\r\n");
}

TEST(Directory, CanBeSkippedWhateverItsEntriesHold) {
    WT_Directory directory;
    // The entries hold nested opcodes and a password with a quote and a parenthesis, none of which
    // may be taken for the end of the directory.
    directory.add(filled(WT_BlockRef::Redline_Hdr));
    directory.add(filled(WT_BlockRef::Preview));
    for (Form form : {ASCII, Binary}) expect_round_trip(directory, form, written(directory, form, 55), 55);
}

TEST(CarriedData, Forms) {
    WT_Guid_List guids;
    expect_round_trip(guids, Binary, bytes("'{' 07 00 00 00 68 01 00 00 00 00 '}'"));
    expect_round_trip(WT_SignData(guids, 0, nullptr, true), ASCII, "\r\n(SignData 0 0  )", 55);
    // The digit after the opcode tells whether a GUID list follows: '0' here, '1' once a GUID is
    // in the list.
    expect_round_trip(WT_SignData(guids, 2, payload, false), Binary,
                      bytes("'{' 0A 00 00 00 66 01 '0' 02 00 00 00 AB '}}'"), 55);
    guids.add(guid);
    expect_round_trip(WT_SignData(guids, 2, payload, true), ASCII,
                      "\r\n(SignData 1\r\n   (GuidList 1 " + guid_text + " ) 2 \r\n\tAB7D )", 55);
    // 2E hex is 46: opcode 2, digit 1, the nested list 36, data size 4, data 2 and brace 1. The
    // list in turn states 1F hex, 31, to which its own brace and size field add 5.
    expect_round_trip(WT_SignData(guids, 2, payload, true), Binary,
                      bytes("'{' 2E 00 00 00 66 01 '1{' 1F 00 00 00 68 01 01 00 00 00") + guid_binary +
                          bytes("'}' 02 00 00 00 AB '}}'"),
                      55);
    expect_round_trip(WT_UserData("d"), ASCII, "\r\n(UserData 'd' 0  )");
    expect_round_trip(WT_UserData("\xE9'", 2, payload, false), Binary,
                      bytes("'{' 0E 00 00 00 62 01 27 E9 5C 27 27 02 00 00 00 AB '}}'"));
    // The stated size is 10, but 11 bytes follow it up to and including the brace. Skipping still
    // has to find the end of an opcode whose size is one short.
    EXPECT_TRUE(can_be_skipped(bytes("'{' 0A 00 00 00 62 01 27 5C 27 27 00 00 00 00 '}'")));
    Writer writer(Binary);
    EXPECT_EQ(WT_UserData(u"\u4E2D").serialize(writer), WT_Result::Usage_Error);
}

TEST(CarriedData, CountsThatTheStreamDoesNotBack) {
    // A count is only a claim. Huge ones must end in an error once the stream runs dry, not in
    // storage for two thousand million entries, and negative ones must not be turned into large
    // sizes.
    const std::pair<std::string, WT_Result> cases[] = {
        {"(UserData d -1 )", WT_Result::Corrupt_Data},
        {"(UserData d 2000000000 AB)", WT_Result::End_Of_Stream},
        {bytes("'{' 00 00 00 00 66 01 '0' FF FF FF 7F"), WT_Result::End_Of_Stream},
        {bytes("'{' 07 00 00 00 68 01 FF FF FF FF '}'"), WT_Result::Internal_Error},
        {"(GuidList 2000000000 )", WT_Result::Corrupt_Data},
        {"(Directory 2000000000 )", WT_Result::Corrupt_Data},
        {"(Embedded_Font 1 1 1 -5 a 0 (0 ))", WT_Result::Corrupt_Data},
        {"(Embedded_Font 1 1 1 1 a 1 b 0 )", WT_Result::Corrupt_Data}};
    for (const auto& [body, result] : cases) EXPECT_EQ(outcome(body, 55), result) << body;
}

TEST(CarriedData, ASecondReadReplacesTheFirst) {
    Memory_File file(stream("(UserData a 1 AB)(UserData b 3 010203)"));
    file.set_file_mode(WT_File::Read);
    ASSERT_EQ(file.open(), WT_Result::Success);
    ASSERT_EQ(file.read_and_dispatch_next(), WT_Result::Success);
    // Starts out on the two bytes of payload. The first read brings one byte and the second brings
    // three, so the object has to take storage of its own and let it grow.
    WT_UserData data("borrowed", 2, payload, false);
    for (int i = 0; i < 2; ++i) ASSERT_EQ(w2d::read_nested(file, data), WT_Result::Success);
    EXPECT_THAT(std::vector(data.data(), data.data() + data.data_size()), testing::ElementsAre(1, 2, 3));
}

TEST(CarriedData, ASignatureNamesItsBlocks) {
    WT_File file;
    for (auto format : {WT_BlockRef::Graphics, WT_BlockRef::Overlay}) file.directory().add(filled(format));
    file.directory().add(WT_BlockRef(WT_BlockRef::User));
    WT_Guid_List guids;
    for (const WT_Guid& each : {WT_Guid(), WT_Guid(9, 9, 9, {}), guid}) guids.add(each);
    const WT_BlockRef_List blocks = WT_SignData(guids, 0, nullptr, true).signed_blocks(file);
    ASSERT_EQ(blocks.count(), 3u);
    // The order follows the GUIDs, not the directory. The empty GUID matches the User block, 9 9 9
    // matches nothing and is passed over, and the last one belongs to both Graphics and Overlay.
    EXPECT_EQ(std::tuple(blocks[0].format(), blocks[1].format(), blocks[2].format()),
              std::tuple(WT_BlockRef::User, WT_BlockRef::Graphics, WT_BlockRef::Overlay));
}

TEST(Embed, Forms) {
    WT_File file;
    WT_Embed embed;
    expect_round_trip(embed, ASCII, "\r\n(Embed '/;' '' '' '')");
    embed.set_whole_mime_type("text/plain;it's", file);
    embed.set_description(u"\u4E2D", file);
    embed.set_filename("f", file);
    embed.set_url("c:\\it's", file);
    // Text beyond single bytes goes out as hexadecimal in double quotes, while backslashes and
    // single quotes in plain text get a backslash in front.
    expect_round_trip(embed, ASCII, "\r\n(Embed 'text/plain;it\\'s' \"4E2D\" 'f' 'c:\\\\it\\'s' )");

    // The three parts of the type share one quoted text, which has no form for this character, so
    // the whole object is refused before anything is written.
    embed.set_mime_subtype(u"\u4E2D", file);
    Writer writer(Binary);
    EXPECT_EQ(embed.serialize(writer), WT_Result::Usage_Error);
    EXPECT_EQ(writer.body(), "");
}

TEST(Embed, SplitsAMimeType) {
    // The first slash ends the type and the semicolon after it starts the options, which may hold
    // further slashes and semicolons. With the semicolon first, as in "a;c/b", the options end at
    // the slash. The same object is used throughout, so parts that are absent have to be emptied.
    const std::array<const char*, 4> cases[] = {
        {"a/b;c/d;e", "a", "b", "c/d;e"}, {"a/b", "a", "b", ""}, {"a", "a", "", ""},
        {"a;c/b", "a", "b", "c"},         {"a/", "a", "", ""},   {nullptr, "", "", ""}};
    WT_File file;
    WT_Embed embed;
    for (const auto& [whole, type, subtype, options] : cases) {
        embed.set_whole_mime_type(whole, file);
        EXPECT_EQ(embed.mime_type(), type);
        EXPECT_EQ(embed.mime_subtype(), subtype);
        EXPECT_EQ(embed.mime_options(), options);
    }
}

TEST(EmbeddedFont, Forms) {
    // The name "a )" holds a blank and a parenthesis, so its end can only be found by its length
    // of 3. The request is shown in text as a signed number, which turns FFFFFF01 hex into -255.
    const WT_Embedded_Font font(0xFFFFFF01, 4, 3, 2, payload, 3, as_bytes("a )"), 1, as_bytes("b"), false);
    expect_round_trip(font, ASCII, "\r\n   (Embedded_Font -255 4 3 3 a ) 1 b (2 \r\n\tAB7D))");
    expect_round_trip(
        font, Binary,
        bytes("'{' 1B 00 00 00 3E 01 01 FF FF FF 04 03 03 00 00 00 'a )' 01 00 00 00 'b' 02 00 00 00 AB '}}'"));

    const WT_Embedded_Font blank(1, 1, 1, 0, nullptr, 2, as_bytes(" a"), 0, nullptr, true);
    // A name that starts with a blank could not be told from the separator in text, so this font
    // goes out in the binary form even to a text stream.
    expect_round_trip(blank, ASCII, written(blank, Binary));
}

TEST(EmbeddedFont, ValuesWithoutAMeaningAreRefused) {
    // Each case has one value out of place next to good ones. Privileges stop short of 0 and 5,
    // character sets short of 0 and 4, and a request of 256 fails although the larger FFFFFF01 hex
    // is accepted above.
    const std::tuple<uint32_t, uint8_t, uint8_t> cases[] = {{256, 1, 1}, {1, 0, 1}, {1, 5, 1}, {1, 1, 0}, {1, 1, 4}};
    Writer writer(Binary);
    for (const auto& [request, privilege, character_set] : cases) {
        const WT_Embedded_Font font(request, privilege, character_set, 0, nullptr, 0, nullptr, 0, nullptr, true);
        EXPECT_EQ(font.serialize(writer), WT_Result::Internal_Error);
    }
    EXPECT_EQ(writer.body(), "");
}

}  // namespace
