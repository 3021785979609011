#pragma once

// What a `WT_Text` may carry beside its position and its string. An option reads its text form behind an extended
// ASCII opcode and else its binary form, and writes the form that the file allows. The text form of an empty one is
// nothing.

#include <span>
#include <vector>

#include "dwf/duzizu/object.h"

class WT_Text_Option_Opcode : public WT_Option_Opcode {
public:
    enum { Unknown_Option, Overscore_Option, Underscore_Option, Bounds_Option, Char_Pos_Option };

    int option_id_from_token() const override;
};

namespace w2d {

// Up to 65,535 numbers of 16 bits.
class Text_List_Option : public WT_Option {
public:
    using WT_Option::read_operands;
    using WT_Option::serialize;

    // Both copy. `Usage_Error` for a range that is too long.
    WT_Result set(uint16_t count, const uint16_t* values) { return set(values, values ? values + count : nullptr); }
    WT_Result set(const uint16_t* first, const uint16_t* last);

    uint16_t count() const { return static_cast<uint16_t>(m_values.size()); }
    std::span<const uint16_t> values() const { return m_values; }

    // With its "(".
    virtual std::string_view token() const = 0;
    WT_Result read_operands(WT_Object& text, const WT_Option_Opcode& opcode, WT_File& file) override;
    WT_Result serialize(const WT_Object& text, WT_File& file) const override;

private:
    WT_Result read_binary_form(WT_File& file);
    WT_Result read_text_form(const WT_Opcode& opcode, WT_File& file);

    std::vector<uint16_t> m_values;
};

}  // namespace w2d

// The indexes of the characters that have a line over or under them.
class WT_Text_Option_Score_Lines : public w2d::Text_List_Option {};

class WT_Text_Option_Overscore : public WT_Text_Option_Score_Lines {
public:
    WT_ID class_id() const override { return Text_Option_Overscore_ID; }
    std::string_view token() const override { return "(Overscore"; }
};

class WT_Text_Option_Underscore : public WT_Text_Option_Score_Lines {
public:
    WT_ID class_id() const override { return Text_Option_Underscore_ID; }
    std::string_view token() const override { return "(Underscore"; }
};

// Where the characters stand. The values are carried, not interpreted.
class WT_Text_Option_Char_Pos : public w2d::Text_List_Option {
public:
    WT_ID class_id() const override { return Text_Option_Char_Pos_ID; }
    std::string_view token() const override { return "(CharPos"; }
};

// The four corners of the area that the text covers.
class WT_Text_Option_Bounds : public WT_Option {
public:
    using WT_Option::read_operands;
    using WT_Option::serialize;

    // Copies four points; null for none.
    WT_Result set(const WT_Logical_Point* points);
    // Four, or none.
    std::span<const WT_Logical_Point> points() const { return m_points; }
    // The same, but none where the baseline, which leads from the first to the second, has no length. Writers that know
    // no bounds give one point four times.
    std::span<const WT_Logical_Point> box() const;

    // It is for the text to know whether these have been done.
    virtual void transform(const WT_Transform& transform);
    virtual void relativize(WT_File& file);
    virtual void de_relativize(WT_File& file);

    WT_ID class_id() const override { return Text_Option_Bounds_ID; }
    WT_Result read_operands(WT_Object& text, const WT_Option_Opcode& opcode, WT_File& file) override;
    // There is no binary form without points: `Usage_Error`.
    WT_Result serialize(const WT_Object& text, WT_File& file) const override;

private:
    std::vector<WT_Logical_Point> m_points;
};
