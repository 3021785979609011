/*
 * Moves images and thumbnails between members and stream, and pixels between their raw, run and
 * JPEG forms. One walk over the fields serves both reading and writing. `compression` is the form
 * that is asked for, while `m_held` says what `m_coded` holds, and is `Raw` when that is of no
 * use. On writing, `compression_to_write` settles the form before the data goes out, by way of
 * `decompress_image` and `compress_image` where needed; on reading, the coded bytes are stored
 * first and then decoded.
 */
#include "dwf/w3dtk/geometry/image.h"

using namespace w3d;

namespace {

// Indexed by `Format`. `No_Format` and other values beyond the end must be refused before the
// lookup.
constexpr size_t bytes_per_pixel[] = {1, 2, 3, 4, 4, 4};
constexpr uint8_t format_bits = 0x0F;
constexpr int first_explicit_size_version = 1001;
constexpr int first_jpeg_alpha_version = 1340;
constexpr int first_four_bytes_version = 1505;
constexpr std::string_view data_length_tag = "Reference_Length_Or_Used_Work_Area";
constexpr const char* bad_format = "bad (perhaps uninitialized) image format";
constexpr const char* bad_size = "bad image size";

bool is_given(Image_Size size) { return size[0] >= 0 && size[1] >= 0; }
bool is_decodable(Image_Size size) { return is_given(size) && int64_t{size[0]} * size[1] <= limits::image_pixels; }

}  // namespace

void TK_Image::SetName(std::string_view text) {
    name = text;
    options = name.empty() ? options & ~has_name : options | has_name;
}

void TK_Image::SetBytes(std::span<const uint8_t> data, uint8_t data_compression) {
    // Copied first, since `data` may view a buffer that is emptied next, such as `pixels()`.
    Bytes bytes(data.begin(), data.end());
    m_pixels = m_coded = m_alpha = {};
    m_held = data_compression;
    (m_held == Raw ? m_pixels : m_coded) = std::move(bytes);
    if (const auto stated = m_held == JPEG ? read_jpeg_header(m_coded) : std::nullopt) {
        compression = JPEG;
        format = RGB;
        size = *stated;
    }
}

size_t TK_Image::raw_bytes() const { return bytes_per_pixel[format] * pixel_count(); }

bool TK_Image::prepare(BStreamFileToolkit& toolkit) {
    return format != Four_Bytes || toolkit.GetHsxMode() || toolkit.options.target_version >= first_four_bytes_version;
}

void TK_Image::fields(Coder& io) {
    io.field("Position", position);

    // The name bit follows the name itself, whatever `options` says. An RGB image with a name
    // gives 0x02 | 0x80 = 0x82, which reading splits again.
    uint8_t announced = (options & ~format_bits & ~has_name) | (name.empty() ? 0 : has_name);
    if (!io.since(first_explicit_size_version)) announced &= ~has_explicit_size;
    const uint8_t both = io.value<uint8_t>("Format_Options", format | announced, Hex);
    if (io.reading()) {
        format = both & format_bits;
        options = both & ~format_bits;
    }
    io.check(format < std::size(bytes_per_pixel), bad_format);
    if (both & has_name) io.counted_text<uint8_t>("Name_Length", "Name", name);

    io.field("Size", size);
    data_fields(io);

    // Tests the byte that is in the stream: for an older target the bit was left out of it, though
    // `options` still has it.
    if (both & has_explicit_size) {
        io.needs(first_explicit_size_version);
        io.field("Explicit_Size", explicit_size);
        io.field("Explicit_Units", explicit_units, Hex_Bytes);
    }
}

uint8_t TK_Image::compression_to_write(Coder& io) {
    const uint8_t wanted =
        has_alpha() && !io.since(first_jpeg_alpha_version) && compression != By_Reference ? uint8_t{Raw} : compression;
    // A form already held goes out unchanged, which spares a JPEG a second loss.
    if (wanted == By_Reference || (wanted != Raw && wanted == m_held)) return wanted;
    // Held in another form only, so the pixels must be made before they can be written raw or
    // compressed anew.
    if (m_pixels.empty() && m_held != Raw) io.pass(decompress_image(io.toolkit()));
    return wanted == Raw || !io.binary() ? uint8_t{Raw} : compress_image(io.toolkit());
}

void TK_Image::data_fields(Coder& io) {
    const uint8_t used = io.value<uint8_t>("Compression", io.writing() ? compression_to_write(io) : 0);
    if (io.reading()) compression = used;
    if (used == By_Reference) return io.counted_text<uint16_t>(data_length_tag, "Data", reference);
    // `raw_bytes` turns the sides into unsigned numbers, and a negative one would become huge.
    io.check(is_given(size), bad_size);
    if (used == Raw) return io.array("Data", m_pixels, raw_bytes(), Hex_Bytes);

    // Without decoding, the coded bytes are only kept, so a reader then accepts sizes beyond the
    // pixel limit.
    if (io.writing() || io.toolkit().options.decompress_images) io.check_limit(is_decodable(size), bad_size);
    io.array("Data", m_coded, io.length(data_length_tag, m_coded.size()), Hex_Bytes);
    if (used == JPEG && has_alpha()) {
        io.needs(first_jpeg_alpha_version);
        const bool in_runs = io.value<uint8_t>("Alpha_Format", m_alpha.size() > 1);
        const size_t length = in_runs ? io.length("Alpha_RLE_Length", m_alpha.size()) : 1;
        io.check(length > 0);
        io.array("Alpha_Data", m_alpha, length, Hex_Bytes);
    }
    io.decode([&] {
        m_held = used;
        if (!io.toolkit().options.decompress_images) return;
        io.charge(2 * raw_bytes());
        io.pass(decompress_image(io.toolkit()));
    });
}

uint8_t TK_Image::compress_image(BStreamFileToolkit& toolkit) {
    if (format >= std::size(bytes_per_pixel) || !is_decodable(size) || m_pixels.size() < raw_bytes()) return Raw;
    // Until a new form is complete none is held, so every failure below answers `Raw`.
    m_held = Raw;
    if (compression == Runs && format == Mapped) {
        m_coded = encode_runs(std::span(m_pixels).first(pixel_count()));
        // Runs must be shorter than the pixels: 100 bytes for 100 pixels are not kept.
        if (m_coded.size() < pixel_count()) m_held = Runs;
    } else if (compression == JPEG && (format == RGB || has_alpha())) {
        if (compress_jpeg(toolkit.options.jpeg_quality)) {
            m_held = JPEG;
        } else {
            toolkit.Error("-- jpeg compression failure");
        }
    }
    return m_held;
}

bool TK_Image::compress_jpeg(int quality) {
    Bytes colors, alpha;
    // Red and blue stand at 0 and 2, or for `BGRA` at 2 and 0.
    const int red = format == BGRA ? 2 : 0;
    for (size_t i = 0; has_alpha() && i < pixel_count(); ++i) {
        const uint8_t* pixel = &m_pixels[4 * i];
        colors.insert(colors.end(), {pixel[red], pixel[1], pixel[2 - red]});
        alpha.push_back(pixel[3]);
    }
    std::optional<Bytes> jpeg = encode_jpeg(has_alpha() ? colors : m_pixels, size, quality);
    if (!jpeg) return false;
    // One alpha for all pixels is stored as a single byte. The length of 1 is what marks it, for
    // `data_fields` and `decompress_jpeg` alike.
    const bool uniform = !alpha.empty() && std::ranges::count(alpha, alpha[0]) == std::ssize(alpha);
    m_alpha = uniform ? Bytes{alpha[0]} : encode_runs(alpha);
    m_coded = std::move(*jpeg);
    return true;
}

TK_Status TK_Image::decompress_image(BStreamFileToolkit& toolkit) {
    if (m_held == Raw && compression != By_Reference) return TK_Ok;
    if (format >= std::size(bytes_per_pixel)) return toolkit.Error(bad_format);
    if (!is_given(size)) return toolkit.Error(bad_size);
    if (!is_decodable(size)) return toolkit.OverLimit(bad_size);

    const char* failure = nullptr;
    // `Raw` gets this far only for an image by reference, which has no data to decode.
    if (m_held == Raw) {
        make_checkerboard();
    } else if (m_held == Runs && format == Mapped) {
        failure = decode_runs(m_coded, pixel_count(), m_pixels);
    } else if (m_held == JPEG && (format == RGB || has_alpha())) {
        failure = decompress_jpeg();
    } else {
        failure = "Unexpected image compression/format combination";
    }
    if (!failure) return TK_Ok;
    // A decoder may have stopped halfway; a failed image shows no pixels.
    m_pixels.clear();
    return toolkit.Error(failure);
}

const char* TK_Image::decompress_jpeg() {
    std::optional<Bytes> colors = decode_jpeg(m_coded, size);
    if (!colors) return "-- jpeg decompression failure";
    if (!has_alpha()) {
        m_pixels = std::move(*colors);
        return nullptr;
    }

    const bool uniform = m_alpha.size() == 1;
    Bytes alpha;
    if (const char* failure = uniform ? nullptr : decode_runs(m_alpha, pixel_count(), alpha)) return failure;
    const int red = format == BGRA ? 2 : 0;
    m_pixels.resize(raw_bytes());
    for (size_t i = 0; i < pixel_count(); ++i) {
        const uint8_t* color = &(*colors)[3 * i];
        const uint8_t pixel[] = {color[red], color[1], color[2 - red], uniform ? m_alpha[0] : alpha[i]};
        std::ranges::copy(pixel, &m_pixels[4 * i]);
    }
    return nullptr;
}

void TK_Image::make_checkerboard() {
    constexpr size_t square = 8;
    const size_t width = size[0], depth = bytes_per_pixel[format];
    m_pixels.assign(raw_bytes(), 0);
    for (size_t i = 0; i < pixel_count(); ++i) {
        // Bit 3 of row and column changes every 8 pixels. At row 0, column 8 the bits differ, so
        // the pixel is outside; at row 8, column 8 they agree again. With a width of 0 the loop
        // does not run, so nothing is divided by it.
        const bool inside = (i / width & square) == (i % width & square);
        uint8_t* pixel = &m_pixels[depth * i];
        if (format == Mapped) pixel[0] = inside;
        if (format == RGB || has_alpha()) std::fill_n(pixel, 3, inside ? 0 : 255);
        if (has_alpha()) pixel[3] = 255;
    }
}

void TK_Thumbnail::fields(Coder& io) {
    constexpr int32_t largest = 256;  // written as 0
    io.field("Format", format);
    io.check(format == RGB || format == RGBA, "invalid thumbnail format");

    const auto fits = [](int32_t side) { return side >= 1 && side <= largest; };
    // Checked for writing only, as reading has no size yet.
    io.check(io.reading() || std::ranges::all_of(size, fits), "invalid thumbnail size");
    // The cast makes 256 a 0, and the assignment after the field turns 0 back into 256, so writing
    // leaves `size` as it was.
    std::array<uint8_t, 2> sides{uint8_t(size[0]), uint8_t(size[1])};
    io.field("Size", sides, Hex_Bytes);
    size = {sides[0] ? sides[0] : largest, sides[1] ? sides[1] : largest};
    io.text("ThumbNail_Bytes_Per_Pixel", bytes, size_t(format == RGB ? 3 : 4) * size[0] * size[1]);
}
