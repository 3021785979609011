#pragma once

// Where the texts that follow stand against their insertion points, and what is painted behind them.
//
// All three classes take a value or a word that they do not know as their default. Their `string_to_enum` looks only
// at how the text begins ("Centered" is `Center`) and always answers true.

#include <string_view>

#include "dwf/duzizu/object.h"

class WT_Text_HAlign : public WT_Value_Attribute<WT_Text_HAlign, int32_t> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(TextHAlign"}, .numbers = {0x0173}};

    enum Alignment : int32_t { Left, Center, Right };

    using WT_Value_Attribute::WT_Value_Attribute;

    int32_t alignment() const { return m_value; }

    static std::string_view enum_to_string(int32_t alignment);
    static bool string_to_enum(std::string_view text, int32_t& alignment);

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};

// Which line of the text passes through the insertion point.
class WT_Text_VAlign : public WT_Value_Attribute<WT_Text_VAlign, int32_t> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(TextVAlign"}, .numbers = {0x0175}};

    enum Alignment : int32_t { Descentline, Baseline, Halfline, Capline, Ascentline };

    WT_Text_VAlign(int32_t alignment = Baseline) : WT_Value_Attribute(alignment) {}

    int32_t alignment() const { return m_value; }
    // How far the baseline lies above the insertion point, for a font that reaches so far above and below it.
    double baseline_rise(double ascent, double descent) const;

    static std::string_view enum_to_string(int32_t alignment);
    static bool string_to_enum(std::string_view text, int32_t& alignment);

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};

class WT_Text_Background : public WT_Attribute_Of<WT_Text_Background> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(TextBackground"}, .numbers = {0x0177}};

    enum Mode : int32_t { None, Ghosted, Solid };

    WT_Text_Background() = default;
    WT_Text_Background(int32_t background, int32_t offset) : m_background(background), m_offset(offset) {}

    int32_t background() const { return m_background; }
    void set_background(int32_t background) { m_background = background; }
    int32_t offset() const { return m_offset; }
    void set_offset(int32_t offset) { m_offset = offset; }
    auto fields() const { return std::tie(m_background, m_offset); }

    static std::string_view enum_to_string(int32_t background);
    static bool string_to_enum(std::string_view text, int32_t& background);

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    int32_t m_background = None;
    int32_t m_offset = 0;
};
