#include "platform/vectiq/paint/faint_areas.h"

#include <optional>
#include <utility>

#include "platform/vectiq/paint/clip.h"

namespace vectiq {
namespace {

constexpr double kFaintSpeck = 0.6;  // of a pixel, with all around it
constexpr int kShortestBar = 3;      // pixels
constexpr size_t kPieceCorners = 5;  // of a triangle or quadrilateral, with the first one again
constexpr double kShortestLine = 2;  // the pointed end of a letter's stroke is thinner than the rest, but shorter
constexpr double kThickestBar = 0.98;
constexpr double kSlimness = 16;     // thicknesses to a bar's length; a letter's stroke has fewer
constexpr double kCollapsed = 0.07;  // pixels; cairo may pass over what is thinner
constexpr double kNeedle = 0.5;      // the same for areas with a thin end
constexpr size_t kNeedleCorners = 7;

double lengthOf(std::span<const Point> line) {
    double sum = 0;
    for (size_t i = 1; i < line.size(); ++i) sum += length(line[i] - line[i - 1]);
    return sum;
}

}  // namespace

void FaintAreas::watch(std::span<const Point> outline) {
    const Box box = boxAround(outline);
    const Point size = box.high - box.low;
    if (std::max(size.x, size.y) < kShortestBar) return watchPiece(outline, middle(box.low, box.high));
    double body = 0, squares = 0;  // the first is twice the area
    for (size_t i = 1; i < outline.size(); ++i) {
        const Point step = outline[i] - outline[i - 1];
        body += cross(outline[i - 1] - outline[0], step);
        squares += dot(step, step);
    }
    // The triangles of a mesh are many, and hardly any has the height of a bar.
    if (outline.size() == 4 && (2 * body * body > squares || std::abs(body) * kSlimness > squares)) return;
    // One with more corners may consist of islands, and the seam between them is not to be seen.
    const double thinnest = outline.size() <= kNeedleCorners ? kNeedle : kCollapsed;
    watchRuns(outline, std::abs(body) < thinnest * lengthOf(outline));
}

void FaintAreas::watchPiece(std::span<const Point> outline, Point center) {
    const bool continues = std::ranges::find_first_of(outline, m_piece) != outline.end();
    if (!continues) finishChain();
    if (outline.size() <= kPieceCorners) m_piece.assign(outline.begin(), outline.end());
    if (m_chain.empty() || length(center - m_chain.back()) >= 1) m_chain.push_back(center);
}

void FaintAreas::finishChain() {
    const size_t before = m_edges.size();
    watchRuns(m_chain, true);
    if (m_edges.size() == before) {
        for (const Point center : m_chain) m_edges.push_back({center, center, 0, true});
    }
    m_chain.clear();
    m_piece.clear();
}

void FaintAreas::watchRuns(std::span<const Point> line, bool isCollapsed) {
    double run = 0;
    Point latest = {0, 0};
    for (size_t i = 1; i < line.size();) {
        const Point start = line[i] - line[i - 1];
        if (start == Point{0, 0}) {
            ++i;
            continue;
        }
        // A run ends where it has turned by 45 degrees. In a smooth bend the next one counts as no shorter.
        const double least = dot(latest, start) > std::abs(cross(latest, start)) ? run : 0;
        const size_t first = m_edges.size();
        run = 0;
        for (; i < line.size(); ++i) {
            const Point step = line[i] - line[i - 1];
            if (dot(start, step) < std::abs(cross(start, step))) break;
            if (step == Point{0, 0}) continue;
            run += length(step);
            latest = step;
            m_edges.push_back({line[i - 1], line[i], run, isCollapsed});
        }
        run = std::max(run, least);
        if (run < kShortestBar) m_edges.resize(first);
        for (Edge& edge : std::span(m_edges).subspan(first)) edge.run = run;
    }
}

void FaintAreas::strengthen(Pixel color) {
    finishChain();
    for (const Edge& edge : m_edges) edge.from == edge.to ? findSpeck(edge.from, Ink(color)) : findBars(edge, color);
    m_edges.clear();
    for (size_t i = 0; i < m_found.count(); ++i) {
        const Box box = boxAround(m_found[i]);
        if (m_found[i].size() == 1 || length(box.high - box.low) >= kShortestLine) m_lines.draw(m_found[i], color);
    }
    m_found.clear();
}

void FaintAreas::findSpeck(Point at, Ink ink) {
    if (!m_canvas.box().contains(at)) return;
    m_canvas.spend(limits::kPointWork);
    const int x = int(at.x) - 1;
    double sum = 0;
    for (int y = int(at.y) - 1; y <= int(at.y) + 1; ++y) {
        const Pixel *pixels = m_canvas.row(y) + x, *under = m_canvas.under(y) + x;
        const Quad shares = ink.sharesOf(Quad{pixels[0], pixels[1], pixels[2]}, Quad{under[0], under[1], under[2]});
        sum += shares[0] + shares[1] + shares[2];
    }
    if (sum < kFaintSpeck * Ink::kFull && !continuesLatest(at)) m_found.moveTo(at);
}

// Looks across the edge in each column that it passes, or in each row if it is steep.
void FaintAreas::findBars(const Edge& edge, Pixel color) {
    Point from = edge.from, to = edge.to;
    if (!clipLine(m_canvas.box(), from, to)) return;
    const bool isSteep = std::abs(to.y - from.y) > std::abs(to.x - from.x);
    const auto turned = [&](Point p) { return isSteep ? Point{p.y, p.x} : p; };
    from = turned(from);
    to = turned(to);
    if (from.x == to.x) return;
    const bool isBackward = from.x > to.x;
    if (isBackward) std::swap(from, to);
    const Ink ink(color);
    const Point step = (to - from) * (1 / (to.x - from.x));
    const double thickest = std::min(kThickestBar, edge.run / kSlimness) * length(step);
    const ptrdiff_t along = isSteep ? m_canvas.stride() : 1, across = isSteep ? 1 : m_canvas.stride();
    const Pixel *pixels = m_canvas.row(0), *under = m_canvas.under(0);

    // How far the middle of the bar lies beside the edge; nothing where there is no bar.
    const auto middleAt = [&](int column) -> std::optional<double> {
        const double level = from.y + (column + 0.5 - from.x) * step.y;
        // Among four pixels there is a full one beside any edge of a thicker area.
        const int first = floorToInt(level - 1.5);
        const ptrdiff_t place = column * along + first * across;
        const auto isFull = [&](int i) { return ((pixels[place + i * across] ^ color) & 0xFFFFFF) == 0; };
        if (isFull(1) || isFull(2)) return {};
        const auto fourOf = [&](const Pixel* row) {
            return Quad{row[place], row[place + across], row[place + 2 * across], row[place + 3 * across]};
        };
        Quad shares = ink.sharesOf(fourOf(pixels), fourOf(under));
        // Behind a gap lies something else.
        if (shares[1] == 0) shares[0] = 0;
        if (shares[2] == 0) shares[3] = 0;
        const double sum = shares[0] + shares[1] + shares[2] + shares[3], thickness = sum / Ink::kFull;
        if (thickness >= thickest || (sum == 0 && !edge.isCollapsed)) return {};
        if (sum == 0) return 0;
        const double middle = first + 0.5 + (shares[1] + 2 * shares[2] + 3 * shares[3]) / sum;
        return std::clamp(middle - level, -thickness / 2, thickness / 2);
    };
    m_canvas.spend(int64_t((to.x - from.x) * limits::kSmoothPixelWork));
    const int first = ceilToInt(from.x - 0.5), last = ceilToInt(to.x - 0.5);
    // No bar is short enough to lie between two of these steps.
    for (int column = first; column < last; column += kShortestBar) {
        if (!middleAt(column)) continue;
        int begin = column, end = column;
        while (begin > first && middleAt(begin - 1)) --begin;
        double beside = 0;
        for (std::optional<double> middle; end < last && (middle = middleAt(end)); ++end) beside += *middle;
        beside /= end - column;
        column = end;
        m_canvas.spend(int64_t{end - begin} * limits::kPointWork);
        if (end - begin < std::min(kShortestBar, last - first)) continue;
        const Point shift = {0, beside};
        // The next edge goes on where this one ends, which may lie between two columns.
        const Point start = turned((begin == first ? from : from + step * (begin - from.x)) + shift),
                    stop = turned((end == last ? to : from + step * (end - from.x)) + shift);
        isBackward ? addLine(stop, start) : addLine(start, stop);
    }
}

void FaintAreas::addLine(Point from, Point to) {
    // Between the lines for two edges there may be others that pass no column's middle.
    const Point step = to - from;
    if (!continuesLatest(from - step * (0.5 / length(step)))) m_found.moveTo(from);
    m_found.lineTo(to);
}

bool FaintAreas::continuesLatest(Point from) const {
    const size_t count = m_found.count();
    return count > 0 && length(m_found[count - 1].back() - from) <= 1;
}

}  // namespace vectiq
