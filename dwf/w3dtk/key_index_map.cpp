/*
 * Maps keys to indices and back, and keeps a record of variants and bounding for an index. m_keys
 * is looked up by index and m_indices by key. The records hang on the index, so calls that take a
 * key first turn it into one, and fail for a key that was not added.
 */
#include "dwf/w3dtk/key_index_map.h"

#include <algorithm>

#include "dwf/w3dtk/limits.h"

TK_Status KeyIndexMap::AddKeyPair(int index, int key) {
    if (index < 0 || index >= w3d::limits::tagged_objects) return TK_Error;
    if (index >= size()) m_keys.resize(size_t(index) + 1);
    // A replaced key is forgotten only if it still leads to this index. After the pairs (3, 70)
    // and (5, 70), key 70 leads to 3, so giving index 5 a new key must leave that entry alone.
    if (int former = 0; m_keys[index] && IndexOfKey(*m_keys[index], former) == TK_Ok && former == index) {
        m_indices.erase(*m_keys[index]);
    }
    // Does nothing for a key already present: the first index of a key wins.
    m_indices.try_emplace(key, index);
    m_keys[index] = key;
    return TK_Ok;
}

TK_Status KeyIndexMap::IndexOfKey(int key, int& index) const {
    const auto found = m_indices.find(key);
    if (found == m_indices.end()) return TK_NotFound;
    index = found->second;
    return TK_Ok;
}

TK_Status KeyIndexMap::KeyOfIndex(int64_t index, int& key) const {
    if (!holds(index)) return TK_NotFound;
    key = *m_keys[index];
    return TK_Ok;
}

TK_Status KeyIndexMap::AddKeyVariant(int key, int variant, int offset, int length) {
    int index = 0;
    TK_TRY(IndexOfKey(key, index));
    if (variant >= variant_count) return TK_Error;
    // Returns before the lookup below, which would create an empty record.
    if (offset < 0 && length < 0) return TK_Ok;
    // A negative variant means variant 0. A negative offset or length leaves the stored one as it
    // is.
    Variant& stored = m_records[index].variants[std::max(variant, 0)];
    if (offset >= 0) stored.offset = offset;
    if (length >= 0) stored.length = length;
    return TK_Ok;
}

TK_Status KeyIndexMap::GetKeyVariant(int key, int variant, int& offset, int& length, int& index) const {
    TK_TRY(IndexOfKey(key, index));
    if (variant >= variant_count) return TK_Error;
    // Looks without inserting; an index with no record gives the defaults of Variant.
    const Record* known = record(index);
    const Variant stored = known ? known->variants[std::max(variant, 0)] : Variant{};
    offset = stored.offset;
    length = stored.length;
    return TK_Ok;
}

TK_Status KeyIndexMap::SetKeyBounding(int key, const float* bounding) {
    int index = 0;
    TK_TRY(IndexOfKey(key, index));
    if (bounding) {
        Record& stored = m_records[index];
        stored.flags |= has_bounding;
        std::copy_n(bounding, stored.bounding.size(), stored.bounding.begin());
    } else if (record(index)) {
        // Reached only for an existing record, so clearing never creates one. The old numbers
        // stay, hidden by the flag.
        m_records[index].flags &= ~has_bounding;
    }
    return TK_Ok;
}

TK_Status KeyIndexMap::GetKeyBounding(int key, float* bounding) const {
    int index = 0;
    TK_TRY(IndexOfKey(key, index));
    const Record* known = record(index);
    if (!known || !(known->flags & has_bounding)) return TK_NotFound;
    // The caller's array must have room for the whole stored bounding.
    std::ranges::copy(known->bounding, bounding);
    return TK_Ok;
}

const KeyIndexMap::Record* KeyIndexMap::record(int index) const {
    const auto found = m_records.find(index);
    return found == m_records.end() ? nullptr : &found->second;
}

void KeyIndexMap::set_record(int64_t index, const Record& record) {
    // At the limit no new record is added, though an existing one can still be replaced. A refused
    // record is dropped silently.
    if (holds(index) && (m_records.size() < w3d::limits::placed_objects || m_records.contains(int32_t(index)))) {
        m_records[int32_t(index)] = record;
    }
}
