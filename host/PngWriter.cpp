/*
 * Turns rows that arrive one call at a time into a PNG file through libpng. The first row opens
 * the file, creates libpng's structures and writes the header; the last one ends the stream and
 * closes the file. Between calls the state lives in the writer, and its destructor releases
 * whatever an interrupted delivery left open.
 */
#include "host/PngWriter.h"

#include <zlib.h>

#include <utility>

namespace dwfhost {

// Works at any stage: libpng ignores null structures, and m_file is null again once the last row
// has closed it.
PngWriter::~PngWriter() {
    png_destroy_write_struct(&m_png, &m_info);
    if (m_file) std::fclose(m_file);
}

// The only row of a picture carries both flags and passes through opening, header and closing in
// one call.
int PngWriter::takeRow(void*, BitmapRecord* bitmap, const uint8_t* pixels, uint32_t flags, int32_t, int32_t,
                       void* user) {
    auto& writer = *static_cast<PngWriter*>(user);
    int result = flags & FLT_ROW_FIRST ? writer.open(*bitmap) : FLT_SUCCESS;
    if (result == FLT_SUCCESS) result = writer.write(*bitmap, pixels, flags);
    writer.m_failed = result != FLT_SUCCESS;
    return result;
}

// The wide row gets its memory here because resize may throw and owns memory, which must not mix
// with the jumps in write.
int PngWriter::open(const BitmapRecord& bitmap) {
    m_file = std::fopen(m_path.c_str(), "wb");
    if (!m_file) return FLT_OPEN_FAILED;
    if (bitmap.bitsPerPixel == 16) m_wideRow.resize(size_t{3} * bitmap.width);
    const auto jumpSilently = [](png_structp png, png_const_charp) { png_longjmp(png, 1); };
    m_png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, jumpSilently, nullptr);
    // Given a null m_png, libpng returns null here too, so the one check below covers both
    // structures.
    m_info = png_create_info_struct(m_png);
    return m_info ? FLT_SUCCESS : FLT_NO_MEMORY;
}

// libpng leaves by longjmp, so nothing from here down may have a destructor.
int PngWriter::write(const BitmapRecord& bitmap, const uint8_t* pixels, uint32_t flags) {
    // The jump target must be set anew in each call, as it dies with the frame that set it.
    if (setjmp(png_jmpbuf(m_png))) return FLT_WRITE_FAILED;
    if (flags & FLT_ROW_FIRST) writeHeader(bitmap);
    png_write_row(m_png, bitmap.bitsPerPixel == 16 ? widened(pixels) : pixels);
    if (!(flags & FLT_ROW_LAST)) return FLT_SUCCESS;
    png_write_end(m_png, nullptr);
    // Clearing m_file first keeps the destructor from closing it twice. fclose writes out the last
    // buffered bytes, so its result decides whether the file is whole.
    return std::fclose(std::exchange(m_file, nullptr)) == 0 ? FLT_SUCCESS : FLT_WRITE_FAILED;
}

void PngWriter::writeHeader(const BitmapRecord& bitmap) {
    const bool indexed = bitmap.bitsPerPixel <= 8;
    png_init_io(m_png, m_file);
    // Lifts libpng's default limit of a million pixels a side.
    png_set_user_limits(m_png, PNG_UINT_31_MAX, PNG_UINT_31_MAX);
    // With libpng's defaults, packing a drawing takes longer than painting it. Most of a row is like the one above,
    // so it is enough to look for runs in their difference.
    png_set_filter(m_png, PNG_FILTER_TYPE_BASE, PNG_FILTER_UP);
    png_set_compression_strategy(m_png, Z_RLE);
    png_set_IHDR(m_png, m_info, bitmap.width, bitmap.height, indexed ? bitmap.bitsPerPixel : 8,
                 indexed ? PNG_COLOR_TYPE_PALETTE : PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_BASE,
                 PNG_FILTER_TYPE_BASE);
    if (indexed) {
        png_color palette[PNG_MAX_PALETTE_LENGTH];
        for (int32_t i = 0; i < bitmap.paletteCount; ++i) {
            const RastiqColor color = bitmap.palette[i];
            // Red is the lowest byte of a colour: 0x0080FF becomes 255, 128, 0.
            palette[i] = {png_byte(color), png_byte(color >> 8), png_byte(color >> 16)};
        }
        png_set_PLTE(m_png, m_info, palette, bitmap.paletteCount);
    }
    png_write_info(m_png, m_info);
    // Rows come with blue first. These settings apply to the rows after the header; with 32 bits,
    // the filler setting makes libpng drop each fourth byte.
    if (!indexed) png_set_bgr(m_png);
    if (bitmap.bitsPerPixel == 32) png_set_filler(m_png, 0, PNG_FILLER_AFTER);
}

// Spreads 5 bits per channel over 8, lowest bits first, which is the blue-first order of the other
// depths. 0x7C00 gives 0, 0, 255, and a channel of 16 gives 131. The result is valid until the
// next call.
const uint8_t* PngWriter::widened(const uint8_t* pixels16) {
    for (auto out = m_wideRow.begin(); out != m_wideRow.end(); pixels16 += 2) {
        const unsigned pixel = pixels16[0] | pixels16[1] << 8;
        for (const int shift : {0, 5, 10}) *out++ = (pixel >> shift & 31) * 255 / 31;
    }
    return m_wideRow.data();
}

}  // namespace dwfhost
