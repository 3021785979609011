#pragma once

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/item_list.h"

// The names of the fonts that a stream declares trusted. It is no part of the rendition.
class WT_Trusted_Font_List : public WT_Class<WT_Trusted_Font_List> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(TrustedFontList"}};

    class Font_Item {
    public:
        Font_Item(int32_t index, WT_Counted_String name) : m_index(index), m_name(std::move(name)) {}
        void set(int32_t index, const WT_Counted_String& name) { *this = {index, name}; }

        // The application's: no stream carries it, and items that were read have 0.
        int32_t index() const { return m_index; }
        const WT_Counted_String& name() const { return m_name; }

    private:
        int32_t m_index;
        WT_Counted_String m_name;
    };

    // Appends a copy.
    void add(const Font_Item& item) { m_fonts.add(item); }
    const WT_Item_List<Font_Item>& fonts() const { return m_fonts; }
    // The first item that has that index, or null.
    const Font_Item* font_at_index(int32_t index) const;
    // The index of the first item of that name, or -1.
    int32_t index_of(const WT_Counted_String& name) const;

    // The same names in the same order.
    bool operator==(const WT_Trusted_Font_List& other) const;

    // The opcode has one byte for each character: a name with one above 255 is written as the empty name.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Item_List<Font_Item> m_fonts;
};
