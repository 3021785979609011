/*
 * Checks how images and thumbnails are read and written in the binary and the text form. Literal
 * streams pin down the layout, while round trips write an image, read it back and compare pixels,
 * compression or bytes. Pixels are handed in raw together with the compression wanted, so several
 * cases watch for the writer falling back to raw pixels. Damaged streams must fail with an exact
 * message, and sizes and target versions are tested at their limits.
 */
#include "dwf/w3dtk/geometry/image.h"

#include "tests/w3d/streams.h"

using namespace w3d;
using namespace w3d::test;
using testing::ElementsAre;

namespace {

// The opcode byte and a position of three four-byte integers, 13 bytes in all. The next byte holds
// the format and its options.
const std::string start = "i" + raw(0, 0, 0);

std::string text_of(const Bytes& bytes) { return {bytes.begin(), bytes.end()}; }

// Here `compression` is what the writer is asked for. The bytes themselves are raw pixels, since
// SetBytes is not told otherwise.
TK_Image image_of(uint8_t format, uint8_t compression, Image_Size size, const Bytes& pixels) {
    TK_Image image;
    image.format = format;
    image.compression = compression;
    image.size = size;
    image.SetBytes(pixels);
    return image;
}

// Reads with the syntax and version used for writing, so that a difference comes from the coding
// and not from a mismatch of the two ends.
TK_Image again(TK_Image& image, Syntax syntax = Binary, int version = newest_version) {
    return read_one<TK_Image>(TKE_Image, written(image, syntax, version), syntax, version);
}

// 16 by 16 pixels of one colour, with an alpha that is the same throughout or changes with the row.
Bytes orange(bool with_alpha, bool uniform = true) {
    Bytes pixels;
    for (int i = 0; i < 256; ++i) {
        pixels.insert(pixels.end(), {240, 128, 16});
        // The changing alpha is the row number, 0 to 15: pixel 35 is in row 2 and gets alpha 2.
        if (with_alpha) pixels.push_back(uniform ? 77 : i / 16);
    }
    return pixels;
}

TEST(Image, BothFormsAsSpelt) {
    // The options byte 0x91 brings a name before the size, and an explicit size with units after
    // the pixels. Compression 1 puts a four-byte length before its data, but compression 99 is a
    // reference with a two-byte length. As a reference holds no pixels, its size may be huge or
    // even -1. In the thumbnail a size byte of 0 stands for 256: 256 by 1 pixels of three bytes
    // make the 768 that follow.
    const std::pair<std::string, std::string> cases[] = {
        {start + "\x91\1n" + raw(1, 1) + hex("00 01 AB") + raw(2.f, 3.f) + "\x10\x11",
         element("Image", {{"Position", "0 0 0"},
                           {"Format_Options", "0x00000091"},
                           {"Name_Length", "1"},
                           {"Name", "n"},
                           {"Size", "1 1"},
                           {"Compression", "0"},
                           {"Data", "01 AB"},
                           {"Explicit_Size", "2 3"},
                           {"Explicit_Units", "10 11"}})},
        {start + hex("00") + raw(4, 2) + "\1" + raw(2) + hex("FB 07"),
         element("Image", {{"Position", "0 0 0"},
                           {"Format_Options", "0x00000000"},
                           {"Size", "4 2"},
                           {"Compression", "1"},
                           {"Reference_Length_Or_Used_Work_Area", "2"},
                           {"Data", "FB 07"}})},
        {start + "\2" + raw(12'000, 16'000) + hex("63 01 00 72"),
         element("Image", {{"Position", "0 0 0"},
                           {"Format_Options", "0x00000002"},
                           {"Size", "12000 16000"},
                           {"Compression", "99"},
                           {"Reference_Length_Or_Used_Work_Area", "1"},
                           {"Data", "r"}})},
        {start + "\2" + raw(-1, -1) + hex("63 01 00 72"), element("Image", {{"Position", "0 0 0"},
                                                                            {"Format_Options", "0x00000002"},
                                                                            {"Size", "-1 -1"},
                                                                            {"Compression", "99"},
                                                                            {"Reference_Length_Or_Used_Work_Area", "1"},
                                                                            {"Data", "r"}})},
        {hex("14 00 00 01") + std::string(768, 0),
         element("Thumbnail",
                 {{"Format", "0"}, {"Size", "00 01"}, {"ThumbNail_Bytes_Per_Pixel", std::string(768, 0)}})},
    };
    for (const auto& [binary, text] : cases) {
        SCOPED_TRACE(text);
        expect_forms(binary, text);
    }
}

TEST(Image, RunsAsSpelt) {
    // A first byte below 0x80 counts the literal values after it. From 0x80 on it is a run of 259
    // less that byte: FB is 8, 80 is 131, the longest, and FF is 4, the shortest. Three equal
    // values therefore stay literal, and 132 sevens are split into 128 and 4.
    const std::pair<Bytes, std::string> cases[] = {
        {Bytes(8, 7), hex("FB 07")},
        {Bytes(131, 7), hex("80 07")},
        {Bytes(132, 7), hex("83 07 FF 07")},
        {{1, 2, 2, 2, 3, 3, 3, 3, 4, 4, 4}, hex("04 01 02 02 02 FF 03 03 04 04 04")},
    };
    for (const auto& [pixels, records] : cases) {
        EXPECT_EQ(text_of(encode_runs(pixels)), records);
        Bytes decoded;
        // The decoder has to know how many pixels to expect, because the records carry no total.
        // It returns a message on failure and null on success.
        EXPECT_EQ(decode_runs(encode_runs(pixels), pixels.size(), decoded), nullptr);
        EXPECT_EQ(decoded, pixels);
    }
}

TEST(Image, DamageIsNamed) {
    const auto runs = [](const std::string& records) {
        return start + hex("00") + raw(2, 2) + "\1" + raw(int(records.size())) + records;
    };
    // The run cases describe an image of four pixels. FF is a run of four without its value, FE a
    // run of five, 02 promises two literals but has one, and 00 00 is two empty literal records
    // that fill nothing. At 65'500 by 65'500 the three bytes per pixel would come to about 12.9
    // billion, so the size is refused before any data is asked for.
    const std::pair<std::string, std::string> cases[] = {
        {runs(hex("FF")), "RLE run data exhausted"},
        {runs(hex("FE 00")), "RLE run output overflow"},
        {runs(hex("02 00")), "RLE literal data exhausted"},
        {runs(hex("05 00 00 00 00 00")), "RLE literal output overflow"},
        {runs(hex("00 00")), "RLE did not fill image"},
        {start + "\2" + raw(1, 1) + "\1" + raw(0), "Unexpected image compression/format combination"},
        {start + "\2" + raw(1, 1) + "\2" + raw(0), "-- jpeg decompression failure"},
        {start + "\3" + raw(1, 1) + "\2" + raw(0) + "\1" + raw(0), ""},
        {start + "\6", "bad (perhaps uninitialized) image format"},
        {start + "\2" + raw(-1, -1) + hex("00"), "bad image size"},
        {start + "\2" + raw(65'500, 65'500) + "\2", "bad image size"},
        {"\x14\2", "invalid thumbnail format"},
    };
    for (const auto& [stream, message] : cases) EXPECT_EQ(read_error(stream), message);

    // A new image has no usable format until one is assigned.
    TK_Image blank;
    EXPECT_EQ(write_error(blank), "bad (perhaps uninitialized) image format");
    TK_Thumbnail large;
    large.format = TK_Thumbnail::RGB;
    // One more than the 256 that a size byte can express.
    large.size = {257, 1};
    EXPECT_EQ(write_error(large), "invalid thumbnail size");
}

TEST(Image, JpegKeepsColoursNearlyAndAlphaExactly) {
    for (const uint8_t format : {TK_Image::RGB, TK_Image::RGBA, TK_Image::BGRA}) {
        for (const bool uniform : {true, false}) {
            const Bytes pixels = orange(format != TK_Image::RGB, uniform);
            TK_Image image = image_of(format, TK_Image::JPEG, {16, 16}, pixels);
            const TK_Image back = again(image);
            EXPECT_EQ(back.compression, TK_Image::JPEG);
            ASSERT_EQ(back.pixels().size(), pixels.size());
            for (size_t i = 0; i < pixels.size(); ++i) {
                // The fourth byte of a pixel is alpha in both orders and is kept outside the lossy
                // picture, hence a tolerance of 0. Colours may be off by 3.
                ASSERT_NEAR(back.pixels()[i], pixels[i], format != TK_Image::RGB && i % 4 == 3 ? 0 : 3);
            }
            const std::string stream = written(image);
            // Going through the text form must carry the compressed data over as it is. Decoding
            // and encoding it again could change bytes.
            EXPECT_EQ(converted(converted(stream, Binary, Text), Text, Binary, newest_version, 3), stream);
        }
    }
}

TEST(Image, JpegFileIsWrittenAsItIsAndMustBeWhatItClaims) {
    const Bytes jpeg = *encode_jpeg(orange(false), {16, 16}, 90);
    const auto stream = [](const std::string& file, int width) {
        return start + "\2" + raw(width, 16) + "\2" + raw(int(file.size())) + file;
    };
    TK_Image image;
    // Neither format nor size is set here. The expected stream has format 2 and 16 by 16, which
    // the image takes from the JPEG data.
    image.SetBytes(jpeg, TK_Image::JPEG);
    EXPECT_EQ(written(image), stream(text_of(jpeg), 16));
    expect_stable(written(image), Binary);

    // The picture is 16 wide but the opcode says 8. The next case cuts off the last 8 bytes, which
    // must fail as well instead of giving a partly filled picture.
    EXPECT_EQ(read_error(stream(text_of(jpeg), 8)), "-- jpeg decompression failure");
    EXPECT_EQ(read_error(stream(text_of(jpeg).substr(0, jpeg.size() - 8), 16)), "-- jpeg decompression failure");

    // The file holds red, green and blue whatever the order in memory.
    const auto bgra = read_one<TK_Image>(TKE_Image, start + "\4" + stream(text_of(jpeg), 16).substr(14) + hex("00 09"));
    EXPECT_NEAR(bgra.pixels()[2], 240, 3);
    EXPECT_EQ(bgra.pixels()[3], 9);
}

// With arithmetic coding, or runs of empty blocks, a picture needs no data at all.
TEST(Image, JpegMustHaveBytesForItsPixels) {
    // The header gives the same 2048 by 2048 as the opcode, and the end marker comes straight
    // after the scan header. The sizes agree, and what is lacking is data.
    const std::string jpeg = hex("FF D8  FF DB 00 43 00") + std::string(64, 1) +
                             hex("FF C9 00 0B 08 08 00 08 00 01 01 11 00  FF DA 00 08 01 01 00 00 3F 00  FF D9");
    EXPECT_EQ(read_error(start + "\2" + raw(2048, 2048) + "\2" + raw(int(jpeg.size())) + jpeg),
              "-- jpeg decompression failure");

    const Image_Size size{1024, 1024};
    // The other side of that rule: a plain black picture at the lowest quality is tiny for its
    // million pixels and must still be accepted.
    EXPECT_TRUE(decode_jpeg(*encode_jpeg(Bytes(3 * size[0] * size[1]), size, 1), size));
}

TEST(Image, MayBeOfAnySizeWhenItStaysCompressed) {
    // The four bytes "jpeg" are no picture. The second parse succeeds because nothing is decoded,
    // and the added zero byte is the opcode that ends the stream.
    const std::string large = start + "\2" + raw(10'000, 10'000) + "\2" + raw(4) + "jpeg";
    EXPECT_EQ(read_error(large), "bad image size");
    Toolkit reader;
    reader.options.decompress_images = false;
    EXPECT_EQ(reader.parse(large + hex("00")), TK_Done) << reader.message;
}

TEST(Image, FallsBackToRawPixels) {
    // Four different values would take five bytes as runs, a count and the four literals, against
    // four bytes raw.
    TK_Image noise = image_of(TK_Image::Mapped, TK_Image::Runs, {2, 2}, {1, 2, 3, 4});
    EXPECT_EQ(again(noise).compression, TK_Image::Raw);

    TK_Image glass = image_of(TK_Image::RGBA, TK_Image::JPEG, {16, 16}, orange(true));
    // Exact equality shows that no lossy step took place. In binary, JPEG together with alpha
    // needs version 1340, so 1339 gets raw pixels.
    EXPECT_EQ(again(glass, Text).pixels(), orange(true));
    EXPECT_EQ(again(glass, Binary, 1340).compression, TK_Image::JPEG);
    EXPECT_EQ(again(glass, Binary, 1339).pixels(), orange(true));

    // A JPEG states its width in 16 bits, so it cannot be wider than 65'535.
    TK_Image too_wide = image_of(TK_Image::RGBA, TK_Image::JPEG, {70'000, 1}, Bytes(280'000, 5));
    EXPECT_EQ(again(too_wide).compression, TK_Image::Raw);
}

TEST(Image, OldTargets) {
    TK_Image image = image_of(TK_Image::Mapped, TK_Image::Raw, {1, 1}, {9});
    image.options = TK_Image::has_explicit_size;
    // Version 1000 loses the option bit together with its operands. Were the bit left in, a reader
    // would take the bytes that follow for the explicit size.
    EXPECT_EQ(written(image, Binary, 1000), start + hex("00") + raw(1, 1) + hex("00 09"));
    EXPECT_EQ(again(image, Binary, 1001).options, TK_Image::has_explicit_size);
    image = image_of(TK_Image::Four_Bytes, TK_Image::Raw, {1, 1}, {1, 2, 3, 4});
    // Binary 1504 gets nothing at all for this format, while the text form of the same version is
    // still written.
    EXPECT_EQ(written(image, Binary, 1504), "");
    EXPECT_NE(written(image, Text, 1504), "");
}

TEST(Image, ByReferenceGetsACheckerboardWhenAsked) {
    auto image = read_one<TK_Image>(TKE_Image, start + hex("00") + raw(9, 9) + hex("63 00 00"));
    EXPECT_TRUE(image.pixels().empty());
    Toolkit toolkit;
    ASSERT_EQ(image.decompress_image(toolkit), TK_Ok);
    const Bytes& p = image.pixels();
    // The squares are 8 pixels wide, so 9 by 9 is just enough to see the next one. Index 8 is the
    // end of the first row, 72 = 8 * 9 the start of the last row and 80 its end.
    EXPECT_THAT((Bytes{p[0], p[8], p[72], p[80]}), ElementsAre(1, 0, 0, 1));
    // 65'536 squared is 2 to the 32nd, which would wrap to 0 in 32 bits and pass for an empty
    // image.
    image.size = {65'536, 65'536};
    EXPECT_EQ(image.decompress_image(toolkit), TK_Error);
}

}  // namespace
