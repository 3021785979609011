#include "dwf/XAML/definitions/header.h"

#include <algorithm>

using namespace xaml;

WT_Result WT_XAML_DWF_Header::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    if (!map.find("VersionMajor") || !map.find("VersionMinor")) return WT_Result::Corrupt_Data;
    const auto number = [&](std::string_view name) {
        return std::clamp<int32_t>(value_of<int32_t>(map, name), 0, INT16_MAX);
    };
    const int32_t major = number("VersionMajor"), minor = number("VersionMinor");
    file.rendition().drawing_info().set_version(major, minor);

    if (major > file.toolkit_revision_major()) return WT_Result::Major_Revision_Too_New;
    if (file.stream_version() < WT_XAML_File::first_version) return WT_Result::Usage_Error;
    if (minor > file.toolkit_revision_minor()) return WT_Result::Minor_Revision_Too_New;
    materialized = true;
    return WT_Result::Success;
}
