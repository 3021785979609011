#include "Common/LoadContext.h"

#include <algorithm>

#include "Common/limits.h"

namespace dwffilter {

int LoadContext::open(int32_t pageNumber) {
    if (kind == FileKind::Dwf6 || kind == FileKind::Dwfx) {
        FLT_TRY(tempCopy.PrepareInputCopy(fileName));
        io.SwapInIoDefaults();
    }
    if (fileName.size() > limits::kFileNameChars || !file.openForReading(fileName.c_str())) return FLT_OPEN_FAILED;
    if (kind != FileKind::Dwf6) return FLT_SUCCESS;

    pageTable = BuildDwf6PageTable(fileName.c_str());
    if (!pageTable) return FLT_BAD_FORMAT;
    if (pageTable->pages.empty()) return FLT_SUCCESS;
    pageIndex = std::clamp(pageNumber, 1, pageCount()) - 1;
    const PageEntry& page = pageTable->pages[pageIndex];
    pageStream.emplace(page);
    pageTransform = page.transform;
    return FLT_SUCCESS;
}

int32_t LoadContext::pageCount() const {
    return static_cast<int32_t>(std::clamp<size_t>(pageTable->pages.size(), 1, INT32_MAX));
}

}  // namespace dwffilter
