#include "dwf/XAML/fonts/fonts.h"

#include "dwf/XAML/file.h"
#include "dwf/XAML/fonts/obfuscation.h"
#include "dwf/XAML/limits.h"
#include "dwf/duzizu/attributes/font.h"

using DWFCore::DWFString;

namespace xaml {

void Fonts::register_name(const DWFString& name, const DWFString& uri) {
    if (uri.empty() || m_name_bytes > limits::font_name_bytes || !m_parts.emplace(name.view(), uri).second) return;
    m_name_bytes += sizeof(*m_parts.begin()) + name.bytes() + uri.bytes();
    if (m_first_part.empty()) m_first_part = uri;
}

const DWFString& Fonts::fontUri(std::u16string_view name) const {
    const auto found = m_parts.find(name);
    return found == m_parts.end() ? DWFString::Empty() : found->second;
}

const DWFString& Fonts::fallback_for(char32_t character) const {
    const auto found = m_fallbacks.find(character);
    return found == m_fallbacks.end() ? DWFString::Empty() : found->second;
}

const DWFString& Fonts::part_for(const WT_Font& font, const WT_Font_Extension& extension) const {
    for (const auto* name : {&extension.canonical_name(), &extension.logfont_name(), &font.font_name().value()}) {
        if (const DWFString& uri = fontUri(name->units()); !name->empty() && !uri.empty()) return uri;
    }
    return m_first_part;
}

const XamlFontMetrics* Fonts::metrics(const DWFString& uri, WT_XAML_File& file) {
    const auto [entry, is_new] = m_metrics.try_emplace(uri);
    if (std::string font; is_new && read_font_part(file, uri, font) == WT_Result::Success) {
        entry->second = XamlFontMetrics::parse(font);
    }
    return entry->second ? &*entry->second : nullptr;
}

WT_Result read_font_part(WT_XAML_File& file, const DWFString& uri, std::string& font) {
    WT_TRY(file.read_part(uri, font));
    XamlFont::Key key;
    if (!XamlFontMetrics::is_font(font) && XamlFont::keyFromPartName(key, uri) == WT_Result::Success) {
        XamlFont::obfuscate(font, key);
    }
    return WT_Result::Success;
}

}  // namespace xaml
