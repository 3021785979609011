#pragma once

// The eleven fields of a `WT_Font`. Each has `value()` and `set()`, and starts as in the font of a new stream.

#include "dwf/duzizu/attributes/option_set.h"

struct WT_Font_Style {
    bool bold = false, italic = false, underlined = false;

    // As the byte of the binary form.
    uint8_t bits() const { return bold | italic << 1 | underlined << 2; }
    static WT_Font_Style from_bits(uint8_t bits) { return {bool(bits & 1), bool(bits & 2), bool(bits & 4)}; }

    friend bool operator==(WT_Font_Style, WT_Font_Style) = default;
};

namespace w2d {

template <class Value>
class Font_Option : public Value_Option<Value> {
public:
    using WT_Option::read_operands;
    using WT_Option::serialize;

    WT_Object::WT_ID class_id() const override { return m_id; }
    // The text form behind an extended ASCII opcode, else the bare binary value.
    WT_Result read_operands(WT_Object& font, const WT_Option_Opcode& opcode, WT_File& file) override;
    WT_Result serialize(const WT_Object& font, WT_File& file) const override;

protected:
    // The bits of a font's mask are in the order of the class ids.
    Font_Option(WT_Object::WT_ID id, const char* token, Value value)
        : Value_Option<Value>(token, 1 << (id - WT_Object::Font_Option_Font_Name_ID), std::move(value)), m_id(id) {}

private:
    WT_Object::WT_ID m_id;
};

}  // namespace w2d

class WT_Font_Option_Font_Name : public w2d::Font_Option<WT_Counted_String> {
public:
    WT_Font_Option_Font_Name(const WT_Counted_String& name = "Arial")
        : Font_Option(Font_Option_Font_Name_ID, "(Name", name) {}
};

// A Windows character set: 0 is ANSI, 1 the default.
class WT_Font_Option_Charset : public w2d::Font_Option<uint8_t> {
public:
    // The bytes of a text are the symbols' own numbers, and belong to no code page.
    static constexpr uint8_t symbol = 2;

    WT_Font_Option_Charset(uint8_t charset = 1) : Font_Option(Font_Option_Charset_ID, "(Charset", charset) {}
};

// 0 default, 1 fixed, 2 variable.
class WT_Font_Option_Pitch : public w2d::Font_Option<uint8_t> {
public:
    WT_Font_Option_Pitch(uint8_t pitch = 2) : Font_Option(Font_Option_Pitch_ID, "(Pitch", pitch) {}
};

// 0 unknown, 16 roman, 32 swiss, 48 modern, 64 script, 80 decorative.
class WT_Font_Option_Family : public w2d::Font_Option<uint8_t> {
public:
    WT_Font_Option_Family(uint8_t family = 16) : Font_Option(Font_Option_Family_ID, "(Family", family) {}
};

class WT_Font_Option_Style : public w2d::Font_Option<WT_Font_Style> {
public:
    WT_Font_Option_Style(WT_Font_Style style = {}) : Font_Option(Font_Option_Style_ID, "(Style", style) {}
    WT_Font_Option_Style(bool bold, bool italic, bool underlined)
        : WT_Font_Option_Style(WT_Font_Style{bold, italic, underlined}) {}
};

// In logical units. It follows the y scale of the file's transform, and is written without its sign.
class WT_Font_Option_Height : public w2d::Font_Option<int32_t> {
public:
    WT_Font_Option_Height(int32_t height = 1000) : Font_Option(Font_Option_Height_ID, "(Height", height) {}
};

// 65,536 to a full turn. It follows the rotation of the file's transform when it is written.
class WT_Font_Option_Rotation : public w2d::Font_Option<uint16_t> {
public:
    WT_Font_Option_Rotation(uint16_t angle = 0) : Font_Option(Font_Option_Rotation_ID, "(Rotation", angle) {}
};

// 1024 is a factor of one, here and in the spacing.
class WT_Font_Option_Width_Scale : public w2d::Font_Option<uint16_t> {
public:
    WT_Font_Option_Width_Scale(uint16_t scale = 1024) : Font_Option(Font_Option_Width_Scale_ID, "(Widthscale", scale) {}
};

class WT_Font_Option_Spacing : public w2d::Font_Option<uint16_t> {
public:
    WT_Font_Option_Spacing(uint16_t spacing = 1024) : Font_Option(Font_Option_Spacing_ID, "(Spacing", spacing) {}
};

class WT_Font_Option_Oblique : public w2d::Font_Option<uint16_t> {
public:
    WT_Font_Option_Oblique(uint16_t angle = 0) : Font_Option(Font_Option_Oblique_ID, "(Oblique", angle) {}
};

class WT_Font_Option_Flags : public w2d::Font_Option<uint32_t> {
public:
    WT_Font_Option_Flags(uint32_t flags = 0) : Font_Option(Font_Option_Flags_ID, "(Flags", flags) {}
};
