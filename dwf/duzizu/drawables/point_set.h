#pragma once

// Lists of points, which most drawables are, and their three operand forms: absolute decimal pairs, and binary steps
// of 32 or of 16 bits, each from the point before and the first from the file's last point.

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "dwf/duzizu/file.h"

// Points that are owned, or borrowed from a caller who keeps them alive. Borrowed ones are copied before they change.
class WT_Point_Set_Data {
public:
    WT_Point_Set_Data() = default;
    WT_Point_Set_Data(int32_t count, const WT_Logical_Point* points, bool copy) { set(count, points, copy); }
    // Without `copy` the points of `other` are borrowed.
    WT_Point_Set_Data(const WT_Point_Set_Data& other, bool copy = true);
    WT_Point_Set_Data& operator=(const WT_Point_Set_Data& other);
    virtual ~WT_Point_Set_Data() = default;

    // A null pointer or a count below 1 gives no points.
    virtual void set(int32_t count, const WT_Logical_Point* points, bool copy);

    int32_t count() const { return static_cast<int32_t>(m_points.size()); }
    std::span<const WT_Logical_Point> points() const { return m_points; }
    bool owns_points() const { return !m_room.empty(); }
    bool transformed() const { return m_transformed; }
    bool relative() const { return m_relative; }

    // Each does nothing when it has been done already.
    virtual void transform(const WT_Transform& transform);
    virtual void to_relative(WT_File& file);
    virtual void to_absolute(WT_File& file);

    // Whether the first step, or each of the others, has a 16-bit form. False while the points are absolute.
    virtual bool first_fits_16() const;
    virtual bool rest_fits_16() const;

    // In points and in both flags.
    virtual bool operator==(const WT_Point_Set_Data& other) const;

    // Room for `count` absolute points in place of the present ones, for a reader to fill.
    std::span<WT_Logical_Point> overwrite(size_t count) {
        if (count > m_room.size()) [[unlikely]]
            m_room.resize(count);
        m_points = {m_room.data(), count};
        m_transformed = m_relative = false;
        return {m_room.data(), count};
    }
    // Replaces the points by `count` binary ones, and transforms them if the file asks for that. All or nothing.
    template <class Step>
    WT_Result read_steps(WT_File& file, size_t count) {
        WT_TRY(file.input().require(count * sizeof(Step)));
        file.read_relative_points<Step>(overwrite(count));
        if (file.options.apply_transform) [[unlikely]]
            transform(file.options.transform);
        return WT_Result::Success;
    }
    // The same for decimal points.
    WT_Result read_pairs(WT_File& file, size_t count);
    // Appends decimal points until there are `count`, and then transforms as above. After a failure it can go on.
    WT_Result read_more_pairs(WT_File& file, size_t count);

    // The memory for each point of a list that grows while it is read.
    static constexpr size_t bytes_per_point = 2 * sizeof(WT_Logical_Point);

protected:
    std::span<WT_Logical_Point> edit();
    // Both take constant time for each new point, however they alternate. REQUIRES: `points` are another set's.
    void append(const auto& points) { std::ranges::copy(points, widen(0, points.size()).last(points.size()).begin()); }
    void prepend(const auto& points) { std::ranges::copy(points, widen(points.size(), 0).begin()); }

private:
    std::span<WT_Logical_Point> widen(size_t front, size_t back);

    std::span<const WT_Logical_Point> m_points;
    std::vector<WT_Logical_Point> m_room;  // holds the points somewhere, unless they are borrowed: then it is empty
    bool m_transformed = false;
    bool m_relative = false;
};

// A count and the points. A reader that ran out of data goes on where it stopped.
class WT_Point_Set : public WT_Point_Set_Data {
public:
    WT_Point_Set() = default;
    WT_Point_Set(int32_t count, const WT_Logical_Point* points, bool copy) : WT_Point_Set_Data(count, points, copy) {}
    WT_Point_Set(const WT_Point_Set& other, bool copy) : WT_Point_Set_Data(other, copy) {}

    virtual void clear();

    virtual WT_Result read_ascii(WT_File& file);
    virtual WT_Result read_binary_32(WT_File& file);
    virtual WT_Result read_binary_16(WT_File& file);
    // These leave the set empty, and the file's last point where reading leaves it.
    virtual WT_Result skip_ascii(WT_File& file) { return discard(read_ascii(file)); }
    virtual WT_Result skip_binary_32(WT_File& file) { return discard(read_binary_32(file)); }
    virtual WT_Result skip_binary_16(WT_File& file) { return discard(read_binary_16(file)); }

    // Writes one of the opcodes and the list; nothing for an empty set. More points than the binary count holds are
    // written as text.
    WT_Result serialize(WT_File& file, char ascii_opcode, char opcode_32, char opcode_16) const;

private:
    template <class Step>
    WT_Result read_binary(WT_File& file);
    WT_Result discard(WT_Result result);

    int32_t m_announced = 0;  // the count of a list whose points have not all arrived
};

namespace w2d {

// A drawable's points as the file is to get them: transformed, if it asks for that. The drawable stays as it is.
class Outgoing_Points : public WT_Point_Set_Data {
public:
    Outgoing_Points(const WT_File& file, const WT_Point_Set_Data& points);
};

// A decimal point of a list, behind a blank or a line break.
WT_Result write_spaced_point(WT_File& file, WT_Logical_Point point, bool on_new_line);

// Points on their way into a binary operand: as 16-bit steps if all fit, or if only the first does not and an origin
// opcode in front of the list is shorter; else as 32-bit steps.
class Step_Writer {
public:
    // Makes the last of the points the file's last point. REQUIRES: there is one.
    Step_Writer(WT_File& file, const WT_Point_Set_Data& points, bool allow_origin = true);

    // The origin, if there is one, and the opcode of the form.
    WT_Result write_opcode(char opcode_32, char opcode_16) const;
    WT_Result write(size_t index) const;
    WT_Result write_all() const;

private:
    WT_File& m_file;
    Outgoing_Points m_steps;
    std::optional<WT_Logical_Point> m_origin;
    bool m_wide = true;
};

}  // namespace w2d
