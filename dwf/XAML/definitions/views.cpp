#include "dwf/XAML/definitions/views.h"

#include <algorithm>

#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/rendition.h"

using namespace xaml;

namespace {

constexpr int digits = 10;

void write_area(WT_XAML_File& file, WT_Logical_Box box, std::string_view separator) {
    if (file.options.apply_transform)
        box = {box.min.transform(file.options.transform), box.max.transform(file.options.transform)};
    const auto [left, right] = std::minmax<double>({1. * box.min.x, 1. * box.max.x});
    const auto [bottom, top] = std::minmax<double>({1. * box.min.y, 1. * box.max.y});
    file.w2x().addAttribute("Area", number_list({left, bottom, right, top}, digits, separator));
}

WT_Result read_area(const Attribute_Map& map, auto& view) {
    if (!map.find("Area")) return WT_Result::Corrupt_Data;
    const std::vector<double> numbers = numbers_in(*map.find("Area"));
    if (numbers.size() < 4) return WT_Result::Internal_Error;
    view.set(WT_Logical_Box{round_point({numbers[0], numbers[1]}), round_point({numbers[2], numbers[3]})});
    return WT_Result::Success;
}

const WT_Logical_Box* box_of(const WT_View& view, const WT_XAML_File& file) {
    if (!view.is_named()) return &view.box();
    const WT_Rendition& wanted = file.wanted();
    const WT_Named_View* const named = wanted.drawing_info().get<WT_Named_View_List>().find_named_view(view.name());
    return named ? named->box() : nullptr;
}

}  // namespace

WT_Result WT_XAML_View::write(WT_XAML_File& file) const {
    return box_of(*this, file) ? write_element(file) : WT_Result(WT_Result::Named_View_Not_Found);
}

WT_Result WT_XAML_View::write_content(WT_XAML_File& file) const {
    WT_TRY(Object::write_content(file));
    write_area(file, *box_of(*this, file), ",");
    return WT_Result::Success;
}

WT_Result WT_XAML_View::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    WT_TRY(Object::parseAttributeList(map, file));
    return read_area(map, *this);
}

WT_Result WT_XAML_Named_View::write(WT_XAML_File& file) const {
    if (!box() || name().empty()) return WT_Result::Usage_Error;
    WT_TRY(write_element(file));
    file.take_name();
    return WT_Result::Success;
}

WT_Result WT_XAML_Named_View::write_content(WT_XAML_File& file) const {
    WT_TRY(Object::write_content(file));
    write_area(file, *box(), " ");
    return WT_Result::Success;
}

WT_Result WT_XAML_Named_View::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    WT_TRY(Object::parseAttributeList(map, file));
    return read_area(map, *this);
}

WT_Result WT_XAML_Named_View_List::write_content(WT_XAML_File& file) const {
    for (const WT_Named_View& view : items()) WT_XAML_Named_View(view).write(file);
    return WT_Result::Success;
}

WT_Result WT_XAML_Named_View_List::parseAttributeList(const Attribute_Map&, WT_XAML_File&) {
    materialized = true;
    return WT_Result::Success;
}

WT_Result WT_XAML_Named_View_List::parseChild(const Attribute_Map& map, WT_XAML_File& file) {
    WT_XAML_Named_View view;
    WT_TRY(view.parseAttributeList(map, file));
    add_named_view(view);
    return WT_Result::Success;
}

WT_Result WT_XAML_Units::write_content(WT_XAML_File& file) const {
    WT_Matrix outgoing = matrix();
    if (file.options.apply_transform) outgoing.apply_transform(file.options.transform);
    if (file.options.rotate_units) outgoing.rotate(outgoing, file.options.transform.rotation);
    std::string text;
    for (const double number : outgoing.get()) append_number(text += text.empty() ? "" : ",", number, digits);
    write_value(file.w2x(), "Label", label());
    file.w2x().addAttribute("Transform", text);
    return WT_Result::Success;
}

WT_Result WT_XAML_Units::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    set_transform(units_matrix(map).value_or(matrix()));
    set_units(value_of<WT_Counted_String>(map, "Label"));
    return Object::parseAttributeList(map, file);
}

std::optional<WT_Matrix> xaml::units_matrix(const Attribute_Map& map) {
    Number_Reader reader(map.find("Transform").value_or(""));
    WT_Matrix::Elements elements;
    for (double& element : elements) {
        if (!reader.read(element)) return std::nullopt;
    }
    return elements;
}
