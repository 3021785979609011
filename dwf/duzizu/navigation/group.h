#pragma once

// Groups, which streams below version 6.00 have in place of object nodes. Reading one selects an object node in the
// current rendition, whatever the action does. Writing one into a later stream is a `Usage_Error`.

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/object.h"

// Selects the node of its name; a new one when the file has none.
class WT_Group_Begin : public WT_Class<WT_Group_Begin> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(GroupBegin"}};

    WT_Group_Begin() = default;
    explicit WT_Group_Begin(const WT_Counted_String& name) : m_name(name) {}

    const WT_Counted_String& name() const { return m_name; }

    WT_Result read_operands(const WT_Opcode& opcode, WT_File& file) override;
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Counted_String m_name;
};

// Selects node 0.
class WT_Group_End : public WT_Class<WT_Group_End> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(GroupEnd"}};

    WT_Result read_operands(const WT_Opcode& opcode, WT_File& file) override;
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};
