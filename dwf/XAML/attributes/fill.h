#pragma once

#include "dwf/XAML/object.h"

// Has no element: a Path has either a "Fill" or a "Stroke".
class WT_XAML_Fill : public xaml::Object<WT_XAML_Fill, WT_Fill> {
public:
    using Object::Object;

    WT_Result write(WT_XAML_File& file) const;
};

// A pattern without a scale comes back with one of 0.
class WT_XAML_Fill_Pattern : public xaml::Object<WT_XAML_Fill_Pattern, WT_Fill_Pattern> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Fill_Pattern"};
    static constexpr std::tuple side_attributes{
        xaml::Field{"Value", &WT_Fill_Pattern::pattern_id, [](WT_Fill_Pattern& pattern, int32_t id) { pattern = id; }},
        xaml::Field{"Scale", &WT_Fill_Pattern::scale, &WT_Fill_Pattern::set_scale, xaml::Required}};
};

class WT_XAML_User_Fill_Pattern : public xaml::Object<WT_XAML_User_Fill_Pattern, WT_User_Fill_Pattern> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"User_Fill_Pattern"};
    static constexpr std::tuple side_attributes{
        xaml::Field{"Id", &WT_User_Fill_Pattern::pattern_id, &WT_User_Fill_Pattern::set_pattern_id, xaml::Required},
        xaml::Field{"Scale", [](const WT_User_Fill_Pattern& pattern) { return xaml::unless_zero(pattern.scale()); },
                    &WT_User_Fill_Pattern::set_scale}};

    WT_Result write_content(WT_XAML_File& file) const;
    // `Internal_Error` when "Data" does not hold "Data_Size" bytes.
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

// The skew of a definition is carried only together with dashes.
class WT_XAML_User_Hatch_Pattern : public xaml::Object<WT_XAML_User_Hatch_Pattern, WT_User_Hatch_Pattern> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"User_Hatch_Pattern"};
    static constexpr std::string_view child = "Pattern";

    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
    WT_Result parseChild(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

namespace xaml {

// Whether one of the three patterns is about to change: the wanted one is not yet in force.
bool pattern_is_changing(const WT_XAML_File& file);

}  // namespace xaml
