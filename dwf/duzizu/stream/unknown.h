#pragma once

#include <span>
#include <vector>

#include "dwf/duzizu/object.h"

// An extended opcode that names no class, kept byte for byte.
class WT_Unknown : public WT_Class<WT_Unknown> {
public:
    // These belong to the format, but nothing says where their operands end: reading gives `Wrong_Opcode_Form`.
    static constexpr WT_Opcodes opcodes{.bytes = "\002Bb"};

    // The whole opcode, its brackets included.
    std::span<const uint8_t> bytes() const { return m_bytes; }
    WT_Result set(size_t length, const uint8_t* bytes);

    WT_Result read_operands(const WT_Opcode& opcode, WT_File& file) override {
        return WT_Object::read_operands(opcode, file);
    }
    // Keeps the bytes as well.
    WT_Result skip_over(const WT_Opcode& opcode, WT_File& file) override { return read_operands(opcode, file); }
    // Outside any compressed section, unless it stands in a macro or an overpost.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    std::vector<uint8_t> m_bytes;
};
