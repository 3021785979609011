#pragma once

#include <map>
#include <string>

#include "dwf/XAML/fonts/metrics.h"
#include "dwfcore/String.h"

class WT_Font;
class WT_Font_Extension;
class WT_XAML_File;

namespace xaml {

// The font parts of one page, by the names of their faces.
class Fonts {
public:
    // A name keeps its first part. Names beyond `limits::font_name_bytes` are not kept.
    void register_name(const DWFCore::DWFString& name, const DWFCore::DWFString& uri);
    // Empty for a name that is not registered.
    const DWFCore::DWFString& fontUri(std::u16string_view name) const;

    // The part that shows a character in all texts whose own face lacks it.
    void register_fallback(char32_t character, const DWFCore::DWFString& uri) { m_fallbacks.emplace(character, uri); }
    // Empty for a character that has none.
    const DWFCore::DWFString& fallback_for(char32_t character) const;

    // The part that texts are drawn with: that of the canonical name, the logical name or the font's own, or else the
    // first that was registered. Empty when there is none at all.
    const DWFCore::DWFString& part_for(const WT_Font& font, const WT_Font_Extension& extension) const;

    // Null for a part that cannot be read or is no font. Each part is read once.
    const XamlFontMetrics* metrics(const DWFCore::DWFString& uri, WT_XAML_File& file);

private:
    std::map<std::u16string, DWFCore::DWFString, std::less<>> m_parts;
    DWFCore::DWFString m_first_part;
    std::map<char32_t, DWFCore::DWFString> m_fallbacks;
    size_t m_name_bytes = 0;
    std::map<DWFCore::DWFString, std::optional<XamlFontMetrics>> m_metrics;
};

// The bytes of a font part, plain however they are stored.
WT_Result read_font_part(WT_XAML_File& file, const DWFCore::DWFString& uri, std::string& font);

}  // namespace xaml
