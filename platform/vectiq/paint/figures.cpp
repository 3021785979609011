#include "platform/vectiq/paint/figures.h"

#include "platform/vectiq/limits.h"

namespace vectiq {

void Figures::curveTo(Point first, Point second, Point to) {
    // n equal steps stray from a cubic by at most 3/4 of its larger second difference, divided by n squared.
    constexpr double kTolerance = 0.05;
    const Curve curve = {m_points.back(), first, second, to};
    const double bend = std::max(length(curve.from - first * 2 + second), length(first - second * 2 + to));
    const int pieces = int(std::min<double>(limits::kCurvePieces, 1 + std::sqrt(0.75 * bend / kTolerance)));
    for (int i = 1; i < pieces; ++i) lineTo(curve.at(double(i) / pieces));
    lineTo(to);
}

void Figures::close() {
    const Point first = m_points[m_starts.back().point];
    if (m_points.back() != first) lineTo(first);
    m_starts.back().closed = true;
}

void Figures::addPolygon(std::span<const Point> corners) {
    moveTo(corners[0]);
    m_points.insert(m_points.end(), corners.begin() + 1, corners.end());
    close();
}

}  // namespace vectiq
