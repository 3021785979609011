/*
 * Writes and reads user fill patterns and hatch definitions, and tells when a pattern is about to
 * change, which decides how colours and line styles are written. A fill pattern is one element
 * with its bitmap as base64. A hatch definition has its id and size in its own attributes and one
 * child element for each hatch, which `parseChild` appends in the order of arrival.
 */
#include "dwf/XAML/attributes/fill.h"

#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/rendition.h"

using namespace xaml;

namespace {

using Hatch = WT_User_Hatch_Pattern::Hatch_Pattern;

// Writer and reader both go through this table, so a number added here is carried in both
// directions.
constexpr std::pair<std::string_view, double Hatch::*> hatch_numbers[] = {
    {"X", &Hatch::x}, {"Y", &Hatch::y}, {"Angle", &Hatch::angle}, {"Spacing", &Hatch::spacing}};

void write_hatch(Serializer& xml, const Hatch& hatch) {
    for (const auto& [name, number] : hatch_numbers) write_value(xml, name, unless_zero(hatch.*number));
    // The skew is written below this return, so a hatch without dashes comes back with a skew of
    // 0.
    if (hatch.dashes.empty()) return;
    std::string dashes;
    for (const double dash : hatch.dashes) {
        append_number(dashes, dash, 10);
        dashes += ' ';
    }
    write_value(xml, "Skew", unless_zero(hatch.skew));
    write_value(xml, "Data_Size", hatch.dashes.size());
    xml.addAttribute("Data", dashes);
}

}  // namespace

// Written directly, it ends the delineation in force, as in a stream.
WT_Result WT_XAML_Fill::write(WT_XAML_File& file) const {
    WT_Delineate& wanted = file.wanted_rendition().delineate();
    // A wanted delineation that differs from the one in force was set on purpose and is kept.
    if (is_written_directly(file) && wanted == file.in_force().delineate()) wanted.set(false);
    return WT_Result::Success;
}

WT_Result WT_XAML_User_Fill_Pattern::write_content(WT_XAML_File& file) const {
    WT_TRY(Object::write_content(file));
    if (const Shared_Pattern& bitmap = fill_pattern()) {
        write_value(file.w2x(), "Rows", bitmap->rows);
        write_value(file.w2x(), "Columns", bitmap->columns);
        // Counts the bytes before encoding: 6 bytes give a "Data_Size" of 6, though "Data" has 8
        // characters.
        write_value(file.w2x(), "Data_Size", bitmap->data.size());
        file.w2x().addAttribute("Data", to_base64(bitmap->data));
    }
    return WT_Result::Success;
}

WT_Result WT_XAML_User_Fill_Pattern::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    WT_TRY(Object::parseAttributeList(map, file));
    const auto text = map.find("Data");
    // Without "Data" the element has just the id and the scale, which is valid.
    if (!text) return WT_Result::Success;
    Fill_Pattern bitmap{value_of<uint16_t>(map, "Rows"), value_of<uint16_t>(map, "Columns"), from_base64(*text)};
    if (std::ssize(bitmap.data) != value_of<int32_t>(map, "Data_Size")) return WT_Result::Internal_Error;
    // A bitmap without rows, columns or bytes is dropped without an error, and the pattern keeps
    // its id and scale.
    if (bitmap.rows > 0 && bitmap.columns > 0 && !bitmap.data.empty()) {
        set_fill_pattern(std::make_shared<const Fill_Pattern>(std::move(bitmap)));
    }
    return WT_Result::Success;
}

WT_Result WT_XAML_User_Hatch_Pattern::write_content(WT_XAML_File& file) const {
    Serializer& xml = file.w2x();
    write_value(xml, "Id", unless_zero(pattern_id()));
    write_value(xml, "Width", unless_zero(x_size()));
    write_value(xml, "Height", unless_zero(y_size()));
    // Information for other readers: `parseAttributeList` ignores it and the children are simply
    // added as they come.
    write_value(xml, "Count", unless_zero(patterns().size()));
    for (const Shared_Pattern& hatch : patterns()) {
        xml.startElement(child);
        write_hatch(xml, *hatch);
        xml.endElement();
    }
    return WT_Result::Success;
}

WT_Result WT_XAML_User_Hatch_Pattern::parseAttributeList(const Attribute_Map& map, WT_XAML_File&) {
    set_pattern_id(value_of<int16_t>(map, "Id"));
    set_size(value_of<uint16_t>(map, "Width"), value_of<uint16_t>(map, "Height"));
    materialized = true;
    return WT_Result::Success;
}

WT_Result WT_XAML_User_Hatch_Pattern::parseChild(const Attribute_Map& map, WT_XAML_File&) {
    Hatch hatch;
    for (const auto& [name, number] : hatch_numbers) hatch.*number = value_of<double>(map, name);
    hatch.skew = value_of<double>(map, "Skew");
    if (const auto count = value_of<int32_t>(map, "Data_Size")) {
        if (count < 0 || !map.find("Data")) return WT_Result::Corrupt_Data;
        hatch.dashes = numbers_in(*map.find("Data"));
        // Only ever shortens the list. With three numbers, a "Data_Size" of 2 keeps two, while 5
        // keeps the three and adds no zeros.
        hatch.dashes.resize(std::min<size_t>(hatch.dashes.size(), count));
    }
    add_pattern(std::make_shared<const Hatch>(std::move(hatch)));
    return WT_Result::Success;
}

bool xaml::pattern_is_changing(const WT_XAML_File& file) {
    const WT_XAML_Rendition &wanted = file.wanted(), &in_force = file.in_force();
    return !wanted.fill_pattern().equals(in_force.fill_pattern()) ||
           !wanted.user_fill_pattern().equals(in_force.user_fill_pattern()) ||
           !wanted.user_hatch_pattern().equals(in_force.user_hatch_pattern());
}
