/*
 * Checks how shells, meshes and polycylinders pass through the binary and text stream forms. Some
 * tests hold literal bytes against spelt-out text or values, while others build shapes, send them
 * through a Writer and a Toolkit reader and compare what comes back. The edgebreaker may reorder
 * points, so `numbered` stores each vertex's number as its marker size, and `triangles_of` and the
 * `map` vectors use those numbers to line up the two sides. Points quantized against the scene
 * need the same bounds set on writer and reader before a shell passes. The remaining tests cover
 * refused input, welding and edge lists.
 */
#include "dwf/w3dtk/geometry/primitives.h"
#include "dwf/w3dtk/shapes/grid_mesh.h"
#include "dwf/w3dtk/shapes/polycylinder.h"
#include "tests/mesh/shapes.h"
#include "tests/w3d/shells.h"

using namespace w3d;
using namespace w3d::test;
using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

namespace {

TEST(Shell, BothFormsAsSpelt) {
    // Bit 0x80 of the first byte after the opcode announces a second, two-byte option word, low
    // byte first: 94 04 00 reads as 0x94 and 0x0004. The level byte follows, shown as a number or,
    // for 0x41, as the letter A. The length before the face words counts the width byte too, so 06
    // covers one width byte and five one-byte words, of which FC reads as -4.
    const std::pair<std::string, std::string> cases[] = {
        {hex("53 10 02") + square_points + square_faces,
         "TKE_Shell{|SubOptions=0x00000010|LOD_Level=2|" + square_text + "}"},
        {hex("53 10 00") + raw(0) + hex("01 01 00 00 00 08"),
         "TKE_Shell{|SubOptions=0x00000010|LOD_Level=0|Points{|Point_Count=0|}|Faces{|Compression_Scheme=1|Face_List_"
         "Length=0|}|}"},
        {hex("53 94 04 00 00") + square_points + hex("01 06 00 00 00  08 FC 00 01 02 03"),
         "TKE_Shell{|SubOptions=0x00000094|SubOptions2=0x00000004|LOD_Level=0|Points{|Point_Count=4|"
         "Coordinates=0 0 0 1 0 0 1 1 0 0 1 0|}|Faces{|Compression_Scheme=1|Face_List_Length=5|Face_List=-4 0 1 2 "
         "3|}|}"},
        {hex("53 90 02 00 FF"), "TKE_Shell{|SubOptions=0x00000090|SubOptions2=0x00000002|LOD_Level=-1|}"},
        {hex("53 B0 00 01 41") + raw(1.f, 2.f, 3.f, 4.f, 5.f, 6.f),
         "TKE_Shell{|SubOptions=0x000000B0|SubOptions2=0x00000100|LOD_Level=A|Bounding_Box=1 2 3 4 5 6"},
        {hex("53 90 01 00 00 58") + raw(1.f, 2.f, 3.f) + '\0',
         "TKE_Shell{|SubOptions=0x00000090|SubOptions2=0x00000001|LOD_Level=0|+|TKE_Marker{|Point=1 2 "
         "3|}|TKE_Termination/|-|}"},
    };
    for (const auto& [binary, items] : cases) {
        SCOPED_TRACE(items);
        expect_forms(binary, lines(items));
    }
    // The face list is the single run -4 0 1 2 3, and it counts as two faces: the four points make
    // 4 - 2 = 2 triangles.
    EXPECT_EQ(read_shell(cases[2].first).face_count(), 2u);
    EXPECT_EQ(read_shell(hex("53 20 01") + raw(1.f, 2.f, 3.f, 4.f, 5.f, 6.f)).bounding[5], 6);
}

TEST(Shell, QuantizedPointsAsSpelt) {
    const std::string start = hex("53 11 00 01") + raw(2, 0.f, 0.f, 0.f, 255.f, 510.f, 1.f),
                      no_faces = hex("01 01 00 00 00 08");
    // One byte per coordinate, spread over the box from (0, 0, 0) to (255, 510, 1). The first
    // point is 0, 1 * 510 / 255 = 2 and 255 / 255 = 1, the second is 255, 4 and 0.
    const std::string bytes = hex("00 01 FF  FF 02 00");
    // In version 650 the byte count of the packed points stands between the width and the data. In
    // version 649 the data follows the width at once, so the reader must know the version to find
    // where the faces begin.
    for (const auto& [block, version] : {std::pair("\x08" + raw(6) + bytes, 650), {"\x08" + bytes, 649}}) {
        EXPECT_THAT(read_shell(start + block + no_faces, Binary, version).points, ElementsAre(0, 2, 1, 255, 4, 0));
        expect_stable(start + block + no_faces, Binary, version);
    }
    // With one bit per coordinate the bits are taken from the top of a little-endian 32-bit word.
    // The bytes 00 00 00 38 make 0x38000000, whose leading bits 001 110 put each coordinate at the
    // low or the high side of the box: (0, 0, 1) and (255, 510, 0).
    EXPECT_THAT(read_shell(start + "\1" + raw(4) + hex("00 00 00 38") + no_faces).points,
                ElementsAre(0, 0, 1, 255, 510, 0));
    // With no points, neither box nor packed block follows the count, and the face section comes
    // next.
    EXPECT_TRUE(read_shell(hex("53 11 00 01") + raw(0) + no_faces).points.empty());
}

TEST(Shell, FaceWordsAreAsNarrowAsGivesThemBack) {
    // Lists without negative words use the full unsigned range, so 255 still fits 8 bits and 65535
    // fits 16. A negative word makes them signed, which halves the range: 128 needs 16 bits and
    // 32768 needs 32. In version 649 even {-1, 3} goes out in 32 bits.
    const std::tuple<std::vector<int32_t>, int, int> cases[] = {
        {{1, 255}, 1555, 8},
        {{1, 256}, 1555, 16},
        {{1, 65535}, 1555, 16},
        {{1, 65536}, 1555, 32},
        {{-1, 127}, 650, 8},
        {{-1, 128}, 650, 16},
        {{-1, 32768}, 650, 32},
        {{-1, 3}, 649, 32},
        {[] {
             // A run of 129 points whose count, -129, is just below the -128 that a signed byte
             // can hold, so the count alone forces 16 bits although the indices are all 5.
             std::vector fan(130, 5);
             return fan[0] = -129, fan;
         }(),
         1555, 16},
    };
    for (const auto& [faces, version, bits] : cases) {
        TK_Shell shell;
        shell.faces = faces;
        const std::string bytes = written(shell, Binary, version);
        // The face words end the stream and the width byte stands right before them. For {1, 255}
        // in 8 bits the words take two bytes, so the width is the third byte from the end.
        EXPECT_EQ(bytes[bytes.size() - faces.size() * bits / 8 - 1], bits);
        EXPECT_EQ(read_shell(bytes, Binary, version).faces, faces);
    }
    // An old stream's hole is a long run, and the faces before it are good.
    const TK_Shell old = read_shell(
        hex("53 90 04 00 00") + square_points + hex("01 09 00 00 00 08 03 00 01 02 FD 00 01 03"), Binary, 649);
    // FD is read unsigned here, as 253 and not -3. That run asks for more words than are left, so
    // counting stops at the one whole face before it.
    EXPECT_EQ(old.faces[4], 253);
    EXPECT_EQ(old.face_count(), 1u);
}

TEST(Shell, AWorkspaceMadeByHand) {
    // The leading 52 is the size in bytes of what follows it: six words (24), four bytes, four
    // words (16), four bytes and a last word (4).
    const std::string workspace =
        raw(52, 2, 4, 16, 8, 4, 0) + hex("03 00 03 02") + raw(16, 2, 3, 1) + hex("00 A0 00 60") + raw(0);
    // The exact points come after the workspace without their own count, which is why the first
    // four bytes of `square_points` are cut off.
    const std::string stream = hex("53 50 00 05") + workspace + square_points.substr(4);
    const TK_Shell shell = read_shell(stream);
    EXPECT_THAT(shell.faces, ElementsAre(3, 0, 1, 2, 3, 0, 2, 3, 3, 3, 2, 1, 3, 3, 1, 0));
    EXPECT_THAT(shell.points, ElementsAre(0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0));
    EXPECT_EQ(converted(stream, Binary, Binary, newest_version, 1), converted(stream, Binary, Binary));
    // Before version 651 no exact points follow.
    EXPECT_EQ(read_shell(hex("53 50 00 05") + workspace, Binary, 650).point_count(), 4u);
}

// Each vertex has its own number as a marker size, and its place as a normal.
TK_Shell numbered(const shapes::Shape& shape) {
    TK_Shell shell;
    shell.points = shape.points;
    shell.faces = shape.faces;
    std::vector<float> numbers(shell.point_count()), normals = shape.points;
    std::iota(numbers.begin(), numbers.end(), 0.f);
    for (size_t i = 0; i < normals.size(); i += 3) {
        // The shift by 2 is stored in `normals` while the length is taken, so the division below
        // sees the shifted z. It keeps a point at the origin from having length zero: (0, 0, 0)
        // becomes (0, 0, 2) and then (0, 0, 1).
        const float length = std::hypot(normals[i], normals[i + 1], normals[i + 2] += 2);
        for (size_t k = i; k < i + 3; ++k) normals[k] /= length;
    }
    shell.SetVertexMarkerSizes(numbers.data());
    shell.SetVertexNormals(normals.data());
    return shell;
}

// By the numbers that `numbered` gave, each from its least corner on.
std::vector<Triangle> triangles_of(const TK_Shell& shell) {
    std::vector<Triangle> triangles;
    shell.face_list().for_each_face([&](std::span<const Loop> loops) {
        Triangle& triangle = triangles.emplace_back();
        for (int k = 0; k < 3; ++k) triangle[k] = int32_t(shell.marker_sizes[loops[0][k]]);
        // Rotating, unlike sorting the corners, keeps the winding. (5, 2, 9) becomes (2, 9, 5),
        // while its mirror image (5, 9, 2) becomes (2, 5, 9), so a flipped face still shows up as
        // a difference.
        std::ranges::rotate(triangle, std::ranges::min_element(triangle));
    });
    std::ranges::sort(triangles);
    return triangles;
}

TK_Shell numbered_strips() {
    TK_Shell shell = numbered(shapes::sheet(9, 9));
    shell.faces.clear();
    for (int row = 0; row < 9; ++row) {
        shell.faces.push_back(20);
        // Each strip zigzags between two rows of ten points. Row 0 gives 20, 10, 0, 11, 1 and so
        // on to 19, 9, which makes 18 triangles; the nine rows reach up to point 99.
        for (int at = 10 * row; at < 10 * row + 10; ++at) shell.faces.insert(shell.faces.end(), {at + 10, at});
    }
    return shell;
}

TEST(Shell, ShapesComeBackFromEveryCoding) {
    shapes::Shape pieces = shapes::disc(3, 7);
    pieces.add_piece(shapes::sphere(4, 5), 1);
    const shapes::Shape all[] = {shapes::disc(4, 9), shapes::sphere(6, 8), shapes::ring(3, 9), shapes::torus(6, 9),
                                 pieces};
    // The remainder by 6 picks one of the five shapes or, at 5, the strips, and the quotient is a
    // set of four switches from 0 to 15. Each source thus meets every combination. Round 47 has
    // remainder 5 and quotient 7: strips with edgebreaker, exact points and exact normals, but no
    // global quantization.
    for (unsigned round = 0; round < 6 * 16; ++round) {
        SCOPED_TRACE(round);
        const bool strips = round % 6 == 5;
        const unsigned choice = round / 6;
        Writer writer;
        writer.options.vertex_bits = writer.options.normal_bits = 36;
        writer.options.write_flags = (strips ? 0u : Write_No_Strips) | (choice & 1 ? Write_Edgebreaker : 0u) |
                                     (choice & 2 ? Write_Exact_Points : 0u) | (choice & 4 ? Write_Exact_Normals : 0u) |
                                     (choice & 8 ? Write_Global_Quantization : 0u);
        const Box scene{-2, -2, -2, 2, 2, 2};
        writer.SetSceneBounds(scene.data());
        // `all` has five entries, so index 5 must never reach it; the strips branch catches that
        // remainder.
        TK_Shell shell = strips ? numbered_strips() : numbered(shapes::shuffled(all[round % 6], round));
        shell.SuboptionsFromWriteFlags(writer, 0, true);
        ASSERT_EQ(writer.put(shell), TK_Ok);
        const std::string bytes = writer.bytes();
        // A second write of the same shell must give the same bytes, so writing may not leave
        // behind anything that changes the next result.
        writer.put(shell);
        EXPECT_EQ(writer.bytes(), bytes + bytes);

        std::vector<TK_Shell> read;
        Toolkit reader;
        // Globally quantized points are coded against the scene box, so the reader has to be given
        // the same one before it parses.
        reader.SetSceneBounds(scene.data());
        collect(reader, TKE_Shell, read);
        reader.parse(bytes, 1 + round % 40);
        ASSERT_EQ(read.size(), 1u) << reader.message;
        const TK_Shell& got = read[0];
        EXPECT_EQ(got.suboptions & (TK_Shell::Edgebreaker | TK_Shell::Strips),
                  shell.suboptions & (TK_Shell::Edgebreaker | TK_Shell::Strips));
        EXPECT_EQ(triangles_of(got), triangles_of(shell));
        // Entry i is the original number of the vertex that came back at place i. `picked` uses it
        // to put the source values into the order that was read.
        const std::vector<int32_t> map(got.marker_sizes.begin(), got.marker_sizes.end());
        // 36 bits for three coordinates are 12 each, or 4095 steps. Over the scene's side of 4,
        // rounding is off by at most half a step, 2 / 4095, and the extra 0.01 leaves room for
        // float error.
        EXPECT_THAT(got.points, Pointwise(FloatNear(choice & 2 ? 0 : 2.01f / 4095), picked(shell.points, 3, map)));
        EXPECT_THAT(got.normals, Pointwise(FloatNear(0.001f), picked(shell.normals, 3, map)));
        EXPECT_THAT(got.vertex_exists, testing::Each(Vertex_Normal | Marker_Size));
    }
}

TEST(Shell, PointsGetABoxOfTheirOwnWhereTheGivenOneIsForOthers) {
    const Box scene{-1, -1, -1, 1, 1, 1};
    for (const uint8_t coding : {0, +TK_Shell::Edgebreaker})
        for (const uint16_t global : {0, +TK_Shell::Global_Quantization})
            for (const float scale : {25.4f, 0.001f}) {
                SCOPED_TRACE(testing::Message() << int(coding) << ' ' << global << ' ' << scale);
                TK_Shell shell = numbered(shapes::sphere(6, 8));
                shell.suboptions = TK_Shell::Quantized_Points;
                shell.suboptions2 = global;
                const auto passed_on = [&] {
                    Writer writer;
                    Toolkit reader;
                    writer.SetSceneBounds(scene.data());
                    reader.SetSceneBounds(scene.data());
                    writer.put(shell);
                    std::vector<TK_Shell> read;
                    collect(reader, TKE_Shell, read);
                    reader.parse(writer.bytes());
                    return std::move(read.at(0));
                };
                // The first pass makes the shell one that was read, along with the box it was
                // coded in. Scaling the points afterwards makes that box wrong for them, which is
                // the state this test needs before the second pass.
                shell = passed_on();
                shell.suboptions |= coding;
                for (float& coordinate : shell.points) coordinate *= scale;
                const TK_Shell got = passed_on();
                const std::vector<int32_t> map(got.marker_sizes.begin(), got.marker_sizes.end());
                // Points shrunk under global quantization still lie inside the scene, so the scene
                // box is used and the error stays that of full size. Points grown by 25.4 leave
                // the scene and get a box that grows with them. The tolerance is half of one 8-bit
                // step over a side of 2, that is 2 / 510, with a little slack.
                const float size = global && scale < 1 ? 1 : scale;
                EXPECT_THAT(got.points, Pointwise(FloatNear(2.01f / 510 * size), picked(shell.points, 3, map)));
            }
}

TEST(Shell, ABoxThatWasReadStaysWithItsPoints) {
    // It is wider than they are.
    const std::string start = hex("53 11 00 01") + raw(2, 0.f, 0.f, 0.f, 255.f, 510.f, 1.f) + "\x08" + raw(6),
                      end = hex("00 01 FF  FE 02 00  01 01 00 00 00 08");
    TK_Shell shell = read_shell(start + end);
    // The points reach only 254 in x while the box reaches 255. Identical bytes show that the box
    // was kept and not tightened around the points, which would change the codes.
    EXPECT_EQ(written(shell), start + end);
    shell.points[0] = 254;
    EXPECT_THAT(read_shell(written(shell)).points, ElementsAre(254, 2, 1, 254, 4, 0));
    shell.suboptions = TK_Shell::Bounding_Only;
    // Once the points have been changed, the box written is the one around them now, with x from
    // 254 to 254, and not the 0 to 255 that was read.
    EXPECT_THAT(read_shell(written(shell)).bounding, ElementsAre(254, 2, 0, 254, 4, 1));
    shell.bounding = {1, 2, 3, 4, 5, 6};
    // A box set by hand is written as given, even though the points at x = 254 lie outside it.
    EXPECT_EQ(read_shell(written(shell)).bounding, shell.bounding);
}

TEST(Shell, InfiniteCoordinatesComeBackAndSpoilNoOthers) {
    const Box infinite_scene{-2, -2, -2, 2, 2, INFINITY};
    for (const int version : {600, newest_version})
        for (const uint8_t coding : {0, +TK_Shell::Edgebreaker})
            for (const bool in_shell : {true, false}) {
                SCOPED_TRACE(testing::Message() << version << ' ' << int(coding) << ' ' << in_shell);
                TK_Shell shell = numbered(shapes::sphere(6, 8));
                shell.suboptions = TK_Shell::Quantized_Points | coding;
                shell.suboptions2 = in_shell ? 0 : TK_Shell::Global_Quantization;
                if (in_shell) shell.points[7] = INFINITY;
                Writer writer(Binary, version);
                writer.SetSceneBounds(infinite_scene.data());
                ASSERT_EQ(writer.put(shell), TK_Ok);
                TK_Shell got = read_shell(writer.bytes(), Binary, version);
                // The edgebreaker gives them another order.
                std::ranges::sort(got.points);
                std::ranges::sort(shell.points);
                // An infinite coordinate inside the shell makes all its points come back exactly,
                // so the tolerance is zero. If only the scene is infinite, the points are still
                // quantized but over a finite box: half an 8-bit step over a side of 2 is about
                // 0.004.
                EXPECT_THAT(got.points, Pointwise(FloatNear(in_shell ? 0 : 0.005f), shell.points));
            }
}

TEST(Shell, WhatTheEdgebreakerCannotTakeGoesOutSimply) {
    const auto takes = [](auto change, int version = newest_version) {
        TK_Shell shell = numbered(shapes::sphere(6, 8));
        shell.suboptions = TK_Shell::Edgebreaker;
        change(shell);
        const TK_Shell got = read_shell(written(shell, Binary, version), Binary, version);
        // False means both that the edgebreaker was dropped and that faces and points came back
        // untouched and in their old order.
        return got.suboptions & TK_Shell::Edgebreaker || got.faces != shell.faces || got.points != shell.points;
    };
    EXPECT_TRUE(takes([](TK_Shell&) {}, 651));
    EXPECT_FALSE(takes([](TK_Shell&) {}, 650));
    EXPECT_FALSE(takes([](TK_Shell& shell) { shell.faces.resize(148); }));
    // Word 4 is the count of the second face, as the first one takes words 0 to 3. The sign alone
    // is enough to keep the edgebreaker away.
    EXPECT_FALSE(takes([](TK_Shell& shell) { shell.faces[4] = -3; }));
    // Values per face or per edge rule the edgebreaker out, while the marker sizes and normals per
    // vertex that `numbered` sets do not.
    EXPECT_FALSE(takes([](TK_Shell& shell) { shell.SetFaceVisibilities(); }));
    EXPECT_FALSE(takes([](TK_Shell& shell) { shell.SetEdgeWeights(); }));
}

TEST(Shell, PolygonsAreCompressedOnlyWhereFansKeepTheirShape) {
    // A fan from the first corner must turn the same way in every triangle. From the notch (1, 1)
    // the two cross products are 2 and 2. From the barb (0, 0) they are -2 and 6, so the fan would
    // cover ground outside the outline. A flat triangle, as from the corner on a side, does no
    // harm.
    const std::pair<std::vector<float>, bool> outlines[] = {
        {{0, 0, 0.1f, 0.3f, 0.3f, 0.9f, -1, 1}, true},  // convex, with a corner on a side
        {{1, 1, 2, 0, 1, 3, 0, 0}, true},               // an arrowhead, from its notch
        {{0, 0, 1, 1, 2, 0, 1, 3}, false},              // and from a barb
    };
    for (const auto& [outline, compressed] : outlines) {
        shapes::Shape shape = shapes::sphere(6, 8);
        shape.faces.push_back(4);
        for (size_t i = 0; i < 8; i += 2) shape.faces.push_back(shape.add_point(outline[i], outline[i + 1], 5));
        TK_Shell shell = numbered(shape);
        shell.suboptions = TK_Shell::Edgebreaker;
        const TK_Shell got = read_shell(written(shell));
        EXPECT_EQ(bool(got.suboptions & TK_Shell::Edgebreaker), compressed);
        // Compressed polygons come back as triangles, so the face list changes exactly when the
        // edgebreaker was used.
        EXPECT_EQ(got.faces == shell.faces, !compressed);
    }
}

TEST(Shell, AnOldTargetGetsTheBoxOfItsPoints) {
    TK_Shell shell = numbered(shapes::sphere(6, 8));
    shell.suboptions = TK_Shell::Edgebreaker | TK_Shell::Quantized_Points;
    shell.suboptions2 = TK_Shell::Global_Quantization;
    for (const int version : {805, 806}) {
        Writer writer(Binary, version);
        writer.SetSceneBounds(Box{-2, -2, -2, 2, 2, 2}.data());
        writer.put(shell);
        // This reader has no scene bounds. For version 805 the box is in the stream, so it parses
        // to the end and asks for more. For 806 the points refer to the scene box, and the reader
        // fails without one.
        EXPECT_EQ(Toolkit(Binary, version).parse(writer.bytes()), version == 805 ? TK_NeedMoreData : TK_Error);
    }
}

TEST(Shell, ALaterLevelNamesTheIndexOfTheFirst) {
    Writer writer;
    TK_Shell shell = read_shell(hex("53 10 00") + square_points + square_faces);
    shell.suboptions = 0;
    writer.SetLastKey(shell.key = 77);
    writer.put(shell);
    shell.lod_level = 1;
    // `Null` gives way to a full body when the writer knows the key: the second shell goes out
    // with the index 0 of the first, then its level 1. An unknown key leaves the shell null, as
    // the end of this test shows with 78.
    shell.suboptions2 = TK_Shell::Null;
    writer.put(shell);
    const std::string body = square_points + square_faces;
    EXPECT_EQ(writer.bytes(), hex("53 10 00") + body + hex("71  53 80 00 00") + raw(0) + "\1" + body);
    int offset = 0, length = 0, index = 0;
    EXPECT_EQ(writer.keys.GetKeyVariant(77, 1, offset, length, index), TK_Ok);
    // Three header bytes, the body and the byte 71 come first, so the offset points at the opcode
    // of the second shell.
    EXPECT_EQ(size_t(offset), 4 + body.size());

    std::vector<TK_Shell> read;
    Toolkit reader;
    collect(reader, TKE_Shell, read);
    // The tail of the stream is read alone and names index 0, which this call ties to key 5 in
    // place of the first shell.
    reader.AssignIndex(5);
    reader.parse(writer.bytes().substr(offset));
    EXPECT_EQ(read.at(0).key, 5);

    shell.key = 78;
    EXPECT_EQ(written(shell), hex("53 90 02 00 01"));
}

TEST(Shell, Collections) {
    const std::string start = hex("53 90 01 00 00"), marker = "X" + raw(1.f, 2.f, 3.f);
    const std::string mesh = hex("4D 08") + raw(1, 1, 0.f, 0.f, 0.f) + "\x63";
    // Neither the mesh nor the shell in it is kept, and the outer shell is not disturbed by them.
    const std::string stream = start + mesh + square_with("") + hex("00 00") + marker + '\0';
    EXPECT_EQ(converted(stream, Binary, Binary, newest_version, 1), start + marker + '\0');
    TK_Shell shell = read_shell(stream);
    EXPECT_EQ(shell.PopObject()->Opcode(), TKE_Marker);
    EXPECT_EQ(shell.PopObject(), nullptr);
    EXPECT_EQ(read_error(start + square_with("") + '\0'), "");

    TK_Shell made;
    made.AppendObject(std::make_unique<TK_Point>(read_one<TK_Point>(TKE_Marker, marker)));
    EXPECT_EQ(written(made), start + marker + '\0');

    std::string tubes;
    // Each empty polycylinder opens a list inside the one before and none is closed, so the depth
    // grows by a level per round until the reader refuses.
    for (int i = 0; i < 1000; ++i) tubes += "Q" + raw(0, 0) + hex("10 63");
    EXPECT_EQ(read_error(tubes), "nested too deeply");
}

TEST(Shell, Refused) {
    // `box` is 24 zero bytes, the size of six floats. The parentheses matter, as braces would make
    // a string of two characters.
    const std::string exact = hex("53 10 00"), quantized = hex("53 11 00 01"), box(24, 0);
    const char* bad_bits = "Invalid bits_per_sample detected in trivial_decompress_faces.";
    const std::pair<std::string, const char*> cases[] = {
        {hex("53 00") + raw(0), ""},
        {hex("53 11 00 02"), ""},
        {exact + raw(limits::count + 1), "bad Shell Point count"},
        {quantized + raw(-1), "bad Shell Point count"},
        {quantized + raw(limits::count) + box + "\x08" + raw(1) + "x", "invalid packed points"},
        {hex("53 91 08 00 00 01") + raw(1),
         "internal error: global quantization requested but no bounding is available"},
        {exact + raw(0) + "\1" + raw(0), bad_bits},
        {exact + raw(0) + "\1" + raw(1) + "\7", bad_bits},
        {exact + raw(0) + "\1" + raw(1) + "\x18", ""},
        {hex("53 50 00 05") + raw(3) + "abc", "edgebreaker read failed, called from TK_Shell::read_advanced"},
        {hex("53 50 00 05") + raw(24, 2, limits::count, 0, 0, 3, 0),
         "edgebreaker read failed, called from TK_Shell::read_advanced"},
    };
    for (const auto& [stream, message] : cases) EXPECT_EQ(read_error(stream), message);
    // The largest count allowed is not an error in itself; the reader just waits for the points.
    // One more is refused above.
    EXPECT_EQ(Toolkit().parse(exact + raw(limits::count)), TK_NeedMoreData);

    // The first list names point 4 where only 0 to 3 exist, and the second asks for four corners
    // with three words left. Both are 15 characters long, like the text they replace.
    for (const char* faces : {"3 0 1 2 3 0 2 4", "3 0 1 2 4 0 2 3"}) {
        std::string text = square_text_with("");
        EXPECT_EQ(read_error(text.replace(text.find("3 0 1 2 3"), 15, faces), Text), "bad Shell face list");
    }
}

TEST(Shell, WeldingKeepsTheAttributesOfWhatIsLeft) {
    // A triangle that collapses, and then two that share an edge once their points are welded.
    TK_Shell shell;
    // Within the tolerance of 0.01 point 3 falls on point 1 and point 5 on point 2, and old point
    // 4 becomes 3. The face 1 3 4 then has a corner twice and goes, while 3 4 5 turns into 1 3 2.
    shell.points = {0, 0, 0, 1, 0, 0, 0, 2, 0, /**/ 1, 0, 0.001f, 3, 3, 0, 0, 2, 0};
    shell.faces = {3, 1, 3, 4, 3, 0, 1, 2, 3, 3, 4, 5};
    shell.SetVertexMarkerSizes(std::array{10.f, 11.f, 12.f, 11.f, 14.f, 12.f}.data());
    shell.SetFaceRegions(std::array{7, 8, 9}.data());
    // Weights follow the edges ordered by higher point, then lower: 1-0, 2-0, 2-1, 3-1, 4-1, 4-3,
    // 5-3, 5-4. Welding drops 3-1 with its 0 and merges 5-3 into 2-1 and 4-3 into 4-1, pairs given
    // equal weights. That leaves 1, 2, 12, 14, 24.
    shell.SetEdgeWeights(std::array{1.f, 2.f, 12.f, 0.f, 14.f, 14.f, 12.f, 24.f}.data());
    shell.optimize = true;
    shell.distance_tolerance = 0.01;
    shell.NotifyObserver(nullptr);

    EXPECT_THAT(shell.faces, ElementsAre(3, 0, 1, 2, 3, 1, 3, 2));
    EXPECT_THAT(shell.marker_sizes, ElementsAre(10, 11, 12, 14));
    EXPECT_THAT(shell.face_regions, ElementsAre(8, 9));
    EXPECT_THAT(read_shell(written(shell)).edge_weights, ElementsAre(1, 2, 12, 14, 24));
}

TEST(Mesh, BothFormsAsSpelt) {
    const std::string grid = raw(1, 2, 1.f, 2.f, 3.f, 4.f, 5.f, 6.f), items = "Rows=1|Columns=2|Points=1 2 3 4 5 6|";
    expect_forms("M" + grid, lines("TKE_Mesh{|" + items + "}"), 100);
    expect_forms(
        hex("4D 88 00 01") + grid + hex("51 04") + raw(2.f) + '\0',
        lines(
            "TKE_Mesh{|SubOptions=0x00000088|SubOptions2=0x00000100|" + items +
            "Optional_Opcode=0x00000051|Edge_Weights{|Compression_Scheme=4|Weights=2|}|Optional_Opcode=0x00000000|}"));
    expect_forms(hex("4D 01") + raw(1, 2) + "\1" + raw(2, 1.f, 2.f, 3.f, 4.f, 5.f, 6.f) + "\x08" + raw(6) +
                     hex("00 00 00 FF FF FF"),
                 lines("TKE_Mesh{|SubOptions=0x00000001|" + items + "}"), 650);
}

TEST(Mesh, FacesAndEdges) {
    TK_Mesh mesh;
    mesh.rows = 2;
    mesh.columns = 3;
    mesh.ListEdges();
    EXPECT_EQ(mesh.face_count(), 4u);
    // Points 0 to 2 form the first row and 3 to 5 the second. Besides the seven grid lines there
    // is a diagonal in each cell, 3-1 and 4-2, since a cell is two triangles.
    EXPECT_THAT(*mesh.edges, ElementsAre(1, 0, 2, 1, 3, 0, 3, 1, 4, 1, 4, 2, 4, 3, 5, 2, 5, 4));
    const std::string empty = lines("TKE_Mesh{|SubOptions=0x00000000|Rows=0|Columns=5|Points=|}");
    EXPECT_EQ(read_one<TK_Mesh>(TKE_Mesh, empty, Text).face_count(), 0u);
}

TEST(Mesh, EdgesAreListedAnewForOtherFaces) {
    const std::vector<uint8_t> visibilities(33, 'v');
    TK_Mesh mesh;
    TK_Shell shell;
    // Mesh and shell outlive the loop, so the second pass meets the edges listed in the first. A 4
    // by 4 grid has 24 lines and 9 diagonals, 33 edges; a 3 by 3 grid has 12 and 4, 16 in all.
    // Keeping the old list would give the wrong size.
    for (const int side : {4, 3}) {
        mesh.rows = mesh.columns = side;
        mesh.SetPoints(side * side);
        EXPECT_EQ(mesh.SetEdgeVisibilities(visibilities.data()), 0);
        EXPECT_EQ(mesh.edge_visibilities.size(), side == 4 ? 33u : 16u);

        shell.points = mesh.points;
        shell.faces = side == 4 ? std::vector{3, 0, 1, 2, 3, 0, 2, 3} : std::vector{3, 0, 1, 2};
        EXPECT_EQ(shell.SetEdgeVisibilities(visibilities.data()), 0);
        EXPECT_EQ(shell.edge_visibilities.size(), side == 4 ? 5u : 3u);
    }
}

TEST(Mesh, InfiniteCoordinatesComeBack) {
    TK_Mesh mesh;
    mesh.suboptions = TK_Mesh::Quantized_Points;
    mesh.rows = 1;
    mesh.columns = 2;
    mesh.points = {1, 2, 3, 4, -INFINITY, 6};
    EXPECT_EQ(read_one<TK_Mesh>(TKE_Mesh, written(mesh)).points, mesh.points);
}

TEST(Mesh, Refused) {
    // Checking the product alone would not do: 65536 * 65536 wraps to 0 in 32 bits, and -1 * -1 is
    // a harmless-looking 1.
    for (const std::string& grid : {raw(4097, 4096), raw(65536, 65536), raw(-1, -1), raw(0, 1)}) {
        EXPECT_EQ(read_error(hex("4D 00") + grid), "bad Mesh Point count");
    }
    EXPECT_EQ(read_error(hex("4D 01") + raw(2, 2) + "\1" + raw(0)), "bad Mesh Point count");
    EXPECT_EQ(read_error(lines("TKE_Mesh{|SubOptions=0x00000000|Columns=5"), Text),
              "TK_Mesh::expected Rows: or its value not found");
}

TEST(PolyCylinder, BothFormsAsSpelt) {
    const std::string start = "Q" + raw(1, 1.f, 2.f, 3.f, 2, .5f, 4.f);
    const std::string stream = start + "\x1F" + raw(1.f, 0.f, 0.f, 0.f, 1.f, 0.f) + hex("19 04") + raw(9.f) + '\0';
    expect_forms(
        stream,
        lines("TKE_PolyCylinder{|Count=1|Points=1 2 3|Radius_Count=2|Radii=0.5 4|Flags=0x0000001F|Normals=1 0 0|"
              "Normals=0 1 0|Optional_Opcode=0x00000019|Vertex_Marker_Sizes{|Compression_Scheme=4|Sizes=9|}|"
              "Optional_Opcode=0x00000000|}"));
    // For version 804 only the low two flag bits survive, 1F becoming 03, and the normals and
    // attributes that the other bits announce are left out with them. For 704 nothing is written.
    EXPECT_EQ(converted(stream, Binary, Binary, 804), start + "\3");
    EXPECT_EQ(converted(stream, Binary, Binary, 704), "");
    EXPECT_EQ(read_error("Q" + raw(-1)), "bad TK_PolyCylinder count");
    EXPECT_EQ(read_error("Q" + raw(0, limits::count + 1)), "bad TK_PolyCylinder radius_count");
    EXPECT_EQ(read_error(start + hex("10 51 04")), "edge attributes of a shape without edges");
}

TEST(Polyhedron, TrivialPointsAsText) {
    // A bare polyhedron whose only field is the point block, so that its text form can be seen
    // without the rest of a shell or mesh.
    struct Cloud : Handler<Cloud, TK_Polyhedron> {
        Cloud() : Handler(TKE_Mesh) {}
        void fields(Coder& io) override { trivial_points(io, false, nullptr); }
    } cloud;
    cloud.points = {1, 2, 3};
    EXPECT_EQ(written(cloud, Text),
              lines("TKE_Mesh{|Points{|Compression_Scheme=1|Point_Count=1|Coordinates=1 2 3|}|}"));
}

}  // namespace
