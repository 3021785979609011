#include "Common/DrawingScale.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace dwffilter {
namespace {

// A matrix, and then a turn about the point to which it moves the origin. Radii, heights and angles can follow a
// turn, but not the numbers of a matrix that holds one.
struct Placement {
    PageTransform matrix;
    double degrees = 0;

    double scaleX() const { return matrix[0]; }
    double scaleY() const { return matrix[5]; }
    Point3 origin() const { return {matrix[12], matrix[13], 0, 0}; }
};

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
    const double radians = std::atan2(m[1], m[0]);
    const bool turnsAndScales = m[0] * m[5] - m[1] * m[4] > (1 - kTolerance) * scaleX * scaleY;
    if (!turnsAndScales || std::abs(radians) < kTolerance) return {m};
    m[0] = scaleX;
    m[5] = scaleY;
    m[1] = m[4] = 0;
    return {m, radians * 180 / std::numbers::pi};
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

    Pen& pen = record.pen;
    pen.realWidth *= std::abs(placement.scaleX());
    if (pen.width > 1 || pen.widthY > 1) {
        pen.width = w2d::trunc_i32(pen.width * placement.scaleX());
        pen.widthY = w2d::trunc_i32(pen.widthY * placement.scaleY());
    }
}

int ScaleObject(Vector* vector, ObjectHandle object, void* user) {
    const auto& placement = *static_cast<const Placement*>(user);
    ObjectData record(vector, object);
    FLT_TRY(record.result);
    ScaleRecord(record, placement);
    FLT_TRY(Vectiq_SetObjectData(vector, object, record.type, &record));
    if (placement.degrees == 0) return FLT_SUCCESS;
    const Point3 angles{0, 0, placement.degrees, 0}, center = placement.origin();
    return Vectiq_RotateObject(vector, &angles, object, &center, 0);
}

int32_t UnitsCode(int32_t plotUnits) {
    return plotUnits == WT_Plot_Info::Millimeters ? 5 : plotUnits == WT_Plot_Info::Inches ? 0 : 11;
}

}  // namespace

int ComputeDrawingScale(const WT_Plot_Info& plot, LoadContext& context) {
    Point3 minimum{}, maximum{};
    Vectiq_GetExtents(context.vector, &minimum, &maximum);
    Placement placement =
        context.pageTransform ? SplitOffTurn(*context.pageTransform) : FitInto(plot, minimum, maximum);
    FLT_TRY(Vectiq_EnumObjects(context.vector, ScaleObject, &placement, 0));

    context.unitsCode = UnitsCode(plot.units);
    const UnitsRecord units{sizeof units, context.unitsCode};
    Vectiq_SetUnits(context.vector, &units);

    // The extents begin at the corner of the printable area, wherever a page's transform puts the drawing.
    minimum = {plot.lower_left.x, plot.lower_left.y, 0, 0};
    maximum = {maximum.x * placement.scaleX() + placement.origin().x,
               maximum.y * placement.scaleY() + placement.origin().y, 0, 0};
    PutExtents(context.vector, &minimum, placement.degrees == 0 ? &maximum : nullptr);
    return FLT_SUCCESS;
}

}  // namespace dwffilter
