/*
 * Keeps a binary max-heap in an array for the items whose keys reach a threshold, while the other
 * items only have their key noted and wait. Setting a key puts the item on one side or the other,
 * and extraction refills the heap from the waiting items once it runs empty. No waiting key
 * exceeds one in the heap, so the top is the greatest of all.
 */
#include "dwf/w3dtk/mesh/simplify/heap.h"

#include <algorithm>
#include <utility>

namespace w3d {
namespace {

// A refill looks at all items and takes one in this many, so it costs the same for each, however many there are.
constexpr size_t items_per_entry = 8;

}  // namespace

void lod_heap::set(int32_t item, double key) {
    if (size_t(item) >= m_positions.size()) {
        m_positions.resize(size_t(item) + 1, absent);
        m_waiting_keys.resize(m_positions.size());
    }
    // The threshold starts at infinity, so finite keys just wait until the first extract orders a
    // share of them.
    if (key < m_threshold) {
        remove(item);
        m_positions[item] = waiting;
        m_waiting_keys[item] = key;
        return;
    }
    if (m_positions[item] < 0) {
        m_positions[item] = int32_t(m_entries.size());
        m_entries.emplace_back();
    }
    settle(m_positions[item], {key, item});
}

void lod_heap::remove(int32_t item) {
    if (size_t(item) >= m_positions.size()) return;
    const int32_t position = std::exchange(m_positions[item], absent);
    if (position < 0) return;
    const lod_heap_item last = m_entries.back();
    m_entries.pop_back();
    // If the entry taken out was itself the last, no gap is left to fill.
    if (position < std::ssize(m_entries)) settle(position, last);
}

std::optional<int32_t> lod_heap::extract() {
    if (m_entries.empty()) refill();
    if (m_entries.empty()) return std::nullopt;
    const int32_t top = m_entries.front().item;
    remove(top);
    return top;
}

void lod_heap::refill() {
    for (int32_t item = 0; item < std::ssize(m_positions); ++item)
        if (m_positions[item] == waiting) m_entries.push_back({m_waiting_keys[item], item});
    if (m_entries.empty()) return;

    const auto comes_first = [](const lod_heap_item& a, const lod_heap_item& b) {
        return a.key != b.key ? a.key > b.key : a.item < b.item;
    };
    // With 80 item numbers and 50 items waiting, 80 / 8 + 1 = 11 move in, the 11th greatest key
    // becomes the threshold and 39 wait on. If all fit, minus infinity sends later keys straight
    // to the heap.
    const size_t count = std::min(m_entries.size(), m_positions.size() / items_per_entry + 1);
    std::ranges::nth_element(m_entries, m_entries.begin() + (count - 1), comes_first);
    m_threshold = count < m_entries.size() ? m_entries[count - 1].key : -HUGE_VAL;
    m_entries.resize(count);
    std::ranges::sort(m_entries, comes_first);  // What is sorted is a heap.
    for (size_t position = 0; position < count; ++position) m_positions[m_entries[position].item] = int32_t(position);
}

void lod_heap::settle(size_t position, lod_heap_item entry) {
    while (position > 0) {
        const size_t parent = (position - 1) / 2;
        if (m_entries[parent].key >= entry.key) break;
        place(std::exchange(position, parent), m_entries[parent]);
    }
    // An entry that has just risen is above its new children already, so this ends at once.
    for (size_t child = 2 * position + 1; child < m_entries.size(); child = 2 * position + 1) {
        if (child + 1 < m_entries.size() && m_entries[child + 1].key > m_entries[child].key) ++child;
        if (m_entries[child].key <= entry.key) break;
        place(std::exchange(position, child), m_entries[child]);
    }
    place(position, entry);
}

void lod_heap::place(size_t position, const lod_heap_item& entry) {
    m_entries[position] = entry;
    m_positions[entry.item] = int32_t(position);
}

}  // namespace w3d
