#pragma once

#include "dwf/duzizu/object.h"

// Sets the point that the next binary step is taken from. Its operand is binary in an ASCII stream too.
// It is of the kind `Drawable`, but no `WT_Drawable`.
class WT_Origin : public WT_Class<WT_Origin> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "O"};

    WT_Origin() = default;
    explicit WT_Origin(WT_Logical_Point origin) : m_origin(origin) {}

    WT_Logical_Point origin() const { return m_origin; }

    // Makes the origin the file's last point.
    static WT_Result default_callback(WT_Origin& origin, WT_File& file);

    WT_Result serialize(WT_File& file) const override { return serialize(file, true); }
    // Without `move_last_point`, for a caller that has worked out its steps already.
    WT_Result serialize(WT_File& file, bool move_last_point) const;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Logical_Point m_origin;
};
