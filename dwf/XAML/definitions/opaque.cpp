#include "dwf/XAML/definitions/opaque.h"

using namespace xaml;

namespace {

// The text before the separator, which is taken off the front with it.
std::u16string_view take_until(std::u16string_view& text, char16_t separator) {
    const std::u16string_view front = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(front.size() + 1, text.size()));
    return front;
}

}  // namespace

WT_Counted_String WT_XAML_Embed::mime(const WT_Embed& embed) {
    std::u16string text(embed.mime_type().units());
    text.append(u"/").append(embed.mime_subtype().units()).append(u";").append(embed.mime_options().units());
    return std::u16string_view(text);
}

void WT_XAML_Embed::set_mime(WT_Embed& embed, const WT_Counted_String& text, WT_File& file) {
    std::u16string_view rest = text.units();
    embed.set_mime_type(take_until(rest, u'/'), file);
    embed.set_mime_subtype(take_until(rest, u';'), file);
    embed.set_mime_options(rest, file);
}

WT_Result WT_XAML_UserData::write_content(WT_XAML_File& file) const {
    WT_TRY(Object::write_content(file));
    if (data_size() == 0) return WT_Result::Success;
    write_value(file.w2x(), "Data_Size", data_size());
    file.w2x().addCData(to_base64({data(), static_cast<size_t>(data_size())}));
    return WT_Result::Success;
}

WT_Result WT_XAML_UserData::parseCData(std::string_view text, WT_XAML_File&) {
    const std::vector<uint8_t> bytes = from_base64(text);
    materialized = true;
    return set_data(static_cast<int32_t>(bytes.size()), bytes.data());
}

WT_Result WT_XAML_Unknown::write_content(WT_XAML_File& file) const {
    write_value(file.w2x(), "Data_Size", unless_zero(bytes().size()));
    file.w2x().addAttribute("Data", to_base64(bytes()));
    return WT_Result::Success;
}
