#pragma once

// How one object holds others that it either owns or merely observes. Holder and held may be deleted in either order:
// an object that dies elsewhere drops out at once, and a holder that dies deletes what it still owns and lets go of
// the rest. Ownership may move to another holder at any time; the former one goes on observing.
//
// A held class derives from DWFOwnable (or has `DWFOwnable& ownable()`) and calls _notifyDelete() in its destructor.
// It may be incomplete where a holder is declared. Not thread-safe.

#include <functional>
#include <list>
#include <memory>
#include <new>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

#include "dwfcore/Ownable.h"

namespace DWFCore {

// An owner is not told when its object is deleted. So a holder owns through one face and listens through another.
template <class T>
class Holder : private DWFOwner {
public:
    Holder(const Holder&) = delete;
    Holder& operator=(const Holder&) = delete;

    static DWFOwnable& faceOf(const T& object) {
        if constexpr (std::is_base_of_v<DWFOwnable, T>)
            return const_cast<T&>(object);
        else
            return const_cast<T&>(object).ownable();
    }

protected:
    Holder() = default;

    bool isOwnerOf(const T& object) const { return faceOf(object).owner() == &m_owningFace; }

    void hold(T& object, bool own) {
        faceOf(object).observe(*this);
        if (own) faceOf(object).own(m_owningFace);
    }

    // The result holds the object only if it was owned.
    std::unique_ptr<T> letGo(T& object) {
        DWFOwnable& face = faceOf(object);
        const bool owned = face.disown(m_owningFace, true);
        face.unobserve(m_owningFace);
        face.unobserve(*this);
        return std::unique_ptr<T>(owned ? &object : nullptr);
    }

private:
    DWFOwner m_owningFace;
};

// Holds at most one object. Without ownership it is a pointer that turns null when its object dies.
template <class T>
class DWFHeldPtr final : private Holder<T> {
public:
    // Runs when the object is deleted elsewhere. The parts that derive from T are gone by then.
    using OnDeletion = std::function<void(T*)>;

    DWFHeldPtr() = default;
    explicit DWFHeldPtr(OnDeletion onDeletion) : m_onDeletion(std::move(onDeletion)) {}
    ~DWFHeldPtr() override { reset(); }

    T* get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }
    bool owns() const { return m_object && this->isOwnerOf(*m_object); }

    // Deletes the former object if it was owned. With the object already held it can only take ownership.
    void reset(T* object = nullptr, bool own = false) {
        // The former one dies last, because it may own the new one.
        const std::unique_ptr<T> former = object == m_object ? nullptr : release();
        if (object) this->hold(*object, false);
        m_object = object;
        if (object && own) this->hold(*object, true);
    }

    // Lets go. The result holds the object only if it was owned.
    [[nodiscard]] std::unique_ptr<T> release() {
        return m_object ? this->letGo(*std::exchange(m_object, nullptr)) : nullptr;
    }

private:
    void notifyOwnableDeletion(DWFOwnable&) override {
        T* const dying = std::exchange(m_object, nullptr);
        if (m_onDeletion) m_onDeletion(dying);
    }

    T* m_object = nullptr;
    OnDeletion m_onDeletion;
};

// Holds objects in order, each at most once. Adding, finding and removing one take constant time.
// Beside each object lies a `Record` for the holder's own use, such as the object's places in further indexes.
template <class T, class Record = std::monostate>
class DWFHeldList final : private Holder<T> {
    using Order = std::list<T*>;

public:
    using value_type = T*;
    // Runs when an object is deleted elsewhere, just before it leaves the list, which it must not change. Only compare
    // the pointer: the object is half gone.
    using OnDeletion = std::function<void(T*, Record&)>;

    DWFHeldList() = default;
    explicit DWFHeldList(OnDeletion onDeletion) : m_onDeletion(std::move(onDeletion)) {}
    ~DWFHeldList() override { clear(); }

    bool empty() const { return m_order.empty(); }
    size_t size() const { return m_order.size(); }
    auto begin() const { return m_order.begin(); }
    auto end() const { return m_order.end(); }
    // REQUIRES: !empty().
    T* front() const { return m_order.front(); }
    T* back() const { return m_order.back(); }

    bool contains(const T* object) const { return object && m_entries.contains(&this->faceOf(*object)); }
    bool owns(const T* object) const { return object && this->isOwnerOf(*object); }
    // REQUIRES: contains(object).
    Record& record(const T* object) { return entry(object).record; }
    // end() for an object that is not held.
    typename Order::const_iterator find(const T* object) const {
        return contains(object) ? m_entries.at(&this->faceOf(*object)).position : end();
    }

    // False for an object that is held already: it keeps its place, and only its ownership can be taken.
    // When memory runs out, nothing has changed. REQUIRES: `object` is not null.
    bool add(T* object, bool own) { return insert(end(), object, own); }
    bool insert(typename Order::const_iterator before, T* object, bool own) {
        const auto [entry, isNew] = m_entries.try_emplace(&this->faceOf(*object));
        if (!isNew) {
            this->hold(*object, own);
            return false;
        }
        try {
            Order node{object};
            this->hold(*object, own);
            entry->second.position = node.begin();
            m_order.splice(before, node);
        } catch (...) {
            this->letGo(*object);
            m_entries.erase(entry);
            throw;
        }
        return true;
    }
    // At the front when `after` is null. False too when `after` is not held.
    bool insertAfter(const T* after, T* object, bool own) {
        if (after && !contains(after)) return false;
        return insert(after ? std::next(find(after)) : begin(), object, own);
    }

    // Takes the object out. The result holds it only if it was held and owned.
    [[nodiscard]] std::unique_ptr<T> release(T* object) {
        if (!contains(object)) return nullptr;
        erase(this->faceOf(*object));
        return this->letGo(*object);
    }
    // False when the object is not held. One that is not deleted is left without this owner.
    bool remove(T* object, bool deleteIfOwned) {
        if (!contains(object)) return false;
        std::unique_ptr<T> owned = release(object);
        if (!deleteIfOwned) (void)owned.release();
        return true;
    }
    // One by one, because deleting an object may take others of the list along.
    void clear() {
        while (!empty()) remove(front(), true);
    }

private:
    struct Entry {
        typename Order::const_iterator position;
        [[no_unique_address]] Record record;
    };

    Entry& entry(const T* object) { return m_entries.at(&this->faceOf(*object)); }

    void erase(const DWFOwnable& face) {
        const auto found = m_entries.find(&face);
        m_order.erase(found->second.position);
        m_entries.erase(found);
    }

    void notifyOwnableDeletion(DWFOwnable& face) override {
        const auto found = m_entries.find(&face);
        if (found == m_entries.end()) return;
        if (m_onDeletion) m_onDeletion(*found->second.position, found->second.record);
        erase(face);
    }

    Order m_order;
    std::unordered_map<const DWFOwnable*, Entry> m_entries;
    OnDeletion m_onDeletion;
};

// Empties a list of objects that hold further ones, in the list that `childrenOf` gives. What is owned dies from the
// leaves up, so that no depth of the tree overflows the stack. Never throws.
template <class List, class ChildrenOf>
void clearTree(List& root, ChildrenOf childrenOf) {
    std::vector<List*> above;
    const auto descendFrom = [&above](List* list) {
        try {
            above.push_back(list);
            return true;
        } catch (const std::bad_alloc&) {
            return false;  // the child's own destructor will do it
        }
    };
    for (List* list = &root; !root.empty();) {
        if (list->empty()) {
            list = above.back();
            above.pop_back();
        } else if (auto* const child = *list->begin();
                   list->owns(child) && !childrenOf(*child).empty() && descendFrom(list)) {
            list = &childrenOf(*child);
        } else {
            list->remove(child, true);
        }
    }
}

// For the receiver of an object that is now its own. Runs `add`, which puts the object into a holder; should that
// throw while the object has no owner, the object is deleted. `add` must not delete it.
template <class T, class Add>
void adopt(T* object, Add&& add) {
    try {
        add();
    } catch (...) {
        if (object && !Holder<T>::faceOf(*object).owner()) delete object;
        throw;
    }
}

}  // namespace DWFCore
