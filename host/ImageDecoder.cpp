#include "host/ImageDecoder.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <span>
#include <utility>

// These need <cstdio> before them.
#include <jerror.h>
#include <jpeglib.h>
#include <png.h>

#include "host/limits.h"

namespace dwfhost {
namespace {

using Bytes = std::span<const uint8_t>;

bool allocate(BitmapRecord& bitmap, uint32_t width, uint32_t height, Bytes data) {
    return uint64_t{width} * height <= std::min(limits::kImagePixels, limits::kPixelsPerByte * data.size()) &&
           Rastiq_InitBitmap(&bitmap, sizeof bitmap, width, height, 24) == RASTIQ_SUCCESS &&
           Rastiq_AllocBitmapData(&bitmap, 1) == RASTIQ_SUCCESS;
}

bool decodePng(Bytes data, BitmapRecord& bitmap) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    bool decoded = false;
    if (png_image_begin_read_from_memory(&image, data.data(), data.size()) &&
        allocate(bitmap, image.width, image.height, data)) {
        image.format = PNG_FORMAT_BGR;
        const png_color white{255, 255, 255};
        decoded = png_image_finish_read(&image, &white, bitmap.data, -bitmap.bytesPerLine, nullptr);
    }
    png_image_free(&image);
    return decoded;
}

void countScans(j_common_ptr decoder) {
    if (reinterpret_cast<j_decompress_ptr>(decoder)->input_scan_number > limits::kJpegScans)
        decoder->err->error_exit(decoder);
}

struct JpegErrors : jpeg_error_mgr {
    JpegErrors() {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr decoder) { std::longjmp(static_cast<JpegErrors*>(decoder->err)->exit, 1); };
        // Left alone, libjpeg would make up the rest of a picture that is cut short.
        emit_message = [](j_common_ptr decoder, int) {
            if (decoder->err->msg_code == JWRN_JPEG_EOF) decoder->err->error_exit(decoder);
        };
    }

    std::jmp_buf exit;
    jpeg_progress_mgr progress{countScans, 0, 0, 0, 0};
};

// libjpeg leaves by longjmp, so nothing here may have a destructor.
bool readJpeg(jpeg_decompress_struct& decoder, JpegErrors& errors, Bytes data, BitmapRecord& bitmap) {
    decoder.err = &errors;
    if (setjmp(errors.exit)) return false;
    jpeg_create_decompress(&decoder);
    decoder.mem->max_memory_to_use = limits::kJpegMemory;
    decoder.progress = &errors.progress;
    jpeg_mem_src(&decoder, data.data(), data.size());
    jpeg_read_header(&decoder, TRUE);
    if (!allocate(bitmap, decoder.image_width, decoder.image_height, data)) return false;
    decoder.out_color_space = JCS_EXT_BGR;
    jpeg_start_decompress(&decoder);
    for (size_t row = bitmap.height; row-- > 0;) {
        JSAMPROW pixels = bitmap.data + row * bitmap.bytesPerLine;
        jpeg_read_scanlines(&decoder, &pixels, 1);
    }
    return true;
}

bool decodeJpeg(Bytes data, BitmapRecord& bitmap) {
    jpeg_decompress_struct decoder{};
    JpegErrors errors;
    const bool decoded = readJpeg(decoder, errors, data, bitmap);
    jpeg_destroy_decompress(&decoder);
    return decoded;
}

}  // namespace

int decodeImage(const void* data, BitmapRecord* bitmap, int, int, int, int bytes, int, int) {
    const Bytes image(static_cast<const uint8_t*>(data), data ? std::max(bytes, 0) : 0);
    if (decodePng(image, *bitmap) || (!bitmap->data && decodeJpeg(image, *bitmap))) return FLT_SUCCESS;
    Rastiq_FreeBitmapData(bitmap);
    static bool warned = false;
    if (!std::exchange(warned, true))
        std::fputs("warning: an image is left out: it is no JPEG or PNG that can be read\n", stderr);
    return FLT_SUCCESS;
}

}  // namespace dwfhost
