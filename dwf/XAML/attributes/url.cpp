#include "dwf/XAML/attributes/url.h"

namespace xaml {

template <class Self, class Plain>
WT_Result Links<Self, Plain>::write_content(WT_XAML_File& file) const {
    WT_TRY(Object<Self, Plain>::write_content(file));
    WT_URL_List& known = file.wanted_rendition().url_list();
    Serializer& xml = file.w2x();
    for (const WT_URL_Item& link : this->m_links.items()) {
        const int32_t index = known.register_url(link);
        xml.startElement(child);
        write_value(xml, "Index", index);
        if (!known.index_exists(index)) {
            write_value(xml, "Address", link.address());
            write_value(xml, "Friendly_Name", link.friendly_name());
            known.set_emitted(index);
        }
        xml.endElement();
    }
    return WT_Result::Success;
}

template <class Self, class Plain>
WT_Result Links<Self, Plain>::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    WT_TRY(Object<Self, Plain>::parseAttributeList(map, file));
    this->set_incarnation(file);
    this->materialized = true;
    return WT_Result::Success;
}

template <class Self, class Plain>
WT_Result Links<Self, Plain>::parseChild(const Attribute_Map& map, WT_XAML_File& file) {
    WT_URL_List& known = file.wanted_rendition().url_list();
    const auto index = value_of<int32_t>(map, "Index", -1);
    const WT_URL_Item* const earlier = index >= 0 ? known.find_index(index) : nullptr;
    if (map.find("Address") || map.find("Friendly_Name")) {
        const WT_URL_Item link(index, value_of<WT_Counted_String>(map, "Address"),
                               value_of<WT_Counted_String>(map, "Friendly_Name"));
        if (index >= 0 && !earlier) known.add_url(link);
        this->m_links.add_url(link);
    } else if (earlier) {
        this->m_links.add_url(*earlier);
    }
    return WT_Result::Success;
}

template class Links<WT_XAML_URL, WT_URL>;
template class Links<WT_XAML_Attribute_URL, WT_Attribute_URL>;

}  // namespace xaml
