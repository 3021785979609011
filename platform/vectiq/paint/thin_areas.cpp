#include "platform/vectiq/paint/thin_areas.h"

#include "platform/vectiq/paint/clip.h"

namespace vectiq {
namespace {

// However small an area is, it leaves a mark.
constexpr double kLeastThickness = 1.0 / 128;
constexpr double kLeastInk = 1.0 / 2048;  // of an edge, beside a pixel

void add(Coverage::Share& share, double ink) {
    share = static_cast<Coverage::Share>(std::min(share + int(ink + 0.5), Coverage::kFull));
}

// Lays spots along the edge, each as large as a pixel, so that each takes a part of four. Their places don't depend on
// where the canvas begins, or the tiles of a picture would differ.
void markEdge(Coverage& coverage, Point from, Point to, double ink) {
    const Box box = coverage.canvas().box();
    Point first = from, last = to;
    if (!clipLine(box, first, last)) return;
    const double reach = length(to - from), spots = std::floor(reach) + 1, spacing = reach / spots;
    const double begin = reach > 0 ? std::ceil(length(first - from) / spacing - 0.5) : 0;
    const int count = int(length(last - first) / std::max(spacing, 0.5)) + 1;
    coverage.spend(int64_t{count} * limits::kRowWork);
    const double inSpot = std::max(ink * reach, kLeastInk) * Coverage::kFull / spots;
    const Point end = box.high - Point{1, 1};
    for (int i = 0; i < count && begin + i < spots; ++i) {
        const Point at = from + (to - from) * ((begin + i + 0.5) / spots) - Point{0.5, 0.5};
        const double column = std::clamp(at.x, 0.0, end.x), row = std::clamp(at.y, 0.0, end.y);
        const int x = std::min(int(column), int(end.x) - 1), y = std::min(int(row), int(end.y) - 1);
        const double right = (column - x) * inSpot, left = inSpot - right, below = row - y, above = 1 - below;
        Coverage::Share *upper = coverage.open(y, {x, x + 2}) + x, *lower = coverage.open(y + 1, {x, x + 2}) + x;
        add(upper[0], left * above);
        add(upper[1], right * above);
        add(lower[0], left * below);
        add(lower[1], right * below);
    }
}

// Calls use(from, to) for the edges of the area. One that is long enough to be seen and is also passed backwards leads
// to an island, or lies between two parts that share the outline. A triangle has none such.
template <class Use>
void forEdges(std::span<const Point> outline, Use use) {
    std::vector<std::array<Point, 2>> waysBack;
    for (size_t i = 1; outline.size() > 4 && i < outline.size(); ++i) {
        if (length(outline[i] - outline[i - 1]) > 1) waysBack.push_back({outline[i], outline[i - 1]});
    }
    std::ranges::sort(waysBack);
    const auto forOthers = [&](auto useOther) {
        for (size_t i = 1; i < outline.size(); ++i) {
            if (!std::ranges::binary_search(waysBack, std::array{outline[i - 1], outline[i]}))
                useOther(outline[i - 1], outline[i]);
        }
    };
    if (!waysBack.empty()) {
        double others = 0;
        forOthers([&](Point from, Point to) { others += length(to - from); });
        // What only goes there and back was given as a line.
        if (others <= 1) waysBack.clear();
    }
    forOthers(use);
}

}  // namespace

Thickness thicknessOf(std::span<const Point> outline) {
    // The triangles from the first corner to each edge cover the area, however it crosses itself.
    double turned = 0, covered = 0, around = 0;
    for (size_t i = 1; i < outline.size(); ++i) {
        const Point step = outline[i] - outline[i - 1];
        const double twice = cross(outline[i - 1] - outline[0], step);
        turned += twice;
        covered += std::abs(twice);
        around += length(step);
    }
    if (outline.size() > 5 && isThin({0, covered / around})) {
        around = 0;
        forEdges(outline, [&](Point from, Point to) { around += length(to - from); });
    }
    if (around == 0) return {0, 0};
    return {std::abs(turned) / around, covered / around};
}

void markThinArea(Coverage& coverage, std::span<const Point> outline, Thickness thickness) {
    if (!isThin({thickness.least, thickness.least})) return;
    const double ink = std::max(isThin(thickness) ? thickness.least : 0, kLeastThickness) / 2;
    forEdges(outline, [&](Point from, Point to) { markEdge(coverage, from, to, ink); });
}

}  // namespace vectiq
