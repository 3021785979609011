#pragma once

#include "dwf/duzizu/drawables/point_set.h"

// A drawable whose operand is a `WT_Point_Set`. The first three of the class's opcode bytes are those of its ASCII,
// 32-bit and 16-bit form. One without points writes nothing.
template <class Self>
class WT_Point_Drawable : public WT_Class<Self, WT_Drawable>, public WT_Point_Set {
public:
    // The read loop may read one operand after another into the same object.
    static constexpr bool reusable = true;

    WT_Point_Drawable() = default;
    WT_Point_Drawable(int32_t count, const WT_Logical_Point* points, bool copy) : WT_Point_Set(count, points, copy) {}
    // The copy of one that borrows its points borrows them too.
    WT_Point_Drawable(const WT_Point_Drawable& other) : WT_Point_Drawable(other, other.owns_points()) {}
    WT_Point_Drawable& operator=(const WT_Point_Drawable&) = default;

    // The point set knows how to go on after a lack of data, so the file need not keep the operand's bytes.
    WT_Result read_operands(const WT_Opcode& opcode, WT_File& file) override {
        WT_TRY(is(opcode, Binary_16)   ? read_binary_16(file)
               : is(opcode, Binary_32) ? read_binary_32(file)
               : is(opcode, ASCII)     ? read_ascii(file)
                                       : static_cast<Self&>(*this).read_other_form(opcode, file));
        this->materialized = true;
        return WT_Result::Success;
    }
    WT_Result skip_over(const WT_Opcode& opcode, WT_File& file) override {
        if (is(opcode, Binary_16)) return skip_binary_16(file);
        if (is(opcode, Binary_32)) return skip_binary_32(file);
        if (is(opcode, ASCII)) return skip_ascii(file);
        return static_cast<Self&>(*this).read_other_form(opcode, file);
    }

    void update_bounds(WT_File* file) override { this->extend_bounds(points(), file); }

protected:
    WT_Point_Drawable(const WT_Point_Drawable& other, bool copy)
        : WT_Class<Self, WT_Drawable>(other), WT_Point_Set(other, copy) {}

    // A class that has more than the three forms declares its own.
    WT_Result read_other_form(const WT_Opcode&, WT_File&) { return WT_Result::Wrong_Opcode_Form; }

    WT_Result write_list(WT_File& file) const {
        constexpr std::string_view bytes = Self::opcodes.bytes;
        return WT_Point_Set::serialize(file, bytes[ASCII], bytes[Binary_32], bytes[Binary_16]);
    }

    WT_Result defer_copy(WT_File& file) const {
        return w2d::guarded([&] {
            auto copy = std::make_unique<Self>();
            copy->WT_Point_Set_Data::operator=(*this);
            file.delayed_drawable = std::move(copy);
            return WT_Result();
        });
    }

    // The points of `other`, a drawable of this class; none if they are not in the same coordinates as ours.
    std::span<const WT_Logical_Point> points_to_merge(const WT_Drawable& other) {
        this->bounds_set = false;
        const Self& that = static_cast<const Self&>(other);
        if (&that == this || that.transformed() != transformed() || that.relative() || relative()) return {};
        return that.points();
    }

    bool append_all(const WT_Drawable& other) {
        const auto more = points_to_merge(other);
        append(more);
        return !more.empty();
    }

private:
    enum Form { ASCII, Binary_32, Binary_16 };

    static bool is(const WT_Opcode& opcode, Form form) {
        return opcode.byte() == static_cast<uint8_t>(Self::opcodes.bytes[form]);
    }
};
