#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "dwf/duzizu/drawables/point_set.h"
#include "dwf/duzizu/held_array.h"

// Closed outlines that are filled together, such as a region with holes. The points of all of them stand in one array.
class WT_Contour_Set : public WT_Class<WT_Contour_Set, WT_Drawable> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "\x0Bk", .tokens = {"(Contour"}};

    WT_Contour_Set() = default;
    // As `set`, whose failure is thrown.
    WT_Contour_Set(WT_File& file, int32_t contour_count, const int32_t* counts, int32_t point_count,
                   const WT_Logical_Point* points, bool copy);
    // One contour through a copy of the points.
    WT_Contour_Set(WT_File& file, int32_t point_count, const WT_Logical_Point* points);
    // Without `copy` the arrays of `other` are borrowed.
    WT_Contour_Set(const WT_Contour_Set& other, bool copy);
    virtual std::unique_ptr<WT_Contour_Set> copy(bool copy_arrays) const;

    // Without `copy` both arrays are borrowed. `Usage_Error` unless the counts add up to `point_count`.
    WT_Result set(int32_t incarnation, int32_t contour_count, const int32_t* counts, int32_t point_count,
                  const WT_Logical_Point* points, bool copy);

    int32_t contour_count() const { return m_counts.size(); }
    int32_t total_points() const { return m_points.count(); }
    // How many points each contour has.
    std::span<const int32_t> counts() const { return m_counts.view(); }
    std::span<const WT_Logical_Point> points() const { return m_points.points(); }
    int32_t incarnation() const { return m_incarnation; }

    // Each does nothing when it has been done already.
    void transform(const WT_Transform& transform);
    virtual void relativize(WT_File& file);
    virtual void de_relativize(WT_File& file);

    bool operator==(const WT_Contour_Set& other) const;

    // A set without points writes nothing.
    WT_Result serialize(WT_File& file) const override { return serialize(file, false); }
    // `embedded` is for a set inside another opcode: nothing is synchronised before it.
    WT_Result serialize(WT_File& file, bool embedded) const;
    void update_bounds(WT_File* file) override { extend_bounds(points(), file); }

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
    bool resumes(const WT_Opcode& opcode) const override { return opcode.type() == WT_Opcode::Extended_ASCII; }

private:
    // The set takes counts and points only when both are there, so that they never disagree.
    struct Arriving {
        int32_t contours = -1, total = -1;  // until they are known
        std::vector<int32_t> counts;
        WT_Point_Set_Data points;

        WT_Result read_counts(WT_File& file, bool binary);
    };

    std::optional<Arriving> m_arriving;
    int32_t m_incarnation = -1;
    w2d::Held_Array<int32_t> m_counts;
    WT_Point_Set_Data m_points;
};
