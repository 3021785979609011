#pragma once

#include <optional>
#include <string_view>
#include <vector>

namespace xaml {

// The attributes of one start tag, in UTF-8. Each text has a zero byte behind it.
class Attribute_Map {
public:
    struct Entry {
        std::string_view name, value;
    };

    Attribute_Map() = default;
    // As `borrow`.
    explicit Attribute_Map(const char* const* list) { borrow(list); }
    Attribute_Map(Attribute_Map&&) = default;
    Attribute_Map& operator=(Attribute_Map&&) = default;

    // Views name, value, name, value ... up to a null pointer. The texts stay the caller's.
    void borrow(const char* const* list) {
        m_entries.clear();
        for (; list[0] && list[1]; list += 2) m_entries.push_back({list[0], list[1]});
    }
    // Copies the borrowed texts, for a tag that outlives the XML parser's call, and answers how many bytes they take.
    size_t keep();

    std::optional<std::string_view> find(std::string_view name) const {
        for (const Entry& entry : m_entries) {
            if (entry.name == name) return entry.value;
        }
        return std::nullopt;
    }
    bool empty() const { return m_entries.empty(); }
    size_t value_bytes() const {
        size_t bytes = 0;
        for (const Entry& entry : m_entries) bytes += entry.value.size();
        return bytes;
    }
    auto begin() const { return m_entries.begin(); }
    auto end() const { return m_entries.end(); }

private:
    std::vector<Entry> m_entries;
    std::vector<char> m_texts;
};

}  // namespace xaml
