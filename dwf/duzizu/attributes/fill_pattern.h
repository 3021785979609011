#pragma once

#include <optional>

#include "dwf/duzizu/object.h"

// One of the predefined patterns that shapes are filled with, and perhaps a scale for it.
class WT_Fill_Pattern : public WT_Attribute_Of<WT_Fill_Pattern> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(FillPattern"}};

    // Any other id but 0, whose name is empty, is written as `Solid`; any other name is read as that.
    enum Pattern_ID : int32_t {
        Solid = 1,
        Checkerboard,
        Crosshatch,
        Diamonds,
        Horizontal_Bars,
        Slant_Left,
        Slant_Right,
        Square_Dots,
        Vertical_Bars,
        User_Defined,
    };

    WT_Fill_Pattern(int32_t id = Solid) : m_id(id) {}
    // Keeps the scale.
    WT_Fill_Pattern& operator=(int32_t id) {
        m_id = id;
        return *this;
    }

    int32_t pattern_id() const { return m_id; }
    bool has_scale() const { return m_scale.has_value(); }
    // 0 when there is none.
    double scale() const { return m_scale.value_or(0); }
    void set_scale(std::optional<double> scale) { m_scale = scale; }
    auto fields() const { return std::tie(m_id, m_scale); }

    // Also makes this the file's current pattern.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    int32_t m_id;
    std::optional<double> m_scale;
};
