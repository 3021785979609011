/*
 * Walks along a polyline and draws each dash as a solid line of its own. A Phase keeps the place
 * in the pattern and runs on across corners and parts off the canvas, so dashes lie where they
 * would if all of the line were drawn. The points of the current dash gather in m_dash until
 * endDash() draws and clears them.
 */
#include "platform/vectiq/paint/stroker.h"

#include <numeric>

#include "platform/vectiq/limits.h"
#include "platform/vectiq/paint/clip.h"
#include "platform/vectiq/paint/wide_lines.h"

namespace vectiq {
namespace {

// Dashes and gaps in turn, in pen widths. The round ends make each dash one width longer, at the cost of its gap.
std::span<const double> patternOf(int style) {
    // Static, since the caller keeps a span of them. Their even size lets a dash follow a gap when
    // the pattern starts over.
    static constexpr double kDash[] = {7, 5}, kDot[] = {0, 3}, kDashDot[] = {7, 4, 0, 4},
                            kDashDotDot[] = {7, 4, 0, 3, 0, 4};
    switch (style) {
        case VECTIQ_PEN_DASH: return kDash;
        case VECTIQ_PEN_DOT: return kDot;
        case VECTIQ_PEN_DASH_DOT: return kDashDot;
        case VECTIQ_PEN_DASH_DOT_DOT: return kDashDotDot;
        default: return {};
    }
}

// A place in the endless repetition of a pattern.
class Phase {
public:
    Phase(std::span<const double> pattern, double unit) : m_pattern(pattern), m_unit(unit), m_left(pattern[0] * unit) {}

    bool inDash() const { return m_index % 2 == 0; }
    // Pixels to the end of this dash or gap.
    double left() const { return m_left; }

    void next() {
        m_index = (m_index + 1) % m_pattern.size();
        m_left = m_pattern[m_index] * m_unit;
    }

    // Takes as long for any distance, so the part of a line outside the picture costs nothing.
    void advance(double distance) {
        // With a dash of 14 and a gap of 10 pixels, 50 from the start leave a remainder of 2, and
        // so 12 of the dash.
        if (distance > m_left) {
            distance = std::fmod(distance, std::accumulate(m_pattern.begin(), m_pattern.end(), 0.0) * m_unit);
            for (; distance > m_left; next()) distance -= m_left;
        }
        m_left -= distance;
    }

private:
    std::span<const double> m_pattern;
    double m_unit;
    size_t m_index = 0;
    double m_left;
};

}  // namespace

void Stroker::draw(std::span<const Point> polyline, Stroke stroke) {
    stroke.width = std::clamp(stroke.width, 1.0, limits::kWidestPen);
    const std::span<const double> pattern = patternOf(stroke.style);
    if (pattern.empty() || polyline.size() == 1) return drawSolid(polyline, stroke);
    drawDashed(polyline, stroke, pattern);
}

void Stroker::drawSolid(std::span<const Point> polyline, const Stroke& stroke) {
    if (stroke.width <= 1) return m_thin.draw(polyline, stroke.color);
    markWideLine(m_coverage, polyline, stroke.width);
    m_coverage.paintLine(stroke.color);
}

void Stroker::drawDashed(std::span<const Point> polyline, const Stroke& stroke, std::span<const double> pattern) {
    // The margin keeps the round end at a cut out of the picture.
    const Box visible = m_coverage.canvas().box().widened(stroke.width + 1);
    Phase phase(pattern, stroke.width);
    const auto passOver = [&](Point from, Point to) {
        // Nothing was cut off, so a dash goes on round the corner as one line.
        if (from == to) return;
        endDash(stroke);
        phase.advance(length(to - from));
    };
    for (size_t i = 1; i < polyline.size(); ++i) {
        Point from = polyline[i - 1], to = polyline[i];
        if (!clipLine(visible, from, to)) {
            passOver(polyline[i - 1], polyline[i]);
            continue;
        }
        passOver(polyline[i - 1], from);
        if (phase.inDash() && m_dash.empty()) m_dash.push_back(from);
        const double whole = length(to - from);
        double done = 0;
        // Each point found ends a dash or begins the next. With 7 on and 5 off, a segment of 20
        // gets points at 7, 12 and 19.
        for (; done + phase.left() < whole; phase.next()) {
            done += phase.left();
            m_dash.push_back(from + (to - from) * (done / whole));
            if (phase.inDash()) endDash(stroke);
        }
        // Rounding must not carry the phase past this dash or gap, or inDash() below would answer
        // for the next.
        phase.advance(std::min(whole - done, phase.left()));
        if (phase.inDash()) m_dash.push_back(to);
        passOver(to, polyline[i]);
    }
    endDash(stroke);
}

void Stroker::endDash(const Stroke& stroke) {
    if (!m_dash.empty()) drawSolid(m_dash, stroke);
    m_dash.clear();
}

}  // namespace vectiq
