#include "platform/vectiq/paint/coverage.h"

#include <bit>
#include <utility>

namespace vectiq {
namespace {

static_assert(kOctet <= Canvas::kMargin, "the last group of a row reaches beyond it");

// Only areas have something `under` them.
void paintGroup(Coverage::Share* shares, Pixel* pixels, Pixel* under, Ink ink) {
    Octet group;
    std::memcpy(&group, shares, sizeof group);
    const auto bits = std::bit_cast<std::array<uint64_t, 2>>(group);
    if ((bits[0] | bits[1]) == 0) return;
    std::memset(shares, 0, sizeof group);
    group = ((group >> 7) + 1) >> 1;
    under ? ink.cover(pixels, under, group) : ink.blend(pixels, group);
}

}  // namespace

void Coverage::allocate() {
    const unsigned blockLength = std::max(kOctet, (m_canvas.width() + 63) / 64);
    m_blockShift = std::bit_width(blockLength - 1);
    m_blocks.resize(m_canvas.height());
    const size_t count = m_canvas.stride() * m_canvas.height();
    m_shares = rastiq::newBlock<Share>(count);
    std::fill_n(m_shares.get(), count, 0);
}

void Coverage::paint(Pixel color, bool areAreas) {
    const Ink ink(color);
    const Stretch rows = std::exchange(m_rows, {});
    for (int row = rows.begin; row < rows.end; ++row) {
        Share* shares = sharesOf(row);
        Pixel* pixels = m_canvas.row(row);
        Pixel* under = areAreas ? m_canvas.under(row) : nullptr;
        for (uint64_t blocks = std::exchange(m_blocks[row], 0); blocks != 0; blocks &= blocks - 1) {
            const int begin = std::countr_zero(blocks) << m_blockShift;
            const int end = std::min(begin + (1 << m_blockShift), m_canvas.width());
            for (int x = begin; x < end; x += kOctet)
                paintGroup(shares + x, pixels + x, under ? under + x : nullptr, ink);
        }
    }
}

}  // namespace vectiq
