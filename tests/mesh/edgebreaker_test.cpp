// Shells through the compressor and back.

#include "dwf/w3dtk/mesh/edgebreaker/edgebreaker.h"

#include <gtest/gtest.h>

#include <set>

#include "dwf/w3dtk/mesh/geometry.h"
#include "dwf/w3dtk/mesh/quantize.h"
#include "tests/mesh/shapes.h"

namespace w3d {
namespace {

using shapes::Shape;

// The last version of each coding and the first of the next.
constexpr int versions[] = {600, 601, 650, 651, 905, 906};

edgebreaker_config for_version(int version) {
    edgebreaker_config config;
    config.target_version = version;
    return config;
}

// The values depend on the points alone, so expect_round_trip can call this again and compare with
// exactly what compress handed over. Where normalised gives no result, the raw vector goes in as
// it is.
std::vector<float> normals_for(const Shape& shape) {
    std::vector<float> normals;
    for (int i = 0; i < shape.point_count(); ++i) {
        const Vector3 point = point_at(shape.points, i), normal{std::sin(3 * point.x), std::cos(2 * point.y), point.z};
        const auto [x, y, z] = normalised(normal).value_or(normal);
        normals.insert(normals.end(), {float(x), float(y), float(z)});
    }
    return normals;
}

std::optional<CompressedShell> compress(const Shape& shape, const edgebreaker_config& config = {}) {
    return edgebreaker_compress(shape.point_count(), shape.points, normals_for(shape), shape.faces, config);
}

// In an order of their own, each from its least index on. Those without area are left out.
template <class Rename>
std::multiset<Triangle> triangles_of(const FaceList& faces, Rename rename) {
    // A multiset, so that a triangle given twice must also come back twice.
    std::multiset<Triangle> triangles;
    faces.for_each_face([&](std::span<const Loop> loops) {
        // Splits the outline into a fan of n - 2 triangles for n corners: 0 1 2 3 gives 0 1 2 and
        // 0 2 3. Holes, which stand behind loops[0], are not looked at.
        for (size_t i = 2; i < loops[0].size(); ++i) {
            Triangle triangle{rename(loops[0][0]), rename(loops[0][i - 1]), rename(loops[0][i])};
            // Rotating the corners instead of sorting them keeps the sense of the triangle: 5 2 7
            // becomes 2 7 5 and still differs from 2 5 7, so a face that comes back reversed fails
            // the comparison.
            std::ranges::rotate(triangle, std::ranges::min_element(triangle));
            if (triangle[0] != triangle[1] && triangle[1] != triangle[2] && triangle[2] != triangle[0])
                triangles.insert(triangle);
        }
    });
    return triangles;
}

// `map` gives, for each returned vertex, the index of the given point it came from. A failed
// ASSERT leaves only this function, so the caller goes on with its other checks.
void expect_within_half_a_step(const std::vector<float>& given, const std::vector<float>& back,
                               const std::vector<int32_t>& map, std::span<const float> box, const BitCounts& bits) {
    ASSERT_EQ(back.size(), 3 * map.size());
    for (size_t i = 0; i < back.size(); ++i) {
        // The box holds three minimums, then three maximums, and b bits cut an axis into 2^b - 1
        // steps. From -1 to 1 in 11 bits a step is 2 / 2047, about 0.00098, and the error may be
        // half of that. The 2e-6 below leaves room for rounding in float.
        const double step = (box[3 + i % 3] - box[i % 3]) / (std::ldexp(1, bits[i % 3]) - 1);
        ASSERT_NEAR(back[i], given[3 * map[i / 3] + i % 3], step / 2 + 2e-6) << "coordinate " << i;
    }
}

DecompressedShell expect_round_trip(const Shape& shape, const edgebreaker_config& config = {}) {
    const CompressedShell compressed = compress(shape, config).value();
    const std::vector<int32_t>& map = compressed.vertex_map;
    // A box set by the caller has to be handed in again, because the workspace does not hold it.
    const DecompressedShell shell = edgebreaker_decompress(compressed.workspace, {config.box}).value();

    EXPECT_EQ(shell.point_count, map.size());
    // No given point may come back as two vertices. The map may still be shorter than the point
    // list, as unused points are dropped.
    EXPECT_EQ(std::set(map.begin(), map.end()).size(), map.size());
    // Returned indices are turned into given ones before comparing, and at() throws on one beyond
    // the map instead of reading past it. Each side is read in its own form, since strips may come
    // back as polygons.
    EXPECT_EQ(triangles_of({shell.faces, shell.point_count, shell.face_form}, [&](int32_t i) { return map.at(i); }),
              triangles_of({shape.faces, size_t(shape.point_count()), config.face_form}, std::identity()));
    const std::vector<float> own_box = bounding_box(shape.points, 3);
    expect_within_half_a_step(shape.points, shell.points, map,
                              config.box ? std::span<const float>(*config.box) : own_box, config.point_bits);
    // Normals come back from 651 on. Older versions are handed them all the same and must return
    // none.
    if (config.target_version > 650)
        expect_within_half_a_step(normals_for(shape), shell.normals, map, QuantizationBox{-1, -1, -1, 1, 1, 1},
                                  config.normal_bits);
    else
        EXPECT_TRUE(shell.normals.empty());
    return shell;
}

// Drops each triangle with a chance of one in `one_in` but keeps the points, so some may end up
// unused. It steps by four words and therefore takes triangles only.
Shape without_some_triangles(const Shape& shape, int one_in, std::mt19937& random) {
    Shape result{shape.points, {}};
    for (auto face = shape.faces.begin(); face != shape.faces.end(); face += 4)
        if (random() % one_in != 0) result.faces.insert(result.faces.end(), face, face + 4);
    return result;
}

// Two sheets, one above the other, with a tunnel between them through every third square.
Shape with_handles(int side) {
    const Shape upper = shapes::sheet(side, side);
    Shape shape{upper.points, {}};
    // Adds the points alone, so that point i of the upper sheet has its counterpart at below + i.
    shape.add_piece({upper.points, {}}, 0.5);
    const int32_t below = upper.point_count();
    for (int square = 0; square < side * side; ++square) {
        const int32_t* face = &upper.faces[8 * square];
        // A square is two triangles, 3 a b c 3 a c d, in eight words, so words 1, 2, 3 and 7 are
        // its corners in turn.
        const std::array corners{face[1], face[2], face[3], face[7]};
        // For side 9 this picks rows and columns 1, 4 and 7: nine tunnels that share no corner and
        // stay off the border.
        const bool tunnel = square / side % 3 == 1 && square % side % 3 == 1;
        for (int i = 0; i < 4; ++i) {
            const int32_t a = corners[i], b = corners[(i + 1) % 4];
            if (tunnel) {
                // Two triangles wall each side of the tunnel. They run from a to b above and from
                // b to a below, against the neighbouring squares, so the whole surface keeps one
                // sense of turning.
                shape.add_triangle(a, b, below + b);
                shape.add_triangle(a, below + b, below + a);
            } else if (i == 1 || i == 2) {
                // Sides 1 and 2 are the ones that do not touch corner 0, and with it they make the
                // two triangles of the square. The lower copy swaps a and b to face the other way.
                shape.add_triangle(corners[0], a, b);
                shape.add_triangle(below + corners[0], below + b, below + a);
            }
        }
    }
    return shape;
}

// Each row of a grid as one strip.
Shape as_strips(const Shape& grid, int rows, int columns, int columns_in_strip) {
    Shape shape{grid.points, {}};
    for (int row = 0; row + 1 < rows; ++row) {
        // A strip may be one column longer than the grid, and i % columns then closes it: 8
        // columns with 9 in the strip give 18 indices, the last two equal to the first two.
        // Starting in row + 1 makes the triangles turn as those of the grid do.
        shape.faces.push_back(2 * columns_in_strip);
        for (int i = 0; i < columns_in_strip; ++i)
            for (const int side : {row + 1, row}) shape.faces.push_back(side * columns + i % columns);
    }
    return shape;
}

TEST(Edgebreaker, RandomShapesComeBackInEveryForm) {
    std::mt19937 random(7);
    const auto size = [&] { return 4 + int(random() % 7); };
    for (int round = 0; round < 3; ++round)
        for (const int version : versions) {
            Shape pieces = shapes::sphere(size(), size());
            pieces.add_piece(shapes::ring(size(), size()), 2);
            pieces.add_piece(shapes::sphere(2, 3), -2);
            pieces.add_piece(shapes::disc(1, size()), 4);
            for (int kind = 0;
                 const Shape& shape : {shapes::disc(size(), size()), shapes::sphere(size(), size()),
                                       shapes::ring(size(), size()), shapes::torus(12, 8 + size()), pieces}) {
                SCOPED_TRACE(testing::Message()
                             << "round " << round << ", version " << version << ", shape " << kind++);
                // Round 0 keeps the regular order of the generated shapes; the later rounds
                // shuffle points, faces and first corners.
                expect_round_trip(round == 0 ? shape : shapes::shuffled(shape, random()), for_version(version));
            }
        }
}

TEST(Edgebreaker, HolesHandlesAndTouchingCornersComeBack) {
    std::mt19937 random(11);
    for (int round = 0; round < 24; ++round) {
        SCOPED_TRACE(round);
        // The version changes every two rounds and the shape every round, so four rounds go
        // through the four pairs.
        edgebreaker_config config = for_version(round % 4 < 2 ? 700 : 1000);
        config.vertex_capacity_factor = 4;
        const Shape whole = round % 2 ? with_handles(9) : shapes::torus(9, 9);
        // The share of lost triangles falls from one in 5 in round 0 to one in 534 in round 23,
        // from torn surfaces to nearly whole ones.
        expect_round_trip(shapes::shuffled(without_some_triangles(whole, 5 + round * round, random), random()), config);
    }
}

TEST(Edgebreaker, FinsDoubledAndFlatTrianglesAndPolygonsComeBackWithoutUnusedPoints) {
    Shape shape = shapes::sheet(8, 8);
    const int32_t unused = shape.add_point(0.5, 0.5, 0);
    shape.add_triangle(20, 21, shape.add_point(0, 0, 1));  // A third triangle at an edge.
    shape.add_triangle(50, 51, 60);                        // One that is there already.
    // It has no area, so triangles_of leaves it out on both sides.
    shape.add_triangle(5, 6, 5);
    std::swap(shape.faces[1], shape.faces[2]);  // One that turns against its neighbours.
    shape.faces.push_back(5);
    for (int i = 0; i < 5; ++i) shape.faces.push_back(shape.add_point(i, i * i, 0));

    expect_round_trip(shape);
    const std::vector<int32_t> map = compress(shape)->vertex_map;
    // The sheet has 81 points and 7 are added, which makes 88; 87 must come back, without the
    // unused one.
    EXPECT_EQ(std::ssize(map), shape.point_count() - 1);
    EXPECT_EQ(std::ranges::count(map, unused), 0);
}

TEST(Edgebreaker, StripsComeBackAsStripsWhereTheFormAndTheSurfaceAllow) {
    const auto form_after = [](const Shape& shape, int version) {
        edgebreaker_config config = for_version(version);
        config.face_form = FaceForm::strips;
        const DecompressedShell shell = expect_round_trip(shape, config);
        // The sheet below takes 5 strips of 15 words, 75 in all, while its 60 triangles one by one
        // would take 240. Equal sizes thus mean that the strips were kept.
        EXPECT_EQ(shell.faces.size() == shape.faces.size(), shell.face_form == FaceForm::strips);
        return shell.face_form;
    };
    Shape sheet = as_strips(shapes::sheet(5, 6), 6, 7, 7);
    EXPECT_EQ(form_after(sheet, 906), FaceForm::strips);
    EXPECT_EQ(form_after(as_strips(shapes::ring(4, 8), 5, 8, 9), 906), FaceForm::strips);
    EXPECT_EQ(form_after(sheet, 905), FaceForm::polygons);
    // The first strip now begins 7 7 8, a triangle without area, and point 0 is no longer used.
    // Such a strip cannot come back as it was, so polygons are expected even at 906.
    sheet.faces[2] = sheet.faces[1];
    EXPECT_EQ(form_after(sheet, 906), FaceForm::polygons);
}

TEST(Edgebreaker, TheVersionChoosesFormAndCodings) {
    using Start = std::array<uint8_t, 4>;
    // One entry for each of `versions`, in the same order, since `start` moves on with the loop.
    // The bytes change at 601, 651 and 906.
    const Start starts[] = {{0, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 1, 0}, {1, 0, 1, 0}, {1, 0, 1, 0}, {2, 0, 3, 3}};
    for (const Start* start = starts; const int version : versions) {
        const std::vector<uint8_t> bytes = compress(shapes::disc(2, 5), for_version(version))->workspace;
        EXPECT_EQ((Start{bytes[0], bytes[1], bytes[2], bytes[3]}), *start++) << version;
    }
}

TEST(Edgebreaker, BitCountsAndTheCallersBoxAreUsed) {
    const Shape shape = shapes::sphere(6, 7);
    edgebreaker_config config;
    // One bit leaves just the two ends of the box on x, while at 29 bits a step on z is far below
    // the rounding allowance.
    config.point_bits = {1, 16, 29};
    config.normal_bits = {24, 4, 11};
    expect_round_trip(shape, config);

    config.box = {-2, -3, -4, 5, 6, 7};
    expect_round_trip(shape, config);
    EXPECT_FALSE(edgebreaker_decompress(compress(shape, config)->workspace)) << "the box is not stored";
}

TEST(Edgebreaker, MinusOneKeepsADefault) {
    const Shape shape = shapes::sphere(6, 7);
    edgebreaker_config config;
    config.point_bits = config.normal_bits = {-1, -1, -1};
    config.vertex_capacity_factor = config.target_version = -1;
    EXPECT_EQ(compress(shape, config).value().workspace, compress(shape)->workspace);
    // Only -1 stands for the default; another negative factor is declined, as are NaN and a huge
    // one.
    for (const float factor : {-2.f, NAN, 1e30f}) {
        config.vertex_capacity_factor = factor;
        EXPECT_FALSE(compress(shape, config)) << factor;
    }
}

TEST(Edgebreaker, NormalsOfAnyLengthGoWithoutPoints) {
    const Shape shape = shapes::sphere(5, 5);
    // The points of a unit sphere are unit vectors themselves. Made three times as long, they must
    // come back at length 1, so the plain points serve as the expected normals.
    std::vector<float> normals = shape.points;
    for (float& value : normals) value *= 3;
    for (const int version : {651, 1024, 1025}) {
        const auto compressed =
            edgebreaker_compress(shape.point_count(), {}, normals, shape.faces, for_version(version));
        const DecompressedShell shell = edgebreaker_decompress(compressed.value().workspace).value();
        EXPECT_TRUE(shell.points.empty());
        expect_within_half_a_step(shape.points, shell.normals, compressed->vertex_map,
                                  QuantizationBox{-1, -1, -1, 1, 1, 1}, default_bit_counts);
    }
}

TEST(Edgebreaker, DeclinesBitCountsThatTheVersionOrTheCodingCannotHold) {
    const auto takes = [](int bits, int version) {
        edgebreaker_config config = for_version(version);
        config.point_bits[0] = bits;
        return compress(shapes::disc(2, 5), config).has_value();
    };
    EXPECT_TRUE(takes(16, 999));
    EXPECT_FALSE(takes(17, 999));
    EXPECT_TRUE(takes(17, 1000));
    EXPECT_FALSE(takes(0, 1000));
    EXPECT_FALSE(takes(33, 1000));
    EXPECT_FALSE(takes(32, 1000)) << "a seed at the top of the box";
    EXPECT_FALSE(takes(16, 600)) << "a residual beyond 16 bits";
}

TEST(Edgebreaker, DeclinesShellsThatItCannotTake) {
    const auto with_words = [](std::vector<int32_t> words) {
        // This sheet has points 0 to 24, so 25 is the first index out of range.
        Shape shape = shapes::sheet(4, 4);
        shape.faces.insert(shape.faces.end(), words.begin(), words.end());
        return shape;
    };
    Shape loose, crowded = shapes::sheet(1, 1), pinched = shapes::sphere(4, 4);
    // The 20 triangles lie on the same three positions, but each has points of its own: sharing
    // goes by index, not by place.
    for (int i = 0; i < 20; ++i) loose.add_piece({{0, 0, 0, 1, 0, 0, 0, 1, 0}, {3, 0, 1, 2}});
    // Four points and 8 words to begin with; 7 more triangles make 36 words, 9 for each point.
    for (int i = 0; i < 7; ++i) crowded.add_triangle(0, 0, 0);
    // Point 0 is already ringed by triangles of the sphere, and the new triangle touches them at
    // that point only.
    pinched.add_triangle(0, pinched.add_point(2, 0, 0), pinched.add_point(0, 2, 0));

    const std::pair<const char*, Shape> cases[] = {
        {"empty", {}},
        {"no faces", {loose.points, {}}},
        {"hole", with_words({-3, 0, 1, 6})},
        {"no such point", with_words({3, 0, 1, 25})},
        {"cut run", with_words({3, 0})},
        {"no shared points", loose},
        {"9 words for each point", crowded},
        {"closed fan and another", pinched},
        {"too many vertices", shapes::torus(3, 3)},
    };
    for (const auto& [what, shape] : cases) EXPECT_FALSE(compress(shape)) << what;

    Shape infinite = shapes::sheet(4, 4);
    infinite.points[0] = INFINITY;
    EXPECT_FALSE(compress(infinite));
}

}  // namespace
}  // namespace w3d
