#include "dwf/XAML/reader/parser.h"

#include <charconv>
#include <utility>

#include "dwf/XAML/limits.h"

namespace xaml {

int64_t Turn::of_name(std::string_view name) const {
    // Without a known prefix it is whatever stands before the last number.
    const size_t start = prefix_length > 0 ? prefix_length : name.find_last_not_of("+-0123456789") + 1;
    if (name.size() <= start) return -1;
    name.remove_prefix(start + (name[start] == '+'));
    int32_t index = -1;
    std::from_chars(name.data(), name.data() + name.size(), index);
    return index < 0 ? -1 : (int64_t{index} + 1) * turns_per_name;
}

void Parser::resume() {
    if (next_number() > m_turn.number) return;
    if (std::exchange(m_start_pending, false)) processStartElement(m_pending_name, m_attributes, m_number);
    if (m_end_pending) notifyEndElement(nullptr);
    m_xml.parseDocument(*m_stream);
}

void Parser::notifyStartElement(const char* name, const char** attributes) {
    ++m_open_elements;
    if (m_skipped_depth > 0) {
        ++m_skipped_depth;
        return;
    }
    const std::string_view element = name;
    m_attributes.borrow(attributes);
    pay_for_tag();
    m_number = number_of(element, m_attributes);
    if (m_number <= m_turn.number) return processStartElement(element, m_attributes, m_number);

    m_attributes.keep();
    if (m_pending_name != element) m_pending_name = element;
    m_start_pending = true;
    m_xml.stopParser();
}

void Parser::notifyEndElement(const char*) {
    m_end_pending = m_start_pending;
    if (m_end_pending) return;
    --m_open_elements;
    if (m_skipped_depth > 0) {
        --m_skipped_depth;
    } else {
        processEndElement();
    }
}

void Parser::pay_for_tag() {
    if (m_largest_tags.size() < m_open_elements) m_largest_tags.resize(m_open_elements);
    spend_beyond(m_largest_tags[m_open_elements - 1], limits::cost_per_tag_byte * m_attributes.value_bytes());
}

void Parser::spend_beyond(size_t& paid, size_t bytes) {
    if (bytes > paid) spend(bytes - std::exchange(paid, bytes));
}

void Parser::notifyCharacterData(const char* characters, int length) {
    if (m_skipped_depth == 0) processText({characters, static_cast<size_t>(length)});
}

}  // namespace xaml
