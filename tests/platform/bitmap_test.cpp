/*
 * Checks how bitmaps are created, filled, converted between colour depths and read by rows, and
 * how palette colours are matched. The tests draw a few pixels into a 24-bit bitmap, convert it in
 * place and look at the raw bytes or at the colours that come back. Bad arguments must be refused
 * before anything is changed.
 */
#include <gmock/gmock.h>

#include "tests/platform/sketch.h"

namespace {

using namespace platform_test;
using testing::ElementsAreArray;

// Source and target are the same bitmap, so its depth, row length and data are replaced; a failure
// has to leave them as they were.
int convert(Bitmap& bitmap, int bits) {
    return Rastiq_ConvertBitmap(&bitmap, &bitmap, sizeof(BitmapRecord), bits, RASTIQ_PALETTE_OPTIMAL);
}

TEST(KernelBitmap, RefusesSizesAndDepthsThatCannotBe) {
    // The last two are valid in themselves but too big: 100,000 x 100,000 pixels of 3 bytes make
    // 30,000,000,000 bytes, beyond 32 bits.
    const struct {
        int width, height, bits, result;
    } cases[] = {{0, 5, 24, RASTIQ_BAD_ARGUMENT},
                 {5, -1, 24, RASTIQ_BAD_ARGUMENT},
                 {5, 5, 7, RASTIQ_BAD_ARGUMENT},
                 {100'000, 100'000, 24, RASTIQ_NO_MEMORY},
                 {INT32_MAX, INT32_MAX, 32, RASTIQ_NO_MEMORY}};
    for (const auto& c : cases) {
        BitmapRecord bitmap;
        EXPECT_EQ(Rastiq_InitBitmap(&bitmap, sizeof bitmap, c.width, c.height, c.bits), c.result);
        EXPECT_EQ(Rastiq_AllocBitmapData(&bitmap, 1), c.result);
        EXPECT_EQ(Rastiq_CreateBitmapDC(&bitmap), nullptr);
    }
}

TEST(KernelBitmap, RowsHaveTheLayoutOfTheirDepth) {
    // Holds white, red, white in each depth, filled up with zeros to a multiple of four bytes. At
    // 16 bits white is 0x7FFF and red 0x7C00, low byte first, so three pixels take six bytes and
    // two more are added.
    const std::pair<int, std::vector<uint8_t>> cases[] = {
        {1, {0b10100000, 0, 0, 0}},
        {4, {0x01, 0x00, 0, 0}},
        {8, {0, 1, 0, 0}},
        {16, {0xFF, 0x7F, 0x00, 0x7C, 0xFF, 0x7F, 0, 0}},
        {24, {255, 255, 255, 0, 0, 255, 255, 255, 255, 0, 0, 0}},
        {32, {255, 255, 255, 255, 0, 0, 255, 255, 255, 255, 255, 255}},
    };
    for (const auto& [bits, expected] : cases) {
        Bitmap bitmap(3, 2);
        Rastiq_FillBitmap(&bitmap, 255);
        bitmap.set(1, 1, kRed);
        ASSERT_EQ(convert(bitmap, bits), RASTIQ_SUCCESS);
        std::vector<uint8_t> row(bitmap.bytesPerLine);
        // The count of 1000 exceeds the row, so no more than the row itself may be copied, or the
        // vector would overflow.
        EXPECT_EQ(Rastiq_GetBitmapRow(&bitmap, row.data(), 1, 1000), RASTIQ_SUCCESS);
        EXPECT_THAT(row, ElementsAreArray(expected)) << bits;
        EXPECT_EQ(bitmap.at(1, 1), bits == 1 ? kBlack : kRed) << bits;
        EXPECT_EQ(bitmap.at(1, 0), kWhite) << bits;
        EXPECT_EQ(Rastiq_GetBitmapRow(&bitmap, row.data(), 2, 4), RASTIQ_BAD_ARGUMENT);
    }
}

TEST(KernelBitmap, ARareColourKeepsItsEntryAmongManyGreys) {
    Bitmap bitmap(256, 20);
    for (int y = 0; y < 20; ++y) {
        for (int x = 0; x < 256; ++x) bitmap.set(x, y, y < 10 ? kWhite : x * 0x010101);
    }
    // One pixel among 5120 has this colour, while 256 greys compete for the 16 entries. Choosing
    // entries by frequency alone would lose it.
    bitmap.set(0, 0, 0x2040E0);
    ASSERT_EQ(convert(bitmap, 4), RASTIQ_SUCCESS);
    EXPECT_EQ(bitmap.at(0, 0), 0x2040E0u);
    EXPECT_EQ(bitmap.at(1, 0), kWhite);
    for (int x = 0; x < 256; ++x) EXPECT_NEAR(bitmap.at(x, 15) & 0xFF, x, 20);
}

TEST(KernelBitmap, OneBitKeepsYellowOnWhiteAndBlueOnBlack) {
    // Judged by brightness alone, yellow would turn white and blue black, and both lines would
    // vanish into the paper. The line must become the opposite of the paper.
    for (const auto& [paper, line] : {std::pair{kWhite, kRed | kGreen}, {kBlack, kBlue}}) {
        Bitmap bitmap(3, 1);
        for (int x = 0; x < 3; ++x) bitmap.set(x, 0, x == 1 ? line : paper);
        ASSERT_EQ(convert(bitmap, 1), RASTIQ_SUCCESS);
        EXPECT_EQ(bitmap.at(0, 0), paper);
        EXPECT_EQ(bitmap.at(1, 0), paper ^ kWhite);
    }
}

TEST(KernelBitmap, AFailedConversionOrAnAccessOutsideChangesNothing) {
    Bitmap bitmap(2, 2);
    bitmap.set(1, 1, kRed);
    EXPECT_EQ(convert(bitmap, 12), RASTIQ_BAD_ARGUMENT);
    const uint32_t pixels[2] = {};
    // Two pixels from column 1 would end outside the width of 2. The call is refused as a whole,
    // so the first pixel stays red too.
    EXPECT_EQ(Rastiq_WritePixels(&bitmap, 1, 1, 2, pixels), RASTIQ_BAD_ARGUMENT);
    EXPECT_EQ(bitmap.bitsPerPixel, 24);
    EXPECT_EQ(bitmap.at(1, 1), kRed);
}

TEST(KernelPalette, FindsTheFirstOfTheNearestEntries) {
    const uint8_t entries[][4] = {{0, 0, 0}, {0, 0, 200}, {200, 0, 0}, {200, 0, 0}};
    RastiqPalette* palette = Rastiq_CreatePalette(entries, 4);
    // Entries 2 and 3 are equal, and the lower index wins.
    EXPECT_EQ(Rastiq_NearestPaletteIndex(palette, kRed), 2);
    EXPECT_EQ(Rastiq_NearestPaletteIndex(palette, kBlue), 1);
    Rastiq_DeleteObject(palette);
    // The array has four entries, so the count of 257 must be refused before they are read.
    EXPECT_EQ(Rastiq_CreatePalette(entries, 257), nullptr);
}

}  // namespace
