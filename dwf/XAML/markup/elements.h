#pragma once

// The three elements of a page, each a tuple of attributes in the order in which they are written:
//
//     XamlPath path;
//     path.get<attr::Stroke>() = color;
//     path.get<attr::Data>().add_polyline(points, page);
//
// They are plain values, and know nothing of the file, its rendition or its names.

#include <tuple>

#include "dwf/XAML/attribute_map.h"
#include "dwf/XAML/markup/attributes.h"

template <class... Attributes>
class XamlDrawable {
public:
    template <class Attribute>
    auto& get() {
        return std::get<Attribute>(m_attributes).value;
    }
    template <class Attribute>
    const auto& get() const {
        return std::get<Attribute>(m_attributes).value;
    }

    // Becomes the element of that start tag, in the memory that it has. Unknown attributes are passed over; the first
    // that cannot be read ends it.
    WT_Result materialize(const xaml::Attribute_Map& tag, const xaml::Page_Transform& page) {
        (std::get<Attributes>(m_attributes).reset(), ...);
        for (const auto& entry : tag) {
            WT_Result result;
            const auto read = [&](auto& attribute) {
                if (entry.name != attribute.name) return false;
                result = attribute.materializeAttribute(entry.value, page);
                return true;
            };
            (read(std::get<Attributes>(m_attributes)) || ...);
            WT_TRY(result);
        }
        return WT_Result::Success;
    }

protected:
    // The start tag and the property elements. The element stays open, also after a failure.
    WT_Result start(std::string_view element, xaml::Markup_Output out) const {
        WT_Result result;
        out.xml.startElement(element);
        (result.keep_first(std::get<Attributes>(m_attributes).serializeAttribute(out)), ...);
        (result.keep_first(std::get<Attributes>(m_attributes).serializeElement(out)), ...);
        return result;
    }

    WT_Result write(std::string_view element, xaml::Markup_Output out) const {
        const WT_Result result = start(element, out);
        out.xml.endElement();
        return result;
    }

    template <class... Ignored>
    bool equal_but_for(const XamlDrawable& other) const {
        return ((is_among<Attributes, Ignored...> || get<Attributes>() == other.get<Attributes>()) && ...);
    }

private:
    template <class T, class... List>
    static constexpr bool is_among = (std::same_as<T, List> || ...);

    std::tuple<Attributes...> m_attributes;
};

class XamlPath
    : public XamlDrawable<attr::Name, attr::Fill, attr::RenderTransform, attr::Clip, attr::Opacity, attr::OpacityMask,
                          attr::Stroke, attr::StrokeDashArray, attr::StrokeDashCap, attr::StrokeDashOffset,
                          attr::StrokeEndLineCap, attr::StrokeStartLineCap, attr::StrokeLineJoin,
                          attr::StrokeMiterLimit, attr::StrokeThickness, attr::NavigateUri, attr::Data> {
public:
    WT_Result serialize(xaml::Markup_Output out) const;

    // Takes over the other's figures, if nothing but they and the name differ and the result looks the same.
    bool merge(const XamlPath& other);
};

class XamlGlyphs
    : public XamlDrawable<attr::Name, attr::BidiLevel, attr::CaretStops, attr::DeviceFontName, attr::Fill,
                          attr::FontRenderingEmSize, attr::FontUri, attr::OriginX, attr::OriginY, attr::IsSideways,
                          attr::Indices, attr::UnicodeString, attr::StyleSimulations, attr::RenderTransform, attr::Clip,
                          attr::Opacity, attr::OpacityMask, attr::NavigateUri> {
public:
    WT_Result serialize(xaml::Markup_Output out) const;
};

class XamlCanvas : public XamlDrawable<attr::Name, attr::RenderTransform, attr::Clip, attr::Opacity, attr::OpacityMask,
                                       attr::NavigateUri, attr::Resources> {
public:
    // The caller writes the content and ends the element.
    WT_Result serializeStartElement(xaml::Markup_Output out) const;
};
