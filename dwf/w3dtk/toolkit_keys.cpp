// Keys and tags, and the lists that a writer keeps of its objects.

#include <algorithm>
#include <utility>

#include "dwf/w3dtk/toolkit.h"

using namespace w3d;

int BStreamFileToolkit::GetFirstIndex() const { return m_current_file ? m_files[*m_current_file].first_index : 0; }

TK_Status BStreamFileToolkit::KeyOfIndex(int index, int& key) const {
    return index < 0 ? TK_NotFound : keys.KeyOfIndex(int64_t{index} + GetFirstIndex(), key);
}

TK_Status BStreamFileToolkit::GetKeyVariantInFile(int key, int variant, int& offset, int& length,
                                                  const char*& file) const {
    file = nullptr;
    int index = 0;
    TK_TRY(keys.GetKeyVariant(key, variant, offset, length, index));
    const auto behind = std::ranges::upper_bound(m_files, index, {}, &External_File::first_index);
    if (behind != m_files.begin()) file = std::prev(behind)->name.c_str();
    return TK_Ok;
}

TK_Status BStreamFileToolkit::append_last_key(int key) {
    try {
        m_last_keys.push_back(key);
        return TK_Ok;
    } catch (const std::bad_alloc&) {
        return OutOfMemory("allocation failure in BStreamFileToolkit::append_last_key");
    }
}

TK_Status BStreamFileToolkit::GetLastKey(int& key) {
    const bool single = m_last_keys.size() == 1;
    key = single ? m_last_keys[0] : -1;
    return single ? TK_Ok
                  : Error("BStreamFileToolkit::GetLastKey should only be called when the number of keys is exactly 1");
}

TK_Status BStreamFileToolkit::AssignIndex(int key) {
    if (keys.AddKeyPair(state.next_tag_index, key) != TK_Ok) return OverLimit("too many tags");
    ++state.next_tag_index;
    return TK_Ok;
}

TK_Status BStreamFileToolkit::Tag(int variant) {
    if (m_last_keys.empty()) return TK_Ok;
    if (variant >= KeyIndexMap::variant_count) return Error();
    const int64_t start = state.object_offset.value_or(state.opcode_offset);
    const int offset = std::in_range<int32_t>(start) ? int(start) : -1;
    return accumulator.AppendWhole([&] {
        for (const int key : m_last_keys) {
            if (int index = 0; IndexOfKey(key, index) != TK_Ok) {
                TK_TRY(m_handlers[TKE_Tag]->Write(*this));
                m_handlers[TKE_Tag]->Reset();
                TK_TRY(AssignIndex(key));
            }
            if (variant != -1) TK_TRY(keys.AddKeyVariant(key, variant, offset, -1));
        }
        if (variant != -1) state.object_offset.reset();
        return TK_Ok;
    });
}

void BStreamFileToolkit::StoreInstanceKey(int key, int variant, const BBaseOpcodeHandler& handler, int a, int b,
                                          int c) {
    m_instances.emplace(std::tuple(handler.Opcode(), a, b, c),
                        Instance_Record{key, variant, handler.Opcode(), a, b, c});
}

bool BStreamFileToolkit::LookUpInstance(BBaseOpcodeHandler& handler, int a, int b, int c) {
    const auto [first, last] = m_instances.equal_range({handler.Opcode(), a, b, c});
    return std::any_of(std::reverse_iterator(last), std::reverse_iterator(first),
                       [&](const auto& entry) { return handler.Match(*this, entry.second); });
}

void BStreamFileToolkit::AddVisited(int key) {
    if (key != -1) m_visited.insert(key);
}

TK_Status BStreamFileToolkit::RecordRevisit(uint8_t kind, float priority, int value) {
    if (m_last_keys.empty()) return Error("illegal attempt to record nonexistent item for revisiting");
    if (m_last_keys.size() > 1) return Error("illegal attempt to record compound item for revisiting");
    m_revisits.push_front({m_last_keys[0], m_revisit_context, value, priority, kind});
    return TK_Ok;
}

void BStreamFileToolkit::SortRevisits() { std::ranges::stable_sort(m_revisits, std::greater(), &Revisit::priority); }

void BStreamFileToolkit::ClearLists() {
    m_instances.clear();
    m_contexts.clear();
    m_revisits.clear();
    m_references.clear();
    m_reference_bytes = 0;
}
