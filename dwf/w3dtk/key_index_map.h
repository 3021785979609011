#pragma once

// A stream knows an object by its index, the number of the tag behind it; a scene knows it by a key. This map holds the
// pairs and, for the dictionary, where each variant (level of detail) of an object lies in the file.

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

#include "dwf/w3dtk/status.h"

class KeyIndexMap {
public:
    static constexpr int variant_count = 8;
    static constexpr uint8_t has_bounding = 0x1;

    struct Variant {
        int32_t offset = 0;  // 0: not in the file
        int32_t length = 0;
    };
    struct Record {
        std::array<Variant, variant_count> variants{};
        uint8_t flags = 0;
        std::array<float, 6> bounding{};
    };

    // TK_Error for an index that is negative or beyond `limits::tagged_objects`.
    TK_Status AddKeyPair(int index, int key);

    // The lookups answer TK_NotFound. Of several indices with one key, the first that was added is found.
    TK_Status IndexOfKey(int key, int& index) const;
    TK_Status KeyOfIndex(int64_t index, int& key) const;

    // A negative offset or length leaves the stored one. A negative variant is variant 0; one above 7 is TK_Error.
    TK_Status AddKeyVariant(int key, int variant, int offset, int length);
    TK_Status GetKeyVariant(int key, int variant, int& offset, int& length, int& index) const;

    // Six floats, the minima first. Null takes the bounding away.
    TK_Status SetKeyBounding(int key, const float* bounding);
    TK_Status GetKeyBounding(int key, float* bounding) const;

    void Clear() { *this = {}; }

    // One more than the highest index.
    int size() const { return int(m_keys.size()); }
    bool holds(int64_t index) const { return index >= 0 && index < size() && m_keys[index]; }

    // About the memory that a reader's map takes. While the list grows, it is there twice.
    size_t bytes() const { return 2 * m_keys.size() * sizeof m_keys[0] + m_records.size() * (sizeof(Record) + 48); }

    // Null where nothing is known of the object.
    const Record* record(int index) const;
    // Does nothing for an index that the map does not hold, or when `limits::placed_objects` have a record.
    void set_record(int64_t index, const Record& record);

private:
    std::vector<std::optional<int32_t>> m_keys;
    std::unordered_map<int32_t, int32_t> m_indices;  // keys are the caller's, never a file's
    std::map<int32_t, Record> m_records;
};
