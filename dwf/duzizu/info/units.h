#pragma once

#include <optional>

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/matrix.h"
#include "dwf/duzizu/object.h"

// How the coordinates of the application that made a drawing map to logical ones, and what their unit is called.
// Not thread-safe, even for reading.
class WT_Units : public WT_Class<WT_Units> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Units"}};
    static constexpr uint32_t pending_bit = 0x400;

    WT_Units() = default;
    WT_Units(const WT_Matrix& transform, const WT_Counted_String& label) : m_transform(transform), m_label(label) {}

    // From application to logical coordinates.
    const WT_Matrix& matrix() const { return m_transform; }
    // Its adjugate: the inverse, but for a factor that the division by w takes out.
    const WT_Matrix& inverse_matrix() const;
    void set_transform(const WT_Matrix& transform);
    const WT_Counted_String& label() const { return m_label; }
    void set_units(const WT_Counted_String& label) { m_label = label; }
    void set_units(int32_t length, const char16_t* label) { m_label.set(length, label); }

    WT_Point_Double transform(const WT_Point_Double& point) const;
    // Truncates toward zero.
    WT_Logical_Point transform_to_logical(const WT_Point_Double& point) const;
    WT_Point_Double inverse_transform(const WT_Point_Double& point) const;
    WT_Point_Double transform_from_logical(WT_Logical_Point point) const;

    bool operator==(const WT_Units& other) const {
        return m_label == other.m_label && m_transform == other.m_transform;
    }

    // `Usage_Error` for a matrix that is not finite.
    WT_Result serialize(WT_File& file) const override;
    static WT_Result default_callback(WT_Units& units, WT_File& file);

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Matrix m_transform;
    mutable std::optional<WT_Matrix> m_inverse;
    WT_Counted_String m_label;
};
