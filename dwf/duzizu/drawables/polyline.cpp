/*
 * Writes lines, filled areas and markers, and reads the segment forms that only lines have. Each
 * `serialize` first syncs the attributes it needs. Polylines and polymarkers are then handed to
 * the file, which can merge them with a neighbour or hold them back until `flush_deferred` writes
 * them, while a polygon is written at once.
 */
#include "dwf/duzizu/drawables/polyline.h"

#include <ranges>

#include "dwf/duzizu/drawables/needs.h"

using namespace w2d;

namespace {

// REQUIRES: `ends` has two points, as the operand has no count. With so few an origin never pays,
// so a first step that is too long for 16 bits makes both steps long.
WT_Result write_segment(WT_File& file, const WT_Point_Set_Data& ends) {
    if (!file.options.allow_binary_data) {
        const Outgoing_Points outgoing(file, ends);
        return write_ascii(file, new_geometry_line, "L ", outgoing.points()[0], ' ', outgoing.points()[1]);
    }
    const Step_Writer steps(file, ends);
    WT_TRY(steps.write_opcode('l', '\x0C'));
    return steps.write_all();
}

}  // namespace

WT_Result WT_Polyline::read_other_form(const WT_Opcode& opcode, WT_File& file) {
    switch (opcode.byte()) {
        // The count is fixed, so these bypass the announced count, and a failed read starts over
        // with both points.
        case '\x0C': return read_steps<WT_Logical_Point_16>(file, 2);
        case 'l': return read_steps<WT_Logical_Point>(file, 2);
        case 'L': return read_pairs(file, 2);
        default: return WT_Result::Wrong_Opcode_Form;
    }
}

WT_Result WT_Polyline::serialize(WT_File& file) const {
    if (count() == 0) return WT_Result::Success;
    // The bytes for a polyline with a count are also those of a polygon, and only the fill tells
    // them apart.
    WT_TRY(sync_with_fill(file, needs::polyline, false));
    return file.merge_or_delay_drawable(*this);
}

WT_Result WT_Polyline::flush_deferred(WT_File& file) const {
    // The count is looked at only now, since merging may have made a segment longer.
    return count() == 2 ? write_segment(file, *this) : write_list(file);
}

// The shared point is kept once, and the other line is reversed where two fronts or two backs
// meet: A B and A D E give E D A B. A single point equal to an end is absorbed without adding any.
bool WT_Polyline::merge(const WT_Drawable& other) {
    const auto ours = points(), theirs = points_to_merge(other);
    if (ours.empty() || theirs.empty()) return false;
    const auto behind_first = theirs.subspan(1), before_last = theirs.first(theirs.size() - 1);

    if (ours.front() == theirs.front()) {
        prepend(behind_first | std::views::reverse);
    } else if (ours.back() == theirs.front()) {
        append(behind_first);
    } else if (ours.back() == theirs.back()) {
        append(before_last | std::views::reverse);
    } else if (ours.front() == theirs.back()) {
        prepend(before_last);
    } else {
        return false;
    }
    return true;
}

WT_Result WT_Polygon::serialize(WT_File& file) const {
    if (count() == 0) return WT_Result::Success;
    // What is held back was synced with its own attributes, so it goes out before the fill is
    // turned on.
    WT_TRY(file.flush_deferred_drawable());
    WT_TRY(sync_with_fill(file, needs::polygon, true));
    return write_list(file);
}

WT_Result WT_Polymarker::serialize(WT_File& file) const {
    if (count() == 0) return WT_Result::Success;
    const bool has_symbol = file.wanted_rendition().marker_size().size() > 0;
    WT_TRY(sync(file, has_symbol ? needs::polymarker | WT_Rendition::Marker_Symbol_Bit : needs::polymarker));
    return file.merge_or_delay_drawable(*this);
}

WT_Result WT_Polymarker::flush_deferred(WT_File& file) const {
    if (!targets_macros(file)) return write_list(file);
    const Outgoing_Points outgoing(file, *this);
    // The points are transformed already, and `write_segment` would do it again, because the sets
    // it gets are not marked as transformed.
    const Override not_again(file.options.apply_transform, false);
    for (const WT_Logical_Point point : outgoing.points()) {
        const WT_Logical_Point ends[] = {point, point};
        WT_TRY(write_segment(file, {2, ends, false}));
    }
    return WT_Result::Success;
}
