/*
 * Turns a shape into moves, lines and Bezier curves, and finds the box around it. trace() starts
 * afresh and fills m_points and m_types, which run side by side with one type for each point; a
 * flag on the last type closes a figure. bounds() plays them back into a follower that widens a
 * box. boundsOf() goes that way only where the shape's points or frame don't already give the box.
 */
#include "platform/vectiq/path.h"

namespace vectiq {
namespace {

struct BoundsFollower {
    void moveTo(Point point) { box.add(point); }
    void lineTo(Point point) { box.add(point); }
    void close() {}
    void curveTo(const Curve& curve) {
        box.add(curve.to);
        // A Bezier curve stays among its four points. This relies on the start being in the box
        // from the call before.
        if (box.contains(curve.first) && box.contains(curve.second)) return;
        for (const auto axis : {&Point::x, &Point::y}) {
            // Where the derivative a t^2 + 2 b t + c is 0, in the form that also holds for a = 0.
            const double c = (curve.first - curve.from).*axis;
            const double b = (curve.second - curve.first).*axis - c;
            const double a = (curve.to - curve.second).*axis - c - 2 * b;
            // Giving the root the sign of b avoids cancellation. The values 0, 3, 3, 0 have c = 3,
            // b = -3, a = 0 and q = 6, so c / q = 0.5 finds the turn at 2.25.
            const double q = -(b + std::copysign(std::sqrt(b * b - a * c), b));
            for (const double t : {q / a, c / q}) {
                // Also false for the infinities and NaNs that a division by 0 or the root of a
                // negative number leaves.
                if (t > 0 && t < 1) box.add(curve.at(t));
            }
        }
    }

    Box box;
};

}  // namespace

void Path::trace(const Shape& shape) {
    m_points.clear();
    m_types.clear();
    std::span<const Point> points = shape.points;
    if (const auto* arc = std::get_if<Arc>(&shape.details)) return addRound(shape.type, points[0], *arc);
    switch (shape.type) {
        case VECTIQ_POINT:
        case VECTIQ_MARKER:
        case VECTIQ_LINE:
        case VECTIQ_POLYLINE: return addPolyline(points);
        case VECTIQ_POLYGON:
        case VECTIQ_RING: addPolyline(points); return close();
        case VECTIQ_RECTANGLE:
        case VECTIQ_FRAME:
            addPolyline({{points[0], {points[0].x, points[1].y}, points[1], {points[1].x, points[0].y}}});
            return close();
        case VECTIQ_BEZIERS:
            // Curves that join go into one figure. Points left over after the last four are
            // ignored.
            for (; points.size() >= 4; points = points.subspan(4)) {
                if (m_points.empty() || m_points.back() != points[0]) add(VECTIQ_MOVE_TO, points[0]);
                add(VECTIQ_BEZIER_TO, points.subspan(1, 3));
            }
            return;
        case VECTIQ_POLYLINE_SET:
            // REQUIRES: no size is negative, and together they don't exceed the number of points.
            for (const int32_t size : std::get<ListSizes>(shape.details).values) {
                addPolyline(points.first(size));
                points = points.subspan(size);
            }
            return;
        case VECTIQ_PATH: return addTyped(points, std::get<PointTypes>(shape.details).values);
    }
}

Box Path::bounds() const {
    BoundsFollower follower;
    replay(follower);
    return follower.box;
}

void Path::add(uint8_t type, std::span<const Point> points) {
    m_points.insert(m_points.end(), points.begin(), points.end());
    m_types.resize(m_points.size(), type);
}

// A lone point becomes a line without length, which shows as a dot; a lone move would show nothing.
void Path::addPolyline(std::span<const Point> points) {
    if (points.empty()) return;
    add(VECTIQ_MOVE_TO, points[0]);
    add(VECTIQ_LINE_TO, points.size() > 1 ? points.subspan(1) : points);
}

// Cut at every multiple of 45 degrees: the outermost points are then exact, and the rest is off by millionths.
void Path::addArc(Point center, const Arc& arc) {
    constexpr double kPiece = 45;
    const Frame circle = {center, {arc.radiusX, 0}, {0, arc.radiusY}};
    double from = std::fmod(arc.startAngle, 360);
    const double end = from + std::clamp(arc.sweepAngle, -360.0, 360.0);
    Point a = direction(from);
    add(VECTIQ_MOVE_TO, circle.at(a));
    for (bool more = true; more;) {
        // From 30 with a sweep of 100, the pieces end at 45, 90 and 130. The last is exactly
        // `end`, which stops the loop.
        const double to = end > from ? std::min(end, (std::floor(from / kPiece) + 1) * kPiece)
                                     : std::max(end, (std::ceil(from / kPiece) - 1) * kPiece);
        // The usual handle for a unit circle, about 0.265 for 45 degrees. A negative sweep makes
        // it negative, which turns the handles round.
        const double handle = 4.0 / 3 * std::tan(radians(to - from) / 4);
        const Point b = direction(to);
        add(VECTIQ_BEZIER_TO, {{circle.at(a + leftOf(a) * handle), circle.at(b - leftOf(b) * handle), circle.at(b)}});
        more = to != end;
        from = to;
        a = b;
    }
}

void Path::addRound(int type, Point center, Arc arc) {
    if (type != VECTIQ_ELLIPSE && type != VECTIQ_ELLIPTICAL_ARC) arc.radiusY = arc.radiusX;
    if (type == VECTIQ_ELLIPSE || type == VECTIQ_CIRCLE) arc = {arc.radiusX, arc.radiusY, 0, 360};
    // A NaN would never equal `end` in addArc(), and its loop would not stop. Full circles have
    // their own angles by now, so those they came with don't matter.
    if (!isFinite(Point{arc.startAngle, arc.sweepAngle})) return;
    addArc(center, arc);
    if (type == VECTIQ_PIE) add(VECTIQ_LINE_TO, center);
    if (type != VECTIQ_ARC && type != VECTIQ_ELLIPTICAL_ARC) close();
}

// Passes over points of unknown types and over a curve that is cut short.
void Path::addTyped(std::span<const Point> points, std::span<const uint8_t> types) {
    size_t figure = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        const uint8_t type = types[i] & ~VECTIQ_CLOSE_FIGURE;
        const size_t count = type == VECTIQ_BEZIER_TO ? 3 : 1;
        if (count > points.size() - i) return;
        if (type == VECTIQ_MOVE_TO) {
            figure = i;
        } else if (type != VECTIQ_LINE_TO && type != VECTIQ_BEZIER_TO) {
            continue;
        } else if (m_types.empty() || m_types.back() & VECTIQ_CLOSE_FIGURE) {
            // Without a move after a closed figure, the next one starts where that one began.
            add(VECTIQ_MOVE_TO, points[figure]);
        }
        add(type, points.subspan(i, count));
        // Steps to the last point of a curve, whose flag is the one that counts.
        i += count - 1;
        if (type != VECTIQ_MOVE_TO && types[i] & VECTIQ_CLOSE_FIGURE) close();
    }
}

void Path::close() {
    if (!m_types.empty()) m_types.back() |= VECTIQ_CLOSE_FIGURE;
}

Box boundsOf(const Shape& shape, Path& scratch) {
    // Straight edges stay within their corners, but a curve's handles may lie outside it and would
    // make the box too large.
    if (std::holds_alternative<std::monostate>(shape.details) && shape.type != VECTIQ_BEZIERS) {
        return boxAround(shape.points);
    }
    if (const auto* text = std::get_if<Text>(&shape.details)) {
        if (text->label->glyphs.empty()) return boxAround(shape.points);
        return boxAround(text->frame(shape.points[0]).corners(text->cell()));
    }
    if (const auto* image = std::get_if<Image>(&shape.details)) {
        return boxAround(image->frame(shape.points[0], shape.points[1]).corners(kUnitSquare));
    }
    scratch.trace(shape);
    return scratch.bounds();
}

}  // namespace vectiq
