#pragma once

// What a package may ask of its reader. Limits on XML and on the archive stand in dwfcore/limits.h.

#include <cstddef>

namespace DWFPackaging::limits {

// The highest format version, times one hundred, that a DWFx package may claim.
inline constexpr unsigned kMaxFormatVersion = 9999;

// How much markup of parsed fixed pages a reader keeps. Beyond it the oldest pages go, and are parsed again on demand.
inline constexpr size_t kMaxCachedPageBytes = size_t(64) << 20;

// What the objects that a reader builds take from the package's budget (dwfcore/Budget.h), without their texts. The
// figures are the memory that was measured for them, less what the parser takes for their tags.
inline constexpr size_t kSectionCost = 2688;  // also a content library
inline constexpr size_t kResourceCost = 2688;
inline constexpr size_t kModelViewNodeCost = 1408;
inline constexpr size_t kSceneElementCost = 256;  // whatever else stands inside a node of a presentation
inline constexpr size_t kInstanceCost = 384;      // of a content object or feature
inline constexpr size_t kPropertyCost = 400;
inline constexpr size_t kElementCost = 960;  // any other
inline constexpr size_t kLinkCost = 160;     // one id in a list of them, or an attribute that is kept with its name

// How much of a resource is deciphered to test a password, and on how many resources it may fail before it is wrong.
inline constexpr size_t kPasswordProbeBytes = 1024;
inline constexpr size_t kPasswordProbes = 4;

}  // namespace DWFPackaging::limits
