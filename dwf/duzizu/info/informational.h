/*
 * Gives each descriptive text its own type over one shared implementation. `WT_Info_Text` holds
 * the text and does the reading and writing, `WT_Info_Text_Of` ties it to the constants of a
 * concrete class, and the concrete classes supply only those constants. `WT_Drawing_Info` finds a
 * text by its type and uses `pending_bit` to know whether it must be written.
 */
#pragma once

// The texts that describe a drawing. Reading one leaves it in the drawing information of the current rendition.

#include <string_view>

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/object.h"

class WT_Info_Text : public WT_Object {
public:
    WT_Info_Text() = default;
    explicit WT_Info_Text(const WT_Counted_String& text) : m_text(text) {}

    const WT_Counted_String& text() const { return m_text; }
    void set(const WT_Counted_String& text) { m_text = text; }
    void set(int32_t length, const char16_t* text) { m_text.set(length, text); }

    // Writes the text under `token`, which is given without its "(". An empty text is not written.
    virtual WT_Result serialize_named(WT_File& file, std::string_view token) const;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Counted_String m_text;
};

// `Self` is the class that derives from this one. It must declare `opcodes` with at least one
// token and a `pending_bit`, and be a member of `WT_Drawing_Info`, since the callback looks it up
// there by type.
template <class Self>
class WT_Info_Text_Of : public WT_Class<Self, WT_Info_Text> {
public:
    using WT_Class<Self, WT_Info_Text>::WT_Class;

    WT_Result serialize(WT_File& file) const override {
        // The token loses its "(" because `serialize_named` writes one itself: "(Author" is passed
        // as "Author".
        return this->serialize_named(file, Self::opcodes.tokens[0].substr(1));
    }
    static WT_Result default_callback(Self& info, WT_File& file);
};

class WT_Author : public WT_Info_Text_Of<WT_Author> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Author"}};
    // No other member of `WT_Drawing_Info` may use the same bit, or editing one would write both.
    static constexpr uint32_t pending_bit = 0x2;
    using WT_Info_Text_Of::WT_Info_Text_Of;
};

class WT_Comments : public WT_Info_Text_Of<WT_Comments> {
public:
    // `serialize` takes the first token, so "(Comment" is never written.
    static constexpr WT_Opcodes opcodes{.tokens = {"(Comments", "(Comment"}};
    static constexpr uint32_t pending_bit = 0x4;
    using WT_Info_Text_Of::WT_Info_Text_Of;
};

class WT_Copyright : public WT_Info_Text_Of<WT_Copyright> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Copyright"}};
    static constexpr uint32_t pending_bit = 0x800;
    using WT_Info_Text_Of::WT_Info_Text_Of;
};

// The program that wrote the stream. Its default action also sets `WT_File_Options::old_creator_fixups`.
class WT_Creator : public WT_Info_Text_Of<WT_Creator> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Creator"}};
    static constexpr uint32_t pending_bit = 0x8;
    using WT_Info_Text_Of::WT_Info_Text_Of;
};

class WT_Description : public WT_Info_Text_Of<WT_Description> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Description"}};
    // The bits do not set the order of writing; the member tuple does. The author, with 0x2, is
    // written before this.
    static constexpr uint32_t pending_bit = 0x1;
    using WT_Info_Text_Of::WT_Info_Text_Of;
};

class WT_Keywords : public WT_Info_Text_Of<WT_Keywords> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Keywords"}};
    static constexpr uint32_t pending_bit = 0x1000;
    using WT_Info_Text_Of::WT_Info_Text_Of;
};

class WT_Source_Filename : public WT_Info_Text_Of<WT_Source_Filename> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(SourceFilename"}};
    static constexpr uint32_t pending_bit = 0x40;
    using WT_Info_Text_Of::WT_Info_Text_Of;
};

class WT_Subject : public WT_Info_Text_Of<WT_Subject> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Subject"}};
    static constexpr uint32_t pending_bit = 0x4000;
    using WT_Info_Text_Of::WT_Info_Text_Of;
};

class WT_Title : public WT_Info_Text_Of<WT_Title> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Title"}};
    static constexpr uint32_t pending_bit = 0x2000;
    using WT_Info_Text_Of::WT_Info_Text_Of;
};
