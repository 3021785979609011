/*
 * Turns the shares marked for one shape into painted pixels, eight at a time. Marking sets a bit
 * for each block of a row that it touches and widens m_rows. Both painters take over m_rows, visit
 * the marked blocks through forGroups() and then zero them through clear(). Lines are blended as
 * they stand, while areas are first weighed against the pixels around them.
 */
#include "platform/vectiq/paint/coverage.h"

#include <bit>
#include <utility>

namespace vectiq {
namespace {

static_assert(kOctet <= Canvas::kMargin, "the last group of a row reaches beyond it");

// The upper 12 bits of each share, so that nine fit into a number.
constexpr int kSpareBits = 4;

Octet load(const Coverage::Share* shares) {
    Octet eight;
    std::memcpy(&eight, shares, sizeof eight);
    return eight;
}

// Of each of eight pixels and its neighbours in the row.
Octet sumsAcross(const Coverage::Share* shares) {
    // Three rows of these add up to at most 9 * 4095 = 36,855, which 16 bits still hold.
    return (load(shares - 1) >> kSpareBits) + (load(shares) >> kSpareBits) + (load(shares + 1) >> kSpareBits);
}

// What shows of four pixels, from 0 to Ink::kFull, when the sum of their and their neighbours' shares is `around`.
Quad strengthen(Quad shares, Quad around, float thinnestWall) {
    using Signed = int32_t __attribute__((vector_size(16)));
    using Four = float __attribute__((vector_size(16)));
    const Four wall = Four{} + thinnestWall * Ink::kFull;
    const Four own = __builtin_convertvector(Signed(shares), Four) * (float(Ink::kFull) / Coverage::kFull);
    // The added 1 keeps the divisor below above zero where nothing is marked.
    const Four sum =
        __builtin_convertvector(Signed(around) + 1, Four) * (float(Ink::kFull) / (Coverage::kFull >> kSpareBits));
    // With thinnestWall at 0.6, an upright wall covering 0.2 of one column has a sum of 0.6 and
    // gets 0.2 * 1.8 / 0.6 = 0.6. Beside a full column the sum is 3.6 and the result 0.1, so the
    // pixel keeps its own 0.2.
    const Four stronger = own * (3 * wall / sum), held = stronger < wall ? stronger : wall;
    return Quad(__builtin_convertvector((own > held ? own : held) + 0.5F, Signed));
}

}  // namespace

void Coverage::allocate() {
    const unsigned blockLength = std::max(kOctet, (m_canvas.width() + 63) / 64);
    // Rounds up to a power of two: a width of 1,200 gives 19, hence blocks of 32 pixels, of which
    // 38 fill a row.
    m_blockShift = std::bit_width(blockLength - 1);
    m_blocks.resize(m_canvas.height());
    // One row above and one below serve as neighbours; the third makes up for the margin by which
    // sharesOf() shifts each row.
    const size_t count = m_canvas.stride() * (m_canvas.height() + 3);
    m_shares = rastiq::newBlock<Share>(count);
    std::memset(m_shares.get(), 0, count * sizeof(Share));
}

template <class Paint>
void Coverage::forGroups(int row, Paint paint) {
    const Share* shares = sharesOf(row);
    for (uint64_t blocks = m_blocks[row]; blocks != 0; blocks &= blocks - 1) {
        const int begin = std::countr_zero(blocks) << m_blockShift;
        const int end = std::min(begin + (1 << m_blockShift), m_canvas.width());
        for (int x = begin; x < end; x += kOctet) {
            const auto bits = std::bit_cast<std::array<uint64_t, 2>>(load(shares + x));
            if ((bits[0] | bits[1]) != 0) paint(x);
        }
    }
}

void Coverage::clear(int row) {
    // Forgets the marks too, so forGroups() finds nothing in this row afterwards.
    for (uint64_t blocks = std::exchange(m_blocks[row], 0); blocks != 0; blocks &= blocks - 1) {
        const int begin = std::countr_zero(blocks) << m_blockShift;
        std::memset(sharesOf(row) + begin, 0, std::min(1 << m_blockShift, m_canvas.width() - begin) * sizeof(Share));
    }
}

void Coverage::paintLine(Pixel color) {
    const Ink ink(color);
    const Stretch rows = std::exchange(m_rows, {});
    for (int row = rows.begin; row < rows.end; ++row) {
        const Share* shares = sharesOf(row);
        Pixel* pixels = m_canvas.row(row);
        // Rounds to 0 through 256 without overflowing 16 bits: 65,535 becomes 511, then 512, then
        // 256.
        forGroups(row, [&](int x) { ink.blend(pixels + x, ((load(shares + x) >> 7) + 1) >> 1); });
        clear(row);
    }
}

void Coverage::paintAreas(Pixel color) {
    const Ink ink(color);
    const Stretch rows = std::exchange(m_rows, {});
    for (int row = rows.begin; row < rows.end; ++row) {
        const Share *shares = sharesOf(row), *above = shares - m_canvas.stride(), *below = shares + m_canvas.stride();
        Pixel *pixels = m_canvas.row(row), *under = m_canvas.under(row);
        forGroups(row, [&](int x) {
            const Octet eight = load(shares + x);
            const auto bits = std::bit_cast<std::array<uint64_t, 2>>(eight);
            if ((bits[0] & bits[1]) == UINT64_MAX) {
                ink.fill(pixels + x);
                return;
            }
            const auto own = halves(eight),
                       around = halves(sumsAcross(above + x) + sumsAcross(shares + x) + sumsAcross(below + x));
            for (int i = 0; i < 2; ++i)
                ink.cover(pixels + x + i * kQuad, under + x + i * kQuad, strengthen(own[i], around[i], thinnestWall));
        });
        // The next row still looks at this one.
        if (row > rows.begin) clear(row - 1);
    }
    // No row follows to clear the last one. With nothing marked, rows.end - 1 would be -1.
    if (rows.begin < rows.end) clear(rows.end - 1);
}

}  // namespace vectiq
