#pragma once

// Writes the layers and objects of a vector as W2D objects. It makes them with a factory and serializes them into a
// file, and knows nothing else of either, so it serves any pair of the two.

#include <functional>
#include <map>
#include <optional>

#include "Common/Kernel.h"
#include "dwf/duzizu/class_factory.h"
#include "dwf/duzizu/file.h"
#include "dwfcore/Truncate.h"

namespace dwffilter {

// 0 for an object that is saved without any.
double WidthOfSavedLines(const ObjectRecord& record);

class SaveContext : Uncopyable {
public:
    // The minimum of the vector's extents becomes the origin, and `scale` takes its units to W2D units.
    // REQUIRES: the file is open for writing.
    SaveContext(Vector& vector, double scale, WT_File& file, WT_Class_Factory& factory);

    WT_Result SaveBackground();
    // A failure ends its own layer only; the first one is the result.
    int SaveLayers();

    // If set, it has the last word on the font of each text.
    std::function<void(const ObjectRecord& text, WT_Rendition& wanted)> adjustFont;
    // For files whose viewers would cut wide lines off square and lose lone points, unlike the painter.
    bool statesRoundEnds = false;
    // Of the file's paper, if it need not be one of the 256: what has the background's colour gets the same.
    std::optional<RastiqColor> paperColor;

private:
    using Points = std::span<const Point3>;
    using Line = std::span<const WT_Logical_Point>;

    int SaveLayer(int32_t index);
    static int SaveVectorObject(Vector* vector, ObjectHandle object, void* self);
    WT_Result SaveRecord(const ObjectRecord& record);

    WT_Result SavePolyline(Line line, const Pen& pen);
    WT_Result SaveLine(const Point3& from, const Point3& to, const Pen& pen);
    // With the record's fill and pen. REQUIRES: the outline ends with its first point, or is empty.
    WT_Result SaveArea(Line outline, const ObjectRecord& record);
    WT_Result SaveEllipse(const ObjectRecord& record, double radiusY);
    WT_Result SaveEllipseLine(const ObjectRecord& record, const Pen& pen, double radiusY, uint16_t from, uint16_t to);
    WT_Result SaveArc(const ObjectRecord& record, double radiusY);
    void AddCurve(std::vector<WT_Logical_Point>& line, Points curve) const;
    WT_Result SaveOutline(const Outline& outline, const ObjectRecord& record);
    WT_Result SaveObjectOutline(const ObjectRecord& record);
    WT_Result SaveText(const ObjectRecord& record);

    int32_t NearestDefaultColorIndex(RastiqColor color);
    void SetSaveColor(RastiqColor color);
    void SetSavePen(const Pen& pen, bool forPoint = false);
    bool FillIsVisible(const ObjectRecord& record) const;

    int32_t Length(double length) const { return DWFCore::trunc_i32(length * m_scale + 0.5); }
    WT_Logical_Point Position(const Point3& point) const {
        return {Length(point.x - m_origin.x), Length(point.y - m_origin.y)};
    }
    // With `closed` the first point comes again at the end, and a lone point always comes once more.
    Line Positions(Points points, bool closed);
    // Serializes an object of the factory, and gives it back.
    template <class Object>
    WT_Result Write(Object* object);

    Vector& m_vector;
    const Point3 m_origin;
    const double m_scale;
    const RastiqColor m_background;
    WT_File& m_file;
    WT_Class_Factory& m_factory;
    const WT_Color_Map m_colors;
    const std::unique_ptr<RastiqPalette, void (*)(RastiqPalette*)> m_palette;
    std::map<RastiqColor, int32_t> m_colorIndexes;
    ReusedBuffer<WT_Logical_Point> m_points;
    size_t m_pointsSinceFlush = 0;
    bool m_roundEnds = false;
};

}  // namespace dwffilter
