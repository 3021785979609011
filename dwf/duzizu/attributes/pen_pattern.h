#pragma once

#include <array>
#include <optional>

#include "dwf/duzizu/attributes/color_map.h"

// One of the pen patterns numbered 1 to 112, perhaps with a colour map of its own.
// Only the first five have a screening percentage in the stream.
class WT_Pen_Pattern : public WT_Attribute_Of<WT_Pen_Pattern> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(PenPattern"}, .numbers = {0x0164}};

    WT_Pen_Pattern(int32_t id = 1) : m_id(id) {}
    // Without `copy_map` the map is borrowed, and must outlive the pattern and those constructed from it.
    WT_Pen_Pattern(int32_t id, uint32_t screening_percentage, bool has_color_map, const WT_Color_Map* map,
                   bool copy_map);
    WT_Pen_Pattern(const WT_Pen_Pattern&) = default;
    // Always copies the map, so that a rendition never depends on its caller's.
    WT_Pen_Pattern& operator=(const WT_Pen_Pattern& other);
    // Keeps the screening and the map.
    WT_Pen_Pattern& operator=(int32_t id) {
        m_id = id;
        return *this;
    }

    int32_t pattern_id() const { return m_id; }
    bool names_a_pattern() const { return m_id >= 1 && m_id <= 112; }
    uint32_t screening_percentage() const { return m_screening; }
    // Null when there is none.
    const WT_Color_Map* color_map() const { return m_own_map ? &*m_own_map : m_borrowed_map; }

    bool equals(const WT_Pen_Pattern& other) const;

    // The file's current pattern changes only when the opcode is out.
    WT_Result sync(WT_File& file) const override;
    // `Internal_Error` for an id that names no pattern, as in reading.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    bool has_screening() const { return m_id <= 5; }
    WT_Result read_color_map(const WT_Opcode& opcode, WT_File& file);

    int32_t m_id;
    uint32_t m_screening = 0;
    std::optional<WT_Color_Map> m_own_map;
    const WT_Color_Map* m_borrowed_map = nullptr;
};

// Four switches that go with the pen patterns of a page. The stream carries them and gives them no meaning.
class WT_PenPat_Options : public WT_Attribute_Of<WT_PenPat_Options> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(PenPat_Options"}};

    WT_PenPat_Options() = default;
    WT_PenPat_Options(bool first, bool second, bool third, bool fourth) : m_options{first, second, third, fourth} {}

    const std::array<bool, 4>& options() const { return m_options; }
    auto fields() const { return m_options; }

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    std::array<bool, 4> m_options{true, true, true, false};
};
