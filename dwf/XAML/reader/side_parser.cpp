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

// The memory of an object, as far as the length of its tag does not tell it.
template <class Class>
size_t weigh(const WT_Object& base) {
    [[maybe_unused]] const auto& object = static_cast<const Class&>(base);
    size_t bytes = sizeof(Class) + limits::cost_per_item;
    if constexpr (requires { object.data_size(); }) bytes += object.data_size();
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
    Class_Reader& reader = table[Class::element.name] = {read<Class>, weigh<Class>};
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

}  // namespace

int64_t WT_XAML_W2X_Parser::number_of(std::string_view, const Attribute_Map& attributes) {
    const auto name = attributes.find("refName");
    return name ? m_turn.nameIndex(*name) : m_turn.number;
}

void WT_XAML_W2X_Parser::processStartElement(std::string_view name, const Attribute_Map& attributes, int64_t) {
    if (m_open) {
        if (name == m_open_reader->child) {
            // Twice, for a link is also entered in the file's register.
            charge(2 * limits::cost_per_item + text_cost(attributes));
            unless_out_of_memory(m_open_reader->read_child(*m_open, attributes, m_file));
        }
        return skip_element();
    }
    const Class_Reader* const reader = reader_for(name);
    if (!reader) return;
    read_object(*reader, attributes);
    if (name == WT_XAML_DWF_Header::element.name) {
        if (const auto prefix = attributes.find("NamePrefix")) m_turn.prefix_length = prefix->size();
    } else if (!m_open) {
        skip_element();
    }
}

void WT_XAML_W2X_Parser::read_object(const Class_Reader& reader, const Attribute_Map& attributes) {
    if (m_file.object_list().empty()) m_queued_bytes = 0;
    std::unique_ptr<WT_Object> object = reader.read(attributes, m_file);
    if (!object) return spend(limits::cost_per_item);
    charge(text_cost(attributes));
    if (reader.read_child || reader.read_text) {
        m_open = std::move(object);
        m_open_reader = &reader;
    } else {
        charge(reader.weigh(*object));
        m_file.object_list().insert(std::move(object));
    }
}

void WT_XAML_W2X_Parser::processText(std::string_view text) {
    if (!m_open || !m_open_reader->read_text) return;
    if (m_text.size() + text.size() > limits::text_bytes)
        throw refused(DWFCore::DWFOverflowException(u"The text is too long"));
    spend(limits::cost_per_text_byte * text.size());
    m_text += text;
}

void WT_XAML_W2X_Parser::processEndElement() {
    if (!m_open) return;
    if (const auto read_text = m_open_reader->read_text)
        unless_out_of_memory(read_text(*m_open, std::exchange(m_text, {}), m_file));
    charge(m_open_reader->weigh(*m_open));
    m_file.object_list().insert(std::move(m_open));
}

void WT_XAML_W2X_Parser::charge(size_t bytes) {
    spend(bytes);
    m_queued_bytes += bytes;
    if (m_queued_bytes > limits::queued_bytes)
        throw refused(DWFCore::DWFOverflowException(u"Too many objects under one name"));
}
