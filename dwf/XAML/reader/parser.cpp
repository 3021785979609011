#include "dwf/XAML/reader/parser.h"

#include <charconv>
#include <utility>

namespace xaml {

int64_t Turn::nameIndex(std::string_view name) const {
    if (name.size() <= prefix_length) return -1;
    name.remove_prefix(prefix_length + (name[prefix_length] == '+'));
    int32_t index = 0;
    const std::errc error = std::from_chars(name.data(), name.data() + name.size(), index).ec;
    return error == std::errc::result_out_of_range || index < 0 ? -1 : index;
}

void Parser::resume() {
    if (next_number() > m_turn.number) return;
    if (std::exchange(m_start_pending, false)) processStartElement(m_pending_name, m_attributes, m_number);
    if (std::exchange(m_end_pending, false)) notifyEndElement(nullptr);
    m_xml.parseDocument(*m_stream);
}

void Parser::notifyStartElement(const char* name, const char** attributes) {
    if (m_skipped_depth > 0) {
        ++m_skipped_depth;
        return;
    }
    const std::string_view element = name;
    m_attributes.borrow(attributes);
    m_number = number_of(element, m_attributes);
    if (m_number <= m_turn.number) return processStartElement(element, m_attributes, m_number);

    m_attributes.keep();
    if (m_pending_name != element) m_pending_name = element;
    m_start_pending = true;
    m_xml.stopParser();
}

void Parser::notifyEndElement(const char*) {
    if (m_start_pending) {
        m_end_pending = true;
    } else if (m_skipped_depth > 0) {
        --m_skipped_depth;
    } else {
        processEndElement();
    }
}

void Parser::notifyCharacterData(const char* characters, int length) {
    if (m_skipped_depth == 0) processText({characters, static_cast<size_t>(length)});
}

}  // namespace xaml
