/*
 * Carries out the program's four commands: listing a drawing's data, painting it to PNG, listing
 * its properties and saving it as another drawing. Except for the properties, each command first
 * reads the input through `readDrawing`, which leaves the vector drawing in a `KeptDrawing` that
 * frees it on every way out. The commands that write check names and possible losses first, then
 * write to a `Destination` and commit it only once the filter has succeeded. Any failure is thrown
 * as a `Failure` that names the file to blame, so an output that existed before stays as it was.
 */
#include "host/Commands.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <vector>

#include "host/BlankWatch.h"
#include "host/Destination.h"
#include "host/Failure.h"
#include "host/ImageDecoder.h"
#include "host/PngWriter.h"
#include "platform/text/ascii.h"
#include "platform/text/unicode.h"

namespace dwfhost {
namespace {

// Enough to read the labels of a sheet.
constexpr SizeOptions kReadableSize{1600, 1600, FLT_FIT_BOX};

// ---- Failures in words ----

// The filter gives one code for all files that it cannot look into.
std::string whyUnreadable(const std::string& file, int code) {
    namespace fs = std::filesystem;
    // The file system is asked first, since its reasons are more exact than the filter's code.
    // `status` follows links, so a link that leads nowhere counts as missing.
    std::error_code ignored;
    const fs::file_type type = fs::status(file, ignored).type();
    if (type == fs::file_type::not_found) return "the file is missing";
    if (type == fs::file_type::directory) return "a folder, not a drawing";
    if (type == fs::file_type::fifo) return "a pipe, not a file";
    if (!std::ifstream(file)) return "cannot be opened";
    // The filter takes names in UTF-16. Bytes that do not survive the way there and back would
    // make it look for another file.
    if (unicode::to_utf8(unicode::from_utf8(file)) != file) return "the name is not UTF-8";
    switch (code) {
        case FLT_NO_MEMORY: return "would take too much memory or time";
        case FLT_READ_FAILED: return "the drawing is damaged or cut short";
        case FLT_OPEN_FAILED: return "cannot be opened, or the name is too long";
        default: return "not a drawing that can be read";
    }
}

std::string whyUnwritable(int code) {
    switch (code) {
        case FLT_NO_MEMORY: return "too large for the memory";
        case FLT_BAD_FORMAT: return "drawings cannot be saved in this format";
        case FLT_OPEN_FAILED:
        case FLT_CREATE_FAILED: return "cannot be created";
        case FLT_NO_FONT: return "needs a font, and none is installed";
        default: return "cannot be written to the end";
    }
}

// A failed reading is blamed on the input, a failed writing on the output. The number of the code
// goes along in both, as several codes share one text.
void checkReading(const Options& options, int code) {
    if (code != FLT_SUCCESS) throw Failure(options.input, whyUnreadable(options.input, code), code);
}

void checkWriting(const Options& options, int code) {
    if (code != FLT_SUCCESS) throw Failure(options.output, whyUnwritable(code), code);
}

// The filter would take the nearest page instead. `count` is 0 for a file without pages.
void checkPage(const Options& options, int32_t count) {
    // A file without pages still has page 1: with a count of 0, page 1 passes and page 2 is
    // refused with "only page 1". With a count of 5, page 7 is refused with "only pages 1 to 5".
    if (options.page >= 1 && options.page <= std::max(count, 1)) return;
    const std::string pages = count > 1 ? "pages 1 to " + std::to_string(count) : "page 1";
    throw Failure(options.input, "there is no page " + std::to_string(options.page) + ", only " + pages);
}

// ---- Names ----

// In small letters, with its dot. Empty for a name without one.
std::string endingOf(std::string_view name) {
    // Without a slash `rfind` gives npos, and adding 1 wraps to 0, so nothing is cut. The folders
    // must go first, or "v1.dwf/plan" would get an ending from its folder.
    name.remove_prefix(name.rfind('/') + 1);
    // A missing dot becomes the size of the name, which fails the next test, as does a dot at the
    // very end. So "a/Plan.DWFx" gives ".dwfx", while "plan" and "plan." give nothing.
    const size_t dot = std::min(name.rfind('.'), name.size());
    return dot + 1 < name.size() ? ascii::lowered(name.substr(dot)) : std::string();
}

bool isNamedLikePicture(const std::string& name) {
    constexpr std::string_view kEndings[] = {
        ".avif", ".bmp", ".emf", ".eps", ".gif", ".heic", ".ico", ".jp2", ".jfif", ".jpe", ".jpeg", ".jpg",  ".jxl",
        ".pbm",  ".pcx", ".pdf", ".pgm", ".png", ".pnm",  ".ppm", ".svg", ".tga",  ".tif", ".tiff", ".webp", ".wmf"};
    return std::ranges::count(kEndings, endingOf(name)) > 0;
}

// What a name stands for: 0 if it is none for a drawing.
int32_t formatOf(const std::string& name) {
    constexpr std::pair<std::string_view, int32_t> kEndings[] = {
        {".dwf", FLT_FORMAT_DWF}, {".w2d", FLT_FORMAT_DWF}, {".dwfx", FLT_FORMAT_DWFX}, {".xps", FLT_FORMAT_DWFX}};
    const auto* const found = std::ranges::find(kEndings, endingOf(name), &std::pair<std::string_view, int32_t>::first);
    return found != std::end(kEndings) ? found->second : 0;
}

const char* kindOf(const std::string& file, const FileInfoRecord& info) {
    if (info.format == FLT_FORMAT_DWFX) return "DWFx package";
    if (info.pageCount > 0) return "DWF 6 package";
    // The filter has one code for the other two.
    char head[4] = {};
    // A file shorter than four bytes leaves zeros in `head`, which match no signature.
    std::ifstream(file).read(head, sizeof head);
    return std::string_view(head, sizeof head) == "(W2D" ? "W2D stream" : "classic DWF file";
}

const char* unitOf(const FileInfoRecord& info) {
    return info.units == 0 ? "inches" : info.units == 5 ? "millimetres" : "other";
}

// ---- What the filter hands out ----

struct KeptDrawing : FilterData {
    // `pair` starts as null and is filled by the filter through `request.filterData`. The
    // destructor frees it, also when a Failure passes through; a copy would free the same pair
    // twice, and so there is none.
    KeptDrawing() : FilterData{} {}
    KeptDrawing(const KeptDrawing&) = delete;
    ~KeptDrawing() { fltFreeData(pair, 0); }
};

// Asks the filter for the record and the drawing in one call. `name`, `info` and `page` are handed
// over as pointers and must live until `fltInfo` returns.
FileInfoRecord readDrawing(const Options& options, SizeOptions size, KeptDrawing& drawing) {
    const std::u16string name = unicode::from_utf8(options.input);
    FileInfoRecord info{};
    info.size = sizeof info;
    info.width = info.height = 2;  // with a size in its record, a failure keeps its own code
    PageOptions page{0, 0, options.page};
    InfoRequest request{};
    request.fileName = name.c_str();
    request.info = &info;
    request.filterData = &drawing;
    request.pageOptions = &page;
    // This also sets the allowance of pixels for all images of the file anew, so it belongs before
    // each reading.
    request.decodeImage = imageDecoderFor(options.input);
    request.extended = size;
    request.hasBackground = options.background.has_value();
    request.background = options.background.value_or(0);
    const int code = fltInfo(&request);
    // The page is checked before the code: if the filter fails but has already counted the pages,
    // a wrong page number is the more useful reason.
    if (code == FLT_SUCCESS || info.pageCount > 0) checkPage(options, info.pageCount);
    // Both sides went in as 2, so a smaller one comes from the filter. This must stand before
    // `checkReading`, which would give a more general reason.
    if (info.width < 2 || info.height < 2) throw Failure(options.input, "a side of 1 pixel is too short", code);
    checkReading(options, code);
    return info;
}

// Without a size the filter takes its own default.
SizeOptions sizeAskedFor(const Options& options) {
    const Size size = options.size.value_or(Size{});
    return {size.width, size.height, options.fitMode};
}

struct Picture {
    // Gets each row from the filter through a plain function pointer, with the Picture as `user`.
    // The watch sees the row first, then the writer gets it with itself as `user`, and the
    // writer's answer goes back to the filter.
    static int takeRow(void* host, BitmapRecord* bitmap, const uint8_t* pixels, uint32_t flags, int32_t row,
                       int32_t count, void* user) {
        auto& picture = *static_cast<Picture*>(user);
        picture.watch.look(*bitmap, pixels);
        return PngWriter::takeRow(host, bitmap, pixels, flags, row, count, &picture.writer);
    }

    PngWriter writer;
    BlankWatch watch;
};

void paint(const Options& options, Size size, KeptDrawing& drawing, Picture& picture) {
    BitmapRecord bitmap{};
    bitmap.width = size.width;
    bitmap.height = size.height;
    bitmap.bitsPerPixel = options.bitsPerPixel;
    PageOptions page{};
    LoadRequest request{};
    request.bitmap = &bitmap;
    request.rowCallback = Picture::takeRow;
    request.user = &picture;
    request.width = size.width;
    request.height = size.height;
    request.filterData = &drawing;
    request.mode = FLT_LOAD_INTO_FILTER;
    request.pageOptions = &page;

    const int code = fltLoad(&request);
    // If the writer has failed, the output is to blame whatever the filter's code says. Any other
    // failure concerns the size and depth that were asked for, and is told of the input.
    if (code == FLT_SUCCESS || picture.writer.failed()) return checkWriting(options, code);
    const std::string asked = std::to_string(size.width) + "x" + std::to_string(size.height) + " pixels and " +
                              std::to_string(options.bitsPerPixel) + " bits";
    const char* verdict =
        code == FLT_NO_MEMORY ? " would take too much memory or time; try a smaller --size" : " is impossible";
    throw Failure(options.input, "a picture of " + asked + verdict, code);
}

// Compares the files themselves and not their names, so a link to the input counts too. An output
// that does not exist yet gives an error, and with it false.
bool replacesItself(const Options& options) {
    std::error_code ignored;
    return std::filesystem::equivalent(options.input, options.output, ignored);
}

using ObjectTest = bool (*)(Vector* vector, ObjectHandle object);

// Ends at the first object that passes.
bool hasObject(Vector* drawing, ObjectTest test) {
    // Returning 0 stops the enumeration, which then does not report success; that is how a hit is
    // told from a run to the end. The test travels as a pointer to the parameter, which outlives
    // the call.
    const auto passOver = [](Vector* vector, ObjectHandle object, void* test) -> int {
        return (*static_cast<ObjectTest*>(test))(vector, object) ? 0 : RASTIQ_SUCCESS;
    };
    return Vectiq_EnumObjects(drawing, passOver, &test, 0) != RASTIQ_SUCCESS;
}

// What `use` makes of the object's record.
template <class Use>
auto withRecord(Vector* vector, ObjectHandle object, Use use) {
    // The record is freed before the result is returned, so `use` must not return anything that
    // points into it.
    ObjectRecord record{};
    Vectiq_GetObjectData(vector, object, Vectiq_GetObjectType(object), &record);
    const auto result = use(record);
    Vectiq_FreeObjectData(record.type, &record);
    return result;
}

// Neither for blanks nor for marks and signs without a width.
bool isLetter(char16_t c) {
    return c > u' ' && !(c >= 0x300 && c < 0x370) && !(c >= 0x2000 && c < 0x2070) && c != 0xFEFF;
}

bool hasLetters(const ObjectRecord& text) {
    // The null test must come before the view is made, since that reads the text up to its final
    // zero.
    return text.textHeight != 0 && text.text && std::ranges::any_of(std::u16string_view(text.text), isLetter);
}

bool isImage(Vector*, ObjectHandle object) { return Vectiq_GetObjectType(object) == VECTIQ_IMAGE; }
bool isSaved(Vector* vector, ObjectHandle object) { return !isImage(vector, object); }

// An object in the background's colour does not count, nor does a text of blanks only. This is
// stricter than `isSaved`, which accepts anything but an image.
bool isSavedVisibly(Vector* vector, ObjectHandle object) {
    return isSaved(vector, object) && withRecord(vector, object, [&](const ObjectRecord& record) {
               return record.pen.color != Vectiq_GetBackgroundColor(vector) &&
                      (record.type != VECTIQ_TEXT || hasLetters(record));
           });
}

bool isText(Vector* vector, ObjectHandle object) {
    return Vectiq_GetObjectType(object) == VECTIQ_TEXT && withRecord(vector, object, hasLetters);
}

// Without any font, no text has a length.
bool isTextWithLength(Vector* vector, ObjectHandle object) {
    // Both points are unset until the call succeeds, so its result has to be tested first.
    Point3 start, end;
    return Vectiq_GetTextExtent(vector, object, &start, &end, 0) == RASTIQ_SUCCESS &&
           (start.x != end.x || start.y != end.y);
}

// Whether nothing is lost when the output is replaced. What cannot be read may be anything, and a package may hold a
// model of which nothing is shown.
bool replacesNothing(const Options& options) {
    namespace fs = std::filesystem;
    std::error_code ignored;
    // A device, a missing file or an empty one has no drawing to lose.
    if (!fs::is_regular_file(options.output, ignored) || fs::is_empty(options.output, ignored)) return true;
    Options existing;
    existing.input = options.output;
    KeptDrawing drawing;
    try {
        const FileInfoRecord info = readDrawing(existing, {}, drawing);
        // Any file with pages is taken to hold a model. A DWFx file without a page count is
        // suspected only when it is the input itself; otherwise its objects decide.
        const bool mayHoldModel = info.pageCount > 0 || (info.format == FLT_FORMAT_DWFX && replacesItself(options));
        return !mayHoldModel && !hasObject(drawing.pair->vector, [](Vector*, ObjectHandle) { return true; });
    } catch (const Failure&) {
        return false;
    }
}

// Neither a set is replaced by one of its sheets, nor any drawing by an empty one.
void checkReplacing(const Options& options, const FileInfoRecord& info, Vector* drawing) {
    // The filter may count pages and sheets differently, and the larger number decides. A single
    // sheet passes on to the next check.
    const int32_t count = std::max(info.pageCount, info.sheetCount);
    if (count > 1 && replacesItself(options)) {
        throw Failure(options.output, "has " + std::to_string(count) +
                                          " sheets or models and would be left with one; name another file");
    }
    // Beside a scan, what does not show is no reason to lose it.
    if (!hasObject(drawing, hasObject(drawing, isImage) ? isSavedVisibly : isSaved) && !replacesNothing(options))
        throw Failure(options.output, "would be replaced by an empty drawing; images and models are not saved");
}

void warnOfPicture(const Options& options, Vector* drawing, bool isBlank) {
    const std::string page = "warning: page " + std::to_string(options.page) + " of " + options.input;
    // The missing font comes first: a page of nothing but texts is then blank as well, and "is
    // empty" would be misleading.
    if (hasObject(drawing, isText) && !hasObject(drawing, isTextWithLength)) {
        tell(page + " is painted without its texts: no font is installed");
    } else if (isBlank) {
        tell(page + " is empty");
    }
}

// A value from a file must neither break the list's lines nor steer the terminal.
std::string printable(std::u16string_view value) {
    std::u16string text(value);
    // Each control character becomes one blank, so a value "A", line feed, "B" is listed as "A B"
    // on a single line.
    std::ranges::replace_if(
        text, [](char16_t c) { return c < 0x20 || (c >= 0x7F && c < 0xA0); }, u' ');
    return unicode::to_utf8(text);
}

}  // namespace

void printInfo(const Options& options) {
    KeptDrawing drawing;
    const FileInfoRecord info = readDrawing(options, sizeAskedFor(options), drawing);
    std::printf("format: 0x%x\nkind: %s\n", info.format, kindOf(options.input, info));
    std::printf("width: %d\nheight: %d\nbits: %d\nbytes: %" PRIu64 "\n", info.width, info.height, info.bitsPerPixel,
                info.imageBytes);
    std::printf("minimum: %.12g %.12g\nmaximum: %.12g %.12g\nunits: %d\nunit: %s\n", info.minimum.x, info.minimum.y,
                info.maximum.x, info.maximum.y, info.units, unitOf(info));
    if (info.pageCount > 0) std::printf("page: %d\npages: %d\n", info.page, info.pageCount);
}

void render(const Options& options) {
    // ".png" is in the list of pictures and so needs its exception. A name with an unknown ending
    // or none, such as /dev/stdout, is accepted.
    if (formatOf(options.output) != 0 || (isNamedLikePicture(options.output) && endingOf(options.output) != ".png")) {
        throw Failure(options.output, "pictures are written as PNG only; end the name with .png");
    }
    if (replacesItself(options)) throw Failure(options.output, "is the drawing itself; name another file");
    const bool fitted = options.fitMode != FLT_FIT_NONE;
    KeptDrawing drawing;
    // With a fit mode the filter works out the size, and its answer is painted. Without one the
    // drawing is read for the readable box, and the asked size only applies to the painting: 4000
    // by 100 is read at 1600 by 1600 and painted at 4000 by 100. If no size is given, the size
    // found for the box is painted.
    const FileInfoRecord info = readDrawing(options, fitted ? sizeAskedFor(options) : kReadableSize, drawing);
    const Size size = options.size && !fitted ? *options.size : Size{info.width, info.height};

    // Made only after the reading has succeeded, so a bad input leaves the output alone. If
    // `paint` throws, `commit` is skipped and the temporary file is removed.
    Destination destination(options.output);
    Picture picture{PngWriter(destination.path()), BlankWatch(Vectiq_GetBackgroundColor(drawing.pair->vector))};
    paint(options, size, drawing, picture);
    destination.commit();
    warnOfPicture(options, drawing.pair->vector, picture.watch.isBlank());
}

void printProperties(const Options& options) {
    const std::u16string name = unicode::from_utf8(options.input);
    std::vector<MetadataItem> items;
    MetadataItemList list{&items, nullptr};
    // The filter calls this with the number of items before it fills them. `resize` may move the
    // storage, so the list's pointer is set afterwards. The lambda captures nothing, as it must
    // become a plain function pointer, and finds the vector through `user`.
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
    // Tested before the format, so that "plan.pdf" is pointed to the other command instead of
    // being told about endings.
    if (isNamedLikePicture(options.output))
        throw Failure(options.output, "convert saves drawings; render paints pictures");
    // No ending means DWF, but an unknown one gives 0 and is refused: "plan" is saved, "plan.bak"
    // is not.
    const int32_t format = endingOf(options.output).empty() ? FLT_FORMAT_DWF : formatOf(options.output);
    if (format == 0)
        throw Failure(options.output, "drawings are saved as DWF or DWFx; end the name with .dwf or .dwfx");
    KeptDrawing drawing;
    const FileInfoRecord info = readDrawing(options, sizeAskedFor(options), drawing);
    Vector* const vector = drawing.pair->vector;
    // Has to run before the vector may be emptied below, because it looks for images and visible
    // objects in it, and before anything takes the output's place.
    checkReplacing(options, info, vector);
    const bool showsNothing = !hasObject(vector, isSavedVisibly);
    // What lies on a scan and does not show without it is not saved either, or the next run would refuse to replace it.
    if (showsNothing && hasObject(vector, isImage)) Vectiq_EmptyVector(vector);

    Destination destination(options.output);
    const std::u16string output = unicode::from_utf8(destination.path());
    // The format is passed on its own, since the temporary file's name does not carry the ending
    // that the user chose.
    SaveRequest save{output.c_str(), format, FLT_DATA_VECTOR, vector};
    checkWriting(options, fltSave(&save));
    destination.commit();
    if (showsNothing) {
        tell("warning: " + options.output + " shows nothing; images and models are not saved");
    }
}

}  // namespace dwfhost
