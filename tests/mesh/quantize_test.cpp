/*
 * Packs floats into codes of a given bit width and unpacks them again, checking both the exact
 * bytes and the error of the way back. A box of minimums followed by maximums ties the two
 * directions together: it is either given or found while packing, and unpacking needs the same
 * box, width and number of axes. The remaining cases cover values outside the box, items left out
 * by a mask, and widths or counts that must be refused.
 */
#include "dwf/w3dtk/mesh/quantize.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "dwf/w3dtk/mesh/bit_packing.h"

namespace w3d {
namespace {

using testing::ElementsAre;
using Floats = std::vector<float>;

const Floats unit_range{0, 1};

TEST(Quantize, FillsWordsFromTheTopAndSplitsCodes) {
    // The codes are 0, 1023 and 512, as 511.5 rounds up. Ten bits each from the top give the word
    // 0x003FF800, stored with its low byte first.
    EXPECT_THAT(quantize_and_pack_floats(Floats{0, 1, 0.5}, 1, 10, unit_range)->bytes, ElementsAre(0, 0xF8, 0x3F, 0));
    // The codes are 0x400, 0xBFF and 0xFFF. The first word, 0x400BFFFF, has room for 8 bits of the
    // last code, and its other 4 open the next word.
    EXPECT_THAT(quantize_and_pack_floats(Floats{0.25, 0.75, 1}, 1, 12, unit_range)->bytes,
                ElementsAre(0xFF, 0xFF, 0x0B, 0x40, 0, 0, 0, 0xF0));
}

TEST(Quantize, OnlyThreeAxesOfEightBitsArePlainBytes) {
    const Floats values{1, 2, 3};
    EXPECT_THAT(quantize_and_pack_floats(values, 3, 8, Floats{0, 0, 0, 255, 255, 255})->bytes, ElementsAre(1, 2, 3));
    EXPECT_THAT(quantize_and_pack_floats(values, 1, 8, Floats{0, 255})->bytes, ElementsAre(0, 3, 2, 1));
}

TEST(Quantize, EveryWidthComesBackWithinHalfAStepAndTheBoundsExactly) {
    std::mt19937 random(1);
    for (int bits = 1; bits <= 31; ++bits)
        for (const size_t dims : {1, 2, 3}) {
            SCOPED_TRACE(testing::Message() << bits << " bits, " << dims << " axes");
            // The first two items are the two ends of the range, which fixes the box whatever the
            // random values are.
            Floats values(dims, -3.3f), back;
            values.resize(2 * dims, 7.7f);
            while (values.size() < 21 * dims) values.push_back(std::uniform_real_distribution(-3.3f, 7.7f)(random));

            const PackedFloats packed = quantize_and_pack_floats(values, dims, bits).value();
            ASSERT_TRUE(unpack_and_dequantize_floats(packed.bytes, 21, dims, bits, packed.box, back));
            EXPECT_THAT(back, testing::Pointwise(testing::FloatNear(5.5 / all_ones(bits) + 3e-6), values));
            EXPECT_EQ(back[0], -3.3f);
            EXPECT_EQ(back[dims], 7.7f);
            const auto cut = std::span(packed.bytes).first(packed.bytes.size() - 1);
            EXPECT_FALSE(unpack_and_dequantize_floats(cut, 21, dims, bits, packed.box, back));
        }
}

TEST(Quantize, ValuesOutsideTheBoxLeaveTheirNeighboursAlone) {
    Floats back;
    // A code for 9 would not fit in 5 bits and would spill into its neighbours, so values are held
    // to the box: 9 and infinity give 1, -9 and NaN give 0.
    const auto packed = quantize_and_pack_floats(Floats{0, 9, 0, -9, 0, NAN, INFINITY}, 1, 5, unit_range);
    ASSERT_TRUE(unpack_and_dequantize_floats(packed->bytes, 7, 1, 5, unit_range, back));
    EXPECT_THAT(back, ElementsAre(0, 1, 0, 0, 0, 0, 1));
}

TEST(Quantize, InfiniteValuesDoNotWidenTheBox) {
    Floats back;
    const auto packed = quantize_and_pack_floats(Floats{3, INFINITY, 1, -INFINITY}, 1, 5);
    ASSERT_TRUE(unpack_and_dequantize_floats(packed->bytes, 4, 1, 5, packed->box, back));
    EXPECT_THAT(back, ElementsAre(3, 3, 1, 1));
}

TEST(Quantize, ABoxOfZerosBecomesThatOfTheSelectedItems) {
    const Floats values{1, 5, 100, 100, 3, 5}, zeros(4);
    const uint32_t exists[] = {6, 1, 2};
    // An item counts if its word shares a bit with 2: 6 and 2 do, 1 does not, so the item of 100s
    // is left out. On the second axis the box has no width, and the code is 0.
    const auto packed = quantize_and_pack_floats(values, 2, 16, zeros, {exists, 2});
    EXPECT_THAT(packed->box, ElementsAre(1, 5, 3, 5));
    EXPECT_THAT(packed->bytes, ElementsAre(0, 0, 0, 0, 0, 0, 0xFF, 0xFF));

    // No word has bit 8, so the box keeps its inverted starting bounds.
    const auto nothing = quantize_and_pack_floats(values, 2, 16, {}, {exists, 8});
    EXPECT_THAT(nothing->box, ElementsAre(1e20f, 1e20f, -1e20f, -1e20f));
    EXPECT_TRUE(nothing->bytes.empty());
}

TEST(Quantize, RefusesSenselessWidthsAndCounts) {
    const std::vector<uint8_t> bytes(64);
    Floats values;
    for (const int bits : {-1, 0, 32, 255}) {
        EXPECT_FALSE(quantize_and_pack_floats(unit_range, 1, bits));
        EXPECT_FALSE(unpack_and_dequantize_floats(bytes, 1, 1, bits, unit_range, values));
    }
    // 2^62 items of 4 bits are 2^64 bits, which wraps to 0 in 64-bit arithmetic, so a plain
    // comparison of sizes would let this count pass.
    EXPECT_FALSE(unpack_and_dequantize_floats(bytes, size_t{1} << 62, 1, 4, unit_range, values));
}

}  // namespace
}  // namespace w3d
