// The decoder on workspaces that are put together here, without the compressor.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <bit>
#include <cstring>
#include <string>

#include "dwf/w3dtk/limits.h"
#include "dwf/w3dtk/mesh/edgebreaker/connectivity.h"
#include "dwf/w3dtk/mesh/edgebreaker/edgebreaker.h"
#include "tests/mesh/shapes.h"
#include "tests/support/strings.h"

namespace w3d {
namespace {

using testing::ElementsAre;
using Bytes = std::vector<uint8_t>;
using Words = std::vector<int32_t>;

// Ones and zeros, from the top of the first word on. Blanks are for the eye.
Words bits(const std::string& text) {
    Words words;
    for (int count = 0; const char digit : text) {
        if (digit == ' ') continue;
        if (count % 32 == 0) words.push_back(0);
        // Digit 0 lands in bit 31 of the first word and digit 33 in bit 30 of the second. Bits
        // after the last digit stay 0.
        words.back() |= (digit - '0') << (31 - count++ % 32);
    }
    return words;
}

// Numbers in the 16 bits that counts and seeds begin with.
std::string wide(std::initializer_list<int> numbers) {
    // Each number is stored with 0x7FFF added, top bit first: 0 becomes 0 and fifteen ones, 1
    // becomes 1 and fifteen zeros. Numbers from -32767 to 32768 fit.
    std::string text;
    for (const int number : numbers)
        for (int bit = 15; bit >= 0; --bit) text += char('0' + ((number + 0x7FFF) >> bit & 1));
    return text;
}

using testing_support::repeated;

// A workspace in parts, so that a test can name just what matters to it. Nothing is checked here,
// which lets the tests put together senseless ones as well.
struct Parts {
    int form;
    std::string ops;  // m stands for M'.
    int32_t point_count;
    Words extras = {};
    Words points = {};
    int points_coding = 0;
    Words normals = {};
    int normals_coding = 0;

    Bytes bytes() const {
        Bytes out;
        const auto add = [&](const Words& words) {
            for (const int32_t word : words)
                for (const uint8_t byte : std::bit_cast<std::array<uint8_t, 4>>(word)) out.push_back(byte);
        };
        // The header gives section lengths in bytes, not in words.
        const auto length = [](const Words& words) { return int32_t(4 * words.size()); };
        add({form | points_coding << 16 | normals_coding << 24, int32_t(ops.size()), length(extras), length(points),
             point_count});
        // Form 0 has no word for the normals, so its header is five words long and that of the
        // other forms six.
        if (form > 0) add({length(normals)});
        // An op's place in this string is its code, from C = 0 to M' = 6. The question mark gives
        // 7, which is no op.
        for (const char op : ops) out.push_back(uint8_t(std::string_view("CLERSMm?").find(op)));
        // The ops are padded with zeros to a whole word, so 5 ops take 8 bytes. The header still
        // gives their number without the padding.
        out.resize((out.size() + 3) / 4 * 4);
        for (const Words& section : {extras, points, normals}) add(section);
        return out;
    }
};

// With 11 bits, a code is its own value in this box.
const edgebreaker_decompress_config plain_box{QuantizationBox{0, 0, 0, 2047, 2047, 2047}};

// One digit for each point.
std::string spelled(const DecompressedShell& shell) {
    std::string text;
    FaceList(shell.faces, shell.point_count).for_each_run([&](const Run& run) {
        if (!text.empty()) text += ' ';
        for (const int32_t index : run.indices) text += std::to_string(index);
    });
    return text;
}

// Written out as bytes and not through Parts, so that the layout itself is held fast, in reading
// as in writing.
const Bytes tetrahedron{2, 0, 0,    0, 4, 0, 0, 0, 0x10, 0, 0, 0, 8, 0, 0, 0, 4, 0, 0, 0,    0, 0,    0, 0, 3, 0,
                        3, 2, 0x10, 0, 0, 0, 2, 0, 0,    0, 3, 0, 0, 0, 1, 0, 0, 0, 0, 0xA0, 0, 0x60, 0, 0, 0, 0};

// In these extras the flags 0x07 are followed by the number of sizes and the number of merges,
// then by the sizes and by two lists with an entry for each M'. The second workspace has sizes 3
// and 7, for its M and its M', and the entries 0 and 1.
const Parts two_merges{1, "SSmmLLLLLLLLLE", 8, {0x07, 2, 2, 6, 4, 1, 0, 2, 0}};
const Parts hole_and_merge{0, "SMmLLLLLLLLLE", 9, {0x07, 2, 1, 3, 7, 0, 1}};

TEST(EdgebreakerDecoder, ATetrahedronIsReadAndWrittenByteForByte) {
    const DecompressedShell shell = edgebreaker_decompress(tetrahedron).value();
    EXPECT_EQ(spelled(shell), "012 023 321 310");
    EXPECT_EQ(shell.point_count, 4u);
    EXPECT_TRUE(shell.points.empty());
    EXPECT_EQ(edgebreaker_compress(4, {}, {}, shell.faces)->workspace, tetrahedron);
}

TEST(EdgebreakerDecoder, EveryOpGivesItsTriangle) {
    // Dropped and merged vertices close up the numbering. In the first case with dummies, EEE
    // makes vertices 0 to 8; without 1 and 5 the first two triangles go, and 6, 7, 8 become the
    // points 4, 5, 6. In the case after it, 3 becomes 0 and 6 becomes 1, so 4 and 5 move up to 3
    // and 4, and 7 and 8 to 5 and 6.
    const std::pair<Parts, const char*> cases[] = {
        {{2, "", 0}, ""},
        {{0, "E", 3}, "012"},
        {{2, "EE", 6, {0}}, "012 345"},
        {{1, "LE", 4}, "013 312"},
        {{2, "RE", 4}, "012 023"},
        {{2, "CRE", 4}, "013 312 320"},
        {{2, "SEE", 5}, "013 312 034"},
        {{0, "SSELELE", 9}, "016 613 312 635 534 068 867"},
        {{1, "MLRLRE", 6, {0x01, 1, 3}}, "013 315 512 524 420 403"},
        {{1, "SmRLLRLE", 6, {0x07, 1, 1, 3, 0, 1}}, "013 314 412 423 320 023 035 534"},
        {two_merges, "015 513 317 713 315 514 413 317 716 615 510 017 713 312"},
        {hole_and_merge, "013 316 614 413 310 015 514 416 618 817 716 613 312"},
        // Dummies 1 and 1 + 4; vertices 3 and 3 + 3 merged into the points 0 and 1.
        {{2, "EEE", 7, {0x08, 2, 1, 4}}, "456"},
        {{2, "EEE", 7, {0x10, 4, 3, 0, 3, 1}}, "012 034 156"},
    };
    for (const auto& [parts, faces] : cases) {
        const auto shell = edgebreaker_decompress(parts.bytes());
        ASSERT_TRUE(shell) << parts.ops;
        EXPECT_EQ(spelled(*shell), faces) << parts.ops;
    }
}

TEST(EdgebreakerDecoder, TheOldFormsPredictFromTheForerunnerOfAMergedVertex) {
    // 16 bits each: 10 20 30, 1 -2 3, -5 0 0, 100 100 100.
    const Words shorts{0x0014000A, 0x0001001E, 0x0003FFFE, 0x0000FFFB, 0x00640000, 0x00640064};
    // Vertex 3 is merged into point 1 and has no numbers of its own. The vertex after it adds its
    // 100 to point 2, giving x = 6 + 100 = 106; starting from point 1 it would be 111.
    const auto shell = edgebreaker_decompress(Parts{0, "RCRE", 4, {0x10, 2, 3, 1}, shorts}.bytes(), plain_box);
    EXPECT_THAT(shell.value().points, ElementsAre(10, 20, 30, 11, 18, 33, 6, 18, 33, 106, 118, 133));
}

TEST(EdgebreakerDecoder, ANewVertexCompletesAParallelogram) {
    // A field of two bits holds its value plus 1, so 01 is 0 and 10 is 1. Two ones pass on to a
    // field of six bits, which holds the value plus 31: 100001 is 33, so 2.
    const std::string same = "01 01 01 ", x_plus_2 = "11 100001 01 01 ", y_plus_1 = "01 10 01 ";
    // Normals of 1 bit, so -1 or 1.
    const Parts parts{1,
                      "RCRE",
                      5,
                      {0x80, 1, 1, 1},
                      bits(same + x_plus_2 + y_plus_1 + x_plus_2 + same),
                      1,
                      bits(y_plus_1 + repeated(same, 4))};
    const DecompressedShell shell = edgebreaker_decompress(parts.bytes(), plain_box).value();
    // The loop's vertices each add to the one before. The R makes triangle 0 1 2, so the C stands
    // on the edge from 0 to 2, opposite 1: (0,0,0) + (2,1,0) - (2,0,0) = (0,1,0).
    EXPECT_THAT(shell.points, ElementsAre(0, 0, 0, 2, 0, 0, 2, 1, 0, 4, 1, 0, 0, 1, 0));
    EXPECT_THAT(shell.normals, ElementsAre(-1, 1, -1, -1, 1, -1, -1, 1, -1, -1, 1, -1, -1, 1, -1));
    EXPECT_FALSE(edgebreaker_decompress(parts.bytes())) << "without a box";
}

TEST(EdgebreakerDecoder, HolesAndMergesSetTheOppositeVertex) {
    // Gives the x of the vertex that the C brings, which shows the gate and the opposite vertex
    // that were in force. Vertex i of the first loop has x = i + 1, so the sums below are the two
    // gate ends less the opposite vertex. A hole's first vertex does not build on the loop: its
    // residual of 10 is its x.
    const auto last_x = [](Parts parts, const std::string& hole_vertices) {
        // The first loop has x = 1, 2, 3 ...; the vertex that the C brings lies just where it is expected.
        parts.points = bits(repeated("10 01 01 ", 6) + hole_vertices + "01 01 01");
        parts.points_coding = 1;
        return edgebreaker_decompress(parts.bytes(), plain_box).value().points[3 * parts.point_count - 3];
    };
    // After M' the gate runs from 4 to 1, and 1 is what the S saved.
    EXPECT_EQ(last_x({1, "SmCLLLLLLE", 7, {0x07, 1, 1, 3, 0, 1}}, ""), 5 + 2 - 2);
    // After M it runs from the hole's first vertex to 1, and 0 stays from the L.
    EXPECT_EQ(last_x({1, "LMCLLLLLLLE", 10, {0x01, 1, 3}}, "11 101001 01 01" + repeated("01", 6)), 10 + 2 - 1);
}

TEST(EdgebreakerDecoder, TheCombinedFormHasSeedsResidualsAndStrips) {
    const auto decode = [](const std::string& strips) {
        // The leading 10 announces strips; without them it is 01. Then come the counts, 3 seeds
        // and 1 residual, the seeds' coordinates, and the residual (0, 0, -1).
        const std::string stream = "10" + wide({3, 1}) + wide({5, 5, 5, 8, 5, 5, 5, 9, 5}) + "01 01 00" + strips;
        return edgebreaker_decompress(Parts{2, "LE", 4, {}, bits(stream), 3}.bytes(), plain_box);
    };
    const DecompressedShell shell = decode(wide({1, 0}) + "10").value();
    // Triangle 0 1 3 takes the seeds. Point 2 lies across its edge from 3 to 1: (8,5,5) + (5,9,5)
    // - (5,5,5) = (8,9,5), and the residual makes that (8,9,4).
    EXPECT_THAT(shell.points, ElementsAre(5, 5, 5, 8, 5, 5, 8, 9, 4, 5, 9, 5));
    EXPECT_EQ(shell.face_form, FaceForm::strips);
    EXPECT_EQ(spelled(shell), "0132");

    // Strips that leave the surface, or miss a part of it, give way to the triangles.
    for (const std::string& strips : {wide({1, 1}) + "10", wide({1, 0}) + "01", wide({0})}) {
        EXPECT_EQ(decode(strips).value().face_form, FaceForm::polygons);
        EXPECT_EQ(spelled(*decode(strips)), "013 312");
    }
    // Each strip has a first corner and a length, stored as the number of vertices less 3. Two
    // triangles have the corners 0 to 5, so 6 is the first that does not exist.
    EXPECT_FALSE(decode(wide({1, 6}) + "10")) << "no such corner";
    EXPECT_FALSE(decode(wide({1, 0}) + "00")) << "two vertices";
    // The wider field holds 36 - 31 = 5, so the strip would have 8 vertices and 6 triangles.
    EXPECT_FALSE(decode(wide({1, 0}) + "11 100100")) << "more than two triangles have room for";
}

TEST(EdgebreakerDecoder, ResidualsSpreadAcrossTheLastEdgeFirst) {
    // The seeds 0, 1 and 6 lie at the origin. The residuals of x are 1 to 6, for the points 8, 7, 3, 5, 4 and 2.
    std::string stream = "01" + wide({3, 6}) + repeated(wide({0}), 9) + "10 01 01";
    for (const char* x : {"100001", "100010", "100011", "100100", "100101"}) stream += std::string("11") + x + "01 01";
    const auto shell = edgebreaker_decompress(Parts{2, "SSELELE", 9, {}, bits(stream), 3}.bytes(), plain_box);
    std::vector<float> xs;
    for (size_t i = 0; i < shell.value().points.size(); i += 3) xs.push_back(shell->points[i]);
    // Each x is the sum of the edge's ends, less the opposite vertex, plus the residual. Point 8
    // gets 0 + 0 - 0 + 1 = 1, 7 gets 1 + 0 - 0 + 2 = 3, 3 gets 3, 5 gets 0 + 3 - 0 + 4 = 7, 4 gets
    // 7 + 3 - 0 + 5 = 15 and 2 gets 3 + 0 - 0 + 6 = 9. Crossing the edges in another order would
    // hand the residuals to other points.
    EXPECT_THAT(xs, ElementsAre(0, 0, 9, 3, 15, 7, 0, 3, 1));
}

TEST(EdgebreakerDecoder, RefusesWhatIsSenseless) {
    constexpr int32_t millions = 16'000'000;
    // Sixteen ones fill a 16-bit field, so that the value is taken from the wider one behind it.
    const std::string huge = repeated("1", 16) + "1000001" + repeated("0", 24);
    // Several are workspaces that decode elsewhere in these tests, with one thing changed. The
    // point counts follow from the ops: E closes a loop of three and each L adds a vertex to it,
    // so "E" needs 3 points and "LE" needs 4. Six points need 18 fields, where the stream that is
    // too short has 16.
    const std::pair<const char*, Parts> cases[] = {
        {"unknown form", {3, "E", 3}},
        {"unknown op", {1, "?E", 3}},
        {"unknown coding", {1, "E", 3, {}, bits(repeated("01", 9)), 2}},
        {"hole in the combined form", {2, "MLRLRE", 6, {0x01, 1, 3}}},
        {"no end", {1, "SE", 3}},
        {"no first loop", {1, "CCCE", 3}},
        {"loop used up", {1, "LLCCCE", 5}},
        {"repeated vertex", {2, "CCE", 3}},
        {"too few points", {2, "E", 2}},
        {"too many points", {2, "LE", 5}},
        {"millions of points", {2, "E", millions}},
        {"millions of seeds", {2, "E", 3, {}, bits("01" + huge + wide({0})), 3}},
        {"millions of strips", {2, "E", 3, {}, bits("10" + wide({3, 0}) + huge)}},
        {"millions of dummies", {2, "E", 3, {0x08, millions}}},
        {"hole of millions", {1, "ME", 3, {0x01, 1, millions}}},
        {"hole of minus millions", {1, "ME", 3, {0x01, 1, -millions}}},
        {"hole without size", {1, "MLRLRE", 6}},
        {"merge without split", {1, "mLE", 3, {0x07, 1, 1, 3, 0, 0}}},
        {"merge without offset", {1, "SmRLLRLE", 6, {0x03, 1, 1, 3, 0}}},
        {"merge beyond the loop", {1, "SmRLLRLE", 6, {0x07, 1, 1, 3, 0, 4}}},
        {"split beyond the loop", {1, "SmRLLRLE", 6, {0x07, 1, 1, 6, 0, 1}}},
        {"no such dummy", {2, "E", 2, {0x08, 1, 3}}},
        {"no such merge target", {2, "LE", 3, {0x10, 2, 3, 3}}},
        {"too few seeds", {2, "E", 3, {}, bits("01" + wide({1, 0, 5, 5, 5})), 3}},
        {"stream too short", {1, "EE", 6, {}, bits(repeated("01", 16)), 1}},
        {"last field all ones", {1, "E", 3, {}, bits(repeated("1", 129) + repeated("01", 8)), 1}},
        {"no bits", {1, "E", 3, {0x40, 11, 0, 11}, bits(repeated("01", 9)), 1}},
        {"33 bits", {1, "E", 3, {0x80, 11, 11, 33}, {}, 0, bits(repeated("01", 9))}},
    };
    for (const auto& [what, parts] : cases) EXPECT_FALSE(edgebreaker_decompress(parts.bytes(), plain_box)) << what;
}

TEST(EdgebreakerDecoder, SevenMillionTrianglesWithNormalsFitWhatAnOpcodeMayTake) {
    constexpr int triangles = 7'000'000;
    Bytes workspace = Parts{2, "", triangles / 2, {}, {}, 3, {}, 3}.bytes();
    // Overwrites the number of ops in the header's second word. The size is worked out from the
    // header, so the ops themselves need not be there.
    std::memcpy(&workspace[4], &triangles, sizeof triangles);
    EXPECT_LT(show_edgebreaker_decompress_size(workspace), limits::opcode_bytes);
}

// A reader judges the memory by the header, so these must fail before they are unpacked, not after.
TEST(EdgebreakerDecoder, NoMoreResidualsOrVerticesAreMadeThanTheHeaderClaims) {
    for (const int predicted : {0, 1}) {
        // The stream has a residual in both cases, so only the claimed count differs: 3 seeds and
        // 1 residual would make 4 points where the header has 3.
        const Words stream = bits("01" + wide({3, predicted}) + repeated(wide({0}), 9) + "01 01 01");
        EXPECT_EQ(edgebreaker::read_workspace(Parts{2, "E", 3, {}, stream, 3}.bytes()).has_value(), predicted == 0);
    }
    const edgebreaker::Workspace workspace = edgebreaker::read_workspace(hole_and_merge.bytes()).value();
    // The second argument is the most vertices that may be made. These ops make 9, so 8 is one too
    // few.
    EXPECT_TRUE(decode_ops(workspace, 9));
    EXPECT_FALSE(decode_ops(workspace, 8));
}

TEST(EdgebreakerDecoder, NestedSplitsAreCheapButEndlessMergingIsRefused) {
    // Each S adds one to the total length of the loops and each E uses up three. So n + count = 3
    // * (count + 1), which gives n = 2 * count + 3 = 40,003 points.
    constexpr int count = 20'000;
    EXPECT_TRUE(
        edgebreaker_decompress(Parts{2, repeated("S", count) + repeated("E", count + 1), 2 * count + 3}.bytes()));

    // Cuts a loop in halves and joins them again, over and over.
    const auto halving = [](int32_t times) {
        // Each S and its M' lengthen the loop by 2, each L shortens it by 1, and the E takes the
        // last 3. Ten rounds therefore need 20,000 + 20 - 3 = 20,017 times L.
        Parts parts{1, repeated("Sm", times) + repeated("L", count + 2 * times - 3) + "E", count, {0x07, times, times}};
        // Appends a size of 10,000 for each merge, and the next line two zeros for each.
        parts.extras.resize(3 + times, count / 2);
        parts.extras.resize(3 + 3 * times, 0);
        return edgebreaker_decompress(parts.bytes());
    };
    EXPECT_TRUE(halving(10));
    // A thousand merges of 10,000 vertices stand against some 24,000 ops, so the length of the
    // workspace alone does not bound the work.
    EXPECT_FALSE(halving(1000));
}

TEST(EdgebreakerDecoder, DamagedWorkspacesGiveNothingOrASoundShell) {
    std::vector<Bytes> workspaces{tetrahedron, two_merges.bytes(), hole_and_merge.bytes()};
    shapes::Shape shape = shapes::ring(1, 4);
    shape.add_piece(shapes::sphere(2, 3));
    for (const int version : {600, 700, 1000}) {
        edgebreaker_config config;
        // Few bits keep the workspaces short, which matters because every byte of them is changed
        // a dozen times below. The points serve as normals too.
        config.point_bits = config.normal_bits = {3, 3, 3};
        config.face_form = FaceForm::strips;
        config.target_version = version;
        workspaces.push_back(edgebreaker_compress(shape.point_count(), shape.points, shape.points, shape.faces, config)
                                 .value()
                                 .workspace);
    }
    for (const Bytes& whole : workspaces)
        for (size_t at = 0; at < whole.size(); ++at) {
            // Every shorter beginning must be refused, the empty one included.
            ASSERT_FALSE(edgebreaker_decompress(Bytes(whole.begin(), whole.begin() + at))) << "cut at " << at;
            // 0 to 6 are the codes of the ops, so that many of the changes still give a workspace
            // that can be read. The last two stay close to the old byte, and the cast wraps 0xFF +
            // 1 to 0.
            for (const int value : {0, 1, 2, 3, 4, 5, 6, 0x7F, 0x80, 0xFF, whole[at] + 1, whole[at] ^ 0x10}) {
                Bytes changed = whole;
                changed[at] = uint8_t(value);
                const auto shell = edgebreaker_decompress(changed, plain_box);
                // A refusal is a good answer to damage. Only a shell that is handed out has to
                // hold together, with faces that fit its points and three numbers for each point,
                // or none at all.
                if (!shell) continue;
                ASSERT_TRUE(FaceList(shell->faces, shell->point_count, shell->face_form).is_sound()) << at;
                for (const size_t size : {shell->points.size(), shell->normals.size()})
                    ASSERT_TRUE(size == 0 || size == 3 * shell->point_count) << at;
            }
        }
}

}  // namespace
}  // namespace w3d
