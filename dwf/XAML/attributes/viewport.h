#pragma once

#include "dwf/XAML/object.h"

class XamlPathGeometry;

// The contour is the "Clip" of a Canvas, in which all drawables stand until the next viewport.
class WT_XAML_Viewport : public xaml::Object<WT_XAML_Viewport, WT_Viewport> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Viewport"};

    WT_Result write(WT_XAML_File& file) const;
    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
    // Each figure becomes a contour, its points in reverse order. An arc is `Corrupt_Data`, and changes nothing.
    WT_Result consumeClip(const XamlPathGeometry& clip, WT_XAML_File& file);

private:
    bool clips() const { return contour() && contour()->total_points() > 0; }
};
