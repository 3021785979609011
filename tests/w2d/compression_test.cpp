/*
 * Checks compressed sections against the original bytes, against zlib itself and against tokens
 * spelled out by hand. compressed() writes the content with compression on and "rest" with it off,
 * so a stream also shows whether reading goes on rightly behind a section. expanded() reads it
 * back and returns either the bytes or the printed failure, so good and bad outcomes are both
 * compared as strings. Version 38 yields the LZ scheme, version 55 deflate.
 */
#include <zlib.h>

#include <random>

#include "tests/w2d/streams.h"

using namespace w2d_test;
using Result = WT_Result;

namespace {

constexpr int lz_version = 38, deflate_version = 55;
// The stream's moniker takes 12 bytes, the section's own head 7: '{', four bytes, and two that
// tell the scheme.
constexpr size_t section_start = 12 + 7;

using Dictionary = std::span<const uint8_t>;

// A stream with `content` as its one section, and "rest" behind that.
std::string compressed(const std::string& content, int version, Dictionary dictionary = {}) {
    Writer writer(Binary, version);
    writer.options.dictionary = dictionary;
    writer.options.allow_data_compression = true;
    for (size_t at = 0; at < content.size(); at += 1000) writer.write(std::string_view(content).substr(at, 1000));
    // Turning the option off is what makes the next write close the section with '}'.
    writer.options.allow_data_compression = false;
    writer.write("rest");
    return header(version) + writer.body();
}

// All bytes behind the moniker, or the number of the failure.
std::string expanded(const std::string& stream, Pace pace = Whole, Dictionary dictionary = {}) {
    Memory_File file(stream);
    file.options.dictionary = dictionary;
    // The two reads below ignore their results, so the moniker and the section head must have
    // arrived before them. After that the loop lets in one byte at a time.
    if (pace == Byte_By_Byte) file.arrived = section_start;
    file.set_file_mode(WT_File::Read);
    file.open();
    file.read_and_dispatch_next();
    file.read_and_dispatch_next();
    for (std::string content;;) {
        const Result result = file.input().require(1);
        if (result == Result::End_Of_Stream) return content;
        if (result == Result::Need_More_Data) {
            ++file.arrived;
            continue;
        }
        if (result != Result::Success) return testing::PrintToString(result);
        content.append(file.input().bytes().begin(), file.input().bytes().end());
        file.skip(file.input().bytes().size());
    }
}

// Noise in which pieces come again, from near and from beyond the reach of a match.
std::string mixed_content(size_t size) {
    std::mt19937 random(1);
    std::string content;
    while (content.size() < size) {
        for (int count = random() % 300 + 1; count > 0; --count) content += static_cast<char>(random());
        // The noise above ensures that content is not empty, or the remainder would be by zero. At
        // 100 bytes the start falls on 0 to 99, and substr() cuts a piece at the end.
        content +=
            content.substr(content.size() - 1 - random() % std::min<size_t>(content.size(), 80'000), random() % 900);
        content.append(random() % 40, 'x');
    }
    return content.substr(0, size);
}

TEST(Compression, BothSchemesGiveBackWhatWasWritten) {
    for (int version : {lz_version, deflate_version}) {
        for (size_t size : {1, 4, 15, 270, 3000, 400'000}) {
            const std::string content = mixed_content(size);
            const std::string stream = compressed(content, version);
            EXPECT_EQ(stream.substr(12, 7), bytes(version == lz_version ? "7B 00000000 1000" : "7B 00000000 1100"));
            EXPECT_TRUE(expanded(stream, size <= 3000 ? Byte_By_Byte : Whole) == content + "rest")
                << version << " " << size;
            EXPECT_LT(stream.size(), 500 + size * 3 / 4);
        }
        EXPECT_EQ(expanded(compressed("abcdabcd", version)), "abcdabcdrest");  // ends with a match
    }
}

TEST(Compression, PlainZlibReadsOurSections) {
    const std::string content = mixed_content(100'000);
    const std::string section = compressed(content, deflate_version).substr(section_start);
    std::string result(content.size(), 0);
    uLong size = result.size(), used = section.size();
    // On return zlib has set used to the number of bytes it consumed, so what is left must be the
    // closing brace and "rest".
    ASSERT_EQ(uncompress2(reinterpret_cast<Bytef*>(result.data()), &size,
                          reinterpret_cast<const Bytef*>(section.data()), &used),
              Z_OK);
    EXPECT_TRUE(result == content);
    EXPECT_EQ(section.substr(used), "}rest");
}

TEST(Compression, LZTokensMeanWhatTheFormatSays) {
    const std::string corrupt = testing::PrintToString(Result(Result::Corrupt_Data));
    // In the first case 2F means 15 literals, 05 adds 5 more, and the match is 2 + 3 = 5 long.
    // Offset 6 counts back from the newest byte, 19 - 6 = 13, so "nopqr" follows. Version 22
    // counts from the start instead: offset 1 is 'b'.
    const std::tuple<int, const char*, std::string> cases[] = {
        {38, "2F 05 'abcdefghijklmnopqrst' 06 00 00 '}'", "abcdefghijklmnopqrstnopqr"},
        {38, "FF 05 'abcdefghijklmnopqrst' 01 13 00 00 '}z'", "abcdefghijklmnopqrstabcdefghijklmnopqrsz"},
        {22, "16 'abcdef' 01 00 00 '}'", "abcdefbcde"},
        {38, "14 'abcd' 04 00 00 '}'", corrupt},  // before the start
        {38, "14 'abcd' 02 00 00 '}'", corrupt},  // past the newest byte
        {22, "14 'abcd' 01 00 00 '}'", corrupt},
        {38, "01 'a' 00 'x'", corrupt},
    };
    for (const auto& [version, tokens, expected] : cases) {
        for (const char* moniker : {"7B 00000000 1000", "7B 00000000 2301"}) {
            EXPECT_EQ(expanded(header(version) + bytes(moniker) + bytes(tokens), Byte_By_Byte), expected) << tokens;
        }
    }
    EXPECT_EQ(compressed("abcdefabcde", lz_version).substr(section_start), bytes("26 'abcdef' 05 00 00 '}rest'"));
}

TEST(Compression, ADictionaryPrimesBothSchemesAndIsThenNeeded) {
    const std::string table = mixed_content(4000) + '\0';
    const Dictionary dictionary(reinterpret_cast<const uint8_t*>(table.data()), table.size());
    const std::string content = table.substr(70, 200);
    for (int version : {36, lz_version, deflate_version}) {
        const std::string stream = compressed(content, version, dictionary);
        // Moniker, section head and "}rest" take 24 bytes, which leaves at most 35 for 200 bytes
        // of content.
        EXPECT_LT(stream.size(), 60u);
        EXPECT_EQ(expanded(stream, Whole, dictionary), content + "rest");
        const Result refusal = version == deflate_version ? Result::Internal_Error : Result::Corrupt_Data;
        EXPECT_EQ(expanded(stream), testing::PrintToString(refusal));
    }
}

TEST(Compression, DamagedSectionsGetAResult) {
    EXPECT_EQ(Reader(compressed(bytes("7B 00000000 1100"), deflate_version)).result, Result::Corrupt_Data);
    std::string stream = compressed("V v V v V v", deflate_version);
    // The byte before '}' is the last of zlib's Adler-32 checksum: the data still expands, and
    // only the check fails.
    stream[stream.rfind('}') - 1] ^= 1;
    EXPECT_EQ(Reader(stream).result, Result::Corrupt_Data);
}

// Sections of version 22 can be read, as the token cases show, but the writer does not make them.
TEST(Compression, IsNotUsedForReadersThatWouldMisreadIt) { EXPECT_EQ(compressed("abc", 22), header(22) + "abcrest"); }

}  // namespace
