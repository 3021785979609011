#pragma once

// The DWF filter: five functions that identify, load, paint, describe and save drawings. A C interface.
//
// Zero a request, fill in what you need, and call. A pointer must be set unless its comment allows null. Texts are
// UTF-16 with a terminating zero; the name of a file to be read has at most 263 characters. Files are reached through
// the raster kernel, so a host may redirect them there. Make one call at a time: while one reads a package, the plain
// file routines are in force for the whole process. No exception leaves a call.
//
// To paint a page with one reading of the file:
//
//     fltInfo(&infoRequest);  with a zeroed FilterData, which receives the drawing
//     fltLoad(&loadRequest);  with the same FilterData, a bitmap record and a row callback
//     fltFreeData(filterData.pair, 0);

#include "platform/vectiq/vectiq.h"

#define DWFFILTER_API __attribute__((visibility("default")))

#ifdef __cplusplus
extern "C" {
#endif

// The results. Any other value comes unchanged from a kernel or from one of the host's own functions.
enum {
    FLT_SUCCESS = 1,
    FLT_NO_MEMORY = -1,
    FLT_WRITE_FAILED = -5,
    FLT_READ_FAILED = -7,  // the drawing ends early or is damaged
    FLT_BAD_FORMAT = -9,   // not a drawing that can be read, or a kind of request that is not served
    FLT_MISSING_DATA = -13,
    FLT_OPEN_FAILED = -14,
    FLT_CREATE_FAILED = -1490,  // of a DWFx package whose name has no folder
    FLT_NO_FONT = 10,           // a DWFx package embeds fonts, and none is installed
};

enum {
    FLT_FORMAT_DWF = 0x91,    // classic files, bare W2D streams and DWF 6 packages
    FLT_FORMAT_DWFX = 0x178,  // all its sheets are drawn onto one page
};

// Decodes an embedded picture of `bytes` bytes into `bitmap`: Rastiq_InitBitmap with `recordSize` and `bitsPerPixel`,
// then Rastiq_AllocBitmapData. The filter frees the data. A bitmap left without data shows nothing; any result but
// FLT_SUCCESS ends the reading of the page. `order` is 1 (blue, green, red), and the last two arguments are 0.
typedef int (*ImageDecodeFunction)(const void* data, BitmapRecord* bitmap, int recordSize, int bitsPerPixel, int order,
                                   int bytes, int reserved1, int reserved2);

typedef struct PageOptions {
    int32_t xResolution;  // only handed on, to the FileInfoRecord and to the host's bitmap record
    int32_t yResolution;
    int32_t page;  // from 1; a number outside the package stands for its first or last page
} PageOptions;

typedef struct VectorPair {
    Vector* vector;
    int32_t owned;  // 1: the filter made the vector, and frees it with the pair
} VectorPair;

// Carries a drawing from fltInfo to fltLoad.
typedef struct FilterData {
    VectorPair* pair;
} FilterData;

// ---- Information ----

// From this size on, a FileInfoRecord is extended. Its own size is above it.
enum { FLT_EXTENDED_INFO_SIZE = 0x8E4 };

typedef struct FileInfoRecord {
    uint32_t size;  // set by the host: sizeof(FileInfoRecord), or 0 for the basic fields alone
    int32_t format;
    int32_t width;  // pixels
    int32_t height;
    int32_t bitsPerPixel;
    uint64_t imageBytes;   // with each line padded to a multiple of 4
    int32_t hostFlags[2];  // 1 and 1
    int32_t page;          // these two are written for DWF 6 packages only
    int32_t pageCount;
    int32_t xResolution;
    int32_t yResolution;
    // Written only into an extended record:
    int32_t vectorFlags[2];  // 1 and 0x40
    Point3 minimum;          // the extents of the drawing on its paper
    Point3 maximum;
    int32_t units;       // of the paper: 0 inches, 5 millimetres, 11 others
    int32_t sheetCount;  // of a package, with its models. Those of a DWFx all lie on its one page
    uint8_t reserved[2144];
} FileInfoRecord;

enum {
    FLT_FIT_BOX = VECTIQ_FIT_BOX,  // the largest size of the drawing's proportions within the one asked for
    FLT_FIT_NONE = 1,              // the size as asked for
    FLT_FIT_WIDTH = VECTIQ_FIT_WIDTH,
    FLT_FIT_HEIGHT = VECTIQ_FIT_HEIGHT,
};

typedef struct SizeOptions {
    int32_t width;   // 0 or less: 640
    int32_t height;  // 0 or less: 480
    int32_t fitMode;
} SizeOptions;

typedef struct InfoRequest {
    const char16_t* fileName;
    FileInfoRecord* info;
    FilterData* filterData;           // may be null. On success it gets a new pair, or its pair gets the drawing.
    PageOptions* pageOptions;         // the page that was taken is written back
    SizeOptions basic;                // used unless `info` is extended
    Vector* vector;                   // may be null. A vector of the host, set up, to read the drawing into.
    ImageDecodeFunction decodeImage;  // null passes embedded pictures over
    // Used when `info` is extended:
    SizeOptions extended;
    int32_t bitsPerPixel;  // 0 or less: 24
    int32_t hasBackground;
    RastiqColor background;  // replaces the drawing's own
} InfoRequest;

// Reads one page and fills the record. While the record's width or height is below 2 at the end, the result is
// FLT_BAD_FORMAT; so that is the result of every drawing that fails to load, unless the host has preset both.
DWFFILTER_API int32_t fltInfo(InfoRequest* request);

// Frees a pair that fltInfo has handed out, unless it is null or `flags` is not 0.
DWFFILTER_API int32_t fltFreeData(VectorPair* pair, int32_t flags);

// ---- Loading and painting ----

enum { FLT_ROW_WHOLE = 3, FLT_ROW_FIRST = 4, FLT_ROW_LAST = 8 };

// Gets one row at a time (`rowCount` is 1), row 0 being the top one, in the format that BitmapRecord describes.
// Any result but FLT_SUCCESS ends the delivery and is the result of fltLoad.
typedef int (*RowCallback)(void* hostPointer, BitmapRecord* bitmap, const uint8_t* pixels, uint32_t flags, int32_t row,
                           int32_t rowCount, void* user);

enum {
    FLT_LOAD_INTO_FILTER = 0,  // into a vector that lasts for the call
    FLT_LOAD_INTO_VECTOR = 1,  // into the request's vector, in place of what it holds
};

typedef struct LoadRequest {
    const char16_t* fileName;
    // Null paints nothing. It needs no data, only its bits per pixel; it gets resolution and palette before any row.
    BitmapRecord* bitmap;
    RowCallback rowCallback;  // needed with a bitmap
    void* user;               // may be null
    int32_t width;            // of the picture; the drawing is centred in it
    int32_t height;
    void* hostPointer;  // may be null
    // May be null. When it holds a pair, the file is not read: FLT_LOAD_INTO_FILTER paints the pair's vector, with the
    // background that it has, and FLT_LOAD_INTO_VECTOR does nothing.
    FilterData* filterData;
    int32_t paintOption;  // 1 sets the vector's paint flag
    Vector* vector;       // set up by the host; needed for FLT_LOAD_INTO_VECTOR
    int32_t mode;
    PageOptions* pageOptions;
    ImageDecodeFunction decodeImage;  // null passes embedded pictures over
    int32_t hasBackground;
    RastiqColor background;
} LoadRequest;

// A drawing that breaks off after its first line or filled polygon still loads, with what was read of it.
// A page may take 400 MB and hold 4 million characters or a million curves, and more in step with the size of its
// file; beyond that it is refused with FLT_NO_MEMORY. Images beyond 64 million pixels in all, likewise growing, are
// passed over. Painting, too, ends with FLT_NO_MEMORY after the work of covering the picture some 13,000 times, and as
// much again for each megabyte of the file.
DWFFILTER_API int32_t fltLoad(LoadRequest* request);

// ---- Saving ----

enum { FLT_DATA_VECTOR = 1 };

typedef struct SaveRequest {
    const char16_t* fileName;
    int32_t format;    // with a code that is not one of the two, nothing is written and the call succeeds
    int32_t dataKind;  // FLT_DATA_VECTOR
    const Vector* vector;
} SaveRequest;

// Writes a classic DWF file on a grid of 32,000 steps, or a DWFx package of one sheet on a grid of 6,528 or 8,448.
// Both have the nearest of 256 fixed colours (in a DWFx, all that has the background's colour keeps it), and neither
// images nor links. Frames, markers, hatches, the fills of paths of several figures, `textWidth` and `strikeOut` are
// lost as well, and so is VECTIQ_FILL_WINDING: a star gets a hole. The objects of a hidden layer are written as
// invisible ones, which fltLoad passes over. The file is written in place, so a failure leaves it incomplete.
DWFFILTER_API int32_t fltSave(SaveRequest* request);

// ---- Document properties ----

enum { FLT_METADATA_TEXT_LENGTH = 128 };

// The names, in their order: author, create_date, modified_date, keywords, last_saved_by, revision_number, subject,
// title. Dates read like "03/15/2006 02:05:09 PM", by the clock of whoever wrote the file. Longer values are cut.
typedef struct MetadataItem {
    char16_t name[FLT_METADATA_TEXT_LENGTH];
    char16_t value[FLT_METADATA_TEXT_LENGTH];
} MetadataItem;

typedef struct MetadataItemList {
    void* user;  // the host's
    MetadataItem* items;
} MetadataItemList;

// Points `list->items` at room for `count` items. Any result but FLT_SUCCESS is the result of the call.
typedef int (*ItemListFunction)(MetadataItemList* list, int32_t count);

typedef struct MetadataRequest {
    const char16_t* fileName;
    MetadataItemList* list;
    ItemListFunction makeRoom;  // not called for a file without properties
} MetadataRequest;

// Writes an item for each property that the file has. Those of a DWF 6 package are its first page's.
DWFFILTER_API int32_t fltReadFileMetaDataItems(MetadataRequest* request);

#ifdef __cplusplus
}
#endif
