#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

namespace w2d {

// Items that an object owns, or that it has borrowed from a caller who keeps them alive. A copy owns its items.
template <class Item>
class Held_Array {
public:
    Held_Array() = default;
    // A null pointer or a count below 1 gives no items.
    Held_Array(int32_t count, const Item* items, bool copy) : m_borrowed(items, items && count > 0 ? count : 0) {
        if (copy) edit();
    }
    Held_Array(const Held_Array& other) : m_owned(other.view().begin(), other.view().end()) {}
    Held_Array(Held_Array&&) = default;
    Held_Array& operator=(Held_Array other) {
        m_owned.swap(other.m_owned);
        m_borrowed = other.m_borrowed;
        return *this;
    }

    std::span<const Item> view() const { return m_borrowed.empty() ? std::span(m_owned) : m_borrowed; }
    int32_t size() const { return static_cast<int32_t>(view().size()); }
    // Null without items.
    const Item* data() const { return view().empty() ? nullptr : view().data(); }

    // The items, to be changed. Borrowed ones are copied first.
    std::vector<Item>& edit() {
        if (!m_borrowed.empty()) m_owned.assign(m_borrowed.begin(), m_borrowed.end());
        m_borrowed = {};
        return m_owned;
    }

private:
    std::vector<Item> m_owned;
    std::span<const Item> m_borrowed;
};

}  // namespace w2d
