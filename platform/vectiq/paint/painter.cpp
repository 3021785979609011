#include "platform/vectiq/paint/painter.h"

#include "platform/vectiq/paint/pens.h"
#include "platform/vectiq/paint/triangles.h"

namespace vectiq {
namespace {

using rastiq::toPixel;

constexpr double kMarkerArm = 3;         // pixels
constexpr double kStrikeOutLevel = 0.3;  // ems above the baseline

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

}  // namespace

Painter::Painter(Canvas& canvas, Point corner, const View& view)
    : m_canvas(canvas),
      m_view{view.center, view.pixelCenter - corner, view.scale},
      m_coverage(canvas),
      m_stroker(canvas, m_coverage),
      m_filler(canvas, corner),
      m_lettering(canvas, m_filler) {}

void Painter::paint(const Store& store) {
    for (const Object& object : store.objects()) {
        if (store.isShown(object)) paintObject(object, store.shapeOf(object), store.styleOf(object));
    }
    finishMesh();
}

void Painter::paintObject(const Object& object, const Shape& shape, const Style& style) {
    const Pixel penColor = toPixel(object.penColor), brushColor = toPixel(object.brushColor);
    if (shape.type != VECTIQ_TEXT) m_topmost.glyphs = {};
    const Inking inking(object, style);
    if (shape.type == VECTIQ_POLYGON && shape.points.size() == 3 && inking.solid && (inking.hemmed || !inking.hasPen)) {
        return addToMesh(shape.points, brushColor, inking.hemmed);
    }
    finishMesh();

    if (const auto* text = std::get_if<Text>(&shape.details)) return paintText(*text, shape.points[0], penColor);
    if (const auto* image = std::get_if<Image>(&shape.details)) {
        const Frame frame = m_view.at(image->frame(shape.points[0], shape.points[1]));
        if (image->bitmap->data) m_filler.fillImage(*image->bitmap, frame);
        return;
    }

    traceFigures(shape);
    if (inking.solid && m_figures.hasClosed()) m_filler.fill(m_figures, style.fillRule, brushColor);
    if (inking.hatched && m_figures.hasClosed()) m_filler.hatch(m_figures, style.fillRule, brushColor, style.hatch);
    if (!inking.hasPen) return;
    const Stroke pen = {penColor, style.realWidth() * m_view.scale, style.penStyle};
    const Stroke outline = inking.hemmed ? Stroke{penColor, 0} : pen;
    for (size_t i = 0; i < m_figures.count(); ++i) {
        if (m_figures.isClosed(i)) {
            m_stroker.draw(m_figures[i], outline);
        } else if (m_figures[i].size() > 1) {
            m_stroker.draw(m_figures[i], pen);
        }
    }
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
    if ((shape.type == VECTIQ_POLYLINE || shape.type == VECTIQ_LINE) && shape.points.size() > 1) {
        // The commonest objects by far are spared the way through a path.
        follower.moveTo(shape.points[0]);
        for (const Point point : shape.points.subspan(1)) follower.lineTo(point);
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

void Painter::addToMesh(std::span<const Point> corners, Pixel color, bool hemmed) {
    if (m_meshColor != color) finishMesh();
    const Point a = m_view.at(corners[0]), b = m_view.at(corners[1]), c = m_view.at(corners[2]);
    markTriangle(m_coverage, {a, b, c});
    // In one colour it is all the same which is painted first.
    if (hemmed) m_stroker.draw({{a, b, c, a}}, {color, 0});
    m_meshColor = color;
}

void Painter::finishMesh() {
    if (m_meshColor) m_coverage.paint(*m_meshColor);
    m_meshColor.reset();
}

}  // namespace vectiq
