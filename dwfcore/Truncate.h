#pragma once

#include <cstdint>
#include <limits>

namespace DWFCore {

// Truncates toward zero and saturates; NaN gives 0.
constexpr int32_t trunc_i32(double value) {
    if (value >= 2147483647.0) return std::numeric_limits<int32_t>::max();
    if (value <= -2147483648.0) return std::numeric_limits<int32_t>::min();
    return value == value ? static_cast<int32_t>(value) : 0;
}

}  // namespace DWFCore
