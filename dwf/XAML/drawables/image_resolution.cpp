/*
 * Finds the resolution that the header of a PNG or JFIF file states, by reading the few fields it
 * needs straight from the bytes.
 */
#include "dwf/XAML/drawables/image_resolution.h"

#include "dwf/XAML/big_endian.h"
#include "dwf/XAML/markup/numbers.h"

using namespace xaml::big_endian;

namespace {

constexpr double metres_per_inch = 0.0254;

// Both give 0 when the file states no size.
double png_resolution(std::string_view chunks) {
    // A chunk is 4 bytes of length, 4 of type, the data and 4 of checksum, hence 12 more than its
    // length.
    for (; !chunks.empty(); chunks = slice(chunks, size_t{12} + u32(chunks, 0))) {
        // Unit 1 means pixels per metre: 2835 * 0.0254 is about 72 per inch. With another unit the
        // numbers give only a ratio, so the result is 0.
        if (slice(chunks, 4, 4) == "pHYs") return u8(chunks, 16) == 1 ? u32(chunks, 8) * metres_per_inch : 0;
    }
    return 0;
}

double jfif_resolution(std::string_view header) {
    enum { Per_Inch = 1, Per_Centimetre };
    const uint8_t unit = u8(header, 7);
    // `header` starts at the letters JFIF. A density of 100 per centimetre gives 100 * 2.54 = 254.
    return u16(header, 8) * (unit == Per_Inch ? 1 : unit == Per_Centimetre ? 100 * metres_per_inch : 0);
}

}  // namespace

std::optional<int32_t> xaml::resolution_for_viewers(std::string_view image) {
    const bool is_png = image.starts_with("\x89PNG");
    if (!is_png && !(image.starts_with("\xFF\xD8") && slice(image, 6, 4) == "JFIF")) return std::nullopt;
    const int32_t stated = round_i32(is_png ? png_resolution(slice(image, 8)) : jfif_resolution(slice(image, 6)));
    return stated > 0 ? stated : 96;
}
