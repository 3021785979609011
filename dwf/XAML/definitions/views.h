#pragma once

// Views and units. They stand in the side file only: in logical coordinates, behind the file's transform.

#include "dwf/XAML/object.h"

// One that goes by a name takes its box from the named views of the wanted rendition, else `Named_View_Not_Found`.
class WT_XAML_View : public xaml::Object<WT_XAML_View, WT_View> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"View", xaml::Element::Names_Next};
    static constexpr std::tuple side_attributes{xaml::Field{"Name", &WT_View::name, &WT_View::set_name}};

    WT_Result write(WT_XAML_File& file) const;
    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

// Takes a name of the page, although it has no element there. Without a box or a name it is a `Usage_Error`.
class WT_XAML_Named_View : public xaml::Object<WT_XAML_Named_View, WT_Named_View> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Named_View", xaml::Element::Names_Next};
    static constexpr std::tuple side_attributes{
        xaml::Field{"Name", &WT_Named_View::name,
                    [](WT_Named_View& view, const WT_Counted_String& name) { view.set_name(name); }, xaml::Required}};

    WT_Result write(WT_XAML_File& file) const;
    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

// Views that cannot be written are left out.
class WT_XAML_Named_View_List : public xaml::Object<WT_XAML_Named_View_List, WT_Named_View_List> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Named_View_List", xaml::Element::Alone};
    static constexpr std::string_view child = WT_XAML_Named_View::element.name;

    WT_Result process(WT_File& file) override { return file.named_view_list_callback(*this, file); }

    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
    WT_Result parseChild(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

class WT_XAML_Units : public xaml::Object<WT_XAML_Units, WT_Units> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Units", xaml::Element::Names_Next};

    // These two serve the units of a viewport as well.
    WT_Result write_content(WT_XAML_File& file) const;
    // A "Transform" of fewer than 16 numbers is ignored.
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

namespace xaml {

// The "Transform" of units, if it has all its numbers.
std::optional<WT_Matrix> units_matrix(const Attribute_Map& map);

}  // namespace xaml
