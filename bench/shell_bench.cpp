// Shells through their handler, fed in chunks as the filter feeds them: cost must grow in line with the triangles.

#include <cstdlib>

#include "bench/measure.h"
#include "dwf/w3dtk/shapes/shell.h"
#include "dwf/w3dtk/structure/stream_control.h"
#include "tests/mesh/shapes.h"
#include "tests/w3d/relay.h"

using namespace w3d::test;
using w3d::shapes::Shape;

namespace {

constexpr size_t chunk = 16 * 1024;

// The shape is written as a shell of its own as many times as shells says.
struct Model {
    Shape shape;
    int shells = 1;
};

// Doubling the scale doubles both sides of the sheet, so the triangles grow fourfold, from about
// 250,000 to a million.
Model one_shell(int scale) { return {w3d::shapes::sheet(354 * scale, 354 * scale)}; }
// The shells grow with the square of the scale, from 2,500 to 10,000, to keep step with the sheet.
Model small_shells(int scale) { return {w3d::shapes::sphere(6, 10), 2500 * scale * scale}; }

// The same spheres as in small_shells, but gathered into one shape that is written as a single
// shell.
Model many_pieces(int scale) {
    const Model small = small_shells(scale);
    Model model;
    for (int i = 0; i < small.shells; ++i) model.shape.add_piece(small.shape, 3.f * float(i));
    return model;
}

std::string written(const Model& model, uint8_t suboptions) {
    Writer writer(Binary, w3d::newest_version, 1 << 20);
    writer.options.vertex_bits = 45;
    TK_Shell shell;
    shell.points = model.shape.points;
    shell.faces = model.shape.faces;
    shell.suboptions = suboptions;
    for (int i = 0; i < model.shells; ++i) writer.put(shell);
    writer.put(TK_Terminator());
    // Makes sure that the shell was written with the coding asked for; otherwise the figures would
    // belong to another one.
    if (uint8_t(writer.bytes().at(1)) != (suboptions | TK_Shell::No_Index)) std::abort();
    return writer.bytes();
}

// Index 0 holds the times of the small model and index 1 those of the large one. Four times the
// triangles should cost about four times as much, and the target of 5 leaves some room.
void compare(const std::string& what, Model (*make)(int), uint8_t suboptions) {
    double writing[2], reading[2];
    for (const int large : {0, 1}) {
        const Model model = make(1 + large);
        std::string stream;
        // Writing has to be timed first, because its last run leaves the stream that is then read.
        writing[large] = bench::seconds([&] { stream = written(model, suboptions); });
        reading[large] = bench::seconds([&] {
            if (Toolkit().parse(stream, chunk) != TK_Done) std::abort();
        });
    }
    bench::report(("reading 1M triangles / 250k, " + what).c_str(), reading[1], reading[0], 5);
    bench::report(("writing 1M triangles / 250k, " + what).c_str(), writing[1], writing[0], 5);
}

}  // namespace

int main() {
    // Must come before the first measurement, as the small models are timed before the large ones.
    bench::keep_freed_memory();
    for (const bool edgebreaker : {true, false}) {
        const std::string coding = edgebreaker ? "edgebreaker, " : "simple, ";
        const uint8_t suboptions = TK_Shell::Quantized_Points | (edgebreaker ? TK_Shell::Edgebreaker : 0);
        compare(coding + "one shell", one_shell, suboptions);
        compare(coding + "many pieces", many_pieces, suboptions);
        compare(coding + "small shells", small_shells, suboptions);
    }
}
