/*
 * Reads and writes lists in which each point is followed by its colour, as text or as binary steps
 * from point to point. A text list may arrive in pieces: `m_announced` and the two arrays keep
 * what has come so far, and the next call goes on from there. A binary list is read in one go.
 * Both drawables set the fill before they hand over to the shared `serialize`.
 */
#include "dwf/duzizu/drawables/gouraud.h"

#include "dwf/duzizu/drawables/needs.h"

using namespace w2d;

WT_Result WT_Gouraud_Point_Set::read_ascii(WT_File& file) {
    // A count of 0 means that no list is under way. Otherwise this call resumes one, and the
    // points and colours read so far must stay.
    if (m_announced == 0) {
        int32_t announced = 0;
        WT_TRY(file.read_text(announced));
        if (announced < 1) return WT_Result::Corrupt_Data;
        m_announced = announced;
        overwrite(0);
        m_colors = {};
    }
    while (count() < m_announced) {
        // Weighs what is held so far and not the announced count, so a huge count with little
        // behind it claims no memory in advance.
        if (count() * (bytes_per_point + 2 * sizeof(WT_Color_RGBA)) > file.budget.left())
            return WT_Result::Out_Of_Memory;
        WT_Logical_Point point;
        WT_Color_RGBA color;
        // Point and colour are taken together, since a colour missing at the end of the input
        // would leave the arrays with different lengths.
        WT_TRY(file.all_or_nothing([&] { return w2d::read_ascii(file, point, color); }));
        append(std::span(&point, 1));
        m_colors.edit().push_back(color);
    }
    m_announced = 0;
    if (file.options.apply_transform) transform(file.options.transform);
    return WT_Result::Success;
}

template <class Step>
WT_Result WT_Gouraud_Point_Set::read_binary(WT_File& file) {
    int32_t count = 0;
    WT_TRY(file.read_count(count));
    WT_TRY(file.input().require(count * (sizeof(Step) + sizeof(WT_Color_RGBA))));

    m_colors = {};
    for (WT_Logical_Point& point : overwrite(count)) {
        Step step;
        WT_TRY(w2d::read_binary(file, step, m_colors.edit().emplace_back()));
        // Each step counts from the point before it, so the points must be converted in file
        // order.
        point = file.from_relative(step);
    }
    if (file.options.apply_transform) transform(file.options.transform);
    return WT_Result::Success;
}

WT_Result WT_Gouraud_Point_Set::read_binary_32(WT_File& file) { return read_binary<WT_Logical_Point>(file); }

WT_Result WT_Gouraud_Point_Set::read_binary_16(WT_File& file) { return read_binary<WT_Logical_Point_16>(file); }

WT_Result WT_Gouraud_Point_Set::serialize(WT_File& file, const WT_Counted_String& token, char opcode_32,
                                          char opcode_16) const {
    if (count() == 0) return WT_Result::Success;
    if (m_colors.size() < count()) return WT_Result::Usage_Error;

    if (file.options.allow_binary_data && fits_count(count())) {
        const Step_Writer steps(file, *this);
        WT_TRY(steps.write_opcode(opcode_32, opcode_16));
        WT_TRY(file.write_count(count()));
        for (int32_t i = 0; i < count(); ++i) {
            WT_TRY(steps.write(i));
            WT_TRY(file.write(colors()[i]));
        }
        return WT_Result::Success;
    }

    constexpr int32_t points_per_line = 3;
    const Outgoing_Points outgoing(file, *this);
    WT_TRY(write_ascii(file, new_geometry_line, '(', WT_Counted_String::narrow(token.units()), ' ', count()));
    for (int32_t i = 0; i < count(); ++i) {
        WT_TRY(write_spaced_point(file, outgoing.points()[i], i % points_per_line == 0));
        WT_TRY(write_ascii(file, ' ', colors()[i]));
    }
    return file.write(')');
}

WT_Result WT_Gouraud_Polytriangle::serialize(WT_File& file) const {
    // This test precedes the flush, so a skipped strip leaves the deferred drawable alone. One
    // with too few points still flushes it, but keeps the fill as it was.
    if (!targets_package(file)) return WT_Result::Success;
    WT_TRY(file.flush_deferred_drawable());
    if (count() < 3) return WT_Result::Success;
    WT_TRY(sync_with_fill(file, needs::gouraud_polytriangle, true));
    return write_list(file);
}

WT_Result WT_Gouraud_Polyline::serialize(WT_File& file) const {
    if (count() == 0) return WT_Result::Success;
    WT_TRY(file.flush_deferred_drawable());
    WT_TRY(sync_with_fill(file, needs::gouraud_polyline, false));
    return write_list(file);
}
