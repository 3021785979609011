#pragma once

// The attributes of the elements of a page. Each is a name and a kind of value; the kind knows how its values are
// written and read, and which one is left out. Texts are UTF-8.

#include <algorithm>
#include <array>
#include <vector>

#include "dwf/XAML/markup/brush.h"
#include "dwf/XAML/markup/geometry.h"
#include "dwfcore/NumberText.h"

namespace xaml {

// Where markup goes.
struct Markup_Output {
    DWFCore::DWFXMLSerializer& xml;
    XamlResourceDictionary& dictionary;
};

enum class Line_Cap : uint8_t { Flat, Square, Round, Triangle };
enum class Line_Join : uint8_t { None, Miter, Bevel, Round };
enum class Style_Simulation : uint8_t { None, Italic, Bold, Bold_Italic };

namespace kind {

// What a kind has unless it says otherwise. Each adds these, of which `read` may take the page's transform as well:
//
//     static WT_Result write(std::string_view name, const Value&, Markup_Output);      into the open start tag
//     static WT_Result read(std::string_view text, Value&);                            into a value that was reset
template <class T>
struct Kind {
    using Value = T;

    static void reset(Value& value) {
        if constexpr (requires { value.clear(); }) {
            value.clear();
        } else {
            value = {};
        }
    }
    // The property element, for a value that does not fit into the tag.
    static WT_Result write_element(std::string_view, const Value&, Markup_Output) { return WT_Result::Success; }
};

struct Text : Kind<std::string> {
    static WT_Result write(std::string_view name, const Value& text, Markup_Output out);
    static WT_Result read(std::string_view text, Value& value) {
        value = text;
        return WT_Result::Success;
    }
};

// Written without its query.
struct Link : Text {
    static WT_Result write(std::string_view name, const Value& link, Markup_Output out);
};

// A brace at its start would begin a reference, so "{}" goes before it. Without that it is `Corrupt_Data`.
struct Escaped_Text : Text {
    static WT_Result write(std::string_view name, const Value& text, Markup_Output out);
    static WT_Result read(std::string_view text, Value& value);
};

// The name of the part that holds the dictionary. It has only the form of an element.
struct Dictionary_Source : Text {
    static WT_Result write(std::string_view, const Value&, Markup_Output) { return WT_Result::Success; }
    static WT_Result write_element(std::string_view name, const Value& source, Markup_Output out);
    static WT_Result read(std::string_view, Value&) { return WT_Result::Success; }
};

enum Written { Always, Unless_Initial, Above_Initial };

float read_float(std::string_view text);

template <class T, int initial, Written when>
struct Number : Kind<T> {
    static void reset(T& value) { value = initial; }
    static WT_Result write(std::string_view name, T value, Markup_Output out) {
        if (when == Always || (when == Unless_Initial ? value != initial : value > initial)) {
            out.xml.addAttribute(name, value);
        }
        return WT_Result::Success;
    }
    static WT_Result read(std::string_view text, T& value) {
        value = std::integral<T> ? static_cast<T>(DWFCore::parseDecimal32(text)) : static_cast<T>(read_float(text));
        return WT_Result::Success;
    }
};

// The first value is never written, and is what any other word reads as. One beyond the list is an `Internal_Error`.
template <class T, const auto& words>
struct Keyword : Kind<T> {
    static WT_Result write(std::string_view name, T value, Markup_Output out) {
        if (static_cast<size_t>(value) >= std::size(words)) return WT_Result::Internal_Error;
        out.xml.addAttribute(name, words[static_cast<size_t>(value)]);
        return WT_Result::Success;
    }
    static WT_Result read(std::string_view text, T& value) {
        value = static_cast<T>((std::ranges::find(words, text) - std::begin(words)) % std::size(words));
        return WT_Result::Success;
    }
};

inline constexpr std::string_view flag_words[] = {"", "true"};
inline constexpr std::string_view cap_words[] = {"", "Square", "Round", "Triangle"};
inline constexpr std::string_view join_words[] = {"", "Miter", "Bevel", "Round"};
inline constexpr std::string_view simulation_words[] = {"", "ItalicSimulation", "BoldSimulation",
                                                        "BoldItalicSimulation"};
using Cap = Keyword<Line_Cap, cap_words>;

struct Integers : Kind<std::vector<int32_t>> {
    static WT_Result write(std::string_view name, const Value& integers, Markup_Output out);
    static WT_Result read(std::string_view text, Value& integers);
};

// Dashes and gaps in turn. A dash without its gap is `Corrupt_Data`.
struct Dashes : Kind<std::vector<float>> {
    static WT_Result write(std::string_view name, const Value& dashes, Markup_Output out);
    static WT_Result read(std::string_view text, Value& dashes);
};

// None is the identity, and is what a text of fewer than six numbers reads as.
struct Matrix : Kind<std::optional<WT_Matrix2D>> {
    static void reset(Value& matrix) { matrix.reset(); }
    static WT_Result write(std::string_view name, const Value& matrix, Markup_Output out);
    static WT_Result read(std::string_view text, Value& matrix);
};

// `Usage_Error` for more points than a reader takes. A reference reads as no figures.
struct Geometry : Kind<XamlPathGeometry> {
    static WT_Result write(std::string_view name, const Value& geometry, Markup_Output out);
    static WT_Result read(std::string_view text, Value& geometry, const Page_Transform& page);
};

// A colour or a gradient. A text that is neither a colour nor a reference reads as no paint.
struct Paint : Kind<XamlBrush> {
    static WT_Result write(std::string_view name, const Value& brush, Markup_Output out);
    static WT_Result write_element(std::string_view name, const Value& brush, Markup_Output out);
    static WT_Result read(std::string_view text, Value& brush);
};

// May also be a resource. A text that is no colour reads as a reference to one.
struct Area_Paint : Paint {
    static WT_Result write(std::string_view name, const Value& brush, Markup_Output out);
    static WT_Result read(std::string_view text, Value& brush);
};

}  // namespace kind
}  // namespace xaml

namespace XamlDrawableAttributes {

template <size_t size>
struct Literal {
    constexpr Literal(const char (&text)[size]) { std::ranges::copy(text, characters); }
    char characters[size] = {};
};

template <Literal xaml_name, class Kind>
struct Attribute {
    static constexpr std::string_view name = xaml_name.characters;

    Attribute() { reset(); }
    void reset() { Kind::reset(value); }

    WT_Result serializeAttribute(xaml::Markup_Output out) const { return Kind::write(name, value, out); }
    WT_Result serializeElement(xaml::Markup_Output out) const { return Kind::write_element(name, value, out); }
    WT_Result materializeAttribute(std::string_view text, const xaml::Page_Transform& page) {
        if constexpr (requires { Kind::read(text, value, page); }) {
            return Kind::read(text, value, page);
        } else {
            return Kind::read(text, value);
        }
    }

    typename Kind::Value value;
};

namespace kind = xaml::kind;

using BidiLevel = Attribute<"BidiLevel", kind::Number<int16_t, 0, kind::Above_Initial>>;
using CaretStops = Attribute<"CaretStops", kind::Integers>;
using Clip = Attribute<"Clip", kind::Geometry>;
using Data = Attribute<"Data", kind::Geometry>;
using DeviceFontName = Attribute<"DeviceFontName", kind::Text>;
using Fill = Attribute<"Fill", kind::Area_Paint>;
using FontRenderingEmSize = Attribute<"FontRenderingEmSize", kind::Number<float, 0, kind::Always>>;
using FontUri = Attribute<"FontUri", kind::Text>;
using Indices = Attribute<"Indices", kind::Text>;
using IsSideways = Attribute<"IsSideways", kind::Keyword<bool, kind::flag_words>>;
using Name = Attribute<"Name", kind::Text>;
using NavigateUri = Attribute<"FixedPage.NavigateUri", kind::Link>;
using Opacity = Attribute<"Opacity", kind::Number<float, 1, kind::Unless_Initial>>;
using OpacityMask = Attribute<"OpacityMask", kind::Paint>;
using OriginX = Attribute<"OriginX", kind::Number<float, 0, kind::Always>>;
using OriginY = Attribute<"OriginY", kind::Number<float, 0, kind::Always>>;
using RenderTransform = Attribute<"RenderTransform", kind::Matrix>;
using Resources = Attribute<"Canvas.Resources", kind::Dictionary_Source>;
using Stroke = Attribute<"Stroke", kind::Paint>;
using StrokeDashArray = Attribute<"StrokeDashArray", kind::Dashes>;
using StrokeDashCap = Attribute<"StrokeDashCap", kind::Cap>;
using StrokeDashOffset = Attribute<"StrokeDashOffset", kind::Number<float, 0, kind::Unless_Initial>>;
using StrokeEndLineCap = Attribute<"StrokeEndLineCap", kind::Cap>;
using StrokeLineJoin = Attribute<"StrokeLineJoin", kind::Keyword<xaml::Line_Join, kind::join_words>>;
using StrokeMiterLimit = Attribute<"StrokeMiterLimit", kind::Number<float, 1, kind::Above_Initial>>;
using StrokeStartLineCap = Attribute<"StrokeStartLineCap", kind::Cap>;
using StrokeThickness = Attribute<"StrokeThickness", kind::Number<int32_t, 1, kind::Unless_Initial>>;
using StyleSimulations = Attribute<"StyleSimulations", kind::Keyword<xaml::Style_Simulation, kind::simulation_words>>;
using UnicodeString = Attribute<"UnicodeString", kind::Escaped_Text>;

}  // namespace XamlDrawableAttributes

namespace attr = XamlDrawableAttributes;
