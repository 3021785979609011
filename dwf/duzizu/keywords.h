#pragma once

// Values that the text forms spell as words. A class states its words once, for its reader and its writer:
//
//     constexpr Keyword projections[] = {{Normal, "normal"}, {Stretch, "stretch"}};
//
// Words are compared with regard to case. Where a value or a word stands twice, the first entry counts.

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "dwf/duzizu/file.h"

namespace w2d {

struct Keyword {
    int32_t value;
    std::string_view word;
};
using Keyword_Table = std::span<const Keyword>;

constexpr std::optional<std::string_view> word_for(Keyword_Table table, int32_t value) {
    for (const Keyword& keyword : table) {
        if (keyword.value == value) return keyword.word;
    }
    return std::nullopt;
}

constexpr std::optional<int32_t> value_for(Keyword_Table table, std::string_view word) {
    for (const Keyword& keyword : table) {
        if (keyword.word == word) return keyword.value;
    }
    return std::nullopt;
}

// The value of the word that `text` begins with.
constexpr std::optional<int32_t> value_for_prefix(Keyword_Table table, std::string_view text) {
    for (const Keyword& keyword : table) {
        if (text.starts_with(keyword.word)) return keyword.value;
    }
    return std::nullopt;
}

// A field for `read_ascii`: a bare or quoted word, as its value.
// One that the table lacks gives `fallback`, or `Corrupt_Data` when there is none.
template <class Value>
auto keyword_into(Value& value, Keyword_Table table, std::optional<int32_t> fallback = std::nullopt) {
    return [&value, table, fallback](WT_File& file) -> WT_Result {
        std::string word;
        WT_TRY(file.read_text(word));
        const std::optional<int32_t> found = value_for(table, word);
        if (!found && !fallback) return WT_Result::Corrupt_Data;
        value = static_cast<Value>(found ? *found : *fallback);
        return WT_Result::Success;
    };
}

// A field for `write_ascii`: the word, between apostrophes if it is empty or holds a blank.
inline auto as_word(std::string_view word) {
    return [word](WT_File& file) { return file.write_quoted_string(word); };
}

}  // namespace w2d
