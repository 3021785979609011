/*
 * Writes a text as Glyphs markup with an element in the side file, and reads that element back.
 * write() brings the attributes into force, transforms a copy of the text, and gives it to a
 * Text_Layout, which must find its font before anything of the text is written. A visible text has
 * its string in the Glyphs, an invisible one in the element. parseAttributeList() therefore takes
 * the string's presence there as the sign that the text is invisible.
 */
#include "dwf/XAML/drawables/text.h"

#include "dwf/XAML/drawables/text_layout.h"
#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/rendition.h"
#include "dwf/duzizu/drawables/needs.h"
#include "dwfcore/Truncate.h"
#include "platform/text/unicode.h"

using namespace xaml;

namespace {

constexpr uint32_t needed = w2d::needs::text | WT_Rendition::Color_Map_Bit | WT_Rendition::Merge_Control_Bit;

void write_integers(Serializer& xml, std::string_view name, const std::vector<int32_t>& integers) {
    if (!integers.empty()) xml.addAttribute(name, integers.data(), integers.size());
}

void write_positions(Serializer& xml, std::string_view name, const WT_Text_Option_Score_Lines& lines) {
    write_integers(xml, name, {lines.values().begin(), lines.values().end()});
}

WT_Result read_positions(const Attribute_Map& map, std::string_view name, WT_Text_Option_Score_Lines& lines) {
    // A missing attribute is read like an empty one and sets an empty list. Fractions are cut off,
    // and reading stops at the first thing that is not a number.
    std::vector<uint16_t> positions;
    Number_Reader reader(map.find(name).value_or(""));
    for (double position = 0; reader.read(position);) positions.push_back(DWFCore::trunc_i32(position));
    return lines.set(positions.data(), positions.data() + positions.size());
}

// Numbers that are missing count as 0.
WT_Result read_bounds(std::string_view text, WT_Text_Option_Bounds& bounds) {
    Number_Reader reader(text);
    WT_Logical_Point corners[4];
    for (WT_Logical_Point& corner : corners) {
        WT_Point_Double point;
        // "1,2,3" gives the corners (1, 2), (3, 0), (0, 0) and (0, 0).
        if (reader.read(point.x)) reader.read(point.y);
        corner = round_point(point);
    }
    return bounds.set(corners);
}

bool is_visible(const WT_XAML_File& file) { return file.in_force().visibility().visible(); }

}  // namespace

WT_Result WT_XAML_Text::write(WT_XAML_File& file) const {
    if (string().empty()) return WT_Result::Success;
    // A shape that the file still holds back goes out first, so that the text keeps its place
    // after it.
    WT_TRY(file.flush_deferred_drawable());
    // The font may lack only what the file's transform makes of it.
    if (file.in_force().font().outdated_fields(file) != 0) file.wanted_rendition().font();
    WT_TRY(file.sync(needed));
    WT_XAML_Text placed = *this;
    if (file.options.apply_transform) placed.transform(file.options.transform);
    if (string().is_ascii() && file.in_force().font().charset().value() == WT_Font_Option_Charset::symbol)
        placed.string().set_bytes(string().ascii());

    if (!is_visible(file)) {
        WT_TRY(convey_color(file, false));
        WT_TRY(placed.write_element(file));
        // No markup carries the name here, so it is taken and dropped, and does not pass to the
        // next drawable.
        file.take_name();
        return WT_Result::Success;
    }
    Text_Layout layout(placed, file);
    // Fails before the colour and the element are written, so a text without a usable font leaves
    // no element without its Glyphs.
    WT_TRY(layout.find_font());
    WT_TRY(convey_color(file, true));
    WT_TRY(placed.write_element(file));
    return layout.write();
}

WT_Result WT_XAML_Text::write_content(WT_XAML_File& file) const {
    Serializer& xml = file.w2x();
    xml.addAttribute("StartPoint", point_text({double(position().x), double(position().y)}));
    std::vector<int32_t> bounds;
    // Four corners become eight numbers, x before y. Without bounds the list is empty and the
    // attribute is left out.
    for (const WT_Logical_Point corner : bound_points().points()) bounds.insert(bounds.end(), {corner.x, corner.y});
    write_integers(xml, "Bounds", bounds);
    write_positions(xml, "Overscore", overscore());
    write_positions(xml, "Underscore", underscore());
    if (!is_visible(file)) xml.addAttribute("UnicodeString", unicode::to_utf8(string().units()));
    return WT_Result::Success;
}

WT_Result WT_XAML_Text::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    if (map.empty()) return WT_Result::Internal_Error;
    if (const auto text = map.find("StartPoint")) {
        WT_Point_Double start;
        // "StartPoint" may be missing, but if it is there it must be readable.
        if (!Number_Reader(*text).read(start)) return WT_Result::Internal_Error;
        position() = round_point(start);
    }
    if (const auto text = map.find("Bounds")) WT_TRY(read_bounds(*text, bound_points()));
    WT_TRY(read_positions(map, "Overscore", overscore()));
    WT_TRY(read_positions(map, "Underscore", underscore()));

    if (const auto invisible = map.find("UnicodeString")) {
        // No Glyphs will follow to bring the string, so the object is complete with this element.
        WT_XAML_Visibility::queue_for_drawable(false, file);
        read_value(*invisible, string());
        materialized = true;
    }
    return WT_Result::Success;
}
