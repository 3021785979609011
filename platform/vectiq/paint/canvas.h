#pragma once

// The pixels being painted. Pixel (x, y) covers the square from (x, y) to (x + 1, y + 1), and y points down.

#include <array>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <new>
#include <stdexcept>

#include "platform/rastiq/block.h"
#include "platform/rastiq/pixel.h"
#include "platform/vectiq/geometry.h"

namespace vectiq {

using rastiq::Pixel;

class Canvas {
public:
    // So many pixels on every side may be written and are never shown; it spares a test for each pixel.
    static constexpr int kMargin = 8;

    Canvas(int width, int height, Pixel background, int64_t work)
        : m_width(width), m_height(height), m_workLeft(work), m_pixels(rastiq::newBlock<Pixel>(pixelCount())) {
        std::fill_n(m_pixels.get(), pixelCount(), background);
    }

    int width() const { return m_width; }
    int height() const { return m_height; }
    Box box() const { return {{0, 0}, {double(m_width), double(m_height)}}; }

    // The pixels from one row to the next.
    ptrdiff_t stride() const { return m_width + 2 * kMargin; }
    Pixel* row(int y) { return m_pixels.get() + start(y); }
    // What lay under the pixels of the row that areas have covered in part; see Ink::cover().
    Pixel* under(int y) {
        // Most of it is never touched, and so takes no memory.
        if (!m_under) m_under.reset(static_cast<Pixel*>(std::calloc(pixelCount(), sizeof(Pixel))));
        if (!m_under) throw std::bad_alloc();
        return m_under.get() + start(y);
    }

    // Whoever paints pays here first. Throws once the canvas has had all the work that it was given.
    void spend(int64_t work) {
        if ((m_workLeft -= work) < 0) throw std::length_error("too much to paint");
    }
    int64_t workLeft() const { return m_workLeft; }

private:
    size_t pixelCount() const { return stride() * (m_height + 2 * kMargin); }
    ptrdiff_t start(int y) const { return (y + kMargin) * stride() + kMargin; }

    int m_width;
    int m_height;
    int64_t m_workLeft;
    rastiq::Block<Pixel> m_pixels;
    rastiq::Block<Pixel> m_under;
};

// Four pixels, or a number for each of four. The processor works on them at once.
using Quad = uint32_t __attribute__((vector_size(16)));
inline constexpr int kQuad = 4;

// The same bits as eight numbers.
using Octet = uint16_t __attribute__((vector_size(16)));
inline constexpr int kOctet = 2 * kQuad;

// Its first four numbers and its last.
inline std::array<Quad, 2> halves(Octet eight) {
    return {Quad(__builtin_shufflevector(eight, Octet{}, 0, 8, 1, 9, 2, 10, 3, 11)),
            Quad(__builtin_shufflevector(eight, Octet{}, 4, 12, 5, 13, 6, 14, 7, 15))};
}

// A colour that is laid over pixels, each by a share from 0 to kFull.
class Ink {
public:
    static constexpr uint32_t kFull = 256;

    explicit Ink(Pixel color) : m_color(Octet(Quad{} + color)) {}

    Quad over(Quad pixels, Quad shares) const {
        const auto old = Octet(pixels), share = Octet(shares | shares << 16);
        const auto mix = [&](Octet under, Octet ink) { return (under << 8) + (ink - under) * share + 128; };
        return Quad(mix(old & 0xFF, m_color & 0xFF) >> 8 | (mix(old >> 8, m_color >> 8) & 0xFF00));
    }

    // Four neighbours in a row.
    void blend(Pixel* pixels, Quad shares) const { store(pixels, over(load(pixels), shares)); }
    void blend(Pixel* pixels, Octet shares) const {
        const auto [left, right] = halves(shares);
        blend(pixels, left);
        blend(pixels + kQuad, right);
    }

    // Eight neighbours as a whole.
    void fill(Pixel* pixels) const {
        store(pixels, Quad(m_color));
        store(pixels + kQuad, Quad(m_color));
    }

    // Eight neighbours of which areas cover a part. Where two areas meet in a pixel, one laid over the other would let
    // the paper shine through. So what lay there is kept in `under`, with the share that was covered in the top byte,
    // and the next area of this colour, or of the next one in a smooth gradient, adds its own, whatever was painted
    // elsewhere in between.
    void cover(Pixel* pixels, Pixel* under, Octet shares) const {
        const auto [left, right] = halves(shares);
        cover(pixels, under, left);
        cover(pixels + kQuad, under + kQuad, right);
    }
    void cover(Pixel* pixels, Pixel* under, Quad shares) const {
        const Quad now = load(pixels), kept = load(under), before = kept & kColor, covered = kept >> 24;
        const Quad untouched = areAlike(over(before, covered), now);
        const Quad paper = (before & untouched) | (now & kColor & ~untouched), sum = shares + (covered & untouched);
        store(pixels, shares ? over(paper, sum > kFull ? Quad{} + kFull : sum) : now);
        store(under, shares ? paper | (sum > 0xFF ? Quad{} + 0xFF : sum) << 24 : kept);
    }

private:
    static constexpr Quad kColor = {0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF};

    // Also when one area was mixed with the paper, their colours may differ by a few steps.
    static Quad areAlike(Quad colors, Quad others) {
        using Channels = uint8_t __attribute__((vector_size(16)));
        constexpr uint8_t kNear = 8;
        const auto a = Channels(colors), b = Channels(others);
        return Quad((Quad((a > b ? a - b : b - a) > kNear) & kColor) == 0);
    }

    static Quad load(const Pixel* pixels) {
        Quad four;
        std::memcpy(&four, pixels, sizeof four);
        return four;
    }
    static void store(Pixel* pixels, Quad four) { std::memcpy(pixels, &four, sizeof four); }

    // Each number holds two channels; the lower and the upper ones are mixed in turn.
    Octet m_color;
};

// For numbers that fit. Without newer instructions than every processor has, std::floor and std::ceil are calls.
inline int floorToInt(double value) { return int(value) - (value < int(value)); }
inline int ceilToInt(double value) { return -floorToInt(-value); }

}  // namespace vectiq
