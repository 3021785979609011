#include "Common/LoadContext.h"

#include <algorithm>
#include <filesystem>

#include "Common/limits.h"
#include "platform/text/unicode.h"

namespace dwffilter {
namespace {

uint64_t SizeOf(std::u16string_view plainFile) {
    std::error_code failure;
    const uint64_t size = std::filesystem::file_size(unicode::to_utf8(plainFile), failure);
    return failure ? 0 : size;
}

}  // namespace

int LoadContext::open(int32_t pageNumber) {
    if (kind == FileKind::Dwf6 || kind == FileKind::Dwfx) {
        FLT_TRY(tempCopy.PrepareInputCopy(fileName));
        io.SwapInIoDefaults();
        allowance.earn(SizeOf(fileName));
    }
    if (fileName.size() > limits::kFileNameChars || !file.openForReading(fileName.c_str())) return FLT_OPEN_FAILED;
    if (kind != FileKind::Dwf6) return FLT_SUCCESS;

    pageTable = BuildDwf6PageTable(fileName.c_str());
    if (!pageTable) return FLT_BAD_FORMAT;
    sheetCount = pageTable->sheetCount;
    if (pageTable->pages.empty()) return FLT_SUCCESS;
    pageIndex = std::clamp(pageNumber, 1, pageCount()) - 1;
    const PageEntry& page = pageTable->pages[pageIndex];
    pageStream.emplace(page);
    pageTransform = page.transform;
    paper = page.paper;
    pageIsRefused = page.isRefused;
    return FLT_SUCCESS;
}

int32_t LoadContext::pageCount() const {
    return static_cast<int32_t>(std::clamp<size_t>(pageTable->pages.size(), 1, INT32_MAX));
}

}  // namespace dwffilter
