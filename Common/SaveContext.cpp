#include "Common/SaveContext.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "Common/LineStyles.h"
#include "Common/Results.h"
#include "Common/limits.h"
#include "dwf/duzizu/drawables/ellipse.h"
#include "dwf/duzizu/drawables/polyline.h"
#include "dwf/duzizu/drawables/text.h"
#include "dwf/duzizu/rendition.h"
#include "platform/text/unicode.h"

namespace dwffilter {
namespace {

RastiqPalette* CreatePalette(const WT_Color_Map& colors) {
    uint8_t entries[256][4] = {};
    for (int32_t i = 0; i < colors.size(); ++i) {
        entries[i][0] = colors[i].r;
        entries[i][1] = colors[i].g;
        entries[i][2] = colors[i].b;
    }
    RastiqPalette* palette = Rastiq_CreatePalette(entries, colors.size());
    if (!palette) throw std::bad_alloc();
    return palette;
}

uint16_t AngleOf(double degrees) {
    return static_cast<uint16_t>(DWFCore::trunc_i32(degrees / 360 * WT_Ellipse::full_turn));
}

// In degrees, counter-clockwise from the first to the second.
std::array<double, 2> ArcAngles(double start, double sweep) {
    return sweep >= 0 ? std::array{start, start + sweep} : std::array{start + sweep + 360, start};
}

std::array<Point3, 2> ArcEndPoints(const ObjectRecord& arc, double radiusY) {
    const auto at = [&](double degrees) -> Point3 {
        const double radians = degrees * std::numbers::pi / 180;
        const Point3& center = arc.points[0];
        return {center.x + arc.radiusX * std::cos(radians), center.y + radiusY * std::sin(radians), center.z, 0};
    };
    const auto [first, second] = ArcAngles(arc.startAngle, arc.sweepAngle);
    return {at(first), at(second)};
}

bool IsFinite(const ObjectRecord& r) {
    const auto areFinite = [](auto... numbers) { return (std::isfinite(numbers) && ...); };
    return areFinite(r.pen.realWidth, r.textHeight, r.textWidth, r.radiusX, r.radiusY, r.startAngle, r.sweepAngle) &&
           std::ranges::all_of(PointsOf(r), [&](const Point3& p) { return areFinite(p.x, p.y, p.z); });
}

int32_t HorizontalAlignment(int32_t alignment) {
    if (alignment & VECTIQ_ALIGN_CENTER) return WT_Text_HAlign::Center;
    return alignment & VECTIQ_ALIGN_RIGHT ? WT_Text_HAlign::Right : WT_Text_HAlign::Left;
}

}  // namespace

double WidthOfSavedLines(const ObjectRecord& record) {
    const bool hasLines = record.type != VECTIQ_TEXT && record.brush.style == VECTIQ_BRUSH_HOLLOW;
    return hasLines && IsFinite(record) ? record.pen.realWidth : 0;
}

SaveContext::SaveContext(Vector& vector, double scale, WT_File& file, WT_Class_Factory& factory)
    : m_vector(vector),
      m_origin(vector.minimum),
      m_scale(scale),
      m_background(Vectiq_GetBackgroundColor(&vector)),
      m_file(file),
      m_factory(factory),
      m_palette(CreatePalette(m_colors), Rastiq_DeleteObject) {}

template <class Object>
WT_Result SaveContext::Write(Object* object) {
    if (!object) return WT_Result::Out_Of_Memory;
    const auto destroy = [this](WT_Object* made) { m_factory.Destroy(made); };
    const std::unique_ptr<Object, decltype(destroy)> owner(object, destroy);
    return object->serialize(m_file);
}

// ---- The walk ----

WT_Result SaveContext::SaveBackground() {
    return WT_Background(WT_Color(NearestDefaultColorIndex(m_background), m_colors)).serialize(m_file);
}

int SaveContext::SaveLayers() {
    int status = FLT_SUCCESS;
    const int32_t count = Vectiq_GetLayerCount(&m_vector);
    for (int32_t index = 0; index < count; ++index) KeepFirstFailure(status, SaveLayer(index));
    return status;
}

int SaveContext::SaveLayer(int32_t index) {
    LayerHandle layer;
    LayerRecord record;
    FLT_TRY(Vectiq_GetLayerByIndex(&m_vector, index, &layer));
    FLT_TRY(Vectiq_GetLayerInfo(&m_vector, &layer, &record));
    FLT_TRY(ResultCode(Write(m_factory.Create_Layer(m_file, index, record.name))));
    m_file.wanted_rendition().visibility().set(record.visible != 0);
    return Vectiq_EnumLayerObjects(&m_vector, &layer, SaveVectorObject, this, 0);
}

int SaveContext::SaveVectorObject(Vector* vector, ObjectHandle object, void* self) {
    const ObjectData record(vector, object);
    FLT_TRY(record.result);
    return Guarded([&] { return ResultCode(static_cast<SaveContext*>(self)->SaveRecord(record)); });
}

WT_Result SaveContext::SaveRecord(const ObjectRecord& r) {
    // The kernel neither measures nor paints such an object.
    if (!IsFinite(r)) return WT_Result::Success;
    const Points points = PointsOf(r);
    if ((m_pointsSinceFlush += points.size()) > limits::kMergedPoints) {
        m_pointsSinceFlush = points.size();
        WT_TRY(m_file.flush_deferred_drawable());
    }
    switch (r.type) {
        case VECTIQ_POINT:
        case VECTIQ_LINE:
        case VECTIQ_POLYLINE: return SavePolyline(points, r.pen);
        case VECTIQ_RECTANGLE: {
            const Point3 &a = points[0], &b = points[1];
            const Point3 corners[] = {a, {a.x, b.y, a.z, 0}, b, {b.x, a.y, b.z, 0}};
            return SavePolygon(corners, r.pen, r.brush);
        }
        case VECTIQ_BEZIERS:
            for (size_t i = 0; i + 3 < points.size(); i += 4) {
                WT_TRY(SaveBezier(points[i], points.subspan(i + 1, 3), r.pen));
            }
            return WT_Result::Success;
        case VECTIQ_POLYGON: return SavePolygon(points, r.pen, r.brush);
        case VECTIQ_ELLIPSE: return SaveEllipse(r, &r.brush, r.radiusY, 0, 0);
        case VECTIQ_CIRCLE: return SaveEllipse(r, &r.brush, r.radiusX, 0, 0);
        case VECTIQ_ARC: return SaveEllipse(r, nullptr, r.radiusX, r.startAngle, r.sweepAngle);
        case VECTIQ_ELLIPTICAL_ARC: return SaveEllipse(r, nullptr, r.radiusY, r.startAngle, r.sweepAngle);
        case VECTIQ_PIE:
        case VECTIQ_CHORD: return SaveClosedArc(r);
        case VECTIQ_PATH: return SavePath({r.pointCount, r.points, r.pointTypes}, r.pen);
        case VECTIQ_TEXT: return SaveText(r);
        case VECTIQ_POLYLINE_SET:
        case VECTIQ_RING: return SaveObjectOutline(r);
        default: return WT_Result::Success;
    }
}

// ---- Attributes ----

int32_t SaveContext::NearestDefaultColorIndex(RastiqColor color) {
    if (m_colorIndexes.size() > limits::kRememberedColors) m_colorIndexes.clear();
    const auto [entry, isNew] = m_colorIndexes.try_emplace(color);
    if (isNew) entry->second = Rastiq_NearestPaletteIndex(m_palette.get(), color);
    return entry->second;
}

void SaveContext::SetSaveColor(RastiqColor color) {
    m_file.wanted_rendition().color().set(NearestDefaultColorIndex(color), m_colors);
}

void SaveContext::SetSavePen(const Pen& pen, bool forPoint) {
    SetSaveColor(pen.color);
    WT_Rendition& wanted = m_file.wanted_rendition();
    const int32_t weight = std::max(Length(pen.realWidth), 0);
    wanted.line_weight().set(weight);
    wanted.line_pattern().set(LinePatternOf(pen.style));

    // On thin lines nobody would see them, and they would make every Path longer.
    const bool round = statesRoundEnds && (weight > 0 || forPoint);
    if (std::exchange(m_roundEnds, round) == round) return;
    WT_Line_Style& style = wanted.line_style();
    style.line_join().set(round ? WT_Line_Join::Round : WT_Line_Join::Miter);
    style.line_start_cap().set(round ? WT_Line_Cap::Round : WT_Line_Cap::Butt);
    style.line_end_cap().set(round ? WT_Line_Cap::Round : WT_Line_Cap::Butt);
}

bool SaveContext::FillIsVisible(const Brush& brush) const {
    return brush.style != VECTIQ_BRUSH_HOLLOW && brush.color != m_background;
}

// ---- Lines and polygons ----

std::span<const WT_Logical_Point> SaveContext::Positions(Points points, bool closed) {
    const auto positions = m_points.take(points.size() + closed + (points.size() == 1));
    const auto rest = std::ranges::transform(points, positions.begin(), [&](const Point3& p) { return Position(p); });
    std::fill(rest.out, positions.end(), positions[0]);
    return positions;
}

WT_Result SaveContext::SavePolyline(Points points, const Pen& pen, bool closed) {
    if (points.empty() || pen.style == VECTIQ_PEN_NONE) return WT_Result::Success;
    const auto positions = Positions(points, closed);
    SetSavePen(pen, positions.size() == 2 && positions[0] == positions[1]);
    return Write(m_factory.Create_Polyline(static_cast<int32_t>(positions.size()), positions.data(), false));
}

WT_Result SaveContext::SaveLine(const Point3& from, const Point3& to, const Pen& pen) {
    return SavePolyline(std::array{from, to}, pen);
}

// A W2D polygon has no outline of its own, so a polygon is either its fill or its outline.
WT_Result SaveContext::SavePolygon(Points points, const Pen& pen, const Brush& brush) {
    if (points.empty() || !FillIsVisible(brush)) return SavePolyline(points, pen, true);
    SetSaveColor(brush.color);
    const auto positions = Positions(points, false);
    return Write(m_factory.Create_Polygon(static_cast<int32_t>(positions.size()), positions.data(), false));
}

// ---- Curves ----

WT_Result SaveContext::SaveEllipse(const ObjectRecord& record, const Brush* brush, double radiusY, double start,
                                   double sweep) {
    const WT_Logical_Point center = Position(record.points[0]);
    const int32_t major = Length(record.radiusX), minor = Length(radiusY);
    const auto [from, to] = ArcAngles(start, sweep);
    const bool hasPen = record.pen.style != VECTIQ_PEN_NONE;

    // An arc whose ends cannot be told apart would be taken for the whole ellipse.
    if (sweep != 0 && std::abs(sweep) < 180) {
        const auto [first, second] = ArcEndPoints(record, radiusY);
        const double steps = std::hypot(second.x - first.x, second.y - first.y) * m_scale;
        if (steps < 1 || AngleOf(from) == AngleOf(to)) return SaveLine(first, second, record.pen);
    }
    if (brush && (hasPen ? FillIsVisible(*brush) : brush->style != VECTIQ_BRUSH_HOLLOW)) {
        SetSaveColor(brush->color);
        return Write(m_factory.Create_Filled_Ellipse(center, major, minor, AngleOf(from), AngleOf(to), 0));
    }
    if (!hasPen) return WT_Result::Success;
    SetSavePen(record.pen);
    WT_TRY(Write(m_factory.Create_Outline_Ellipse(center, major, minor, AngleOf(from), AngleOf(to), 0)));
    // A viewer that knows no arcs would displace the lines that follow one in the same Path.
    return m_file.flush_deferred_drawable();
}

WT_Result SaveContext::SaveClosedArc(const ObjectRecord& record) {
    WT_TRY(SaveEllipse(record, &record.brush, record.radiusX, record.startAngle, record.sweepAngle));
    const auto [first, second] = ArcEndPoints(record, record.radiusX);
    if (record.type == VECTIQ_CHORD) return SaveLine(first, second, record.pen);
    WT_TRY(SaveLine(record.points[0], first, record.pen));
    return SaveLine(record.points[0], second, record.pen);
}

// The file joins the segments again. The sum of ten steps falls just short of 1, so the last one reaches the end.
WT_Result SaveContext::SaveBezier(const Point3& start, Points controls, const Pen& pen) {
    Point3 previous = start;
    for (double t = 0; t < 1; t += 0.1) {
        const double s = 1 - t;
        const auto blend = [&](double Point3::*axis) {
            return s * s * s * (start.*axis) + 3 * s * s * t * (controls[0].*axis) +
                   3 * s * t * t * (controls[1].*axis) + t * t * t * (controls[2].*axis);
        };
        const Point3 next{blend(&Point3::x), blend(&Point3::y), 0, 0};
        WT_TRY(SaveLine(std::exchange(previous, next), next, pen));
    }
    return WT_Result::Success;
}

WT_Result SaveContext::SavePath(const Outline& outline, const Pen& pen) {
    const Points points(outline.points, outline.pointCount);
    size_t figure = 0, current = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        switch (outline.pointTypes[i]) {
            case VECTIQ_MOVE_TO:
            case VECTIQ_MOVE_TO | VECTIQ_CLOSE_FIGURE: figure = current = i; break;
            case VECTIQ_LINE_TO: WT_TRY(SaveLine(points[std::exchange(current, i)], points[i], pen)); break;
            case VECTIQ_LINE_TO | VECTIQ_CLOSE_FIGURE:
            case VECTIQ_BEZIER_TO | VECTIQ_CLOSE_FIGURE:
                WT_TRY(SaveLine(points[current], points[i], pen));
                WT_TRY(SaveLine(points[i], points[figure], pen));
                break;
            case VECTIQ_BEZIER_TO:
                if (i + 2 >= points.size()) break;
                WT_TRY(SaveBezier(points[current], points.subspan(i, 3), pen));
                current = i += 2;
                break;
        }
    }
    // Else the file would join path after path into one line, and hold it all.
    return m_file.flush_deferred_drawable();
}

WT_Result SaveContext::SaveObjectOutline(const ObjectRecord& record) {
    Outline outline;
    const int result = Vectiq_GetObjectOutline(&record, &outline);
    if (result != RASTIQ_SUCCESS) return result == RASTIQ_NO_MEMORY ? WT_Result::Out_Of_Memory : WT_Result::Success;
    const std::unique_ptr<Outline, int (*)(Outline*)> owner(&outline, Vectiq_FreeOutline);
    return SavePath(outline, record.pen);
}

// ---- Texts ----

WT_Result SaveContext::SaveText(const ObjectRecord& record) {
    constexpr double kStepsPerTenthOfDegree = WT_Ellipse::full_turn / 3600.0;
    const FontRecord& font = record.font;
    const auto rotation = static_cast<uint16_t>(DWFCore::trunc_i32(font.escapement * kStepsPerTenthOfDegree));

    SetSaveColor(record.pen.color);
    WT_Rendition& wanted = m_file.wanted_rendition();
    const WT_Font& before = wanted.font();
    wanted.font() =
        WT_Font(unicode::field_text(font.faceName), font.weight >= VECTIQ_WEIGHT_BOLD, font.italic, font.underline,
                font.charSet, font.pitchAndFamily & 0x0F, font.pitchAndFamily & 0xF0, Length(record.textHeight),
                rotation, before.width_scale().value(), before.spacing().value(), before.oblique().value(), 0);
    wanted.text_halign().set(HorizontalAlignment(record.alignment));
    if (adjustFont) adjustFont(record, wanted);
    return Write(m_factory.Create_Text(Position(record.points[0]), record.text));
}

}  // namespace dwffilter
