#include "dwf/XAML/reader/page_parser.h"

#include "dwf/XAML/field.h"
#include "dwf/XAML/limits.h"
#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/reader/reader.h"
#include "dwf/XAML/rendition.h"

using namespace xaml;
using DWFCore::DWFUnexpectedException;

namespace {

// The properties that are looked into when they stand as elements.
constexpr std::string_view brush_properties[] = {"Path.Fill", "Path.Stroke", "Glyphs.Fill",
                                                 "LinearGradientBrush.GradientStops"};

// What an element's figures lie in: "Data" if it has one, and "Clip".
template <class Element, class Use>
void for_each_geometry(Element& element, Use use) {
    use(element.template get<attr::Clip>());
    if constexpr (std::derived_from<Element, XamlPath>) use(element.template get<attr::Data>());
}

// Of the objects that an element becomes.
template <class Element>
size_t cost_of(const Element& element) {
    size_t cost = limits::cost_per_item;
    for_each_geometry(element, [&](const XamlPathGeometry& geometry) {
        cost += limits::cost_per_figure * geometry.figures().size() + limits::cost_per_point * geometry.point_count();
    });
    if constexpr (std::same_as<Element, XamlGlyphs>)
        cost += limits::cost_per_text_byte * element.template get<attr::UnicodeString>().size();
    // An area with an outline becomes twice as many.
    if constexpr (std::same_as<Element, XamlPath>)
        cost *= 1 + (element.template get<attr::Fill>() && element.template get<attr::Stroke>());
    return cost;
}

size_t cost_of_resource(const Attribute_Map& attributes) {
    return limits::cost_per_item + limits::cost_per_text_byte * attributes.value_bytes();
}

using Brushes = std::map<std::string, XamlBrush, std::less<>>;

// Notes a brush of a dictionary. A pattern is a reference to what the side file tells of it; of the rest only colours
// are shown.
void note_brush(Brushes& brushes, std::string_view element, const Attribute_Map& attributes) {
    XamlBrush brush;
    if (element == "SolidColorBrush") kind::Paint::read(attributes.find("Color").value_or(""), brush);
    if (element == "VisualBrush") brush = XamlBrush::Reference{};
    for (const auto& attribute : attributes) {
        if (attribute.name.ends_with(":Key")) brushes.insert_or_assign(std::string(attribute.value), brush);
    }
}

class Brush_Finder : public DWFCore::DWFXMLFormatCallback {
public:
    Brush_Finder(Brushes& brushes, Parser& page) : m_brushes(brushes), m_page(page) {}

    void notifyStartElement(const char* name, const char** list) override {
        if (!std::string_view(name).ends_with("Brush")) return;
        const Attribute_Map attributes(list);
        budgetShare().spend(limits::cost_per_item);
        m_page.spend(cost_of_resource(attributes));
        note_brush(m_brushes, name, attributes);
    }

private:
    Brushes& m_brushes;
    Parser& m_page;  // which keeps them
};

}  // namespace

size_t Markup_Input::read(void* buffer, size_t count) {
    const size_t got = m_source->read(buffer, count);
    return std::exchange(m_begun, true) || got > 0
               ? got
               : std::string_view("<Canvas/>").copy(static_cast<char*>(buffer), count);
}

WT_XAML_Xaml_Parser::WT_XAML_Xaml_Parser(WT_XAML_File& file, Turn& turn)
    : Parser(&m_markup, turn),
      m_file(file),
      m_markup(*file.xamlInputStream),
      m_converter(file, turn),
      m_has_side_file(file.w2xInputStream),
      m_in_page(file.canvasName.empty()) {}

int64_t WT_XAML_Xaml_Parser::number_of(std::string_view element, const Attribute_Map& attributes) {
    if (!m_in_page) return m_turn.number;
    const auto name = m_has_side_file ? attributes.find("Name") : std::nullopt;
    // Other names are their writer's own.
    if (const int64_t number = name ? m_turn.of_name(*name) : -1; number >= 0) return number;
    const bool draws = element == "Path" || element == "Glyphs";
    if (!draws || m_levels[m_depth].drawable_turn == m_turn.number) return m_turn.number;
    return element == "Path" && continues_hatch(attributes) ? -1 : m_turn.number + 1;
}

// Of a Path without a name: whether it shows a further family of the hatch lines in the area before it, in a colour
// because their dashes have no form in the dictionary.
bool WT_XAML_Xaml_Parser::continues_hatch(const Attribute_Map& attributes) const {
    if (!attributes.find("Fill") || !m_has_side_file) return false;
    const auto& hatch = m_file.latest<WT_User_Hatch_Pattern>(m_file.in_force().user_hatch_pattern());
    return std::ranges::any_of(hatch.patterns(), [](const auto& lines) { return lines->dashes.size() % 2 != 0; });
}

// The Canvas around a page belongs to the package, so of its properties only the dictionary counts.
void WT_XAML_Xaml_Parser::enter_page(std::string_view name, const Attribute_Map& attributes) {
    if (depth() == 2) m_in_page_dictionary = name == "FixedPage.Resources";
    if (m_in_page_dictionary) return note_resource(name, attributes);
    if (name != "Canvas" || attributes.find("Name") != m_file.canvasName) return;
    m_in_page = true;
    m_page_depth = depth();
    open<XamlCanvas>({}, u"Error parsing Canvas attributes.");
}

void WT_XAML_Xaml_Parser::processStartElement(std::string_view name, const Attribute_Map& attributes, int64_t number) {
    if (!m_in_page) return enter_page(name, attributes);
    // A turn of this parser begins with a start tag.
    if (std::exchange(m_converter_turn, m_turn.number) != m_turn.number) {
        m_converter.begin_turn(m_turn.number % Turn::turns_per_name == 0);
    }
    if (number < m_turn.number || (number < m_turn.skip_below && attributes.find("Name"))) return skip_element();
    if (m_levels[m_depth].is_dictionary) {
        note_resource(name, attributes);
        return skip_element();
    }

    if (name == "Path") {
        XamlPath& path = open<XamlPath>(attributes, u"Error parsing Path attributes.");
        XamlBrush &fill = path.get<attr::Fill>(), &stroke = path.get<attr::Stroke>();
        // An area in the wrong colour would hide what lies below it. A line or a text would not.
        if (!look_up(fill, attributes.find("Fill"))) fill.clear();
        if (!look_up(stroke, attributes.find("Stroke"))) stroke = XamlBrush::Reference{};
    } else if (name == "Glyphs") {
        look_up(open<XamlGlyphs>(attributes, u"Error parsing Glyph attributes.").get<attr::Fill>(),
                attributes.find("Fill"));
    } else if (name == "Canvas") {
        const XamlCanvas& canvas = open<XamlCanvas>(attributes, u"Error parsing Canvas attributes.");
        if (!canvas.get<attr::Name>().empty() && m_converter.pair(canvas))
            m_levels[m_depth].drawable_turn = m_turn.number;
    } else if (read_property(name, attributes)) {
        descend().is_dictionary = name == "ResourceDictionary";
    } else {
        skip_element();
    }
}

void WT_XAML_Xaml_Parser::processEndElement() {
    if (!m_in_page) {
        if (depth() == 0) throw WT_Result(WT_Result::Read_Failed);  // it has no such Canvas
        return;
    }
    if (depth() + 1 == m_page_depth) return leave_document();
    const auto convert = [this](auto& element) {
        if constexpr (requires { m_converter.convert(element); }) {
            m_converter.convert(element);
            for_each_geometry(element, [](XamlPathGeometry& geometry) {
                if (geometry.bytes() > limits::returned_geometry_bytes) geometry = {};
            });
        }
    };
    if (Level& level = m_levels[m_depth]; level.drawable == m_depth) std::visit(convert, level.element);
    --m_depth;
}

WT_XAML_Xaml_Parser::Level& WT_XAML_Xaml_Parser::descend() {
    if (++m_depth == m_levels.size()) m_levels.emplace_back();
    m_levels[m_depth].drawable = m_levels[m_depth - 1].drawable;
    m_levels[m_depth].drawable_turn = m_levels[m_depth - 1].drawable_turn;
    m_levels[m_depth].is_dictionary = false;
    return m_levels[m_depth];
}

template <class Element>
Element& WT_XAML_Xaml_Parser::open(const Attribute_Map& attributes, const char16_t* failure) {
    Level& level = descend();
    level.drawable = m_depth;
    if (!std::holds_alternative<Element>(level.element)) level.element.emplace<Element>();
    Element& element = std::get<Element>(level.element);
    // What is made of the figures takes more than half as much again.
    const size_t room = affordable() / 5 * 3 + level.paid_geometry;
    for_each_geometry(element, [&](XamlPathGeometry& geometry) { geometry.set_room(room); });
    if (unless_out_of_memory(element.materialize(attributes, m_file.page_transform())) != WT_Result::Success)
        throw DWFUnexpectedException(failure);

    size_t bytes = 0;
    for_each_geometry(element, [&](const XamlPathGeometry& geometry) { bytes += geometry.bytes(); });
    spend_beyond(level.paid_geometry, bytes);
    spend(cost_of(element));
    return element;
}

// False for one that is passed over with all that it holds.
bool WT_XAML_Xaml_Parser::read_property(std::string_view name, const Attribute_Map& attributes) {
    if (name == "SolidColorBrush") {
        read_color(attributes);
    } else if (name == "LinearGradientBrush") {
        read_gradient(attributes);
    } else if (name == "GradientStop") {
        read_gradient_stop(attributes);
    } else if (std::ranges::count(brush_properties, name) > 0) {
        m_in_stroke = name == "Path.Stroke";
    } else {
        // What a pattern looks like stands in the side file, as for one of the dictionary.
        XamlPath* const path = innermost<XamlPath>();
        if (path && name == "VisualBrush" && !m_in_stroke && m_converter.has_pattern())
            path->get<attr::Fill>() = XamlBrush::Reference{};
        const bool is_value = m_levels[m_depth].drawable != m_depth, is_property = name.find('.') != name.npos;
        const bool is_dictionary = name == "ResourceDictionary" && innermost<XamlCanvas>();
        if (!is_value && !is_property && !is_dictionary) throw DWFUnexpectedException(u"Corrupted File.");
        if (is_dictionary) note_resource(name, attributes);
        return name == "Canvas.Resources" || is_dictionary;
    }
    return true;
}

// Of a dictionary, or the element that holds or names one.
void WT_XAML_Xaml_Parser::note_resource(std::string_view name, const Attribute_Map& attributes) {
    const bool is_dictionary = name == "ResourceDictionary";
    if (!is_dictionary && !name.ends_with("Brush")) return;
    spend(cost_of_resource(attributes));
    if (!is_dictionary) {
        read_dictionaries();
        note_brush(m_brushes, name, attributes);
        m_latest_dictionary.clear();
    } else if (const auto source = attributes.find("Source"); source && *source != m_latest_dictionary) {
        m_dictionaries.push_back(m_latest_dictionary = *source);
    }
}

// Most pages have a dictionary, but few refer to it.
void WT_XAML_Xaml_Parser::read_dictionaries() {
    for (const std::string& source : std::exchange(m_dictionaries, {})) {
        Brush_Finder finder(m_brushes, *this);
        try {
            std::unique_ptr<DWFCore::DWFInputStream> document;
            unless_out_of_memory(m_file.opcResourceMaterializer->getDictionaryInputStream(source, document));
            if (!document) continue;
            DWFCore::DWFXMLParser(&finder).parseDocument(*document);
        } catch (const DWFCore::DWFOverflowException&) {
            throw;
        } catch (const DWFCore::DWFMemoryException&) {
            throw;
        } catch (const DWFCore::DWFUserCancelledException&) {
            throw;
        } catch (const DWFCore::DWFException&) {
            // It is missing, or what it has told up to the damage holds.
        }
        m_file.reader()->pay_for_work(finder.budgetShare().spent());
    }
}

// Puts a colour in the place of a reference to it. False for anything but a colour or a pattern.
bool WT_XAML_Xaml_Parser::look_up(XamlBrush& brush, const std::optional<std::string_view>& text) {
    if (!brush.is_reference()) return true;
    constexpr std::string_view head = "{StaticResource ";
    if (text->starts_with(head) && text->ends_with('}')) {
        read_dictionaries();
        const auto known = m_brushes.find(text->substr(head.size(), text->size() - head.size() - 1));
        if (known != m_brushes.end()) brush = known->second;
    }
    return brush.solid() || (brush && m_converter.has_pattern());
}

void WT_XAML_Xaml_Parser::read_color(const Attribute_Map& attributes) {
    const std::string_view color = attributes.find("Color").value_or("");
    if (auto* const path = innermost<XamlPath>()) {
        kind::Paint::read(color, m_in_stroke ? path->get<attr::Stroke>() : path->get<attr::Fill>());
    } else if (auto* const glyphs = innermost<XamlGlyphs>()) {
        kind::Paint::read(color, glyphs->get<attr::Fill>());
    }
}

// Gradients mean something only in a Gouraud shape. Here their points are logical ones.
void WT_XAML_Xaml_Parser::read_gradient(const Attribute_Map& attributes) {
    XamlPath* const path = innermost<XamlPath>();
    XamlLinearGradientBrush gradient;
    const auto read_point = [&](std::string_view name, WT_Point_Double& point) {
        const auto text = attributes.find(name);
        if (!text) return true;
        if (!Number_Reader(*text).read(point)) return false;
        point = m_file.page_transform().transformFromXaml(point);
        return true;
    };
    if (!path || !read_point("StartPoint", gradient.startPoint) || !read_point("EndPoint", gradient.endPoint)) return;
    if (m_converter.open_class() == WT_Object::Gouraud_Polytriangle_ID) path->get<attr::Fill>() = gradient;
    if (m_converter.open_class() == WT_Object::Gouraud_Polyline_ID) path->get<attr::Stroke>() = gradient;
}

void WT_XAML_Xaml_Parser::read_gradient_stop(const Attribute_Map& attributes) {
    XamlPath* const path = innermost<XamlPath>();
    if (!path) return;
    XamlBrush& brush = path->get<attr::Fill>() ? path->get<attr::Fill>() : path->get<attr::Stroke>();
    if (!brush.gradient()) return;

    XamlLinearGradientBrush gradient = *brush.gradient();
    WT_Color_RGBA color;
    XamlBrush::parseColor(color, attributes.find("Color").value_or(""));
    const auto offset = value_of<int32_t>(attributes, "Offset", -1);
    if (offset == 0) gradient.startColor = color;
    if (offset == 1) gradient.endColor = color;
    brush = gradient;
}
