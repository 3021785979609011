// The 3D stream, fed in chunks as the filter feeds it: large arrays, compressed stretches, and many small opcodes.

#include <malloc.h>
#include <zlib.h>

#include <cmath>
#include <cstdlib>

#include "bench/measure.h"
#include "dwf/w3dtk/geometry/primitives.h"
#include "dwf/w3dtk/structure/segments.h"
#include "dwf/w3dtk/structure/stream_control.h"
#include "tests/w3d/relay.h"

using namespace w3d::test;

namespace {

constexpr size_t chunk = 16 * 1024;

// Feeds a new toolkit chunk by chunk; the last chunk may be shorter. The end has to be reached
// with that last chunk, so a stream that is cut off, or empty, aborts.
void parse(std::string_view stream, Syntax syntax = Binary) {
    Toolkit toolkit(syntax);
    TK_Status status = TK_NeedMoreData;
    for (size_t at = 0; at < stream.size(); at += chunk) {
        status = toolkit.ParseStreamBuffer(stream.data() + at, int(std::min(chunk, stream.size() - at)));
    }
    if (status != TK_Done) std::abort();
}

// With compression, the start and stop opcodes enclose the line alone, and the terminator follows
// outside.
std::string polyline(int points, bool compressed) {
    TK_Polypoint line(TKE_Polyline);
    line.SetPoints(points);
    // Whole numbers from -1000 to 1000 that repeat now and then, so that there is something to
    // compress: the value at 1 is 1000 * sin(0.37), rounded to 362.
    for (size_t i = 0; i < line.points.size(); ++i) line.points[i] = std::round(1000 * std::sin(float(i) * 0.37f));
    Writer writer(Binary, w3d::newest_version, 1 << 20);
    if (compressed) writer.put(TK_Compression(TKE_Start_Compression));
    writer.put(line);
    if (compressed) writer.put(TK_Compression(TKE_Stop_Compression));
    writer.put(TK_Terminator());
    return writer.bytes();
}

// Each object is three opcodes: open a segment, a line, close the segment. The writing benchmarks,
// which have no use for the bytes, pass false for kept.
std::string small_objects(int count, Syntax syntax, bool kept = true) {
    Writer writer(syntax);
    TK_Open_Segment open;
    TK_Line line;
    for (int i = 0; i < count; ++i) {
        open.name = std::to_string(i);
        line.points.fill(float(i));
        writer.put(open);
        writer.put(line);
        writer.put(TK_Close_Segment());
        if (!kept) writer.forget();
    }
    writer.put(TK_Terminator());
    return writer.bytes();
}

void large_array() {
    const std::string stream = polyline(8'000'000, false);
    const double copy = bench::seconds([&] {
        const std::vector<char> kept(stream.begin(), stream.end());
        // Tells the compiler that the copy is looked at; without it the copy could be left out
        // altogether.
        asm volatile("" : : "r"(kept.data()) : "memory");
    });
    bench::report("8 million points in chunks / a plain copy", bench::seconds([&] { parse(stream); }), copy, 2);
}

void compressed_stretch() {
    const std::string plain = polyline(1'000'000, false), compressed = polyline(1'000'000, true);
    std::vector<Bytef> out(plain.size() + 1);
    const double inflating = bench::seconds(
        [&] {
            uLongf size = out.size();
            // Passes over the opcode in front of the compressed data, and the length leaves out
            // the terminator behind it as well.
            const auto* data = reinterpret_cast<const Bytef*>(compressed.data()) + 1;
            if (uncompress(out.data(), &size, data, compressed.size() - 2) != Z_OK) std::abort();
        },
        15);
    // The difference of two timings carries the noise of both, so they get 15 runs each instead of
    // the usual 5.
    const double added = bench::seconds([&] { parse(compressed); }, 15) - bench::seconds([&] { parse(plain); }, 15);
    bench::report("what a compressed stretch adds / zlib's inflate", added, inflating, 1.2);
}

void many_opcodes(Syntax syntax) {
    const std::string form = syntax == Text ? " as text" : " in binary";
    // Three opcodes to an object make 150,000 and 600,000. Both streams are made before the clock
    // starts.
    const std::string few = small_objects(50'000, syntax), many = small_objects(200'000, syntax);
    bench::report(("reading 600,000 opcodes / 150,000" + form).c_str(), bench::seconds([&] { parse(many, syntax); }),
                  bench::seconds([&] { parse(few, syntax); }), 4);
    // Four times the opcodes should take four times as long, here as in reading.
    bench::report(("writing 600,000 opcodes / 150,000" + form).c_str(),
                  bench::seconds([&] { small_objects(200'000, syntax, false); }),
                  bench::seconds([&] { small_objects(50'000, syntax, false); }), 4);
}

void idle_memory() {
    const std::string stream = small_objects(10, Text);
    // Taken after the stream was made, so that the difference is the toolkit's alone. The toolkit
    // has to be alive still when the memory is read again below.
    const size_t before = mallinfo2().uordblks;
    Toolkit toolkit(Text);
    toolkit.parse(stream);
    // The baseline is 1, so the ratio printed is the number of megabytes itself.
    bench::report("megabytes of a toolkit that has read a short stream", double(mallinfo2().uordblks - before) / 1e6, 1,
                  1);
}

}  // namespace

int main() {
    large_array();
    compressed_stretch();
    many_opcodes(Binary);
    many_opcodes(Text);
    idle_memory();
}
