/*
 * Reduces the colours of a picture to a small palette and looks colours up in fixed ones. The
 * Quantizer works in passes over a table with one cell for each 15-bit colour: counting fills the
 * cells, choosing picks entries from them and stores an index in each cell, and mapping a pixel is
 * then a single lookup.
 */
#include "platform/rastiq/palette.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <new>

struct RastiqPalette {
    std::array<RastiqColor, 256> colors;
    size_t count;
};

namespace rastiq {
namespace {

// Of two pixels, or of two colours.
std::array<int, 3> differences(uint32_t a, uint32_t b) {
    // The bytes become int before the subtraction, as an unsigned difference below zero would
    // wrap. The top byte is left out.
    const auto at = [&](int shift) { return std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)); };
    return {at(0), at(8), at(16)};
}

int squaredDistance(uint32_t a, uint32_t b) {
    const auto [first, second, third] = differences(a, b);
    return first * first + second * second + third * third;
}

}  // namespace

int nearestIndex(std::span<const RastiqColor> palette, RastiqColor color) {
    const auto distance = [&](RastiqColor entry) { return squaredDistance(entry, color); };
    return static_cast<int>(std::ranges::min_element(palette, {}, distance) - palette.begin());
}

void Quantizer::count(std::span<const Pixel> pixels) {
    for (const Pixel pixel : pixels) {
        Cell& cell = m_cells[toRgb555(pixel)];
        ++cell.count;
        // For the pixels A, B, B the lead goes 1, 0, and then B takes over with 1. A pixel adopted
        // at lead 0 always matches in the next line, so the lead never drops below 0.
        if (cell.lead == 0) cell.pixel = pixel;
        cell.lead = cell.pixel == pixel ? cell.lead + 1 : cell.lead - 1;
    }
}

// Starts with the commonest colour and keeps adding the one that is served worst. Weighing by the root of the count
// lets a few red lines win an entry against the many greys at the edges of black ones.
std::vector<RastiqColor> Quantizer::choose(int size) {
    Pixel next = std::ranges::max_element(m_cells, {}, &Cell::count)->pixel;
    if (size == 2) return chooseBlackAndWhite(next);

    struct Candidate {
        Cell* cell;
        double weight;
        // Larger than any real distance, so the first entry claims every candidate and each gets a
        // valid index.
        int distance = std::numeric_limits<int>::max();
    };
    std::vector<Candidate> candidates;
    for (Cell& cell : m_cells) {
        if (cell.count > 0) candidates.push_back({&cell, std::sqrt(cell.count)});
    }

    std::vector<RastiqColor> palette;
    for (int index = 0; index < size; ++index) {
        palette.push_back(toColor(next));
        for (Candidate& candidate : candidates) {
            const int distance = squaredDistance(candidate.cell->pixel, next);
            // On a tie the earlier entry keeps the cell.
            if (distance >= candidate.distance) continue;
            candidate.distance = distance;
            candidate.cell->index = static_cast<uint8_t>(index);
        }
        // Say 100 red pixels lie at squared distance 60000 and 10000 grey ones at 1000. The roots
        // give 600000 against 100000 and red wins; plain counts would give 6 million against 10
        // million.
        const auto worst =
            std::ranges::max_element(candidates, {}, [](const Candidate& c) { return c.weight * c.distance; });
        // Weights are at least 1, so a worst distance of 0 means that each cell's colour is
        // already in the palette. Going on would only add duplicates.
        if (worst->distance == 0) break;
        next = worst->cell->pixel;
    }
    return palette;
}

// Brightness alone would lose yellow lines on white paper and blue ones on black.
std::vector<RastiqColor> Quantizer::chooseBlackAndWhite(Pixel paper) {
    const bool whitePaper = squaredDistance(paper, 0xFFFFFF) < squaredDistance(paper, 0);
    for (Cell& cell : m_cells) {
        const bool ink = std::ranges::max(differences(cell.pixel, paper)) >= kInkContrast;
        // Index 0 is black and 1 is white. On white paper ink gets 0 and the rest 1; on black
        // paper it is the other way round.
        cell.index = ink != whitePaper;
    }
    return {0x000000, 0xFFFFFF};
}

}  // namespace rastiq

RastiqPalette* Rastiq_CreatePalette(const uint8_t entries[][4], int count) {
    if (!entries || count < 1 || count > 256) return nullptr;
    auto* palette = new (std::nothrow) RastiqPalette{{}, static_cast<size_t>(count)};
    if (!palette) return nullptr;
    // Red goes into the low byte: 255, 128, 0 becomes 0x0080FF. The fourth byte is skipped.
    for (int i = 0; i < count; ++i) palette->colors[i] = entries[i][0] | entries[i][1] << 8 | entries[i][2] << 16;
    return palette;
}

int Rastiq_NearestPaletteIndex(const RastiqPalette* palette, RastiqColor color) {
    return palette ? rastiq::nearestIndex({palette->colors.data(), palette->count}, color) : 0;
}

void Rastiq_DeleteObject(RastiqPalette* palette) { delete palette; }
