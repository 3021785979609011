#pragma once

// The drawables that are a list of points and nothing else.

#include "dwf/duzizu/drawables/point_drawable.h"

// An open line through the points. Neighbours that share an end point are written as one.
class WT_Polyline : public WT_Point_Drawable<WT_Polyline> {
public:
    // The last three are a segment: two points and no count. They mean a polyline whatever the fill is.
    static constexpr WT_Opcodes opcodes{.bytes = "Pp\x10Ll\x0C", .when = WT_Opcodes::Fill_Off};

    using WT_Point_Drawable::WT_Point_Drawable;

    // Turns the wanted fill off.
    WT_Result serialize(WT_File& file) const override;
    WT_Result defer(WT_File& file) const override { return defer_copy(file); }
    WT_Result flush_deferred(WT_File& file) const override;
    bool merge(const WT_Drawable& other) override;

private:
    friend WT_Point_Drawable;
    WT_Result read_other_form(const WT_Opcode& opcode, WT_File& file);
};

// The filled area within the points.
class WT_Polygon : public WT_Point_Drawable<WT_Polygon> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "Pp\x10", .when = WT_Opcodes::Fill_On};

    using WT_Point_Drawable::WT_Point_Drawable;

    // Whether it is filled wherever the outline runs round it, and not only where it does so an odd number of times.
    // Only pages of other programs ask for that; it is never written.
    bool is_winding() const { return m_is_winding; }
    void set_winding(bool is_winding) { m_is_winding = is_winding; }

    // Turns the fill on.
    WT_Result serialize(WT_File& file) const override;

private:
    bool m_is_winding = false;
};

// The current marker at each point.
class WT_Polymarker : public WT_Point_Drawable<WT_Polymarker> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "Mm\x8D", .when = WT_Opcodes::With_Markers};

    using WT_Point_Drawable::WT_Point_Drawable;

    // Streams with macros have no markers: there each point becomes a segment of no length.
    WT_Result serialize(WT_File& file) const override;
    WT_Result defer(WT_File& file) const override { return defer_copy(file); }
    WT_Result flush_deferred(WT_File& file) const override;
    bool merge(const WT_Drawable& other) override { return append_all(other); }
};
