#pragma once

#include <span>
#include <vector>

#include "dwf/duzizu/item_list.h"

// A dash pattern of the application's own: an id, and the lengths of dashes and gaps in turn.
// A pattern that was read, or a copy of one, may have an odd number of values.
class WT_Dash_Pattern : public WT_Attribute_Of<WT_Dash_Pattern> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(DashPattern"}};

    // "No dash pattern": the id -1 without values, as a new object is.
    static const WT_Dash_Pattern& null();

    WT_Dash_Pattern() = default;
    WT_Dash_Pattern(int32_t id) : m_id(id) {}
    // As `set`, whose failure it throws.
    WT_Dash_Pattern(int32_t id, int32_t count, const int16_t* values);

    // `Usage_Error`, and no change, unless the count is even and from 0 to `limits::dash_values`.
    WT_Result set(int32_t id, int32_t count, const int16_t* values);
    WT_Result set(const WT_Dash_Pattern& other) { return set(other.m_id, other.count(), other.m_values.data()); }

    int32_t pattern_id() const { return m_id; }
    int32_t count() const { return static_cast<int32_t>(m_values.size()); }
    std::span<const int16_t> values() const { return m_values; }
    // Throws `Usage_Error` for an index without a value.
    int16_t operator[](int32_t index) const;
    auto fields() const { return std::tie(m_id, m_values); }

    // A pattern that stands in the file's `item_list` is written as its id alone.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    int32_t m_id = -1;
    std::vector<int16_t> m_values;
};

// Patterns that the readers of a stream know by their ids. Only the application fills it.
class WT_Dash_Pattern_List : public WT_Item_List<WT_Dash_Pattern> {
public:
    WT_Dash_Pattern_List() = default;
    // Starts with that very pattern, if any, and owns it.
    explicit WT_Dash_Pattern_List(WT_Dash_Pattern* first);

    // The pattern of that id that was added last, else the null pattern.
    const WT_Dash_Pattern& find_pattern(int32_t id) const;
    // Both hold the very same objects.
    bool operator==(const WT_Dash_Pattern_List& other) const {
        return this == &other || (is_empty() && other.is_empty());
    }
};
