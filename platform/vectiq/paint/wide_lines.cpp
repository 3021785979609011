#include "platform/vectiq/paint/wide_lines.h"

#include "platform/vectiq/paint/clip.h"

namespace vectiq {
namespace {

// A straight piece from its upper end to its lower one.
class Piece {
public:
    Piece(Point a, Point b) : m_top(a.y <= b.y ? a : b), m_bottom(a.y <= b.y ? b : a) {
        const Point step = m_bottom - m_top;
        m_length = length(step);
        m_along = m_length > 0 ? Point{step.x / m_length, step.y / m_length} : Point{0, 1};
    }

    double top() const { return m_top.y; }
    double bottom() const { return m_bottom.y; }

    double distance(Point point) const {
        const Point offset = point - m_top;
        return length(offset - m_along * std::clamp(dot(offset, m_along), 0.0, m_length));
    }

    // How far to the left (`side` -1) or right (1) a row stays within `reach`. REQUIRES: some of it is that near.
    double border(double y, double reach, double side) const {
        const Point outward = Point{m_along.y, -m_along.x} * (side * reach);
        const double level = y - outward.y;
        if (level > m_top.y && level < m_bottom.y) {
            return m_top.x + outward.x + (m_bottom.x - m_top.x) * ((level - m_top.y) / (m_bottom.y - m_top.y));
        }
        const Point end = level <= m_top.y ? m_top : m_bottom;
        return end.x + side * std::sqrt(std::max(0.0, reach * reach - (y - end.y) * (y - end.y)));
    }

private:
    Point m_top, m_bottom, m_along;
    double m_length;
};

// The first of `count` pixels whose middle lies at or after `position`.
int pixelFrom(double position, int count) { return ceilToInt(std::clamp<double>(position - 0.5, 0, count)); }

// Coverage falls from full to none between half a pixel inside the line's edge and half a pixel outside.
void markPiece(Coverage& coverage, Point from, Point to, double radius) {
    const double inner = radius - 0.5, outer = radius + 0.5;
    if (!clipLine(coverage.canvas().box().widened(outer), from, to)) return;
    const Piece piece(from, to);
    const int width = coverage.canvas().width(), height = coverage.canvas().height();
    const int endRow = pixelFrom(piece.bottom() + outer, height);
    for (int row = pixelFrom(piece.top() - outer, height); row < endRow; ++row) {
        const double y = row + 0.5;
        const auto within = [&](double reach) {
            return Stretch{pixelFrom(piece.border(y, reach, -1), width), pixelFrom(piece.border(y, reach, 1), width)};
        };
        Stretch touched = within(outer);
        const bool hasCore = y > piece.top() - inner && y < piece.bottom() + inner;
        const Stretch core = hasCore ? within(inner) : Stretch{touched.end, touched.end};
        touched.add(core);

        Coverage::Share* shares = coverage.mark(row, touched, core.end - core.begin);
        const auto markEdge = [&](int begin, int end) {
            for (int x = begin; x < end; ++x) {
                const auto share = static_cast<int64_t>((outer - piece.distance({x + 0.5, y})) * Coverage::kFull);
                shares[x] = static_cast<Coverage::Share>(std::clamp<int64_t>(share, shares[x], Coverage::kFull));
            }
        };
        markEdge(touched.begin, core.begin);
        std::fill_n(shares + core.begin, core.end - core.begin, Coverage::kFull);
        markEdge(core.end, touched.end);
    }
}

}  // namespace

void markWideLine(Coverage& coverage, std::span<const Point> polyline, double width) {
    if (polyline.size() == 1) markPiece(coverage, polyline[0], polyline[0], width / 2);
    for (size_t i = 1; i < polyline.size(); ++i) markPiece(coverage, polyline[i - 1], polyline[i], width / 2);
}

}  // namespace vectiq
