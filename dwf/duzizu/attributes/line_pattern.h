#pragma once

#include "dwf/duzizu/object.h"

// One of the predefined dash patterns, by number; what it looks like is the painter's affair.
// Its opcode ends any `WT_Dash_Pattern` in force.
class WT_Line_Pattern : public WT_Value_Attribute<WT_Line_Pattern, int32_t> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "\xCC", .tokens = {"(LinePattern"}};

    // The numbers from 1 to 35 have names. Others are kept by the binary form only; as text they become `Solid`.
    static constexpr int32_t Solid = 1;

    WT_Line_Pattern(int32_t id = Solid) : WT_Value_Attribute(id) {}

    int32_t pattern_id() const { return m_value; }

    static WT_Result default_callback(const WT_Line_Pattern& pattern, WT_File& file);
    // A single-byte opcode of another class is `Corrupt_Data`.
    WT_Result read_operands(const WT_Opcode& opcode, WT_File& file) override;
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};
