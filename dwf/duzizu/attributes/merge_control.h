#pragma once

#include "dwf/duzizu/object.h"

// How lines combine where they overlap.
class WT_Merge_Control : public WT_Value_Attribute<WT_Merge_Control, int32_t> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(LinesOverwrite"}};

    enum Mode : int32_t { Opaque = 309, Merge, Transparent };

    // Any other mode is written without a name, and reads back as `Opaque`.
    WT_Merge_Control(int32_t mode = Opaque) : WT_Value_Attribute(mode) {}

    int32_t merge_control() const { return m_value; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};
