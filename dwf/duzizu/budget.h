#pragma once

// The memory that reading a stream may take for what the stream brings. Sizes are generous estimates.

#include <algorithm>
#include <cstddef>

#include "dwf/duzizu/limits.h"
#include "dwf/duzizu/result.h"

namespace w2d {

// What is spent counts against `limits::kept_bytes`. Beyond that the answer is `Out_Of_Memory`, and nothing is spent.
class Budget {
public:
    // For an item that lasts until the file is closed: a layer, node, link, named view or block reference.
    WT_Result keep(size_t bytes) { return spend(m_kept, bytes); }
    // For an item that goes with the object being read, such as one of a macro's objects.
    WT_Result hold(size_t bytes) { return spend(m_held, bytes); }

    size_t left() const { return limits::kept_bytes - m_kept - m_held; }
    size_t held() const { return m_held; }
    // The items that were held since `held()` gave that figure are gone.
    void release_to(size_t held) { m_held = std::min(m_held, held); }

private:
    // For its allocation, and its place in a list or index.
    static constexpr size_t item_overhead = 64;

    WT_Result spend(size_t& account, size_t bytes) {
        if (bytes + item_overhead > left()) return WT_Result::Out_Of_Memory;
        account += bytes + item_overhead;
        return WT_Result::Success;
    }

    size_t m_kept = 0;
    size_t m_held = 0;
};

}  // namespace w2d
