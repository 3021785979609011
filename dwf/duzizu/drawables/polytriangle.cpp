/*
 * Writes filled strips and joins neighbours along an end edge, so that the shared two points are
 * written once. `merge` tries to join the other drawable as a strip and, if it is a lone triangle,
 * by its one corner off the edge.
 */
#include "dwf/duzizu/drawables/polytriangle.h"

#include <ranges>

#include "dwf/duzizu/drawables/needs.h"

using namespace w2d;

namespace {

using Points = std::span<const WT_Logical_Point>;

// The third corner of a triangle that has `edge` in either direction; else no point.
Points opposite(Points triangle, Points edge) {
    for (size_t i = 0; i < 3; ++i) {
        const WT_Logical_Point others[] = {triangle[(i + 1) % 3], triangle[(i + 2) % 3]};
        // The direction of the edge is ignored: in the triangle A B C, the edge C B gives A.
        if (std::ranges::is_permutation(others, edge)) return triangle.subspan(i, 1);
    }
    return {};
}

}  // namespace

WT_Result WT_Polytriangle::serialize(WT_File& file) const {
    if (count() < 3) return WT_Result::Success;
    WT_TRY(sync(file, needs::polytriangle));
    return file.merge_or_delay_drawable(*this);
}

bool WT_Polytriangle::merge(const WT_Drawable& other) {
    const Points theirs = points_to_merge(other);
    if (count() < 3 || theirs.size() < 3) return false;
    if (theirs.size() > 3) return join_strip(theirs);

    // A lone triangle can be turned, so that the edge which they share is at its end.
    const auto is_shared = [&](WT_Logical_Point point) { return std::ranges::count(theirs, point) > 0; };
    if (count() == 3 && is_shared(points()[0]) && is_shared(points()[2])) {
        // Of A B C the edge between A and C is at neither end. Turned to B C A, the triangle is
        // the same but ends in C A.
        const auto corners = edit();
        std::ranges::rotate(corners, corners.begin() + 1);
    }
    return join_strip(theirs) || join_triangle(theirs);
}

// The edge must run the same way in both strips. A B C D and C D E F give A B C D E F, but D C E F
// cannot follow: its second triangle is C E F, and appending E F would make that D E F. A strip
// that runs backwards is reversed first, so F E D C fits as well.
bool WT_Polytriangle::join_strip(Points strip) {
    using std::ranges::equal;
    using std::views::reverse;
    const Points head = points().first(2), tail = points().last(2);
    const Points behind_head = strip.subspan(2), before_tail = strip.first(strip.size() - 2);

    if (equal(head, strip.last(2))) {
        prepend(before_tail);
    } else if (equal(tail, strip.first(2))) {
        append(behind_head);
    } else if (equal(tail, reverse(strip.last(2)))) {
        append(reverse(before_tail));
    } else if (equal(head, reverse(strip.first(2)))) {
        prepend(reverse(behind_head));
    } else {
        return false;
    }
    return true;
}

// One new corner forms just one triangle with the end edge, so here the direction of the edge does
// not matter. If neither end fits, nothing is added.
bool WT_Polytriangle::join_triangle(Points triangle) {
    const Points behind = opposite(triangle, points().last(2)), before = opposite(triangle, points().first(2));
    behind.empty() ? prepend(before) : append(behind);
    return !behind.empty() || !before.empty();
}
