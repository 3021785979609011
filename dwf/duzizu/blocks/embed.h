#pragma once

#include <span>

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/held_array.h"
#include "dwf/duzizu/object.h"

// A reference to a document that belongs to the drawing. One whose MIME type is not 8-bit text cannot be written
// (`Usage_Error`).
class WT_Embed : public WT_Class<WT_Embed> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Embed"}};
    using Text = WT_Counted_String;

    const Text& mime_type() const { return m_texts.type; }
    const Text& mime_subtype() const { return m_texts.subtype; }
    const Text& mime_options() const { return m_texts.options; }
    const Text& description() const { return m_texts.description; }
    const Text& filename() const { return m_texts.filename; }
    const Text& url() const { return m_texts.url; }
    int32_t incarnation() const { return m_incarnation; }

    WT_Result set_mime_type(const Text& text, WT_File& file) { return set(m_texts.type, text, file); }
    WT_Result set_mime_subtype(const Text& text, WT_File& file) { return set(m_texts.subtype, text, file); }
    WT_Result set_mime_options(const Text& text, WT_File& file) { return set(m_texts.options, text, file); }
    WT_Result set_description(const Text& text, WT_File& file) { return set(m_texts.description, text, file); }
    WT_Result set_filename(const Text& text, WT_File& file) { return set(m_texts.filename, text, file); }
    WT_Result set_url(const Text& text, WT_File& file) { return set(m_texts.url, text, file); }
    // From "type/subtype;options". Null empties all three.
    WT_Result set_whole_mime_type(const char* text, WT_File& file);

    bool operator==(const WT_Embed& other) const;

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Result set(Text& member, const Text& text, WT_File& file);

    struct Texts {
        Text type, subtype, options, description, filename, url;

        bool operator==(const Texts&) const = default;
    } m_texts;
    int32_t m_incarnation = -1;
};

// A font file inside the stream. It can be written only with a request whose lowest byte is not 0, a privilege from 1
// to 4 and a character set from 1 to 3; else `Internal_Error`.
class WT_Embedded_Font : public WT_Class<WT_Embedded_Font> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Embedded_Font"}, .numbers = {0x013E}};

    WT_Embedded_Font() = default;
    // Without `copy` the data and both names are borrowed.
    WT_Embedded_Font(uint32_t request, uint8_t privilege, uint8_t character_set, int32_t data_size, const uint8_t* data,
                     int32_t canonical_size, const uint8_t* canonical_name, int32_t logfont_size,
                     const uint8_t* logfont_name, bool copy);

    uint32_t request() const { return m_request; }
    uint8_t privilege() const { return m_privilege; }
    uint8_t character_set() const { return m_character_set; }
    std::span<const uint8_t> canonical_name() const { return m_canonical_name.view(); }
    std::span<const uint8_t> logfont_name() const { return m_logfont_name.view(); }
    std::span<const uint8_t> data() const { return m_data.view(); }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    uint32_t m_request = 1;
    uint8_t m_privilege = 0;
    uint8_t m_character_set = 0;
    w2d::Held_Array<uint8_t> m_canonical_name;
    w2d::Held_Array<uint8_t> m_logfont_name;
    w2d::Held_Array<uint8_t> m_data;
};
