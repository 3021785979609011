#pragma once

// What is drawn at each point of a point list: a marker in streams before version 6.01, a macro from then on.
// The two generations have the same opcodes, and writing one into a stream of the other is a `Usage_Error`.

#include "dwf/duzizu/object.h"
#include "dwf/duzizu/versions.h"

class WT_Marker_Size : public WT_Value_Attribute<WT_Marker_Size, int32_t> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "Ss", .when = WT_Opcodes::With_Markers};

    using WT_Value_Attribute::WT_Value_Attribute;

    int32_t size() const { return m_value; }

    // Here it is `sync` that looks at the version, not `serialize`.
    WT_Result sync(WT_File& file) const override;
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};

class WT_Marker_Symbol : public WT_Value_Attribute<WT_Marker_Symbol, int32_t> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "G", .when = WT_Opcodes::With_Markers};

    using WT_Value_Attribute::WT_Value_Attribute;

    int32_t symbol() const { return m_value; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};

class WT_Macro_Scale : public WT_Value_Attribute<WT_Macro_Scale, int32_t> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "Ss", .when = WT_Opcodes::With_Macros};

    using WT_Value_Attribute::WT_Value_Attribute;

    int32_t scale() const { return m_value; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};

// Which `WT_Macro_Definition` is drawn.
class WT_Macro_Index : public WT_Value_Attribute<WT_Macro_Index, int32_t> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "G", .when = WT_Opcodes::With_Macros};

    using WT_Value_Attribute::WT_Value_Attribute;

    int32_t index() const { return m_value; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};
