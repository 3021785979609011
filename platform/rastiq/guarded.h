#pragma once

// The border between the kernels' C++ insides and their C callers.

#include <exception>

#include "platform/rastiq/rastiq.h"

namespace rastiq {

// The result of `work`, or `failure` when it throws, which here only a container that cannot grow does.
template <class Work>
int guarded(Work&& work, int failure = RASTIQ_NO_MEMORY) noexcept {
    try {
        return work();
    } catch (const std::exception&) {
        return failure;
    }
}

}  // namespace rastiq
