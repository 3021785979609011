#include "platform/vectiq/paint/thin_lines.h"

#include <utility>

#include "platform/vectiq/limits.h"
#include "platform/vectiq/paint/clip.h"

// A piece steps along its longer axis and paints the columns whose middles it passes. Two pieces that meet thus share
// no column and leave none out, so a curve of many pieces is as even as one line. Only at the ends and at corners does
// a piece reach half a pixel further.

namespace vectiq {
namespace {

constexpr double kShortestPiece = 0.6;

bool isSteep(Point step) { return std::abs(step.y) > std::abs(step.x); }

// A turn by 45 degrees or more, or one from columns to rows.
bool isCorner(Point before, Point after) {
    const bool sharp = dot(before, after) <= std::abs(cross(before, after));
    return sharp | (isSteep(before) != isSteep(after));  // no branch: it could not be foreseen
}

}  // namespace

void ThinLines::draw(std::span<const Point> polyline, Pixel color) {
    const Ink ink(color);
    keepDistinctPoints(polyline);
    const std::span<const Point> points = m_points;
    const size_t last = points.size() - 1;
    if (last == 0) return drawPiece(points[0], points[0], true, true, ink);

    const bool capEnds = points[0] != points[last] || isCorner(points[last] - points[last - 1], points[1] - points[0]);
    bool capFrom = capEnds;
    for (size_t i = 1; i <= last; ++i) {
        const bool capTo = i == last ? capEnds : isCorner(points[i] - points[i - 1], points[i + 1] - points[i]);
        drawPiece(points[i - 1], points[i], capFrom, capTo, ink);
        capFrom = capTo;
    }
}

// Among pieces much shorter than a pixel, the longer axis could change so often that columns are left out.
void ThinLines::keepDistinctPoints(std::span<const Point> polyline) {
    m_points.assign(1, polyline[0]);
    for (const Point point : polyline.subspan(1)) {
        const Point step = point - m_points.back();
        if (dot(step, step) >= kShortestPiece * kShortestPiece) m_points.push_back(point);
    }
    if (m_points.back() != polyline.back()) m_points.push_back(polyline.back());
}

void ThinLines::drawPiece(Point from, Point to, bool capFrom, bool capTo, Ink ink) {
    if (!clipLine(m_canvas.box().widened(1), from, to)) return;

    // From here on x is the longer axis and rises.
    ptrdiff_t xStride = 1, yStride = m_canvas.stride();
    if (isSteep(to - from)) {
        from = {from.y, from.x};
        to = {to.y, to.x};
        std::swap(xStride, yStride);
    }
    if (from.x > to.x) {
        std::swap(from, to);
        std::swap(capFrom, capTo);
    }
    const int first = ceilToInt(from.x - (capFrom ? 1 : 0.5));
    const int end = ceilToInt(to.x - (capTo ? 0 : 0.5));
    m_canvas.spend(limits::kPointWork + (end - first) * limits::kSmoothPixelWork);
    const double slope = to.x > from.x ? (to.y - from.y) / (to.x - from.x) : 0;
    // A slanting line is taller than it is wide, and so may touch three pixels of a column.
    const double height = std::sqrt(1 + slope * slope);

    constexpr double kOne = int64_t{1} << 32;
    const auto rise = static_cast<int64_t>(slope * kOne);
    const auto shares = static_cast<uint32_t>(height * Ink::kFull);
    auto top = static_cast<int64_t>((from.y + (first + 0.5 - from.x) * slope - height / 2 + 0.5 / Ink::kFull) * kOne);
    Pixel* column = m_canvas.row(0) + first * xStride;
    for (int x = first; x < end; ++x, column += xStride, top += rise) {
        Pixel* pixel = column + (top >> 32) * yStride;
        const uint32_t upper = Ink::kFull - (top >> 24 & 0xFF);
        const uint32_t center = std::min(shares - upper, Ink::kFull);
        const Quad parts = {upper, center, shares - upper - center, 0};
        if (yStride == 1) {
            ink.blend(pixel, parts);
        } else {
            const Quad mixed = ink.over(Quad{pixel[0], pixel[yStride], pixel[2 * yStride], 0}, parts);
            pixel[0] = mixed[0];
            pixel[yStride] = mixed[1];
            pixel[2 * yStride] = mixed[2];
        }
    }
}

}  // namespace vectiq
