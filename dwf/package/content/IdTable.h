#pragma once

// Owns items and looks them up by identifier. An item stays filed under the identifier it came with, whatever it is
// given later, and leaves by its address. An item whose identifier is repeated is displaced: no lookup or walk meets
// it any more, but it lives on, because a caller may still hold it. Items without identifier displace nothing.

#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "dwfcore/String.h"

namespace DWFPackaging {

template <class T>
class IdTable {
public:
    bool empty() const { return m_index.empty(); }

    T* find(const DWFCore::DWFString& id) const {
        const auto found = m_index.find(id);
        return found == m_index.end() ? nullptr : found->second;
    }

    // Only compares the address, so the item may be dead.
    bool owns(const T* item) const { return m_entries.contains(item); }

    // The identifier that the item is filed under; null for one that is displaced or somebody else's.
    const DWFCore::DWFString* keyOf(const T* item) const {
        const auto entry = m_entries.find(item);
        return entry != m_entries.end() && entry->second.place ? &(*entry->second.place)->first : nullptr;
    }

    // The filed items, in the order of their identifiers.
    std::vector<T*> items() const {
        std::vector<T*> items;
        items.reserve(m_index.size());
        for (const auto& [id, item] : m_index) items.push_back(item);
        return items;
    }

    // Returns the item that this one displaces, or null. REQUIRES: !owns(item.get()).
    T* insert(const DWFCore::DWFString& id, std::unique_ptr<T> item) {
        T* const added = item.get();
        Entry& entry = m_entries[added];
        entry.item = std::move(item);

        const auto next = m_index.lower_bound(id);
        if (next == m_index.end() || next->first != id) {
            entry.place = m_index.emplace_hint(next, id, added);
        } else if (id.empty()) {
            entry.place = m_index.emplace(id, added);
        } else {
            entry.place = next;
            m_entries.at(next->second).place.reset();
            return std::exchange(next->second, added);
        }
        return nullptr;
    }

    // Deletes the item, unless it is somebody else's.
    void erase(const T* item) {
        const auto entry = m_entries.extract(item);
        if (entry && entry.mapped().place) m_index.erase(*entry.mapped().place);
    }

    void clear() {
        m_index.clear();
        m_entries.clear();
    }

private:
    using Index = std::multimap<DWFCore::DWFString, T*>;
    struct Entry {
        std::unique_ptr<T> item;
        std::optional<typename Index::iterator> place;
    };

    Index m_index;
    std::unordered_map<const T*, Entry> m_entries;
};

}  // namespace DWFPackaging
