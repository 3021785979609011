/*
 * Writes brushes as markup and reads colours back. A solid colour becomes a short text, a gradient
 * an element with two stops, and an image a resource under a key. The dictionary hands out these
 * keys and compares resources by their identity bytes, so whatever changes the look of a resource
 * must go into them. Colour texts come in two forms, hexadecimal digits or linear parts, and
 * parseColor picks the parser by the prefix.
 */
#include "dwf/XAML/markup/brush.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstdlib>

#include "dwf/XAML/markup/numbers.h"

using DWFCore::DWFXMLSerializer;

namespace {

void write_stop(DWFXMLSerializer& xml, WT_Color_RGBA color, int offset) {
    xml.startElement("GradientStop");
    xml.addAttribute("Color", XamlBrush::formatColor(color));
    xml.addAttribute("Offset", offset);
    xml.endElement();
}

WT_Result parse_linear(WT_Color_RGBA& color, std::string_view text) {
    xaml::Number_Reader reader(text);
    double parts[4];
    size_t count = 0;
    while (count < std::size(parts) && reader.read(parts[count])) ++count;
    if (count < 3) return WT_Result::Internal_Error;

    // Clamps, then rounds to the nearest: 0.5 becomes 128.
    const auto byte = [](double part) { return static_cast<uint8_t>(std::clamp(part, 0., 1.) * 255 + 0.5); };
    const auto with_gamma = [&](double part) {
        // The sRGB curve, which takes a linear 0.5 to 188. Negative parts go through the straight
        // piece, so pow never sees one.
        return byte(part <= 0.0031308 ? part * 12.92 : 1.055 * std::pow(part, 1 / 2.4) - 0.055);
    };
    // With four numbers the first is the alpha, so the colour starts one further on. The alpha
    // does not go through the curve.
    const double* const rgb = parts + (count == 4);
    color = {with_gamma(rgb[0]), with_gamma(rgb[1]), with_gamma(rgb[2]), count == 4 ? byte(parts[0]) : uint8_t{255}};
    return WT_Result::Success;
}

std::optional<uint32_t> parse_hex(std::string_view text) {
    uint32_t value = 0;
    // This succeeds when the whole text is digits; the slower way below is for the rest.
    if (std::from_chars(text.begin(), text.end(), value, 16).ptr == text.end()) return value;

    // Blanks, a sign or "0x" may go before the digits, and anything behind them.
    const std::string terminated(text);
    char* end = nullptr;
    value = static_cast<uint32_t>(std::strtoul(terminated.c_str(), &end, 16));
    // An end that has not moved means that no digit was found. So "12zzzz" gives 0x12, and
    // "zzzzzz" gives nothing.
    return end == terminated.c_str() ? std::nullopt : std::optional(value);
}

}  // namespace

void XamlLinearGradientBrush::serializeElement(DWFXMLSerializer& xml) const {
    xml.startElement("LinearGradientBrush");
    xml.addAttribute("MappingMode", "Absolute");
    xml.addAttribute("StartPoint", xaml::point_text(startPoint));
    xml.addAttribute("EndPoint", xaml::point_text(endPoint));
    xml.startElement("LinearGradientBrush.GradientStops");
    write_stop(xml, startColor, 0);
    write_stop(xml, endColor, 1);
    xml.endElement();
    xml.endElement();
}

XamlImageBrush::XamlImageBrush(std::string source, const WT_Matrix2D& transform, int32_t dpi, uint16_t width,
                               uint16_t height)
    : m_source(std::move(source)), m_transform(transform), m_dpi(dpi), m_width(width), m_height(height) {
    // The letter sets images apart from other kinds of resource. The source has no fixed length
    // and so comes last, after values whose sizes are fixed.
    identify_by('I', transform.get(), dpi, width, height);
    m_identity += m_source;
}

void XamlImageBrush::serializeResource(std::string_view key, DWFXMLSerializer& xml) const {
    // A viewer measures the image in 96ths of an inch.
    const double pixel = m_dpi > 0 ? 96. / m_dpi : 1;
    // At 192 dpi a pixel is 0.5, so 400 pixels make a box 200 wide. Dividing the scale by 0.5
    // doubles it, and the image keeps its size on the page.
    WT_Matrix2D transform = m_transform;
    transform(0, 0) /= pixel;
    transform(1, 1) /= pixel;
    const std::string box = xaml::number_list({0, 0, m_width * pixel, m_height * pixel}, 17, ", ");

    xml.startElement("ImageBrush");
    xml.addAttribute("x:Key", key);
    xml.addAttribute("ImageSource", m_source);
    xml.addAttribute("Transform", xaml::matrix_text(transform, 17));
    // With the same box for both, each tile shows the whole image once.
    xml.addAttribute("Viewport", box);
    xml.addAttribute("Viewbox", box);
    xml.addAttribute("ViewportUnits", "Absolute");
    xml.addAttribute("ViewboxUnits", "Absolute");
    xml.addAttribute("TileMode", "Tile");
    xml.endElement();
}

const XamlResource* XamlBrush::resource() const {
    const auto* const shared = std::get_if<Shared_Resource>(&m_paint);
    return shared ? shared->pointer.get() : nullptr;
}

std::string XamlBrush::formatColor(WT_Color_RGBA color) {
    const auto word = std::bit_cast<uint32_t>(color);
    std::string text = "#";
    // The alpha is in the top four bits and the four below them, so starting at bit 20 leaves it
    // out. Half-transparent red, with alpha 128, gives "#80FF0000".
    for (int shift = color.a == 255 ? 20 : 28; shift >= 0; shift -= 4) text += "0123456789ABCDEF"[word >> shift & 15];
    return text;
}

WT_Result XamlBrush::parseColor(WT_Color_RGBA& color, std::string_view text) {
    if (text.starts_with("sc#")) return parse_linear(color, text.substr(3));
    // The length alone tells the forms apart: 7 characters have no alpha and get 255, 9 have one.
    const bool opaque = text.size() == 7;
    const auto word = opaque || text.size() == 9 ? parse_hex(text.substr(1)) : std::nullopt;
    if (!word) return WT_Result::Internal_Error;
    color = std::bit_cast<WT_Color_RGBA>(opaque ? *word | 0xFF000000 : *word);
    return WT_Result::Success;
}

const std::string& XamlResourceDictionary::insertBrush(const XamlResource& resource) {
    if (const auto known = m_keys.find(resource.identity()); known != m_keys.end()) return known->second;
    // The count before the insertion is the number, so the first key is "R0". A resource that is
    // known returned above and uses up no number.
    std::string key = "R" + std::to_string(m_keys.size());
    resource.serializeResource(key, m_xml);
    // The reference stays valid as the dictionary grows, since a map does not move its entries.
    return m_keys.emplace(resource.identity(), std::move(key)).first->second;
}
