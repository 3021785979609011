#pragma once

// The memory of one drawing: handed out piece after piece, counted, and given back all at once. Not thread-safe.

#include <memory_resource>
#include <span>
#include <type_traits>
#include <vector>

#include "platform/rastiq/block.h"

namespace vectiq {

class Arena final : public std::pmr::memory_resource {
public:
    // A copy that lasts as long as the arena.
    template <class T>
    T* keep(std::span<const T> values) {
        static_assert(std::is_trivially_destructible_v<T>);
        T* kept = static_cast<T*>(allocate(values.size_bytes(), alignof(T)));
        std::uninitialized_copy(values.begin(), values.end(), kept);
        return kept;
    }

    // Counts memory that the drawing holds elsewhere.
    void count(size_t bytes) { m_bytes += bytes; }
    size_t bytes() const { return m_bytes; }

private:
    void* do_allocate(size_t bytes, size_t alignment) override;
    void do_deallocate(void*, size_t, size_t) override {}
    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

    std::vector<rastiq::Block<std::byte>> m_blocks;
    void* m_next = nullptr;
    size_t m_room = 0;
    size_t m_bytes = 0;
};

}  // namespace vectiq
