/*
 * Moves borrowed attribute texts into one buffer of the map's own, so that they can outlive the
 * parser's call.
 */
#include "dwf/XAML/attribute_map.h"

#include <cstring>

namespace xaml {

size_t Attribute_Map::keep() {
    size_t bytes = 0;
    for (const auto& [name, value] : m_entries) bytes += name.size() + value.size() + 2;
    // Sized before any copying, since growth later would leave the new views dangling.
    if (bytes > m_texts.size()) m_texts.resize(bytes);

    char* next = m_texts.data();
    const auto copy = [&next](std::string_view& text) {
        std::memcpy(next, text.data(), text.size() + 1);
        text = {next, text.size()};
        next += text.size() + 1;
    };
    for (auto& [name, value] : m_entries) {
        copy(name);
        copy(value);
    }
    return bytes;
}

}  // namespace xaml
