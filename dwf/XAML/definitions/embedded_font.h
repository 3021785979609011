#pragma once

#include "dwf/XAML/object.h"
#include "dwf/duzizu/blocks/embed.h"

// Its data becomes an obfuscated font part, registered under its canonical name, and is read back plain.
// `Usage_Error` for a request with bit 0x80.
class WT_XAML_Embedded_Font : public xaml::Object<WT_XAML_Embedded_Font, WT_Embedded_Font> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Embedded_Font", xaml::Element::Anywhere};

    WT_Result write(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};
