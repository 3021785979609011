#include "platform/vectiq/paint/painter.h"

#include "platform/vectiq/paint/pens.h"

namespace vectiq {
namespace {

using rastiq::toPixel;

constexpr double kMarkerArm = 3;         // pixels
constexpr double kStrikeOutLevel = 0.3;  // ems above the baseline
constexpr double kThickArea = 2;         // pixels
constexpr double kSmallArea = 3;         // the same; less than the border of a tile, so that none is cut that shows
constexpr double kFlatArea = 1e-6;       // the same; what is so flat was given as a line or a point
constexpr double kFaintTriangle = 1e-3;  // the same; a thinner one might leave no mark

struct FigureFollower {
    void moveTo(Point point) { figures.moveTo(view.at(point)); }
    void lineTo(Point point) { figures.lineTo(view.at(point)); }
    void curveTo(const Curve& curve) {
        figures.curveTo(view.at(curve.first), view.at(curve.second), view.at(curve.to));
    }
    void close() { figures.close(); }

    Figures& figures;
    const View& view;
};

// Half of a line between two rows still has to pass for ink, whatever the colour of a whole one that does.
Pixel inFullContrast(Pixel color, Pixel paper) {
    for (const int shift : {0, 8, 16}) {
        const Pixel channel = Pixel{0xFF} << shift;
        const int difference = int(color >> shift & 0xFF) - int(paper >> shift & 0xFF);
        if (difference >= rastiq::kInkContrast) color |= channel;
        if (difference <= -rastiq::kInkContrast) color &= ~channel;
    }
    return color;
}

// The corners of a triangle. It may end where it began, and repeats a corner if its writer makes faces of four.
std::optional<Triangle> triangleOf(const Shape& shape) {
    const std::span points = shape.points;
    if (shape.type != VECTIQ_POLYGON || points.size() < 3 || points.size() > 5) return {};
    if (points.size() == 3 || (points.size() == 4 && points.front() == points.back()))
        return Triangle{points[0], points[1], points[2]};
    std::array<Point, 5> corners;
    auto end = std::ranges::unique_copy(points, corners.begin()).out;
    if (points.front() == points.back()) --end;
    if (end - corners.begin() != 3) return {};
    return Triangle{corners[0], corners[1], corners[2]};
}

}  // namespace

Painter::Painter(Canvas& canvas, Point corner, const View& view)
    : m_canvas(canvas),
      m_view{view.center, view.pixelCenter - corner, view.scale},
      m_coverage(canvas),
      m_stroker(canvas, m_coverage),
      m_filler(canvas, corner),
      m_lettering(canvas, m_filler) {}

void Painter::paint(const Store& store) {
    // A wall between two rows of pixels must reach half of both.
    if (paper) m_coverage.thinnestWall = 1.1F;
    for (const Object& object : store.objects()) {
        if (store.isShown(object)) paintObject(object, store.shapeOf(object), store.styleOf(object));
    }
    finishAreas();
}

void Painter::paintObject(const Object& object, const Shape& shape, const Style& style) {
    const Pixel ownColor = toPixel(object.penColor), brushColor = toPixel(object.brushColor);
    const Pixel penColor = paper ? inFullContrast(ownColor, *paper) : ownColor;
    if (shape.type != VECTIQ_TEXT) m_topmost.glyphs = {};
    const Inking inking(object, style);
    if (const auto triangle = triangleOf(shape); triangle && inking.solid && (inking.plain || !inking.hasPen)) {
        beginArea(brushColor);
        return addTriangle(*triangle);
    }
    if (const auto* text = std::get_if<Text>(&shape.details)) {
        finishAreas();
        return paintText(*text, shape.points[0], penColor);
    }
    if (const auto* image = std::get_if<Image>(&shape.details)) {
        finishAreas();
        const Frame frame = m_view.at(image->frame(shape.points[0], shape.points[1]));
        if (image->bitmap->data) m_filler.fillImage(*image->bitmap, frame);
        return;
    }

    traceFigures(shape);
    if (inking.solid && m_figures.hasClosed()) {
        beginArea(brushColor);
        if (inking.hasPen && !inking.plain) {
            m_filler.fill(m_figures, style.fillRule, brushColor);
        } else {
            fillFigures(style.fillRule, brushColor);
        }
    }
    if (inking.hatched && m_figures.hasClosed()) {
        finishAreas();
        m_filler.hatch(m_figures, style.fillRule, brushColor, style.hatch);
    }
    if (!inking.hasPen) return;
    for (size_t i = 0; i < m_figures.count(); ++i) {
        const bool hasLine = m_figures.isClosed(i) ? !inking.plain : m_figures[i].size() > 1;
        if (!hasLine) continue;
        finishAreas();
        m_stroker.draw(m_figures[i], {penColor, style.realWidth() * m_view.scale, style.penStyle});
    }
}

// Two triangles, since such squares come in their thousands, and take cairo twice the time.
bool Painter::fillSmallSquare() {
    const std::span<const Point> corners = m_figures[0];
    if (m_figures.count() != 1 || corners.size() != 5) return false;
    const Box box = boxAround(corners);
    if (std::max(box.high.x - box.low.x, box.high.y - box.low.y) > kSmallArea) return false;
    const Thickness thickness = thicknessOf(corners);
    if (isThin(thickness) || thickness.least != thickness.most) return false;
    markHalves(m_coverage, {corners[0], corners[1], corners[2], corners[3]});
    return true;
}

void Painter::fillFigures(int fillRule, Pixel color) {
    if (fillSmallSquare()) return;
    bool areThin = true;
    m_thicknesses.resize(m_figures.count());
    for (size_t i = 0; i < m_figures.count(); ++i) {
        if (!m_figures.isClosed(i)) continue;
        const Thickness thickness = m_thicknesses[i] = thicknessOf(m_figures[i]);
        // Nothing of a thick area is faint, unless its outline comes back to where it began and goes on to holes.
        const bool isThick = thickness.least > kThickArea && std::ranges::count(m_figures[i], m_figures[i][0]) <= 2;
        if (m_figures.count() == 1 && isThick) return m_filler.fill(m_figures, fillRule, color);
        areThin &= isThin(thickness);
    }
    if (!areThin) m_filler.mark(m_figures, fillRule, m_coverage);
    for (size_t i = 0; i < m_figures.count(); ++i) {
        if (m_figures.isClosed(i)) paintThinArea(m_figures[i], m_thicknesses[i], color);
    }
}

void Painter::paintThinArea(std::span<const Point> outline, Thickness thickness, Pixel color) {
    if (thickness.most > kFlatArea) return markThinArea(m_coverage, outline, thickness);
    const auto [from, to] = std::ranges::minmax(outline);
    m_stroker.draw(std::array{from, to}, {color, 1});
}

void Painter::paintText(const Text& text, Point position, Pixel color) {
    const Label& label = *text.label;
    if (label.glyphs.empty()) return;
    const Frame frame = m_view.at(text.frame(position));
    // A text that is written over itself would only grow ragged, and one letter may be as large as the picture.
    const bool repeats =
        frame == m_topmost.frame && color == m_topmost.color && std::ranges::equal(label.glyphs, m_topmost.glyphs);
    if (!repeats) m_lettering.draw(label.glyphs, frame, color);
    m_topmost = {label.glyphs, frame, color};

    const text::FontMetrics& metrics = label.font->metrics();
    const auto rule = [&](double level) {
        const Point ends[] = {frame.at({0, level}), frame.at({label.advance, level})};
        m_stroker.draw(ends, {color, metrics.underlineThickness * length(frame.yStep)});
    };
    if (label.record.underline) rule(metrics.underlinePosition);
    if (label.record.strikeOut) rule(kStrikeOutLevel);
}

void Painter::traceFigures(const Shape& shape) {
    m_figures.clear();
    FigureFollower follower = {m_figures, m_view};
    const bool isArea = shape.type == VECTIQ_POLYGON;
    if ((isArea || shape.type == VECTIQ_POLYLINE || shape.type == VECTIQ_LINE) && shape.points.size() > 1) {
        // The commonest objects by far are spared the way through a path.
        follower.moveTo(shape.points[0]);
        for (const Point point : shape.points.subspan(1)) follower.lineTo(point);
        if (!isArea) return;
        follower.close();
        m_canvas.spend(m_figures.pointCount() * limits::kPointWork);
    } else if (shape.type == VECTIQ_MARKER) {
        for (const Point arm : {Point{kMarkerArm, 0}, Point{0, kMarkerArm}}) {
            m_figures.moveTo(m_view.at(shape.points[0]) - arm);
            m_figures.lineTo(m_view.at(shape.points[0]) + arm);
        }
    } else {
        m_path.trace(shape);
        m_path.replay(follower);
        m_canvas.spend(m_figures.pointCount() * limits::kPointWork);
    }
}

void Painter::addTriangle(const Triangle& corners) {
    const Point a = m_view.at(corners[0]), b = m_view.at(corners[1]), c = m_view.at(corners[2]);
    markTriangle(m_coverage, {a, b, c});
    const double twiceArea = std::abs(cross(b - a, c - a)), around = length(b - a) + length(c - b) + length(a - c);
    // Of a pixel that it lies in, a small one covers less than it is thick.
    if (twiceArea > kFaintTriangle * std::max(around, 0.1)) return;
    const std::array outline = {a, b, c, a};
    markThinArea(m_coverage, outline, thicknessOf(outline));
}

void Painter::beginArea(Pixel color) {
    if (m_areaColor != color) finishAreas();
    m_areaColor = color;
}

void Painter::finishAreas() {
    if (!m_areaColor) return;
    m_coverage.paintAreas(*m_areaColor);
    m_areaColor.reset();
}

}  // namespace vectiq
