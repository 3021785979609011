/*
 * Does the arithmetic of the plane on plain values in double precision, without any shared state.
 * Points are added, scaled, measured and turned, and the larger types are built from them. A Box
 * starts empty and grows by points or other boxes. A Frame maps local coordinates into the plane
 * through an origin and two steps, which direction() and leftOf() can supply for a rotation.
 */
#pragma once

// Points, boxes and frames in a plane.

#include <algorithm>
#include <array>
#include <cmath>
#include <compare>
#include <limits>
#include <numbers>

#include "platform/vectiq/vectiq.h"

namespace vectiq {

// A position or a step.
struct Point {
    double x, y;

    auto operator<=>(const Point&) const = default;
};

inline Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
inline Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
inline Point operator*(Point a, double factor) { return {a.x * factor, a.y * factor}; }
inline double dot(Point a, Point b) { return a.x * b.x + a.y * b.y; }
inline double cross(Point a, Point b) { return a.x * b.y - a.y * b.x; }
inline double length(Point a) { return std::sqrt(dot(a, a)); }
// Each is halved before the sum, so that two very large coordinates do not overflow.
inline Point middle(Point a, Point b) { return a * 0.5 + b * 0.5; }
inline Point leftOf(Point step) { return {-step.y, step.x}; }
inline bool isFinite(Point a) { return std::isfinite(a.x) && std::isfinite(a.y); }

inline Point flat(const Point3& point) { return {point.x, point.y}; }
inline Point3 raised(Point point, double z) { return {point.x, point.y, z, 0}; }

inline double radians(double degrees) { return degrees * (std::numbers::pi / 180); }

// The unit step at that angle; exact along the axes.
inline Point direction(double degrees) {
    int quarters = 0;
    // The rest lies between -45 and 45 degrees, and whole quarters are made up by swapping
    // coordinates, which rounds nothing. For 270 the rest is 0 and three turns lead from (1, 0) to
    // (0, -1). For -90 the count is -1, and -1 & 3 gives the same three turns.
    const double rest = radians(std::remquo(degrees, 90, &quarters));
    Point step = {std::cos(rest), std::sin(rest)};
    for (int i = 0; i < (quarters & 3); ++i) step = leftOf(step);
    return step;
}

// Empty until a point is added.
struct Box {
    static constexpr double kInfinity = std::numeric_limits<double>::infinity();

    // The limits start the wrong way round, so the first point replaces both, and adding an empty
    // box changes nothing.
    Point low = {kInfinity, kInfinity};
    Point high = {-kInfinity, -kInfinity};

    void add(Point point) { add({point, point}); }
    void add(const Box& other) {
        // The own limit must come first: std::min and std::max return it when the other is NaN.
        low = {std::min(low.x, other.low.x), std::min(low.y, other.low.y)};
        high = {std::max(high.x, other.high.x), std::max(high.y, other.high.y)};
    }

    // Not so while it is empty.
    bool isBounded() const { return isFinite(low) && isFinite(high); }
    bool contains(Point p) const { return p.x >= low.x && p.x <= high.x && p.y >= low.y && p.y <= high.y; }
    bool contains(const Box& other) const { return contains(other.low) && contains(other.high); }
    bool meets(const Box& b) const {
        return low.x <= b.high.x && b.low.x <= high.x && low.y <= b.high.y && b.low.y <= high.y;
    }
    Box widened(double margin) const { return {low - Point{margin, margin}, high + Point{margin, margin}}; }
};

template <class Points>
Box boxAround(const Points& points) {
    Box box;
    for (const Point point : points) box.add(point);
    return box;
}

// Coordinates of their own, laid into the plane.
struct Frame {
    Point origin;
    Point xStep;
    Point yStep;

    bool operator==(const Frame&) const = default;
    Point step(Point local) const { return xStep * local.x + yStep * local.y; }
    Point at(Point local) const { return origin + step(local); }
    // In order around the box, so that they can be joined up as an outline.
    std::array<Point, 4> corners(const Box& box) const {
        return {at(box.low), at({box.high.x, box.low.y}), at(box.high), at({box.low.x, box.high.y})};
    }
};

inline constexpr Box kUnitSquare = {{0, 0}, {1, 1}};

// From its start over two control points to its end.
struct Curve {
    Point from, first, second, to;

    Point at(double t) const {
        const double u = 1 - t;
        return from * (u * u * u) + first * (3 * u * u * t) + second * (3 * u * t * t) + to * (t * t * t);
    }
};

}  // namespace vectiq
