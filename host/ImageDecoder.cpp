#include "host/ImageDecoder.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <filesystem>
#include <span>
#include <string_view>
#include <utility>

// These need <cstdio> before them.
#include <jerror.h>
#include <jpeglib.h>
#include <png.h>
#include <zlib.h>

#include "Common/limits.h"
#include "host/limits.h"

namespace dwfhost {
namespace {

using Bytes = std::span<const uint8_t>;

// Of all the images of the file.
uint64_t pixelsLeft = 0;

struct Image {
    // Makes the bitmap, unless the header promises more than the data can hold or the file may have. A damaged PNG asks
    // for it twice.
    bool allocate(uint64_t width, uint64_t height) {
        const uint64_t pixels = width * height;
        if (bitmap.data || pixels > limits::kPixelsPerByte * data.size()) return false;
        isTooLarge = pixels > pixelsLeft ||
                     Rastiq_InitBitmap(&bitmap, sizeof bitmap, width, height, 24) != FLT_SUCCESS ||
                     Rastiq_AllocBitmapData(&bitmap, 1) != FLT_SUCCESS;
        if (!isTooLarge) pixelsLeft -= pixels;
        return !isTooLarge;
    }

    // Bitmaps begin with their lowest row.
    uint8_t* row(size_t fromTop) const { return bitmap.data + (bitmap.height - 1 - fromTop) * bitmap.bytesPerLine; }

    const Bytes data;
    BitmapRecord& bitmap;
    bool isTooLarge = false;
};

// ---- PNG ----

Image& imageOf(png_structp png) { return *static_cast<Image*>(png_get_progressive_ptr(png)); }

// Comes before the first row, and asks for 8 bits of sRGB over white.
void beginPng(png_structp png, png_infop info) {
    if (!imageOf(png).allocate(png_get_image_width(png, info), png_get_image_height(png, info))) png_error(png, "");
    png_set_expand(png);
    png_set_gray_to_rgb(png);
    png_set_scale_16(png);
    png_set_alpha_mode(png, PNG_ALPHA_PNG, PNG_DEFAULT_sRGB);
    const png_color_16 white{0, 255, 255, 255, 255};
    png_set_background(png, &white, PNG_BACKGROUND_GAMMA_SCREEN, 0, 0);
    png_set_bgr(png);
    png_set_interlace_handling(png);
    png_start_read_image(png);
}

void takePngRow(png_structp png, png_bytep pixels, png_uint_32 row, int) {
    png_progressive_combine_row(png, imageOf(png).row(row), pixels);
}

bool isWhole(png_structp png) {
    const BitmapRecord& bitmap = imageOf(png).bitmap;
    return png_get_current_pass_number(png) == PNG_INTERLACE_ADAM7_PASSES ||
           (bitmap.data && png_get_current_row_number(png) == png_uint_32(bitmap.height));
}

// Texts and colour profiles can each inflate to megabytes. Of the profiles only sRGB's own, a small one, has a say.
bool bearsOnPixels(std::string_view chunk) {
    const std::string_view kind = chunk.substr(4, 4);
    if (kind != "iCCP") return kind != "zTXt" && kind != "iTXt";
    const std::string_view profile = chunk.substr(std::min(chunk.find('\0', 8) + 2, chunk.size()));
    uint8_t length[4] = {};
    uLongf count = sizeof length;
    uncompress(length, &count, reinterpret_cast<const Bytef*>(profile.data()), profile.size());
    return png_get_uint_32(length) <= limits::kProfileBytes;
}

// libpng leaves by longjmp, so nothing here may have a destructor. Its progressive reader is the one that inflates no
// more than the pixels, however long the data goes on.
bool readPng(png_structp png, png_infop info, Image& image) {
    constexpr size_t kSignature = 8, kChunkFrame = 12;
    if (setjmp(png_jmpbuf(png))) return false;
    png_set_progressive_read_fn(png, &image, beginPng, takePngRow, nullptr);
    const auto process = [&](Bytes part) {
        png_process_data(png, info, const_cast<png_bytep>(part.data()), part.size());
    };
    if (image.data.size() < kSignature) return false;
    process(image.data.first(kSignature));
    Bytes rest = image.data.subspan(kSignature);
    while (rest.size() >= kChunkFrame && !isWhole(png)) {
        const Bytes chunk = rest.first(std::min(rest.size(), png_get_uint_32(rest.data()) + kChunkFrame));
        if (bearsOnPixels({reinterpret_cast<const char*>(chunk.data()), chunk.size()})) process(chunk);
        rest = rest.subspan(chunk.size());
    }
    return isWhole(png);
}

bool decodePng(Image& image) {
    const auto jumpSilently = [](png_structp png, png_const_charp) { png_longjmp(png, 1); };
    const auto ignore = [](png_structp, png_const_charp) {};
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, jumpSilently, ignore);
    png_infop info = png_create_info_struct(png);
    const bool decoded = info && readPng(png, info, image);
    png_destroy_read_struct(&png, &info, nullptr);
    return decoded;
}

// ---- JPEG ----

void countScans(j_common_ptr decoder) {
    if (reinterpret_cast<j_decompress_ptr>(decoder)->input_scan_number > limits::kJpegScans)
        decoder->err->error_exit(decoder);
}

struct JpegErrors : jpeg_error_mgr {
    JpegErrors() {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr decoder) { std::longjmp(static_cast<JpegErrors*>(decoder->err)->exit, 1); };
        // Left alone, libjpeg would make up the rest of a picture that is cut short. It reads ahead, so the end of the
        // data says nothing yet: an end marker takes its place, and the picture is damaged if that comes too early.
        emit_message = [](j_common_ptr decoder, int) {
            auto& errors = static_cast<JpegErrors&>(*decoder->err);
            errors.isAtEnd |= errors.msg_code == JWRN_JPEG_EOF;
            if (errors.isAtEnd && errors.msg_code == JWRN_HIT_MARKER) errors.error_exit(decoder);
        };
    }

    std::jmp_buf exit;
    bool isAtEnd = false;
    jpeg_progress_mgr progress{countScans, 0, 0, 0, 0};
};

// Whether a progressive picture has got all its detail.
bool isRefined(const jpeg_decompress_struct& decoder) {
    if (!decoder.coef_bits) return true;
    const std::span missingBits(*decoder.coef_bits, DCTSIZE2 * decoder.num_components);
    return std::ranges::count(missingBits, 0) == std::ssize(missingBits);
}

// libjpeg leaves the four inks of print as they are. With Adobe's marker they are inverted: 255 stands for none.
void convertInks(const uint8_t* inks, uint8_t* pixels, size_t count, bool areInverted) {
    const uint8_t flip = areInverted ? 0 : 255;
    for (; count > 0; --count, inks += 4, pixels += 3) {
        const int light = inks[3] ^ flip;
        for (int i = 0; i < 3; ++i) pixels[i] = ((inks[2 - i] ^ flip) * light + 127) / 255;
    }
}

// libjpeg leaves by longjmp, so nothing here may have a destructor.
bool readJpeg(jpeg_decompress_struct& decoder, JpegErrors& errors, Image& image) {
    decoder.err = &errors;
    if (setjmp(errors.exit)) return false;
    jpeg_create_decompress(&decoder);
    decoder.progress = &errors.progress;
    jpeg_mem_src(&decoder, image.data.data(), image.data.size());
    jpeg_read_header(&decoder, TRUE);
    if (!image.allocate(decoder.image_width, decoder.image_height)) return false;
    const bool isPrint = decoder.out_color_space == JCS_CMYK;
    if (!isPrint) decoder.out_color_space = JCS_EXT_BGR;
    jpeg_start_decompress(&decoder);
    const auto pool = reinterpret_cast<j_common_ptr>(&decoder);
    const JSAMPARRAY inks =
        isPrint ? decoder.mem->alloc_sarray(pool, JPOOL_IMAGE, 4 * decoder.output_width, 1) : nullptr;
    while (decoder.output_scanline < decoder.output_height) {
        JSAMPROW pixels = image.row(decoder.output_scanline);
        jpeg_read_scanlines(&decoder, inks ? inks : &pixels, 1);
        if (inks) convertInks(*inks, pixels, decoder.output_width, decoder.saw_Adobe_marker);
    }
    return !errors.isAtEnd || isRefined(decoder);
}

bool decodeJpeg(Image& image) {
    jpeg_decompress_struct decoder{};
    JpegErrors errors;
    const bool decoded = readJpeg(decoder, errors, image);
    jpeg_destroy_decompress(&decoder);
    return decoded;
}

int decodeImage(const void* data, BitmapRecord* bitmap, int, int, int, int bytes, int, int) {
    Image image{{static_cast<const uint8_t*>(data), size_t(data ? std::max(bytes, 0) : 0)}, *bitmap};
    if (decodePng(image) || (!bitmap->data && !image.isTooLarge && decodeJpeg(image))) return FLT_SUCCESS;
    Rastiq_FreeBitmapData(bitmap);
    static bool warned[2];
    if (!std::exchange(warned[image.isTooLarge], true)) {
        std::fprintf(stderr, "warning: an image is left out: it is %s\n",
                     image.isTooLarge ? "too large" : "no JPEG or PNG that can be read");
    }
    return FLT_SUCCESS;
}

}  // namespace

ImageDecodeFunction imageDecoderFor(const std::string& file) {
    std::error_code ignored;
    pixelsLeft = dwffilter::limits::kPagePixels.of(std::filesystem::file_size(file, ignored));
    return decodeImage;
}

}  // namespace dwfhost
