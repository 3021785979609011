#pragma once

// Letter case as file formats know it: the 26 letters of ASCII, the same in every locale. Header only.

#include <algorithm>
#include <string>
#include <string_view>

namespace ascii {

template <class Char>
constexpr Char lower(Char c) {
    return c >= 'A' && c <= 'Z' ? Char(c - 'A' + 'a') : c;
}

template <class Char>
constexpr Char upper(Char c) {
    return c >= 'a' && c <= 'z' ? Char(c - 'a' + 'A') : c;
}

template <class Char>
std::basic_string<Char> lowered(std::basic_string_view<Char> text) {
    std::basic_string<Char> result(text);
    for (Char& c : result) c = lower(c);
    return result;
}

constexpr bool equal_ignoring_case(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, lower<char>, lower<char>);
}

constexpr bool equal_ignoring_case(std::u16string_view a, std::u16string_view b) {
    return std::ranges::equal(a, b, {}, lower<char16_t>, lower<char16_t>);
}

}  // namespace ascii
