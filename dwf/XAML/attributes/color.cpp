/*
 * Carries colours and colour maps between the rendition and the side file. A colour gets an
 * element only where a pattern hides it, or where `convey_color` finds that the reader holds
 * another one. That rests on `readers_color`, the colour a reader has by now: it has to be updated
 * wherever a colour is written or goes out in markup, or later drawables get a needless element or
 * lack a needed one.
 */
#include "dwf/XAML/attributes/color.h"

#include "dwf/XAML/markup/brush.h"
#include "dwf/XAML/rendition.h"

using namespace xaml;

namespace {

// A pattern that is wanted but not yet in force counts as well, hence the last test.
bool pattern_hides_color(const WT_XAML_File& file) {
    const WT_XAML_Rendition& in_force = file.in_force();
    return in_force.fill_pattern().pattern_id() != WT_Fill_Pattern::Solid ||
           in_force.user_fill_pattern().fill_pattern() || !in_force.user_hatch_pattern().patterns().empty() ||
           pattern_is_changing(file);
}

WT_Color_RGBA& readers_color(WT_XAML_File& file) {
    return static_cast<WT_XAML_Rendition&>(file.rendition()).readers_color;
}

// A reader needs the map before an index into it.
WT_Result write_color(const WT_XAML_Color& color, WT_XAML_File& file) {
    if (color.index() != WT_Color::no_index) WT_TRY(file.sync(WT_Rendition::Color_Map_Bit));
    readers_color(file) = color.rgba();
    return color.write_element(file);
}

void write_entries(Serializer& xml, const WT_Color_Map& map) {
    std::string colors;
    for (const WT_Color_RGBA entry : map.entries()) colors += XamlBrush::formatColor(entry) + ' ';
    write_value(xml, "Count", unless_zero(map.size()));
    xml.addAttribute("Color", colors);
}

}  // namespace

// Without an exact match the colour stays as it was.
void WT_XAML_Color::matchColorMap(const WT_Color_Map& map) {
    if (const int32_t found = map.exact_index(*this); found != no_index) set(found, map);
}

WT_Result WT_XAML_Color::write(WT_XAML_File& file) const {
    return pattern_hides_color(file) ? write_color(*this, file) : WT_Result();
}

WT_Result WT_XAML_Color::write_content(WT_XAML_File& file) const {
    const WT_Color_Map& map = file.in_force().color_map();
    // An index is written only while its entry still equals the colour. If the map has changed
    // since, the index would name another colour, so the value itself is written.
    if (map.contains(index()) && map[index()] == rgba()) {
        write_value(file.w2x(), "Index", index());
    } else {
        file.w2x().addAttribute("Color", XamlBrush::formatColor(rgba()));
    }
    return WT_Result::Success;
}

WT_Result WT_XAML_Color::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    if (map.find("Index")) {
        const auto entry = value_of<int32_t>(map, "Index");
        const WT_Color_Map& colors = file.latest<WT_Color_Map>(file.in_force().color_map());
        if (entry < 0) return WT_Result::Corrupt_Data;
        // A negative index is corrupt, but one past the end of the map is accepted and gives
        // black.
        colors.contains(entry) ? set(entry, colors) : set({0, 0, 0});
    }
    WT_Color_RGBA value;
    // A "Color" that can be parsed wins over the "Index"; one that cannot is no error and changes
    // nothing.
    if (XamlBrush::parseColor(value, map.find("Color").value_or("")) == WT_Result::Success) set(value);
    return Object::parseAttributeList(map, file);
}

WT_Result WT_XAML_Contrast_Color::write_content(WT_XAML_File& file) const {
    file.w2x().addAttribute("Color", XamlBrush::formatColor(color()));
    return WT_Result::Success;
}

WT_Result WT_XAML_Color_Map::write_content(WT_XAML_File& file) const {
    write_entries(file.w2x(), *this);
    return WT_Result::Success;
}

WT_Result WT_XAML_Color_Map::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    const auto count = value_of<int32_t>(map, "Count");
    if (count < 0) return WT_Result::Corrupt_Data;
    std::vector<WT_Color_RGBA> colors;
    for (std::string_view rest = map.find("Color").value_or(""); !rest.empty() && std::ssize(colors) < count;) {
        const std::string_view piece = rest.substr(0, rest.find(' '));
        if (!piece.empty()) WT_TRY(XamlBrush::parseColor(colors.emplace_back(), piece));
        // Removes the piece, or one space where the piece is empty, so each round makes progress.
        // "A B " gives A, a space, B, a space, and thus two colours.
        rest.remove_prefix(std::max<size_t>(piece.size(), 1));
    }
    if (!colors.empty()) WT_TRY(set(static_cast<int32_t>(colors.size()), colors.data(), file));
    return Object::parseAttributeList(map, file);
}

WT_Result xaml::write_color_map(WT_XAML_File& file, const WT_Color_Map& map) {
    file.w2x().startElement(WT_XAML_Color_Map::element.name);
    write_entries(file.w2x(), map);
    file.w2x().endElement();
    return WT_Result::Success;
}

WT_Result xaml::convey_color(WT_XAML_File& file, bool in_markup) {
    const WT_XAML_Color& color = file.in_force().color();
    // Noting the colour first makes the comparison below hold, so no element is written.
    if (in_markup) readers_color(file) = color.rgba();
    return readers_color(file) == color.rgba() ? WT_Result() : write_color(color, file);
}

WT_Result xaml::sync_without_markup(WT_XAML_File& file, uint32_t mask) {
    WT_TRY(file.sync(mask & ~(WT_Rendition::Dash_Pattern_Bit | WT_Rendition::Line_Style_Bit)));
    return convey_color(file, false);
}
