#pragma once

// Ellipses, circles and arcs of both. Angles are in 65,536ths of a full turn, counter-clockwise.

#include "dwf/duzizu/object.h"

// The point at angle θ is centre + (major cos θ, minor sin θ), turned about the centre by the tilt.
class WT_Ellipse : public WT_Drawable {
public:
    static constexpr uint32_t full_turn = 65'536;

    WT_Ellipse() = default;
    // An end that is not above the start lies in the next turn; so equal angles give the whole ellipse.
    WT_Ellipse(const WT_Logical_Point& centre, int32_t major, int32_t minor, uint16_t start = 0, uint16_t end = 0,
               uint16_t tilt = 0)
        : m_shape{centre, major, minor, start, end > start ? end : end + full_turn, tilt} {}
    WT_Ellipse(int32_t x, int32_t y, int32_t major, int32_t minor, uint16_t start = 0, uint16_t end = 0,
               uint16_t tilt = 0)
        : WT_Ellipse({x, y}, major, minor, start, end, tilt) {}

    WT_Logical_Point centre() const { return m_shape.centre; }
    // The radius along the ellipse's own x axis, and along its own y axis. Either may be the greater.
    int32_t major() const { return m_shape.major; }
    int32_t minor() const { return m_shape.minor; }
    uint16_t start() const { return m_shape.start; }
    // Above the start, except that streams up to version 30 give whole ellipses an end equal to it.
    uint32_t end() const { return m_shape.end; }
    uint16_t tilt() const { return m_shape.tilt; }

    void set_centre(WT_Logical_Point centre) { edit().centre = centre; }
    void set_major(int32_t major) { edit().major = major; }
    void set_minor(int32_t minor) { edit().minor = minor; }
    void set_start(uint16_t start) { edit().start = start; }
    void set_end(uint32_t end) { edit().end = end; }
    void set_tilt(uint16_t tilt) { edit().tilt = tilt; }

    // Does nothing when it has been done already.
    void transform(const WT_Transform& transform) { edit().transform(transform); }

    void update_bounds(WT_File* file) override;
    // Whether `angle`, give or take whole turns, lies between the two others. All are in radians.
    static bool angle_in_range(double angle, double from, double to);

protected:
    static constexpr WT_Opcodes opcodes_when(WT_Opcodes::Condition when) {
        return {.bytes = "\022ERer\222", .tokens = {"(Circle", "(Ellipse"}, .when = when};
    }

    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
    using WT_Drawable::serialize;
    // Turns the fill on or off as needed. Up to version 30 an arc of a single step has no form: `Usage_Error`.
    WT_Result serialize(WT_File& file, bool filled) const;

private:
    struct Shape {
        WT_Logical_Point centre;
        int32_t major = 0, minor = 0;
        uint16_t start = 0;
        uint32_t end = full_turn;
        uint16_t tilt = 0;
        bool transformed = false;

        void transform(const WT_Transform& transform);
        WT_Result read_steps(uint8_t opcode, WT_File& file);
        WT_Result read_text(const WT_Opcode& opcode, WT_File& file);
        WT_Result write_steps(WT_File& file) const;
        WT_Result write_text(WT_File& file) const;
    };

    Shape& edit() {
        bounds_set = false;
        return m_shape;
    }

    Shape m_shape;
};

class WT_Filled_Ellipse : public WT_Class<WT_Filled_Ellipse, WT_Ellipse> {
public:
    static constexpr WT_Opcodes opcodes = opcodes_when(WT_Opcodes::Fill_On);

    using WT_Class::WT_Class;

    WT_Result serialize(WT_File& file) const override { return WT_Ellipse::serialize(file, true); }
};

class WT_Outline_Ellipse : public WT_Class<WT_Outline_Ellipse, WT_Ellipse> {
public:
    static constexpr WT_Opcodes opcodes = opcodes_when(WT_Opcodes::Fill_Off);

    using WT_Class::WT_Class;

    WT_Result serialize(WT_File& file) const override { return WT_Ellipse::serialize(file, false); }
};
