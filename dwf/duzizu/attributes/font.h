#pragma once

#include "dwf/duzizu/attributes/font_options.h"

// How the texts that follow are drawn. A font carries only some of its fields: those that its opcode held or that
// were set. These are what `serialize` writes and what an assignment passes on. Comparison looks at all values.
class WT_Font : public WT_Attribute_Of<WT_Font> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "\x06", .tokens = {"(Font"}};

    // Carries no field.
    WT_Font() = default;
    // Carries all fields.
    WT_Font(const WT_Counted_String& name, bool bold, bool italic, bool underlined, uint8_t charset, uint8_t pitch,
            uint8_t family, int32_t height, uint16_t rotation, uint16_t width_scale, uint16_t spacing, uint16_t oblique,
            uint32_t flags);
    // A copy has all values of its source.
    WT_Font(const WT_Font& other) : WT_Attribute_Of(other), m_options(other.m_options) {}
    // Takes the fields that `other` carries, and carries just those afterwards. The rest keep their values.
    WT_Font& operator=(const WT_Font& other);
    // Becomes a copy of `other`, in the fields that it does not carry too.
    void replace(const WT_Font& other);
    // Of a file's current font: readers may have `other` instead, so `sync` writes the fields in which the two differ.
    void doubt(const WT_Font& other) { m_doubtful = m_options.differences(other.m_options); }

    // The form that is not const makes the font carry the field.
    const WT_Font_Option_Font_Name& font_name() const { return m_options.get<WT_Font_Option_Font_Name>(); }
    WT_Font_Option_Font_Name& font_name() { return m_options.change<WT_Font_Option_Font_Name>(); }
    const WT_Font_Option_Charset& charset() const { return m_options.get<WT_Font_Option_Charset>(); }
    WT_Font_Option_Charset& charset() { return m_options.change<WT_Font_Option_Charset>(); }
    const WT_Font_Option_Pitch& pitch() const { return m_options.get<WT_Font_Option_Pitch>(); }
    WT_Font_Option_Pitch& pitch() { return m_options.change<WT_Font_Option_Pitch>(); }
    const WT_Font_Option_Family& family() const { return m_options.get<WT_Font_Option_Family>(); }
    WT_Font_Option_Family& family() { return m_options.change<WT_Font_Option_Family>(); }
    const WT_Font_Option_Style& style() const { return m_options.get<WT_Font_Option_Style>(); }
    WT_Font_Option_Style& style() { return m_options.change<WT_Font_Option_Style>(); }
    const WT_Font_Option_Height& height() const { return m_options.get<WT_Font_Option_Height>(); }
    WT_Font_Option_Height& height() { return m_options.change<WT_Font_Option_Height>(); }
    const WT_Font_Option_Rotation& rotation() const { return m_options.get<WT_Font_Option_Rotation>(); }
    WT_Font_Option_Rotation& rotation() { return m_options.change<WT_Font_Option_Rotation>(); }
    const WT_Font_Option_Width_Scale& width_scale() const { return m_options.get<WT_Font_Option_Width_Scale>(); }
    WT_Font_Option_Width_Scale& width_scale() { return m_options.change<WT_Font_Option_Width_Scale>(); }
    const WT_Font_Option_Spacing& spacing() const { return m_options.get<WT_Font_Option_Spacing>(); }
    WT_Font_Option_Spacing& spacing() { return m_options.change<WT_Font_Option_Spacing>(); }
    const WT_Font_Option_Oblique& oblique() const { return m_options.get<WT_Font_Option_Oblique>(); }
    WT_Font_Option_Oblique& oblique() { return m_options.change<WT_Font_Option_Oblique>(); }
    const WT_Font_Option_Flags& flags() const { return m_options.get<WT_Font_Option_Flags>(); }
    WT_Font_Option_Flags& flags() { return m_options.change<WT_Font_Option_Flags>(); }
    // The `bit()` of each field that is carried.
    uint16_t fields_defined() const { return m_options.present; }
    void set_fields_defined(uint16_t mask) { m_options.present = mask; }

    // The `bit()` of each field whose value is not the other's.
    uint16_t differences(const WT_Font& other) const { return m_options.differences(other.m_options); }
    bool equals(const WT_Font& other) const { return differences(other) == 0; }

    // Of a file's current font: the fields that readers have had under another transform than the file now applies.
    uint16_t outdated_fields(const WT_File& file) const;
    // Of the same: notes that readers have been given those.
    void follow_transform(const WT_File& file);

    // Writes the fields that differ from the file's current font, whichever are carried.
    WT_Result sync(WT_File& file) const override;
    // As text, in a binary stream too, below version 31.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Result read_old_layout(WT_File& file);
    WT_Result write(WT_File& file, uint16_t mask) const;

    w2d::Option_Set<WT_Font_Option_Font_Name, WT_Font_Option_Charset, WT_Font_Option_Pitch, WT_Font_Option_Family,
                    WT_Font_Option_Style, WT_Font_Option_Height, WT_Font_Option_Rotation, WT_Font_Option_Width_Scale,
                    WT_Font_Option_Spacing, WT_Font_Option_Oblique, WT_Font_Option_Flags>
        m_options;
    WT_Transform m_transform;
    uint16_t m_doubtful = 0;
};

// Two further names for the face of the font. It is brought up to date before each font that is written.
class WT_Font_Extension : public WT_Attribute_Of<WT_Font_Extension> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(FontExtension"}};

    WT_Font_Extension() = default;
    WT_Font_Extension(WT_Counted_String logfont_name, WT_Counted_String canonical_name)
        : m_logfont_name(std::move(logfont_name)), m_canonical_name(std::move(canonical_name)) {}

    const WT_Counted_String& logfont_name() const { return m_logfont_name; }
    void set_logfont_name(const WT_Counted_String& name) { m_logfont_name = name; }
    const WT_Counted_String& canonical_name() const { return m_canonical_name; }
    void set_canonical_name(const WT_Counted_String& name) { m_canonical_name = name; }
    auto fields() const { return std::tie(m_logfont_name, m_canonical_name); }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Counted_String m_logfont_name;
    WT_Counted_String m_canonical_name;
};
