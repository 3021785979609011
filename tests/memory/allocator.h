#pragma once

// This program has its own malloc and operator new, in front of the real ones or those of the sanitizers. They serve
// every library in the process, so allocations can be made to fail wherever they happen.

#include <gtest/gtest.h>

#include <cstddef>
#include <functional>
#include <string>

namespace memory_test {

#if defined(__SANITIZE_ADDRESS__)
inline constexpr bool kSanitized = true;
#else
inline constexpr bool kSanitized = false;
#endif

enum class Shortage {
    eOnce,     // one allocation fails
    eForGood,  // and all that follow it, so that cleaning up gets no memory either
};

struct Run {
    bool failed;        // whether there were that many allocations
    size_t blocksKept;  // allocated by the work and not freed
};

// Runs `work` with its allocation number `n`, counted from 0, failing. `work` must not throw.
Run runFailing(size_t n, Shortage shortage, const std::function<void()>& work);

// Runs `work` with each `step`-th of its allocations from `first` on failing in turn, and expects that it leaves no
// memory, descriptors or temporary files behind. After each run `judge` says, with memory to spare, what is wrong with
// the outcome; empty for nothing. The last run has all the memory that it wants.
void sweep(Shortage shortage, const std::function<void()>& work, const std::function<std::string(bool failed)>& judge,
           size_t step = 1, size_t first = 0);

}  // namespace memory_test
