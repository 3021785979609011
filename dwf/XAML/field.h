#pragma once

// One attribute of an element of the side file, described once for writing and for reading:
//
//     xaml::Field{"Weight", &WT_Line_Weight::value, &WT_Line_Weight::set, xaml::Required}
//
// The getter takes the object, and perhaps the file behind it. It gives an integer, an enumeration, a flag, a double
// or a `WT_Counted_String`, or an optional one; nothing is written for an empty optional or an empty text. The setter
// takes the object and such a value, and perhaps the file behind them.

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <tuple>
#include <vector>

#include "dwf/XAML/attribute_map.h"
#include "dwf/duzizu/counted_string.h"
#include "dwfcore/NumberText.h"
#include "dwfcore/XMLSerializer.h"

class WT_XAML_File;

namespace xaml {

using Serializer = DWFCore::DWFXMLSerializer;

template <class T>
concept Whole_Number = std::integral<T> || std::is_enum_v<T>;

// All whole numbers travel as signed ones of 32 bits.
void write_value(Serializer& xml, std::string_view name, Whole_Number auto value) {
    xml.addAttribute(name, static_cast<int32_t>(value));
}
void write_value(Serializer& xml, std::string_view name, double value);
void write_value(Serializer& xml, std::string_view name, const WT_Counted_String& value);
template <class T>
void write_value(Serializer& xml, std::string_view name, const std::optional<T>& value) {
    if (value) write_value(xml, name, *value);
}

// A number is what the text begins with, or 0. Only 1 sets a flag.
template <Whole_Number T>
void read_value(std::string_view text, T& value) {
    const int32_t number = DWFCore::parseDecimal32(text);
    value = static_cast<T>(std::same_as<T, bool> ? number == 1 : number);
}
void read_value(std::string_view text, double& value);
void read_value(std::string_view text, WT_Counted_String& value);

// The attribute of that name, or `absent`.
template <class T>
T value_of(const Attribute_Map& map, std::string_view name, T absent = {}) {
    if (const auto text = map.find(name)) read_value(*text, absent);
    return absent;
}

// For what is left out when it has nothing to say.
template <class T>
std::optional<T> only_if(bool wanted, T value) {
    return wanted ? std::optional(std::move(value)) : std::nullopt;
}

template <class T>
std::optional<T> unless_zero(T value) {
    return only_if(value != 0, value);
}

// With U+FFFD for half a surrogate pair.
std::string utf8(const WT_Counted_String& text);
// As far as the text is numbers, with blanks or commas between them.
std::vector<double> numbers_in(std::string_view text);

std::string to_base64(std::span<const uint8_t> bytes);
// Blanks are passed over; any other character outside the alphabet ends the text.
std::vector<uint8_t> from_base64(std::string_view text);

// An element that lacks a required attribute is `Corrupt_Data`.
enum Presence { Optional, Required };

template <class Getter, class Setter>
struct Field {
    constexpr Field(std::string_view name, Getter get, Setter set, Presence presence = Optional)
        : name(name), get(get), set(set), presence(presence) {}

    void write(const auto& object, Serializer& xml, WT_XAML_File& file) const {
        write_value(xml, name, call(get, file, object));
    }

    WT_Result read(auto& object, const Attribute_Map& map, WT_XAML_File& file) const {
        const auto text = map.find(name);
        if (!text) return presence == Required ? WT_Result::Corrupt_Data : WT_Result::Success;
        // An optional made from an optional is one of the same type.
        typename decltype(std::optional(call(get, file, std::as_const(object))))::value_type value{};
        read_value(*text, value);
        call(set, file, object, value);
        return WT_Result::Success;
    }

    std::string_view name;
    Getter get;
    Setter set;
    Presence presence;

private:
    template <class Function, class... Arguments>
    static auto call(Function function, WT_XAML_File& file, Arguments&... arguments) {
        if constexpr (std::invocable<Function, Arguments&...>) {
            return std::invoke(function, arguments...);
        } else {
            return std::invoke(function, arguments..., file);
        }
    }
};

// The side attributes of a class that is one value.
template <class Plain>
constexpr auto value_named(std::string_view name, Presence presence = Required) {
    return std::tuple{Field{name, &Plain::value, &Plain::set, presence}};
}

}  // namespace xaml
