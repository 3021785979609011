#pragma once

// How containers hand out their contents. An iterator belongs to whoever asked for it and starts on its first element:
//
//     for (auto it = list.iterator(); it->valid(); it->next()) use(it->get());
//     for (auto& element : list.iterator()) use(element);  // the same; a null iterator is an empty range

#include <cstddef>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "dwfcore/Exception.h"
#include "dwfcore/String.h"

namespace DWFCore {

template <class T>
class DWFIterator {
public:
    virtual ~DWFIterator() = default;

    // Back to the first element.
    virtual void reset() = 0;
    // Whether there is a current element.
    virtual bool valid() = 0;
    // Moves on and returns valid(). Past the end it stays there.
    virtual bool next() = 0;
    // Throws unless valid().
    virtual T& get() = 0;
};

// The same over the entries of a map. get() is value(), so a range-based loop yields the values.
template <class K, class V>
class DWFKVIterator : public DWFIterator<V> {
public:
    virtual const K& key() = 0;
    virtual V& value() = 0;
    V& get() final { return value(); }
};

template <class T>
using DWFConstIterator = DWFIterator<const T>;
template <class K, class V>
using DWFKVConstIterator = DWFKVIterator<K, const V>;

// An iterator as it is handed out.
template <class T>
using IteratorPtr = std::unique_ptr<DWFIterator<T>>;
template <class K, class V>
using KVIteratorPtr = std::unique_ptr<DWFKVIterator<K, V>>;

// Walks by index over `Elements`: a vector of its own or a reference to somebody else's.
template <class T, class Elements>
class IndexIterator : public DWFIterator<T> {
public:
    explicit IndexIterator(Elements elements) : m_elements(std::forward<Elements>(elements)) {}

    void reset() override { m_index = 0; }
    bool valid() override { return m_index < m_elements.size(); }
    bool next() override { return valid() && ++m_index < m_elements.size(); }
    T& get() override {
        if (!valid()) throw DWFDoesNotExistException(u"No more elements");
        return m_elements[m_index];
    }

protected:
    Elements m_elements;

private:
    size_t m_index = 0;
};

// A snapshot: later changes to the vector are not seen, and the vector may die first.
template <class T>
using DWFVectorIterator = IndexIterator<T, std::vector<std::remove_const_t<T>>>;
template <class T>
using DWFVectorConstIterator = DWFVectorIterator<const T>;
// Reads the vector in place. REQUIRES: the vector outlives the iterator.
using DWFStringVectorIterator = IndexIterator<DWFString, std::vector<DWFString>&>;

// An iterator that takes the values over.
template <class T>
auto iteratorOver(std::vector<T> values) {
    return std::make_unique<DWFVectorIterator<T>>(std::move(values));
}

// The same, but null when there are none.
template <class T>
auto iteratorUnlessEmpty(std::vector<T> values) {
    return values.empty() ? nullptr : iteratorOver(std::move(values));
}

// A snapshot of a standard container.
template <class Range>
auto snapshotOf(const Range& range) {
    return iteratorOver(std::vector<typename Range::value_type>(range.begin(), range.end()));
}

// An iterator that is filled element by element, each kept as a `Held`.
template <class T, class Held>
class CollectingIterator : public IndexIterator<T, std::vector<Held>> {
    using Base = IndexIterator<T, std::vector<Held>>;

public:
    CollectingIterator() : Base(std::vector<Held>()) {}

    // An iterator without a current element goes to its FIRST element.
    void add(Held element) {
        const bool wasValid = this->valid();
        this->m_elements.push_back(std::move(element));
        if (!wasValid) this->reset();
    }

    T& get() override {
        if (!this->valid()) throw DWFDoesNotExistException(u"No element");
        return Base::get();
    }
};

// Keeps copies of what is added.
template <class T>
using DWFCachingIterator = CollectingIterator<T, T>;
// Refers to the caller's elements, which must stay in place.
template <class T>
using DWFBasicIteratorImpl = CollectingIterator<T, std::reference_wrapper<T>>;

// What a range-based loop holds while it runs over an iterator.
template <class T>
struct IteratorCursor {
    T& operator*() const { return iterator->get(); }
    void operator++() { iterator->next(); }
    bool operator==(std::default_sentinel_t) const { return !iterator || !iterator->valid(); }

    DWFIterator<T>* iterator;
};
template <class T>
IteratorCursor(DWFIterator<T>*) -> IteratorCursor<T>;

template <class Iterator>
auto begin(const std::unique_ptr<Iterator>& iterator) -> decltype(IteratorCursor{iterator.get()}) {
    return {iterator.get()};
}
template <class Iterator>
auto end(const std::unique_ptr<Iterator>& iterator)
    -> decltype(IteratorCursor{iterator.get()}, std::default_sentinel_t{}) {
    return {};
}

}  // namespace DWFCore
