/*
 * Holds, reads and writes outlines that share one array of points, split up by a list of counts.
 * The counts must add up to the number of points, so `set` and `read` prepare both before they
 * replace either. Reading gathers its operands in `m_arriving`, which lets a text opcode go on
 * where an earlier call stopped, while a binary one starts afresh. Writing takes the binary form
 * if the options and the counts allow it, and otherwise the text form.
 */
#include "dwf/duzizu/drawables/contour_set.h"

#include "dwf/duzizu/drawables/needs.h"

using namespace w2d;

namespace {

constexpr char opcode_16 = '\x0B', opcode_32 = 'k';

// None when a count is negative or no array could hold that many points.
std::optional<int32_t> sum(std::span<const int32_t> counts) {
    // The 64-bit total cannot overflow, as the loop stops once it passes `INT32_MAX`. Counts are
    // also tested singly: 5 and -1 add up to 4 but are refused. No counts give 0.
    int64_t total = 0;
    for (const int32_t count : counts) {
        total += count;
        if (count < 0 || total > INT32_MAX) return std::nullopt;
    }
    return static_cast<int32_t>(total);
}

// Counts or points: each is held while its list grows, in the set, and perhaps in a rendition's viewport.
size_t affordable(const WT_File& file) { return file.budget.left() / (2 * WT_Point_Set_Data::bytes_per_point); }

}  // namespace

WT_Contour_Set::WT_Contour_Set(WT_File& file, int32_t contour_count, const int32_t* counts, int32_t point_count,
                               const WT_Logical_Point* points, bool copy) {
    const WT_Result result = set(file.new_incarnation(), contour_count, counts, point_count, points, copy);
    if (result != WT_Result::Success) throw result;
}

WT_Contour_Set::WT_Contour_Set(WT_File& file, int32_t point_count, const WT_Logical_Point* points)
    : WT_Contour_Set(file, 1, &point_count, point_count, points, true) {}

WT_Contour_Set::WT_Contour_Set(const WT_Contour_Set& other, bool copy)
    : m_incarnation(other.m_incarnation),
      m_counts(other.contour_count(), other.m_counts.data(), copy),
      m_points(other.m_points, copy) {}

std::unique_ptr<WT_Contour_Set> WT_Contour_Set::copy(bool copy_arrays) const {
    return std::make_unique<WT_Contour_Set>(*this, copy_arrays);
}

WT_Result WT_Contour_Set::set(int32_t incarnation, int32_t contour_count, const int32_t* counts, int32_t point_count,
                              const WT_Logical_Point* points, bool copy) {
    return guarded([&]() -> WT_Result {
        Held_Array<int32_t> new_counts(contour_count, counts, copy);
        // An empty sum differs from any `point_count`, so negative or excessive counts also end
        // here. A null `points` is accepted only for a set without points.
        if (sum(new_counts.view()) != point_count || (point_count > 0 && !points)) return WT_Result::Usage_Error;
        // The points come before the other members, so that an exception here leaves the old
        // counts and incarnation in place.
        m_points.set(point_count, points, copy);
        m_counts = std::move(new_counts);
        m_incarnation = incarnation;
        bounds_set = false;
        return WT_Result::Success;
    });
}

void WT_Contour_Set::transform(const WT_Transform& transform) {
    m_points.transform(transform);
    bounds_set = false;
}

void WT_Contour_Set::relativize(WT_File& file) { m_points.to_relative(file); }

void WT_Contour_Set::de_relativize(WT_File& file) { m_points.to_absolute(file); }

bool WT_Contour_Set::operator==(const WT_Contour_Set& other) const {
    // -1 stands for no identity. Sets that were read have it and are compared by their contents.
    if (m_incarnation != -1 && m_incarnation == other.m_incarnation) return true;
    return std::ranges::equal(counts(), other.counts()) && std::ranges::equal(points(), other.points());
}

WT_Result WT_Contour_Set::Arriving::read_counts(WT_File& file, bool binary) {
    // The first number is how many counts follow: "2 4 3" gives `contours` 2, `counts` 4 and 3,
    // and `total` 7. What has been read stays in the members, so a resumed call goes on with the
    // next number.
    while (contours < 0 || std::ssize(counts) < contours) {
        int32_t count = 0;
        WT_TRY(binary ? file.read_count(count) : file.read_text(count));
        if (count < 0) return WT_Result::Corrupt_Data;
        // The list grows only as numbers arrive; `contours` is never used to reserve memory.
        if (counts.size() > affordable(file)) return WT_Result::Out_Of_Memory;
        contours < 0 ? void(contours = count) : counts.push_back(count);
    }
    const std::optional<int32_t> points_in_all = sum(counts);
    if (!points_in_all) return WT_Result::Corrupt_Data;
    // Set last, because `read` takes a negative `total` as a sign that the counts are incomplete.
    total = *points_in_all;
    return WT_Result::Success;
}

WT_Result WT_Contour_Set::read(const WT_Opcode& opcode, WT_File& file) {
    const bool binary = opcode.type() == WT_Opcode::Single_Byte;
    if (binary || !m_arriving) m_arriving = Arriving();
    if (m_arriving->total < 0) WT_TRY(m_arriving->read_counts(file, binary));

    auto& [contours, total, counts, points] = *m_arriving;
    // Only as many points as the budget bears are read. If that is fewer than announced, the
    // opcode fails below, after those points.
    const int32_t count = std::min<size_t>(total, affordable(file));
    switch (opcode.byte()) {
        case opcode_16: WT_TRY(points.read_steps<WT_Logical_Point_16>(file, count)); break;
        case opcode_32: WT_TRY(points.read_steps<WT_Logical_Point>(file, count)); break;
        default: WT_TRY(points.read_more_pairs(file, count));
    }
    if (count < total) return WT_Result::Out_Of_Memory;
    if (!binary) WT_TRY(opcode.skip_past_matching_paren(file));
    m_points = points;
    // Copied, because `counts` is a reference into `m_arriving`, which is emptied below. That
    // reset has to stay behind the last use of these references.
    m_counts = {contours, counts.data(), true};
    m_incarnation = -1;
    m_arriving.reset();
    return WT_Result::Success;
}

WT_Result WT_Contour_Set::serialize(WT_File& file, bool embedded) const {
    if (total_points() == 0) return WT_Result::Success;
    if (!embedded) {
        WT_TRY(file.flush_deferred_drawable());
        WT_TRY(sync(file, needs::contour_set));
    }

    // The count form has no zero, so counts of 4, 0 and 3 force the text form. The number of
    // contours needs no test of its own: with at least one point in each, it cannot exceed the
    // total.
    if (!file.options.allow_binary_data || !fits_count(total_points()) || !std::ranges::all_of(counts(), fits_count)) {
        const Outgoing_Points outgoing(file, m_points);
        return write_ascii(file, new_geometry_line, "(Contour ", contour_count(), ' ', joined(counts(), ' '), ' ',
                           joined(outgoing.points(), ' '), ')');
    }
    // Inside another operand, a reader expects this opcode and no origin.
    const Step_Writer steps(file, m_points, !embedded);
    // From here on the order must match `read`: opcode, number of contours, the counts, then the
    // points.
    WT_TRY(steps.write_opcode(opcode_32, opcode_16));
    WT_TRY(file.write_count(contour_count()));
    for (const int32_t count : counts()) WT_TRY(file.write_count(count));
    return steps.write_all();
}
