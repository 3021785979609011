#pragma once

// Attributes that are one size, choice or pattern. Each class serves several opcodes, which say what it is for.

#include "dwf/w3dtk/coding/handler.h"

// Edge_Weight, Line_Weight, Marker_Size and Text_Spacing.
class TK_Size : public w3d::Handler<TK_Size> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};
    static constexpr uint8_t default_units = 6;

    explicit TK_Size(uint8_t opcode) : Handler(opcode) {}

    // A stream's minus sign announces the units. So a negative size is refused, and in binary 0 has the default units.
    float size = 0;
    uint8_t units = default_units;

protected:
    void fields(w3d::Coder& io) override;
};

// Face_Pattern, Handedness, Text_Alignment, Window_Frame and Window_Pattern.
class TK_Enumerated : public w3d::Handler<TK_Enumerated> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    explicit TK_Enumerated(uint8_t opcode) : Handler(opcode) {}

    int8_t index = 0;

protected:
    void fields(w3d::Coder& io) override { io.field("Index", index); }
};

// For an opcode of the caller's choice; a new toolkit has none.
class TK_Linear_Pattern : public w3d::Handler<TK_Linear_Pattern> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    explicit TK_Linear_Pattern(uint8_t opcode) : Handler(opcode) {}

    uint16_t pattern = 0;

protected:
    void fields(w3d::Coder& io) override { io.field("Pattern", pattern); }
};

// Edge_Pattern, Line_Pattern and Marker_Symbol: a built-in one, or the name of a line style or glyph.
class TK_Named : public w3d::Handler<TK_Named> {
public:
    static constexpr w3d::Traits traits{.since = 1160};
    static constexpr uint8_t by_name = 255;

    explicit TK_Named(uint8_t opcode) : Handler(opcode) {}

    uint8_t index = 0;
    std::string name;  // goes before `index`

protected:
    void fields(w3d::Coder& io) override;
};
