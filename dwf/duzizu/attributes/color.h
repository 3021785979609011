#pragma once

#include "dwf/duzizu/object.h"

// The colour of the drawables that follow: a value, and the index that it has in the colour map if it came from there.
class WT_Color : public WT_Attribute_Of<WT_Color> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "\003Cc", .tokens = {"(Color"}};

    static constexpr int32_t no_index = -1;

    // How the writer finds an index for a colour that has none. The guess takes the map for a cube of 6 x 6 x 6
    // colours from entry 0 on. Where no index is found, the value is written.
    enum Index_Search {
        Index_Search_None,
        Index_Search_Cube_Exact,  // the guess, if that entry is the colour
        Index_Search_Cube,        // the guess, whatever that entry is
        Index_Search_Exact,       // as Cube_Exact, else the first entry that is the colour
        Index_Search_Nearest,     // as Cube_Exact, else the nearest entry
    };

    // Opaque white.
    WT_Color() = default;
    WT_Color(WT_Color_RGBA rgba, Index_Search search = Index_Search_None) : m_rgba(rgba), m_search(search) {}
    WT_Color(uint8_t red, uint8_t green, uint8_t blue, Index_Search search = Index_Search_None)
        : WT_Color(WT_Color_RGBA(red, green, blue), search) {}
    WT_Color(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha, Index_Search search = Index_Search_None)
        : WT_Color(WT_Color_RGBA(red, green, blue, alpha), search) {}
    WT_Color(int32_t index, const WT_Color_Map& map) { set(index, map); }

    // Becomes that entry of the map. Throws `Usage_Error` when the map has none such.
    void set(int32_t index, const WT_Color_Map& map);
    // Becomes that value, without an index.
    void set(WT_Color_RGBA rgba) {
        m_rgba = rgba;
        m_index = no_index;
        m_index_alone = false;
    }
    // Whether a reader who has that map gets the colour from its index.
    bool has_index_in(const WT_Color_Map& map) const;

    WT_Color_RGBA rgba() const { return m_rgba; }
    int32_t index() const { return m_index; }
    // Leaves the value alone: what is written is the index, whatever the map holds there.
    void set_index(int32_t index) {
        m_index = index;
        m_index_alone = true;
    }
    Index_Search index_search() const { return m_search; }
    void set_index_search(Index_Search search) { m_search = search; }
    auto fields() const { return std::tie(m_rgba, m_index); }

    // The index that `search` finds, or `no_index`.
    static int32_t map_to_index(WT_Color_RGBA rgba, Index_Search search, const WT_Color_Map& map);

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    int32_t index_to_write(WT_File& file) const;

    WT_Color_RGBA m_rgba{255, 255, 255};
    int32_t m_index = no_index;
    bool m_index_alone = false;
    Index_Search m_search = Index_Search_None;
};

// The colour of the page; opaque black unless set.
class WT_Background : public WT_Attribute_Of<WT_Background> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Background"}};

    WT_Background() = default;
    WT_Background(const WT_Color& color) : m_color(color) {}

    const WT_Color& color() const { return m_color; }
    virtual void set(const WT_Color& color) { m_color = color; }
    auto fields() const { return m_color.fields(); }

    // Writes nothing for a target version of 600 or more, where the package describes the page.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Color m_color{0, 0, 0};
};

// A colour that stands out against the drawing.
class WT_Contrast_Color : public WT_Value_Attribute<WT_Contrast_Color, WT_Color_RGBA> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(ContrastColor"}, .numbers = {0x0182}};

    using WT_Value_Attribute::WT_Value_Attribute;
    WT_Contrast_Color() = default;
    WT_Contrast_Color(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha = 255)
        : WT_Value_Attribute({red, green, blue, alpha}) {}

    WT_Color_RGBA color() const { return m_value; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};
