/*
 * Writes a font as the fields that changed, and reads back just the fields that an element has.
 * `sync` picks the fields by comparison with the font in force, `write` sends the font extension
 * ahead, and `write_content` gives rotation and height as the file's transform makes them. The set
 * of defined fields links these steps: a field outside it is not written.
 */
#include "dwf/XAML/attributes/font.h"

#include <cmath>

#include "dwf/XAML/fonts/fonts.h"
#include "dwf/XAML/rendition.h"

using namespace xaml;

namespace {

// The fields that are one number each. `field` gives that option of a font, for change unless the font is const.
void for_each_number(auto&& visit) {
    // The writer calls these with a const font and the reader with its own object, so each must
    // work for both.
    visit("Charset", [](auto& font) -> auto& { return font.charset(); });
    visit("Pitch", [](auto& font) -> auto& { return font.pitch(); });
    visit("Family", [](auto& font) -> auto& { return font.family(); });
    visit("Height", [](auto& font) -> auto& { return font.height(); });
    visit("Rotation", [](auto& font) -> auto& { return font.rotation(); });
    visit("WidthScale", [](auto& font) -> auto& { return font.width_scale(); });
    visit("Spacing", [](auto& font) -> auto& { return font.spacing(); });
    visit("Oblique", [](auto& font) -> auto& { return font.oblique(); });
    visit("Flags", [](auto& font) -> auto& { return font.flags(); });
}

constexpr std::pair<std::string_view, bool WT_Font_Style::*> style_flags[] = {
    {"Bold", &WT_Font_Style::bold}, {"Italic", &WT_Font_Style::italic}, {"Underline", &WT_Font_Style::underlined}};

}  // namespace

uint16_t xaml::rotation_on_page(const WT_Font& font, const WT_File& file) {
    const int32_t degrees = file.options.apply_transform ? file.options.transform.rotation : 0;
    // The result wraps at a full turn. A page turned by 90 degrees adds 90 * 65,536 / 360 =
    // 16,384, so a font at 49,152 comes to 65,536, which is 0 in 16 bits.
    return font.rotation().value() + degrees * 65'536 / 360;
}

int32_t xaml::height_on_page(const WT_Font& font, const WT_File& file) {
    // The fraction is cut off: a height of 101 at a scale of -1.5 gives 151.
    const int32_t height = font.height().value();
    // A mirrored page has upright letters.
    return file.options.apply_transform ? w2d::trunc_i32(std::abs(height * file.options.transform.y_scale)) : height;
}

WT_Result WT_XAML_Font::sync(WT_File& file) const {
    if (!WT_XAML_File::of(file)) return WT_Font::sync(file);
    const WT_Font& last = w2d::current<WT_Font>(file);
    WT_XAML_Font changes = *this;
    // The selection is made on a copy, so this font's own set of defined fields stays as it is. If
    // nothing differs and nothing is outdated, no element is written.
    changes.set_fields_defined(differences(last) | last.outdated_fields(file));
    return changes.fields_defined() ? changes.serialize(file) : WT_Result();
}

WT_Result WT_XAML_Font::write(WT_XAML_File& file) const {
    // Goes first, as its names take precedence over the font's own in the choice of the font part.
    WT_TRY(file.wanted().font_extension().sync(file));
    w2d::current<WT_Font>(file).follow_transform(file);
    return write_element(file);
}

WT_Result WT_XAML_Font::write_content(WT_XAML_File& file) const {
    // The transform is applied to a copy; the font itself keeps its untransformed rotation and
    // height.
    WT_Font font = *this;
    if (const uint16_t turned = rotation_on_page(*this, file); turned != rotation().value())
        font.rotation().set(turned);
    if (const int32_t scaled = height_on_page(*this, file); scaled != height().value()) font.height().set(scaled);
    const auto carries = [&](const auto& option) { return font.fields_defined() & option.bit(); };

    if (carries(font_name())) {
        write_value(file.w2x(), "Name", font_name().value());
        file.w2x().addAttribute("FontUri", file.fontUri(font_name().value().units()));
    }
    if (carries(style())) {
        // The three flags share one field, so they are written together even if just one of them
        // changed.
        for (const auto& [name, flag] : style_flags) write_value(file.w2x(), name, style().value().*flag);
    }
    for_each_number([&](std::string_view name, auto field) {
        const auto& option = field(std::as_const(font));
        if (carries(option)) write_value(file.w2x(), name, option.value());
    });
    return WT_Result::Success;
}

WT_Result WT_XAML_Font::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    // Starts with no field defined, so that the font does not claim fields that the element lacks.
    set_fields_defined(0);
    if (const auto name = map.find("Name")) {
        font_name().set(value_of<WT_Counted_String>(map, "Name"));
        if (const auto uri = map.find("FontUri")) WT_TRY(file.registerFontName(*name, *uri));
    }
    for (const auto& [name, flag] : style_flags) {
        if (!map.find(name)) continue;
        // Starts from the style as set so far, so "Bold" and "Italic" add up and a missing flag
        // keeps its value.
        WT_Font_Style flags = style().value();
        flags.*flag = value_of<int32_t>(map, name) != 0;
        style().set(flags);
    }
    for_each_number([&](std::string_view name, auto field) {
        if (map.find(name)) field(*this).set(value_of(map, name, field(*this).value()));
    });
    materialized = true;
    return WT_Result::Success;
}

// Without attributes it is complete too: it clears both names.
WT_Result WT_XAML_Font_Extension::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    materialized = true;
    return Object::parseAttributeList(map, file);
}
