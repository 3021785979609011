#pragma once

// Letter case as file formats know it: the 26 letters of ASCII, the same in every locale.

#include <algorithm>
#include <string_view>

namespace DWFCore {

template <class Char>
constexpr Char lowerAscii(Char c) {
    return c >= 'A' && c <= 'Z' ? Char(c - 'A' + 'a') : c;
}

constexpr bool equalIgnoringCase(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, lowerAscii<char>, lowerAscii<char>);
}

}  // namespace DWFCore
