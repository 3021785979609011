#pragma once

// The three documents of a page that is being written. For the sources of `WT_XAML_File` only.

#include "dwf/XAML/file.h"
#include "dwf/XAML/markup/elements.h"

class WT_XAML_File::Writer {
public:
    // Opens the roots of the dictionary and the side file.
    Writer(WT_XAML_File& file, std::unique_ptr<DWFCore::DWFOutputStream> dictionary,
           DWFCore::DWFString dictionary_name);

    bool has_drawn() const { return m_root_open; }
    // Ends all that is open. The answer is the first failure of the page.
    WT_Result finish();

private:
    friend WT_XAML_File;

    xaml::Markup_Output markup() { return {m_page, m_dictionary}; }
    std::string name_of(int32_t number) const { return m_name_prefix + std::to_string(number); }
    void end_rendition_sync();
    void end_group();

    DWFCore::DWFUUID m_uuid;
    std::unique_ptr<DWFCore::DWFOutputStream> m_dictionary_stream;
    DWFCore::DWFString m_dictionary_name;
    DWFCore::DWFXMLSerializer m_page{m_uuid}, m_side{m_uuid}, m_brushes{m_uuid};
    XamlResourceDictionary m_dictionary{m_brushes};

    std::string m_name_prefix;
    int32_t m_count = 0;  // of the names given
    std::optional<XamlPath> m_delayed;
    bool m_root_open = false, m_group_open = false, m_sync_open = false;
    bool m_side_muted = false;
    WT_Result m_failure;
};

namespace xaml {

// What `step` answers or throws. A stream that fails gives `Write_Failed`.
WT_Result result_of(const std::function<WT_Result()>& step);

}  // namespace xaml
