#pragma once

// The raster kernel: memory, buffered files that a host can redirect, and bitmaps. A C interface; no exception
// leaves it, and a null argument is an error or ignored, never a crash.
//
// Functions that return a code give RASTIQ_SUCCESS or one of the negative codes below, unless their comment says
// otherwise. Different files and bitmaps may be used from different threads; the file routines are process-wide.

#include <stddef.h>
#include <stdint.h>
#ifndef __cplusplus
#include <uchar.h>
#endif

#define RASTIQ_API __attribute__((visibility("default")))

#ifdef __cplusplus
extern "C" {
#endif

// The codes of both kernels.
enum {
    RASTIQ_SUCCESS = 1,
    RASTIQ_NO_MEMORY = -1,  // also: more than the kernel is willing to allocate
    RASTIQ_WRITE_FAILED = -5,
    RASTIQ_BAD_ARGUMENT = -13,
    RASTIQ_OPEN_FAILED = -14,
};

// ---- Memory ----
// `line` and `file` are the caller's source position, there for a debugger or a tracking build to see.

// count x size zeroed bytes (a block of its own even for none), or null.
RASTIQ_API void* Rastiq_AllocMemory(size_t count, size_t size, int line, const char* file);
RASTIQ_API void* Rastiq_AllocBlock(size_t count, size_t size, int line, const char* file);
// The moved block; or null, and the old block stays valid. Added bytes are not zeroed.
RASTIQ_API void* Rastiq_ReallocMemory(void* block, size_t bytes, int line, const char* file);
RASTIQ_API void Rastiq_FreeMemory(void* block, int line, const char* file);
// The same for blocks that are handed to the host.
RASTIQ_API void* Rastiq_AllocHostMemory(size_t count, size_t size, int line, const char* file);
RASTIQ_API void Rastiq_FreeHostMemory(void* block, int line, const char* file);

// The ranges may overlap.
RASTIQ_API void Rastiq_CopyMemory(void* to, const void* from, size_t bytes);
RASTIQ_API void Rastiq_FillMemory(void* to, int byte, size_t bytes);
// 0 when equal, else the sign of the first difference. CompareText also stops at a zero byte.
RASTIQ_API int Rastiq_CompareBytes(const void* a, const void* b, size_t bytes);
RASTIQ_API int Rastiq_CompareText(const void* a, const void* b, size_t bytes);

// Notices of the caller's own deletes: the request before every delete, the other just before that of a non-null
// pointer. This kernel keeps no books, so they do nothing.
enum { RASTIQ_DELETE_OBJECT = 4, RASTIQ_DELETE_ARRAY = 5 };
RASTIQ_API void Rastiq_NoteDeleteRequest(int kind, const void* pointer, int line, const char* file);
RASTIQ_API void Rastiq_NoteDelete(int kind, const void* pointer, int line, const char* file);

// ---- Files ----
// Reads and writes are buffered, also over redirected routines, so single bytes and short seeks are cheap. A failed
// write may therefore show only in a later write, seek or close; once it has happened, all of these fail.

enum {
    RASTIQ_OPEN_READ = 0x8000,    // flags: an existing file (no folder, no pipe), for reading
    RASTIQ_OPEN_CREATE = 0x4302,  // flags: create or empty the file, for reading and writing; a pipe waits for a reader
    RASTIQ_MODE_READ = 0x100,     // the modes that go with them
    RASTIQ_MODE_WRITE = 0x80,
    RASTIQ_NO_FILE = -1,
    RASTIQ_SEEK_START = 0,
    RASTIQ_SEEK_CURRENT = 1,
    RASTIQ_SEEK_END = 2,
    RASTIQ_TEMP_NAME_LENGTH = 260,
};

// A handle above 0, or RASTIQ_NO_FILE. The file stays with the routines that were current when it was opened.
RASTIQ_API int Rastiq_OpenFile(const char16_t* name, int flags, int mode);
// The count read: less than asked only at the end of the file or after a failure. Never negative.
RASTIQ_API int Rastiq_ReadFile(int handle, void* buffer, int bytes);
// The count taken: less than asked after a failure. Never negative.
RASTIQ_API int Rastiq_WriteFile(int handle, const void* buffer, int bytes);
// 0 when it worked, else -1.
RASTIQ_API int Rastiq_SeekFile(int handle, int64_t offset, int origin);
// RASTIQ_WRITE_FAILED when not everything written has reached the file. The handle is gone either way.
RASTIQ_API int Rastiq_CloseFile(int handle);

// The ten slots that say how files are reached: five routines, and the pointer that each gets as `user`.
// A routine reports failure as -1; else open gives any other number, read and write the count, seek the new
// position and close 0.
typedef struct RastiqIoFunctions {
    int (*open)(const char16_t* name, int flags, int mode, void* user);
    int (*read)(int file, void* buffer, int bytes, void* user);
    int (*write)(int file, const void* buffer, int bytes, void* user);
    int64_t (*seek)(int file, int64_t offset, int origin, void* user);
    int (*close)(int file, void* user);
    void *openUser, *readUser, *writeUser, *seekUser, *closeUser;
} RastiqIoFunctions;

// The routines for plain files, in the order of the slots.
RASTIQ_API int Rastiq_DefaultFileIo1(const char16_t* name, int flags, int mode, void* user);
RASTIQ_API int Rastiq_DefaultFileIo2(int file, void* buffer, int bytes, void* user);
RASTIQ_API int Rastiq_DefaultFileIo3(int file, const void* buffer, int bytes, void* user);
RASTIQ_API int64_t Rastiq_DefaultFileIo4(int file, int64_t offset, int origin, void* user);
RASTIQ_API int Rastiq_DefaultFileIo5(int file, void* user);

// Swaps the current routines with the record's; a second call undoes the first. This is also how a host redirects.
// A null routine stands for the plain one.
RASTIQ_API void Rastiq_ExchangeIoFunctions(RastiqIoFunctions* functions);
// Not 0 while any current routine is not the plain one.
RASTIQ_API int Rastiq_IsIoRedirected(void);

// Creates an empty plain file that only this user can read, in $TMP, $TMPDIR or /tmp. The caller deletes it.
RASTIQ_API int Rastiq_MakeTempFileName(char16_t name[RASTIQ_TEMP_NAME_LENGTH], const char16_t* prefix);
// Reads `from` through the current routines and writes the plain file `to`. 1, or 0 on failure. `flags` is 0.
RASTIQ_API int Rastiq_CopyFile(const char16_t* from, const char16_t* to, int flags);
// The code to report for a failure: `code` itself.
RASTIQ_API int Rastiq_TranslateError(int code);

// ---- Bitmaps ----

// 0x00BBGGRR: red in the low byte.
typedef uint32_t RastiqColor;

// Row 0 is the BOTTOM line and stands first in `data`. A pixel of 1, 4 or 8 bits is an index into the palette, the
// leftmost in the highest bits of its byte; one of 16 bits is 0RRRRRGGGGGBBBBB, little-endian; one of 24 bits is the
// bytes blue, green, red; one of 32 bits has a fourth byte that is written as 255 and never read.
typedef struct BitmapRecord {
    int32_t size;  // of this record
    int32_t width;
    int32_t height;
    int32_t bitsPerPixel;
    int32_t bytesPerLine;  // a multiple of 4
    RastiqColor palette[256];
    int32_t paletteCount;
    int32_t hostWord;     // carried along, not looked at
    int32_t xResolution;  // dots per inch
    int32_t yResolution;
    uint8_t* data;  // null until Rastiq_AllocBitmapData
} BitmapRecord;

// Sets up a record without data, with a grey ramp as its palette where it needs one. `size` is sizeof(BitmapRecord).
// A side below 1 or an unknown depth is RASTIQ_BAD_ARGUMENT, more than 2^28 pixels RASTIQ_NO_MEMORY; the record is
// then still safe to free, and Rastiq_AllocBitmapData gives the same code.
RASTIQ_API int Rastiq_InitBitmap(BitmapRecord* bitmap, int size, int width, int height, int bitsPerPixel);
// Zeroed pixels. `flags` is 1. REQUIRES: the record has no data yet.
RASTIQ_API int Rastiq_AllocBitmapData(BitmapRecord* bitmap, int flags);
RASTIQ_API void Rastiq_FreeBitmapData(BitmapRecord* bitmap);
// Sets every byte of the data.
RASTIQ_API void Rastiq_FillBitmap(BitmapRecord* bitmap, int byte);
RASTIQ_API void Rastiq_SetBitmapPalette(BitmapRecord* bitmap, int count, const RastiqColor* colors);

// Makes `to` the picture `from` at another depth; on failure nothing changes. `to` is either `from` itself or a
// record without data. With 4 or 8 bits the palette is chosen for the picture; with 1 bit it is black and white, and
// whatever stands out from the commonest colour becomes ink. `paletteMode` is RASTIQ_PALETTE_OPTIMAL.
enum { RASTIQ_PALETTE_OPTIMAL = 2 };
RASTIQ_API int Rastiq_ConvertBitmap(BitmapRecord* to, const BitmapRecord* from, int size, int bitsPerPixel,
                                    int paletteMode);

// Rows in the bitmap's own format are fetched between Begin and End. `flags` is not looked at.
RASTIQ_API int Rastiq_BeginRowAccess(BitmapRecord* bitmap, int flags);
// Copies at most `bytes` bytes of a row.
RASTIQ_API int Rastiq_GetBitmapRow(const BitmapRecord* bitmap, void* buffer, int row, int bytes);
// Returns `result`, the outcome of the access so far.
RASTIQ_API int Rastiq_EndRowAccess(BitmapRecord* bitmap, int flags, int result);

// A part of a row as 32-bit pixels (0xFFRRGGBB), whatever the depth. Writing takes the nearest palette entries.
RASTIQ_API int Rastiq_ReadPixels(const BitmapRecord* bitmap, int row, int column, int count, uint32_t* pixels);
RASTIQ_API int Rastiq_WritePixels(BitmapRecord* bitmap, int row, int column, int count, const uint32_t* pixels);

// What the vector kernel paints into. The bitmap must outlive it.
typedef struct RastiqDC {
    BitmapRecord* bitmap;
} RastiqDC;

// Null for a bitmap without data.
RASTIQ_API RastiqDC* Rastiq_CreateBitmapDC(BitmapRecord* bitmap);
RASTIQ_API void Rastiq_DeleteBitmapDC(RastiqDC* dc);

// ---- Palettes ----

typedef struct RastiqPalette RastiqPalette;

// `count` (1 to 256) entries of red, green, blue and an unused byte. Null on failure.
RASTIQ_API RastiqPalette* Rastiq_CreatePalette(const uint8_t entries[][4], int count);
// The first entry with the least squared distance; 0 without a palette.
RASTIQ_API int Rastiq_NearestPaletteIndex(const RastiqPalette* palette, RastiqColor color);
RASTIQ_API void Rastiq_DeleteObject(RastiqPalette* palette);

#ifdef __cplusplus
}
#endif
