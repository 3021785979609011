#pragma once

// A priority queue of items 0, 1, 2 ... that, unlike the standard one, can change the key of an item or take it out.
// The greatest key is on top. Every operation takes logarithmic time.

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

    static constexpr int32_t absent = -1;

    // Fills the gap at `position` with `entry`, moving others up or down as its key demands.
    void settle(size_t position, lod_heap_item entry);
    void place(size_t position, const lod_heap_item& entry);

    std::vector<lod_heap_item> entries_;
    std::vector<int32_t> positions_;  // By item.
};

}  // namespace w3d
