#pragma once

#include "dwf/duzizu/drawables/point_drawable.h"

// A filled strip: every three points in a row are a triangle. Neighbours that share an end edge are written as one.
class WT_Polytriangle : public WT_Point_Drawable<WT_Polytriangle> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "Tt\x14"};

    using WT_Point_Drawable::WT_Point_Drawable;

    // Fewer than three points write nothing.
    WT_Result serialize(WT_File& file) const override;
    WT_Result defer(WT_File& file) const override { return defer_copy(file); }
    WT_Result flush_deferred(WT_File& file) const override { return write_list(file); }
    bool merge(const WT_Drawable& other) override;

private:
    bool join_strip(std::span<const WT_Logical_Point> strip);
    bool join_triangle(std::span<const WT_Logical_Point> triangle);
};
