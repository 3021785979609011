#pragma once

#include "dwf/XAML/object.h"

// Its element has the fields that it carries, and names the part of its face if that is registered.
class WT_XAML_Font : public xaml::Object<WT_XAML_Font, WT_Font> {
public:
    using Object::Object;
    static constexpr xaml::Element element{.name = "Font", .may_be_empty = true};

    // Writes the fields that differ from the font in force, whichever are carried.
    WT_Result sync(WT_File& file) const override;

    WT_Result write(WT_XAML_File& file) const;
    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

// Where its names are registered, they choose the font part in place of the font's own name.
class WT_XAML_Font_Extension : public xaml::Object<WT_XAML_Font_Extension, WT_Font_Extension> {
public:
    using Object::Object;
    static constexpr xaml::Element element{.name = "Font_Extension", .may_be_empty = true};
    static constexpr std::tuple side_attributes{
        xaml::Field{"Logfont", &WT_Font_Extension::logfont_name, &WT_Font_Extension::set_logfont_name},
        xaml::Field{"Cannonical", &WT_Font_Extension::canonical_name, &WT_Font_Extension::set_canonical_name}};

    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

namespace xaml {

// As the file's transform makes them, if it applies: the rotation in 65,536ths of a turn, and the height.
uint16_t rotation_on_page(const WT_Font& font, const WT_File& file);
int32_t height_on_page(const WT_Font& font, const WT_File& file);

}  // namespace xaml
