/*
 * Reads, writes and compares the region that drawables are clipped to. Synchronising compares a
 * viewport with the current one of the file, writes it if they differ and then makes it the
 * current one. The units are tracked apart from the rest, since they are written only when they
 * differ from the last ones written. An incarnation number identifies contents cheaply: reading
 * and the constructors that take a file give a new one, and the setters drop it when they change
 * something.
 */
#include "dwf/duzizu/navigation/viewport.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/drawables/point_set.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

constexpr int units_indentation = 5;
// Being negative, it makes equals compare the contents.
constexpr int32_t no_incarnation = -1;

// The points of `contour` that the file's version has a place for.
std::span<const WT_Logical_Point> points_for(const WT_File& file, const WT_Contour_Set* contour) {
    if (!contour || contour->contour_count() == 0) return {};
    // An older version gets the first contour alone: with counts of 4 and 3, the first 4 of the 7
    // points.
    if (file.options.target_version >= first_version_with_contour_sets) return contour->points();
    return contour->points().first(contour->counts()[0]);
}

}  // namespace

WT_Result WT_Viewport_Option_Viewport_Units::read_operands(WT_Object&, const WT_Option_Opcode& opcode, WT_File& file) {
    return units.read_operands(opcode, file);
}

WT_Result WT_Viewport_Option_Viewport_Units::serialize(const WT_Object&, WT_File& file) const {
    return units.serialize(file);
}

WT_Viewport::WT_Viewport(WT_File& file, const WT_Counted_String& name, int32_t count, const WT_Logical_Point* points)
    : m_incarnation(file.new_incarnation()), m_name(name), m_contour(std::in_place, file, count, points) {}

WT_Viewport::WT_Viewport(WT_File& file, const WT_Counted_String& name, const WT_Contour_Set& contour, bool copy)
    : m_incarnation(file.new_incarnation()), m_name(name), m_contour(std::in_place, contour, copy) {}

WT_Viewport& WT_Viewport::operator=(const WT_Viewport& other) {
    // Units of the other viewport replace these, but if it has none, these stay and still count as
    // set. The incarnation is copied in either case, so equals can call the two alike although
    // their units differ.
    if (other.m_has_units) m_option = other.m_option;
    m_has_units |= other.m_has_units;
    m_incarnation = other.m_incarnation;
    m_name = other.m_name;
    m_contour = other.m_contour;
    return *this;
}

void WT_Viewport::set_name(const WT_Counted_String& name) {
    m_incarnation = no_incarnation;
    m_name = name;
}

WT_Result WT_Viewport::set(const WT_Contour_Set* contour, bool copy) {
    // This also covers null when there is no contour. It is needed for the viewport's own contour,
    // because emplace destroys the old value before it builds the new one from the argument.
    if (contour == this->contour()) return WT_Result::Success;
    m_incarnation = no_incarnation;
    return guarded([&] {
        if (contour)
            m_contour.emplace(*contour, copy);
        else
            m_contour.reset();
        return WT_Result();
    });
}

void WT_Viewport::set_units(const WT_Units& units) {
    m_incarnation = no_incarnation;
    m_option.units = units;
    m_has_units = true;
}

bool WT_Viewport::equals(const WT_Viewport& other) const {
    // Equal numbers settle the matter without a look at the points. Two viewports without a number
    // are compared by contents, where has_units plays no part.
    if (m_incarnation >= 0 && m_incarnation == other.m_incarnation) return true;
    return m_name == other.m_name && m_option == other.m_option && m_contour == other.m_contour;
}

WT_Result WT_Viewport::read(const WT_Opcode& opcode, WT_File& file) {
    m_name = {};
    m_contour.reset();
    m_option.units = {};
    m_has_units = false;

    uint8_t next = 0;
    WT_TRY(m_name.read_operands(file));
    WT_TRY(file.peek_past_blanks(next));
    // A parenthesis right after the name means that there is no contour.
    if (next != ')') WT_TRY(read_contour(file));
    WT_Option_Opcode option;
    WT_TRY(read_options(file, option, [&] { return read_option(option, file); }));
    WT_TRY(opcode.skip_past_matching_paren(file));
    // The number is taken last, once the whole operand has been read.
    m_incarnation = file.new_incarnation();
    return WT_Result::Success;
}

WT_Result WT_Viewport::read_contour(WT_File& file) {
    // Older streams hold a bare list of points, which becomes a single contour. The contour copies
    // them, so the local list may go.
    if (file.stream_version() < first_version_with_contour_sets) {
        WT_Point_Set list;
        WT_TRY(list.read_ascii(file));
        m_contour.emplace(file, list.count(), list.points().data());
        return WT_Result::Success;
    }
    WT_Opcode opcode;
    WT_Result made;
    WT_TRY(opcode.read_opcode(file));
    // This object only tells which class the opcode stands for. The operands are read into
    // m_contour instead.
    const auto object = opcode.make_object_for_opcode(file.rendition(), made);
    if (!object || object->class_id() != Contour_Set_ID) return WT_Result::Corrupt_Data;
    return m_contour.emplace().read_operands(opcode, file);
}

WT_Result WT_Viewport::read_option(const WT_Option_Opcode& option, WT_File& file) {
    // Other options are passed over, so they do not make the viewport unreadable.
    if (option.token() != WT_Units::opcodes.tokens[0]) return skip_option(file, option);
    m_has_units = true;
    return m_option.read_operands(*this, option, file);
}

WT_Result WT_Viewport::serialize(WT_File& file) const {
    const auto operand = [this](WT_File& to) -> WT_Result {
        // Without points the operand stays empty and "(Viewport)" is all that is written.
        if (points_for(to, contour()).empty()) return WT_Result::Success;
        // This holds until the operand is complete, so it covers the name, the contour and the
        // units.
        const Override text_only(to.options.allow_binary_data, false);
        WT_TRY(write_ascii(to, ' ', m_name));
        WT_TRY(write_contour(to));
        return write_changed_units(to);
    };
    WT_TRY(preamble(file));
    return write_whole(file, new_line, "(Viewport", operand, ')');
}

WT_Result WT_Viewport::write_contour(WT_File& file) const {
    // The form must match what read_contour expects for the same version: a plain point list
    // before contour sets, a nested contour set from then on.
    if (file.options.target_version < first_version_with_contour_sets) {
        const auto points = points_for(file, contour());
        return WT_Point_Set(static_cast<int32_t>(points.size()), points.data(), false).serialize(file, ' ', 0, 0);
    }
    return write_ascii(
        file, ' ', [this](WT_File& to) { return m_contour->serialize(to, true); }, ' ');
}

// The current viewport's units are always the last that were written, whichever way the viewport came.
WT_Result WT_Viewport::write_changed_units(WT_File& file) const {
    WT_Viewport& in_force = current<WT_Viewport>(file);
    if (!m_has_units || m_option == in_force.m_option) return WT_Result::Success;
    const Override deeper(file.tab_level, file.tab_level + units_indentation);
    WT_TRY(m_option.serialize(*this, file));
    // Recorded here and not in sync, so that a direct call of serialize counts too. It also drops
    // the incarnation of the current viewport, as its contents have changed.
    in_force.set_units(units());
    return WT_Result::Success;
}

WT_Result WT_Viewport::sync(WT_File& file) const {
    WT_Viewport& in_force = current<WT_Viewport>(file);
    if (equals(in_force)) return WT_Result::Success;
    WT_TRY(serialize(file));
    // The assignment below may bring units that were not written, as when this viewport has units
    // but no contour. Recording those as in force would make a later viewport with the same units
    // leave them out.
    const WT_Units written = in_force.units();
    in_force = *this;
    // Set directly because set_units would drop the incarnation just copied, by which the next
    // sync of the same viewport sees at once that nothing has changed.
    in_force.m_option.units = written;
    return WT_Result::Success;
}
