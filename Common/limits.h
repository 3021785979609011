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

// What a page may take of something: so much in any case, and so much more for each byte of its file.
struct Share {
    constexpr uint64_t of(uint64_t fileBytes) const { return base + perFileByte * fileBytes; }

    uint64_t base, perFileByte;
};

// Bytes of the vector. Ten million points fit, however well they are compressed.
inline constexpr Share kPageMemory{400 << 20, 32};
// Characters of texts, and curves and changes of link by what they cost beside one.
inline constexpr Share kPageEffort{4 << 20, 4};
inline constexpr uint64_t kCircleEffort = 4, kEllipseEffort = 16, kLinkEffort = 4;
// Of all the page's images, of which none counts less than the second figure.
inline constexpr Share kPagePixels{64 << 20, 16};
inline constexpr uint64_t kLeastImagePixels = 1024;
// Pixels filled in painting it, or other work that takes as long: 1,600 coats of a picture of 1600 by 1600.
inline constexpr Share kPagePainting{uint64_t{4} << 30, 4096};
// Each style of a name is a face of its own.
inline constexpr size_t kPageFaces = 1000;

// Colours whose nearest entry a writer remembers before it starts afresh.
inline constexpr size_t kRememberedColors = 4096;

}  // namespace dwffilter::limits
