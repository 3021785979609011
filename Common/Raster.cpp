/*
 * Paints a vector into a bitmap and delivers that to the host row by row. `PaintVector` allocates
 * the picture, paints it in 24 bits, converts it to the depth that the host wants and writes
 * resolution and palette back to the request's bitmap. `DeliverRows` needs the finished picture,
 * so it comes second.
 */
#include "Common/Raster.h"

#include <algorithm>
#include <cmath>

#include "dwfcore/Truncate.h"

namespace dwffilter {
namespace {

constexpr int kPaintingBits = 24;
constexpr int kMostPaletteBits = 8;

// The view only clips, so a margin below 0 would hide a part of the picture.
int32_t ViewMargin(double extent, int32_t side) {
    // A fifth of the extent, rounded up: 101 gives 21. The upper bound keeps `side` plus the
    // margin within 32 bits.
    return std::clamp(DWFCore::trunc_i32(std::ceil(0.2 * extent)), 0, INT32_MAX - side);
}

void SetPaintViewRect(Vector* vector, int32_t width, int32_t height) {
    const int32_t x = ViewMargin(vector->maximum.x - vector->minimum.x, width);
    const int32_t y = ViewMargin(vector->maximum.y - vector->minimum.y, height);
    const PixelRect view{-x, -y, width + x, height + y};
    Vectiq_SetViewRect(vector, &view);
}

int Paint(Vector* vector, Bitmap& picture, int flags) {
    const std::unique_ptr<RastiqDC, void (*)(RastiqDC*)> dc(Rastiq_CreateBitmapDC(&picture), Rastiq_DeleteBitmapDC);
    if (!dc) return FLT_NO_MEMORY;
    Rastiq_FillBitmap(&picture, 0);
    Vectiq_ResetView(vector, 0);
    vector->paintRect = {0, 0, picture.width, picture.height};
    Vectiq_SetViewOffset(vector, 0, 0);
    SetPaintViewRect(vector, picture.width, picture.height);
    return Vectiq_PaintToDC(dc.get(), vector, flags);
}

}  // namespace

int PaintVector(const LoadRequest& request, Vector* vector, Bitmap& picture) {
    BitmapRecord& wanted = *request.bitmap;
    FLT_TRY(Rastiq_InitBitmap(&picture, sizeof(BitmapRecord), request.width, request.height, kPaintingBits));
    picture.hostWord = wanted.hostWord;
    FLT_TRY(Rastiq_AllocBitmapData(&picture, 1));
    if (request.paintOption == 1) vector->paintFlag = 1;
    // Even a picture that ends up with 1 bit is painted in 24, so the painter is told of it by a
    // flag.
    FLT_TRY(Paint(vector, picture, wanted.bitsPerPixel == 1 ? VECTIQ_PAINT_FOR_1_BIT : 0));

    wanted.xResolution = request.pageOptions->xResolution;
    wanted.yResolution = request.pageOptions->yResolution;
    if (wanted.bitsPerPixel != picture.bitsPerPixel) {
        FLT_TRY(Rastiq_ConvertBitmap(&picture, &picture, sizeof(BitmapRecord), wanted.bitsPerPixel,
                                     RASTIQ_PALETTE_OPTIMAL));
    }
    // Has to follow the conversion, which makes the palette. Deeper pictures have none to hand
    // over.
    if (wanted.bitsPerPixel <= kMostPaletteBits)
        Rastiq_SetBitmapPalette(&wanted, picture.paletteCount, picture.palette);
    return FLT_SUCCESS;
}

int DeliverRows(const LoadRequest& request, Bitmap& picture) {
    const auto pixels = Allocate<uint8_t[]>(picture.bytesPerLine);
    FLT_TRY(Rastiq_BeginRowAccess(&picture, 0));
    int result = FLT_SUCCESS;
    const int32_t last = picture.height - 1;
    for (int32_t row = 0; row <= last && result == FLT_SUCCESS; ++row) {
        // The bitmap is read from its other end: of three rows, the host's row 0 is the bitmap's
        // row 2.
        Rastiq_GetBitmapRow(&picture, pixels.get(), last - row, picture.bytesPerLine);
        // A picture of one row gets both marks, the first and the last.
        const uint32_t flags = FLT_ROW_WHOLE | (row == 0 ? FLT_ROW_FIRST : 0) | (row == last ? FLT_ROW_LAST : 0);
        result = request.rowCallback(request.hostPointer, request.bitmap, pixels.get(), flags, row, 1, request.user);
    }
    // A callback that fails only ends the loop, so the row access is closed in that case too.
    return Rastiq_EndRowAccess(&picture, 1, result);
}

}  // namespace dwffilter
