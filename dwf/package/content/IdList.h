#pragma once

// Owned or observed items in an order of the holder's choosing, which can also be found by identifier. An item stays
// filed under the identifier it came with, and drops out when it is deleted elsewhere. Not thread-safe.

#include <list>
#include <map>
#include <vector>

#include "dwfcore/Held.h"
#include "dwfcore/String.h"

namespace DWFPackaging {

template <class T>
class IdList {
    using Index = std::multimap<DWFCore::DWFString, T*>;

public:
    using value_type = T*;
    using Position = typename std::list<T*>::const_iterator;

    bool empty() const { return m_items.empty(); }
    size_t size() const { return m_items.size(); }
    auto begin() const { return m_items.begin(); }
    auto end() const { return m_items.end(); }

    bool contains(const T* item) const { return m_items.contains(item); }
    bool owns(const T* item) const { return m_items.owns(item); }
    // end() for an item that is not held.
    Position position(const T* item) const { return m_items.find(item); }

    // The last to be filed under `id`; null when there is none.
    T* find(const DWFCore::DWFString& id) const {
        auto found = m_index.upper_bound(id);
        return found != m_index.begin() && (--found)->first == id ? found->second : nullptr;
    }

    std::vector<T*> sortedById() const {
        std::vector<T*> items;
        for (const auto& [id, item] : m_index) items.push_back(item);
        return items;
    }

    // An item that is held already keeps its place, and only its ownership can be taken.
    void insert(Position before, const DWFCore::DWFString& id, T* item, bool own) {
        if (contains(item)) return (void)m_items.add(item, own);
        // Allocated apart, so that running out of memory leaves the item in both or in neither.
        Index entry;
        entry.emplace(id, item);
        m_items.insert(before, item, own);
        m_items.record(item) = m_index.insert(entry.extract(entry.begin()));
    }
    void add(const DWFCore::DWFString& id, T* item, bool own) { insert(end(), id, item, own); }

    // False when the item is not held. One that is not deleted is left without this owner.
    bool remove(T* item, bool deleteIfOwned) {
        if (contains(item)) m_index.erase(m_items.record(item));
        return m_items.remove(item, deleteIfOwned);
    }

    void clear() {
        while (!empty()) remove(m_items.front(), true);
    }

private:
    Index m_index;
    DWFCore::DWFHeldList<T, typename Index::iterator> m_items{[this](T*, auto& place) { m_index.erase(place); }};
};

}  // namespace DWFPackaging
