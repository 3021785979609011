// A libFuzzer target. Its input is the one file that the raster kernel's redirected routines know, and goes to the
// two exports that read a file without painting it.

#include <algorithm>
#include <cstring>
#include <span>
#include <vector>

#include "Common/dwffilter.h"

namespace {

struct MemoryFile {
    std::span<const uint8_t> bytes;
    std::vector<int64_t> positions;  // one for each time that it was opened
};

MemoryFile theFile;

int openFile(const char16_t*, int, int, void*) {
    theFile.positions.push_back(0);
    return static_cast<int>(theFile.positions.size()) - 1;
}

int readFile(int file, void* buffer, int bytes, void*) {
    int64_t& position = theFile.positions[file];
    const int64_t count = std::clamp<int64_t>(std::ssize(theFile.bytes) - position, 0, bytes);
    if (count > 0) std::memcpy(buffer, &theFile.bytes[position], count);
    position += count;
    return static_cast<int>(count);
}

int64_t seekFile(int file, int64_t offset, int origin, void*) {
    int64_t& position = theFile.positions[file];
    const int64_t bases[] = {0, position, std::ssize(theFile.bytes)};
    return bases[origin] + offset < 0 ? -1 : position = bases[origin] + offset;
}

// Looks at every byte, so that the sanitizer sees a size that is larger than the data.
int decodeImage(const void* data, BitmapRecord* bitmap, int recordSize, int bitsPerPixel, int, int bytes, int, int) {
    const auto* first = static_cast<const uint8_t*>(data);
    const auto zeros = std::count(first, first + bytes, 0);
    Rastiq_InitBitmap(bitmap, recordSize, 1 + zeros % 3, 2, bitsPerPixel);
    return Rastiq_AllocBitmapData(bitmap, 1);
}

void readDrawing() {
    FileInfoRecord info{};
    info.size = sizeof info;
    PageOptions page{0, 0, static_cast<int32_t>(theFile.bytes.size() % 4)};
    InfoRequest request{};
    request.fileName = u"input";
    request.info = &info;
    request.pageOptions = &page;
    request.decodeImage = decodeImage;
    fltInfo(&request);
}

void readProperties() {
    MetadataItem items[8];
    MetadataItemList list{nullptr, items};
    MetadataRequest request{u"input", &list, [](MetadataItemList*, int32_t) -> int { return FLT_SUCCESS; }};
    fltReadFileMetaDataItems(&request);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    theFile = {{data, size}, {}};
    RastiqIoFunctions io{};
    io.open = openFile;
    io.read = readFile;
    io.seek = seekFile;
    io.close = [](int, void*) { return 0; };
    Rastiq_ExchangeIoFunctions(&io);
    readDrawing();
    readProperties();
    Rastiq_ExchangeIoFunctions(&io);
    return 0;
}
