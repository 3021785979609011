#include "host/Commands.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <vector>

#include "host/Destination.h"
#include "host/Failure.h"
#include "host/ImageDecoder.h"
#include "host/PngWriter.h"
#include "platform/text/unicode.h"

namespace dwfhost {
namespace {

// Enough to read the labels of a sheet.
constexpr SizeOptions kReadableSize{1600, 1600, FLT_FIT_BOX};

// ---- Failures in words ----

// The filter gives one code for all files that it cannot look into.
std::string whyUnreadable(const std::string& file, int code) {
    namespace fs = std::filesystem;
    std::error_code ignored;
    const fs::file_type type = fs::status(file, ignored).type();
    if (type == fs::file_type::not_found) return "the file is missing";
    if (type == fs::file_type::directory) return "a folder, not a drawing";
    if (type == fs::file_type::fifo) return "a pipe, not a file";
    if (!std::ifstream(file)) return "cannot be opened";
    if (unicode::to_utf8(unicode::from_utf8(file)) != file) return "the name is not UTF-8";
    switch (code) {
        case FLT_NO_MEMORY: return "too large for the memory";
        case FLT_READ_FAILED: return "the drawing is damaged or cut short";
        case FLT_OPEN_FAILED: return "cannot be opened, or the name is too long";
        default: return "not a drawing that can be read";
    }
}

std::string whyUnwritable(int code) {
    switch (code) {
        case FLT_NO_MEMORY: return "too large for the memory";
        case FLT_BAD_FORMAT: return "drawings cannot be saved in this format";
        case FLT_OPEN_FAILED: return "cannot be created";
        default: return "cannot be written to the end";
    }
}

void checkReading(const Options& options, int code) {
    if (code != FLT_SUCCESS) throw Failure(options.input, whyUnreadable(options.input, code), code);
}

void checkWriting(const Options& options, int code) {
    if (code != FLT_SUCCESS) throw Failure(options.output, whyUnwritable(code), code);
}

// ---- What the filter hands out ----

struct KeptDrawing : FilterData {
    KeptDrawing() : FilterData{} {}
    KeptDrawing(const KeptDrawing&) = delete;
    ~KeptDrawing() { fltFreeData(pair, 0); }
};

FileInfoRecord readDrawing(const Options& options, SizeOptions size, KeptDrawing& drawing) {
    const std::u16string name = unicode::from_utf8(options.input);
    FileInfoRecord info{};
    info.size = sizeof info;
    PageOptions page{0, 0, options.page};
    InfoRequest request{};
    request.fileName = name.c_str();
    request.info = &info;
    request.filterData = &drawing;
    request.pageOptions = &page;
    request.decodeImage = decodeImage;
    request.extended = size;
    request.hasBackground = options.background.has_value();
    request.background = options.background.value_or(0);
    checkReading(options, fltInfo(&request));
    return info;
}

// Without a size the filter takes its own default.
SizeOptions sizeAskedFor(const Options& options) {
    const Size size = options.size.value_or(Size{});
    return {size.width, size.height, options.fitMode};
}

void paint(const Options& options, Size size, KeptDrawing& drawing, PngWriter& writer) {
    BitmapRecord bitmap{};
    bitmap.width = size.width;
    bitmap.height = size.height;
    bitmap.bitsPerPixel = options.bitsPerPixel;
    PageOptions page{};
    LoadRequest request{};
    request.bitmap = &bitmap;
    request.rowCallback = PngWriter::takeRow;
    request.user = &writer;
    request.width = size.width;
    request.height = size.height;
    request.filterData = &drawing;
    request.mode = FLT_LOAD_INTO_FILTER;
    request.pageOptions = &page;

    const int code = fltLoad(&request);
    if (code == FLT_SUCCESS || writer.failed()) return checkWriting(options, code);
    const std::string picture = std::to_string(size.width) + "x" + std::to_string(size.height) + " pixels and " +
                                std::to_string(options.bitsPerPixel) + " bits";
    throw Failure(options.input,
                  "a picture of " + picture + (code == FLT_NO_MEMORY ? " is too large" : " is impossible"), code);
}

// A value from a file must neither break the list's lines nor steer the terminal.
std::string printable(std::u16string_view value) {
    std::u16string text(value);
    std::ranges::replace_if(
        text, [](char16_t c) { return c < 0x20 || (c >= 0x7F && c < 0xA0); }, u' ');
    return unicode::to_utf8(text);
}

}  // namespace

void printInfo(const Options& options) {
    KeptDrawing drawing;
    const FileInfoRecord info = readDrawing(options, sizeAskedFor(options), drawing);
    std::printf("format: 0x%x\nwidth: %d\nheight: %d\nbits: %d\nbytes: %" PRIu64 "\n", info.format, info.width,
                info.height, info.bitsPerPixel, info.imageBytes);
    std::printf("minimum: %.12g %.12g\nmaximum: %.12g %.12g\nunits: %d\n", info.minimum.x, info.minimum.y,
                info.maximum.x, info.maximum.y, info.units);
    if (info.pageCount > 0) std::printf("page: %d\npages: %d\n", info.page, info.pageCount);
}

void render(const Options& options) {
    const bool fitted = options.fitMode != FLT_FIT_NONE;
    KeptDrawing drawing;
    const FileInfoRecord info = readDrawing(options, fitted ? sizeAskedFor(options) : kReadableSize, drawing);
    const Size size = options.size && !fitted ? *options.size : Size{info.width, info.height};

    Destination destination(options.output);
    PngWriter writer(destination.path());
    paint(options, size, drawing, writer);
    destination.commit();
}

void printProperties(const Options& options) {
    const std::u16string name = unicode::from_utf8(options.input);
    std::vector<MetadataItem> items;
    MetadataItemList list{&items, nullptr};
    const auto makeRoom = [](MetadataItemList* list, int32_t count) -> int {
        auto& items = *static_cast<std::vector<MetadataItem>*>(list->user);
        items.resize(count);
        list->items = items.data();
        return FLT_SUCCESS;
    };
    MetadataRequest request{name.c_str(), &list, makeRoom};
    checkReading(options, fltReadFileMetaDataItems(&request));
    for (const MetadataItem& item : items) {
        std::printf("%s: %s\n", printable(item.name).c_str(), printable(item.value).c_str());
    }
}

void convert(const Options& options) {
    const std::u16string input = unicode::from_utf8(options.input);
    Vector vector{};
    Vectiq_InitVector(&vector);
    const std::unique_ptr<Vector, int (*)(Vector*)> contents(&vector, Vectiq_FreeVector);
    PageOptions page{0, 0, options.page};
    LoadRequest load{};
    load.fileName = input.c_str();
    load.vector = &vector;
    load.mode = FLT_LOAD_INTO_VECTOR;
    load.pageOptions = &page;
    load.decodeImage = decodeImage;
    checkReading(options, fltLoad(&load));

    Destination destination(options.output);
    const std::u16string output = unicode::from_utf8(destination.path());
    const int32_t format = options.output.ends_with(".dwfx") ? FLT_FORMAT_DWFX : FLT_FORMAT_DWF;
    SaveRequest save{output.c_str(), format, FLT_DATA_VECTOR, &vector};
    checkWriting(options, fltSave(&save));
    destination.commit();
}

}  // namespace dwfhost
