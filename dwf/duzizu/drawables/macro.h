#pragma once

// A macro is a small drawing that is defined once and then drawn at many points. Writing one for a target version
// below 601 is a `Usage_Error`. attributes/marker.h has the attributes that choose and scale it.

#include "dwf/duzizu/drawables/object_stream.h"
#include "dwf/duzizu/drawables/point_drawable.h"

// Its objects start with the fill off, and the fill behind the definition is the one before it. Of the objects read,
// only fills and origins reach their actions.
class WT_Macro_Definition : public WT_Class<WT_Macro_Definition, WT_Object_Stream> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Macro"}, .numbers = {0x0171}};

    WT_Macro_Definition() = default;
    WT_Macro_Definition(uint16_t index, int32_t scale_units) : m_index(index), m_scale_units(scale_units) {}

    uint16_t index() const { return m_index; }
    int32_t scale_units() const { return m_scale_units; }
    // The box around the drawables and the point 0,0.
    virtual WT_Logical_Box bounds();

    // The binary form is a `Wrong_Opcode_Form`.
    WT_Result read_operands(const WT_Opcode& opcode, WT_File& file) override;
    WT_Result accept(WT_Object& object, WT_File& file) override;
    // Calls no action.
    WT_Result process(WT_File&) override { return WT_Result::Success; }
    // Turns the wanted fill off.
    WT_Result serialize(WT_File& file) const override;

private:
    WT_Result read_head(WT_File& file) override;
    WT_Result write_head(WT_File& file) const override;

    uint16_t m_index = 0;
    int32_t m_scale_units = 1;
    bool m_fill_inside = false;  // while the reader waits for more data
};

// The current macro at each point.
class WT_Macro_Draw : public WT_Point_Drawable<WT_Macro_Draw> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "Mm\x8D", .when = WT_Opcodes::With_Macros};

    using WT_Point_Drawable::WT_Point_Drawable;
    WT_Macro_Draw() = default;
    // Always owns its points.
    WT_Macro_Draw(const WT_Macro_Draw& other) : WT_Point_Drawable(other, true) {}
    WT_Macro_Draw& operator=(const WT_Macro_Draw&) = default;

    WT_Result serialize(WT_File& file) const override;
    WT_Result defer(WT_File& file) const override { return defer_copy(file); }
    WT_Result flush_deferred(WT_File& file) const override { return write_list(file); }
    bool merge(const WT_Drawable& other) override { return append_all(other); }
};
