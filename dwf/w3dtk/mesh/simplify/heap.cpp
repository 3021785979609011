#include "dwf/w3dtk/mesh/simplify/heap.h"

#include <utility>

namespace w3d {

void lod_heap::set(int32_t item, double key) {
    if (size_t(item) >= positions_.size()) positions_.resize(size_t(item) + 1, absent);
    if (positions_[item] == absent) {
        positions_[item] = int32_t(entries_.size());
        entries_.emplace_back();
    }
    settle(positions_[item], {key, item});
}

void lod_heap::remove(int32_t item) {
    if (size_t(item) >= positions_.size() || positions_[item] == absent) return;
    const size_t position = std::exchange(positions_[item], absent);
    const lod_heap_item last = entries_.back();
    entries_.pop_back();
    if (position < entries_.size()) settle(position, last);
}

std::optional<int32_t> lod_heap::extract() {
    if (entries_.empty()) return std::nullopt;
    const int32_t top = entries_.front().item;
    remove(top);
    return top;
}

void lod_heap::settle(size_t position, lod_heap_item entry) {
    while (position > 0) {
        const size_t parent = (position - 1) / 2;
        if (entries_[parent].key >= entry.key) break;
        place(std::exchange(position, parent), entries_[parent]);
    }
    for (size_t child = 2 * position + 1; child < entries_.size(); child = 2 * position + 1) {
        if (child + 1 < entries_.size() && entries_[child + 1].key > entries_[child].key) ++child;
        if (entries_[child].key <= entry.key) break;
        place(std::exchange(position, child), entries_[child]);
    }
    place(position, entry);
}

void lod_heap::place(size_t position, const lod_heap_item& entry) {
    entries_[position] = entry;
    positions_[entry.item] = int32_t(position);
}

}  // namespace w3d
