#pragma once

// A priority queue of items 0, 1, 2 ... that, unlike the standard one, can change the key of an item or take it out.
// The greatest key is on top. On average every operation takes logarithmic time.

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace w3d {

class lod_heap {
public:
    // Inserts the item, or moves it to where its new key belongs. REQUIRES: the key is a number.
    void set(int32_t item, double key);

    // Does nothing to an item that is not in the heap.
    void remove(int32_t item);

    // Takes the top item out.
    std::optional<int32_t> extract();

private:
    // Keys stand in the heap itself, so that a comparison does not have to fetch an item.
    struct lod_heap_item {
        double key;
        int32_t item;
    };

    static constexpr int32_t absent = -1, waiting = -2;

    // Makes a heap of the greatest of the waiting items. REQUIRES: it is empty.
    void refill();
    // Fills the gap at `position` with `entry`, moving others up or down as its key demands.
    void settle(size_t position, lod_heap_item entry);
    void place(size_t position, const lod_heap_item& entry);

    // A heap of millions would miss the cache at every step, and most keys change before their turn comes. So only
    // those that reach a threshold are kept in order, and the others wait.
    double m_threshold = HUGE_VAL;
    std::vector<lod_heap_item> m_entries;
    std::vector<int32_t> m_positions;    // By item.
    std::vector<double> m_waiting_keys;  // By item.
};

}  // namespace w3d
