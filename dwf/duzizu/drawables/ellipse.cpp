/*
 * Reads and writes circles, arcs and ellipses in their binary and text forms, and finds the box
 * around them. Reading fills a local `Shape`, transforms it if asked to, and brings its angles
 * into one convention before the object takes it over. There the end lies just behind the arc and,
 * unless an old stream gave equal angles, is greater than the start, even if that takes it past
 * `full_turn`. Writing works on a copy, undoes the convention for old targets, and then picks the
 * opcode that fits the shape.
 */
#include "dwf/duzizu/drawables/ellipse.h"

#include <cmath>
#include <numbers>

#include "dwf/duzizu/drawables/needs.h"

using namespace w2d;

namespace {

constexpr uint8_t circle_16 = 0x12, circle_32 = 'r', circular_arc = 0x92, ellipse_32 = 'e';
constexpr uint8_t text_circle = 'R', text_ellipse = 'E';

// Up to this version, the end angle of an arc is its last step, not the one behind it.
constexpr int32_t last_version_with_inclusive_end = 30;

constexpr double pi = std::numbers::pi;

// The single precision decides on which side of a whole number the sides of a box fall.
double radians(uint32_t angle) { return static_cast<float>(angle * 6.283185308) / float{WT_Ellipse::full_turn}; }

}  // namespace

void WT_Ellipse::Shape::transform(const WT_Transform& transform) {
    // The flag keeps an ellipse that was transformed while being read from being transformed again
    // when it is written.
    if (transformed) return;
    centre = centre.transform(transform);
    // A mirroring scale must not make a radius negative: a circle of radius 10 under scales of -2
    // and 1 gets the radii 20 and 10, and is then written as an ellipse.
    major = trunc_i32(std::abs(major * transform.x_scale));
    minor = trunc_i32(std::abs(minor * transform.y_scale));
    // A rotation of 90 adds a quarter of `full_turn`, one of 270 three quarters.
    tilt += transform.rotation / 90 * (full_turn / 4);
    transformed = true;
}

WT_Result WT_Ellipse::Shape::read_steps(uint8_t opcode, WT_File& file) {
    // The stream has 16 bits for the end angle, but `end` must also hold values of `full_turn` and
    // more.
    uint16_t short_end = 0;
    if (opcode == circle_16) {
        WT_Logical_Point_16 step;
        uint16_t radius = 0;
        WT_TRY(read_binary(file, step, radius));
        centre = step;
        major = radius;
    } else {
        WT_TRY(read_binary(file, centre, major));
    }
    // The default for the circular forms; only the ellipse brings a second radius.
    minor = major;
    if (opcode == circular_arc) WT_TRY(read_binary(file, start, short_end));
    if (opcode == ellipse_32) WT_TRY(read_binary(file, minor, start, short_end, tilt));
    if (opcode == circular_arc || opcode == ellipse_32) end = short_end;
    centre = file.from_relative(centre);
    return WT_Result::Success;
}

WT_Result WT_Ellipse::Shape::read_text(const WT_Opcode& opcode, WT_File& file) {
    const bool circle = opcode.byte() == text_circle || opcode.token() == "(Circle";
    const bool extended = opcode.type() == WT_Opcode::Extended_ASCII;
    if (extended && !circle && opcode.token() != "(Ellipse") return WT_Result::Wrong_Opcode_Form;

    WT_TRY(read_ascii(file, centre, major));
    minor = major;
    if (!circle) WT_TRY(read_ascii(file, ',', minor));
    // With a start of 0, `read` turns this into `full_turn` for newer streams, and leaves the
    // angles equal for old ones.
    if (circle) end = 0;
    if (!extended) return WT_Result::Success;

    WT_Logical_Point angles;
    // The two angles have the text form of a point, which is also how `write_text` puts out those
    // of a circle.
    WT_TRY(file.read_text(angles));
    // Tested before the remainders are taken, since `%` keeps the sign of a negative number.
    if (angles.x < 0 || angles.y < 0) return WT_Result::Corrupt_Data;
    start = angles.x % full_turn;
    end = angles.y % (2 * full_turn);
    if (!circle) WT_TRY(file.read_text(tilt));
    return opcode.skip_past_matching_paren(file);
}

WT_Result WT_Ellipse::read(const WT_Opcode& opcode, WT_File& file) {
    const uint8_t byte = opcode.byte();
    const bool is_text = opcode.type() != WT_Opcode::Single_Byte || byte == text_circle || byte == text_ellipse;
    // A local shape, so that a failed read leaves the object as it was.
    Shape shape;
    WT_TRY(is_text ? shape.read_text(opcode, file) : shape.read_steps(byte, file));
    if (file.options.apply_transform) shape.transform(file.options.transform);

    const bool old = file.stream_version() <= last_version_with_inclusive_end;
    // In an old stream equal angles are the whole ellipse and stay as they are. Otherwise 10 to 20
    // becomes 10 to 21 there. In any stream, an end that is not beyond the start gets a full turn
    // more: 300 to 100 becomes 300 to `full_turn` + 100.
    if (!old || shape.start != shape.end) {
        if (old && shape.end < full_turn) ++shape.end;
        if (shape.end <= shape.start) shape.end += full_turn;
    }
    edit() = shape;
    return WT_Result::Success;
}

// The forms of circles have no tilt: it goes into their angles.
WT_Result WT_Ellipse::Shape::write_steps(WT_File& file) const {
    const WT_Logical_Point step = file.to_relative(centre);
    if (major != minor) return write_binary(file, ellipse_32, step, major, minor, start, uint16_t(end), tilt);
    // The casts cut the angles to 16 bits. Where that puts the end at or before the start, `read`
    // adds the turn again.
    if (start != end)
        return write_binary(file, circular_arc, step, major, uint16_t(start + tilt), uint16_t(end + tilt));
    // The short form is used for radii up to 32767 only, although its field is read as unsigned: a
    // radius of 40000 takes the long form.
    if (!step.fits_16() || major < 0 || major > INT16_MAX) return write_binary(file, circle_32, step, major);
    return write_binary(file, circle_16, step.narrowed(), uint16_t(major));
}

WT_Result WT_Ellipse::Shape::write_text(WT_File& file) const {
    WT_TRY(new_geometry_line(file));
    if (major == minor) {
        if (start == uint16_t(end)) return write_ascii(file, "R ", centre, ' ', major);
        // With a tilt of 50, an arc from 100 to 200 is written with the angles 150 and 250. An
        // ellipse keeps its angles and states the tilt separately.
        const WT_Logical_Point angles(uint16_t(start + tilt), uint16_t(end + tilt));
        return write_ascii(file, "(Circle ", centre, ' ', major, ' ', angles, ')');
    }
    if (start == end && tilt == 0) return write_ascii(file, "E ", centre, ' ', major, ',', minor);
    return write_ascii(file, "(Ellipse ", centre, ' ', major, ',', minor, ' ', start, ',', end, ' ', tilt, ')');
}

WT_Result WT_Ellipse::serialize(WT_File& file, bool filled) const {
    Shape shape = m_shape;
    // The reverse of the step in `read`: 10 to 21 goes out as 10 to 20. An arc of a single unit,
    // such as 10 to 11, would get equal angles, and is refused before anything is written.
    if (file.options.target_version <= last_version_with_inclusive_end && shape.start != uint16_t(shape.end)) {
        shape.end = uint16_t(shape.end - 1);
        // Equal angles are the whole ellipse.
        if (shape.end == shape.start) return WT_Result::Usage_Error;
    }
    WT_TRY(file.flush_deferred_drawable());
    WT_TRY(sync_with_fill(file, filled ? needs::filled_ellipse : needs::outline_ellipse, filled));
    // Comes before the choice of an opcode, because unequal scales can turn a circle into an
    // ellipse.
    if (file.options.apply_transform) shape.transform(file.options.transform);
    return file.options.allow_binary_data ? shape.write_steps(file) : shape.write_text(file);
}

bool WT_Ellipse::angle_in_range(double angle, double from, double to) {
    // The way from `from` to `angle`, in the direction of `to`, is brought into one turn and
    // compared with the length of the arc. From 3π/2 to 5π/2, the angle 0 gives -3π/2, which
    // becomes π/2; that is within π, so it is in range.
    const double travelled = from < to ? angle - from : from - angle;
    return travelled - 2 * pi * std::floor(travelled / (2 * pi)) <= std::abs(to - from);
}

// Both ends of the arc, and each side of the whole ellipse's box that the arc touches. One more unit up and to the
// right makes up for the truncation.
void WT_Ellipse::update_bounds(WT_File* file) {
    const double a = major(), b = minor(), from = radians(start()), to = radians(end());
    const double cos_t = std::cos(radians(tilt())), sin_t = std::sin(radians(tilt()));
    // The angle is the parameter of the ellipse before its tilt, not the direction seen from the
    // centre; the two differ when the radii do.
    const auto offset_at = [&](double angle) {
        const double x = a * std::cos(angle), y = b * std::sin(angle);
        return WT_Point_Double{std::trunc(x * cos_t - y * sin_t), std::trunc(x * sin_t + y * cos_t)};
    };
    const auto add = [&](double x, double y, int more) {
        extend_bounds({trunc_i32(centre().x + x + more), trunc_i32(centre().y + y + more)}, file);
    };

    const WT_Point_Double first = offset_at(from);
    for (const auto [x, y] : {first, offset_at(to)}) {
        add(x, y, 0);
        add(x, y, 1);
    }

    // Half the sides of the box around the whole tilted ellipse. `right` and `top` are the
    // parameters at which it touches them, and the opposite sides are half a turn away. Radii of
    // 10 and 5 without tilt give 10 and 5, touched at 0 and π/2.
    const double half_width = std::trunc(std::hypot(a * cos_t, b * sin_t));
    const double half_height = std::trunc(std::hypot(a * sin_t, b * cos_t));
    const double right = std::atan2(-b * sin_t, a * cos_t), top = std::atan2(b * cos_t, a * sin_t);
    // Equal angles need their own test, since a range of no length would leave out nearly every
    // angle.
    const auto on_arc = [&](double angle) { return start() == end() || angle_in_range(angle, from, to); };
    // The other coordinate is that of the first end, which is in the box already, so each call
    // moves one side only.
    if (on_arc(right)) add(half_width, first.y, 1);
    if (on_arc(right - pi)) add(-half_width, first.y, 0);
    if (on_arc(top)) add(first.x, half_height, 1);
    if (on_arc(top - pi)) add(first.x, -half_height, 0);
}
