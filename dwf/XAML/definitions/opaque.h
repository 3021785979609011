#pragma once

// What a page carries for others. It stands in the side file only.

#include "dwf/XAML/object.h"
#include "dwf/duzizu/blocks/embed.h"
#include "dwf/duzizu/blocks/user_data.h"
#include "dwf/duzizu/stream/unknown.h"

class WT_XAML_Embed : public xaml::Object<WT_XAML_Embed, WT_Embed> {
    // As "type/subtype;options".
    static WT_Counted_String mime(const WT_Embed& embed);
    static void set_mime(WT_Embed& embed, const WT_Counted_String& text, WT_File& file);

public:
    using Object::Object;
    static constexpr xaml::Element element{"Embed", xaml::Element::Alone};
    static constexpr std::tuple side_attributes{
        xaml::Field{"MIME", mime, set_mime},
        xaml::Field{"Description", &WT_Embed::description, &WT_Embed::set_description},
        xaml::Field{"Filename", &WT_Embed::filename, &WT_Embed::set_filename},
        xaml::Field{"URL", &WT_Embed::url, &WT_Embed::set_url}};
};

class WT_XAML_UserData : public xaml::Object<WT_XAML_UserData, WT_UserData> {
public:
    using Object::Object;
    static constexpr xaml::Element element{.name = "UserData", .place = xaml::Element::Alone, .may_be_empty = true};
    static constexpr std::tuple side_attributes{
        xaml::Field{"Description", &WT_UserData::description, &WT_UserData::set_description}};

    WT_Result write_content(WT_XAML_File& file) const;
    // The data is what the text holds, whatever "Data_Size" has announced.
    WT_Result parseCData(std::string_view text, WT_XAML_File& file);
};

class WT_XAML_Unknown : public xaml::Object<WT_XAML_Unknown, WT_Unknown> {
public:
    using Object::Object;
    static constexpr xaml::Element element{.name = "Unknown", .place = xaml::Element::Alone, .is_read = false};

    WT_Result write_content(WT_XAML_File& file) const;
};
