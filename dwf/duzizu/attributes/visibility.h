#pragma once

#include "dwf/duzizu/object.h"

// Whether the drawables that follow are shown at all.
class WT_Visibility : public WT_Value_Attribute<WT_Visibility, bool, true> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "Vv"};

    using WT_Value_Attribute::WT_Value_Attribute;

    bool visible() const { return m_value; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};
