/*
 * Adds up how much of each pixel a triangle covers. One that reaches over the border is first
 * clipped into a fan of triangles that fit. Each is split at its middle corner into two
 * trapezoids, these into slices at most one row high, and a slice gets its shares from the areas
 * beside its two edges. An upright rectangle cut in halves takes a shorter way, with both halves
 * in one pass over its rows.
 */
#include "platform/vectiq/paint/triangles.h"

#include "platform/vectiq/paint/clip.h"

namespace vectiq {
namespace {

constexpr double kThinnest = 1e-9;  // pixels

// The part of an edge within one row, which runs between two values of x.
class Slant {
public:
    // kThinnest keeps an upright edge from dividing by 0; `into` is then 0 as well.
    Slant(double a, double b)
        : m_low(std::min(a, b)), m_high(std::max(a, b)), m_halfSteepness(0.5 / (m_high - m_low + kThinnest)) {}

    double low() const { return m_low; }
    double high() const { return m_high; }

    // The area between the edge and an upright line at `x` to its right, for a height of 1.
    double areaUpTo(double x) const {
        // For an edge from 1 to 3, x = 2 gives 1 * 0.25 = 0.25, and x = 4 gives 4 * 0.25 + 1 = 2.
        const double into = std::min(std::max(x, m_low), m_high) - m_low;
        return into * into * m_halfSteepness + (std::max(x, m_high) - m_high);
    }

private:
    double m_low, m_high, m_halfSteepness;
};

// A level line across the triangle.
struct Cut {
    double y, left, right;
};

// REQUIRES: both lie within `row`.
void markSlice(Coverage& coverage, int row, const Cut& top, const Cut& bottom) {
    const Slant left(top.left, bottom.left), right(top.right, bottom.right);
    // An edge on the right border, where x is the width, would otherwise touch a column beyond it.
    const Stretch touched = {std::max(int(left.low()), 0), std::min(int(right.high()) + 1, coverage.canvas().width())};
    const double height = bottom.y - top.y;
    // Pixels that neither edge enters. With the left edge between 2.3 and 2.8 and the right one
    // between 9.2 and 9.6, columns 2 to 9 are touched and 3 to 8 are core. They are full only if
    // the slice is a whole row high.
    const Stretch core = {int(left.high()) + 1, int(right.low())};
    const int solid = height < 1 ? 0 : std::max(core.end - core.begin, 0);
    Coverage::Share* shares = coverage.mark(row, touched, solid);
    const auto markEdge = [&](int begin, int end) {
        double before = left.areaUpTo(begin) - right.areaUpTo(begin);
        for (int x = begin; x < end; ++x) {
            const double after = left.areaUpTo(x + 1) - right.areaUpTo(x + 1);
            const int share = int((after - before) * height * Coverage::kFull + 0.5);
            // Capped, because neighbours may overlap or together round up to more than a full
            // pixel.
            shares[x] = static_cast<Coverage::Share>(std::min(shares[x] + share, Coverage::kFull));
            before = after;
        }
    };
    if (solid == 0) return markEdge(touched.begin, touched.end);
    markEdge(touched.begin, core.begin);
    std::fill(shares + core.begin, shares + core.end, Coverage::kFull);
    markEdge(core.end, touched.end);
}

void markTrapezoid(Coverage& coverage, Cut top, const Cut& bottom) {
    const double height = bottom.y - top.y;
    if (height < kThinnest) return;
    const double leftSlope = (bottom.left - top.left) / height, rightSlope = (bottom.right - top.right) / height;
    int row = int(top.y);
    // A bottom on the border between two rows belongs to the upper one: 2.25 to 4 gives slices
    // from 2.25 to 3 and from 3 to 4, and row 4 stays untouched.
    for (; row + 1 < bottom.y; ++row) {
        const double rest = bottom.y - (row + 1);
        // Reckoned back from the bottom, so that errors don't add up from row to row.
        const Cut next = {row + 1.0, bottom.left - rest * leftSlope, bottom.right - rest * rightSlope};
        markSlice(coverage, row, top, next);
        top = next;
    }
    markSlice(coverage, row, top, bottom);
}

// REQUIRES: the triangle lies on the canvas.
void markWhole(Coverage& coverage, Triangle corners) {
    auto& [top, mid, bottom] = corners;
    if (top.y > mid.y) std::swap(top, mid);
    if (mid.y > bottom.y) std::swap(mid, bottom);
    if (top.y > mid.y) std::swap(top, mid);
    if (top.y == bottom.y) return;
    // Where the long edge passes the height of the middle corner. For (0, 0), (8, 4) and (4, 8)
    // that is x = 2, so the widest cut runs from 2 to 8.
    const double opposite = top.x + (bottom.x - top.x) * ((mid.y - top.y) / (bottom.y - top.y));
    const Cut widest = {mid.y, std::min(mid.x, opposite), std::max(mid.x, opposite)};
    markTrapezoid(coverage, {top.y, top.x, top.x}, widest);
    markTrapezoid(coverage, widest, {bottom.y, bottom.x, bottom.x});
}

// Both halves of an upright rectangle in one go, where `from` and `to` are the ends of the cut. REQUIRES: the rectangle
// lies on the canvas, and `from` above `to`.
void markUpright(Coverage& coverage, Point from, Point to) {
    const double left = std::min(from.x, to.x), right = std::max(from.x, to.x);
    const Stretch touched = {int(left), std::min(int(right) + 1, coverage.canvas().width())};
    const double slope = (to.x - from.x) / (to.y - from.y);
    for (int row = int(from.y); from.y < to.y; ++row) {
        const Point next = row + 1 < to.y ? Point{to.x - (to.y - (row + 1)) * slope, row + 1.0} : to;
        const double height = next.y - from.y;
        const Slant cut(from.x, next.x);
        const auto areasUpTo = [&](int x) {
            const double middle = cut.areaUpTo(x);
            return std::array{std::max(x - left, 0.0) - middle, middle - std::max(x - right, 0.0)};
        };
        Coverage::Share* shares = coverage.mark(row, touched, 0);
        auto before = areasUpTo(touched.begin);
        for (int x = touched.begin; x < touched.end; ++x) {
            const auto after = areasUpTo(x + 1);
            int share = 0;
            // Each half is rounded by itself, as two separate triangles would be: two halves of
            // 10.5 give 22, not 21.
            for (int half : {0, 1}) share += int((after[half] - before[half]) * height * Coverage::kFull + 0.5);
            shares[x] = static_cast<Coverage::Share>(std::min(shares[x] + share, Coverage::kFull));
            before = after;
        }
        from = next;
    }
}

}  // namespace

void markTriangle(Coverage& coverage, const Triangle& triangle) {
    const Box box = coverage.canvas().box(), bounds = boxAround(triangle);
    if (box.contains(bounds)) return markWhole(coverage, triangle);
    if (!box.meets(bounds)) return;
    const std::vector<Point> fan = clipPolygon(box, triangle);
    // A clipped triangle is convex, so the fan covers it without overlap. Fewer than three points
    // mark nothing.
    for (size_t i = 2; i < fan.size(); ++i) markWhole(coverage, {fan[0], fan[i - 1], fan[i]});
}

void markHalves(Coverage& coverage, const std::array<Point, 4>& corners) {
    const auto [a, b, c, d] = corners;
    const Box box = coverage.canvas().box();
    const bool isUpright = (a.x == b.x && b.y == c.y && c.x == d.x && d.y == a.y) ||
                           (a.y == b.y && b.x == c.x && c.y == d.y && d.x == a.x);
    // The other two corners share their coordinates with these, so they are on the canvas too.
    if (isUpright && box.contains(a) && box.contains(c)) {
        a.y < c.y ? markUpright(coverage, a, c) : markUpright(coverage, c, a);
    } else {
        markTriangle(coverage, {a, b, c});
        markTriangle(coverage, {a, c, d});
    }
}

}  // namespace vectiq
