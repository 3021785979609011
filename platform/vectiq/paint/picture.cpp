// The export that paints: it places the drawing in the bitmap and paints it there tile by tile.

#include "platform/rastiq/guarded.h"
#include "platform/vectiq/drawing.h"
#include "platform/vectiq/paint/painter.h"
#include "platform/vectiq/paint/pens.h"

using namespace vectiq;

namespace {

bool isEmpty(const PixelRect& rect) { return rect.right <= rect.left || rect.bottom <= rect.top; }

PixelRect overlap(const PixelRect& a, const PixelRect& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

// Into a picture of that size, in pixels.
View fit(const Box& box, Point size) {
    // Halves, because the whole width may be more than a double holds.
    const Point half = box.high * 0.5 - box.low * 0.5, room = (size - Point{1, 1}) * 0.5;
    const double scale = std::fmin(room.x / half.x, room.y / half.y);
    return {middle(box.low, box.high), size * 0.5, std::isfinite(scale) ? std::abs(scale) : 1};
}

View viewOf(const Vector& vector, Point size) {
    const Box extents = boxAround(std::array{flat(vector.minimum), flat(vector.maximum)});
    return fit(withWideLines(extents, *storeOf(&vector), 1 / fit(extents, size).scale), size);
}

// The picture has its top left corner at `picture` on the bitmap.
void paintTile(const Vector& vector, const View& view, Point picture, const PixelRect& tile, BitmapRecord& bitmap,
               int flags) {
    const VectiqDrawing::Settings& settings = *settingsOf(&vector);
    const int width = tile.right - tile.left, height = tile.bottom - tile.top;
    const double work = settings.paintLimit * std::max(1.0, width * height / limits::kPlainPicturePixels);
    // A pixel of an area also depends on those around it, and theirs on whether a thin or small area is cut there.
    constexpr int kBorder = 4;
    Canvas canvas(width + 2 * kBorder, height + 2 * kBorder, rastiq::toPixel(settings.background),
                  int64_t(std::min(work, 0x1p62)));
    Painter painter(canvas, Point{double(tile.left - kBorder), double(tile.top - kBorder)} - picture, view);
    if (flags & VECTIQ_PAINT_FOR_1_BIT) painter.paper = rastiq::toPixel(settings.background);
    painter.paint(*storeOf(&vector));
    for (int y = 0; y < height; ++y) {
        Rastiq_WritePixels(&bitmap, bitmap.height - 1 - (tile.top + y), tile.left, width,
                           canvas.row(y + kBorder) + kBorder);
    }
}

}  // namespace

int Vectiq_PaintToDC(RastiqDC* dc, const Vector* vector, int flags) {
    if (!dc || !storeOf(vector)) return RASTIQ_BAD_ARGUMENT;
    if (const int result = Rastiq_BeginRowAccess(dc->bitmap, 0); result != RASTIQ_SUCCESS) return result;
    const PixelRect whole = {0, 0, dc->bitmap->width, dc->bitmap->height};
    const PixelRect target = isEmpty(vector->paintRect) ? whole : vector->paintRect;
    const PixelRect area = overlap(overlap(whole, target), settingsOf(vector)->viewRect.value_or(whole));
    const auto paint = [&] {
        if (isEmpty(area)) return RASTIQ_SUCCESS;
        const Point corner = {double(target.left), double(target.top)};
        const View view = viewOf(*vector, Point{double(target.right), double(target.bottom)} - corner);
        const Point picture = corner + settingsOf(vector)->viewOffset;
        const int width = std::min(area.right - area.left, limits::kTileSide);
        const int height = std::min(limits::kTilePixels / width, limits::kTileSide);
        for (int top = area.top; top < area.bottom; top += height) {
            for (int left = area.left; left < area.right; left += width) {
                paintTile(*vector, view, picture, overlap(area, {left, top, left + width, top + height}), *dc->bitmap,
                          flags);
            }
        }
        return RASTIQ_SUCCESS;
    };
    return Rastiq_EndRowAccess(dc->bitmap, 1, rastiq::guarded(paint));
}
