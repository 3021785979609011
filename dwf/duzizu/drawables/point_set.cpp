/*
 * Keeps a list of points as a view, either of a caller's memory or of a stretch of the set's own
 * room, and carries it between memory and the file. Changing points in place or adding some goes
 * through `edit` or `widen`, which first copy borrowed ones. A list read that runs out of data
 * keeps the announced count, and in text also the points so far, so that the next call goes on
 * from there. Writing works on a second set that borrows the points, transforms it if asked and
 * turns it into steps for the binary forms, so the source stays unchanged.
 */
#include "dwf/duzizu/drawables/point_set.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/drawables/origin.h"

using namespace w2d;

WT_Point_Set_Data::WT_Point_Set_Data(const WT_Point_Set_Data& other, bool copy)
    : m_points(other.m_points), m_transformed(other.m_transformed), m_relative(other.m_relative) {
    if (copy) edit();
}

WT_Point_Set_Data& WT_Point_Set_Data::operator=(const WT_Point_Set_Data& other) {
    // The flags are saved first because `set` clears them, and `other` may be this very set.
    const bool transformed = other.m_transformed, relative = other.m_relative;
    WT_Point_Set_Data::set(other.count(), other.m_points.data(), true);
    m_transformed = transformed;
    m_relative = relative;
    return *this;
}

void WT_Point_Set_Data::set(int32_t count, const WT_Logical_Point* points, bool copy) {
    const std::span given(points, points && count > 0 ? count : 0);
    // The new vector is complete before the old one goes, so with `copy` the given points may lie
    // in `m_room` itself.
    m_room = copy ? std::vector(given.begin(), given.end()) : std::vector<WT_Logical_Point>();
    m_points = copy ? m_room : given;
    m_transformed = m_relative = false;
}

std::span<WT_Logical_Point> WT_Point_Set_Data::edit() {
    if (!owns_points()) {
        m_room.assign(m_points.begin(), m_points.end());
        m_points = m_room;
    }
    // After `widen` the list can lie in the middle of the room, so its offset has to be worked
    // out.
    return std::span(m_room).subspan(m_points.data() - m_room.data(), m_points.size());
}

// Returns the whole list with `front` and `back` places added, which the caller has to fill. A new
// room is twice the size needed, with the spare half split between both ends: 4 points and 2 more
// behind them need 6, so the room has 12 and the list takes places 3 to 8.
std::span<WT_Logical_Point> WT_Point_Set_Data::widen(size_t front, size_t back) {
    const size_t size = front + m_points.size() + back;
    // `count` returns an int32_t, which a longer list would overflow.
    if (size > INT32_MAX) throw WT_Result(WT_Result::Out_Of_Memory);
    size_t start = owns_points() ? m_points.data() - m_room.data() : 0;
    if (start < front || start - front + size > m_room.size()) {
        std::vector<WT_Logical_Point> room(2 * size);
        start = size / 2 + front;
        std::ranges::copy(m_points, room.begin() + start);
        m_room = std::move(room);
    }
    const auto widened = std::span(m_room).subspan(start - front, size);
    m_points = widened;
    return widened;
}

void WT_Point_Set_Data::transform(const WT_Transform& transform) {
    if (m_transformed) return;
    for (WT_Logical_Point& point : edit()) point = point.transform(transform);
    m_transformed = true;
}

// The order of the list matters, since each step counts from the point before: with a last point
// of (10, 10), the points (12, 10) and (12, 15) become (2, 0) and (0, 5).
void WT_Point_Set_Data::to_relative(WT_File& file) {
    if (m_relative) return;
    for (WT_Logical_Point& point : edit()) point = file.to_relative(point);
    m_relative = true;
}

void WT_Point_Set_Data::to_absolute(WT_File& file) {
    if (!m_relative) return;
    for (WT_Logical_Point& point : edit()) point = file.from_relative(point);
    m_relative = false;
}

bool WT_Point_Set_Data::first_fits_16() const { return m_relative && (m_points.empty() || m_points[0].fits_16()); }

bool WT_Point_Set_Data::rest_fits_16() const {
    return m_relative && (m_points.empty() || std::ranges::all_of(m_points.subspan(1), &WT_Logical_Point::fits_16));
}

bool WT_Point_Set_Data::operator==(const WT_Point_Set_Data& other) const {
    return m_transformed == other.m_transformed && m_relative == other.m_relative &&
           std::ranges::equal(m_points, other.m_points);
}

WT_Result WT_Point_Set_Data::read_pairs(WT_File& file, size_t count) {
    overwrite(0);
    return file.all_or_nothing([&] { return read_more_pairs(file, count); });
}

WT_Result WT_Point_Set_Data::read_more_pairs(WT_File& file, size_t count) {
    // An announced count may exceed what really follows, so the list grows point by point, and no
    // further than the budget allows. With points of 8 bytes, 1600 bytes left allow 100.
    const size_t affordable = std::min(count, file.budget.left() / bytes_per_point);
    while (m_points.size() < affordable) {
        WT_Logical_Point point;
        WT_TRY(file.input().scan([&](auto& next, auto end) { return parse_point(next, end, point); }));
        widen(0, 1).back() = point;
    }
    if (m_points.size() < count) return WT_Result::Out_Of_Memory;
    // This waits for the last point because the flag covers the whole list: points added after a
    // transform would be left out.
    if (file.options.apply_transform) transform(file.options.transform);
    return WT_Result::Success;
}

void WT_Point_Set::clear() {
    set(0, nullptr, false);
    m_announced = 0;
}

WT_Result WT_Point_Set::read_ascii(WT_File& file) {
    // Zero means that no list is under way. If 5 points are announced and the data ends after 3,
    // the next call skips this block and reads the other 2.
    if (m_announced == 0) {
        int32_t count = 0;
        WT_TRY(file.read_text(count));
        if (count < 1) return WT_Result::Corrupt_Data;
        m_announced = count;
        overwrite(0);
    }
    WT_TRY(read_more_pairs(file, m_announced));
    m_announced = 0;
    return WT_Result::Success;
}

template <class Step>
WT_Result WT_Point_Set::read_binary(WT_File& file) {
    if (m_announced == 0) WT_TRY(file.read_count(m_announced));
    // The steps are read in one go, so only the count has to survive a lack of data.
    WT_TRY(read_steps<Step>(file, m_announced));
    m_announced = 0;
    return WT_Result::Success;
}

WT_Result WT_Point_Set::read_binary_32(WT_File& file) { return read_binary<WT_Logical_Point>(file); }

WT_Result WT_Point_Set::read_binary_16(WT_File& file) { return read_binary<WT_Logical_Point_16>(file); }

WT_Result WT_Point_Set::discard(WT_Result result) {
    // After a failure the points stay, because a skipped list is resumed in the same way as one
    // that is read.
    if (result == WT_Result::Success) overwrite(0);
    return result;
}

WT_Result WT_Point_Set::serialize(WT_File& file, char ascii_opcode, char opcode_32, char opcode_16) const {
    if (count() == 0) return WT_Result::Success;
    if (file.options.allow_binary_data && fits_count(count())) {
        Step_Writer steps(file, *this);
        WT_TRY(steps.write_opcode(opcode_32, opcode_16));
        WT_TRY(file.write_count(count()));
        return steps.write_all();
    }

    constexpr int32_t points_per_line = 4;
    const Outgoing_Points outgoing(file, *this);
    WT_TRY(write_ascii(file, new_geometry_line, ascii_opcode, ' ', count()));
    for (int32_t i = 0; i < count(); ++i) {
        WT_TRY(write_spaced_point(file, outgoing.points()[i], i > 0 && i % points_per_line == 0));
    }
    return WT_Result::Success;
}

namespace w2d {

Outgoing_Points::Outgoing_Points(const WT_File& file, const WT_Point_Set_Data& points)
    : WT_Point_Set_Data(points, false) {
    if (file.options.apply_transform) transform(file.options.transform);
}

WT_Result write_spaced_point(WT_File& file, WT_Logical_Point point, bool on_new_line) {
    return on_new_line ? write_ascii(file, new_geometry_line, "    ", point) : write_ascii(file, ' ', point);
}

Step_Writer::Step_Writer(WT_File& file, const WT_Point_Set_Data& points, bool allow_origin)
    : m_file(file), m_steps(file, points) {
    // An origin takes nine bytes, and each short step saves four.
    const bool origin_pays = allow_origin && !m_steps.relative() && m_steps.count() >= 3;
    // Has to be taken before the points become steps, since an origin needs the absolute position.
    const WT_Logical_Point start = m_steps.points().front();
    m_steps.to_relative(file);
    // From a last point of (0, 0), the points (100000, 0), (100005, 0) and (100005, 7) have only a
    // first step that is too long. An origin and three short steps take 9 + 12 = 21 bytes, against
    // 24 for long ones. With two points it would be 17 against 16.
    m_wide = !m_steps.rest_fits_16() || !(m_steps.first_fits_16() || origin_pays);
    if (!m_wide && !m_steps.first_fits_16()) m_origin = start;
}

WT_Result Step_Writer::write_opcode(char opcode_32, char opcode_16) const {
    if (m_origin) WT_TRY(WT_Origin(*m_origin).serialize(m_file, false));
    return m_file.write(m_wide ? opcode_32 : opcode_16);
}

WT_Result Step_Writer::write(size_t index) const {
    // The origin already is the first point, so the step to it is zero.
    const WT_Logical_Point step = index == 0 && m_origin ? WT_Logical_Point() : m_steps.points()[index];
    return m_wide ? m_file.write(step) : m_file.write(step.narrowed());
}

WT_Result Step_Writer::write_all() const {
    for (int32_t i = 0; i < m_steps.count(); ++i) WT_TRY(write(i));
    return WT_Result::Success;
}

}  // namespace w2d
