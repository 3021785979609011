/*
 * Reads a text from its parenthesized form, its binary forms or the older binary layouts, writes
 * it in one of the first two, and works out its bounds. Whatever the form, `read` ends with
 * absolute coordinates, transformed if the file asks for that. `serialize` brings the file's
 * attributes up to date and lets `write` work on a copy, which is transformed and, for binary,
 * made relative. In binary the options have a fixed order, which reading and writing must share.
 */
#include "dwf/duzizu/drawables/text.h"

#include <cmath>

#include "dwf/duzizu/drawables/needs.h"
#include "platform/text/text_extent.h"

using namespace w2d;

namespace {

constexpr char plain_opcode = 'x', full_opcode = '\x18';

// Before this version both binary opcodes have other layouts, which carry fields of the font.
constexpr int32_t first_version_without_font = 32;

constexpr size_t face_name_length = 31;

// A field for `read_binary`: an option of `text`.
auto option(WT_Text& text, WT_Option& option) {
    // The option is captured by reference, so it must outlive the call of `read_binary`. The
    // opcode is an empty one, as binary options have no head of their own.
    return [&](WT_File& file) { return option.read_operands(text, WT_Option_Opcode(), file); };
}

// A field for `read_binary`: the bare value of a font option.
auto value_of(auto& option) {
    return [&option](WT_File& file) -> WT_Result {
        auto value = option.value();
        WT_TRY(file.read(value));
        // Set only after a successful read, so a failure leaves the option as it was.
        option.set(value);
        return WT_Result::Success;
    };
}

WT_Result read_old_string(WT_File& file, WT_Counted_String& string) {
    int32_t length = 0;
    std::u16string units;
    WT_TRY(read_binary(file, count_into(length), array(units, length)));
    string.set(units);
    return WT_Result::Success;
}

// In logical units; none when no font is installed.
std::optional<WT_Point_Double> extent(const WT_Counted_String& string, const WT_Font& font) {
    const WT_Font_Style style = font.style().value();
    const TextFace face{.name = std::u16string(font.font_name().value().units().substr(0, face_name_length)),
                        .charset = font.charset().value(),
                        .pitch_family = static_cast<uint8_t>(font.pitch().value() | font.family().value()),
                        .bold = style.bold,
                        .italic = style.italic,
                        .underline = style.underlined};
    int32_t em = 0, width = 0, height = 0;
    const std::u16string_view units = string.units();
    if (!measure_text(face, units.data(), static_cast<int32_t>(units.size()), em, width, height)) return std::nullopt;
    const double size = font.height().value();
    // The font is measured in units of its em and scaled to its height: a width of 1000 at an em
    // of 2000 becomes 50 for a height of 100.
    return WT_Point_Double{std::trunc(width * size / em), std::trunc(height * size / em)};
}

}  // namespace

WT_Text::WT_Text(const WT_Logical_Point& position, const WT_Counted_String& string, const WT_Logical_Point* bounds,
                 uint16_t overscore_count, const uint16_t* overscore, uint16_t underscore_count,
                 const uint16_t* underscore)
    : WT_Text(position, string) {
    m_bound_points.set(bounds);
    m_overscore.set(overscore_count, overscore);
    m_underscore.set(underscore_count, underscore);
}

void WT_Text::transform(const WT_Transform& transform) {
    if (m_transformed) return;
    m_position = m_position.transform(transform);
    m_bound_points.transform(transform);
    m_transformed = true;
    // Bounds worked out before are in the old coordinates.
    bounds_set = false;
}

void WT_Text::relativize(WT_File& file) {
    if (std::exchange(m_relativized, true)) return;
    // The position comes before the bound points here and in `de_relativize`, because it moves the
    // file's last point.
    m_position = file.to_relative(m_position);
    m_bound_points.relativize(file);
}

void WT_Text::de_relativize(WT_File& file) {
    if (!std::exchange(m_relativized, false)) return;
    m_position = file.from_relative(m_position);
    m_bound_points.de_relativize(file);
}

WT_Result WT_Text::read(const WT_Opcode& opcode, WT_File& file) {
    *this = WT_Text();
    if (opcode.type() == WT_Opcode::Extended_ASCII) {
        WT_TRY(read_text_form(opcode, file));
    } else if (file.stream_version() >= first_version_without_font) {
        WT_TRY(read_binary_form(opcode, file));
    } else {
        WT_TRY(read_old_form(opcode, file));
    }
    // Does something only after `read_binary_form`, which alone sets the flag. It has to come
    // before the transform, which takes absolute points and not steps.
    de_relativize(file);
    if (file.options.apply_transform) transform(file.options.transform);
    return WT_Result::Success;
}

WT_Result WT_Text::read_binary_form(const WT_Opcode& opcode, WT_File& file) {
    m_relativized = true;
    WT_TRY(read_binary(file, m_position, m_string));
    // The plain form ends with the string.
    if (opcode.byte() == plain_opcode) return WT_Result::Success;
    WT_TRY(read_binary(file, option(*this, m_overscore), option(*this, m_underscore), option(*this, m_bound_points)));
    // Streams of earlier versions end here, and reading on would take the next opcode for an
    // option.
    if (file.stream_version() < first_package_version) return WT_Result::Success;
    return read_binary(file, option(*this, m_char_pos));
}

WT_Result WT_Text::read_text_form(const WT_Opcode& opcode, WT_File& file) {
    // The option's id is the index, so the order of this table is part of the format. The null
    // entry makes the option be skipped.
    WT_Option* const by_id[] = {nullptr, &m_overscore, &m_underscore, &m_bound_points, &m_char_pos};
    WT_Text_Option_Opcode head;
    WT_TRY(read_ascii(file, m_position, m_string));
    WT_TRY(read_options(file, head, [&]() -> WT_Result {
        WT_Option* const option = by_id[head.option_id()];
        if (!option) return skip_option(file, head);
        // `read` starts from a fresh object, so an option that is materialized here has come twice
        // in the same text.
        if (option->materialized) return WT_Result::Internal_Error;
        return option->read_operands(*this, head, file);
    }));
    return opcode.skip_past_matching_paren(file);
}

// In these layouts it is the byte "x" that has the options.
WT_Result WT_Text::read_old_form(const WT_Opcode& opcode, WT_File& file) {
    const bool has_options = opcode.byte() == plain_opcode;
    WT_Font font;
    if (has_options) {
        WT_TRY(read_binary(file, value_of(font.width_scale()), value_of(font.spacing()), value_of(font.flags()),
                           value_of(font.oblique()), option(*this, m_overscore), option(*this, m_underscore)));
    }
    WT_TRY(read_binary(file, value_of(font.rotation()), value_of(font.height()), m_position));
    // Made absolute at once, because the old bound points count from it. The flag stays off, so
    // `read` does not convert it a second time.
    m_position = file.from_relative(m_position);
    if (has_options) WT_TRY(read_old_bound_points(file));
    WT_TRY(read_old_string(file, m_string));

    if (file.options.apply_transform) {
        // `read` transforms only the position and the bound points, so the height is scaled here:
        // 200 becomes 100 at a `y_scale` of 0.5.
        font.height().set(trunc_i32(font.height().value() * file.options.transform.y_scale));
    }
    // The text keeps a copy of the font its operand carried, besides the font being processed for
    // the file. Without the options, the fields that were not read keep their defaults.
    m_carried_font = std::make_shared<WT_Font>(font);
    font.process(file);
    return WT_Result::Success;
}

WT_Result WT_Text::read_old_bound_points(WT_File& file) {
    WT_Logical_Point to_last, to_third, to_first, to_second;
    // The parts of the first two corners are interleaved in the stream, so the order of these
    // arguments must stay.
    WT_TRY(read_binary(file, to_last, to_third, to_first.x, to_second.y, to_first.y, to_second.x));
    const WT_Logical_Point first = m_position + to_first;
    // The last corner counts from the first, not from the third. For a position of (100, 100) and
    // offsets `to_first` (0, -5), `to_second` (40, 0), `to_third` (0, 20) and `to_last` (0, 20),
    // the corners are (100, 95), (140, 95), (140, 115) and (100, 115).
    const WT_Logical_Point corners[] = {first, first + to_second, first + to_second + to_third, first + to_last};
    return m_bound_points.set(corners);
}

WT_Result WT_Text::serialize(WT_File& file) const {
    // Readers of the old versions would take the binary forms for their own layouts. In the others score lines stand
    // only together with bound points.
    const bool has_score_lines = m_overscore.count() > 0 || m_underscore.count() > 0;
    // `write` takes the plain form when there are no bound points, and that would drop the score
    // lines.
    const bool binary = file.options.allow_binary_data && file.options.target_version >= first_version_without_font &&
                        !(has_score_lines && m_bound_points.points().empty());

    // A text is not held back itself, so an earlier drawable that is must go out first to keep the
    // order.
    WT_TRY(file.flush_deferred_drawable());
    // The font may lack only what the file's transform makes of it.
    file.wanted_rendition().font().rotation();
    WT_TRY(sync(file, needs::text));

    // `write` goes by this option, so it holds the choice made above until the text is written.
    const Override form(file.options.allow_binary_data, binary);
    return WT_Text(*this).write(file);
}

WT_Result WT_Text::write(WT_File& file) {
    // Comes before `relativize`, since steps have to be taken between points in the file's
    // coordinates.
    if (file.options.apply_transform) transform(file.options.transform);
    if (!file.options.allow_binary_data) {
        WT_TRY(write_ascii(file, new_geometry_line, "(Text ", m_position, ' ', m_string));
        WT_TRY(write_options(file));
        return file.write(')');
    }
    relativize(file);
    const bool plain = m_bound_points.points().empty();
    WT_TRY(write_binary(file, plain ? plain_opcode : full_opcode, m_position, quoted(m_string)));
    return plain ? WT_Result() : write_options(file);
}

WT_Result WT_Text::write_options(WT_File& file) const {
    WT_TRY(m_overscore.serialize(*this, file));
    WT_TRY(m_underscore.serialize(*this, file));
    WT_TRY(m_bound_points.serialize(*this, file));
    // `read_binary_form` expects this last option only from the package versions on.
    return targets_package(file) ? m_char_pos.serialize(*this, file) : WT_Result();
}

void WT_Text::update_bounds(WT_File* file) {
    // Bound points, where they enclose something, take the place of measuring the string.
    if (!m_bound_points.box().empty()) return extend_bounds(m_bound_points.points(), nullptr);
    extend_bounds(m_position, nullptr);
    // The font comes from the file's rendition, so without a file the bounds are the position
    // alone.
    if (!file || m_string.empty()) return;
    if (const auto size = extent(m_string, file->rendition().font())) {
        // The box reaches from the position towards larger x and y: (100, 200) with an extent of
        // 50 by 12 gives a corner at (150, 212).
        extend_bounds({trunc_i32(m_position.x + size->x), trunc_i32(m_position.y + size->y)}, nullptr);
    }
}
