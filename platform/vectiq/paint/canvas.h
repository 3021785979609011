#pragma once

// The pixels being painted. Pixel (x, y) covers the square from (x, y) to (x + 1, y + 1), and y points down.

#include <cstdint>
#include <cstring>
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
    Pixel* row(int y) { return m_pixels.get() + (y + kMargin) * stride() + kMargin; }

    // Whoever paints pays here first. Throws once the canvas has had all the work that it was given.
    void spend(int64_t work) {
        if ((m_workLeft -= work) < 0) throw std::length_error("too much to paint");
    }

private:
    size_t pixelCount() const { return stride() * (m_height + 2 * kMargin); }

    int m_width;
    int m_height;
    int64_t m_workLeft;
    rastiq::Block<Pixel> m_pixels;
};

// Four pixels, or a number for each of four. The processor works on them at once.
using Quad = uint32_t __attribute__((vector_size(16)));
inline constexpr int kQuad = 4;

// The same bits as eight numbers.
using Octet = uint16_t __attribute__((vector_size(16)));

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
    void blend(Pixel* pixels, Quad shares) const {
        Quad four;
        std::memcpy(&four, pixels, sizeof four);
        four = over(four, shares);
        std::memcpy(pixels, &four, sizeof four);
    }

private:
    // Each number holds two channels; the lower and the upper ones are mixed in turn.
    Octet m_color;
};

// For numbers that fit. Without newer instructions than every processor has, std::floor and std::ceil are calls.
inline int floorToInt(double value) { return int(value) - (value < int(value)); }
inline int ceilToInt(double value) { return -floorToInt(-value); }

}  // namespace vectiq
