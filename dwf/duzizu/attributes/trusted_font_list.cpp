/*
 * Keeps an ordered list of font names, searches it by index or by name, and reads and writes it as
 * a text opcode. Reading replaces the earlier list and runs until the closing parenthesis.
 */
#include "dwf/duzizu/attributes/trusted_font_list.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

namespace {

std::string bytes_of(const WT_Counted_String& name) {
    const bool fits = std::ranges::all_of(name.units(), [](char16_t unit) { return unit <= UINT8_MAX; });
    return fits ? WT_Counted_String::narrow(name.units()) : std::string();
}

}  // namespace

const WT_Trusted_Font_List::Font_Item* WT_Trusted_Font_List::font_at_index(int32_t index) const {
    for (const Font_Item& font : m_fonts.items()) {
        if (font.index() == index) return &font;
    }
    return nullptr;
}

int32_t WT_Trusted_Font_List::index_of(const WT_Counted_String& name) const {
    for (const Font_Item& font : m_fonts.items()) {
        if (font.name() == name) return font.index();
    }
    return -1;
}

bool WT_Trusted_Font_List::operator==(const WT_Trusted_Font_List& other) const {
    // Indices are left out of the comparison, since reading sets them to 0.
    return std::ranges::equal(m_fonts.items(), other.m_fonts.items(), {}, &Font_Item::name, &Font_Item::name);
}

WT_Result WT_Trusted_Font_List::read(const WT_Opcode&, WT_File& file) {
    m_fonts.remove_all();
    for (;;) {
        uint8_t next = 0;
        WT_TRY(file.peek_past_blanks(next));
        // The byte was only peeked at, so `expect` still has to consume the parenthesis.
        if (next == ')') return expect(file, ')');
        std::string name;
        WT_TRY(file.read_text(name));
        // Charged before the item is stored. Each byte read becomes a 16-bit unit, so a name of 10
        // bytes counts 20 besides the item itself.
        WT_TRY(file.budget.hold(sizeof(Font_Item) + 2 * name.size()));
        add({0, std::string_view(name)});
    }
}

WT_Result WT_Trusted_Font_List::serialize(WT_File& file) const {
    WT_TRY(write_ascii(file, preamble, new_line, "(TrustedFontList "));
    for (size_t i = 0; i < m_fonts.count(); ++i) {
        if (i > 0) WT_TRY(file.write(' '));
        WT_TRY(file.write_quoted_string(bytes_of(m_fonts[i].name()), true));
        WT_TRY(file.write(' '));
    }
    return file.write(')');
}
