// Whether the simplifiers cost in line with the number of triangles.

#include <malloc.h>

#include "bench/measure.h"
#include "dwf/w3dtk/mesh/simplify/clustering.h"
#include "dwf/w3dtk/mesh/simplify/edge_collapse.h"
#include "tests/mesh/shapes.h"

using namespace w3d;

int main() {
    const shapes::Shape large = shapes::sheet(708, 708), small = shapes::sheet(354, 354);
    const auto report = [&](const char* what, auto simplify) {
        const auto seconds = [&](const shapes::Shape& shape) {
            // Else the small run would find its pages waiting, and only the large one pay for fresh ones.
            malloc_trim(0);
            return bench::seconds([&] { simplify(shape.points, shape.faces, 0.25f, 1); }, 1);
        };
        // In turns, so that a busy moment of the machine does not fall on one size alone.
        double of_large = HUGE_VAL, of_small = HUGE_VAL;
        for (int turn = 0; turn < 5; ++turn) {
            of_large = std::min(of_large, seconds(large));
            of_small = std::min(of_small, seconds(small));
        }
        bench::report(what, of_large, of_small, 5);
    };
    report("collapse edges of a million triangles / of a quarter", simplify_by_edge_collapse);
    report("cluster a million triangles / a quarter", simplify_by_clustering);
}
