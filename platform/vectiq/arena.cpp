#include "platform/vectiq/arena.h"

#include <algorithm>
#include <utility>

namespace vectiq {

// REQUIRES: the alignment is none beyond that of std::malloc.
void* Arena::do_allocate(size_t bytes, size_t alignment) {
    constexpr size_t kFirstBlock = 64 << 10;  // all that a small drawing takes
    if (!m_next || !std::align(alignment, bytes, m_next, m_room)) {
        const bool small = m_blocks.empty() && bytes <= kFirstBlock;
        const size_t size = small ? kFirstBlock : rastiq::wholeLargePages(std::max(bytes, m_bytes / 8 + 1));
        m_next = m_blocks.emplace_back(rastiq::newBlock<std::byte>(size)).get();
        m_room = size;
    }
    m_room -= bytes;
    m_bytes += bytes;
    return std::exchange(m_next, static_cast<std::byte*>(m_next) + bytes);
}

}  // namespace vectiq
