#pragma once

// The bounds that the filter sets on names and files.

#include <cstddef>
#include <cstdint>

namespace dwffilter::limits {

inline constexpr size_t kFileNameChars = 263;
// A longer address gives no link.
inline constexpr size_t kLinkAddressChars = 260;
// Of one page of a package, once inflated.
inline constexpr uint64_t kPageBytes = INT32_MAX;

}  // namespace dwffilter::limits
