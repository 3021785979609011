#pragma once

// An image is a part with its bytes as they are, a rectangle filled with a brush over that part, and an element of the
// side file, from which alone it is read. Its identifier is not carried.
// One whose format needs a colour map is complete only when the child element has brought that.
// `Usage_Error`, before anything is written, for one without rows, columns or data.

#include "dwf/XAML/object.h"
#include "dwf/duzizu/drawables/image.h"

// Only JPEG can be written; the other formats are a `Usage_Error`.
class WT_XAML_Image : public xaml::Object<WT_XAML_Image, WT_Image> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Image", xaml::Element::Names_Last};
    static constexpr std::string_view child = "Color_Map";

    WT_Result write(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
    WT_Result parseChild(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

// `Usage_Error` for the mapped format without its map.
class WT_XAML_PNG_Group4_Image : public xaml::Object<WT_XAML_PNG_Group4_Image, WT_PNG_Group4_Image> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"PNG_Group4_Image", xaml::Element::Names_Last};
    static constexpr std::string_view child = "Color_Map";

    WT_Result write(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
    WT_Result parseChild(const xaml::Attribute_Map& map, WT_XAML_File& file);
};
