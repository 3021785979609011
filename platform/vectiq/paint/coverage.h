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

    const Canvas& canvas() const { return m_canvas; }

    // The row's shares, of which those in `columns` may be changed; `solid` of them will simply be set to full.
    // REQUIRES: all of that lies on the canvas.
    Share* mark(int row, Stretch columns, int solid) {
        m_canvas.spend(limits::kRowWork + solid + (columns.end - columns.begin - solid) * limits::kSmoothPixelWork);
        if (!m_shares) allocate();
        if (columns.begin < columns.end) {
            const int first = columns.begin >> m_blockShift, last = (columns.end - 1) >> m_blockShift;
            m_blocks[row] |= (uint64_t{2} << last) - (uint64_t{1} << first);
            m_rows.add({row, row + 1});
        }
        return sharesOf(row);
    }

    // Paint what was marked, and forget it. Areas close up with others of their colour.
    void paintLine(Pixel color) { paint(color, false); }
    void paintAreas(Pixel color) { paint(color, true); }

private:
    void paint(Pixel color, bool areAreas);
    void allocate();
    Share* sharesOf(int row) { return &m_shares[row * m_canvas.stride()]; }

    Canvas& m_canvas;
    rastiq::Block<Share> m_shares;
    // A row is cut into at most 64 blocks, and has a bit for each that was marked.
    std::vector<uint64_t> m_blocks;
    int m_blockShift = 0;
    Stretch m_rows;
};

}  // namespace vectiq
