// Whether the simplifiers cost in line with the number of triangles.

#include <malloc.h>

#include "bench/measure.h"
#include "dwf/w3dtk/mesh/simplify/clustering.h"
#include "dwf/w3dtk/mesh/simplify/edge_collapse.h"
#include "tests/mesh/shapes.h"

using namespace w3d;

int main() {
    // Left to itself the allocator would keep the small run's arrays between repeats, and map only the large run's
    // anew.
    mallopt(M_MMAP_THRESHOLD, 128 * 1024);
    const shapes::Shape large = shapes::sheet(708, 708), small = shapes::sheet(354, 354);
    const auto report = [&](const char* what, auto simplify) {
        const auto seconds = [&](const shapes::Shape& shape) {
            return bench::seconds([&] { simplify(shape.points, shape.faces, 0.25f, 1); }, 3);
        };
        bench::report(what, seconds(large), seconds(small), 5);
    };
    report("collapse edges of a million triangles / of a quarter", simplify_by_edge_collapse);
    report("cluster a million triangles / a quarter", simplify_by_clustering);
}
