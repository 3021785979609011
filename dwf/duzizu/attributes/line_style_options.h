#pragma once

// The nine options of a `WT_Line_Style`. Each has `value()` and `set()`. They have a text form only.

#include <optional>

#include "dwf/duzizu/attributes/option_set.h"

enum class WT_Line_Join : int32_t { Miter, Bevel, Round, Diamond };
enum class WT_Line_Cap : int32_t { Butt, Square, Round, Diamond };

namespace w2d {

template <class Value>
class Line_Style_Option : public Value_Option<Value> {
public:
    using WT_Option::read_operands;
    using WT_Option::serialize;

    WT_Result read_operands(WT_Object& parent, const WT_Option_Opcode& opcode, WT_File& file) override;
    // Nothing is written for a join or a cap that has no name (`Internal_Error`), nor for a scale that is not finite
    // (`Usage_Error`).
    WT_Result serialize(const WT_Object& parent, WT_File& file) const override;

protected:
    using Value_Option<Value>::Value_Option;
};

}  // namespace w2d

class WT_Line_Style_Option_Adapt_Patterns : public w2d::Line_Style_Option<bool> {
public:
    WT_Line_Style_Option_Adapt_Patterns(bool adapt = false) : Line_Style_Option("(AdaptPatterns", 0x001, adapt) {}
};

// Fill patterns have this option too, under a token of their own.
class WT_Fill_Pattern_Scale : public w2d::Line_Style_Option<double> {
public:
    static constexpr std::string_view fill_token = "(FillPatternScale";

    WT_Fill_Pattern_Scale(double scale = 0) : Line_Style_Option("(LinePatternScale", 0x100, scale) {}

    // For both classes of fill pattern, whose scale may be absent.
    static WT_Result read_into(std::optional<double>& scale, WT_Object& pattern, const WT_Option_Opcode& opcode,
                               WT_File& file);
    // Writes what has to precede the pattern's opcode, and appends to `text` what the scale adds to its operand.
    static WT_Result prepare(std::optional<double> scale, const WT_Object& pattern, WT_File& file, std::string& text);
};

class WT_Line_Style_Option_Line_Join : public w2d::Line_Style_Option<WT_Line_Join> {
public:
    WT_Line_Style_Option_Line_Join(WT_Line_Join join = WT_Line_Join::Miter)
        : Line_Style_Option("(LineJoin", 0x010, join) {}
};

class WT_Line_Style_Option_Dash_Start_Cap : public w2d::Line_Style_Option<WT_Line_Cap> {
public:
    WT_Line_Style_Option_Dash_Start_Cap(WT_Line_Cap cap = WT_Line_Cap::Butt)
        : Line_Style_Option("(DashStartCap", 0x004, cap) {}
};

class WT_Line_Style_Option_Dash_End_Cap : public w2d::Line_Style_Option<WT_Line_Cap> {
public:
    WT_Line_Style_Option_Dash_End_Cap(WT_Line_Cap cap = WT_Line_Cap::Butt)
        : Line_Style_Option("(DashEndCap", 0x002, cap) {}
};

class WT_Line_Style_Option_Line_Start_Cap : public w2d::Line_Style_Option<WT_Line_Cap> {
public:
    WT_Line_Style_Option_Line_Start_Cap(WT_Line_Cap cap = WT_Line_Cap::Butt)
        : Line_Style_Option("(LineStartCap", 0x020, cap) {}
};

class WT_Line_Style_Option_Line_End_Cap : public w2d::Line_Style_Option<WT_Line_Cap> {
public:
    WT_Line_Style_Option_Line_End_Cap(WT_Line_Cap cap = WT_Line_Cap::Butt)
        : Line_Style_Option("(LineEndCap", 0x008, cap) {}
};

class WT_Line_Style_Option_Miter_Angle : public w2d::Line_Style_Option<uint16_t> {
public:
    WT_Line_Style_Option_Miter_Angle(uint16_t angle = 10) : Line_Style_Option("(MiterAngle", 0x040, angle) {}
};

class WT_Line_Style_Option_Miter_Length : public w2d::Line_Style_Option<uint16_t> {
public:
    WT_Line_Style_Option_Miter_Length(uint16_t length = 6) : Line_Style_Option("(MiterLength", 0x080, length) {}
};
