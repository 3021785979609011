#pragma once

#include <memory>
#include <vector>

#include "dwf/duzizu/object.h"

// A hatch of the application's own that shapes are filled with. Copies share the definitions, and may be destroyed on
// different threads. Hatches are equal only when they hold the very same definitions, not just equal ones.
class WT_User_Hatch_Pattern : public WT_Attribute_Of<WT_User_Hatch_Pattern> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(UserHatchPattern"}, .numbers = {0x0180}};

    // One family of parallel lines. The binary form keeps its numbers in single precision, and to 1 / 65,536.
    struct Hatch_Pattern {
        double x = 0, y = 0, angle = 0, spacing = 0;
        double skew = 0;             // the text form carries it only together with dashes
        std::vector<double> dashes;  // dashes and gaps in turn

        // Copies the dashes; a null pointer is none.
        static std::shared_ptr<const Hatch_Pattern> Construct(double x, double y, double angle, double spacing,
                                                              double skew = 0, uint32_t dash_count = 0,
                                                              const double* dashes = nullptr);
        bool operator==(const Hatch_Pattern&) const = default;
    };
    using Shared_Pattern = std::shared_ptr<const Hatch_Pattern>;

    WT_User_Hatch_Pattern() = default;
    explicit WT_User_Hatch_Pattern(int16_t id, uint16_t x_size = 0, uint16_t y_size = 0)
        : m_id(id), m_x_size(x_size), m_y_size(y_size) {}

    int16_t pattern_id() const { return m_id; }
    void set_pattern_id(int16_t id) { m_id = id; }
    // The opcode carries the sizes only together with definitions.
    uint16_t x_size() const { return m_x_size; }
    uint16_t y_size() const { return m_y_size; }
    void set_size(uint16_t x_size, uint16_t y_size) { std::tie(m_x_size, m_y_size) = std::tie(x_size, y_size); }

    // The new number of definitions; -1, and no change, for null, for one that is held already, or beyond 65,535.
    int32_t add_pattern(Shared_Pattern pattern);
    // Null past the last one.
    Shared_Pattern pattern(size_t index) const { return index < m_patterns.size() ? m_patterns[index] : nullptr; }
    const std::vector<Shared_Pattern>& patterns() const { return m_patterns; }
    auto fields() const { return std::tie(m_id, m_x_size, m_y_size, m_patterns); }

    // As text, in a binary stream too, when a number is 32,768 or more in size.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Result write_binary_operand(WT_File& file) const;
    WT_Result write_text_form(WT_File& file) const;

    int16_t m_id = -1;
    uint16_t m_x_size = 0, m_y_size = 0;
    std::vector<Shared_Pattern> m_patterns;
};
