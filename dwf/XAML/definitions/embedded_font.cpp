#include "dwf/XAML/definitions/embedded_font.h"

#include "dwf/XAML/fonts/fonts.h"
#include "dwf/XAML/fonts/obfuscation.h"
#include "dwfcore/MIME.h"

using namespace xaml;
using namespace DWFCore;

namespace {

constexpr uint32_t refused_request = 0x80;

// A name is 8-bit text, or UTF-8 if it has letters beyond that. It may have a zero byte behind it.
DWFString text_of(std::span<const uint8_t> name) {
    const std::string bytes(name.begin(), std::ranges::find(name, 0));
    const DWFString text(bytes);
    return text.utf8() == bytes ? text : DWFString(WT_Counted_String::widen(bytes));
}

std::string name_from(std::string_view utf8) {
    const DWFString text(utf8);
    const bool fits = std::ranges::all_of(text.view(), [](char16_t unit) { return unit <= 0xFF; });
    return fits ? WT_Counted_String::narrow(text.view()) : std::string(utf8);
}

const uint8_t* bytes_of(std::string_view text) { return reinterpret_cast<const uint8_t*>(text.data()); }

WT_Result write_font_part(WT_XAML_File& file, std::string font, DWFString& part_name) {
    std::unique_ptr<DWFOutputStream> stream;
    WT_TRY(file.add_part(DWFMIME::kObfuscatedOpenType, part_name, stream, WT_Result::Open_Failed));
    XamlFont::Key key;
    WT_TRY(XamlFont::keyFromPartName(key, part_name));
    XamlFont::obfuscate(font, key);
    writeAll(*stream, font);
    stream->flush();
    return WT_Result::Success;
}

}  // namespace

WT_Result WT_XAML_Embedded_Font::write(WT_XAML_File& file) const {
    if (request() & refused_request) return WT_Result::Usage_Error;
    DWFString part_name;
    WT_TRY(write_font_part(file, {data().begin(), data().end()}, part_name));
    WT_TRY(file.registerFontName(text_of(canonical_name()), part_name));

    return file.write_element(element, [&] {
        write_value(file.w2x(), "Request", request());
        write_value(file.w2x(), "Privilege", privilege());
        write_value(file.w2x(), "Charset", character_set());
        file.w2x().addAttribute("FontUri", part_name);
        file.w2x().addAttribute("Cannonical", text_of(canonical_name()));
        file.w2x().addAttribute("Logfont", text_of(logfont_name()));
        return WT_Result();
    });
}

WT_Result WT_XAML_Embedded_Font::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    if (map.empty()) return WT_Result::Internal_Error;
    std::string font;
    WT_TRY(read_font_part(file, map.find("FontUri").value_or(""), font));
    const std::string canonical = name_from(map.find("Cannonical").value_or("")),
                      logfont = name_from(map.find("Logfont").value_or(""));
    WT_Embedded_Font::operator=(
        WT_Embedded_Font(value_of(map, "Request", request()), value_of(map, "Privilege", privilege()),
                         value_of(map, "Charset", character_set()), font.size(), bytes_of(font), canonical.size(),
                         bytes_of(canonical), logfont.size(), bytes_of(logfont), true));
    materialized = true;
    return WT_Result::Success;
}
