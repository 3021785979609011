/*
 * Checks how images are written to a drawing and read back, in the binary and in the text form,
 * and how bitonal pixels turn into Group 3X codes and back. The image helper builds a small image
 * with fixed corners and identifier, and the expected bodies are put together from corner_steps
 * and literals. They are compared with what the image writes, or read to look at the image that
 * results. Most of the Group3X tests leave the stream aside and call the conversions on the image
 * itself, with coded turning readable bits into data.
 */
#include "dwf/duzizu/drawables/image.h"

#include <gmock/gmock.h>

#include "tests/w2d/points.h"

using namespace w2d_test;

namespace {

const WT_Logical_Point low(1, 2), high(11, 22);
// The binary form holds the corners as steps from the last point: 1,2 from the origin, then 11 - 1
// = 10 (0A) and 22 - 2 = 20 (14), each in four bytes with the lowest first.
const std::string corner_steps = bytes("01000000 02000000 0A000000 14000000");

// A negative map_size gives no map at all. Otherwise entry 0 differs from the rest, so a map of 2
// also shows the order of the entries. No more than 300 entries can be asked for, the length of
// the vector behind the map.
template <class Class = WT_Image>
Class image(uint16_t rows, uint16_t columns, uint8_t format, const std::string& data, int map_size = -1) {
    WT_File file;
    std::vector<WT_Color_RGBA> entries(300, {5, 6, 7, 8});
    entries[0] = {1, 2, 3, 4};
    const WT_Color_Map map(std::max(map_size, 0), entries.data(), file);
    return Class(rows, columns, format, 9, map_size < 0 ? nullptr : &map, data.size(),
                 reinterpret_cast<const uint8_t*>(data.data()), &low, &high, true);
}

std::string data_of(const WT_Raster& raster) { return {raster.data(), raster.data() + raster.data_size()}; }

// Group 3X data from its bits in the order of the stream; blanks do not count.
std::string coded(std::string_view bits) {
    std::string result;
    size_t count = 0;
    for (const char bit : bits) {
        if (bit == ' ') continue;
        if (count % 8 == 0) result += '\0';
        // The first bit goes to the lowest place of its byte: "00 1011 011" becomes B4 01, and
        // unused high bits of the last byte stay 0.
        result.back() |= (bit == '1') << count++ % 8;
    }
    return result;
}

TEST(Image, HasABinaryAndATextForm) {
    const std::pair<uint8_t, std::string> formats[] = {{4, "indexed"}, {6, "RGB"}, {8, "JPEG"}};
    for (const auto& [format, name] : formats) {
        const WT_Image plain = image(1, 2, format, "abcde}");
        // The length 25 (37) counts what follows it: opcode 2, columns and rows 4, corners 16,
        // identifier 4, data size 4, data 6 and the closing brace 1. The data ends in a brace of
        // its own, so a reader has to go by the size and not look for the brace.
        expect_round_trip(plain, Binary,
                          bytes("'{' 25000000") + char(format) + bytes("00 0200 0100") + corner_steps +
                              bytes("09000000 06000000 'abcde}}'"));
        expect_round_trip(plain, ASCII, "\r\n   (Image '" + name + "' 9 2,1 1,2 11,22 (6 \r\n\t61626364657D))");
    }
    // A map comes before the data size as one count byte and four bytes an entry, which adds 1 + 8
    // to the length: 29 is 41.
    expect_round_trip(
        image(1, 1, 5, "a", 2), Binary,
        bytes("'{' 29000000 0500 0100 0100") + corner_steps + bytes("09000000 02 01020304 05060708 01000000 'a}'"));
    expect_round_trip(image(1, 1, 3, "a", 2), ASCII,
                      "\r\n   (Image 'group 3X' 9 1,1 1,2 11,22 \r\n(ColorMap 2\r\n\t1,2,3,4 5,6,7,8) (1 \r\n\t61))");
}

TEST(Image, PngAndGroup4HaveOpcodesOfTheirOwn) {
    using Other = WT_PNG_Group4_Image;
    // This class writes an image of 0 rows, and below one without data, both of which WT_Image
    // refuses.
    expect_round_trip(image<Other>(0, 3, 12, "ab"), Binary,
                      bytes("'{' 21000000 0C00 0300 0000") + corner_steps + bytes("09000000 02000000 'ab}'"));
    expect_round_trip(image<Other>(1, 1, 13, "", 1), Binary,
                      bytes("'{' 24000000 0D00 0100 0100") + corner_steps + bytes("09000000 01 01020304 00000000 '}'"));
    expect_round_trip(image<Other>(1, 1, 9, "a"), ASCII,
                      "\r\n   (Group4PNGImage 'Group4' 9 1,1 1,2 11,22 (1 \r\n\t61))");
    // Only the 'group 4X' text has a further number between the corners and the map.
    expect_round_trip(
        image<Other>(1, 1, 13, "a", 2), ASCII,
        "\r\n   (Group4PNGImage 'group 4X' 9 1,1 1,2 11,22 9 \r\n(ColorMap 2\r\n\t1,2,3,4 5,6,7,8) (1 \r\n\t61))");
    // With 0 as that further number the data follows at once, and the image has no map.
    EXPECT_EQ(Reader(stream("(Group4PNGImage 'group 4X' 1 1,1 0,0 1,1 0 (1 61))")).first<Other>().color_map(), nullptr);
}

TEST(Image, RgbaPixelsHaveRedFirstOnlyInTheBinaryForm) {
    // Memory holds blue first. The binary form swaps the first and third byte of each whole pixel,
    // and reading swaps them back; the three bytes left over, less than a pixel, pass unchanged.
    // The text form keeps the order of memory.
    const WT_Image rgba = image(1, 1, 7, "BGRAxyz");
    const std::string binary =
        bytes("'{' 26000000 0700 0100 0100") + corner_steps + bytes("09000000 07000000 'RGBAxyz}'");
    expect_round_trip(rgba, Binary, binary);
    expect_round_trip(rgba, ASCII, "\r\n   (Image 'RGBA' 9 1,1 1,2 11,22 (7 \r\n\t4247524178797A))");
    EXPECT_EQ(data_of(Reader(stream(binary)).first<WT_Image>()), "BGRAxyz");
}

TEST(Image, GoesAsTextWhenItsMapHasNoBinaryForm) {
    // The binary map has a single byte for its count, which cannot hold 300, so the whole image
    // falls back to text even in a binary drawing.
    const std::string body = written(image(1, 1, 5, "a", 300), Binary);
    EXPECT_THAT(body, testing::StartsWith("(Image 'mapped' "));
    EXPECT_EQ(Reader(stream(body)).first<WT_Image>().color_map()->size(), 300);
}

TEST(Image, BadOperandsAreRefused) {
    const auto binary = [](const char* head, const char* tail) { return bytes(head) + corner_steps + bytes(tail); };
    // An unknown format name is unsupported, while a known one with bad operands is corrupt. RGB
    // needs 3 bytes a pixel and indexed 1, yet RGBA with no data at all is read to the end of the
    // drawing. The size 65535 * 65535 * 4 does not fit in 32 bits, so a check in that width could
    // let 4 bytes pass. A claimed size of 7FFFFFFF has to end as a short stream.
    const std::pair<std::string, WT_Result> cases[] = {
        {"(Image 'TIFF' 1 1,1 0,0 1,1 (0 ))", WT_Result::Unsupported_Data},
        {"(Group4PNGImage RGB 1 1,1 0,0 1,1 (0 ))", WT_Result::Unsupported_Data},
        {"(Image bitonal 1 1,1 0,0 1,1 (1 00))", WT_Result::Corrupt_Data},
        {"(Image JPEG 1 1 1 0,0 1,1 (1 00))", WT_Result::Corrupt_Data},
        {"(Image JPEG 1 1,1 0,0 1,1 1 00)", WT_Result::Corrupt_Data},
        {"(Image JPEG 1 1,1 0,0 1,1 (-1 ))", WT_Result::Corrupt_Data},
        {"(Image RGB 1 1,1 0,0 1,1 (2 0000))", WT_Result::Corrupt_Data},
        {"(Image indexed 1 2,1 0,0 1,1 (1 00))", WT_Result::Corrupt_Data},
        {"(Image RGBA 1 9,9 0,0 1,1 (0 ))", WT_Result::End_Of_Drawing},
        {binary("'{' 23000000 0700 FFFF FFFF", "00000000 04000000 'abcd}'"), WT_Result::Corrupt_Data},
        {binary("'{' 20000000 0800 0100 0100", "00000000 01000000 'a)'"), WT_Result::Corrupt_Data},
        {binary("'{' 20000000 0C00 0100 0100", "00000000 FFFFFF7F 'a}'"), WT_Result::End_Of_Stream},
    };
    for (const auto& [body, result] : cases) EXPECT_EQ(outcome(body), result) << body;
}

TEST(Image, IsRefusedBeforeItsFirstByte) {
    // Format 5 needs a map, and a bitonal image is refused with a map of 3. In the last case 9
    // columns take 2 bytes a row, so 2 rows need 4 bytes and 3 are too few.
    const std::pair<WT_Image, WT_Result> cases[] = {
        {image(0, 1, 8, "a"), WT_Result::Usage_Error},       {image(1, 1, 8, ""), WT_Result::Usage_Error},
        {image(1, 1, 7, "abc"), WT_Result::Usage_Error},     {image(1, 1, 5, "a"), WT_Result::Write_Failed},
        {image(1, 1, 9, "a"), WT_Result::Internal_Error},    {image(1, 1, 2, "a", 3), WT_Result::Usage_Error},
        {image(2, 9, 2, "abc", 2), WT_Result::Corrupt_Data},
    };
    // All the refused images share this writer, so a single byte from any of them would show in
    // the body at the end.
    Writer writer(Binary);
    for (const auto& [refused, result] : cases) EXPECT_EQ(refused.serialize(writer), result);
    EXPECT_EQ(image<WT_PNG_Group4_Image>(1, 1, 13, "a").serialize(writer), WT_Result::Write_Failed);
    EXPECT_EQ(image<WT_PNG_Group4_Image>(1, 1, 8, "a").serialize(writer), WT_Result::Internal_Error);
    EXPECT_EQ(writer.body(), "");
}

TEST(Image, TakesALargerOneWhenReadAgainAndMovesTheLastPointWhenSkipped) {
    const std::string large(1000, 'x');
    // Both images are written separately, so each holds its corners as steps from 0,0.
    Memory_File file(stream(written(image(1, 1, 8, large), Binary) + written(image(1, 1, 8, "b"), Binary)));
    file.set_file_mode(WT_File::Read);
    ASSERT_EQ(file.open(), WT_Result::Success);
    ASSERT_EQ(file.read_and_dispatch_next(), WT_Result::Success);

    // The target starts with one byte and a map; reading has to replace the first and drop the
    // second.
    WT_Image used = image(1, 1, 5, "a", 2);
    WT_Opcode opcode;
    ASSERT_EQ(opcode.read_opcode(file), WT_Result::Success);
    ASSERT_EQ(used.read_operands(opcode, file), WT_Result::Success);
    EXPECT_EQ(data_of(used), large);
    EXPECT_EQ(used.color_map(), nullptr);

    ASSERT_EQ(opcode.read_opcode(file), WT_Result::Success);
    ASSERT_EQ(used.skip_over(opcode, file), WT_Result::Success);
    // The first image leaves the last point at 11,22. Skipping the second must still add its
    // steps, 1,2 and 10,20, giving 22,44, or relative points after it would be misplaced.
    EXPECT_EQ(file.last_point(), high + high);
    EXPECT_EQ(file.read_and_dispatch_next(), WT_Result::End_Of_Drawing);
}

TEST(Image, KeepsItsCornersInOrderWhenTurned) {
    constexpr int32_t top = INT32_MAX;
    // A turn by 90 takes x,y to top - y,x. So 1,2 becomes top - 2,1 and 11,22 becomes top - 22,11,
    // and the smaller x now comes from the other corner: the corners must be sorted again.
    const std::pair<int, WT_Logical_Box> cases[] = {{0, {low, high}},
                                                    {90, {{top - 22, 1}, {top - 2, 11}}},
                                                    {180, {{top - 11, top - 22}, {top - 1, top - 2}}},
                                                    {270, {{2, top - 11}, {22, top - 1}}}};
    const WT_Image original = image(1, 1, 8, "a");
    for (const auto& [degrees, expected] : cases) {
        const auto turn = applying({{0, 0}, 1, 1, degrees});
        Writer writer(Binary);
        turn(writer);
        original.serialize(writer);
        // The first reader gets an image turned while writing, the second turns a plain one while
        // reading; both must end with the same box.
        for (const Reader& reader : {Reader(writer.finish()), Reader(stream(written(original, ASCII)), Whole, turn)}) {
            WT_Image& read = reader.first<WT_Image>();
            EXPECT_EQ(WT_Logical_Box({read.min_corner(), read.max_corner()}), expected) << degrees;
        }
    }
}

TEST(Group3X, CodesRunsFromColourZeroOn) {
    // After the mode 00 come runs of alternating colour. DF starts with a 1, so its row opens with
    // a zero run of length 0, and the bits beyond column 3 are ignored. 2600 is coded as 2560 +
    // 40. The last run of 64 fills its row and gets no code for the remaining 0.
    const std::tuple<uint16_t, std::string, const char*> cases[] = {
        {8, "\x0F", "00 1011 011"},
        {3, "\xDF", "00 00110101 11 000111"},
        {2600, std::string(325, 0), "00 000000011111 00101001"},
        {128, std::string(8, 0) + std::string(8, '\xFF'), "00 11011 00110101 0000001111"},
    };
    for (const auto& [columns, row, bits] : cases) {
        const WT_Image bitonal = image(1, columns, 2, row, 2);
        const Reader reader(stream(written(bitonal, Binary)));
        EXPECT_EQ(reader.first<WT_Image>().format(), WT_Image::Group3X_Mapped);
        EXPECT_EQ(data_of(reader.first<WT_Image>()), coded(bits)) << bits;
        // Writing codes the pixels, but the image itself keeps its raw ones.
        EXPECT_EQ(data_of(bitonal), row);
    }
}

TEST(Group3X, EveryRunLengthComesBack) {
    constexpr int columns = 5400, row_bytes = columns / 8;
    std::string packed;
    uint16_t rows = 0;
    // Each row holds run zeros, run ones and zeros to its end. Runs go one by one up to 130, then
    // in steps of 32 to 2690. The zeros at the end reach 5398, which takes the longest code, 2560,
    // twice.
    for (int run = 0; 2 * run < columns; run += run < 130 ? 1 : 32, ++rows) {
        packed.append(row_bytes, 0);
        for (int x = run; x < 2 * run; ++x) packed[rows * row_bytes + x / 8] |= 0x80 >> x % 8;
    }
    WT_Image picture = image(rows, columns, 2, packed, 2);
    ASSERT_EQ(picture.convert_bitonal_to_group3X(), WT_Result::Success);
    ASSERT_EQ(picture.convert_group3X_to_bitonal(), WT_Result::Success);
    EXPECT_TRUE(data_of(picture) == packed);
}

TEST(Group3X, DecodesAllThreeModes) {
    // Over nothing; raw; over the raw row; plain runs.
    const WT_Image rows = image(4, 3, 3, coded("01 0111 010  10 101  01 000111 11  00 1000"), 2);
    WT_Image mapped = rows, bitonal = rows;
    ASSERT_EQ(mapped.convert_group3X_to_mapped(), WT_Result::Success);
    ASSERT_EQ(bitonal.convert_group3X_to_bitonal(), WT_Result::Success);
    EXPECT_EQ(data_of(mapped), bytes("000001 010001 010100 000000"));
    EXPECT_EQ(data_of(bitonal), bytes("20 A0 C0 00"));
    EXPECT_EQ(mapped.convert_group3X_to_mapped(), WT_Result::Success);
    // The image is mapped by now, so it no longer has codes that could become bitonal.
    EXPECT_EQ(mapped.convert_group3X_to_bitonal(), WT_Result::Usage_Error);
}

TEST(Group3X, BadCodesAreRefused) {
    // Mode 3; a run beyond the row; no code; raw pixels and runs that end early.
    for (const char* bits : {"11 10100", "00 00111", "00 000000000000 11", "10 111111", "00 0111 11"}) {
        WT_Image bad = image(1, 9, 3, coded(bits), 2);
        EXPECT_EQ(bad.convert_group3X_to_mapped(), WT_Result::Corrupt_Data) << bits;
        // A failed conversion leaves the coded data as it was.
        EXPECT_EQ(data_of(bad), coded(bits));
    }
}

}  // namespace
