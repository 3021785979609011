/*
 * Checks how the attributes of a shell's vertices, faces and edges survive being written and read,
 * in binary and text and at many target versions. A table of hand-written entries pins the exact
 * spelling, and each row is relayed from one syntax to the other and back. The later tests build
 * shells through setters or by filling arrays directly, write them, read the bytes again and
 * compare. The words of exists bits, which say which element carries which attribute, are the
 * state that most of these tests turn on. The last tests cover errors, size limits and the budget
 * of bytes for one opcode.
 */
#include <numbers>
#include <numeric>
#include <random>

#include "dwf/w3dtk/shapes/attribute_codings.h"
#include "tests/mesh/shapes.h"
#include "tests/w3d/shells.h"

using namespace w3d;
using namespace w3d::test;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

namespace {

// With these flags normals and parameters go out as plain floats, where they would otherwise be
// packed into a few bits each.
constexpr uint32_t exact = Write_Exact_Normals | Write_Exact_Parameters;

// Parses the stream and hands each item straight on to a writer for the other syntax. Reader and
// writer share one version, so only the spelling can change. The streams carry on with no end of
// file, which is why the expected result is a request for more data.
std::string rewritten(const std::string& stream, Syntax from, Syntax to, int version, uint32_t flags, size_t chunk) {
    Writer writer(to, version);
    writer.options.write_flags = flags;
    Relay reader(writer, from, version);
    EXPECT_EQ(reader.parse(stream, chunk), TK_NeedMoreData) << reader.message;
    return writer.bytes();
}

// One stretch of attribute entries in both syntaxes, with the version and write flags under which
// each form must turn into the other. A row that names neither is tried at the newest version with
// packing allowed.
struct Spelt {
    std::string binary, text;
    int version = newest_version;
    uint32_t flags = 0;
};

// Objects at namespace scope are built from top to bottom, so these strings must stay above the
// table and above each other in this order, since each is used in building the next ones.
const std::string no_box = "Bounding_Box=0 0 0 0 0 0|", settings = "Compression_Scheme=1|Bits_Per_Sample=8|";
const std::string index_settings = "Compression_Scheme=1|" + no_box + "Bits_Per_Sample=8|";
// Lowest and highest index, four floats without use here, then eight bits per value. Packed
// indices fill little-endian 32-bit words from the high end. So FF FF 00 00 is the word 0000FFFF
// and gives 2 2 7 7, while 00 00 00 FF holds two indices, 7 and 2, and two bytes of padding.
const std::string index_range = raw(2.f, 7.f, 0.f, 0.f, 0.f, 0.f) + "\x08";

// The text form spells the sub-opcode as eight hex digits, so entry(18) matches the binary byte
// 12.
std::string entry(int sub_opcode) { return printed("Optional_Opcode=0x%08X|", sub_opcode); }
// Opens an entry of the kind whose values are stored plainly. The 4 in the text is the byte 04
// that follows the sub-opcode in the binary rows.
std::string late(int sub_opcode, const std::string& group) {
    return entry(sub_opcode) + group + "{|Compression_Scheme=4|";
}

// The quantised values lie at the ends of their ranges, so that they come back exactly.
const Spelt spelt[] = {
    {hex("01 01 03") + raw(8) + hex("FF FF 0F E0 00 00 00 F0"),
     "+|" + entry(1) +
         "Vertex_Normals{|Compression_Scheme=1|Bits_Per_Sample=3|Vertex_Normal_Count=4|"
         "Vertex_Normals=1 -1 -1 -1 1 1 1 1 1 1 1 1|}|-",
     906},
    {hex("02 01 08 01 02  FF 00 FF"),
     "+|" + entry(2) + "-|Vertex_Normals{|Vertex_Normal_Count=1|Progress=2|Vertex_Normals=1 -1 1|}", 649},
    {hex("12 01 03") + raw(0.f, 0.f, 1.f),
     "+|" + entry(18) + "-|Vertex_Normals{|Normal_Count=1|Progress=3|Normals=0 0 1|}", 906, exact},
    {hex("13") + std::string(32, 0), "+|" + entry(19) + "-|Vertex_Normals{|Normals=0 0 0 0 0 0 0 0|}", 907, exact},
    {hex("03 01 01") + raw(2.f, 7.f) + "\x08" + raw(4) + hex("FF 00 FF 00"),
     entry(3) + "Parameters{|Compression_Scheme=1|Parameter_Width=1|All_Parameters=2 7 2 7|Bounding_Box=0 "
                "0|Bits_Per_Sample=8|}",
     1175},
    {hex("03 01 08") + raw(0.f, 0.f, 0.f, 1.f, 2.f, 3.f) + hex("00 00 00 FF FF FF 00 FF 00 FF 00 00"),
     entry(3) + "Parameters{|-|" + settings + no_box + "All_Parameters=0 0 0 1 2 3 0 2 0 1 0 0|+|}", 649},
    {hex("04 01") + raw(1.f, 2.f, 3.f, 1.f, 2.f, 3.f) + hex("08 01 01") + raw(3) + hex("00 00 00"),
     entry(4) + "Parameters{|Compression_Scheme=1|" + no_box +
         "Bits_Per_Sample=8|Parameter_Count=1|Parameter_Indices=1|All_Parameters=0 0 0 1 2 3 0 0 0 0 0 0|}",
     1174},
    {hex("1C 01") + raw(1.f, 2.f, 3.f, 4.f), entry(28) + "Parameters{|Parameter_Width=1|All_Parameters=1 2 3 4|}", 1175,
     exact},
    {hex("1B 02 01 03") + raw(1.f, 2.f),
     entry(27) + "Parameters{|Parameter_Width=2|Parameter_Count=1|Parameter_Indices=3|Parameters=1 2|}", 1175, exact},
    {hex("05 01 08") + raw(12) + hex("FF 00 00 00 FF 00 00 00 FF FF FF FF"),
     entry(5) + "Vertex_Color{|" + settings + "Point_Count=4|Vertex_Face_Color=1 0 0 0 1 0 0 0 1 1 1 1|}", 650},
    {hex("08 01 08 02 00 03") + raw(6) + hex("FF 00 00 00 FF 00"),
     entry(8) + "Vertex_Marker_Color{|" + settings +
         "Count=2|Progress=0|Progress=3|Vertex_Edge_Color_Count=2|Vertex_Edge_Color=1 0 0 0 1 0|}"},
    {hex("0A 02 01 03  FF 00 00 00 FF 00"),
     entry(10) +
         "Vertex_Marker_Color{|Count=2|Progress=1|Progress=3|Vertex_Marker_Color=1 0 0|Vertex_Marker_Color=0 1 0|}",
     649},
    {hex("0B 01") + index_range + raw(4) + hex("FF FF 00 00"),
     entry(11) + "Vertex_Indices{|" + index_settings + "Point_Count=4|Vertex_Face_Index=2 2 7 7|}"},
    {hex("0E 01") + index_range + hex("02 01 02") + raw(4) + hex("00 00 00 FF"),
     entry(14) + "Vertex_Indices{|" + index_settings +
         "Count=2|Progress=1|Progress=2|Vertex_Edge_Index_Count=2|Vertex_Edge_Index=7 2|}"},
    {hex("0F") + raw(1.f, 2.f, 3.f, 4.5f), entry(15) + "Vertex_Indices{|Vertex_Marker_Index=1 2 3 4.5|}", 649},
    {hex("15 04 01 00 01 01"), late(21, "Vertex_Marker_Visibilities") + "Visibilities=\1\0\1\1|}"s, 1105},
    {hex("16 04") + raw(1) + hex("02 00"),
     late(22, "Vertex_Marker_Visibilities") + "Visibilities=1|Progress=2|Visibilities=\0|}"s},
    {hex("17 04 01 02 1F 04"), late(23, "Vertex_Marker_Symbols") + "Symbols=01 02 1F 04|}"},
    {hex("18 04") + raw(3) + hex("00 01 03  FF 02") + "ab" + hex("1F FF 00"),
     late(24, "Vertex_Marker_Symbols") + "Symbol_Count=3|Progress=0|Progress=1|Progress=3|Symbols=255|String_Length=2|"
                                         "Symbol_Strings=ab|Symbols=31|Symbols=255|String_Length=0|Symbol_Strings=|}",
     1160},
    {hex("1A 04") + raw(1) + "\1" + raw(2.5f),
     late(26, "Vertex_Marker_Sizes") + "Size_Count=1|Progress=1|Sizes=2.500000|}"},
    {hex("21 FF 00 00 00 FF 00"), entry(33) + "Face_Color{|Face_Color=1 0 0 0 1 0|}", 649},
    {hex("22 01 08 01 01") + raw(3) + hex("FF 00 FF"),
     entry(34) + "Face_Color{|" + settings + "Count=1|Progress=1|Face_Count=2|Face_Color=0 0 0 1 0 1|}"},
    {hex("23 01") + index_range + raw(4) + hex("00 00 00 FF"),
     entry(35) + "Face_Indices{|" + index_settings + "Face_Count=2|Face_Colors_by_Index=7 2|}"},
    {hex("24 01 01") + raw(3.5f), entry(36) + "Face_Indices{|Count=1|Progress=1|Face_Colors_by_Index=3.5|}", 649},
    {hex("26 04") + raw(1) + "\1" + raw(0.f, 0.f),
     late(38, "Face_Normals") + "Face_Normal_Count=1|Progress=1|Face_Normals=0 0|}"},
    {hex("28 04") + raw(1) + "\1A", late(40, "Face_Visibilities") + "Visiblity_Count=1|Progress=1|Visibilities=A|}"},
    {hex("29 04") + "AB", late(41, "Face_Patterns") + "Face_Patterns=AB|}"},
    {hex("2A 04") + raw(1) + "\1B", late(42, "Face_Patterns") + "Pattern_Count=1|Progress=1|Face_Pattern=B|}"},
    {hex("33 0A 02  05 01 01"), entry(51) + "Face_Regions{|Compression_Scheme=2|Face_Regions=5 6|}", 705},
    {hex("33 10  2C 01 FF FF"), entry(51) + "Face_Regions{|Compression_Scheme=0|Face_Regions=300 -1|}"},
    {hex("48 04") + raw(1) + "\4" + raw(.5f, 0.f, 1.f),
     late(72, "Face_Color") + "Color_Count=1|Progress=4|Colors=0.5 0 1|}"},
    {hex("4A 04") + raw(1) + "\4" + raw(3.f), late(74, "Edge_Indices") + "Index_Count=1|Progress=4|Indices=3.000000|}"},
    {hex("4B 04") + std::string(40, 0), late(75, "Edge_Normals") + "Edge_Normals=0 0 0 0 0 0 0 0 0 0|}"},
    {hex("4D 04") + "ABCDE", late(77, "Edge_Visibilities") + "Visibilities=ABCDE|}"},
    {hex("50 04") + raw(1) + hex("04 FF 01") + "x",
     late(80, "Edge_Patterns") + "PatternCount=1|Progress=4|Patterns=255|String_Length=1|Pattern_Strings=x|}"},
    {hex("51 04") + raw(1.f, 2.f, 3.f, 4.f, 5.f), late(81, "Edge_Weights") + "Weights=1 2 3 4 5|}"},
    {hex("63 29 00"), entry(99) + "+|TKE_Close_Segment/|TKE_Termination/|-|-|/TKE_Shell|+", 705},
};

// A chunk of one byte makes the reader stop and resume at every possible place, also in the middle
// of a float or a string.
TEST(ShapeAttributes, EntriesAsSpelt) {
    for (const auto& [entries, items, version, flags] : spelt) {
        SCOPED_TRACE(items);
        const std::string binary = square_with(entries), text = square_text_with(items);
        // This check is given no write flags, so rows that need some are covered by the two
        // rewrites below alone.
        if (flags == 0) expect_forms(binary, text, version);
        EXPECT_EQ(rewritten(binary, Binary, Text, version, flags, 1), text);
        EXPECT_EQ(rewritten(text, Text, Binary, version, flags, 1), binary);
    }
}

TEST(ShapeAttributes, ValuesGoToTheListedElementsInAscendingOrder) {
    // A repeated index brings no value of its own, except in a packed block, where the last one is left over.
    const TK_Shell shell = read_shell(square_with(hex("1A 04") + raw(3) + hex("03 01 03") + raw(5.f, 6.f) +
                                                  hex("06 01 08 02 02 02") + raw(6) + hex("FF 00 FF 00 FF 00")));
    // The list 3 1 3 names two elements. In ascending order vertex 1 takes the 5 and vertex 3 the
    // 6.
    EXPECT_THAT(shell.marker_sizes, ElementsAre(0, 5, 0, 6));
    // The list 2 2 has six packed values. Vertex 2 takes the first three, FF 00 FF, and the other
    // three go to nobody.
    EXPECT_THAT(shell.vertex_face_colors, ElementsAre(0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 0, 0));
    // Each entry sets its own bit, and vertex 0, which neither list names, keeps an empty word.
    EXPECT_THAT(shell.vertex_exists, ElementsAre(0, Marker_Size, Vertex_Face_Color, Marker_Size));
}

TEST(ShapeAttributes, NormalsAsAnglesAndInUnknownSchemes) {
    // In 8 bits: the azimuth at three quarters of its range, and the angle from y at half of it.
    const TK_Shell shell = read_shell(square_with(hex("02 07 08 01 01") + raw(4) + hex("00 00 80 BF")));
    // The four bytes form the word BF800000, read from the top: BF is 191 of 255, about three
    // quarters, and 80 is 128 of 255, about a half. The rounding of both codes turns the vector by
    // less than the tolerance.
    EXPECT_THAT(std::span(shell.normals).subspan(3, 3), Pointwise(FloatNear(0.02f), {0.f, 0.f, 1.f}));
    // Scheme 2 is not known for normals. The data is stepped over and the shell is left without
    // attributes, but the stream stays readable.
    EXPECT_FALSE(read_shell(square_with(hex("01 02 08") + raw(1) + "x")).HasOptionals());
    // At version 649 no byte count stands before the packed data, so the length has to come from
    // the bits and the number of vertices.
    EXPECT_FALSE(read_shell(square_with(hex("01 02 03") + "xy"), Binary, 649).HasOptionals());
    // Rounding can leave a unit vector slightly longer than 1, and the arc cosine of such a y
    // would be NaN. The angle has to come out as 0.
    EXPECT_THAT(normals_cartesian_to_polar(std::array{0.f, 1.0000001f, 0.f}), ElementsAre(0, 0));
}

// One and the same block is read as face indices and as vertex indices. Its codes 00 and FF stand
// for the ends of the range, 2.999995 and 3.2. For faces the first becomes 3, and 3.2 is too far
// from a whole number to move. For vertices 2.999995 stays as it is.
TEST(ShapeAttributes, OnlyIndicesOfFacesAreSnapped) {
    const std::string block = "\1" + raw(2.999995f, 3.2f, 0.f, 0.f, 0.f, 0.f) + "\x08" + raw(4) + hex("00 00 FF 00");
    const TK_Shell shell = read_shell(square_with("\x23" + block + "\x0B" + block));
    EXPECT_THAT(shell.face_indices, ElementsAre(3, 3.2f));
    EXPECT_EQ(shell.vertex_face_indices[0], 2.999995f);
}

// Takes over only the geometry, so a test starts with no attribute arrays and no exists words.
TK_Shell shell_of(const shapes::Shape& shape) {
    TK_Shell shell;
    shell.points = shape.points;
    shell.faces = shape.faces;
    return shell;
}

// Sends one setter's values through a default write and read. The square has 4 vertices, 2
// triangles and, with the diagonal, 5 edges, which gives the counts below: 12 floats for vertex
// colours, 6 for face colours and 15 for edge colours.
TEST(ShapeAttributes, WhatASetterIsGivenComesBackFromTheStream) {
    // As good for colours as for normals and indices.
    static constexpr float floats[] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 0, 1, 0, 0};
    static constexpr uint8_t bytes[] = {1, 0, 3, 4, 5};
    // Takes the setter and the array it should fill as member pointers, so that one body serves
    // floats and bytes.
    const auto check = [](auto set, const auto* values, auto array, size_t count) {
        TK_Shell shell;
        shell.SetPoints(4, std::array<float, 12>{0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}.data());
        // The 8 is the length of the list, in which each triangle is led by its number of corners.
        shell.SetFaces(8, std::array{3, 0, 1, 2, 3, 0, 2, 3}.data());
        (shell.*set)(values);
        const auto read = read_shell(written(shell)).*array;
        // The lengths are compared as well, so a result with too few or too many values fails. The
        // tolerance leaves room for colours and normals that were packed.
        return std::ranges::equal(read, std::span(values, count),
                                  [](float a, float b) { return std::abs(a - b) < 0.01f; });
    };
    using S = TK_Shell;
    // A single call of SetVertexColors fills three arrays, for faces, edges and markers. Each of
    // them must come back by itself.
    for (const auto colors : {&S::vertex_face_colors, &S::vertex_edge_colors, &S::vertex_marker_colors})
        EXPECT_TRUE(check(&S::SetVertexColors, floats, colors, 12));
    for (const auto indices : {&S::vertex_face_indices, &S::vertex_edge_indices, &S::vertex_marker_indices})
        EXPECT_TRUE(check(&S::SetVertexIndices, floats, indices, 4));
    EXPECT_TRUE(check(&S::SetVertexMarkerSymbols, bytes, &S::marker_symbols, 4));
    EXPECT_TRUE(check(&S::SetFaceColors, floats, &S::face_colors, 6));
    EXPECT_TRUE(check(&S::SetFaceIndices, floats, &S::face_indices, 2));
    EXPECT_TRUE(check(&S::SetFaceNormals, floats, &S::face_normals, 6));
    EXPECT_TRUE(check(&S::SetFacePatterns, bytes, &S::face_patterns, 2));
    EXPECT_TRUE(check(&S::SetEdgeColors, floats, &S::edge_colors, 15));
    EXPECT_TRUE(check(&S::SetEdgeIndices, floats, &S::edge_indices, 5));
    EXPECT_TRUE(check(&S::SetEdgeNormals, floats, &S::edge_normals, 15));
    EXPECT_TRUE(check(&S::SetEdgeVisibilities, bytes, &S::edge_visibilities, 5));
    EXPECT_TRUE(check(&S::SetEdgePatterns, bytes, &S::edge_patterns, 5));
}

// The greatest angle between them, in degrees.
float turned(std::span<const float> given, std::span<const float> got) {
    EXPECT_EQ(got.size(), given.size());
    // The cosine of no angle at all. Starting here also keeps a quotient that rounds to slightly
    // over 1 away from acos.
    double least = 1;
    for (; !got.empty(); got = got.subspan(3), given = given.subspan(3)) {
        const auto product = [](auto a, auto b) {
            // The 0.0 makes the sum a double. With lengths of 1e10 the product of two squared
            // lengths reaches 1e40, beyond the range of a float.
            return std::inner_product(a.begin(), a.begin() + 3, b.begin(), 0.0);
        };
        // Dividing by both lengths leaves the cosine of the angle, and the smallest cosine belongs
        // to the greatest angle.
        least = std::min(least, product(given, got) / std::sqrt(product(given, given) * product(got, got)));
    }
    return float(std::acos(least) * 180 / std::numbers::pi);
}

// Normals of very small and very large length must keep their direction. How far they may turn
// depends on the coding, the version and whether floats are written in full. Only the cases with
// packed normals get a bound of several degrees.
TEST(ShapeAttributes, OnlyTheDirectionOfANormalCounts) {
    const struct {
        uint8_t coding;
        int version;
        uint32_t flags;
        float most_degrees;
    } cases[] = {{0, newest_version, 0, 6.5f},
                 {0, newest_version, exact, 0.05f},
                 {0, 906, 0, 13.6f},
                 {0, 906, exact, 0.05f},
                 {TK_Shell::Edgebreaker, newest_version, 0, 13.6f}};
    for (const auto& [coding, version, flags, most_degrees] : cases) {
        for (const float length : {1e-10f, 0.7f, 5.f, 1e10f}) {
            SCOPED_TRACE(testing::Message() << int(coding) << ' ' << version << ' ' << flags << ' ' << length);
            TK_Shell shell = shell_of(shapes::sphere(6, 8));
            // The setters take a bare pointer, so this must hold at least as many normals as the
            // sphere has vertices, faces or edges, whichever are most.
            std::vector<float> normals;
            while (normals.size() < 3 * 200) normals.insert(normals.end(), {length * 0.6f, length * 0.8f, 0});
            shell.suboptions = coding;
            shell.SetVertexNormals(normals.data());
            if (!coding) {
                shell.SetFaceNormals(normals.data());
                shell.SetEdgeNormals(normals.data());
            }
            Writer writer(Binary, version), again(Binary, version);
            writer.options.write_flags = again.options.write_flags = flags;
            writer.put(shell);
            TK_Shell got = read_shell(writer.bytes(), Binary, version);
            EXPECT_LT(turned(shell.normals, got.normals), most_degrees);
            // At version 906 face and edge normals are not written, so there is nothing to
            // compare. Where they are written they go out as plain floats, hence the narrow bound
            // even without the exact flags.
            if (got.has_arrays(Element::edge)) {
                EXPECT_LT(turned(shell.face_normals, got.face_normals), 0.05f);
                EXPECT_LT(turned(shell.edge_normals, got.edge_normals), 0.05f);
            }
            // Codes give vectors of about unit length, and a copy gets the same codes.
            again.put(got);
            EXPECT_LT(turned(got.normals, read_shell(again.bytes(), Binary, version).normals), 0.05f);
        }
    }
}

// Arrays may be filled directly, without words that say who owns what. Such an array counts as
// given to every element, and the reader's shell then has the words spelt out.
TEST(ShapeAttributes, ArraysWithoutExistsWordsBelongToAllElements) {
    for (const uint8_t coding : {0, +TK_Shell::Edgebreaker}) {
        TK_Shell shell = shell_of(shapes::sphere(6, 8));
        shell.suboptions = coding;
        shell.normals = shell.points;
        // A colour component of 1 is an end of the packed range, so it comes back exactly and can
        // be compared with plain equality.
        shell.vertex_face_colors.assign(shell.points.size(), 1);
        if (!coding) shell.face_colors.assign(3 * shell.face_count(), 1);
        const std::string bytes = written(shell);
        TK_Shell got = read_shell(bytes);
        EXPECT_THAT(got.vertex_exists, testing::Each(Vertex_Normal | Vertex_Face_Color));
        EXPECT_EQ(got.vertex_face_colors, shell.vertex_face_colors);
        EXPECT_EQ(got.face_colors, shell.face_colors);
        // Writing them leaves nothing behind that would stand in the way of others.
        EXPECT_EQ(written(shell), bytes);
        // Had writing stored exists words in the shell, this new array would have no bits in them
        // and would be dropped.
        shell.vertex_marker_colors = shell.vertex_face_colors;
        EXPECT_EQ(read_shell(written(shell)).vertex_marker_colors, shell.vertex_marker_colors);

        // Exists words speak for every array, also when they give it to nobody.
        shell = std::move(got);
        // The shell now has the words that were read, and they hold no bit for edge colours, so
        // this array must not be written. Neither must the normals, whose bit is cleared from
        // every word while their array stays.
        shell.vertex_edge_colors = shell.vertex_face_colors;
        for (uint32_t& word : shell.vertex_exists) word &= ~Vertex_Normal;
        got = read_shell(written(shell));
        EXPECT_EQ(got.vertex_exists, std::vector<uint32_t>(shell.point_count(), Vertex_Face_Color));
    }
}

// Arrays are filled directly first, while no exists words are there. The setter that follows
// creates the words, and it must mark the owners of the earlier arrays in them too, or those
// arrays would vanish on writing.
TEST(ShapeAttributes, SettersTakeNoOtherArrayFromItsElements) {
    TK_Shell shell = shell_of(shapes::sheet(2, 3));
    ASSERT_EQ(shell.ListEdges(), 0);
    // The list holds two points for each edge.
    const size_t edges = shell.edges->size() / 2;
    shell.normals.assign(shell.points.size(), 0);
    // Only vertex 0 gets a normal that is not zero. A zero vector counts as no normal, so vertex 0
    // is the only carrier expected below.
    shell.normals[1] = 1;
    shell.vertex_face_colors.assign(shell.points.size(), 1);
    // Serves only as a supply of floats: one size per vertex is needed and the points offer three.
    shell.SetVertexMarkerSizes(shell.points.data());
    shell.face_colors.assign(3 * shell.face_count(), 1);
    shell.SetFaceNormals(std::vector<float>(3 * shell.face_count(), 1).data());
    shell.edge_weights.assign(edges, 2);
    shell.SetEdgeVisibilities(std::vector<uint8_t>(edges, 1).data());

    const TK_Shell got = read_shell(written(shell));
    EXPECT_EQ(got.vertex_face_colors, shell.vertex_face_colors);
    EXPECT_THAT(got.carriers(Element::vertex, Vertex_Normal, got.point_count()), ElementsAre(0));
    EXPECT_EQ(got.face_colors, shell.face_colors);
    EXPECT_EQ(got.edge_weights, shell.edge_weights);
}

// Whole numbers must come back exactly, whatever number of bits is asked for. With 5 bits there
// are 32 codes. Spread from 5 to 65535 they lie about 2114 apart, and 300 would come back as 5, so
// the writer may not simply round to them.
TEST(ShapeAttributes, WholeIndicesComeBackWhole) {
    const std::vector<float> cases[] = {
        {0, 1, 2, 3, 4, 5, 6, 7}, {0, 255, 256, 1}, {5, 300, 65'535, 1000}, {-3, 2, 4, 8'388'608}, {0.5f, 1, 1.2f, 3}};
    for (const int bits : {5, 8, 16}) {
        for (const std::vector<float>& indices : cases) {
            TK_Shell shell;
            shell.SetPoints(int(indices.size()));
            shell.SetVertexFaceIndices(indices.data());
            Writer writer;
            writer.options.index_bits = bits;
            writer.put(shell);
            const std::vector<float> got = read_shell(writer.bytes()).vertex_face_indices;
            for (size_t i = 0; i < indices.size(); ++i) {
                const bool is_whole = indices[i] == std::trunc(indices[i]);
                // Other values may be off by half a step. The last case runs from 0.5 to 3, and 5
                // bits divide that 2.5 into 31 steps.
                EXPECT_NEAR(got[i], indices[i], is_whole ? 0 : 2.5f / 31 / 2) << bits << ' ' << indices.back();
            }
        }
    }
}

// A range that reached to infinity would leave no usable steps for the finite values.
TEST(ShapeAttributes, InfiniteParametersSpoilNoOthers) {
    TK_Shell shell;
    shell.SetPoints(4);
    shell.SetVertexParameters(std::array{1.f, 3.f, 1.f, INFINITY}.data(), 1);
    EXPECT_THAT(read_shell(written(shell)).parameters, ElementsAre(1, 3, 1, INFINITY));
    // This version has no parameter width, so each value is padded to three components. The
    // infinite one becomes 3, the greatest finite value.
    EXPECT_THAT(read_shell(written(shell, Binary, 1174), Binary, 1174).parameters,
                ElementsAre(1, 0, 0, 3, 0, 0, 1, 0, 0, 3, 0, 0));
}

// Six faces, with regions in each of the four schemes. Reading is checked first on entries whose
// runs do not match the shape, then writing is checked byte for byte.
TEST(ShapeAttributes, Regions) {
    // Byte 1 follows the opcode. It is replaced by the value that it has in a shell with
    // attributes, so that entries and a closing zero can be appended.
    const std::string start = written(shell_of(shapes::sheet(1, 3))).replace(1, 1, "\x18");
    const auto regions = [&](const char* entry) { return read_shell(start + '\x33' + hex(entry) + '\0').face_regions; };
    // Scheme 1 gives the run of faces for regions 0, 1, 2 and so on. Region 0 has 2 faces, region
    // 1 none, region 2 none since FF is -1, and region 3 has 3. The sixth face is left at 0.
    EXPECT_THAT(regions("09 04  02 00 FF 03"), ElementsAre(0, 0, 3, 3, 3, 0));
    // Scheme 3 holds pairs of region and run. The run of region 7 is far longer than the shape and
    // is cut at the sixth face, so region 8 gets nothing.
    EXPECT_THAT(regions("03 02 00 00 00  07 00 00 00 FF FF FF 7F  08 00 00 00 01 00 00 00"),
                ElementsAre(7, 7, 7, 7, 7, 7));

    // The low bits of the first byte are the scheme, and the rest is the size of its numbers: 08
    // for one byte, 00 for four. Thus 09 lists runs from region 0, with 2, 3 and 1 faces. 0B lists
    // pairs, 08 one region per face, and 02 a first region and then the runs that count up from
    // it.
    const std::pair<std::vector<int32_t>, const char*> cases[] = {
        {{0, 0, 1, 1, 1, 2}, "09 03 02 03 01"},
        {{0, 2, 2, 2, 2, 2}, "0B 02 00 01 02 05"},
        {{0, 2, 2, 2, 2, 0}, "08 00 02 02 02 02 00"},
        {std::vector(6, INT32_MAX), "02 01 00 00 00 FF FF FF 7F 06 00 00 00"},
    };
    for (const auto& [values, entry] : cases) {
        TK_Shell shell = shell_of(shapes::sheet(1, 3));
        shell.SetFaceRegions(values.data());
        EXPECT_EQ(written(shell), start + '\x33' + hex(entry) + '\0');
        EXPECT_EQ(regions(entry), values);
        // Version 704 has no entry for regions, so the attribute list is opened and closed with
        // nothing in it.
        EXPECT_EQ(written(shell, Binary, 704), start + '\0');
    }
}

// Gives each attribute to all elements or to a random half of them. Floats come in threes that are unit vectors.
void decorate(TK_Shell& shell, bool all, std::mt19937& random) {
    shell.SetVertexExists();
    shell.SetFaceExists();
    shell.SetEdgeExists();
    // The loop below makes three floats per element, which fits the parameters only at this width.
    shell.parameter_width = 3;
    for (const AttributeCoding& coding : attribute_codings()) {
        std::vector<uint32_t>& exists = shell.exists(coding.element);
        // The bit is also cleared where the draw fails, so the outcome does not depend on what the
        // words held before.
        for (uint32_t& word : exists) word = all || random() % 2 ? word | coding.bit : word & ~coding.bit;
        std::visit(
            [&]<class T>(std::vector<T> ShapeAttributes::*member) {
                std::vector<T>& values = shell.*member;
                values.clear();
                while (values.size() < 3 * exists.size()) {
                    // With a scale of 200 every component still fits in a byte. The angle stays
                    // between 0 and 1, so no component is negative and the same threes serve as
                    // colours and as normals.
                    const float angle = float(random() % 100) / 100, scale = std::is_same_v<T, float> ? 1 : 200;
                    values.insert(values.end(), {T(scale * 0.6f * std::cos(angle)), T(scale * std::sin(angle)),
                                                 T(scale * 0.8f * std::cos(angle))});
                }
                if (coding.width == 1) values.resize(exists.size());
            },
            coding.values);
    }
}

// Compares one attribute, element by element. Who carries it must agree everywhere, but the values
// only where it is carried, because the others are not in the stream.
void expect_same_attribute(const TK_Shell& got, const TK_Shell& given, const AttributeCoding& coding, float tolerance) {
    const std::vector<uint32_t>& exists = given.exists(coding.element);
    ASSERT_EQ(got.exists(coding.element).size(), exists.size());
    std::visit(
        [&](auto member) {
            ASSERT_EQ((got.*member).size(), (given.*member).size());
            const size_t width = (given.*member).size() / exists.size();
            for (size_t i = 0; i < (given.*member).size(); ++i) {
                ASSERT_EQ(got.exists(coding.element)[i / width] & coding.bit, exists[i / width] & coding.bit);
                if (!(exists[i / width] & coding.bit)) continue;
                ASSERT_NEAR((got.*member)[i], (given.*member)[i], tolerance) << i;
            }
        },
        coding.values);
}

// The versions stand in pairs on either side of a change in the format. The three bits of the
// variant choose the syntax, all or some elements, and exact or packed floats. The fixed seed
// repeats the same shapes on each run.
TEST(ShapeAttributes, AllComeBackOnAllAndOnSomeElementsAtEveryVersion) {
    std::mt19937 random(3);
    for (const int version : {649, 650, 906, 907, 1104, 1105, 1174, 1175}) {
        for (int variant = 0; variant < 8; ++variant) {
            const Syntax syntax = Syntax(variant & 1);
            // Indices of one byte and of two.
            TK_Shell shell = shell_of(random() % 2 ? shapes::sheet(2, 3) : shapes::sheet(15, 15));
            decorate(shell, variant & 2, random);
            Writer writer(syntax, version);
            writer.options.write_flags = variant & 4 ? exact : 0;
            // Packed normals need this many bits to stay within the tolerance used below.
            writer.options.normal_bits = 24;
            ASSERT_EQ(writer.put(shell), TK_Ok) << writer.message;
            // The answer follows the version last written. The shell holds every kind of array
            // each time, yet at 1104 it is 0.
            EXPECT_EQ(shell.GetNeededVersion(), version >= 1175 ? 1175 : version >= 1105 ? 1105 : 0);

            const TK_Shell got = read_shell(writer.bytes(), syntax, version);
            for (const AttributeCoding& coding : attribute_codings()) {
                SCOPED_TRACE(printed("version %d, variant %d, sub-opcode %d", version, variant, coding.all));
                // Eight bits leave an error of up to half of 1/255, about 0.002. Text and the late
                // attributes are not packed, so there only the printing of floats may show.
                const float tolerance = syntax == Binary && !coding.is_late() ? 0.004f : 0.00001f;
                if (version >= 1105 || !coding.is_late()) expect_same_attribute(got, shell, coding, tolerance);
            }
            EXPECT_EQ(got.has_arrays(Element::edge), version >= 1105);

            Toolkit reader(syntax, version);
            reader.parse(writer.bytes());
            EXPECT_LE(writer.state.opcode_bytes, reader.state.opcode_bytes) << "a writer must take what a reader does";

            const std::string first = writer.bytes();
            writer.put(shell);
            // A second write must append the very same bytes, so the first may have changed
            // neither the shell nor the writer in a way that shows.
            EXPECT_EQ(writer.bytes(), first + first);
        }
    }
}

TEST(ShapeAttributes, AreWrittenOnlyIfTheyCanBeRead) {
    // Leaves its shell only so many of the bytes that an opcode may take.
    struct Crowded : TK_Shell {
        explicit Crowded(size_t left) : left(left) {}
        void fields(Coder& io) override {
            // Uses up all but the given part of the budget before the shell's own fields run, in
            // writing and in reading alike.
            io.once([&] { io.charge(limits::opcode_bytes - left); });
            TK_Shell::fields(io);
        }
        size_t left;
    };
    std::mt19937 random(1);
    for (const bool all : {true, false}) {
        TK_Shell shell = shell_of(shapes::sheet(20, 20));
        decorate(shell, all, random);
        // Each symbol now brings a string of its own, which adds to what the entry takes.
        std::ranges::fill(shell.marker_symbols, named_by_string);
        Crowded crowded(0);
        // Assigns only the base part, so the budget of the crowded shell stays untouched.
        static_cast<TK_Shell&>(crowded) = std::move(shell);
        Writer writer;
        while (writer.put(crowded) != TK_Ok) crowded.left += 1000;

        // The loop has found, to the nearest 1000, the smallest budget with which writing
        // succeeds. A reader held to the same budget must manage too.
        Toolkit reader;
        reader.ReplaceOpcodeHandler(TKE_Shell, new Crowded(crowded.left));
        EXPECT_EQ(reader.parse(writer.bytes()), TK_NeedMoreData) << crowded.left << reader.message;
    }
}

// The size of an index follows from the number of vertices. With 255 of them the last is 254 and
// fits in one byte. With 256 it is 255 and already takes two, and from 65536 on an index takes
// four.
TEST(ShapeAttributes, IndicesWidenWithTheShape) {
    for (const auto& [count, number] :
         {std::pair(255, hex("FE")), {256, hex("FF 00")}, {65535, hex("FE FF")}, {65536, raw(65535)}}) {
        TK_Shell shell;
        shell.SetPoints(count);
        shell.SetVertexNormals();
        shell.SetVertexMarkerVisibilities();
        // The calls above make room but give nothing to any vertex, so the last one is the only
        // carrier and its index is the only one written.
        shell.vertex_exists.back() = Vertex_Normal | Marker_Visibility;
        const std::string bytes = written(shell), one = raw(1).substr(0, number.size());
        // In a packed entry the count is as wide as the index, while the plain entry checked next
        // always has a count of four bytes.
        EXPECT_THAT(bytes, testing::HasSubstr(hex("02 07 05") + one + number + raw(4)));
        EXPECT_THAT(bytes, testing::EndsWith(hex("16 04") + raw(1) + number + hex("00 00")));
        EXPECT_EQ(read_shell(bytes).vertex_exists, shell.vertex_exists);
    }
}

// What the target version has no form for is changed or left out, and the stream stays readable at
// that version.
TEST(ShapeAttributes, WhatAnOlderTargetCannotHold) {
    TK_Shell shell =
        read_shell(square_with(hex("1C 01") + raw(1.f, 2.f, 2.f, 1.f) + hex("18 04") + raw(1) + hex("00 FF 01 78")));
    EXPECT_THAT(read_shell(written(shell, Binary, 1174), Binary, 1174).parameters,
                ElementsAre(1, 0, 0, 2, 0, 0, 2, 0, 0, 1, 0, 0));
    // A symbol named by a string can be held from 1160 on. Below that it becomes symbol 0.
    EXPECT_THAT(read_shell(written(shell, Text, 1159), Text, 1159).marker_symbols, ElementsAre(0, 0, 0, 0));
    EXPECT_EQ(shell.GetNeededVersion(), 1160);
    // Nested items need version 705, so for 704 the whole entry goes and the bare square is left.
    EXPECT_EQ(converted(square_with(hex("63 29 00")), Binary, Binary, 704), square_with(""));
}

// The square has 4 vertices, 2 faces and 5 edges, so 4, 2 and 5 are the first indices out of
// range. Its four packed colours at 8 bits need 12 bytes, which is why a block of 11 is refused.
TEST(ShapeAttributes, Refused) {
    const std::tuple<std::string, const char*, int> cases[] = {
        {hex("1D"), "unrecognized case in TK_Polyhedron::Read", 1555},
        {hex("64"), "unrecognized case in TK_Polyhedron::Read", 1555},
        {hex("12 05"), "invalid vertex normal count in TK_Polyhedron::read_vertex_normals", 1555},
        {hex("02 01 08 01 04"), "invalid vertex normal index (2)", 1555},
        {hex("06 01 08 01 04"), "invalid vertex index during set color", 1555},
        {hex("06 01 04"), "invalid vertex index during set color(2)", 649},
        {hex("0C 01 04"), "invalid vertex index during set color by index (2)", 649},
        {hex("22 01 08 01 02"), "invalid face index during set color", 1555},
        {hex("52 04") + raw(1) + "\5", "invalid edge index during read edge weights", 1555},
        {hex("52 04") + raw(-1), "", 1555},
        {hex("1C 04"), "invalid vertex parameter width", 1555},
        {hex("03 01 00"), "invalid vertex parameter width", 1555},
        {hex("05 01 08") + raw(11) + std::string(11, 0), "invalid packed attribute", 1555},
        {hex("05 01 00") + raw(0), "invalid packed attribute", 1555},
        {hex("05 01 20") + raw(48) + std::string(48, 0), "invalid packed attribute", 1555},
        {hex("01 07 02 00"), "invalid packed attribute", 649},
        {hex("33 18"), "unknown region compression", 1555},
    };
    for (const auto& [entry, message, version] : cases)
        EXPECT_EQ(read_error(square_with(entry), Binary, version), message);

    // Three colours are announced for two faces.
    EXPECT_EQ(read_error(square_text_with(entry(33) + "Face_Color{|" + settings + "Face_Count=3|}"), Text),
              "an attribute's count does not fit its shape");
    EXPECT_EQ(read_error(square_text_with(late(26, "Sizes") + "Size_Count=1|Progress=-1|}"), Text),
              "invalid vertex index during read vertex marker sizes");

    TK_Shell shell = read_shell(square_with(hex("18 04") + raw(1) + hex("00 FF 00")));
    // The length is stored in one byte, so 255 is the longest string that can be written.
    shell.marker_symbol_strings[0].resize(256);
    EXPECT_EQ(write_error(shell), "string too long");
    // The earlier flaw stays in the shell. A wrong width is found before the long string, and
    // arrays of the wrong length before either, so the three flaws must be added in this order.
    shell.SetVertexParameters(std::array<float, 16>{}.data(), 4);
    EXPECT_EQ(write_error(shell), "invalid vertex parameter width");
    shell.face_colors.resize(3);
    EXPECT_EQ(write_error(shell), "attributes do not fit their shape");
}

// Each entry is a few bytes long but makes the reader work through arrays as large as the shell.
// The first switches the parameter width back and forth without naming a vertex, the second gives
// one run to all faces, and the third has normals in an unknown scheme. That work has to count
// against the opcode's budget, or the stream could go on without limit.
TEST(ShapeAttributes, SmallEntriesCannotBeRepeatedForEverOnALargeShell) {
    const std::string start = written(shell_of(shapes::sheet(100, 100))).replace(1, 1, "\x18");
    for (const char* entry : {"1B 01 00 00 1B 02 00 00", "33 11 01 00 FF 7F", "01 02 00 00 00 00 00"}) {
        std::string stream = start;
        for (int i = 0; i < 20'000; ++i) stream += hex(entry);
        EXPECT_EQ(read_error(stream), "opcode too large") << entry;
    }
}

}  // namespace
