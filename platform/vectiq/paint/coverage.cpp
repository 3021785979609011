#include "platform/vectiq/paint/coverage.h"

#include <bit>
#include <utility>

namespace vectiq {
namespace {

constexpr int kGroup = sizeof(Octet) / sizeof(Coverage::Share);
static_assert(kGroup <= Canvas::kMargin, "the last group of a row reaches beyond it");

void paintGroup(Coverage::Share* shares, Pixel* pixels, Ink ink) {
    Octet group;
    std::memcpy(&group, shares, sizeof group);
    std::memset(shares, 0, sizeof group);
    group = ((group >> 7) + 1) >> 1;
    ink.blend(pixels, Quad(__builtin_shufflevector(group, Octet{}, 0, 8, 1, 9, 2, 10, 3, 11)));
    ink.blend(pixels + kQuad, Quad(__builtin_shufflevector(group, Octet{}, 4, 12, 5, 13, 6, 14, 7, 15)));
}

}  // namespace

void Coverage::allocate() {
    const unsigned blockLength = std::max(kGroup, (m_canvas.width() + 63) / 64);
    m_blockShift = std::bit_width(blockLength - 1);
    m_blocks.resize(m_canvas.height());
    const size_t count = m_canvas.stride() * m_canvas.height();
    m_shares = rastiq::newBlock<Share>(count);
    std::fill_n(m_shares.get(), count, 0);
}

void Coverage::paint(Pixel color) {
    const Ink ink(color);
    const Stretch rows = std::exchange(m_rows, {});
    for (int row = rows.begin; row < rows.end; ++row) {
        Share* shares = sharesOf(row);
        Pixel* pixels = m_canvas.row(row);
        for (uint64_t blocks = std::exchange(m_blocks[row], 0); blocks != 0; blocks &= blocks - 1) {
            const int begin = std::countr_zero(blocks) << m_blockShift;
            const int end = std::min(begin + (1 << m_blockShift), m_canvas.width());
            for (int x = begin; x < end; x += kGroup) paintGroup(shares + x, pixels + x, ink);
        }
    }
}

}  // namespace vectiq
