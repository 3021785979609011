/*
 * Turns the values of page attributes into markup and back, with one pair of functions for each
 * kind of value. A writer adds to the start tag that is open, or adds nothing when the value is
 * the one to leave out; values that need an element of their own go through write_element instead.
 * Readers count on a value that was reset, since several append to it or leave it alone when the
 * text has nothing for them.
 */
#include "dwf/XAML/markup/attributes.h"

#include "dwf/XAML/limits.h"
#include "dwf/XAML/markup/numbers.h"
#include "dwfcore/Truncate.h"

namespace xaml::kind {
namespace {

constexpr std::string_view brace_escape = "{}";

// To something in the page's dictionary.
bool is_reference(std::string_view text) { return text.starts_with("{StaticResource"); }

template <class Number>
WT_Result write_list(std::string_view name, const std::vector<Number>& numbers, Markup_Output out) {
    if (!numbers.empty()) out.xml.addAttribute(name, numbers.data(), numbers.size());
    return WT_Result::Success;
}

}  // namespace

WT_Result Text::write(std::string_view name, const Value& text, Markup_Output out) {
    out.xml.addAttribute(name, text);
    return WT_Result::Success;
}

WT_Result Link::write(std::string_view name, const Value& link, Markup_Output out) {
    // Without a question mark find gives npos, and the whole link is kept.
    return Text::write(name, link.substr(0, link.find('?')), out);
}

WT_Result Escaped_Text::write(std::string_view name, const Value& text, Markup_Output out) {
    // The text "{a}" is written as "{}{a}", and read takes the first two characters off again.
    return Text::write(name, text.starts_with('{') ? std::string(brace_escape) + text : text, out);
}

WT_Result Escaped_Text::read(std::string_view text, Value& value) {
    if (text.starts_with(brace_escape)) return Text::read(text.substr(brace_escape.size()), value);
    return text.starts_with('{') ? WT_Result(WT_Result::Corrupt_Data) : Text::read(text, value);
}

WT_Result Dictionary_Source::write_element(std::string_view name, const Value& source, Markup_Output out) {
    // No source means no element at all, rather than an empty dictionary.
    if (source.empty()) return WT_Result::Success;
    out.xml.startElement(name);
    out.xml.startElement("ResourceDictionary");
    out.xml.addAttribute("Source", source);
    out.xml.endElement();
    out.xml.endElement();
    return WT_Result::Success;
}

float read_float(std::string_view text) {
    double value = 0;
    Number_Reader(text).read(value);
    return static_cast<float>(value);
}

WT_Result Integers::write(std::string_view name, const Value& integers, Markup_Output out) {
    return write_list(name, integers, out);
}

WT_Result Integers::read(std::string_view text, Value& integers) {
    Number_Reader reader(text);
    // Reading ends at the first thing that is no number. What came before it is kept, and the
    // result is still a success.
    for (double number = 0; reader.read(number);) integers.push_back(DWFCore::trunc_i32(number));
    return WT_Result::Success;
}

WT_Result Dashes::write(std::string_view name, const Value& dashes, Markup_Output out) {
    return write_list(name, dashes, out);
}

WT_Result Dashes::read(std::string_view text, Value& dashes) {
    Number_Reader reader(text);
    for (double dash = 0, gap = 0; reader.read(dash);) {
        // For "1 2 3" the pair 1, 2 is already in the list when the 3 turns out to lack its gap,
        // so the value is not to be used after a failure.
        if (!reader.read(gap)) return WT_Result::Corrupt_Data;
        dashes.insert(dashes.end(), {static_cast<float>(dash), static_cast<float>(gap)});
    }
    return WT_Result::Success;
}

WT_Result Matrix::write(std::string_view name, const Value& matrix, Markup_Output out) {
    if (matrix && !matrix->is_identity()) out.xml.addAttribute(name, matrix_text(*matrix, 10));
    return WT_Result::Success;
}

WT_Result Matrix::read(std::string_view text, Value& matrix) {
    Number_Reader reader(text);
    WT_Matrix2D m;
    // The text goes row by row with x before y, and the offsets come last: "1,0,0,1,5,7" puts 5
    // into m(2, 0) and 7 into m(2, 1). The numbers go into a local matrix, so a text that breaks
    // off leaves the value without one.
    for (double* element : {&m(0, 0), &m(1, 0), &m(0, 1), &m(1, 1), &m(2, 0), &m(2, 1)}) {
        if (!reader.read(*element)) return WT_Result::Success;
    }
    matrix = m;
    return WT_Result::Success;
}

WT_Result Geometry::write(std::string_view name, const Value& geometry, Markup_Output out) {
    // Checked before the text is built, which could be very long.
    if (geometry.point_count() > limits::path_points) return WT_Result::Usage_Error;
    std::string text;
    geometry.serialize(text);
    return Text::write(name, text, out);
}

WT_Result Geometry::read(std::string_view text, Value& geometry, const Page_Transform& page) {
    // A reference leaves the geometry untouched, which after a reset means empty.
    return is_reference(text) ? WT_Result() : geometry.parse(text, page);
}

WT_Result Paint::write(std::string_view name, const Value& brush, Markup_Output out) {
    // These have no form that this kind can write, and an error keeps them from vanishing
    // unnoticed. A gradient adds nothing here, because write_element puts it out.
    if (brush.resource() || brush.is_reference()) return WT_Result::Internal_Error;
    if (const auto* solid = brush.solid()) out.xml.addAttribute(name, XamlBrush::formatColor(solid->color));
    return WT_Result::Success;
}

WT_Result Paint::write_element(std::string_view name, const Value& brush, Markup_Output out) {
    if (const auto* gradient = brush.gradient()) {
        out.xml.startElement(name, "Path.");
        gradient->serializeElement(out.xml);
        out.xml.endElement();
    }
    return WT_Result::Success;
}

WT_Result Paint::read(std::string_view text, Value& brush) {
    // There is no return here, but a reference begins with a brace and so leaves at the next test.
    if (is_reference(text)) brush = XamlBrush::Reference{};
    if (!text.starts_with('#') && !text.starts_with("sc#")) return WT_Result::Success;
    WT_Color_RGBA color;
    WT_TRY(XamlBrush::parseColor(color, text));
    brush = color;
    return WT_Result::Success;
}

WT_Result Area_Paint::write(std::string_view name, const Value& brush, Markup_Output out) {
    if (!brush.resource()) return Paint::write(name, brush, out);
    // The dictionary writes the brush on its first use and gives back its key, so the tag gets a
    // text such as "{StaticResource R0}".
    return Text::write(name, "{StaticResource " + out.dictionary.insertBrush(*brush.resource()) + "}", out);
}

WT_Result Area_Paint::read(std::string_view text, Value& brush) {
    // A malformed colour such as "#12" returns its error here, before the fallback. A word such as
    // "Red" leaves the brush empty and so becomes a reference.
    WT_TRY(Paint::read(text, brush));
    if (!brush) brush = XamlBrush::Reference{};
    return WT_Result::Success;
}

}  // namespace xaml::kind
