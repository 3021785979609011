#pragma once

#include <memory>

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/drawables/text_options.h"

// A string at a point. How it looks is said by the rendition: its font, text alignment and text background.
class WT_Text : public WT_Class<WT_Text, WT_Drawable> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "\x18x", .tokens = {"(Text"}};

    WT_Text() = default;
    WT_Text(const WT_Logical_Point& position, const WT_Counted_String& string)
        : m_position(position), m_string(string) {}
    // `bounds` are four points, or null for none. All arrays are copied.
    WT_Text(const WT_Logical_Point& position, const WT_Counted_String& string, const WT_Logical_Point* bounds,
            uint16_t overscore_count, const uint16_t* overscore, uint16_t underscore_count, const uint16_t* underscore);

    const WT_Logical_Point& position() const { return m_position; }
    WT_Logical_Point& position() { return m_position; }
    const WT_Counted_String& string() const { return m_string; }
    WT_Counted_String& string() { return m_string; }
    const WT_Text_Option_Bounds& bound_points() const { return m_bound_points; }
    WT_Text_Option_Bounds& bound_points() { return m_bound_points; }
    const WT_Text_Option_Overscore& overscore() const { return m_overscore; }
    WT_Text_Option_Overscore& overscore() { return m_overscore; }
    const WT_Text_Option_Underscore& underscore() const { return m_underscore; }
    WT_Text_Option_Underscore& underscore() { return m_underscore; }
    const WT_Text_Option_Char_Pos& char_pos() const { return m_char_pos; }
    WT_Text_Option_Char_Pos& char_pos() { return m_char_pos; }
    // The fields of the font that an operand of an old layout held; else null.
    const WT_Font* carried_font() const { return m_carried_font.get(); }

    // Of the position and the bound points. Each does nothing when it has been done already.
    virtual void transform(const WT_Transform& transform);
    virtual void relativize(WT_File& file);
    virtual void de_relativize(WT_File& file);

    // In a binary stream too a text with score lines but no bound points goes out as text. Character positions are
    // dropped below version 600, and in the binary form without bound points.
    WT_Result serialize(WT_File& file) const override;
    // The box of the bound points. Without them, from the position up and to the right as far as the string
    // measures in the file's current font, whatever its rotation and alignment.
    void update_bounds(WT_File* file) override;

protected:
    // In a stream below version 32 the binary operands carry font fields, which go to the file's font action.
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Result read_binary_form(const WT_Opcode& opcode, WT_File& file);
    WT_Result read_text_form(const WT_Opcode& opcode, WT_File& file);
    WT_Result read_old_form(const WT_Opcode& opcode, WT_File& file);
    WT_Result read_old_bound_points(WT_File& file);
    WT_Result write(WT_File& file);
    WT_Result write_options(WT_File& file) const;

    WT_Logical_Point m_position;
    WT_Counted_String m_string;
    WT_Text_Option_Bounds m_bound_points;
    WT_Text_Option_Overscore m_overscore;
    WT_Text_Option_Underscore m_underscore;
    WT_Text_Option_Char_Pos m_char_pos;
    std::shared_ptr<const WT_Font> m_carried_font;
    bool m_transformed = false;
    bool m_relativized = false;
};
