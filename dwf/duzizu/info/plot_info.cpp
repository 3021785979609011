/*
 * Reads, corrects and writes the sheet, the plotting flag and the inked area. How the rotation of
 * a sheet is spelled depends on the version, of the stream when reading and of the target when
 * writing. A sheet that was read is stored in the current rendition and corrected there if the
 * creator is known for wrong sizes, so the creator has to be read before it.
 */
#include "dwf/duzizu/info/plot_info.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

enum class Rotation_Form { Absent, Word, Degrees };

Rotation_Form rotation_form(int32_t version) {
    // Version 40 falls between the two ranges and uses the word, as do those below 37.
    if (version >= 41) return Rotation_Form::Degrees;
    return version >= 37 && version <= 39 ? Rotation_Form::Absent : Rotation_Form::Word;
}

WT_Result read_rotation(WT_File& file, int32_t& rotation) {
    const Rotation_Form form = rotation_form(file.stream_version());
    if (form == Rotation_Form::Degrees) {
        WT_TRY(file.read_text(rotation));
        // Rounds to the nearest quarter turn: 100 gives 90, and 135 gives 180.
        rotation = 90 * trunc_i32(rotation / 90.0 + 0.5);
    } else if (form == Rotation_Form::Word) {
        WT_Counted_String word;
        WT_TRY(word.read_operands(file));
        // Any word but "flipped" means no rotation.
        rotation = word.equals("flipped") ? 90 : 0;
    }
    return WT_Result::Success;
}

WT_Result write_rotation(WT_File& file) {
    const Rotation_Form form = rotation_form(file.options.target_version);
    const int32_t rotation = file.options.transform.rotation;
    if (form == Rotation_Form::Absent) return WT_Result::Success;
    if (form == Rotation_Form::Word && rotation == 90) return file.write("flipped ");
    // Also serves the word form when nothing is flipped: the "0" written here reads back as a word
    // other than "flipped", thus as 0.
    return write_ascii(file, rotation, ' ');
}

double longer_side(const WT_Plot_Info& info) {
    return std::max(info.upper_right.y - info.lower_left.y, info.upper_right.x - info.lower_left.x);
}

// The paper size is in inches although it is called millimetres; the margins are right.
void correct_paper_size(WT_Plot_Info& info) {
    // Must be taken before the edges move, because the matrix is rescaled by the ratio of the new
    // side to this one.
    const double old_side = longer_side(info);
    const auto enlarge = [](double& paper, double& far_edge) {
        // The distance from the far edge to the end of the paper is kept. Paper of 11 with an edge
        // at 10.75 becomes 279.4 with an edge at 279.15.
        const double margin = paper - far_edge;
        paper *= 25.4;
        far_edge = paper - margin;
    };
    enlarge(info.paper_width, info.upper_right.x);
    enlarge(info.paper_height, info.upper_right.y);

    WT_Matrix2D& matrix = info.paper_transform;
    // The extent stays 0 if the scale or the old side is 0, and the matrix is then left alone,
    // which avoids dividing by zero.
    const double logical_extent = matrix[0] == 0 ? 0 : 1.1 * old_side / matrix[0];
    // The factor 1.1 cancels out. With sides of 10.5 before and 278.9 after, a scale of 0.001
    // becomes about 0.0266. Both entries get the same value, whatever `matrix[4]` held.
    if (logical_extent != 0) matrix[0] = matrix[4] = 1.1 * longer_side(info) / logical_extent;
}

}  // namespace

WT_Result WT_Plot_Info::read(const WT_Opcode& opcode, WT_File& file) {
    WT_Counted_String show_word, units_word;
    WT_TRY(show_word.read_operands(file));
    WT_TRY(read_rotation(file, rotation));
    // The numbers go straight into the members, so a failure part way leaves the object partly
    // changed.
    WT_TRY(read_ascii(file, units_word, paper_width, paper_height, lower_left.x, lower_left.y, upper_right.x,
                      upper_right.y, paper_transform, closing(opcode)));
    shown = show_word.equals("show");
    // Any word but "mm" is taken as inches.
    units = units_word.equals("mm") ? Millimeters : Inches;
    return WT_Result::Success;
}

WT_Result WT_Plot_Info::serialize(WT_File& file) const {
    // The enumeration has a fixed underlying type and can hold other numbers, which have no word
    // in the stream.
    if (units != Millimeters && units != Inches) return WT_Result::Internal_Error;
    file.wanted_rendition().blockref();
    WT_TRY(sync(file, WT_Rendition::BlockRef_Bit));
    const std::array lengths{paper_width, paper_height, lower_left.x, lower_left.y, upper_right.x, upper_right.y};
    return write_whole(file, new_line, "(PlotInfo ", shown ? "show " : "hide ", write_rotation,
                       units == Millimeters ? "mm " : "in ", joined(lengths, ' '), ' ', paper_transform, ')');
}

WT_Result WT_Plot_Info::default_callback(WT_Plot_Info& info, WT_File& file) {
    // `copy` refers to the stored sheet, so a correction changes that one and leaves `info` as it
    // was read.
    WT_Plot_Info& copy = file.rendition().plot_info() = info;
    if (file.options.old_creator_fixups && copy.units != Inches) correct_paper_size(copy);
    return WT_Result::Success;
}

WT_Result WT_Plot_Optimized::read(const WT_Opcode& opcode, WT_File& file) {
    int32_t number = 0;
    WT_TRY(read_ascii(file, number, closing(opcode)));
    m_value = number != 0;
    return WT_Result::Success;
}

WT_Result WT_Plot_Optimized::serialize(WT_File& file) const {
    return write_ascii(file, preamble, new_line, "(PlotOptimized ", m_value ? '1' : '0', ')');
}

WT_Result WT_Inked_Area::set(const WT_Logical_Point* bounds) {
    // Copies exactly four points, so the caller's array must have that many and need not outlive
    // the call.
    m_bounds = bounds ? std::optional(std::array{bounds[0], bounds[1], bounds[2], bounds[3]}) : std::nullopt;
    return WT_Result::Success;
}

// The span is empty without bounds, which lets the loops below run without a check of their own.
std::span<WT_Logical_Point> WT_Inked_Area::points() { return m_bounds ? *m_bounds : std::span<WT_Logical_Point>(); }

void WT_Inked_Area::transform(const WT_Transform& transform) {
    for (WT_Logical_Point& point : points()) point = point.transform(transform);
}

void WT_Inked_Area::to_relative(WT_File& file) {
    // Each point is counted from the one before it, so the order of the points matters.
    for (WT_Logical_Point& point : points()) point = file.to_relative(point);
}

void WT_Inked_Area::to_absolute(WT_File& file) {
    for (WT_Logical_Point& point : points()) point = file.from_relative(point);
}

WT_Result WT_Inked_Area::read(const WT_Opcode& opcode, WT_File& file) {
    // `emplace` first sets four points at 0,0; if reading fails, those not yet reached stay there.
    for (WT_Logical_Point& point : m_bounds.emplace()) WT_TRY(file.read_text(point));
    return opcode.skip_past_matching_paren(file);
}

WT_Result WT_Inked_Area::serialize(WT_File& file) const {
    if (targets_package(file)) return WT_Result::Usage_Error;
    WT_TRY(preamble(file));
    if (!m_bounds) return WT_Result::Success;
    // The transform is applied to a copy, so this object keeps its untransformed points.
    WT_Inked_Area area(*this);
    if (file.options.apply_transform) area.transform(file.options.transform);
    return write_ascii(file, new_line, "(InkedArea ", joined(*area.m_bounds, ' '), ')');
}

WT_Result WT_Inked_Area::sync(WT_File& file) const {
    // Keeps synchronisation from running into the `Usage_Error` of `serialize`.
    return targets_package(file) ? WT_Result() : WT_Attribute_Of::sync(file);
}
