#include "host/BlankWatch.h"

#include <algorithm>

#include "platform/rastiq/pixel.h"

namespace dwfhost {
namespace {

// The kernel knows what becomes of a colour at each depth.
std::vector<uint8_t> rowOf(RastiqColor color, const BitmapRecord& format) {
    BitmapRecord row;
    Rastiq_InitBitmap(&row, sizeof row, format.width, 1, format.bitsPerPixel);
    Rastiq_SetBitmapPalette(&row, format.paletteCount, format.palette);
    std::vector<uint8_t> bytes(row.bytesPerLine);
    row.data = bytes.data();
    Rastiq_WritePixels(&row, 0, 0, row.width, std::vector(row.width, rastiq::toPixel(color)).data());
    return bytes;
}

}  // namespace

void BlankWatch::look(const BitmapRecord& bitmap, const uint8_t* pixels) {
    if (m_blankRow.empty()) {
        m_blankRow = rowOf(m_background, bitmap);
        // A palette of more than black and white is made for the picture, and begins with its commonest colour.
        if (bitmap.paletteCount > 2) m_isBlank = bitmap.palette[0] == m_background;
    }
    m_isBlank = m_isBlank && std::equal(m_blankRow.begin(), m_blankRow.end(), pixels);
}

}  // namespace dwfhost
