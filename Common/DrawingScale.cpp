#include "Common/DrawingScale.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Common/TextAngles.h"
#include "dwfcore/Truncate.h"

namespace dwffilter {
namespace {

// A matrix that may mirror the y axis, and then a turn about the point to which it moves the origin. Radii, heights and
// angles can follow these two, but not the numbers of a matrix that holds a turn.
struct Placement {
    PageTransform matrix;
    double degrees = 0;
    bool mirrors = false;

    double scaleX() const { return std::abs(matrix[0]); }
    double scaleY() const { return std::abs(matrix[5]); }
    Point3 origin() const { return {matrix[12], matrix[13], 0, 0}; }
};

// With exchanged corners put right. A stream that names no paper may state an area without any room; where a drawing is
// to be fitted into it, that counts as none.
WT_Plot_Info Usable(WT_Plot_Info plot, bool isToFitInto) {
    WT_Point_Double &a = plot.lower_left, &b = plot.upper_right;
    if (a.x > b.x) std::swap(a.x, b.x);
    if (a.y > b.y) std::swap(a.y, b.y);
    return !isToFitInto || (a.x < b.x && a.y < b.y) ? plot : WT_Plot_Info();
}

Placement FitInto(const WT_Plot_Info& plot, const Point3& minimum, const Point3& maximum) {
    const WT_Point_Double &a = plot.lower_left, &b = plot.upper_right;
    std::optional<double> fitting;
    const auto fit = [&](double room, double extent) {
        if (extent != 0) fitting = std::min(room / extent, fitting.value_or(INFINITY));
    };
    fit(b.x - a.x, maximum.x - minimum.x);
    fit(b.y - a.y, maximum.y - minimum.y);
    const double s = fitting.value_or(1);
    return {{s, 0, 0, 0, 0, s, 0, 0, 0, 0, 1, 0, a.x - s * minimum.x, a.y - s * minimum.y, 0, 1}};
}

Placement SplitOffTurn(PageTransform m) {
    constexpr double kTolerance = 1e-9;
    const double scaleX = std::hypot(m[0], m[1]), scaleY = std::hypot(m[4], m[5]);
    const double radians = std::atan2(m[1], m[0]), determinant = m[0] * m[5] - m[1] * m[4];
    const bool turns = determinant > (1 - kTolerance) * scaleX * scaleY && std::abs(radians) >= kTolerance;
    if (!turns && !(determinant < 0)) return {m};
    m[4] = (m[0] * m[4] + m[1] * m[5]) / scaleX;
    m[5] = determinant / scaleX;
    m[0] = scaleX;
    m[1] = 0;
    return {m, radians * 180 / std::numbers::pi, determinant < 0};
}

double WithinTurn(double degrees) { return degrees - 360 * std::floor(degrees / 360); }

// A text goes where its mirror image would be, but stays readable: it hangs below its baseline, or, where it would end
// up on its head, runs the other way.
void MirrorText(ObjectRecord& text, double turn) {
    constexpr double kLetterHeight = 0.62;  // of the cell, in the usual faces
    double angle = -text.font.escapement / 10.0;
    if (const double shown = WithinTurn(angle + turn); shown > 90 && shown <= 270) {
        angle += 180;
        if (!(text.alignment & VECTIQ_ALIGN_CENTER)) text.alignment ^= VECTIQ_ALIGN_RIGHT;
    } else {
        const double drop = std::abs(text.textHeight) * kLetterHeight, radians = angle * std::numbers::pi / 180;
        text.points[0].x += drop * std::sin(radians);
        text.points[0].y -= drop * std::cos(radians);
    }
    text.font.escapement = EscapementOf(angle);
}

void ScaleRecord(ObjectRecord& record, const Placement& placement) {
    const PageTransform m = placement.matrix;
    for (Point3& p : PointsOf(record)) {
        p = {p.x * m[0] + p.y * m[4] + p.z * m[8] + m[12], p.x * m[1] + p.y * m[5] + p.z * m[9] + m[13],
             p.x * m[2] + p.y * m[6] + p.z * m[10] + m[14], 0};
    }
    record.radiusX *= placement.scaleX();
    record.radiusY *= placement.scaleY();
    record.textWidth *= placement.scaleX();
    record.textHeight *= placement.scaleY();
    if (placement.mirrors) {
        record.startAngle = WithinTurn(-record.startAngle - record.sweepAngle);
        if (record.type == VECTIQ_TEXT) MirrorText(record, placement.degrees);
    }

    Pen& pen = record.pen;
    pen.realWidth *= placement.scaleX();
    if (pen.width > 1 || pen.widthY > 1) {
        pen.width = DWFCore::trunc_i32(pen.width * placement.scaleX());
        pen.widthY = DWFCore::trunc_i32(pen.widthY * placement.scaleY());
    }
}

struct ScalePass {
    Placement placement;
    Allowance& allowance;
};

int ScaleObject(Vector* vector, ObjectHandle object, void* user) {
    const auto& [placement, allowance] = *static_cast<const ScalePass*>(user);
    ObjectData record(vector, object);
    FLT_TRY(record.result);
    ScaleRecord(record, placement);
    FLT_TRY(Vectiq_SetObjectData(vector, object, record.type, &record));
    if (placement.degrees == 0) return FLT_SUCCESS;
    const Point3 angles{0, 0, placement.degrees, 0}, center = placement.origin();
    FLT_TRY(Vectiq_RotateObject(vector, &angles, object, &center, 0));
    return allowance.check(vector);  // an ellipse has become a path
}

struct StretchPass {
    ScalePass current;
    std::span<const Stretch> next;
};

int MoveObject(Vector* vector, ObjectHandle object, void* user) {
    auto& [current, next] = *static_cast<StretchPass*>(user);
    if (!next.empty() && next.front().first == object) {
        const WT_Matrix2D& m = next.front().matrix;
        current.placement = SplitOffTurn({m[0], m[1], 0, 0, m[3], m[4], 0, 0, 0, 0, 1, 0, m[6], m[7], 0, 1});
        next = next.subspan(1);
    }
    return ScaleObject(vector, object, &current);
}

// A page's transform leads to its paper, and so to the paper's unit.
int32_t UnitsCode(const WT_Plot_Info& plot, const LoadContext& context) {
    using DWFPackaging::DWFPaper;
    const auto paperUnits = context.pageTransform && context.paper ? context.paper->units() : DWFPaper::eNone;
    if (paperUnits != DWFPaper::eNone) return paperUnits == DWFPaper::eMillimeters ? 5 : 0;
    return plot.units == WT_Plot_Info::Millimeters ? 5 : plot.units == WT_Plot_Info::Inches ? 0 : 11;
}

}  // namespace

int MoveObjects(LoadContext& context, std::span<const Stretch> stretches) {
    StretchPass pass{{{}, context.allowance}, stretches};
    return Vectiq_EnumObjects(context.vector, MoveObject, &pass, 0);
}

int ComputeDrawingScale(const WT_Plot_Info& stated, LoadContext& context) {
    FLT_TRY(context.allowance.check(context.vector));
    const WT_Plot_Info plot = Usable(stated, !context.pageTransform);
    Point3 minimum{}, maximum{};
    Vectiq_GetExtents(context.vector, &minimum, &maximum);
    const Placement placement =
        context.pageTransform ? SplitOffTurn(*context.pageTransform) : FitInto(plot, minimum, maximum);
    ScalePass pass{placement, context.allowance};
    FLT_TRY(Vectiq_EnumObjects(context.vector, ScaleObject, &pass, 0));

    context.unitsCode = UnitsCode(plot, context);
    const UnitsRecord units{sizeof units, context.unitsCode};
    Vectiq_SetUnits(context.vector, &units);

    for (Point3* corner : {&minimum, &maximum}) {
        *corner = {corner->x * placement.matrix[0] + placement.origin().x,
                   corner->y * placement.matrix[5] + placement.origin().y, 0, 0};
    }
    if (placement.degrees != 0 || placement.mirrors) Vectiq_MeasureObjects(context.vector, &minimum, &maximum);
    // The extents begin at the corner of the printable area, unless a page's transform puts the drawing further out.
    const auto [left, bottom] = plot.lower_left;
    minimum = context.pageTransform ? Point3{std::min(minimum.x, left), std::min(minimum.y, bottom), 0, 0}
                                    : Point3{left, bottom, 0, 0};
    PutExtents(context.vector, &minimum, &maximum);
    return FLT_SUCCESS;
}

}  // namespace dwffilter
