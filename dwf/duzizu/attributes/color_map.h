#pragma once

#include <span>
#include <vector>

#include "dwf/duzizu/object.h"

// The table that colour indexes refer to. Images and pen patterns carry tables of their own in the same form.
// Maps are equal when their entries are.
class WT_Color_Map : public WT_Attribute_Of<WT_Color_Map> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(ColorMap"}, .numbers = {0x0001}};

    // Older streams start with another palette.
    static constexpr int32_t current_palette_version = 38;

    // The 256 colours that a stream of that version starts with.
    explicit WT_Color_Map(int32_t version);
    WT_Color_Map() : WT_Color_Map(current_palette_version) {}
    // Empty, to be read.
    explicit WT_Color_Map(const WT_Opcode&) { clear(); }
    // As `set`, whose failure they throw.
    WT_Color_Map(int32_t count, const WT_Color_RGBA* entries, WT_File& file);
    WT_Color_Map(int32_t count, const uint8_t* triples, WT_File& file);

    // Copies the entries and takes a new incarnation from the file. `Usage_Error` for a count without entries.
    WT_Result set(int32_t count, const WT_Color_RGBA* entries, WT_File& file);
    // The same from three bytes for each entry: red, green, blue.
    WT_Result set(int32_t count, const uint8_t* triples, WT_File& file);
    void clear();

    int32_t size() const { return static_cast<int32_t>(m_entries.size()); }
    bool contains(int32_t index) const { return index >= 0 && index < size(); }
    // REQUIRES: contains(index).
    WT_Color_RGBA operator[](int32_t index) const { return m_entries[index]; }
    std::span<const WT_Color_RGBA> entries() const { return m_entries; }
    // -1 for a default palette, -2 for a cleared map.
    int32_t incarnation() const { return m_incarnation; }
    auto fields() const { return std::tie(m_entries); }

    // The searches look at the first 256 entries, and prefer the lower index. They answer -1 when they find none.
    int32_t exact_index(WT_Color_RGBA rgba) const;
    // These two keep the colour's own index if that entry is the colour.
    int32_t exact_index(const WT_Color& color) const;
    int32_t nearest_index(const WT_Color& color) const;

    // The binary form holds 1 to 256 entries, the text form 0 to 65,535.
    bool has_binary_form() const;
    bool has_text_form() const;
    // Reads the count and the entries, and with `consume_close` the end of `opcode` too.
    WT_Result read_body(const WT_Opcode& opcode, bool binary, bool consume_close, WT_File& file);
    // Writes the count and the entries in the binary form; `Usage_Error` when there is none.
    WT_Result serialize_body(WT_File& file) const;

    // In a stream below version 25 it also hands entry 0 to the file's action for backgrounds.
    WT_Result read_operands(const WT_Opcode& opcode, WT_File& file) override;
    // As text, in a binary stream too, unless `has_binary_form`. `Usage_Error` when it has neither form.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    std::span<const WT_Color_RGBA> searched_entries() const;
    WT_Result write_opcode(WT_File& file) const;

    std::vector<WT_Color_RGBA> m_entries;
    int32_t m_incarnation = -1;
};
