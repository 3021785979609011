/*
 * Builds long test inputs by repeating one piece; a count of 0 gives an empty string.
 */
#pragma once

#include <string>
#include <string_view>

namespace testing_support {

inline std::string repeated(std::string_view piece, size_t count) {
    std::string all;
    while (count-- > 0) all += piece;
    return all;
}

}  // namespace testing_support
