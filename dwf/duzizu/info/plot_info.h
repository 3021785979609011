#pragma once

// What a stream says about putting its drawing on paper.

#include <array>
#include <optional>

#include "dwf/duzizu/matrix.h"
#include "dwf/duzizu/object.h"

// The sheet. It is written only by its own `serialize`, never by synchronisation.
class WT_Plot_Info : public WT_Class<WT_Plot_Info> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(PlotInfo"}};
    enum WT_Plot_Units : int32_t { Millimeters, Inches };

    WT_Plot_Units units = Inches;  // of all lengths here
    double paper_width = 8.5;
    double paper_height = 11;
    WT_Point_Double lower_left{0.25, 0.25};  // the printable area
    WT_Point_Double upper_right{8.25, 10.75};
    WT_Matrix2D paper_transform;
    bool shown = false;
    int32_t rotation = 0;  // in degrees, as read; what is written is the rotation of the file's transform

    // A drawable that is held back stays so. `Usage_Error` for a number that is not finite.
    WT_Result serialize(WT_File& file) const override;
    // Stores a copy in the current rendition. Under `WT_File_Options::old_creator_fixups` that copy is corrected.
    static WT_Result default_callback(WT_Plot_Info& info, WT_File& file);

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};

// Whether the drawing is optimised for plotting.
class WT_Plot_Optimized : public WT_Value_Attribute<WT_Plot_Optimized, bool> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(PlotOptimized"}};

    using WT_Value_Attribute::WT_Value_Attribute;

    bool get() const { return m_value; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};

// Four points around all that is drawn. Streams from version 6.00 have no form for it: `serialize` then answers
// `Usage_Error`, and `sync` writes nothing.
class WT_Inked_Area : public WT_Attribute_Of<WT_Inked_Area> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(InkedArea"}};

    WT_Inked_Area() = default;
    explicit WT_Inked_Area(const WT_Logical_Point* bounds) { set(bounds); }

    // Four points, or null for none.
    const WT_Logical_Point* bounds() const { return m_bounds ? m_bounds->data() : nullptr; }
    WT_Result set(const WT_Logical_Point* bounds);

    void transform(const WT_Transform& transform);
    // Both move the file's last point.
    void to_relative(WT_File& file);
    void to_absolute(WT_File& file);

    auto fields() const { return std::tie(m_bounds); }
    WT_Result serialize(WT_File& file) const override;
    WT_Result sync(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    std::span<WT_Logical_Point> points();

    std::optional<std::array<WT_Logical_Point, 4>> m_bounds;
};
