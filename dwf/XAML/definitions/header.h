#pragma once

// The first and the last object of a page that is read. Writing either is a `Usage_Error`.

#include "dwf/XAML/object.h"
#include "dwf/duzizu/stream/header.h"

// Made from the root of the side file.
class WT_XAML_DWF_Header : public xaml::Object<WT_XAML_DWF_Header, WT_DWF_Header> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"W2X"};

    WT_Result write(WT_XAML_File&) const { return WT_Result::Usage_Error; }
    // The version goes to the rendition's drawing information. One that is older than pages are is a `Usage_Error`.
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

class WT_XAML_End_Of_DWF : public xaml::Object<WT_XAML_End_Of_DWF, WT_End_Of_DWF> {
public:
    using Object::Object;

    WT_Result write(WT_XAML_File&) const { return WT_Result::Usage_Error; }
};
