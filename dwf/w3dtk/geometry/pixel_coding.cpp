/*
 * Packs image bytes in two ways: as records of literals and runs, and as JPEG through libjpeg. The
 * run coder is a pair of plain loops over spans. The JPEG functions hand a lambda to Jpeg::run,
 * and an error inside libjpeg jumps back there and comes out as false, then as an empty optional.
 * Whatever must outlive that jump, such as the output vectors, is therefore declared outside the
 * lambda. Compressed bytes are gathered by Destination, while decoded rows go straight into the
 * result.
 */
#include "dwf/w3dtk/geometry/pixel_coding.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>

// After <cstdio>, which it needs.
#include <jpeglib.h>
// After that one.
#include <jerror.h>

#include "dwf/w3dtk/limits.h"

namespace w3d {
namespace {

// The header is a signed byte, and 127 is the largest positive one.
constexpr size_t longest_literal = 127;
// A run takes two bytes, and literals that go on after it need a new header, so three equal bytes
// amid others would save nothing.
constexpr size_t shortest_run = 4;
// 3 - 131 is -128, the lowest value a signed byte has.
constexpr size_t longest_run = 131;
constexpr int run_bias = 3;
constexpr int channels = 3;

void put_literals(std::span<const uint8_t> bytes, Bytes& out) {
    while (!bytes.empty()) {
        const size_t count = std::min(bytes.size(), longest_literal);
        out.push_back(uint8_t(count));
        out.insert(out.end(), bytes.begin(), bytes.begin() + count);
        bytes = bytes.subspan(count);
    }
}

// No record leaves a rest that is too short to be a run.
void put_run(uint8_t value, size_t length, Bytes& out) {
    while (length > 0) {
        // A length of 133 is split into 128 and 5, since 131 would leave 2. From 135 on, taking
        // 131 leaves at least 4. The caller passes no length below shortest_run.
        const size_t count = length <= longest_run ? length : length < longest_run + shortest_run ? 128 : longest_run;
        out.insert(out.end(), {uint8_t(run_bias - count), value});
        length -= count;
    }
}

// A compressor or decompressor of libjpeg.
template <class Engine>
class Jpeg {
public:
    Jpeg() {
        m_engine.err = jpeg_std_error(&m_errors);
        // The error handlers are static and get just the engine, so this pointer is how they find
        // m_exit. The jpeg_create calls clear the engine but keep err and client_data.
        m_engine.client_data = this;
        m_errors.error_exit = leave;
        // Left alone, libjpeg would make up the rest of a picture that is cut short.
        m_errors.emit_message = [](j_common_ptr engine, int) {
            if (engine->err->msg_code == JWRN_JPEG_EOF || engine->err->msg_code == JWRN_HIT_MARKER) leave(engine);
        };
    }
    // client_data and err point into the object itself, so a copy would refer to the wrong one.
    Jpeg(const Jpeg&) = delete;
    // Runs after a failure as well. The engine starts zeroed, and jpeg_destroy does nothing while
    // its memory manager is still null.
    ~Jpeg() { jpeg_destroy(reinterpret_cast<j_common_ptr>(&m_engine)); }

    // libjpeg leaves `steps` by longjmp, so none of its locals may have a destructor.
    template <class Steps>
    bool run(Steps steps) {
        // setjmp gives 0 when first called and 1 when leave jumps back, so a libjpeg error ends
        // here as false.
        if (setjmp(m_exit)) return false;
        return steps(m_engine);
    }

    [[noreturn]] static void leave(j_common_ptr engine) {
        std::longjmp(static_cast<Jpeg*>(engine->client_data)->m_exit, 1);
    }

private:
    Engine m_engine{};
    jpeg_error_mgr m_errors;
    std::jmp_buf m_exit;
};

using Decoder = Jpeg<jpeg_decompress_struct>;

// Creates the decoder too, so it must come first: creating clears any field set before. The input
// is not copied and has to stay alive while the decoder reads.
Image_Size read_header(jpeg_decompress_struct& decoder, std::span<const uint8_t> jpeg) {
    jpeg_create_decompress(&decoder);
    jpeg_mem_src(&decoder, jpeg.data(), jpeg.size());
    jpeg_read_header(&decoder, TRUE);
    return {int32_t(decoder.image_width), int32_t(decoder.image_height)};
}

// Collects what the compressor writes.
struct Destination : jpeg_destination_mgr {
    Destination() : jpeg_destination_mgr{nullptr, 0, [](j_compress_ptr) {}, grow, [](j_compress_ptr) {}} {}

    // libjpeg calls this when the buffer is full, so all of bytes counts as used. The size goes
    // from 0 to 4096, then to 12288, of which the last 8192 are free. The pointer is set anew each
    // time because resizing may move the data.
    static boolean grow(j_compress_ptr engine) {
        auto& self = *static_cast<Destination*>(engine->dest);
        const size_t used = self.bytes.size();
        // An exception must not pass through the C frames of libjpeg.
        try {
            self.bytes.resize(2 * used + 4096);
        } catch (const std::bad_alloc&) {
            return FALSE;  // which libjpeg turns into an error, or into a row that is not taken
        }
        self.next_output_byte = self.bytes.data() + used;
        self.free_in_buffer = self.bytes.size() - used;
        return TRUE;
    }

    Bytes bytes;
};

}  // namespace

// `literal` marks the first byte not yet written. A short run just moves `run` on and stays among
// the literals; a long one first flushes what lies before it. The bytes 5 5 5 5 5 7 8 become -2 5,
// then 2 7 8.
Bytes encode_runs(std::span<const uint8_t> pixels) {
    Bytes out;
    auto literal = pixels.begin();
    for (auto run = literal; run != pixels.end();) {
        const auto end = std::find_if(run, pixels.end(), [&](uint8_t pixel) { return pixel != *run; });
        if (size_t(end - run) >= shortest_run) {
            put_literals({literal, run}, out);
            put_run(*run, end - run, out);
            literal = end;
        }
        run = end;
    }
    put_literals({literal, pixels.end()}, out);
    return out;
}

// On failure, pixels keeps what was decoded up to the bad record.
const char* decode_runs(std::span<const uint8_t> records, size_t count, Bytes& pixels) {
    pixels.clear();
    while (!records.empty()) {
        const int header = int8_t(records[0]);
        records = records.subspan(1);
        // Cannot wrap below zero, because no record is let past the room that is left.
        const size_t room = count - pixels.size();
        if (header > 0) {
            if (size_t(header) > records.size()) return "RLE literal data exhausted";
            if (size_t(header) > room) return "RLE literal output overflow";
            pixels.insert(pixels.end(), records.begin(), records.begin() + header);
        } else {
            if (records.empty()) return "RLE run data exhausted";
            // A header of 0 comes here too and stands for three copies; -2 stands for five.
            if (size_t(run_bias - header) > room) return "RLE run output overflow";
            pixels.insert(pixels.end(), run_bias - header, records[0]);
        }
        // A literal uses up `header` bytes, a run just the one value.
        records = records.subspan(std::max(header, 1));
    }
    return pixels.size() == count ? nullptr : "RLE did not fill image";
}

// The pixels must hold width * height * 3 bytes, since the row addresses are worked out from size
// alone.
std::optional<Bytes> encode_jpeg(std::span<const uint8_t> pixels, Image_Size size, int quality) {
    Destination out;
    const bool encoded = Jpeg<jpeg_compress_struct>().run([&](jpeg_compress_struct& encoder) {
        jpeg_create_compress(&encoder);
        encoder.dest = &out;
        // The init callback does nothing, so the first buffer has to be made here, before
        // compression starts.
        if (!Destination::grow(&encoder)) return false;
        encoder.image_width = size[0];
        encoder.image_height = size[1];
        encoder.input_components = channels;
        encoder.in_color_space = JCS_RGB;
        // Chooses its defaults by in_color_space, which must be set before it.
        jpeg_set_defaults(&encoder);
        jpeg_set_quality(&encoder, quality, FALSE);
        jpeg_start_compress(&encoder, TRUE);
        for (size_t y = 0; y < encoder.image_height; ++y) {
            auto* row = const_cast<uint8_t*>(pixels.data()) + y * size[0] * channels;  // libjpeg only reads it
            // Gives 0 when grow could not get memory and the row was not taken.
            if (jpeg_write_scanlines(&encoder, &row, 1) != 1) return false;
        }
        jpeg_finish_compress(&encoder);
        return true;
    });
    if (!encoded) return std::nullopt;
    // Cuts off the unused end: 12288 bytes with 2000 free leave 10288.
    out.bytes.resize(out.bytes.size() - out.free_in_buffer);
    return std::move(out.bytes);
}

std::optional<Bytes> decode_jpeg(std::span<const uint8_t> jpeg, Image_Size size) {
    // Tested before libjpeg sees the data, so a tiny file that claims a huge picture costs
    // nothing.
    if (size_t(size[0]) * size_t(size[1]) > jpeg.size() * limits::jpeg_pixels_per_byte) return std::nullopt;
    Bytes pixels;
    // Each scan of a progressive picture is a pass over all of it, for a dozen bytes.
    jpeg_progress_mgr progress{};
    progress.progress_monitor = [](j_common_ptr engine) {
        if (reinterpret_cast<j_decompress_ptr>(engine)->input_scan_number > limits::jpeg_scans) Decoder::leave(engine);
    };
    const bool decoded = Decoder().run([&](jpeg_decompress_struct& decoder) {
        if (read_header(decoder, jpeg) != size) return false;
        // Set after read_header, which creates the decoder and would clear it.
        decoder.progress = &progress;
        decoder.out_color_space = JCS_RGB;
        jpeg_start_decompress(&decoder);
        while (decoder.output_scanline < decoder.output_height) {
            const size_t done = pixels.size();
            pixels.resize(done + size_t{decoder.output_width} * channels);
            // Taken after the resize, which may have moved the earlier rows.
            uint8_t* row = pixels.data() + done;
            if (jpeg_read_scanlines(&decoder, &row, 1) != 1) return false;
        }
        return true;
    });
    return decoded ? std::optional(std::move(pixels)) : std::nullopt;
}

// Reads no further than the header, so a size that comes back does not mean that the picture
// decodes.
std::optional<Image_Size> read_jpeg_header(std::span<const uint8_t> jpeg) {
    Image_Size size{};
    const bool read = Decoder().run([&](jpeg_decompress_struct& decoder) {
        size = read_header(decoder, jpeg);
        return true;
    });
    return read ? std::optional(size) : std::nullopt;
}

}  // namespace w3d
