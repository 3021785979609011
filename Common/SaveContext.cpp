/*
 * Walks a vector layer by layer and writes its objects as W2D drawables. SaveLayers reaches the
 * objects through the kernel's enumeration, which calls SaveVectorObject back, and SaveRecord
 * picks the writer by type. A writer first sets the wanted colour, pen or font on the file's
 * rendition, then lets the factory make the drawable and hands it to Write. Positions count from
 * the vector's minimum and are rounded to whole grid steps. Arcs that whole angles cannot state
 * closely, and shapes without a W2D counterpart here, take the kernel's outline instead.
 */
#include "Common/SaveContext.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "Common/LineStyles.h"
#include "Common/Results.h"
#include "Common/TextAngles.h"
#include "Common/limits.h"
#include "dwf/duzizu/drawables/ellipse.h"
#include "dwf/duzizu/drawables/polyline.h"
#include "dwf/duzizu/drawables/text.h"
#include "dwf/duzizu/rendition.h"
#include "platform/text/unicode.h"

namespace dwffilter {
namespace {

// REQUIRES: at most 256 colours, the size of the table. Throwing on failure means that a
// SaveContext never exists without its palette.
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

// Whole turns drop out in the cast to 16 bits: 90 degrees give 16,384, while 360 give 65,536 and
// so 0. A full sweep therefore starts and ends at the same angle.
uint16_t AngleOf(double degrees) {
    return static_cast<uint16_t>(DWFCore::trunc_i32(degrees / 360 * WT_Ellipse::full_turn));
}

// In degrees, counter-clockwise from the first to the second.
std::array<double, 2> ArcAngles(double start, double sweep) {
    // A negative sweep is turned round by swapping its ends: start 30 and sweep -90 give 300 and
    // 30. The second angle may thus be the smaller one.
    sweep = std::clamp(sweep, -360.0, 360.0);
    return sweep >= 0 ? std::array{start, start + sweep} : std::array{start + sweep + 360, start};
}

// In the order of ArcAngles, so with a negative sweep the first point is where the record's arc
// ends.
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

// Such a pen adds nothing to a solid fill.
bool PenIsLikeFill(const ObjectRecord& r) {
    return r.brush.style == VECTIQ_BRUSH_SOLID && r.brush.color == r.pen.color;
}

// Width 0, which SetSavePen turns into line weight 0.
Pen ThinnestPen(RastiqColor color) { return {sizeof(Pen), VECTIQ_PEN_SOLID, 0, 0, color, 0}; }

// For the lines that stand in for a closed figure. A pen of the fill's colour has added nothing to it, so they are the
// thinnest.
Pen BorderPen(const ObjectRecord& r) {
    return r.pen.style == VECTIQ_PEN_NONE || !PenIsLikeFill(r) ? r.pen : ThinnestPen(r.pen.color);
}

int32_t HorizontalAlignment(int32_t alignment) {
    if (alignment & VECTIQ_ALIGN_CENTER) return WT_Text_HAlign::Center;
    return alignment & VECTIQ_ALIGN_RIGHT ? WT_Text_HAlign::Right : WT_Text_HAlign::Left;
}

}  // namespace

double WidthOfSavedLines(const ObjectRecord& record) {
    const bool hasLines = record.type != VECTIQ_TEXT && record.pen.style != VECTIQ_PEN_NONE && !PenIsLikeFill(record);
    return hasLines && IsFinite(record) ? record.pen.realWidth : 0;
}

// The palette is built from m_colors, so m_colors must stay declared before m_palette.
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
    // Null from the factory counts as a lack of memory. The owner gives the object back to the
    // factory on each way out, also when serializing throws.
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
    // The loop goes on after a failed layer, and a later lack of memory replaces an earlier
    // failure of another kind.
    for (int32_t index = 0; index < count; ++index) KeepFirstFailure(status, SaveLayer(index));
    return status;
}

int SaveContext::SaveLayer(int32_t index) {
    LayerHandle layer;
    LayerRecord record;
    FLT_TRY(Vectiq_GetLayerByIndex(&m_vector, index, &layer));
    FLT_TRY(Vectiq_GetLayerInfo(&m_vector, &layer, &record));
    FLT_TRY(ResultCode(Write(m_factory.Create_Layer(m_file, index, record.name))));
    // Set on the rendition before the enumeration, so that the objects of this layer are written
    // with it.
    m_file.wanted_rendition().visibility().set(record.visible != 0);
    return Vectiq_EnumLayerObjects(&m_vector, &layer, SaveVectorObject, this, 0);
}

int SaveContext::SaveVectorObject(Vector* vector, ObjectHandle object, void* self) {
    const ObjectData record(vector, object);
    FLT_TRY(record.result);
    // The kernel calls this through a plain function pointer, so exceptions are turned into codes
    // before control returns to it.
    return Guarded([&] { return ResultCode(static_cast<SaveContext*>(self)->SaveRecord(record)); });
}

WT_Result SaveContext::SaveRecord(const ObjectRecord& r) {
    // The kernel neither measures nor paints such an object.
    if (!IsFinite(r)) return WT_Result::Success;
    const Points points = PointsOf(r);
    // Bounds what the file may be holding back to merge. Were the limit 100, records of 60 and 50
    // points would make 110: the first 60 are flushed, and the count starts again at 50, the
    // points of the record about to be written.
    if ((m_pointsSinceFlush += points.size()) > limits::kMergedPoints) {
        m_pointsSinceFlush = points.size();
        WT_TRY(m_file.flush_deferred_drawable());
    }
    switch (r.type) {
        case VECTIQ_POINT:
        case VECTIQ_LINE:
        case VECTIQ_POLYLINE: return SavePolyline(Positions(points, false), r.pen);
        case VECTIQ_RING: return SavePolyline(Positions(points, true), r.pen);
        case VECTIQ_RECTANGLE: {
            const Point3 &a = points[0], &b = points[1];
            // The two stored points are opposite corners. From (0,0) and (4,3) come (0,0), (0,3),
            // (4,3), (4,0), and Positions adds (0,0) again.
            const Point3 corners[] = {a, {a.x, b.y, a.z, 0}, b, {b.x, a.y, b.z, 0}};
            return SaveArea(Positions(corners, true), r);
        }
        case VECTIQ_POLYGON: return SaveArea(Positions(points, true), r);
        case VECTIQ_ELLIPSE: return SaveEllipse(r, r.radiusY);
        // A circle has its one radius in radiusX, which therefore serves for both axes, as it does
        // for circular arcs below.
        case VECTIQ_CIRCLE: return SaveEllipse(r, r.radiusX);
        case VECTIQ_ELLIPTICAL_ARC: return SaveArc(r, r.radiusY);
        case VECTIQ_ARC:
        case VECTIQ_PIE:
        case VECTIQ_CHORD: return SaveArc(r, r.radiusX);
        case VECTIQ_BEZIERS:
        case VECTIQ_PATH:
        case VECTIQ_POLYLINE_SET: return SaveObjectOutline(r);
        case VECTIQ_TEXT: return SaveText(r);
        default: return WT_Result::Success;
    }
}

// ---- Attributes ----

int32_t SaveContext::NearestDefaultColorIndex(RastiqColor color) {
    // Emptying the whole map costs no more than new palette searches, and keeps a drawing of very
    // many colours from growing it without end.
    if (m_colorIndexes.size() > limits::kRememberedColors) m_colorIndexes.clear();
    const auto [entry, isNew] = m_colorIndexes.try_emplace(color);
    if (isNew) entry->second = Rastiq_NearestPaletteIndex(m_palette.get(), color);
    return entry->second;
}

void SaveContext::SetSaveColor(RastiqColor color) {
    WT_Color& wanted = m_file.wanted_rendition().color();
    if (paperColor && color == m_background) {
        // Red is the lowest byte: 0xFF8040 gives 0x40, 0x80 and 0xFF.
        wanted.set(WT_Color_RGBA(*paperColor & 0xFF, *paperColor >> 8 & 0xFF, *paperColor >> 16 & 0xFF));
    } else {
        wanted.set(NearestDefaultColorIndex(color), m_colors);
    }
}

void SaveContext::SetSavePen(const Pen& pen, bool forPoint) {
    SetSaveColor(pen.color);
    WT_Rendition& wanted = m_file.wanted_rendition();
    // Rounded to the grid, so a pen narrower than half a step gets weight 0 and counts as thin
    // below. Negative widths become 0 too.
    const int32_t weight = std::max(Length(pen.realWidth), 0);
    wanted.line_weight().set(weight);
    wanted.line_pattern().set(LinePatternOf(pen.style));

    // On thin lines nobody would see them, and they would make every Path longer.
    const bool round = statesRoundEnds && (weight > 0 || forPoint);
    // The line style is touched only when the wanted ends change. m_roundEnds starts as false, so
    // nothing is set before the first round pen.
    if (std::exchange(m_roundEnds, round) == round) return;
    WT_Line_Style& style = wanted.line_style();
    style.line_join().set(round ? WT_Line_Join::Round : WT_Line_Join::Miter);
    style.line_start_cap().set(round ? WT_Line_Cap::Round : WT_Line_Cap::Butt);
    style.line_end_cap().set(round ? WT_Line_Cap::Round : WT_Line_Cap::Butt);
}

// Polygons, and all shapes that a pen shows, go without a fill in the background's colour.
bool SaveContext::FillIsVisible(const ObjectRecord& r) const {
    // A shape without a pen in the background's colour can still hide what lies beneath it, so it
    // is kept.
    const bool masks = r.pen.style == VECTIQ_PEN_NONE && r.type != VECTIQ_POLYGON && r.type != VECTIQ_RECTANGLE;
    return r.brush.style == VECTIQ_BRUSH_SOLID && (masks || r.brush.color != m_background);
}

// ---- Lines and polygons ----

SaveContext::Line SaveContext::Positions(Points points, bool closed) {
    if (points.empty()) return {};
    // A lone point takes two places, or three when closed; three points when closed take four. The
    // result lies in m_points, which the next call uses again, so it must be written before then.
    const auto positions = m_points.take(points.size() + closed + (points.size() == 1));
    const auto rest = std::ranges::transform(points, positions.begin(), [&](const Point3& p) { return Position(p); });
    std::fill(rest.out, positions.end(), positions[0]);
    return positions;
}

WT_Result SaveContext::SavePolyline(Line line, const Pen& pen) {
    if (line.empty() || pen.style == VECTIQ_PEN_NONE) return WT_Result::Success;
    // Also true of a short line whose ends round to the same position.
    SetSavePen(pen, line.size() == 2 && line[0] == line[1]);
    return Write(m_factory.Create_Polyline(static_cast<int32_t>(line.size()), line.data(), false));
}

WT_Result SaveContext::SaveLine(const Point3& from, const Point3& to, const Pen& pen) {
    return SavePolyline(Positions(std::array{from, to}, false), pen);
}

// A W2D polygon has no outline of its own. One of two corners is shown as a line, for which a page names a width.
WT_Result SaveContext::SaveArea(Line outline, const ObjectRecord& record) {
    // The closing point counts: a triangle has 4 positions, two corners have 3, and a lone point
    // has 2 or 3.
    const bool isFlat = outline.size() < 4;
    const bool hasBorder = record.pen.style != VECTIQ_PEN_NONE && !PenIsLikeFill(record);
    if (outline.empty() || !FillIsVisible(record) || (isFlat && hasBorder)) {
        return SavePolyline(outline, BorderPen(record));
    }
    if (isFlat) {
        SetSavePen(ThinnestPen(record.brush.color), true);
    } else {
        SetSaveColor(record.brush.color);
    }
    // The polygon leaves out the closing point, so a triangle's 4 positions give 3 corners. The
    // minimum of 2 covers a lone point that stands only twice.
    const auto count = static_cast<int32_t>(std::max<size_t>(outline.size() - 1, 2));
    WT_TRY(Write(m_factory.Create_Polygon(count, outline.data(), false)));
    // The border comes after the fill, so that it lies on top.
    return hasBorder ? SavePolyline(outline, record.pen) : WT_Result();
}

// ---- Curves ----

WT_Result SaveContext::SaveEllipse(const ObjectRecord& record, double radiusY) {
    if (FillIsVisible(record)) {
        SetSaveColor(record.brush.color);
        WT_TRY(Write(m_factory.Create_Filled_Ellipse(Position(record.points[0]), Length(record.radiusX),
                                                     Length(radiusY), 0, 0, 0)));
        if (PenIsLikeFill(record)) return WT_Result::Success;
    }
    // Equal angles, here 0 and 0, stand for the whole ellipse.
    return SaveEllipseLine(record, BorderPen(record), radiusY, 0, 0);
}

WT_Result SaveContext::SaveEllipseLine(const ObjectRecord& record, const Pen& pen, double radiusY, uint16_t from,
                                       uint16_t to) {
    if (pen.style == VECTIQ_PEN_NONE) return WT_Result::Success;
    SetSavePen(pen);
    WT_TRY(Write(m_factory.Create_Outline_Ellipse(Position(record.points[0]), Length(record.radiusX), Length(radiusY),
                                                  from, to, 0)));
    // A viewer that knows no arcs would displace the lines that follow one in the same Path.
    return m_file.flush_deferred_drawable();
}

WT_Result SaveContext::SaveArc(const ObjectRecord& record, double radiusY) {
    if (record.sweepAngle == 0) return WT_Result::Success;
    const auto [from, to] = ArcAngles(record.startAngle, record.sweepAngle);
    const auto [first, second] = ArcEndPoints(record, radiusY);
    const bool isClosed = record.type == VECTIQ_PIE || record.type == VECTIQ_CHORD;

    // In a file an angle is a whole number. On a large circle the ends would lie beside the lines that they are to
    // meet, and ends that cannot be told apart would stand for the whole ellipse.
    constexpr double kMostStepsPerAngle = 4;
    // The length of one angle step on the grid, at the larger radius. The limit of 4 is passed at
    // a radius of about 41,722 grid steps.
    const double angleLength =
        std::max(std::abs(record.radiusX), std::abs(radiusY)) * m_scale * 2 * std::numbers::pi / WT_Ellipse::full_turn;
    // The test for 180 degrees keeps nearly full sweeps out: their ends meet as well, but there
    // the whole ellipse is right. A sweep of 0.001 degrees is about 0.07 of a percent of a degree
    // step's hundredfold, far less than one angle step, and would wrongly become an ellipse.
    const bool isShort =
        std::abs(record.sweepAngle) < 180 &&
        (std::hypot(second.x - first.x, second.y - first.y) * m_scale < 1 || AngleOf(from) == AngleOf(to));
    // A visible pie or chord fill also needs the outline, since SaveEllipseLine draws no more than
    // the curve.
    if (isShort || angleLength > kMostStepsPerAngle || (isClosed && FillIsVisible(record))) {
        return SaveObjectOutline(record);
    }

    const Pen pen = isClosed ? BorderPen(record) : record.pen;
    WT_TRY(SaveEllipseLine(record, pen, radiusY, AngleOf(from), AngleOf(to)));
    if (!isClosed) return WT_Result::Success;
    // A chord is closed by one line between its ends, a pie by two from the centre.
    if (record.type == VECTIQ_CHORD) return SaveLine(first, second, pen);
    WT_TRY(SaveLine(record.points[0], first, pen));
    return SaveLine(record.points[0], second, pen);
}

// In straight pieces that stray by half a step of the grid at most.
void SaveContext::AddCurve(std::vector<WT_Logical_Point>& line, Points curve) const {
    // REQUIRES: four points in `curve`, the first of them already in `line`. The second
    // differences bound how far a chord strays, and that falls with the square of the number of
    // pieces. At scale 1 a bend of 24 gives 18, hence 1 + 6 = 7 pieces and at most 18 / 49, about
    // 0.37.
    const auto bend = [&](size_t i) {
        return std::hypot(curve[i].x - 2 * curve[i + 1].x + curve[i + 2].x,
                          curve[i].y - 2 * curve[i + 1].y + curve[i + 2].y);
    };
    const double straying = 0.75 * std::max(bend(0), bend(1)) * m_scale;
    const int pieces = int(std::min<double>(limits::kCurvePieces, 1 + std::sqrt(straying / 0.5)));
    for (int i = 1; i <= pieces; ++i) {
        const double t = double(i) / pieces, s = 1 - t;
        const auto blend = [&](double Point3::*axis) {
            return s * s * s * (curve[0].*axis) + 3 * s * s * t * (curve[1].*axis) + 3 * s * t * t * (curve[2].*axis) +
                   t * t * t * (curve[3].*axis);
        };
        const WT_Logical_Point next = Position({blend(&Point3::x), blend(&Point3::y), 0, 0});
        // Repeated positions are dropped, so a tiny curve may add nothing; SaveOutline then
        // doubles the lone point.
        if (next != line.back()) line.push_back(next);
    }
}

// Each figure is one line. Only that of an object without further ones can be filled.
WT_Result SaveContext::SaveOutline(const Outline& outline, const ObjectRecord& record) {
    const Points points(outline.points, outline.pointCount);
    const std::span types(outline.pointTypes, points.size());
    size_t figures = 0;  // a move without a line is none
    // Counted ahead, since the first figure must already know whether others follow. Filled one by
    // one, the inner figure of a ring would cover the hole.
    for (size_t i = 1; i < types.size(); ++i) figures += types[i - 1] == VECTIQ_MOVE_TO && types[i] != VECTIQ_MOVE_TO;
    std::vector<WT_Logical_Point> line;
    for (size_t i = 0; i < points.size(); ++i) {
        if (types[i] == VECTIQ_MOVE_TO) {
            line = {Position(points[i])};
            continue;
        }
        if ((types[i] & ~VECTIQ_CLOSE_FIGURE) == VECTIQ_BEZIER_TO) {
            // The curve starts at the point before, and its three own points follow in a row. This
            // relies on an outline that begins with a move. Skipping two leaves `i` at the end
            // point, whose type is then tested for the closing flag.
            AddCurve(line, points.subspan(i - 1, 4));
            i += 2;
        } else {
            line.push_back(Position(points[i]));
        }
        if (i + 1 < points.size() && types[i + 1] != VECTIQ_MOVE_TO) continue;
        const bool isClosed = types[i] & VECTIQ_CLOSE_FIGURE;
        if (line.size() == 1 || (isClosed && line.back() != line.front())) line.push_back(line.front());
        WT_TRY(isClosed && figures == 1 ? SaveArea(line, record)
                                        : SavePolyline(line, isClosed ? BorderPen(record) : record.pen));
    }
    // Else the file would join path after path into one line, and hold it all.
    return m_file.flush_deferred_drawable();
}

WT_Result SaveContext::SaveObjectOutline(const ObjectRecord& record) {
    Outline outline;
    const int result = Vectiq_GetObjectOutline(&record, &outline);
    // Only a lack of memory counts as a failure; an object that yields no outline is passed over,
    // and its layer goes on.
    if (result != RASTIQ_SUCCESS) return result == RASTIQ_NO_MEMORY ? WT_Result::Out_Of_Memory : WT_Result::Success;
    // Made only after success, so that Vectiq_FreeOutline gets an outline that the kernel has
    // filled.
    const std::unique_ptr<Outline, int (*)(Outline*)> owner(&outline, Vectiq_FreeOutline);
    return SaveOutline(outline, record);
}

// ---- Texts ----

WT_Result SaveContext::SaveText(const ObjectRecord& record) {
    const FontRecord& font = record.font;
    SetSaveColor(record.pen.color);
    WT_Rendition& wanted = m_file.wanted_rendition();
    // A reference to the font that is replaced below. Its width scale, spacing and oblique are
    // read while the new font is being built, before the assignment, and so carry over from the
    // text before.
    const WT_Font& before = wanted.font();
    wanted.font() = WT_Font(unicode::field_text(font.faceName), font.weight >= VECTIQ_WEIGHT_BOLD, font.italic,
                            font.underline, font.charSet, font.pitchAndFamily & 0x0F, font.pitchAndFamily & 0xF0,
                            Length(record.textHeight), RotationOf(font.escapement), before.width_scale().value(),
                            before.spacing().value(), before.oblique().value(), 0);
    wanted.text_halign().set(HorizontalAlignment(record.alignment));
    // Runs after the record's font and alignment are set, and before the text is written, so that
    // its changes apply to this text.
    if (adjustFont) adjustFont(record, wanted);
    return Write(m_factory.Create_Text(Position(record.points[0]), record.text));
}

}  // namespace dwffilter
