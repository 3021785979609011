#pragma once

// Memory that is about to be filled from end to end, such as a picture. Touching it for the first time page by page
// takes longer than filling it, so a large block is laid on the system's large pages, where it has them.

#include <sys/mman.h>

#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>

namespace rastiq {

inline constexpr size_t kLargePage = size_t{2} << 20;
// From this size on, a block takes whole large pages.
inline constexpr size_t kLargeBlock = kLargePage / 4;

constexpr size_t wholeLargePages(size_t bytes) { return (bytes + kLargePage - 1) / kLargePage * kLargePage; }

// As std::malloc, and given back by std::free.
inline void* allocateBlock(size_t bytes) {
    if (bytes < kLargeBlock) return std::malloc(bytes);
    void* block = std::aligned_alloc(kLargePage, wholeLargePages(bytes));
    if (block) madvise(block, wholeLargePages(bytes), MADV_HUGEPAGE);
    return block;
}

struct FreeBlock {
    void operator()(void* block) const { std::free(block); }
};

template <class T>
using Block = std::unique_ptr<T[], FreeBlock>;

// The elements are plain and have no values yet. Throws std::bad_alloc.
template <class T>
Block<T> newBlock(size_t count) {
    Block<T> block(static_cast<T*>(allocateBlock(count * sizeof(T))));
    if (!block) throw std::bad_alloc();
    return block;
}

}  // namespace rastiq
