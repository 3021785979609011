/*
 * Converts strings, numbers and bytes to and from the text of attributes, and lets unreadable
 * input end in 0 or a shorter result where it could have reported an error.
 */
#include "dwf/XAML/field.h"

#include <algorithm>

#include "dwf/XAML/markup/numbers.h"
#include "platform/text/unicode.h"

using DWFCore::DWFString;

namespace xaml {

std::string utf8(const WT_Counted_String& text) { return unicode::to_utf8(text.units()); }

void write_value(Serializer& xml, std::string_view name, double value) { xml.addAttribute(name, value); }

void write_value(Serializer& xml, std::string_view name, const WT_Counted_String& value) {
    xml.addAttribute(name, utf8(value));
}

void read_value(std::string_view text, double& value) {
    if (!Number_Reader(text).read(value)) value = 0;
}

void read_value(std::string_view text, WT_Counted_String& value) {
    // The bytes are taken as unsigned; as signed ones, those of other characters would be negative
    // and pass for ASCII.
    if (std::ranges::all_of(text, [](uint8_t byte) { return byte < 0x80; })) return value.set(text);
    value.set(DWFString(text).view());
}

std::vector<double> numbers_in(std::string_view text) {
    std::vector<double> numbers;
    Number_Reader reader(text);
    for (double number = 0; reader.read(number);) numbers.push_back(number);
    return numbers;
}

std::string to_base64(std::span<const uint8_t> bytes) {
    // Each group of three bytes, even an unfinished one, takes four letters: 4 bytes give 8.
    std::string text((bytes.size() + 2) / 3 * 4, '\0');
    if (!bytes.empty()) DWFString::EncodeBase64(bytes.data(), bytes.size(), text.data(), text.size());
    return text;
}

std::vector<uint8_t> from_base64(std::string_view text) {
    std::string letters(text);
    std::erase_if(letters, [](uint8_t byte) { return byte <= ' '; });
    // The extra 3 bytes leave room for an unfinished last group; the result is then cut to what
    // was decoded.
    std::vector<uint8_t> bytes(letters.size() / 4 * 3 + 3);
    bytes.resize(DWFString::DecodeBase64(letters.data(), letters.size(), bytes.data(), bytes.size()));
    return bytes;
}

}  // namespace xaml
