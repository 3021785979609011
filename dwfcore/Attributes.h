#pragma once

// Reads the attributes of one element into members:
//
//     const Attributes attributes(list, kPrefixes);
//     attributes.read("href", m_href);
//
// A name is compared exactly, after one of the accepted prefixes has been taken off. Where several attributes match,
// the first counts. An attribute that is absent leaves its member alone. Lives no longer than the parser's list.

#include <cstdint>
#include <source_location>
#include <span>
#include <string_view>
#include <vector>

#include "dwfcore/String.h"
#include "dwfcore/XMLBuildable.h"

namespace DWFCore {

// Each with its colon. Only viewed, so make it a constant.
using Prefixes = std::span<const std::string_view>;

// `name` without the first of `prefixes` that it begins with.
std::string_view withoutPrefix(std::string_view name, Prefixes prefixes);

// The pieces of a text between runs of spaces.
std::vector<std::string_view> splitAtSpaces(std::string_view text);

// Whether the text begins with "t", "T", "y", "Y" or "1".
bool parseBoolean(std::string_view text);

// Three numbers as 0x00RRGGBB. Of each only the low 8 bits count; a missing one is 0.
uint32_t parseColor(std::string_view text);
std::string formatColor(uint32_t color);

class Attributes {
public:
    // A null list throws DWFInvalidArgumentException in the caller's name.
    explicit Attributes(const char* const* list, Prefixes prefixes = {},
                        std::source_location caller = std::source_location::current());

    // Null when absent.
    const char* find(std::string_view name) const { return findEither(name, name); }
    // For an attribute with two spellings.
    const char* findEither(std::string_view name, std::string_view otherName) const;

    // Each says whether the attribute is there. A number that is missing or not finite leaves its place alone.
    bool read(std::string_view name, DWFString& text) const;
    bool read(std::string_view name, bool& flag) const;
    bool read(std::string_view name, int32_t& number) const;
    bool read(std::string_view name, double& number) const { return read(name, std::span(&number, 1)); }
    bool read(std::string_view name, std::span<double> numbers) const;

    // For a flag that only the text "true" sets.
    bool readStrictly(std::string_view name, bool& flag) const {
        const char* const value = find(name);
        if (value) flag = std::string_view(value) == "true";
        return value != nullptr;
    }

    // The word at position i of `words` stands for the value `first` + i. Any other word leaves `value` alone.
    template <class Enum>
    void readWord(std::string_view name, std::span<const std::string_view> words, Enum first, Enum& value) const {
        const char* const word = find(name);
        for (size_t i = 0; word && i < words.size(); ++i)
            if (words[i] == word) value = static_cast<Enum>(static_cast<size_t>(first) + i);
    }

    // Calls visit(name without its prefix, value) for every attribute, in document order.
    template <class Visit>
    void forEach(Visit&& visit) const {
        for (const auto [name, value] : m_list) visit(withoutPrefix(name, m_prefixes), value);
    }

private:
    XMLAttributes m_list;
    Prefixes m_prefixes;
};

}  // namespace DWFCore
