// Reading polylines from a 2D stream, against the least that any reader has to do with the same bytes.

#include <malloc.h>
#include <zlib.h>

#include <array>
#include <charconv>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "bench/measure.h"
#include "dwf/duzizu/drawables/polyline.h"
#include "dwf/duzizu/file.h"

namespace {

// As long as "(W2D V06.00)"; body() cuts it off, because the bare readers know polylines and no
// header.
constexpr size_t header_size = 12;

// Ends the whole program with status 1, so no later figure is printed after a failure.
void require(bool condition, const char* what) {
    if (condition) return;
    std::fprintf(stderr, "failed: %s\n", what);
    std::exit(1);
}

// What every reader here does with a polyline, so that none can leave a point out.
uint64_t sum(std::span<const WT_Logical_Point> points) {
    uint64_t total = 0;
    // The cast keeps a negative result from being widened with its sign, and the unsigned total
    // may wrap around without harm to the comparison.
    for (const auto [x, y] : points) total += uint32_t(x ^ y);
    return total;
}

// The order matters: the constructor of Stream takes everything from Compressed_ASCII on as
// compressed.
enum Form { ASCII, Binary, Compressed_ASCII, Compressed_Binary };

struct Drawing {
    int polylines, points_each;
    int step;  // the longest; one above 32,767 makes the binary steps 32 bits wide
};

// A plain file, as the filter uses it, over bytes in memory.
struct Stream {
    std::string bytes;
    size_t position = 0;
    // The sum of the points in read(), but the number of polylines so far in megabytes_to_read().
    uint64_t total = 0;
    size_t peak_heap = 0;

    // Works once open() has stored the stream in the file's context.
    static Stream& of(WT_File& file) { return *static_cast<Stream*>(file.context); }

    // Starts again at the first byte and clears the total, so one stream can be read many times
    // over. The bytes and peak_heap stay. The callbacks and the mode have to be in place before
    // file.open().
    void open(WT_File& file, WT_File::WT_File_Mode mode) {
        position = total = 0;
        file.context = this;
        file.stream_open_callback = [](WT_File& f) { return f.set_stream_user_data(&f), WT_Result(); };
        file.stream_close_callback = [](WT_File& f) { return f.set_stream_user_data(nullptr), WT_Result(); };
        file.stream_write_callback = [](WT_File& f, size_t count, const void* data) {
            return of(f).bytes.append(static_cast<const char*>(data), count), WT_Result();
        };
        file.stream_read_callback = [](WT_File& f, size_t wanted, size_t& got, void* buffer) -> WT_Result {
            // Copies what is left if that is less than wanted. The position moves by what was
            // copied and so cannot pass the end; once it is there, nothing is copied and the end
            // of the stream is reported.
            got = of(f).bytes.copy(static_cast<char*>(buffer), wanted, of(f).position);
            of(f).position += got;
            return got > 0 ? WT_Result::Success : WT_Result::End_Of_Stream;
        };
        file.set_file_mode(mode);
        require(file.open() == WT_Result::Success, "open");
    }

    // Writes the drawing into bytes once; the reading methods then work on them.
    Stream(const Drawing& drawing, Form form) {
        WT_File file;
        file.options.allow_binary_data = form == Binary || form == Compressed_Binary;
        file.options.allow_data_compression = form >= Compressed_ASCII;
        // Merged polylines would change the number of objects that the drawing is meant to have.
        file.options.allow_drawable_merging = false;
        open(file, WT_File::Write);
        // The fixed seed gives the same points in every form, which is why the totals of a plain
        // and a compressed stream can be compared.
        std::mt19937 random(1);
        std::uniform_int_distribution<int32_t> step(-drawing.step, drawing.step);
        std::vector<WT_Logical_Point> points(drawing.points_each);
        // Halfway up the positive 32-bit range, which leaves the walk room in both directions. It
        // goes on from one polyline to the next.
        WT_Logical_Point last(1 << 30, 1 << 30);
        for (int i = 0; i < drawing.polylines; ++i) {
            for (WT_Logical_Point& point : points) point = last = last + WT_Logical_Point{step(random), step(random)};
            require(WT_Polyline(drawing.points_each, points.data(), false).serialize(file) == WT_Result::Success,
                    "write");
        }
        require(file.close() == WT_Result::Success, "close");
    }

    // Opens the file and reads to the end, so the caller has to set its polyline callback
    // beforehand.
    void read_all(WT_File& file) {
        open(file, WT_File::Read);
        WT_Result result;
        while ((result = file.read_and_dispatch_next()) == WT_Result::Success) {
        }
        require(result == WT_Result::End_Of_Drawing, "read");
    }

    void read() {
        WT_File file;
        file.polyline_callback = [](WT_Polyline& line, WT_File& f) {
            return of(f).total += sum(line.points()), WT_Result();
        };
        read_all(file);
    }

    // The most that the heap has grown by, in megabytes, whenever a polyline is handed over.
    double megabytes_to_read() {
        // Blocks in use within the heap, plus those that were mapped on their own because of their
        // size.
        static constexpr auto heap = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
        // Measured before the WT_File exists, so that its own buffers count as growth, while the
        // bytes of the stream, already in memory, do not.
        const size_t before = peak_heap = heap();
        WT_File file;
        file.polyline_callback = [](WT_Polyline&, WT_File& f) {
            // Looks at the heap at the first polyline and then at every thousandth, since asking
            // the allocator each time would be slow.
            if (of(f).total++ % 1000 == 0) of(f).peak_heap = std::max(of(f).peak_heap, heap());
            return WT_Result();
        };
        read_all(file);
        return double(peak_heap - before) / 1e6;
    }

    // Searches from the back for the end mark, so it is the last one that ends the body.
    std::string_view body() const {
        return std::string_view(bytes).substr(header_size, bytes.rfind("(EndOfDWF)") - header_size);
    }
};

// The two bare readers know that nothing but sound polylines can come.

uint64_t bare_numbers(std::string_view text, std::vector<WT_Logical_Point>& points) {
    // Stops after the last character that is not a line break; otherwise a closing line break
    // would start another round, with no number left to find.
    const char *next = text.data(), *const end = next + text.find_last_not_of("\r\n") + 1;
    // Skips opcodes, commas and spaces up to the next digit or minus sign. It does not look for
    // the end while skipping, so it may be called only when another number is sure to follow.
    const auto number = [&] {
        while (*next != '-' && (*next < '0' || *next > '9')) ++next;
        int32_t value = 0;
        next = std::from_chars(next, end, value).ptr;
        return value;
    };
    uint64_t total = 0;
    while (next < end) {
        // A polyline of two points is written without a count, so none is read for it.
        const auto line = std::span(points).first(points.size() == 2 ? 2 : number());
        // Braces make sure that x is read before y.
        for (WT_Logical_Point& point : line) point = {number(), number()};
        total += sum(line);
    }
    return total;
}

uint64_t bare_steps(std::string_view bytes, std::vector<WT_Logical_Point>& points) {
    const char *next = bytes.data(), *const end = next + bytes.size();
    WT_Logical_Point last;
    // The step is passed for its type, which decides whether 16 or 32 bits are read for each
    // coordinate. The bytes need not be aligned for that type, hence memcpy.
    const auto copy = [&](std::span<WT_Logical_Point> line, auto step) {
        for (WT_Logical_Point& point : line) {
            std::memcpy(&step, next, sizeof step);
            next += sizeof step;
            point = last = last + step;
        }
    };
    uint64_t total = 0;
    while (next < end) {
        const char opcode = *next++;
        if (opcode == 'O') {
            // An origin is an absolute point. With last set to zero it can be read like a step,
            // straight into last: 5,7 gives 0 + 5 and 0 + 7. It is no point of a polyline and
            // stays out of the total.
            copy({&(last = {}), 1}, WT_Logical_Point());
            continue;
        }
        // Two of the opcodes stand for two points and have no count; after the others comes a
        // count of one byte. The buffer has to be large enough for it.
        const auto line = std::span(points).first(opcode == 'l' || opcode == '\x0C' ? 2 : uint8_t(*next++));
        opcode == 'l' || opcode == 'p' ? copy(line, WT_Logical_Point()) : copy(line, WT_Logical_Point_16());
        total += sum(line);
    }
    return total;
}

// Of the one section that is the whole body, into a buffer that is used again and again.
void bare_inflate(std::string_view section) {
    constexpr size_t opcode_size = 7;
    std::vector<Bytef> buffer(64 * 1024);
    z_stream zlib{};
    // The field of zlib is not const, but inflate does not write to its input.
    zlib.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(section.data() + opcode_size));
    zlib.avail_in = section.size() - opcode_size;
    int status = inflateInit(&zlib);
    while (status == Z_OK) {
        // Each round overwrites the output of the one before, as nobody needs it. The loop ends
        // with the stream or with an error, and the check below tells which.
        zlib.next_out = buffer.data();
        zlib.avail_out = buffer.size();
        status = inflate(&zlib, Z_NO_FLUSH);
    }
    inflateEnd(&zlib);
    require(status == Z_STREAM_END, "inflate");
}

// The best time of each piece of work. They take turns, so that a change of the machine's load meets them all.
auto seconds_in_turn(auto&&... work) {
    // The braced list runs the pieces from left to right. With this first round each of them runs
    // 21 times, and its smallest time is kept.
    std::array best{bench::seconds(work, 1)...};
    for (int round = 0; round < 20; ++round) {
        std::ranges::transform(best, std::array{bench::seconds(work, 1)...}, best.begin(), std::ranges::min);
    }
    return best;
}

// Takes a plain form, ASCII or Binary; neither bare reader can inflate.
void compare_with_bare_reader(const char* what, const Drawing& drawing, Form form) {
    Stream stream(drawing, form);
    std::vector<WT_Logical_Point> points(drawing.points_each);
    const auto bare_reader = form == ASCII ? bare_numbers : bare_steps;
    uint64_t total = 0;
    const auto [ours, bare] =
        seconds_in_turn([&] { stream.read(); }, [&] { total = bare_reader(stream.body(), points); });
    bench::report(what, ours, bare, 3);
    // Opening clears the total, so it is that of the last run alone. Equal totals show that both
    // readers saw the same points.
    require(stream.total == total, "the same points");
}

void compare_with_inflate(const char* what, const Drawing& drawing, Form plain_form, Form compressed_form) {
    Stream plain(drawing, plain_form), compressed(drawing, compressed_form);
    const auto [with, without, bare] =
        seconds_in_turn([&] { compressed.read(); }, [&] { plain.read(); }, [&] { bare_inflate(compressed.body()); });
    // Reading the plain form covers all but the decompression, so the difference is what
    // compression costs.
    bench::report(what, with - without, bare, 1.2);
    require(compressed.total == plain.total, "the same points");
}

// The longer stream has ten times the polylines. A ratio near 1 says that memory does not grow
// with the length; a reader that kept everything would come near 10.
void compare_memory(const char* what, Form form) {
    const double longer = Stream({500'000, 5, 500}, form).megabytes_to_read();
    bench::report(what, longer, Stream({50'000, 5, 500}, form).megabytes_to_read(), 1);
}

}  // namespace

int main() {
    // Each drawing has a million points, so these figures differ by how the points are grouped.
    constexpr Drawing segments{500'000, 2, 500}, short_lines{200'000, 5, 500}, long_lines{10'000, 100, 500};
    // Steps of up to a million do not fit into 16 bits, which brings in the 32-bit opcodes.
    constexpr Drawing far_lines{200'000, 5, 1'000'000};
    compare_with_bare_reader("ASCII segments / from_chars", segments, ASCII);
    compare_with_bare_reader("ASCII polylines of 5 points / from_chars", short_lines, ASCII);
    compare_with_bare_reader("ASCII polylines of 100 points / from_chars", long_lines, ASCII);
    compare_with_bare_reader("binary segments / copying", segments, Binary);
    compare_with_bare_reader("binary polylines of 5 points / copying", short_lines, Binary);
    compare_with_bare_reader("binary polylines of 5 points, 32 bits / copying", far_lines, Binary);
    compare_with_bare_reader("binary polylines of 100 points / copying", long_lines, Binary);
    compare_with_inflate("what compression adds, ASCII / inflate", short_lines, ASCII, Compressed_ASCII);
    compare_with_inflate("what compression adds, binary / inflate", short_lines, Binary, Compressed_Binary);
    compare_memory("megabytes for ten times the stream, ASCII", ASCII);
    compare_memory("megabytes for ten times the stream, compressed", Compressed_Binary);
}
