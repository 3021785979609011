#pragma once

#include "dwf/XAML/object.h"

class WT_XAML_Line_Weight : public xaml::Object<WT_XAML_Line_Weight, WT_Line_Weight> {
public:
    using Object::Object;
    static constexpr xaml::Element element{.name = "Line_Weight", .may_be_empty = true};
    static constexpr auto side_attributes = xaml::value_named<WT_Line_Weight>("Weight", xaml::Optional);
};

class WT_XAML_Line_Pattern : public xaml::Object<WT_XAML_Line_Pattern, WT_Line_Pattern> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Line_Pattern"};
    static constexpr auto side_attributes = xaml::value_named<WT_Line_Pattern>("Id");

    WT_Result write(WT_XAML_File& file) const;
};

// The element has the id; the values are the "StrokeDashArray" of the next Path.
class WT_XAML_Dash_Pattern : public xaml::Object<WT_XAML_Dash_Pattern, WT_Dash_Pattern> {
public:
    using Object::Object;
    static constexpr xaml::Element element{.name = "Dash_Pattern", .waits_for_page = true};
    static constexpr std::tuple side_attributes{
        xaml::Field{"Value", &WT_Dash_Pattern::pattern_id,
                    [](WT_Dash_Pattern& pattern, int32_t id) { pattern.set(id, 0, nullptr); }, xaml::Required}};
};

// The element has the options that change. Unless it says that it is "Complete", three of the caps are left to the
// next Path.
class WT_XAML_Line_Style : public xaml::Object<WT_XAML_Line_Style, WT_Line_Style> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Line_Style"};

    WT_Result write(WT_XAML_File& file) const;
    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

// An id that names no pattern is an `Internal_Error`, in both directions.
class WT_XAML_Pen_Pattern : public xaml::Object<WT_XAML_Pen_Pattern, WT_Pen_Pattern> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Pen_Pattern"};
    static constexpr std::string_view child = "Color_Map";

    WT_Result write(WT_XAML_File& file) const;
    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
    WT_Result parseChild(const xaml::Attribute_Map& map, WT_XAML_File& file);
};
