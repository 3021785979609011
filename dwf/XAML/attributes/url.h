#pragma once

// Links. The page's elements carry the address of the first as "FixedPage.NavigateUri"; the side file has them all,
// each in full at its first use and later by its index alone.

#include "dwf/XAML/object.h"

namespace xaml {

template <class Self, class Plain>
class Links : public Object<Self, Plain> {
public:
    using Object<Self, Plain>::Object;
    static constexpr std::string_view child = "Item";

    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const Attribute_Map& map, WT_XAML_File& file);
    // An index that the page has not defined gives no link.
    WT_Result parseChild(const Attribute_Map& map, WT_XAML_File& file);
};

// Empty when there is no link.
inline std::string first_address(const WT_Links& links) {
    return links.url_list().is_empty() ? std::string() : utf8(links.url_list()[0].address());
}

}  // namespace xaml

class WT_XAML_URL : public xaml::Links<WT_XAML_URL, WT_URL> {
public:
    using Links::Links;
    static constexpr xaml::Element element{.name = "URL", .may_be_empty = true};
    static constexpr std::tuple side_attributes{xaml::Field{
        "Count", [](const WT_URL& url) { return xaml::unless_zero(url.url_list().count()); }, [](WT_URL&, size_t) {}}};
};

class WT_XAML_Attribute_URL : public xaml::Links<WT_XAML_Attribute_URL, WT_Attribute_URL> {
public:
    using Links::Links;
    static constexpr xaml::Element element{.name = "Attribute_URL", .may_be_empty = true};
    static constexpr std::tuple side_attributes{xaml::Field{
        "Id", [](const WT_Attribute_URL& url) { return xaml::only_if(url.attribute_id() >= 0, url.attribute_id()); },
        [](WT_Attribute_URL& url, int32_t id) { url.attribute_id() = id; }}};
};
