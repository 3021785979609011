#include "platform/vectiq/paint/painter.h"

#include "platform/vectiq/paint/triangles.h"

namespace vectiq {
namespace {

using rastiq::toPixel;

constexpr double kMarkerArm = 3;         // pixels
constexpr double kStrikeOutLevel = 0.3;  // ems above the baseline

bool takesBrush(int type) { return type != VECTIQ_FRAME && type != VECTIQ_RING; }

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
    : m_view{view.center, view.pixelCenter - corner, view.scale},
      m_coverage(canvas),
      m_stroker(canvas, m_coverage),
      m_filler(canvas, corner),
      m_lettering(canvas, m_filler) {}

void Painter::paint(const Store& store) {
    for (const Object& object : store.objects()) {
        if (object.type == 0 || !object.isFinite || !store.findLayer(object.layer)->record.visible) continue;
        paintObject(object, store.shapeOf(object), store.styleOf(object));
    }
    finishMesh();
}

void Painter::paintObject(const Object& object, const Shape& shape, const Style& style) {
    const Pixel penColor = toPixel(object.penColor), brushColor = toPixel(object.brushColor);
    const bool solid = style.brushStyle == VECTIQ_BRUSH_SOLID && takesBrush(shape.type);
    const bool hatched = style.brushStyle == VECTIQ_BRUSH_HATCHED && takesBrush(shape.type);
    const bool hasPen = style.penStyle != VECTIQ_PEN_NONE;
    const bool outlinesFill = hasPen && !(solid && penColor == brushColor);
    if (shape.type == VECTIQ_POLYGON && shape.points.size() == 3 && solid && !outlinesFill) {
        return addToMesh(shape.points, brushColor);
    }
    finishMesh();

    if (const auto* text = std::get_if<Text>(&shape.details)) return paintText(*text, shape.points[0], penColor);
    if (const auto* image = std::get_if<Image>(&shape.details)) {
        const Frame frame = m_view.at(image->frame(shape.points[0], shape.points[1]));
        if (image->bitmap->data) m_filler.fillImage(*image->bitmap, frame);
        return;
    }

    traceFigures(shape);
    if (solid && m_figures.hasClosed()) m_filler.fill(m_figures, style.fillRule, brushColor);
    if (hatched && m_figures.hasClosed()) m_filler.hatch(m_figures, style.fillRule, brushColor, style.hatch);
    const Stroke stroke = {penColor, style.realWidth() * m_view.scale, style.penStyle};
    for (size_t i = 0; i < m_figures.count(); ++i) {
        const bool stroked = m_figures.isClosed(i) ? outlinesFill : hasPen && m_figures[i].size() > 1;
        if (stroked) m_stroker.draw(m_figures[i], stroke);
    }
}

void Painter::paintText(const Text& text, Point position, Pixel color) {
    const text::ShapedText& shaped = text.label->shaped;
    if (shaped.glyphs.empty()) return;
    const Frame frame = m_view.at(text.frame(position));
    m_lettering.draw(shaped, frame, color);

    const text::FontMetrics& metrics = shaped.font->metrics();
    const auto rule = [&](double level) {
        const Point ends[] = {frame.at({0, level}), frame.at({shaped.advance, level})};
        m_stroker.draw(ends, {color, metrics.underlineThickness * length(frame.yStep)});
    };
    if (text.label->font.underline) rule(metrics.underlinePosition);
    if (text.label->font.strikeOut) rule(kStrikeOutLevel);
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
    }
}

void Painter::addToMesh(std::span<const Point> corners, Pixel color) {
    if (m_meshColor != color) finishMesh();
    markTriangle(m_coverage, {m_view.at(corners[0]), m_view.at(corners[1]), m_view.at(corners[2])});
    m_meshColor = color;
}

void Painter::finishMesh() {
    if (m_meshColor) m_coverage.paint(*m_meshColor);
    m_meshColor.reset();
}

}  // namespace vectiq
