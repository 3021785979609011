/*
 * Writes and reads line patterns, line styles and pen patterns. A line style is compared option by
 * option with the one in force, and three caps can be left to the next Path, so writer and reader
 * must agree on when an element is complete. A line pattern also acts on the dash pattern, in both
 * the wanted rendition and the one in force. A pen pattern can have a colour map as its child
 * element.
 */
#include "dwf/XAML/attributes/line.h"

#include "dwf/XAML/rendition.h"

using namespace xaml;

namespace {

// One option of a line style, by its two accessors.
template <class Option>
struct Style_Option {
    // `in_path` marks an option that the next Path can carry in place of the element.
    std::string_view name;
    const Option& (WT_Line_Style::*get)() const;
    Option& (WT_Line_Style::*edit)();
    bool in_path;

    bool changes(const WT_Line_Style& style, const WT_XAML_File& file) const {
        const Option& option = (style.*get)();
        // An option that the style does not carry is no change, whatever its value.
        return style.fields_defined() & option.bit() && !(option == (file.in_force().line_style().*get)());
    }
};

template <class Option>
constexpr Style_Option<Option> option(std::string_view name, const Option& (WT_Line_Style::*get)() const,
                                      Option& (WT_Line_Style::*edit)(), bool in_path = false) {
    return {name, get, edit, in_path};
}

void for_each_option(auto&& visit) {
    using Style = WT_Line_Style;
    // The accessor is named twice because it is overloaded: the parameter types of `option` pick
    // the const one for `get` and the other for `edit`.
    visit(option("Adapt_Patterns", &Style::adapt_patterns, &Style::adapt_patterns));
    visit(option("Scale", &Style::pattern_scale, &Style::pattern_scale));
    visit(option("Line_Join", &Style::line_join, &Style::line_join));
    visit(option("Dash_Start_Cap", &Style::dash_start_cap, &Style::dash_start_cap));
    visit(option("Dash_End_Cap", &Style::dash_end_cap, &Style::dash_end_cap, true));
    visit(option("Line_Start_Cap", &Style::line_start_cap, &Style::line_start_cap, true));
    visit(option("Line_End_Cap", &Style::line_end_cap, &Style::line_end_cap, true));
    visit(option("Miter_Angle", &Style::miter_angle, &Style::miter_angle));
    visit(option("Miter_Length", &Style::miter_length, &Style::miter_length));
}

}  // namespace

// For a reader this ends the dash pattern in force, as in a stream. Written directly, it is meant to, also where the
// pattern still waits for its Path. Otherwise the pattern is still wanted, and has to be written again.
WT_Result WT_XAML_Line_Pattern::write(WT_XAML_File& file) const {
    WT_TRY(write_element(file));
    // Copies, as the steps below change the renditions that these come from.
    const WT_Dash_Pattern wanted = file.wanted().dash_pattern(), in_force = file.in_force().dash_pattern();
    if (is_written_directly(file) && in_force.pattern_id() != -1) {
        WT_TRY(WT_XAML_Dash_Pattern().serialize(file));
        // The wanted pattern was the one just ended, so nothing is left to restore. A different
        // one is a new wish and goes on to the lines below.
        if (wanted == in_force) return WT_Result::Success;
    }
    // With none in force, a wanted pattern counts as a change again and is written for its Path.
    file.rendition().dash_pattern() = WT_Dash_Pattern::null();
    file.wanted_rendition().dash_pattern() = wanted;
    return WT_Result::Success;
}

WT_Result WT_XAML_Line_Style::write(WT_XAML_File& file) const {
    bool changes = false;
    for_each_option([&](const auto& option) { changes |= option.changes(*this, file); });
    return changes ? write_element(file) : WT_Result();
}

WT_Result WT_XAML_Line_Style::write_content(WT_XAML_File& file) const {
    const bool complete = pattern_is_changing(file);
    for_each_option([&](const auto& option) {
        // While a pattern is changing, the element has to carry the caps itself. A changed
        // "Line_End_Cap" is then written here; otherwise it is left out for the Path.
        if (option.changes(*this, file) && (complete || !option.in_path)) {
            write_value(file.w2x(), option.name, (this->*option.get)().value());
        }
    });
    if (complete) write_value(file.w2x(), "Complete", true);
    return WT_Result::Success;
}

WT_Result WT_XAML_Line_Style::parseAttributeList(const Attribute_Map& map, WT_XAML_File&) {
    for_each_option([&](const auto& option) {
        // An option that is missing, such as a cap left to the Path, keeps its value.
        if (map.find(option.name))
            (this->*option.edit)().set(value_of(map, option.name, (this->*option.get)().value()));
    });
    // The presence of "Complete" decides, not its value. Without it the style still waits for the
    // caps.
    materialized = map.find("Complete").has_value();
    return WT_Result::Success;
}

WT_Result WT_XAML_Pen_Pattern::write(WT_XAML_File& file) const {
    // Checked before the element is started, so a bad id leaves no half-written element behind.
    return names_a_pattern() ? write_element(file) : WT_Result(WT_Result::Internal_Error);
}

WT_Result WT_XAML_Pen_Pattern::write_content(WT_XAML_File& file) const {
    write_value(file.w2x(), "Id", pattern_id());
    write_value(file.w2x(), "Screening_Percentage", screening_percentage());
    write_value(file.w2x(), "ColorMap_Flag", color_map() != nullptr);
    // Has to come last: it starts a child element, after which this one can take no more
    // attributes.
    return color_map() ? write_color_map(file, *color_map()) : WT_Result();
}

WT_Result WT_XAML_Pen_Pattern::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    const auto screening = value_of<uint32_t>(map, "Screening_Percentage");
    // Starts without a colour map; if the element has one, it arrives later through `parseChild`.
    WT_Pen_Pattern::operator=({value_of(map, "Id", pattern_id()), screening, false, nullptr, false});
    return names_a_pattern() ? Object::parseAttributeList(map, file) : WT_Result(WT_Result::Internal_Error);
}

WT_Result WT_XAML_Pen_Pattern::parseChild(const Attribute_Map& map, WT_XAML_File& file) {
    WT_XAML_Color_Map colors;
    WT_TRY(colors.parseAttributeList(map, file));
    // Rebuilds the pattern from the id and percentage that `parseAttributeList` has stored, so it
    // depends on that call having come first.
    WT_Pen_Pattern::operator=({pattern_id(), screening_percentage(), true, &colors, false});
    materialized = true;
    return WT_Result::Success;
}
