#pragma once

#include "dwf/duzizu/object.h"

// The width of the lines that follow, in logical units.
class WT_Line_Weight : public WT_Value_Attribute<WT_Line_Weight, int32_t> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "\x17", .tokens = {"(LineWeight"}};

    using WT_Value_Attribute::WT_Value_Attribute;

    int32_t weight() const { return m_value; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};
