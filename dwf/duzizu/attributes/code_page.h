#pragma once

#include "dwf/duzizu/object.h"

// The code page of the 8-bit texts that follow. A copy keeps their bytes.
class WT_Code_Page : public WT_Value_Attribute<WT_Code_Page, int32_t, 1252> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(CodePage"}};

    using WT_Value_Attribute::WT_Value_Attribute;

    int32_t code_page() const { return m_value; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};
