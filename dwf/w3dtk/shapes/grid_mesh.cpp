/*
 * Reads and writes a grid of points through `fields`, and lists its edges. The suboptions come
 * first, because they decide whether the points are quantised and whether attributes follow them.
 * Rows and columns come next and fix how many points there must be; `ListEdges` works from these
 * two alone.
 */
#include "dwf/w3dtk/shapes/grid_mesh.h"

using namespace w3d;

namespace {

constexpr int suboptions_version = 101;
constexpr const char* bad_point_count = "bad Mesh Point count";

// Runs `steps`. Where they cannot be read as text, a message of the mesh's own follows theirs.
void expected(Coder& io, const char* message, auto steps) {
    try {
        steps();
    } catch (const Interruption& interruption) {
        // Other statuses, and errors in binary, pass on as they are.
        if (interruption.status == TK_Error && !io.binary()) io.fail(message);
        throw;
    }
}

}  // namespace

void TK_Mesh::fields(Coder& io) {
    Options options;
    if (io.since(suboptions_version)) {
        expected(io, "TK_Mesh::expected SubOptions: or its value not found",
                 [&] { options = option_fields(io, io.writing() ? options_to_write(io.toolkit()) : Options{}); });
    }
    expected(io, "TK_Mesh::expected Rows: or its value not found", [&] { io.field("Rows", rows); });
    expected(io, "TK_Mesh::expected Columns: or its value not found", [&] { io.field("Columns", columns); });
    // In 64 bits, as the product of two `int32_t` may not fit in 32.
    const int64_t count = int64_t{rows} * columns;
    io.check(std::min(rows, columns) >= (io.binary() ? 1 : 0) && count <= limits::count, bad_point_count);

    if (io.binary() && options.first & Quantized_Points) {
        io.value<uint8_t>("Compression_Scheme", Trivial);
        trivial_points(io, options.second & Global_Quantization, bad_point_count);
    } else {
        io.array("Points", points, 3 * count);
    }
    // A quantised block states a point count of its own, which could differ from the grid's.
    io.check(point_count() == size_t(count), bad_point_count);
    if (options.first & Has_Attributes) attribute_section(io);
}

TK_Status TK_Mesh::write_tags(BStreamFileToolkit& toolkit) {
    if (toolkit.options.write_flags & Write_No_Instancing) return TaggingEnabled(toolkit) ? toolkit.Tag(-1) : TK_Ok;
    TK_TRY(toolkit.Tag(-1));
    toolkit.StoreInstanceKey(key, -1, *this, rows, columns, 0);
    return TK_Ok;
}

// From each point to the one above it, the one above and to the right, and the one to its left: that is their order.
int TK_Mesh::ListEdges() {
    // A grid of 2 rows and 3 columns gives 9 edges, of which point 4 brings 4-1, 4-2 and 4-3. A
    // single point gives an empty list, which is not the same as having none.
    std::vector<int32_t>& pairs = edges.emplace();
    for (int32_t row = 0; row < rows && columns > 0; ++row) {
        for (int32_t column = 0; column < columns; ++column) {
            const int32_t point = row * columns + column;
            if (row > 0) pairs.insert(pairs.end(), {point, point - columns});
            if (row > 0 && column + 1 < columns) pairs.insert(pairs.end(), {point, point - columns + 1});
            if (column > 0) pairs.insert(pairs.end(), {point, point - 1});
        }
    }
    return 0;
}
