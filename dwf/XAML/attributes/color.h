#pragma once

#include "dwf/XAML/object.h"

// The colour travels as the "Fill" or "Stroke" of the drawables. It has an element only where a pattern hides it.
class WT_XAML_Color : public xaml::Object<WT_XAML_Color, WT_Color> {
public:
    using Object::Object;
    static constexpr xaml::Element element{.name = "Color", .may_be_empty = true};

    // Takes the index that the colour has in the map, if it has one.
    void matchColorMap(const WT_Color_Map& map);

    WT_Result write(WT_XAML_File& file) const;
    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

class WT_XAML_Contrast_Color : public xaml::Object<WT_XAML_Contrast_Color, WT_Contrast_Color> {
public:
    using Object::Object;
    static constexpr xaml::Element element{.name = "Contrast_Color", .is_read = false};

    WT_Result write_content(WT_XAML_File& file) const;
};

// An element without colours is the default palette.
class WT_XAML_Color_Map : public xaml::Object<WT_XAML_Color_Map, WT_Color_Map> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Color_Map"};

    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

namespace xaml {

// The map of an image or a pen pattern, inside the element of that.
WT_Result write_color_map(WT_XAML_File& file, const WT_Color_Map& map);

// Before a drawable, with the attributes up to date. Unless its markup has the colour in force, the side file gets that
// if a reader would have another.
WT_Result convey_color(WT_XAML_File& file, bool in_markup);

// As `WT_XAML_File::sync`, before an object that has no markup for a reader to look at. The colour goes to the side
// file; dash pattern and line style, which need a Path, stay changed for the next one.
WT_Result sync_without_markup(WT_XAML_File& file, uint32_t mask);

}  // namespace xaml
