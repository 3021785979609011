#pragma once

#include <memory>
#include <type_traits>

namespace DWFCore {

// Owns one object or one array, and unlike std::unique_ptr learns which of the two at run time.
template <class T>
class DWFPointer {
public:
    DWFPointer() = default;
    explicit DWFPointer(T* pointer, bool isArray = false) : m_pointer(pointer, Deleter{isArray}) {}
    template <class Derived>
    DWFPointer(std::unique_ptr<Derived> pointer) : DWFPointer(pointer.release(), std::is_array_v<Derived>) {}

    // Deletes what was held. The new pointer is of the same kind, object or array.
    DWFPointer& operator=(T* pointer) {
        if (pointer != m_pointer.get()) m_pointer.reset(pointer);
        return *this;
    }

    operator T*() const { return m_pointer.get(); }
    T* operator->() const { return m_pointer.get(); }
    T& operator*() const { return *m_pointer; }

private:
    struct Deleter {
        void operator()(T* pointer) const { isArray ? delete[] pointer : delete pointer; }
        bool isArray;
    };

    std::unique_ptr<T, Deleter> m_pointer{nullptr, Deleter{false}};
};

}  // namespace DWFCore
