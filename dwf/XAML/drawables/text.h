#pragma once

#include "dwf/XAML/object.h"
#include "dwf/duzizu/drawables/text.h"

// A Glyphs, which has the string, and an element of the side file, which has the position, the bounds and the score
// lines. With a background, an underline or letters from a fallback font the Glyphs stands in a Canvas; an invisible
// text has the element alone.
//
// `Internal_Error`, and nothing of the text is written, when no font part is registered, or when the text must be
// measured and its part cannot be.
class WT_XAML_Text : public xaml::Object<WT_XAML_Text, WT_Text> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Text", xaml::Element::Names_Next, true};

    WT_Result write(WT_XAML_File& file) const;
    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};
