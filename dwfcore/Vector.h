#pragma once

// Arrays whose every index is checked (DWFUnexpectedException). They never delete what pointer elements lead to.
// iterator() and constIterator() copy the array, so it may change under them; begin() and end() copy nothing.
// Not thread-safe.

#include <algorithm>
#include <vector>

#include "dwfcore/Compare.h"
#include "dwfcore/Iterator.h"

namespace DWFCore {

template <class T, class Less = tDWFCompareLess<T>, class Equal = tDWFCompareEqual<T>>
class DWFVector {
public:
    using value_type = T;

    virtual ~DWFVector() = default;

    size_t size() const { return m_elements.size(); }
    bool empty() const { return m_elements.empty(); }
    void clear() { m_elements.clear(); }
    void eraseAt(size_t index) { m_elements.erase(m_elements.begin() + checked(index)); }

    const T& operator[](size_t index) const { return m_elements[checked(index)]; }
    const T& front() const { return filled().front(); }
    const T& back() const { return filled().back(); }

    virtual size_t countOf(const T& value) const = 0;
    // Sets `index` to the first match.
    virtual bool findIndex(const T& value, size_t& index) const = 0;
    bool contains(const T& value) const {
        size_t index = 0;
        return findIndex(value, index);
    }
    bool operator==(const DWFVector& other) const { return m_elements == other.m_elements; }

    auto constIterator() const { return std::make_unique<DWFVectorConstIterator<T>>(m_elements); }
    auto begin() const { return m_elements.begin(); }
    auto end() const { return m_elements.end(); }

protected:
    DWFVector() = default;
    DWFVector(const DWFVector&) = default;
    DWFVector(DWFVector&&) = default;
    DWFVector& operator=(const DWFVector&) = default;
    DWFVector& operator=(DWFVector&&) = default;

    size_t checked(size_t index, std::source_location where = std::source_location::current()) const {
        if (index >= size()) throw DWFUnexpectedException(u"Vector index is past the end of range", where);
        return index;
    }

    std::vector<T> m_elements;

private:
    const std::vector<T>& filled(std::source_location where = std::source_location::current()) const {
        if (empty()) throw DWFUnexpectedException(u"The vector has no elements", where);
        return m_elements;
    }
};

// Keeps the order in which elements were added. Searches are linear.
template <class T, class Less = tDWFCompareLess<T>, class Equal = tDWFCompareEqual<T>>
class DWFOrderedVector : public DWFVector<T, Less, Equal> {
    using Base = DWFVector<T, Less, Equal>;
    using Base::m_elements;

public:
    void push_back(T element) { m_elements.push_back(std::move(element)); }
    // An index of size() appends.
    void insertAt(T element, size_t index) {
        if (index > this->size()) throw DWFUnexpectedException(u"The insertion index is larger than the vector size");
        m_elements.insert(m_elements.begin() + index, std::move(element));
    }
    // Removes every occurrence. The value is taken as a copy because it may be an element of this very vector.
    bool erase(T value) { return std::erase(m_elements, value) != 0; }

    using Base::operator[];
    T& operator[](size_t index) { return m_elements[this->checked(index)]; }

    size_t countOf(const T& value) const override {
        return std::ranges::count_if(m_elements, [&](const T& element) { return Equal()(element, value); });
    }
    // Without a match `index` becomes size().
    bool findIndex(const T& value, size_t& index) const override {
        for (index = 0; index < m_elements.size(); ++index)
            if (Equal()(value, m_elements[index])) return true;
        return false;
    }
    // Replaces the contents of `indices` with the positions of all matches, and returns their number.
    size_t findIndices(const T& value, std::vector<size_t>& indices) const {
        indices.clear();
        for (size_t index = 0; index < m_elements.size(); ++index)
            if (Equal()(value, m_elements[index])) indices.push_back(index);
        return indices.size();
    }

    auto iterator() const { return std::make_unique<DWFVectorIterator<T>>(m_elements); }
};

// Keeps its elements in ascending order. Searches bisect.
template <class T, class Less = tDWFCompareLess<T>, class Equal = tDWFCompareEqual<T>>
class DWFSortedVector : public DWFVector<T, Less, Equal> {
    using DWFVector<T, Less, Equal>::m_elements;

public:
    explicit DWFSortedVector(bool allowEqual = false) : m_allowEqual(allowEqual) {}

    // An element equivalent to one that is there goes in front of it, or is dropped unless equal ones are allowed.
    void insert(T element) {
        const auto position = std::lower_bound(m_elements.begin(), m_elements.end(), element, Less());
        if (m_allowEqual || position == m_elements.end() || Less()(element, *position))
            m_elements.insert(position, std::move(element));
    }

    size_t countOf(const T& value) const override {
        const auto [first, last] = std::equal_range(m_elements.begin(), m_elements.end(), value, Less());
        return last - first;
    }
    // Without a match `index` is left alone.
    bool findIndex(const T& value, size_t& index) const override {
        const auto position = std::lower_bound(m_elements.begin(), m_elements.end(), value, Less());
        if (position == m_elements.end() || Less()(value, *position)) return false;
        index = position - m_elements.begin();
        return true;
    }

private:
    bool m_allowEqual;
};

}  // namespace DWFCore
