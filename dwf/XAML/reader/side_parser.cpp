#include "dwf/XAML/reader/side_parser.h"

#include <unordered_map>

#include "dwf/XAML/limits.h"

#define XAML_INCLUDE_CLASSES
#include "dwf/XAML/classes.def"

using namespace xaml;

// What the parser needs of a class. The last three are null for one whose element has no such content.
struct WT_XAML_W2X_Parser::Class_Reader {
    std::unique_ptr<WT_Object> (*read)(const Attribute_Map&, WT_XAML_File&);
    size_t (*weigh)(const WT_Object&);
    bool is_image, is_drawable;
    std::string_view child = {};
    WT_Result (*read_child)(WT_Object&, const Attribute_Map&, WT_XAML_File&) = nullptr;
    WT_Result (*read_text)(WT_Object&, std::string_view, WT_XAML_File&) = nullptr;
};

namespace {

using Class_Reader = WT_XAML_W2X_Parser::Class_Reader;
using Reader_Table = std::unordered_map<std::string_view, Class_Reader>;

template <class Class>
std::unique_ptr<WT_Object> read(const Attribute_Map& attributes, WT_XAML_File& file) {
    auto object = std::make_unique<Class>();
    const WT_Result result = unless_out_of_memory(object->parseAttributeList(attributes, file));
    if (result != WT_Result::Success && result != WT_Result::Minor_Revision_Too_New) return nullptr;
    return object;
}

template <class Class>
constexpr bool is_image = std::derived_from<Class, WT_Raster>;

// The memory of an object, as far as neither the length of its tag nor that of its part tells it.
template <class Class>
size_t weigh(const WT_Object& base) {
    [[maybe_unused]] const auto& object = static_cast<const Class&>(base);
    size_t bytes = sizeof(Class) + limits::cost_per_item;
    if constexpr (requires { object.data_size(); } && !is_image<Class>) bytes += object.data_size();
    if constexpr (requires { object.data().size(); }) bytes += object.data().size();
    if constexpr (requires { object.entries(); }) bytes += object.entries().size_bytes();
    return bytes;
}

// Any text may be kept, but for the name of the page's element.
size_t text_cost(const Attribute_Map& attributes) {
    return limits::cost_per_text_byte * (attributes.value_bytes() - attributes.find("refName").value_or("").size());
}

template <class Class>
void enter(Reader_Table& table) {
    if (Class::element.name.empty() || !Class::element.is_read) return;
    Class_Reader& reader = table[Class::element.name] = {read<Class>, weigh<Class>, is_image<Class>,
                                                         std::derived_from<Class, WT_Drawable>};
    if constexpr (requires { Class::child; }) {
        reader.child = Class::child;
        reader.read_child = [](WT_Object& object, const Attribute_Map& attributes, WT_XAML_File& file) {
            return static_cast<Class&>(object).parseChild(attributes, file);
        };
    }
    if constexpr (requires { &Class::parseCData; }) {
        reader.read_text = [](WT_Object& object, std::string_view text, WT_XAML_File& file) {
            return static_cast<Class&>(object).parseCData(text, file);
        };
    }
}

const Class_Reader* reader_for(std::string_view element) {
    static const Reader_Table readers = [] {
        Reader_Table table;
#define XAML_CLASS(Name) enter<WT_XAML_##Name>(table);
#include "dwf/XAML/classes.def"
        return table;
    }();
    const auto found = readers.find(element);
    return found == readers.end() ? nullptr : &found->second;
}

// Of those that may also stand alone.
bool is_child_of_some(std::string_view element) {
    return element == WT_XAML_Color_Map::element.name || element == WT_XAML_Named_View::element.name;
}

}  // namespace

// What has no name of its own belongs to the last one. An element takes its children whatever name they stand under.
// Any other of a later name ends what it stands in, which the page may need in this turn. Outside of all, a later name
// ends the turn at once, so that damage behind it costs no drawable of this turn.
int64_t WT_XAML_W2X_Parser::number_of(std::string_view element, const Attribute_Map& attributes) {
    if (const auto name = attributes.find("refName")) m_named = m_turn.of_name(*name);
    if (m_named <= m_turn.number) return m_turn.number;
    if (!m_open.empty() && (!reader_for(element) || is_child(element))) return m_turn.number;
    while (!m_open.empty()) close_container();
    return m_named;
}

void WT_XAML_W2X_Parser::processStartElement(std::string_view name, const Attribute_Map& attributes, int64_t) {
    if (is_child(name)) {
        read_child(name, attributes);
        return skip_element();
    }
    const Class_Reader* const reader = reader_for(name);
    if (!reader || (!m_open.empty() && is_child_of_some(name))) return;
    read_object(*reader, attributes);
    if (name == WT_XAML_Macro_Draw::element.name) return skip_element();
    if (name != WT_XAML_DWF_Header::element.name) return;
    if (const auto prefix = attributes.find("NamePrefix")) m_turn.prefix_length = prefix->size();
}

bool WT_XAML_W2X_Parser::is_child(std::string_view name) const {
    return !m_open.empty() && name == m_open.back().reader->child;
}

void WT_XAML_W2X_Parser::read_child(std::string_view name, const Attribute_Map& attributes) {
    Container& parent = m_open.back();
    if (parent.object) {
        // Twice, for a link is also entered in the file's register.
        charge(2 * limits::cost_per_item + text_cost(attributes));
        unless_out_of_memory(parent.reader->read_child(*parent.object, attributes, m_file));
    }
    // There is only one. Some writers end the parent too late, and another map in it is that of the next drawable.
    if (name == WT_XAML_Color_Map::element.name) close_container();
}

void WT_XAML_W2X_Parser::read_object(const Class_Reader& reader, const Attribute_Map& attributes) {
    if (m_file.object_list().empty() && m_open.empty()) m_queued_bytes = 0;
    std::unique_ptr<WT_Object> object = reader.read(attributes, m_file);
    if (reader.is_image) m_turn.image = m_turn.number;
    if (object) {
        charge(text_cost(attributes));
        if (!reader.read_text) charge_object(reader, *object);
        if (reader.is_image) hold(static_cast<const WT_Raster&>(*object).data_size());
    } else {
        spend(limits::cost_per_item);
    }
    if (reader.read_child || reader.read_text) {
        m_open.push_back({std::move(object), &reader, depth()});
    } else {
        m_file.object_list().insert(std::move(object));
    }
}

void WT_XAML_W2X_Parser::processText(std::string_view text) {
    if (m_open.empty() || m_open.back().depth != depth() || !m_open.back().reader->read_text) return;
    std::string& all = m_open.back().text;
    if (all.size() + text.size() > limits::text_bytes)
        throw refused(DWFCore::DWFOverflowException(u"The text is too long"));
    spend(limits::cost_per_text_byte * text.size());
    all += text;
}

void WT_XAML_W2X_Parser::processEndElement() {
    if (!m_open.empty() && m_open.back().depth > depth()) close_container();
}

void WT_XAML_W2X_Parser::close_container() {
    Container closed = std::move(m_open.back());
    m_open.pop_back();
    if (closed.object && closed.reader->read_text) {
        unless_out_of_memory(closed.reader->read_text(*closed.object, closed.text, m_file));
        charge_object(*closed.reader, *closed.object);
    }
    m_file.object_list().insert(std::move(closed.object));
}

void WT_XAML_W2X_Parser::charge_object(const Class_Reader& reader, const WT_Object& object) {
    const size_t bytes = reader.weigh(object);
    if (!reader.is_drawable) return charge(bytes);
    m_turn.drawables.spend(bytes);
    hold(bytes);
}

void WT_XAML_W2X_Parser::charge(size_t bytes) {
    spend(bytes);
    hold(bytes);
}

void WT_XAML_W2X_Parser::hold(size_t bytes) {
    m_queued_bytes += bytes;
    if (m_queued_bytes > limits::queued_bytes)
        throw refused(DWFCore::DWFOverflowException(u"Too many objects under one name"));
}
