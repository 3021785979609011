#pragma once

// Drawables with a colour at each point, to be shaded smoothly in between. The current colour plays no part.

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/drawables/point_set.h"
#include "dwf/duzizu/held_array.h"

// A copy owns its arrays. The colours do not count in a comparison.
class WT_Gouraud_Point_Set_Data : public WT_Point_Set_Data {
public:
    WT_Gouraud_Point_Set_Data() = default;
    WT_Gouraud_Point_Set_Data(int32_t count, const WT_Logical_Point* points, const WT_Color_RGBA* colors, bool copy)
        : WT_Point_Set_Data(count, points, copy), m_colors(count, colors, copy) {}

    std::span<const WT_Color_RGBA> colors() const { return m_colors.view(); }
    void set_colors(int32_t count, const WT_Color_RGBA* colors, bool copy) { m_colors = {count, colors, copy}; }

protected:
    w2d::Held_Array<WT_Color_RGBA> m_colors;
};

// A count, and each point followed by its colour.
class WT_Gouraud_Point_Set : public WT_Gouraud_Point_Set_Data {
public:
    using WT_Gouraud_Point_Set_Data::WT_Gouraud_Point_Set_Data;

    // After a lack of data it goes on where it stopped.
    WT_Result read_ascii(WT_File& file);
    // For use within `WT_File::all_or_nothing`.
    WT_Result read_binary_32(WT_File& file);
    WT_Result read_binary_16(WT_File& file);

    // `token` comes without its "(". Writes nothing for an empty set; `Usage_Error` when a point has no colour.
    WT_Result serialize(WT_File& file, const WT_Counted_String& token, char opcode_32, char opcode_16) const;

private:
    template <class Step>
    WT_Result read_binary(WT_File& file);

    int32_t m_announced = 0;  // the count of a text list whose points have not all arrived
};

// The class's opcode bytes are those of its 32-bit and its 16-bit form.
template <class Self>
class WT_Gouraud_Drawable : public WT_Class<Self, WT_Drawable>, public WT_Gouraud_Point_Set {
public:
    WT_Gouraud_Drawable() = default;
    WT_Gouraud_Drawable(int32_t count, const WT_Logical_Point* points, const WT_Color_RGBA* colors, bool copy)
        : WT_Gouraud_Point_Set(count, points, colors, copy) {}

    // The line weight does not widen them.
    void update_bounds(WT_File*) override { this->extend_bounds(points(), nullptr); }

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override {
        if (opcode.type() == WT_Opcode::Single_Byte) {
            return opcode.byte() == Self::opcodes.bytes[0] ? read_binary_32(file) : read_binary_16(file);
        }
        if (!m_list_read) WT_TRY(read_ascii(file));
        m_list_read = true;
        WT_TRY(opcode.skip_past_matching_paren(file));
        m_list_read = false;
        return WT_Result::Success;
    }
    bool resumes(const WT_Opcode& opcode) const override { return opcode.type() == WT_Opcode::Extended_ASCII; }

    WT_Result write_list(WT_File& file) const {
        constexpr WT_Opcodes opcodes = Self::opcodes;
        return WT_Gouraud_Point_Set::serialize(file, opcodes.tokens[0].substr(1), opcodes.bytes[0], opcodes.bytes[1]);
    }

private:
    bool m_list_read = false;  // only the ")" is still to come
};

// A strip: every three points in a row are a triangle.
class WT_Gouraud_Polytriangle : public WT_Gouraud_Drawable<WT_Gouraud_Polytriangle> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "g\x07", .tokens = {"(Gouraud"}};

    using WT_Gouraud_Drawable::WT_Gouraud_Drawable;

    // Turns the fill on. Writes nothing for fewer than three points, or for a target version below 600.
    WT_Result serialize(WT_File& file) const override;
};

class WT_Gouraud_Polyline : public WT_Gouraud_Drawable<WT_Gouraud_Polyline> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "q\x11", .tokens = {"(GourLine"}};

    using WT_Gouraud_Drawable::WT_Gouraud_Drawable;

    // Turns the fill off.
    WT_Result serialize(WT_File& file) const override;
};
