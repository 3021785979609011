#pragma once

// The comparisons that the containers take as parameters.

#include <functional>
#include <string_view>

namespace DWFCore {

template <class T>
using tDWFCompareEqual = std::equal_to<T>;
template <class T>
using tDWFCompareLess = std::less<T>;

// These compare the zero-terminated texts that pointers lead to, by unsigned code unit. REQUIRES: no null pointers.
using tDWFWCharCompareEqual = std::equal_to<std::u16string_view>;
using tDWFWCharCompareLess = std::less<std::u16string_view>;
using tDWFCharCompareEqual = std::equal_to<std::string_view>;
using tDWFCharCompareLess = std::less<std::string_view>;

}  // namespace DWFCore
