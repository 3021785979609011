/*
 * Creates, fills, converts, reads and writes bitmaps of 1 to 32 bits a pixel. Up to 8 bits a pixel
 * is an index into the record's palette, beyond that a colour. Access to pixels goes through
 * hasPixels or holds first, then through unpack and pack, which translate between the stored form
 * and a common Pixel. A record is initialised, then given its data, and the data has to be freed
 * through it.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>
#include <span>
#include <vector>

#include "platform/rastiq/block.h"
#include "platform/rastiq/guarded.h"
#include "platform/rastiq/limits.h"
#include "platform/rastiq/palette.h"
#include "platform/rastiq/pixel.h"
#include "platform/rastiq/rastiq.h"

using namespace rastiq;

namespace {

// Lines are padded to whole 32-bit words: 5 pixels of 24 bits are 120 bits, which take 4 words or
// 16 bytes. The 64-bit arithmetic keeps a huge width from overflowing before it is checked.
int64_t lineLength(const BitmapRecord& bitmap) { return (int64_t{bitmap.bitsPerPixel} * bitmap.width + 31) / 32 * 4; }

// Tells a shape that makes no sense from one that is merely too large, which counts as lack of
// memory.
int checkShape(const BitmapRecord& bitmap) {
    constexpr int kDepths[] = {1, 4, 8, 16, 24, 32};
    if (bitmap.width < 1 || bitmap.height < 1 || !std::ranges::count(kDepths, bitmap.bitsPerPixel)) {
        return RASTIQ_BAD_ARGUMENT;
    }
    return int64_t{bitmap.width} * bitmap.height > limits::kBitmapPixels ? RASTIQ_NO_MEMORY : RASTIQ_SUCCESS;
}

// Insisting on the exact line length matters because rowOf and the fill compute offsets from
// bytesPerLine, a field that callers can change.
bool hasPixels(const BitmapRecord* bitmap) {
    return bitmap && bitmap->data && checkShape(*bitmap) == RASTIQ_SUCCESS &&
           bitmap->bytesPerLine == lineLength(*bitmap);
}

// Comparing count with what is left of the row avoids the overflow that column + count could have.
// A column past the end leaves a negative rest, which no count satisfies.
bool holds(const BitmapRecord* bitmap, int row, int column, int count) {
    return hasPixels(bitmap) && row >= 0 && row < bitmap->height && column >= 0 && count >= 0 &&
           count <= bitmap->width - column;
}

uint8_t* rowOf(const BitmapRecord& bitmap, int row) { return bitmap.data + size_t(row) * bitmap.bytesPerLine; }

// Where a pixel of at most 8 bits lies in its row.
struct IndexPlace {
    // The leftmost pixel sits in the highest bits. With 4 bits, column 2 is byte 1, shift 4, mask
    // 0xF0; with 1 bit, column 10 is byte 1, shift 5, mask 0x20.
    IndexPlace(size_t column, int bits)
        : byte(column * bits / 8), shift(8 - bits - int(column * bits % 8)), mask(((1 << bits) - 1) << shift) {}

    int get(const uint8_t* row) const { return (row[byte] & mask) >> shift; }
    // Leaves the neighbours in the same byte alone and cuts an index that is too large to the bits
    // of its pixel.
    void set(uint8_t* row, int index) const { row[byte] = uint8_t((row[byte] & ~mask) | (index << shift & mask)); }

    // These are initialised in the order of declaration, and mask is computed from shift, so shift
    // must stay ahead of it.
    size_t byte;
    int shift;
    int mask;
};

// Every pixel read from 24 or 32 bits comes out opaque; the fourth byte of a 32-bit pixel is
// ignored. The caller has checked the range.
void unpack(const BitmapRecord& bitmap, int row, size_t column, std::span<Pixel> pixels) {
    const uint8_t* line = rowOf(bitmap, row);
    const int bits = bitmap.bitsPerPixel;
    if (bits <= 8) {
        for (Pixel& pixel : pixels) pixel = toPixel(bitmap.palette[IndexPlace(column++, bits).get(line)]);
        return;
    }
    const uint8_t* in = line + column * (bits / 8);
    for (Pixel& pixel : pixels) {
        pixel = bits == 16 ? fromRgb555(in[0] | in[1] << 8) : kOpaque | in[0] | in[1] << 8 | in[2] << 16;
        in += bits / 8;
    }
}

template <size_t Bytes, class Encode>
void packDirect(uint8_t* line, size_t column, std::span<const Pixel> pixels, Encode encode) {
    for (const Pixel pixel : pixels) {
        const uint32_t word = encode(pixel);
        // Copies only the first bytes of the word, which are its low ones on a little-endian
        // machine. Storing all four at 24 bits would spill into the next pixel.
        std::memcpy(line + column++ * Bytes, &word, Bytes);
    }
}

// indexOf is called only at 8 bits or fewer, so for deeper bitmaps it need not have a palette to
// search.
template <class IndexOf>
void pack(BitmapRecord& bitmap, int row, size_t column, std::span<const Pixel> pixels, IndexOf indexOf) {
    uint8_t* line = rowOf(bitmap, row);
    const auto opaque = [](Pixel pixel) { return pixel | kOpaque; };
    switch (bitmap.bitsPerPixel) {
        case 16: return packDirect<2>(line, column, pixels, toRgb555);
        case 24: return packDirect<3>(line, column, pixels, opaque);
        case 32: return packDirect<4>(line, column, pixels, opaque);
        default:
            for (const Pixel pixel : pixels) IndexPlace(column++, bitmap.bitsPerPixel).set(line, indexOf(pixel));
    }
}

// Calls visit(row, column, pixels) for the whole picture, in pieces that keep the buffer small whatever its width.
template <class Visit>
void forEachPiece(const BitmapRecord& bitmap, Visit visit) {
    constexpr int kPiece = 2048;
    Pixel buffer[kPiece];
    for (int row = 0; row < bitmap.height; ++row) {
        for (int column = 0; column < bitmap.width; column += kPiece) {
            // A row of 5000 pixels is visited in pieces of 2048, 2048 and 904.
            const std::span pixels(buffer, std::min(kPiece, bitmap.width - column));
            unpack(bitmap, row, column, pixels);
            visit(row, column, pixels);
        }
    }
}

// REQUIRES: `to` is set up with the size of `from` and has no data.
int convert(BitmapRecord& to, const BitmapRecord& from) {
    // A palette needs two passes over the source: one to count its colours and choose among them,
    // one to map each pixel to its index. Deeper targets skip the first.
    Quantizer quantizer;
    if (to.bitsPerPixel <= 8) {
        forEachPiece(from, [&](int, int, std::span<const Pixel> pixels) { quantizer.count(pixels); });
        std::vector<RastiqColor> palette = quantizer.choose(to.paletteCount);
        // The choice may yield fewer colours than there are entries; the rest become zero, so that
        // the whole palette is defined.
        palette.resize(to.paletteCount);
        std::ranges::copy(palette, to.palette);
    }
    // Allocated only after the palette is settled, so a failure while counting leaves no block
    // behind.
    if (const int result = Rastiq_AllocBitmapData(&to, 1); result != RASTIQ_SUCCESS) return result;
    forEachPiece(from, [&](int row, int column, std::span<const Pixel> pixels) {
        pack(to, row, column, pixels, [&](Pixel pixel) { return quantizer.indexOf(pixel); });
    });
    return RASTIQ_SUCCESS;
}

}  // namespace

// `size` is the caller's idea of the record's size, and a smaller one is refused before anything
// is written. Otherwise the record is cleared even if its shape is then refused, and any data
// pointer in it is lost without being freed.
int Rastiq_InitBitmap(BitmapRecord* bitmap, int size, int width, int height, int bitsPerPixel) {
    if (!bitmap || size < int{sizeof *bitmap}) return RASTIQ_BAD_ARGUMENT;
    *bitmap = {};
    bitmap->size = sizeof *bitmap;
    bitmap->width = width;
    bitmap->height = height;
    bitmap->bitsPerPixel = bitsPerPixel;
    if (const int result = checkShape(*bitmap); result != RASTIQ_SUCCESS) return result;
    bitmap->bytesPerLine = static_cast<int32_t>(lineLength(*bitmap));
    bitmap->paletteCount = bitsPerPixel <= 8 ? 1 << bitsPerPixel : 0;
    // A ramp from black to white: 4 bits give steps of 17, so entry 1 is 0x111111, and 1 bit gives
    // 0 and 0xFFFFFF. The count is at least 2 here, so the divisor is never zero.
    for (int i = 0; i < bitmap->paletteCount; ++i) bitmap->palette[i] = i * 255 / (bitmap->paletteCount - 1) * 0x010101;
    return RASTIQ_SUCCESS;
}

// Refuses a record that already has data, which would otherwise leak. The line length is computed
// afresh, whatever the record said.
int Rastiq_AllocBitmapData(BitmapRecord* bitmap, int) {
    if (!bitmap || bitmap->data) return RASTIQ_BAD_ARGUMENT;
    if (const int result = checkShape(*bitmap); result != RASTIQ_SUCCESS) return result;
    bitmap->bytesPerLine = static_cast<int32_t>(lineLength(*bitmap));
    bitmap->data = static_cast<uint8_t*>(allocateBlock(size_t(bitmap->height) * bitmap->bytesPerLine));
    // The new block has no defined contents. A failed allocation is harmless here, as the fill
    // checks for data itself.
    Rastiq_FillBitmap(bitmap, 0);
    return bitmap->data ? RASTIQ_SUCCESS : RASTIQ_NO_MEMORY;
}

void Rastiq_FreeBitmapData(BitmapRecord* bitmap) {
    if (!bitmap) return;
    std::free(bitmap->data);
    // Makes a second call harmless and lets the record be allocated again.
    bitmap->data = nullptr;
}

void Rastiq_FillBitmap(BitmapRecord* bitmap, int byte) {
    if (hasPixels(bitmap)) std::memset(bitmap->data, byte, size_t(bitmap->height) * bitmap->bytesPerLine);
}

void Rastiq_SetBitmapPalette(BitmapRecord* bitmap, int count, const RastiqColor* colors) {
    if (!bitmap || !colors) return;
    bitmap->paletteCount = std::clamp(count, 0, 256);
    // The colours may come from this very palette, hence memmove.
    std::memmove(bitmap->palette, colors, bitmap->paletteCount * sizeof *colors);
}

// Builds the result in a record of its own, so `to` may be `from` and stays untouched on failure.
// If the two differ, `to` is overwritten without being freed and must not own data.
int Rastiq_ConvertBitmap(BitmapRecord* to, const BitmapRecord* from, int size, int bitsPerPixel, int paletteMode) {
    if (!to || !hasPixels(from) || paletteMode != RASTIQ_PALETTE_OPTIMAL) return RASTIQ_BAD_ARGUMENT;
    BitmapRecord converted;
    int result = Rastiq_InitBitmap(&converted, size, from->width, from->height, bitsPerPixel);
    if (result == RASTIQ_SUCCESS) result = guarded([&] { return convert(converted, *from); });
    if (result != RASTIQ_SUCCESS) return result;
    // The initialisation cleared these fields, so they are carried over by hand.
    converted.hostWord = from->hostWord;
    converted.xResolution = from->xResolution;
    converted.yResolution = from->yResolution;
    // The old pixels may go only now, when nothing more is read from `from`.
    if (to == from) Rastiq_FreeBitmapData(to);
    *to = converted;
    return RASTIQ_SUCCESS;
}

int Rastiq_BeginRowAccess(BitmapRecord* bitmap, int) {
    return hasPixels(bitmap) ? RASTIQ_SUCCESS : RASTIQ_BAD_ARGUMENT;
}

// Copies the row as stored, without conversion. At most one line is copied, and a larger buffer
// keeps its remaining bytes.
int Rastiq_GetBitmapRow(const BitmapRecord* bitmap, void* buffer, int row, int bytes) {
    if (!holds(bitmap, row, 0, 0) || !buffer || bytes < 0) return RASTIQ_BAD_ARGUMENT;
    std::memcpy(buffer, rowOf(*bitmap, row), std::min(bytes, bitmap->bytesPerLine));
    return RASTIQ_SUCCESS;
}

int Rastiq_EndRowAccess(BitmapRecord*, int, int result) { return result; }

int Rastiq_ReadPixels(const BitmapRecord* bitmap, int row, int column, int count, uint32_t* pixels) {
    if (!holds(bitmap, row, column, count) || !pixels) return RASTIQ_BAD_ARGUMENT;
    unpack(*bitmap, row, column, std::span(pixels, count));
    return RASTIQ_SUCCESS;
}

int Rastiq_WritePixels(BitmapRecord* bitmap, int row, int column, int count, const uint32_t* pixels) {
    if (!holds(bitmap, row, column, count) || !pixels) return RASTIQ_BAD_ARGUMENT;
    // No more entries than the depth can address: at 4 bits 16, even if the palette claims 256. A
    // higher index would be cut to a wrong one when stored.
    const std::span palette(bitmap->palette,
                            std::clamp(bitmap->paletteCount, 0, 1 << std::min(bitmap->bitsPerPixel, 8)));
    // Neighbours are mostly alike, and a search costs a whole pass over the palette.
    Pixel last = 0;
    // Marks that nothing has been searched yet; otherwise a first pixel of 0 would match `last`
    // and take an index never looked up.
    int index = -1;
    pack(*bitmap, row, column, std::span(pixels, count), [&](Pixel pixel) {
        if (index < 0 || pixel != last) index = nearestIndex(palette, toColor(last = pixel));
        return index;
    });
    return RASTIQ_SUCCESS;
}

// Null stands both for a bitmap without valid pixels and for lack of memory.
RastiqDC* Rastiq_CreateBitmapDC(BitmapRecord* bitmap) {
    return hasPixels(bitmap) ? new (std::nothrow) RastiqDC{bitmap} : nullptr;
}

void Rastiq_DeleteBitmapDC(RastiqDC* dc) { delete dc; }
