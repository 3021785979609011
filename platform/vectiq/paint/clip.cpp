#include "platform/vectiq/paint/clip.h"

namespace vectiq {
namespace {

struct Side {
    bool excludes(Point point) const { return isLow ? point.*across < limit : point.*across > limit; }

    // Worked out from the nearer end, whose digits would otherwise be lost beside those of a very distant one.
    // REQUIRES: exactly one end is excluded.
    Point crossing(Point a, Point b) const {
        if (std::abs(a.*across - limit) > std::abs(b.*across - limit)) std::swap(a, b);
        Point point = a + (b - a) * ((limit - a.*across) / (b.*across - a.*across));
        point.*across = limit;
        return point;
    }

    double Point::*across;
    double limit;
    bool isLow;
};

std::array<Side, 4> sidesOf(const Box& box) {
    return {{{&Point::x, box.low.x, true},
             {&Point::x, box.high.x, false},
             {&Point::y, box.low.y, true},
             {&Point::y, box.high.y, false}}};
}

// Rounding may leave a crossing just outside a side that was dealt with before.
Point heldIn(const Box& box, Point point) {
    return {std::clamp(point.x, box.low.x, box.high.x), std::clamp(point.y, box.low.y, box.high.y)};
}

}  // namespace

bool clipLine(const Box& box, Point& from, Point& to) {
    if (box.contains(from) && box.contains(to)) return true;
    for (const Side& side : sidesOf(box)) {
        const bool fromOutside = side.excludes(from), toOutside = side.excludes(to);
        if (fromOutside && toOutside) return false;
        if (fromOutside || toOutside) (fromOutside ? from : to) = side.crossing(from, to);
    }
    from = heldIn(box, from);
    to = heldIn(box, to);
    return true;
}

std::vector<Point> clipPolygon(const Box& box, std::span<const Point> corners) {
    std::vector<Point> kept(corners.begin(), corners.end()), given;
    for (const Side& side : sidesOf(box)) {
        std::swap(kept, given);
        kept.clear();
        for (size_t i = 0; i < given.size(); ++i) {
            const Point before = i > 0 ? given[i - 1] : given.back();
            if (side.excludes(before) != side.excludes(given[i])) kept.push_back(side.crossing(before, given[i]));
            if (!side.excludes(given[i])) kept.push_back(given[i]);
        }
    }
    for (Point& point : kept) point = heldIn(box, point);
    return kept;
}

}  // namespace vectiq
