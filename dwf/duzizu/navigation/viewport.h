#pragma once

#include <optional>

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/drawables/contour_set.h"
#include "dwf/duzizu/info/units.h"
#include "dwf/duzizu/object.h"

// The units inside a viewport's operand.
class WT_Viewport_Option_Viewport_Units : public WT_Option {
public:
    WT_Units units;

    bool operator==(const WT_Viewport_Option_Viewport_Units& other) const { return units == other.units; }

    using WT_Option::read_operands;
    using WT_Option::serialize;
    WT_ID class_id() const override { return Viewport_Option_Viewport_Units_ID; }
    WT_Result read_operands(WT_Object& parent, const WT_Option_Opcode& opcode, WT_File& file) override;
    WT_Result serialize(const WT_Object& parent, WT_File& file) const override;
};

// The region that the following drawables are clipped to. One without a contour clips nothing, and neither its name nor
// its units are written. One without units of its own leaves those of the viewport before it in force.
class WT_Viewport : public WT_Attribute_Of<WT_Viewport> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Viewport"}};

    WT_Viewport() = default;
    // One contour through a copy of the points.
    WT_Viewport(WT_File& file, const WT_Counted_String& name, int32_t count, const WT_Logical_Point* points);
    // Without `copy` the contour's arrays are borrowed.
    WT_Viewport(WT_File& file, const WT_Counted_String& name, const WT_Contour_Set& contour, bool copy);
    WT_Viewport(const WT_Viewport&) = default;
    WT_Viewport& operator=(const WT_Viewport& other);

    const WT_Counted_String& name() const { return m_name; }
    const WT_Contour_Set* contour() const { return m_contour ? &*m_contour : nullptr; }
    const WT_Units& units() const { return m_option.units; }
    bool has_units() const { return m_has_units; }
    int32_t incarnation() const { return m_incarnation; }

    void set_name(const WT_Counted_String& name);
    // Null for no contour.
    WT_Result set(const WT_Contour_Set* contour, bool copy = true);
    void set_units(const WT_Units& units);

    bool equals(const WT_Viewport& other) const;
    WT_Result serialize(WT_File& file) const override;
    WT_Result sync(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Result read_contour(WT_File& file);
    WT_Result read_option(const WT_Option_Opcode& option, WT_File& file);
    WT_Result write_contour(WT_File& file) const;
    WT_Result write_changed_units(WT_File& file) const;

    int32_t m_incarnation = -1;
    WT_Counted_String m_name;
    std::optional<WT_Contour_Set> m_contour;
    WT_Viewport_Option_Viewport_Units m_option;
    bool m_has_units = false;
};
