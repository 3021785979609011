#pragma once

// How closed shapes are painted. The two attributes exclude each other: any fill opcode ends delineation, and
// delineation turns the fill off. The current rendition follows that in a file that is read and in one that is written.

#include "dwf/duzizu/object.h"

// Whether the shapes that follow are filled. A reader tells polygons from polylines by it.
class WT_Fill : public WT_Value_Attribute<WT_Fill, bool> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "Ff"};

    using WT_Value_Attribute::WT_Value_Attribute;

    bool fill() const { return m_value; }

    static WT_Result default_callback(const WT_Fill& fill, WT_File& file);
    // Also makes this the file's current fill, on which the meaning of the next drawable depends.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};

// Whether the shapes that follow are delineated. The opcode means "on"; there is none for "off".
class WT_Delineate : public WT_Value_Attribute<WT_Delineate, bool> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Delineate"}, .numbers = {0x017C}};

    using WT_Value_Attribute::WT_Value_Attribute;

    bool delineate() const { return m_value; }

    static WT_Result default_callback(const WT_Delineate& delineate, WT_File& file);
    // Ends a delineation in force by a fill opcode.
    WT_Result sync(WT_File& file) const override;
    // Writes nothing when off. `Usage_Error` for a target version below 601, on or off.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};
