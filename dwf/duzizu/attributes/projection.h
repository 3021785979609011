#pragma once

#include "dwf/duzizu/object.h"

// How the drawing is fitted into its window.
class WT_Projection : public WT_Value_Attribute<WT_Projection, int32_t> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Projection"}};

    enum Mode : int32_t { Normal, Stretch, Chop };

    using WT_Value_Attribute::WT_Value_Attribute;

    int32_t projection() const { return m_value; }

    // A projection that is read does not enter the rendition.
    static WT_Result default_callback(WT_Projection&, WT_File&) { return WT_Result::Success; }

    // `Internal_Error` for a value that is no `Mode`.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};
