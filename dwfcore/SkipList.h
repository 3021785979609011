#pragma once

// Ordered maps and sets with logarithmic costs. They never delete what a pointer key or value leads to, and keys that
// point to text are not copied. Entries never move: what find() returns lasts until that entry is erased.
// Iterators read the list in place; erasing their first or current entry leaves them fit only for deletion.
// Not thread-safe.

#include <cstdint>
#include <map>

#include "dwfcore/Compare.h"
#include "dwfcore/Iterator.h"

namespace DWFCore {

// Walks the entries of a standard map from `first` to `last`.
template <class K, class V, class Position>
class MapIterator : public DWFKVIterator<K, V> {
public:
    MapIterator(Position first, Position last) : m_first(first), m_current(first), m_last(last) {}

    void reset() override { m_current = m_first; }
    bool valid() override { return m_current != m_last; }
    bool next() override { return valid() && ++m_current != m_last; }
    const K& key() override {
        if (!valid()) throw DWFIllegalStateException(u"Cannot get key from iterator");
        return m_current->first;
    }
    V& value() override {
        if (!valid()) throw DWFIllegalStateException(u"Cannot get value from iterator");
        return m_current->second;
    }

private:
    Position m_first, m_current, m_last;
};

template <class K, class V, class Equal = tDWFCompareEqual<K>, class Less = tDWFCompareLess<K>>
class DWFSkipList {
    using Map = std::map<K, V, Less>;

public:
    using Iterator = MapIterator<K, V, typename Map::iterator>;
    using ConstIterator = MapIterator<K, const V, typename Map::const_iterator>;

    size_t size() const { return m_entries.size(); }
    bool empty() const { return m_entries.empty(); }
    void clear() { m_entries.clear(); }

    // True only for a new key. With `replace`, an entry that is there takes the given key and value.
    bool insert(const K& key, const V& value, bool replace = true) {
        const auto position = m_entries.lower_bound(key);
        if (position == end() || !Equal()(position->first, key)) {
            m_entries.emplace_hint(position, key, value);
            return true;
        }
        if (!replace) return false;
        position->second = value;
        // The text that the old key points to usually dies with the old value.
        if constexpr (std::is_pointer_v<K>) {
            auto node = m_entries.extract(position);
            node.key() = key;
            m_entries.insert(std::move(node));
        }
        return false;
    }
    bool erase(const K& key) { return m_entries.erase(key) != 0; }

    // Null for an absent key.
    V* find(const K& key) { return const_cast<V*>(std::as_const(*this).find(key)); }
    const V* find(const K& key) const {
        const auto position = m_entries.find(key);
        return position == end() ? nullptr : &position->second;
    }

    // By position in key order. These walk from the start: iterate instead of calling them in a loop.
    const K& key(uint64_t index) const { return std::next(begin(), checked(index))->first; }
    V& value(uint64_t index) { return std::next(begin(), checked(index))->second; }

    // With a key: from that entry to the end of the list, or nothing when the key is absent.
    auto iterator() { return std::make_unique<Iterator>(begin(), end()); }
    auto iterator(const K& key) { return std::make_unique<Iterator>(m_entries.find(key), end()); }
    auto constIterator() const { return std::make_unique<ConstIterator>(begin(), end()); }
    auto constIterator(const K& key) const { return std::make_unique<ConstIterator>(m_entries.find(key), end()); }

    // For range-based loops over (key, value) pairs.
    auto begin() { return m_entries.begin(); }
    auto end() { return m_entries.end(); }
    auto begin() const { return m_entries.begin(); }
    auto end() const { return m_entries.end(); }

private:
    ptrdiff_t checked(uint64_t index, std::source_location where = std::source_location::current()) const {
        if (index >= size()) throw DWFOverflowException(u"Index exceeds list size", where);
        return ptrdiff_t(index);
    }

    Map m_entries;
};

template <class V>
using DWFStringKeySkipList = DWFSkipList<DWFString, V>;
template <class V>
using DWFWCharKeySkipList = DWFSkipList<const char16_t*, V, tDWFWCharCompareEqual, tDWFWCharCompareLess>;

// A map with two keys, ordered by the first and then by the second.
template <class K1, class K2, class V, class Equal1 = tDWFCompareEqual<K1>, class Equal2 = tDWFCompareEqual<K2>,
          class Less1 = tDWFCompareLess<K1>, class Less2 = tDWFCompareLess<K2>>
class DWFChainedSkipList {
    using Inner = DWFSkipList<K2, V, Equal2, Less2>;
    using Outer = DWFSkipList<K1, Inner, Equal1, Less1>;

public:
    // Iterators yield the second key and the value.
    using Iterator = DWFKVIterator<K2, V>;
    using ConstIterator = DWFKVConstIterator<K2, V>;

    size_t size() const {
        size_t count = 0;
        for (const auto& [key1, inner] : m_lists) count += inner.size();
        return count;
    }
    size_t size(const K1& key1) const {
        const Inner* inner = m_lists.find(key1);
        return inner ? inner->size() : 0;
    }
    void clear() { m_lists.clear(); }

    bool insert(const K1& key1, const K2& key2, const V& value, bool replace = true) {
        m_lists.insert(key1, {}, false);
        return m_lists.find(key1)->insert(key2, value, replace);
    }
    // The first key stays, even without entries, until it is erased itself.
    bool erase(const K1& key1, const K2& key2) {
        Inner* inner = m_lists.find(key1);
        return inner && inner->erase(key2);
    }
    bool erase(const K1& key1) { return m_lists.erase(key1); }

    V* find(const K1& key1, const K2& key2) { return const_cast<V*>(std::as_const(*this).find(key1, key2)); }
    const V* find(const K1& key1, const K2& key2) const {
        const Inner* inner = m_lists.find(key1);
        return inner ? inner->find(key2) : nullptr;
    }

    std::unique_ptr<Iterator> iterator() { return std::make_unique<Chain<V, Outer>>(m_lists); }
    std::unique_ptr<ConstIterator> constIterator() const {
        return std::make_unique<Chain<const V, const Outer>>(m_lists);
    }
    // The entries under `key1`, from `key2` on when one is given. Null when `key1` is absent.
    std::unique_ptr<Iterator> iterator(const K1& key1, const auto&... key2) {
        Inner* inner = m_lists.find(key1);
        return inner ? inner->iterator(key2...) : nullptr;
    }
    std::unique_ptr<ConstIterator> constIterator(const K1& key1, const auto&... key2) const {
        const Inner* inner = m_lists.find(key1);
        return inner ? inner->constIterator(key2...) : nullptr;
    }

    // For range-based loops over (first key, inner list) pairs.
    auto begin() const { return m_lists.begin(); }
    auto end() const { return m_lists.end(); }

private:
    template <class Value, class Lists>
    class Chain final : public DWFKVIterator<K2, Value> {
    public:
        explicit Chain(Lists& lists) : m_lists(lists) { reset(); }

        void reset() override {
            m_outer = m_lists.begin();
            enterList();
        }
        bool valid() override { return m_outer != m_lists.end(); }
        bool next() override {
            if (valid() && ++m_inner == m_outer->second.end()) {
                ++m_outer;
                enterList();
            }
            return valid();
        }
        const K2& key() override { return entry().first; }
        Value& value() override { return entry().second; }

    private:
        void enterList() {
            while (valid() && m_outer->second.empty()) ++m_outer;
            if (valid()) m_inner = m_outer->second.begin();
        }
        auto& entry(std::source_location where = std::source_location::current()) {
            if (!valid()) throw DWFDoesNotExistException(u"No more elements", where);
            return *m_inner;
        }

        Lists& m_lists;
        decltype(m_lists.begin()) m_outer;
        decltype(m_outer->second.begin()) m_inner;
    };

    Outer m_lists;
};

template <class V>
using DWFStringKeyChainedSkipList = DWFChainedSkipList<DWFString, DWFString, V>;

// A set. Its elements are its keys, so no iterator lets them be changed.
template <class T, class Equal = tDWFCompareEqual<T>, class Less = tDWFCompareLess<T>>
class DWFSortedList {
    struct Nothing {};
    using List = DWFSkipList<T, Nothing, Equal, Less>;

public:
    class ConstIterator final : public DWFConstIterator<T> {
    public:
        explicit ConstIterator(KVIteratorPtr<T, const Nothing> entries) : m_entries(std::move(entries)) {}

        void reset() override { m_entries->reset(); }
        bool valid() override { return m_entries->valid(); }
        bool next() override { return m_entries->next(); }
        const T& get() override { return m_entries->key(); }

    private:
        KVIteratorPtr<T, const Nothing> m_entries;
    };
    using Iterator = ConstIterator;

    size_t size() const { return m_list.size(); }
    bool empty() const { return m_list.empty(); }
    void clear() { m_list.clear(); }
    bool contains(const T& element) const { return m_list.find(element) != nullptr; }
    // True only for a new element.
    bool insert(const T& element, bool replace = true) { return m_list.insert(element, {}, replace); }
    bool erase(const T& element) { return m_list.erase(element); }

    // Over all elements, or from the given one on.
    auto constIterator(const auto&... first) const {
        return std::make_unique<ConstIterator>(m_list.constIterator(first...));
    }
    auto iterator(const auto&... first) const { return constIterator(first...); }

private:
    List m_list;
};

// A standard map from texts to objects that it does not own, with an iterator over those objects.
template <class V>
class DWFSTDMap : public std::map<DWFString, V*> {
    using Entries = MapIterator<DWFString, V*, typename std::map<DWFString, V*>::iterator>;

public:
    class Iterator final : public Entries {
    public:
        explicit Iterator(DWFSTDMap& map) : Entries(map.begin(), map.end()) {}

        V*& value() override {
            if (!this->valid()) throw DWFDoesNotExistException(u"No more elements");
            return Entries::value();
        }
    };
};

}  // namespace DWFCore
