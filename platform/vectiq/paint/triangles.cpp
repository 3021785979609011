#include "platform/vectiq/paint/triangles.h"

#include "platform/vectiq/paint/clip.h"

namespace vectiq {
namespace {

constexpr double kThinnest = 1e-9;  // pixels

// The part of an edge within one row, which runs between two values of x.
class Slant {
public:
    Slant(double a, double b)
        : m_low(std::min(a, b)), m_high(std::max(a, b)), m_halfSteepness(0.5 / (m_high - m_low + kThinnest)) {}

    double low() const { return m_low; }
    double high() const { return m_high; }

    // The area between the edge and an upright line at `x` to its right, for a height of 1.
    double areaUpTo(double x) const {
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
    const Stretch touched = {std::max(int(left.low()), 0), std::min(int(right.high()) + 1, coverage.canvas().width())};
    const double height = bottom.y - top.y;
    const Stretch core = {int(left.high()) + 1, int(right.low())};
    const int solid = height < 1 ? 0 : std::max(core.end - core.begin, 0);
    Coverage::Share* shares = coverage.mark(row, touched, solid);
    const auto markEdge = [&](int begin, int end) {
        double before = left.areaUpTo(begin) - right.areaUpTo(begin);
        for (int x = begin; x < end; ++x) {
            const double after = left.areaUpTo(x + 1) - right.areaUpTo(x + 1);
            const int share = int((after - before) * height * Coverage::kFull + 0.5);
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
    for (; row + 1 < bottom.y; ++row) {
        const double rest = bottom.y - (row + 1);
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
    const double opposite = top.x + (bottom.x - top.x) * ((mid.y - top.y) / (bottom.y - top.y));
    const Cut widest = {mid.y, std::min(mid.x, opposite), std::max(mid.x, opposite)};
    markTrapezoid(coverage, {top.y, top.x, top.x}, widest);
    markTrapezoid(coverage, widest, {bottom.y, bottom.x, bottom.x});
}

}  // namespace

void markTriangle(Coverage& coverage, const Triangle& triangle) {
    const Box box = coverage.canvas().box(), bounds = boxAround(triangle);
    if (box.contains(bounds)) return markWhole(coverage, triangle);
    if (!box.meets(bounds)) return;
    const std::vector<Point> fan = clipPolygon(box, triangle);
    for (size_t i = 2; i < fan.size(); ++i) markWhole(coverage, {fan[0], fan[i - 1], fan[i]});
}

}  // namespace vectiq
