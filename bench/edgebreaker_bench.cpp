// The edgebreaker against the times that draco_encoder and draco_decoder report, and against itself at four times the
// size.

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "bench/measure.h"
#include "dwf/w3dtk/mesh/edgebreaker/edgebreaker.h"
#include "tests/mesh/shapes.h"

namespace {

using w3d::shapes::Shape;

// Bits for each coordinate of a point. Our configuration and Draco's -qp option both take it, so
// that the two work at the same precision.
constexpr int bits = 15;

struct Times {
    double encoding, decoding;

    // The two times are kept apart, so the best encoding and the best decoding may come from
    // different runs.
    void keep_best(const Times& other) {
        encoding = std::min(encoding, other.encoding);
        decoding = std::min(decoding, other.decoding);
    }
};

w3d::CompressedShell compress(const Shape& shape) {
    w3d::edgebreaker_config config;
    config.point_bits = {bits, bits, bits};
    return w3d::edgebreaker_compress(shape.point_count(), shape.points, {}, shape.faces, config).value();
}

// The decoding works on what the encoding has left in `compressed`, so the order is fixed. The
// vector has its full size beforehand, and a repeated encoding overwrites the same places.
Times our_times(const std::vector<Shape>& shells) {
    std::vector<w3d::CompressedShell> compressed(shells.size());
    const double encoding = bench::seconds([&] { std::ranges::transform(shells, compressed.begin(), compress); });
    const double decoding = bench::seconds([&] {
        for (const w3d::CompressedShell& shell : compressed) w3d::edgebreaker_decompress(shell.workspace).value();
    });
    return {encoding, decoding};
}

// Writes the arrays as they lie in memory, which fits the header only on a little-endian machine.
// Each vertex is three floats. Each face in `faces` must already start with its number of corners,
// as a PLY list does: 3, a, b, c.
void write_ply(const Shape& shape, const std::string& path) {
    std::ofstream out(path, std::ios::binary);
    out << "ply\nformat binary_little_endian 1.0\nelement vertex " << shape.point_count()
        << "\nproperty float x\nproperty float y\nproperty float z\nelement face " << shape.triangle_count()
        << "\nproperty list int int vertex_indices\nend_header\n";
    out.write(reinterpret_cast<const char*>(shape.points.data()), std::ssize(shape.points) * sizeof(float));
    out.write(reinterpret_cast<const char*>(shape.faces.data()), std::ssize(shape.faces) * sizeof(int32_t));
}

// The least time that a command reports in a few runs, as in "(123 ms to encode)". Its files do not count in that.
double reported_seconds(const std::string& command, const std::string& log) {
    std::vector<double> times;
    for (int run = 0; run < 3; ++run) {
        // Each run starts the log afresh, so its times are read before the next run replaces them.
        if (std::system((command + " >" + log).c_str()) != 0) throw std::runtime_error("failed: " + command);
        std::ifstream in(log);
        for (std::string line; std::getline(in, line);)
            if (const size_t unit = line.find(" ms to "); unit != std::string::npos)
                times.push_back(std::stod(line.substr(line.rfind('(', unit) + 1)) / 1000);
    }
    // The minimum of an empty range is undefined, so a log without a time has to stop here.
    if (times.empty()) throw std::runtime_error("no time from: " + command);
    return std::ranges::min(times);
}

Times draco_times(const Shape& shape) {
    std::string folder = std::filesystem::temp_directory_path() / "edgebreaker-XXXXXX";
    // mkdtemp writes the name that it has chosen over the six X's, in the string itself.
    if (!mkdtemp(folder.data())) throw std::runtime_error("no temporary folder");
    write_ply(shape, folder + "/in.ply");
    const auto run = [&](const std::string& command) {
        // The log needs its full path: the change of folder holds for the shell alone, while this
        // process opens the log from its own folder.
        return reported_seconds("cd '" + folder + "' && " + command, folder + "/log");
    };
    // The decoder reads the mesh.drc that the encoder writes. Braces guarantee evaluation from
    // left to right, so the encoder runs first; as arguments in round brackets the two could run
    // in either order.
    const Times times{run("draco_encoder -i in.ply -o mesh.drc -qp " + std::to_string(bits)),
                      run("draco_decoder -i mesh.drc -o out.ply")};
    std::filesystem::remove_all(folder);
    return times;
}

// `make` gives shells with about as many triangles as it is asked for.
template <class Make>
void report_growth(const std::string& what, Make make) {
    // Four times the triangles: linear work gives a ratio of about 4, quadratic work one of 16.
    // The limit of 5 allows for noise and for caches that no longer hold the larger mesh.
    const std::vector<Shape> few = make(250'000), many = make(1'000'000);
    // In turns, so that a busy moment of the machine does not fall on one size alone.
    Times small = our_times(few), large = our_times(many);
    for (int turn = 0; turn < 2; ++turn) {
        small.keep_best(our_times(few));
        large.keep_best(our_times(many));
    }
    bench::report(("encode, " + what).c_str(), large.encoding, small.encoding, 5);
    bench::report(("decode, " + what).c_str(), large.decoding, small.decoding, 5);
}

// The side of a square grid with two triangles to each cell, rounded up so that there are never
// fewer than asked for. A million triangles need a side of 707.1, so 708, which makes 1,002,528.
int side_for(int triangles) { return int(std::ceil(std::sqrt(triangles / 2.0))); }

std::vector<Shape> one_sheet(int triangles) { return {w3d::shapes::sheet(side_for(triangles), side_for(triangles))}; }

std::vector<Shape> one_torus(int triangles) { return {w3d::shapes::torus(side_for(triangles), side_for(triangles))}; }

// Closed ones and ones with a hole, of 100 triangles each.
std::vector<Shape> small_shells(int triangles) {
    std::vector<Shape> shells;
    // A million triangles give 10,000 shells, taking turns between the two shapes. What each shell
    // costs regardless of its size weighs most here.
    for (int i = 0; i < triangles / 100; ++i)
        shells.push_back(i % 2 ? w3d::shapes::sphere(6, 10) : w3d::shapes::ring(5, 10));
    return shells;
}

std::vector<Shape> one_of_many_pieces(int triangles) {
    Shape shell;
    // The shift grows before each use, so the pieces lie at 3, 6, 9 and so on, and no two fall on
    // the same place. The triangles are those of small_shells, but in one shell, which shows what
    // finding many separate pieces costs.
    for (float shift = 0; const Shape& piece : small_shells(triangles)) shell.add_piece(piece, shift += 3);
    return {shell};
}

}  // namespace

int main() {
    std::puts("A curved sheet of a million triangles, 15 bits: ours / draco");
    const std::vector<Shape> sheet = one_sheet(1'000'000);
    // Both codecs get the same sheet. Draco's figures are the ones that its tools print, so
    // starting them and reading their files is not held against them.
    const Times ours = our_times(sheet), theirs = draco_times(sheet.front());
    bench::report("encode", ours.encoding, theirs.encoding, 2);
    bench::report("decode", ours.decoding, theirs.decoding, 1);

    bench::keep_freed_memory();
    std::puts("A million triangles / a quarter of that");
    report_growth("one sheet", one_sheet);
    report_growth("one torus", one_torus);
    report_growth("one shell of many pieces", one_of_many_pieces);
    report_growth("many small shells", small_shells);
}
