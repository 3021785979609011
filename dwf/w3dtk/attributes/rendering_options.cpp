/*
 * One pass over the options serves both reading and writing: the top-level masks go first, and
 * each later operand is present only if those masks and values call for it. So a group's own mask
 * must be coded before the operands it selects, and the sequence of calls is the layout of the
 * stream. When writing, bits the target version lacks are dropped from the masks first, which
 * drops their operands too. Most of this filtering works on local copies, but some of it changes
 * the members. Operands under an empty tag belong to the binary form alone.
 */
#include "dwf/w3dtk/attributes/rendering_options.h"

#include "dwf/w3dtk/attributes/color.h"

using namespace w3d;

namespace {

using Rendering = TK_Rendering_Options;

// The bits of the extended mask that came with each version.
constexpr struct {
    // The first version that has the bits. A bit may stand in several rows and then needs the
    // highest of their versions: 0x20 is in the rows for 1001 and 1002, so it survives only from
    // 1002 on.
    int version;
    int32_t bits;
    bool binary_only = false;  // the text form has no operands for them, and keeps the bits for any target
} extensions[] = {
    {650, ~0},
    {710, 0x6},
    {806, 0x18},
    {1001, 0x60},
    {1002, 0x120},
    {1205, 0x200},
    {1210, 0x400},
    {1310, 0x2000},
    {1335, 0x4000},
    {1405, 0x8000},
    {1505, 0x1'0000, true},
    {1510, 0x2'0000, true},
    {1515, 0xC'0000, true},
};

// From this version on, each kind of geometry states its own channels. Older streams have only the
// two color words, and a reader derives the channels from them.
constexpr int first_color_channels_version = 1106;
constexpr int first_reflection_version = 1550;

// In the order of `Locks::Kind`.
constexpr struct {
    std::string_view name;
    // Matched against `color_value`, and against `color_mask` for the oldest streams. One bit in
    // common is enough, so a kind may own several bits.
    int32_t bits;
    // The version from which the kind has a mask and value of its own in the stream. With 0 it has
    // them wherever channels are stated at all.
    int since = 0;
} color_kinds[Rendering::Locks::Kind_Count] = {
    {"Face", Color_Faces | 0x1000},
    {"Back", Color_Back_Faces},
    {"Edge", Color_Edges},
    {"Line", Color_Lines},
    {"Text", Color_Text},
    {"Marker", Color_Markers},
    {"Vertex", Color_Vertices},
    {"Window", Color_Window},
    {"Face_Contrast", Color_Face_Contrast},
    {"Edge_Contrast", Color_Edge_Contrast},
    {"Line_Contrast", Color_Line_Contrast},
    {"Text_Contrast", Color_Text_Contrast},
    {"Marker_Contrast", Color_Marker_Contrast},
    {"Vertex_Contrast", Color_Vertex_Contrast},
    {"Window_Contrast", Color_Window_Contrast},
    {"Simple_Reflection", Color_Simple_Reflection, first_reflection_version},
    {"Cut_Face", Color_Cut_Faces, 1220},
    {"Cut_Edge", Color_Cut_Edges, 1220},
};

// Clears the bits of every row that is newer than the target. For version 1001, a mask of 0x60
// loses 0x20 to the row for 1002 and becomes 0x40. Below 650 the first row leaves nothing, and
// `fields` then omits the extended words altogether.
int32_t extended_mask_for_target(const Coder& io, int32_t mask) {
    for (const auto& [version, bits, binary_only] : extensions) {
        if (!io.since(version) && (io.binary() || !binary_only)) mask &= ~bits;
    }
    return mask;
}

// One byte, or two if the first says so. The answer is what stands in the stream.
uint16_t short_mask(Coder& io, std::string_view low_tag, std::string_view high_tag, uint16_t mask) {
    // The bit must be in the mask before the low byte goes out, since a reader decides by it
    // whether a second byte follows. A mask of 0x100 is written as 0x80 and then 0x01.
    mask |= continuation_bits(mask);
    io.bits<uint8_t>(low_tag, mask, 0);
    if (mask & 0x80) io.bits<uint8_t>(high_tag, mask, 8);
    return mask;
}

// A signed count byte and the entries, both under the same tag.
template <class Entry>
void short_list(Coder& io, std::string_view tag, std::vector<Entry>& entries, Form count_form = Raw) {
    io.check(io.reading() || entries.size() <= Rendering::list_entries, "more than 8 entries in a list of options");
    const int count = io.value<int8_t>(tag, entries.size(), count_form);
    // The count is a signed byte, so a damaged stream can state a negative one. It has to be
    // refused before it is used as a length.
    io.check(count >= 0);
    io.array(tag, entries, count, sizeof(Entry) == 1 ? Raw : Decimal);
    // Trimming comes after the whole list has been taken from the stream. With a count of 12, all
    // 12 entries are consumed and 8 are kept, so the next field starts in the right place.
    io.decode([&] { entries.resize(std::min(entries.size(), Rendering::list_entries)); });
}

// The oldest streams lock all channels of a kind of geometry, or none.
void derive_color_channels(Rendering::Locks& locks) {
    for (size_t kind = 0; kind < locks.colors.size(); ++kind) {
        const int32_t bits = color_kinds[kind].bits;
        // -1 sets all 16 bits. A kind that is in the mask but not in the value becomes {-1, 0}:
        // every channel is stated, and none is locked. Kinds outside the mask keep the channels
        // they had.
        if (locks.color_mask & bits) locks.colors[kind] = {-1, int16_t(locks.color_value & bits ? -1 : 0)};
    }
}

void color_channel_fields(Coder& io, Rendering::Locks& locks) {
    constexpr int16_t all_channels = 0x1FF;
    io.repeat(locks.colors.size(), [&](size_t kind) {
        // This copies the table's row, so the bit added below for text contrast holds for this
        // call only.
        auto [name, bits, since] = color_kinds[kind];
        // Text contrast once shared the bit of the cut edges.
        if (kind == locks.Text_Contrast && io.binary() && !io.since(1555)) bits |= Color_Cut_Edges;
        // The value decides here, not the mask. A kind that is masked but not locked has no
        // channels in the stream, and its entry stays as it was.
        if (!(locks.color_value & bits)) return;
        if (io.since(since)) {
            const std::string tag = "Lock_Color_" + std::string(name);
            io.field(tag + "_Mask", locks.colors[kind].mask, Hex);
            io.field(tag + "_Value", locks.colors[kind].value);
        } else if (io.reading()) {
            // The stream locks this kind but is too old to state its channels, so a reader takes
            // all nine as locked. Nothing is consumed.
            locks.colors[kind] = {all_channels, all_channels};
        }
    });
}

void color_lock_fields(Coder& io, Rendering::Locks& locks) {
    // Applies to writing only. For a target before 1550 the reflection bit is cleared in the
    // member in both forms, but the text form still writes it in the value, while the binary form
    // leaves it out.
    const int32_t kept = io.writing() && !io.since(first_reflection_version) ? ~Color_Simple_Reflection : ~0;
    io.field("Lock_Color_Mask", locks.color_mask, Hex);
    locks.color_value = io.value<int32_t>("Lock_Color_Value", locks.color_value & (io.binary() ? kept : ~0)) & kept;
    if (io.needs(first_color_channels_version)) {
        color_channel_fields(io, locks);
    } else if (io.reading()) {
        derive_color_channels(locks);
    }
}

void group_fields(Coder& io, Rendering::Locks& locks) {
    io.field("Lock_Mask", locks.mask);
    io.field("Lock_Value", locks.value);
    // Operands follow only for a lock that is both in the mask and on. A mask with a value of 0 is
    // complete after these two fields.
    const int32_t on = locks.mask & locks.value;
    if (on & locks.Colors) color_lock_fields(io, locks);
    if (on & locks.Visibility) {
        io.field("Lock_Visibility_Mask", locks.visibility_mask, Hex);
        io.field("Lock_Visibility_Value", locks.visibility_value, Hex);
    }
}

void group_fields(Coder& io, Rendering::Buffer& buffer) {
    io.field("Buffer_Options_Mask", buffer.mask, Hex);
    io.field("Buffer_Options_Value", buffer.value);
    if (buffer.mask & buffer.value & buffer.Size_Limit) io.field("Buffer_Size_Limit", buffer.size_limit);
}

void group_fields(Coder& io, Rendering::Hidden_Line& lines) {
    // An older target has no upper half, so color, weight and algorithm are cut off together with
    // the bit 0x8000 that would announce it.
    uint32_t options = io.since(1150) ? lines.options : lines.options & 0x7FFF;
    // The two bits chain the pieces: 0x80 brings the second byte and 0x8000 the upper 16 bits.
    // Options of 0x1'0004 become 0x1'8084 and are written as 0x84, 0x80 and 1.
    options |= continuation_bits(options) & 0x8080;
    io.bits<uint8_t>("HLR_Mask", options, 0);
    if (options & 0x80) io.bits<uint8_t>("HLR_Mask", options, 8);
    if (options & 0x8000) io.bits<uint16_t>("HLR_Mask", options, 16, Decimal);
    // Only a reader stores the result. A writer's added or dropped bits stay in the local copy,
    // which also selects the operands below.
    if (io.reading()) lines.options = options;

    if (options & lines.Pattern) io.field("HLR_Line_Pattern", lines.pattern);
    if (options & lines.Dim_Factor) io.field("HLR_Dim_Factor", lines.dim_factor);
    if (options & lines.Displacement) io.field("HLR_Face_Displacement", lines.face_displacement);
    if (options & lines.Color) io.field("Hidden_Line_Color", lines.color);
    if (options & lines.Weight) {
        io.field("HLR_Weight", lines.weight);
        // The weight must be coded first, because its value decides whether units follow.
        if (lines.weight != -1) io.field("HLR_Weight_Units", lines.weight_units);
    }
    if (options & lines.Algorithm) io.field("HLR_HSR_Algorithm", lines.algorithm);
}

void group_fields(Coder& io, Rendering::NURBS& nurbs, int32_t options_on) {
    // Before 806 the mask has six bits, so `Facet_Width` and everything above it is dropped, and
    // with it the second byte of both mask and value.
    const uint16_t mask =
        short_mask(io, "Nurbs_Mask", "Nurbs_Options_Mask", io.since(806) ? nurbs.mask : nurbs.mask & 0x3F);
    if (io.reading()) nurbs.mask = mask;
    io.bits<uint8_t>("Nurbs_Options_Value", nurbs.value, 0, Decimal);
    // The length of the value follows the mask's bit, not a bit of its own.
    if (mask & 0x80) io.bits<uint8_t>("Nurbs_Options_Value", nurbs.value, 8, Decimal);

    // An operand needs three things: its family is on, and its bit is in both mask and value. If
    // only the curve options are on and mask and value are 0x11, the curve budget follows and the
    // surface budget does not.
    const int curves = options_on & Rendering::NURBS_Curve_Options ? mask & nurbs.value : 0;
    const int surfaces = options_on & Rendering::NURBS_Surface_Options ? mask & nurbs.value : 0;
    if (curves & nurbs.Curve_Budget) io.field("Curve_Budget", nurbs.curve_budget);
    if (curves & nurbs.Curve_Continued_Budget) io.field("Curve_Continued_Budget", nurbs.curve_continued_budget);
    if (surfaces & nurbs.Surface_Budget) io.field("Surface_Budget", nurbs.surface_budget);
    if (surfaces & nurbs.Trim_Budget) io.field("Surface_Trim_Budget", nurbs.trim_budget);
    if (surfaces & nurbs.Trim_Deviation) io.field("Surface_Max_Trim_Curve_Deviation", nurbs.max_trim_deviation);
    if (surfaces & nurbs.Facet_Angle) io.field("Surface_Max_Facet_Angle", nurbs.max_facet_angle);
    if (surfaces & nurbs.Facet_Deviation) io.field("Surface_Max_Facet_Deviation", nurbs.max_facet_deviation);
    if (surfaces & nurbs.Facet_Width) io.field("Surface_Max_Facet_Width", nurbs.max_facet_width);
    if (curves & nurbs.Curve_Angle) io.field("Curve_Max_Angle", nurbs.max_curve_angle);
    if (curves & nurbs.Curve_Deviation) io.field("Curve_Max_Deviation", nurbs.max_curve_deviation);
    if (curves & nurbs.Curve_Length) io.field("Curve_Max_Length", nurbs.max_curve_length);
}

void group_fields(Coder& io, Rendering::LOD& lod) {
    // These changes stay in the members after writing. They must come before the mask is written,
    // or it would announce thresholds that never follow.
    if (io.writing() && !io.since(1315)) {
        if (lod.threshold_type == 4) lod.mask &= ~lod.Thresholds;
        if (lod.fallback == 5) lod.fallback = 1;
    }
    io.field("LOD_Options_Mask", lod.mask, Hex);
    io.field("LOD_Options_Value", lod.value, Hex);

    const int32_t on = lod.mask & lod.value;
    // Operands tested with `lod.mask` come even when their value bit is off; those tested with
    // `on` need both bits. Mixing up the two shifts everything that follows in the stream.
    if (lod.mask & lod.Algorithm) io.field("LOD_Algorithm", lod.algorithm, Raw);
    if (on & lod.Bounding) io.field("LOD_Bounding", lod.bounding);
    if (on & lod.Cutoffs) short_list(io, "LOD_Calculation_Cutoff", lod.cutoffs);
    if (on & lod.Clamp) io.field("LOD_Clamp", lod.clamp);
    if (on & lod.Fallback) io.field("LOD_FallBack", lod.fallback);
    if (on & lod.Max_Degree) io.field("LOD_Max_Degree", lod.max_degree);
    if (lod.mask & lod.Min_Triangles) io.field("LOD_Min_Triangle_Count", lod.min_triangle_count);
    if (lod.mask & lod.Levels) io.field("LOD_Num_Levels", lod.levels);
    if (lod.mask & lod.Ratios) short_list(io, "LOD_Ratio", lod.ratios, Decimal);
    if (lod.mask & lod.Thresholds) {
        short_list(io, "LOD_Threshold", lod.thresholds);
        if (io.since(908)) io.field("Threshold_Type", lod.threshold_type, Raw);
    }
    if (on & lod.Usefulness) io.field("LOD_Usefullness_Heuristic", lod.usefulness_heuristic);
}

void group_fields(Coder& io, Rendering::Tessellation& levels) {
    io.field("Rendo_Tessellation", levels.options);
    if (levels.options & levels.Cylinder) short_list(io, "Tessellation_Cylinder", levels.cylinder);
    if (levels.options & levels.Sphere) short_list(io, "Tessellation_Sphere", levels.sphere);
}

void group_fields(Coder& io, Rendering::Transparency& t) {
    io.field("Rendo_Transparency_Options", t.options, Hex);
    if (t.options & t.Peeling_Layers) io.field("Transparency_Peeling_Layers", t.peeling_layers, Hex);
    if (t.options & t.Peeling_Min_Area) io.field("Transparency_Peeling_Min_Area", t.peeling_min_area);
}

void group_fields(Coder& io, Rendering::Cut_Geometry& cut) {
    io.field("Rendo_Cut_Geometry", cut.options);
    if (cut.options & cut.Level) io.field("Cut_Geometry_Level", cut.level);
    if (cut.options & cut.Tolerance) io.field("Cut_Geometry_Tolerance", cut.tolerance);
    if (cut.options & cut.Match_Color) io.field("Cut_Geometry_Match_Color", cut.match_color);
}

void group_fields(Coder& io, Rendering::Shadow& shadow) {
    uint16_t options = shadow.options;
    // The version is noted from the full options, before the next lines cut them down to what the
    // target holds.
    if (io.writing() && options >= 0x80) io.handler().NeedVersion(1170);
    if (!io.since(1170)) options &= 0x7F;
    // Has to precede `short_mask`, which works out the continuation bit from what is left. For a
    // binary target of 1200, options of 0x204 become 0x04 and take a single byte.
    if (!io.since(1410) && io.binary()) options &= ~shadow.Late_Value;
    options = short_mask(io, "Rendo_Simple_Shadow_Mask", "Simple_Shadow_Extended", options);
    if (io.reading()) shadow.options = options;

    if (options & shadow.Plane) io.field("Simple_Shadow_Plane", shadow.plane);
    if (options & shadow.Light) io.field("Simple_Shadow_Light_Direction", shadow.light_direction);
    if (options & shadow.Color) io.color("Simple_Shadow_RGB", shadow.color);
    if (options & shadow.Blur) io.field("Simple_Shadow_Blur", shadow.blur);
    if (options & shadow.Resolution) io.field("Simple_Shadow_Resolution", shadow.resolution);
    if (options & shadow.Late_Value && io.binary()) io.field({}, shadow.late_value);
}

void group_fields(Coder& io, Rendering::Geometry& geometry) {
    io.field("Rendo_Geometry_Options", geometry.options, Hex);
    if (geometry.options & geometry.Dihedral) io.field("Geometry_Options_Dihedral", geometry.dihedral);
}

void late_group_fields(Coder& io, Rendering::Late& late, int32_t on) {
    if (auto& group = late.small_group; on & Rendering::Small_Group) {
        io.field({}, group.options);
        if (group.options & 0x04) io.field({}, group.with_04);
        if (group.options & 0x08) io.field({}, group.with_08);
    }
    if (auto& group = late.large_group; on & Rendering::Large_Group) {
        // The mask is stored back when writing too, so the member gains the bit that announces the
        // second byte.
        group.options = short_mask(io, {}, {}, group.options);
        if (group.options & 0x04) io.field({}, group.with_04);
        if (group.options & 0x08) io.field({}, group.with_08);
        if (group.options & 0x40) io.field({}, group.with_40);
        if (group.options & 0x100) io.field({}, group.with_100);
    }
}

}  // namespace

// With the top-level masks at 0, nothing in the remaining groups is written, so their old contents
// do no harm until an option is set again.
void TK_Rendering_Options::Reset() {
    mask = value = extended_mask = extended_value = 0;
    general_displacement = join_cutoff_angle = 0;
    nurbs.mask = nurbs.value = 0;
    tessellation.options = 0;
    tessellation.cylinder.clear();
    hidden_line.options = 0;
    Handler::Reset();
}

// By what is set, also where the target cannot hold it.
void TK_Rendering_Options::note_needed_version() {
    if (extended_mask & (Mask_Transform | Image_Scale)) NeedVersion(1001);
    if (extended_mask & (Mask_Transform | Simple_Shadow)) NeedVersion(1002);
    if (hidden_line.options >= 0x8000) NeedVersion(1150);
    if (extended_mask & Geometry_Options) NeedVersion(1205);
    if (extended_mask & Image_Tint) NeedVersion(1210);
}

void TK_Rendering_Options::fields(Coder& io) {
    if (io.writing()) note_needed_version();
    int32_t extended_set = extended_mask_for_target(io, extended_mask);
    // The `Extended` bit is worked out from the extended mask, and a caller's own setting of it is
    // ignored. If the target drops every extended option, the bit and both extended words go as
    // well. Before 650 only the low 23 bits remain, so buffer options and all higher ones are
    // lost.
    int32_t set = (mask & (io.since(650) ? ~Extended : 0x7F'FFFF)) | (extended_set ? Extended : 0);
    io.field("Mask", set, Hex);
    if (set & Extended) io.field("Extended_Mask", extended_set, Hex);
    io.field("Value", value);
    if (set & Extended) io.field("Extended_Value", extended_value);
    if (io.reading()) {
        mask = set;
        extended_mask = extended_set;
    }

    // The values are written unfiltered, but the operands go by these intersections. An option the
    // target lacks therefore brings none, even if its value bit is on.
    const int32_t on = set & value, extended_on = extended_set & extended_value;
    if (set & Hidden_Surfaces) io.field("HSR", hsr);
    if (set & Technique) io.field("TQ", tq);
    if (on & Face_Displacement) io.field("Face_Displacement", face_displacement);
    if (on & Attribute_Lock) group_fields(io, locks);
    if (on & Fog) io.field("Fog_Limits", fog_limits);
    if (on & Debug) io.field("Rendering_Options_Debug", debug);
    // Tags are part of the text form, so their spelling must stay as it is, here and in
    // `LOD_Usefullness_Heuristic`.
    if (on & Stereo_Separation) io.field("Stereo_Seperation", stereo_separation);
    // An extended option whose operand stands among the basic ones. Moving it to `extended_fields`
    // would change the binary layout.
    if (extended_on & Late_Value && io.binary()) io.field({}, late.value);
    if (on & Buffer_Options) group_fields(io, buffer);
    if (on & Hidden_Line_Options) group_fields(io, hidden_line);
    // Either family in the mask brings the NURBS mask and value, even when both are off. `on` then
    // decides about the operands.
    if (set & (NURBS_Curve_Options | NURBS_Surface_Options)) group_fields(io, nurbs, on);
    if (on & LOD_Options) group_fields(io, lod);
    extended_fields(io, extended_on);
    if (on & Late_Option && io.binary() && io.needs(1515)) io.field({}, late.option);
}

void TK_Rendering_Options::extended_fields(Coder& io, int32_t on) {
    if (on & Tessellation_Options) group_fields(io, tessellation);
    if (on & Transparency_Options) group_fields(io, transparency);
    if (on & Cut_Geometry_Options) group_fields(io, cut_geometry);
    if (on & Depth_Range) io.field("Rendo_Depth_Range", depth_range);
    if (on & Mask_Transform) io.field("Rendo_Mask_Transform", mask_transform, Hex);
    if (on & Image_Scale) io.field("Rendo_Image_Scale", image_scale);
    if (on & Simple_Shadow) group_fields(io, shadow);
    if (io.binary()) late_group_fields(io, late, on);
    if (on & Geometry_Options) group_fields(io, geometry);
    if (on & Image_Tint) io.color("Image_Tint_RGB", image_tint);

    // Without their operands, these two count as not set.
    if (on & General_Displacement && io.needs(1335)) {
        io.field("General_Displacement", general_displacement);
    } else if (io.reading()) {
        // Also reached when the option is masked but off: a mask of 0x4000 with a value of 0 is
        // read as not set.
        extended_mask &= ~General_Displacement;
    }
    // A text stream states the angle whatever its version. A writer has already lost the bit for
    // targets before 1405, so the second condition matters to a reader of older text.
    if (on & Join_Cutoff_Angle && (io.needs(1405) || !io.binary())) {
        io.field("Join Cutoff Angle", join_cutoff_angle);
    } else if (io.reading() && io.binary()) {
        extended_mask &= ~Join_Cutoff_Angle;
    }
    if (on & Late_Values && io.binary()) io.field({}, late.values);
}
