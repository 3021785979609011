#pragma once

// The bounds that the filter sets on names and files.

#include <algorithm>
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
    constexpr uint64_t left(uint64_t fileBytes, uint64_t spent) const {
        return of(fileBytes) - std::min(spent, of(fileBytes));
    }

    uint64_t base, perFileByte;
};

// Bytes of the vector. Ten million points fit, however well they are compressed.
inline constexpr Share kPageMemory{400 << 20, 32};
// Characters of texts, and curves and changes of link by what they cost beside one.
inline constexpr Share kPageEffort{4 << 20, 4};
inline constexpr uint64_t kCurveEffort = 4, kLinkEffort = 4;
// Of all the page's images, of which none counts less than the second figure.
inline constexpr Share kPagePixels{64 << 20, 16};
inline constexpr uint64_t kLeastImagePixels = 1024;
// Inflated bytes of all the fixed pages and side files of a package, and of the images and fonts that they name: eight
// for each pixel, since one image may fill the page. Each counts whenever it is opened, and never less than the third
// figure.
inline constexpr Share kMarkupBytes{144 << 20, 48};
inline constexpr Share kPartBytes{8 * kPagePixels.base, 8 * kPagePixels.perFileByte};
inline constexpr uint64_t kLeastPartBytes = 2048;
// Of reading dictionaries, macros and overposts for each sheet that names them, in bytes of an archive's budget.
inline constexpr Share kSharedWork{512 << 20, 512};
// Of reading all the 3D streams of a package, in the units of dwf/w3dtk/limits.h; and what each stream, and each
// corner of a line or face, counts in them.
inline constexpr Share kModelWork{448 << 20, 128};
inline constexpr uint64_t kModelStreamWork = 64 << 10, kModelCornerWork = 16;
// Pixels filled in painting it, or other work that takes as long: 16,000 coats of a picture of 1600 by 1600.
inline constexpr Share kPagePainting{uint64_t{40} << 30, 40960};
// Each style of a name is a face of its own.
inline constexpr size_t kPageFaces = 1000;

// The points of objects that a writer lets its file merge into one. Viewers take time by the square of a Path's size.
inline constexpr size_t kMergedPoints = 4096;
// Straight pieces that a writer makes of one curve.
inline constexpr int kCurvePieces = 1000;
// Colours whose nearest entry a writer remembers before it starts afresh.
inline constexpr size_t kRememberedColors = 4096;

}  // namespace dwffilter::limits
