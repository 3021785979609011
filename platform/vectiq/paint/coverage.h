#pragma once

// How much of each pixel of a canvas the pieces of one shape cover. They are all marked here before any is painted,
// so that they neither darken a pixel twice where they overlap nor let the paper shine through where they meet.

#include <vector>

#include "platform/vectiq/limits.h"
#include "platform/vectiq/paint/canvas.h"

namespace vectiq {

// Pixels of a row, or rows; `end` lies just outside.
struct Stretch {
    void add(Stretch other) { *this = {std::min(begin, other.begin), std::max(end, other.end)}; }

    int begin = INT32_MAX;
    int end = 0;
};

class Coverage {
public:
    using Share = uint16_t;
    static constexpr int kFull = UINT16_MAX;

    explicit Coverage(Canvas& canvas) : m_canvas(canvas) {}

    // In pixels. Where areas cover less of a pixel and its neighbours than a wall of that thickness would, what they
    // cover counts for more, but for no more than such a wall. The edge of a larger area is never so faint.
    float thinnestWall = 0.6F;

    const Canvas& canvas() const { return m_canvas; }
    void spend(int64_t work) { m_canvas.spend(work); }

    // The row's shares, of which those in `columns` may be changed. REQUIRES: they lie on the canvas.
    Share* open(int row, Stretch columns) {
        if (!m_shares) allocate();
        if (columns.begin < columns.end) {
            const int first = columns.begin >> m_blockShift, last = (columns.end - 1) >> m_blockShift;
            m_blocks[row] |= (uint64_t{2} << last) - (uint64_t{1} << first);
            m_rows.add({row, row + 1});
        }
        return sharesOf(row);
    }
    // The same, and pays for it; `solid` of them will simply be set to full.
    Share* mark(int row, Stretch columns, int solid) {
        spend(limits::kRowWork + solid + (columns.end - columns.begin - solid) * limits::kSmoothPixelWork);
        return open(row, columns);
    }

    // Adds to eight neighbours. REQUIRES: `x` is a multiple of eight.
    void add(int row, int x, Octet shares) {
        Share* marked = open(row, {x, x + 1}) + x;
        Octet before;
        std::memcpy(&before, marked, sizeof before);
        const Octet sum = before + shares, held = sum | Octet(sum < before);
        std::memcpy(marked, &held, sizeof held);
    }

    // Paint what was marked, and forget it. Areas close up with others of their colour, and thin ones are strengthened.
    // Whoever changes how should look at pictures of 300, 1,200 and 5,000 pixels: small letters that are plotted as
    // areas stay even and legible, no thin wall looks bolder than a thick one, and a dense hatch is grey.
    void paintLine(Pixel color);
    void paintAreas(Pixel color);

private:
    void allocate();
    // Calls paint(x) for each group of eight pixels of which something is marked.
    template <class Paint>
    void forGroups(int row, Paint paint);
    void clear(int row);
    // With room for a pixel's neighbours on all sides.
    Share* sharesOf(int row) { return &m_shares[(row + 1) * m_canvas.stride() + Canvas::kMargin]; }

    Canvas& m_canvas;
    rastiq::Block<Share> m_shares;
    // A row is cut into at most 64 blocks, and has a bit for each that was marked.
    std::vector<uint64_t> m_blocks;
    int m_blockShift = 0;
    Stretch m_rows;
};

}  // namespace vectiq
