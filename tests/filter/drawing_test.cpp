/*
 * Feeds short opcode streams to the loader and compares the drawing that comes out: its objects,
 * layers, background, units, extent and the result code. The Objects tests go through draw() or
 * drawOne(), which put a page and a diagonal in front so that coordinates come back as written.
 * The Streams tests mostly call load() directly, because there the scaling, the header or the way
 * a stream ends is itself under test. Both work on the fixture's loadRequest and drawing. What a
 * test sets in loadRequest, such as a decoder, stays in force for its later loads, while drawing
 * shows the latest load.
 */
#include <cstring>

#include "Common/limits.h"
#include "tests/filter/support.h"
#include "tests/support/strings.h"

namespace filter_test {
namespace {

using testing::ElementsAre;
using testing::Field;

// ---- Objects ----

class Objects : public Filter {
protected:
    // A diagonal across the printable area keeps the scale at 1. It is not among the objects returned.
    std::vector<Object> draw(const std::string& opcodes) {
        // The space after the opcodes ends a last number that would otherwise run into whatever
        // stream() appends. The check is an EXPECT because ASSERT cannot be used in a function
        // that returns a value.
        EXPECT_EQ(load(stream(plotInfo("mm", "0 0 1000 1000") + "L 0,0 1000,1000 " + opcodes + " ")), 1) << opcodes;
        std::vector<Object> objects = drawing.objects();
        objects.erase(objects.begin());
        return objects;
    }

    Object drawOne(const std::string& opcodes) {
        const std::vector<Object> objects = draw(opcodes);
        EXPECT_EQ(objects.size(), 1u) << opcodes;
        // at() throws if nothing was drawn, so the test fails here instead of reading past the
        // end.
        return objects.at(0);
    }
};

// Compares type and points only. Pen, brush and font stay unchecked, so a test that cares about
// them has to read the object itself.
auto isObject(int32_t type, const Points& points) {
    return testing::AllOf(Field(&Object::type, type), Field(&Object::at, points));
}

// The count decides the type: one point, two for a line, three or more for a polyline, and with F
// on, a polygon. The filled P 1 9,9 encloses nothing and leaves no object, which is why five lists
// give four objects.
TEST_F(Objects, PointListsBecomePointsLinesAndPolygons) {
    EXPECT_THAT(draw("P 1 1,2 P 2 1,2 3,4 P 3 1,2 3,4 5,7 F P 1 9,9 P 3 1,1 5,1 3,4"),
                ElementsAre(isObject(VECTIQ_POINT, {{1, 2}}), isObject(VECTIQ_LINE, {{1, 2}, {3, 4}}),
                            isObject(VECTIQ_POLYLINE, {{1, 2}, {3, 4}, {5, 7}}),
                            isObject(VECTIQ_POLYGON, {{1, 1}, {5, 1}, {3, 4}})));
    // T is a strip in which each point after the second closes a triangle with the two before it,
    // so two points give nothing and four give two triangles. In the closed outlines below,
    // triangles that repeat a corner or an earlier triangle are dropped: T 4 1,1 1,5 5,1 1,1 would
    // give the same triangle twice and yields it once.
    EXPECT_THAT(draw("T 2 1,1 2,2 T 4 1,1 1,5 5,1 5,5"),
                ElementsAre(isObject(VECTIQ_POLYGON, {{1, 1}, {1, 5}, {5, 1}}),
                            isObject(VECTIQ_POLYGON, {{1, 5}, {5, 1}, {5, 5}})));
    // As pages give closed outlines.
    EXPECT_THAT(draw("T 4 1,1 1,5 5,1 1,1 T 5 1,1 1,1 1,5 5,1 5,5"),
                ElementsAre(isObject(VECTIQ_POLYGON, {{1, 1}, {1, 5}, {5, 1}}),
                            isObject(VECTIQ_POLYGON, {{1, 1}, {1, 5}, {5, 1}}),
                            isObject(VECTIQ_POLYGON, {{1, 5}, {5, 1}, {5, 5}})));
}

TEST_F(Objects, TakeColourWeightAndPattern) {
    // Red is the lowest byte of a colour, so 1,2,3 becomes 0x030201. At scale 1 the weight of 30
    // arrives unchanged in both widths.
    const Object polygon = drawOne("(Color 1,2,3,255)(LineWeight 30) F P 3 1,1 5,1 3,4");
    EXPECT_EQ(std::tuple(polygon.pen.color, polygon.brush.color), std::tuple(0x030201u, 0x030201u));
    EXPECT_EQ(std::tuple(polygon.pen.width, polygon.pen.realWidth, polygon.brush.style), std::tuple(30, 30.0, 0));
    // C picks from the map counting from 0, so C 1 is the second entry, 10,20,30.
    EXPECT_EQ(drawOne("(ColorMap 2 0,0,0,255 10,20,30,255) C 1 L 1,1 2,2").pen.color, 0x1E140Au);
    // A weight of 1 is the thinnest line and is handed on as a real width of 0.
    EXPECT_EQ(drawOne("(LineWeight 1) L 1,1 2,2").pen.realWidth, 0);

    // Pairs of the pattern byte and the pen style expected for it. 99 stands for numbers without a
    // pattern and falls back to style 0.
    const std::pair<char, int32_t> styles[] = {{1, 0},  {2, 1},  {3, 2},  {4, 3},  {5, 1},  {13, 1},
                                               {14, 4}, {15, 3}, {16, 3}, {17, 2}, {18, 0}, {99, 0}};
    for (const auto& [pattern, style] : styles) {
        // The byte after \xCC replaces the pattern named just before it. The s suffix makes the
        // literal a std::string, so that + appends the byte; on a plain literal it would move the
        // pointer.
        EXPECT_EQ(drawOne("(LinePattern Dashed)\xCC"s + pattern + "L 1,1 2,2").pen.style, style) << int(pattern);
    }
}

TEST_F(Objects, PatternsAreHatchesWithAThinOutline) {
    const std::pair<std::string, int32_t> patterns[] = {
        {"Horizontal Bars", VECTIQ_HATCH_HORIZONTAL}, {"Vertical Bars", VECTIQ_HATCH_VERTICAL},
        {"Slant Left", VECTIQ_HATCH_FALLING},         {"Slant Right", VECTIQ_HATCH_RISING},
        {"Crosshatch", VECTIQ_HATCH_DIAGONAL_CROSS},  {"Checkerboard", VECTIQ_HATCH_CROSS}};
    for (const auto& [name, hatch] : patterns) {
        // The same pattern has to reach polygons, triangle strips and circles alike. The weight of
        // 30 is there to show that a hatched area drops it for an outline of real width 0.
        for (const std::string area : {"P 3 1,1 5,1 3,4", "T 3 1,1 5,1 3,4", "R 9,9 5"}) {
            const Object object = drawOne("(LineWeight 30)(FillPattern '" + name + "') F " + area);
            EXPECT_EQ(std::tuple(object.brush.style, object.brush.hatch, object.pen.realWidth),
                      std::tuple(VECTIQ_BRUSH_HATCHED, hatch, 0.0))
                << name << ", " << area;
        }
    }
    // A hatched strip becomes one outline instead of separate triangles: the second and fourth
    // points, then the third and first on the way back. Without F and a pattern, the same four
    // points give two polygons.
    EXPECT_THAT(draw("(FillPattern 'Diamonds') F T 4 1,1 1,5 5,1 5,5"),
                ElementsAre(isObject(VECTIQ_POLYGON, {{1, 5}, {5, 5}, {5, 1}, {1, 1}})));
    // The third number in each group is the line's angle in radians, matched to the nearest hatch:
    // 0.8 is about 46 degrees and rises, 2.4 is about 138 and falls. Two lines at right angles
    // make a cross.
    const std::pair<std::string, int32_t> lines[] = {{"1 (0 0 0 5)", VECTIQ_HATCH_HORIZONTAL},
                                                     {"1 (0 0 0.8 5)", VECTIQ_HATCH_RISING},
                                                     {"1 (0 0 1.57 5)", VECTIQ_HATCH_VERTICAL},
                                                     {"1 (0 0 2.4 5)", VECTIQ_HATCH_FALLING},
                                                     {"2 (0 0 0 5) (0 0 1.57 5)", VECTIQ_HATCH_CROSS}};
    for (const auto& [definition, hatch] : lines) {
        EXPECT_EQ(drawOne("(UserHatchPattern 7 8,9 " + definition + ") F P 3 1,1 5,1 3,4").brush.hatch, hatch)
            << definition;
    }
    // A later fill pattern replaces the earlier one, so Solid brings back the plain brush.
    EXPECT_EQ(drawOne("(FillPattern 'Crosshatch')(FillPattern 'Solid') F P 3 1,1 5,1 3,4").brush.style,
              VECTIQ_BRUSH_SOLID);
}

TEST_F(Objects, InvisibleOnesAreLeftOut) {
    // v hides what follows until V, whatever the kind of object, so only the last line remains.
    EXPECT_THAT(draw("v L 1,1 2,2 T 3 1,1 2,2 3,1 R 9,9 5 (Text 5,5 a) F P 3 1,1 2,2 3,1 R 9,9 5 V L 3,3 4,4"),
                ElementsAre(isObject(VECTIQ_LINE, {{3, 3}, {4, 4}})));
    const std::string areas = "F P 3 1,1 2,2 3,1 T 3 1,1 2,2 3,1 R 9,9 5 ";
    // A fourth colour component of 0 also hides objects, whether the colour is given directly or,
    // as in the next check, taken from the map.
    EXPECT_THAT(draw("(Color 1,2,3,0)" + areas), ElementsAre());
    EXPECT_THAT(draw("(ColorMap 1 0,0,0,0) C 0 " + areas), ElementsAre());
    EXPECT_EQ(draw("C 999 " + areas).size(), 3u) << "a colour that the map lacks is black";
}

TEST_F(Objects, EllipsesAreOfSixKinds) {
    // Angles count 65536 to a full turn, so 16384 is 90 degrees. The sweep runs from start to end
    // and wraps past zero: from 49152 to 16384 is 32768, or 180 degrees. Equal radii make a circle
    // whatever the tilt, and only the whole shapes take the fill (brush 0). A span from 10 to 5
    // falls short of a full turn by 5 units and counts as a whole circle, whereas 16384,16384
    // stays an arc of 360.
    const struct {
        const char* opcodes;
        int32_t type, brush;
        double start, sweep;
    } cases[] = {
        {"F R 500,500 100", VECTIQ_CIRCLE, 0, 0, 0},
        {"F (Ellipse 500,500 100,50 0,0 8192)", VECTIQ_ELLIPSE, 0, 0, 0},
        {"F (Circle 500,500 100 16384,49152)", VECTIQ_CHORD, 1, 90, 180},
        {"F (Ellipse 500,500 100,50 49152,16384 8192)", VECTIQ_ELLIPTICAL_ARC, 1, 270, 180},
        {"(Ellipse 500,500 100,100 0,0 16384)", VECTIQ_CIRCLE, 1, 0, 0},
        {"E 500,500 100,50", VECTIQ_ELLIPSE, 1, 0, 0},
        {"(Circle 500,500 100 49152,0)", VECTIQ_ARC, 1, 270, 90},
        {"(Circle 500,500 100 16384,16384)", VECTIQ_ARC, 1, 90, 360},
        {"(Circle 500,500 100 10,5)", VECTIQ_CIRCLE, 1, 0, 0},
    };
    for (const auto& [opcodes, type, brush, start, sweep] : cases) {
        const Object o = drawOne(opcodes);
        EXPECT_EQ(std::tuple(o.type, o.brush.style, o.radiusX, o.startAngle, o.sweepAngle, o.at),
                  std::tuple(type, brush, 100.0, start, sweep, Points{{500, 500}}))
            << opcodes;
    }
    // Here the first point lies on the curve and is not the centre: the end of the long axis,
    // 600,500, turned by 90 degrees about 500,500 lands on 500,600.
    EXPECT_EQ(drawOne("(Ellipse 500,500 100,50 0,0 16384)").at[0], (XY{500, 600})) << "a tilted outline";
}

TEST_F(Objects, TextsTakeTheFont) {
    // Widthscale counts 1024 as full width, so 512 halves the height of 100 to 50. The rotation
    // 8192 is 45 degrees, which the font holds in tenths as 450. The bytes \x80\xE9 are read as
    // Windows-1252, since the stream names no code page.
    const Object text = drawOne(
        "(Font (Name 'A name that is longer than thirty-one units')(Style bold underlined)(Charset 2)(Height 100)"
        "(Widthscale 512)(Rotation 8192))(Text 500,400 'a \x80\xE9')");
    EXPECT_EQ(text.characters, u"a €é");
    EXPECT_EQ(text.at, (Points{{500, 400}}));
    EXPECT_EQ(std::tuple(text.textHeight, text.alignment, text.font.escapement), std::tuple(50.0, 0x28, 450));
    EXPECT_EQ(std::tuple(text.font.weight, text.font.italic, text.font.underline, text.font.charSet),
              std::tuple(700, 0, 1, 2));
    // The face name is cut after 31 units.
    EXPECT_EQ(unicode::to_utf8(text.font.faceName), "A name that is longer than thir");
    // A string in double quotes is hexadecimal, four digits to a UTF-16 unit. Its 0080 stays
    // U+0080 and does not turn into the euro sign as the byte \x80 does above.
    EXPECT_EQ(drawOne("(Font (Height 10))(Text 5,500 \"03A90080\")").characters, u"Ω\x80");
    EXPECT_TRUE(draw("(Text 5,5 '')").empty());
}

TEST_F(Objects, TextsAreAlignedAndTurned) {
    // Alignments 8, 9 and 10 are left, right and centre. Bounds turn the text along the line from
    // their first corner to the second: 500,500 to 500,600 points up, hence 900 tenths of a
    // degree. When the corners coincide there is no direction, and the font's rotation applies, as
    // the last case shows with 450. Flags 8192 cancels the font's rotation.
    const std::tuple<const char*, int32_t, int32_t> cases[] = {
        {"(TextHAlign Center)(Text 500,500 a)", 10, 0},
        {"(TextHAlign Right)(Font (Rotation 16384))(Text 500,500 a)", 9, 900},
        {"(Font (Rotation 16384)(Flags 8192))(Text 500,500 a)", 8, 0},
        {"(Text 500,500 a (Bounds 500,500 500,600 490,600 490,500))", 8, 900},
        {"(Text 500,500 a (Bounds 500,500 500,400 510,400 510,500))", 8, 2700},
        {"(Text 500,500 a (Bounds 500,500 600,500 600,510 500,510))", 8, 0},
        {"(Text 500,500 a (Bounds 500,500 500,500 500,500 500,500))", 8, 0},
        {"(Font (Rotation 8192))(Text 500,500 a (Bounds 9,9 9,9 9,9 9,9))", 8, 450},
    };
    for (const auto& [opcodes, alignment, escapement] : cases) {
        const Object text = drawOne("(Font (Height 20))"s + opcodes);
        EXPECT_EQ(std::tuple(text.alignment, text.font.escapement, text.at),
                  std::tuple(alignment, escapement, Points{{500, 500}}))
            << opcodes;
    }
}

TEST_F(Objects, TextsAndNamesAreInTheCodePageThatTheStreamNames) {
    // Read as Windows-1251, the bytes spell the Cyrillic texts expected below, and the layer's
    // name is converted in the same way. Under a symbol font the byte \xCF keeps its number and
    // comes back as U+00CF.
    const std::vector<Object> texts = draw(
        "(CodePage 1251)(Layer 1 '\xD1\xF2\xE5\xED\xE0')(Text 5,5 '\xCF\xF0\xE8')(Font (Charset SYMBOL))"
        "(Text 5,5 '\xCF')");
    EXPECT_EQ(texts.at(0).characters, u"При");
    EXPECT_EQ(texts.at(1).characters, u"Ï") << "a symbol's number";
    // Only a part is compared because the diagonal that draw() adds was drawn before this layer
    // began.
    EXPECT_THAT(drawing.layers(), testing::HasSubstr("Стена:2"));
}

TEST_F(Objects, TextsHangFromTheLineThatTheirAlignmentNames) {
    // 143 units high, the cell of the default face reaches 27.125 below the baseline.
    const std::pair<std::string, double> cases[] = {
        {"Descentline", 27.125}, {"Baseline", 0}, {"Halfline", -57.9375}, {"Capline", -115.875}, {"Ascentline", -143}};
    for (const auto& [line, rise] : cases) {
        const std::string opcodes = "(TextVAlign " + line + ")(Font (Height 143))(Text 500,500 a)";
        EXPECT_EQ(drawOne(opcodes).at, (Points{{500, 500 + rise}})) << line;
        // Turned by a quarter, up on the page becomes left, so the same rise is taken from x. The
        // rotation set first also has to survive the later Font opcode, which gives only a height.
        EXPECT_EQ(drawOne("(Font (Rotation 16384))" + opcodes).at, (Points{{500 - rise, 500}})) << line;
    }
}

TEST_F(Objects, CarryTheLastLinkInForce) {
    std::vector<std::u16string> links;
    // A definition takes effect at once, and the last one in a list wins, so the first line gets
    // b, whose empty name is replaced by its address. Of the two triangles in the strip only the
    // last carries the link. An empty URL ends the link, and an address of 261 characters is not
    // taken. A bare number recalls an earlier definition.
    for (const Object& object :
         draw("(URL (0 a A) (1 b '')) L 1,1 2,2 (URL 0) T 4 1,1 1,5 5,1 5,5 (URL) R 9,9 5 (URL (2 " +
              std::string(261, 'x') + " X)) R 9,9 5 (URL 1) R 9,9 5 (URL 0) R 9,9 5")) {
        links.push_back(object.link + u"|" + object.linkName);
    }
    EXPECT_THAT(links, ElementsAre(u"b|b", u"|", u"a|A", u"|", u"|", u"b|b", u"a|A"));
}

const std::string kImage = "(Image JPEG 1 1,1 100,200 300,400 (3 010203))";

// Stands in for the host's decoder. It checks that the hexadecimal data arrives as three raw
// bytes, then sets up a small bitmap before allocating its pixels, and returns the result of that
// allocation.
int decodeThreeBytes(const void* data, BitmapRecord* bitmap, int size, int bits, int, int bytes, int, int) {
    EXPECT_EQ(std::string(static_cast<const char*>(data), bytes), "\1\2\3");
    Rastiq_InitBitmap(bitmap, size, 4, 2, bits);
    return Rastiq_AllocBitmapData(bitmap, 1);
}

TEST_F(Objects, ImagesNeedADecoderAndNoVisibility) {
    // Without a decoder the image is skipped, yet the load still succeeds.
    EXPECT_TRUE(draw(kImage).empty());
    loadRequest.decodeImage = decodeThreeBytes;
    EXPECT_THAT(draw("v" + kImage), ElementsAre(isObject(VECTIQ_IMAGE, {{100, 200}, {300, 400}})));
    // Loaded without a page or a diagonal, the image alone sets the extent: its 200 units are
    // scaled by 0.04 to the 8 units of printable width.
    ASSERT_EQ(load(stream(kImage)), 1);
    EXPECT_THAT(drawing.objects(), ElementsAre(isObject(VECTIQ_IMAGE, {{0.25, 0.25}, {8.25, 8.25}})));
}

TEST_F(Objects, PngAndGroup4ImagesAreNotDrawn) {
    // The decoder is set so that its absence cannot be the reason why nothing is drawn.
    loadRequest.decodeImage = decodeThreeBytes;
    for (const std::string format : {"PNG", "Group4"}) {
        EXPECT_THAT(draw("(Group4PNGImage '" + format + "' 1 1,1 100,200 300,400 (3 010203)) L 1,1 2,2"),
                    ElementsAre(isObject(VECTIQ_LINE, {{1, 1}, {2, 2}})));
    }
}

TEST_F(Objects, ImagesBeyondThePixelsOfAPageAreDroppedAndTheRestIsDrawn) {
    // A static variable can be counted up by a lambda that captures nothing. It outlives the test,
    // hence the reset.
    static int decoded;
    decoded = 0;
    loadRequest.decodeImage = [](const void*, BitmapRecord* bitmap, int size, int, int, int, int, int) {
        ++decoded;
        // Each image claims 25 million pixels. Two are kept; the third is decoded, found to be too
        // much and dropped, and the remaining two do not reach the decoder, so the count ends at
        // 3.
        Rastiq_InitBitmap(bitmap, size, 5000, 5000, 1);
        return Rastiq_AllocBitmapData(bitmap, 1);
    };
    std::string images;
    for (const char digit : {'1', '2', '3', '4', '5'})
        images += "(Image JPEG 1 1,1 100,200 300,400 (1 0"s + digit + "))";
    EXPECT_THAT(draw(images + "L 1,1 2,2"),
                ElementsAre(Field(&Object::type, VECTIQ_IMAGE), Field(&Object::type, VECTIQ_IMAGE),
                            Field(&Object::type, VECTIQ_LINE)));
    EXPECT_EQ(decoded, 3);
}

TEST_F(Objects, FacesBeyondThoseOfAPageLoseTheirNames) {
    std::string opcodes;
    // The <= makes one face more than the limit, so the text at index kPageFaces is the first to
    // lose its name. A face already known, such as f7, can still be used afterwards.
    for (size_t i = 0; i <= dwffilter::limits::kPageFaces; ++i)
        opcodes += "(Font (Name f" + std::to_string(i) + "))(Text 5,5 a)";
    const std::vector<Object> texts = draw(opcodes + "(Font (Name f7))(Text 5,5 a)");
    EXPECT_EQ(unicode::to_utf8(texts.at(dwffilter::limits::kPageFaces).font.faceName), "");
    EXPECT_EQ(unicode::to_utf8(texts.back().font.faceName), "f7");
}

TEST_F(Objects, ADecoderThatRefusesEndsThePage) {
    loadRequest.decodeImage = [](const void*, BitmapRecord*, int, int, int, int, int, int) { return -100; };
    // The diagonal is already drawn when the decoder fails, so draw() still sees a result of 1,
    // but the line after the image is missing. In the next check nothing precedes the image, and
    // the decoder's own code comes back.
    EXPECT_TRUE(draw(kImage + "L 1,1 2,2").empty());
    EXPECT_EQ(load(stream(kImage + "L 1,1 2,2 ")), -100);
}

// ---- The stream as a whole ----

using Streams = Filter;

TEST_F(Streams, LayersFollowTheirNumbers) {
    const std::string l = " L 0,0 9,9 ";
    // Expected values read name:count. Lines before any Layer opcode go to "Layer", and a layer
    // that is given that name shares its count. A number without a name returns to the layer known
    // by it. 65537 is 1 in its low 16 bits, so it selects layer a and the name c is ignored. Long
    // names are cut to 63 characters.
    const std::pair<std::string, std::string> cases[] = {
        {"", "Layer:0"},
        {"(Layer 1 a)" + l + "(Layer 2 b)" + l + "(Layer 1 )" + l, "a:2 b:1"},
        {l + "(Layer 1 a)" + l, "Layer:1 a:1"},
        {l + "(Layer 1 Layer)" + l + "(Layer 2 b)(Layer 1 )" + l, "Layer:3 b:0"},
        {l + "(Layer 1 a)(Layer 2 Layer)" + l, "Layer:2 a:0"},
        {"(Layer 1 a)(Layer 2 b)(Layer 1 )(Layer 3 a)" + l, "a:0 b:1"},
        {"(Layer 1 a)(Layer 2 b)(Layer 65537 c)" + l, "a:1 b:0"},
        {"(Layer 1 " + std::string(300, 'n') + ")", std::string(63, 'n') + ":0"},
    };
    for (const auto& [opcodes, layers] : cases) {
        ASSERT_EQ(load(stream(opcodes)), 1) << opcodes;
        EXPECT_EQ(drawing.layers(), layers) << opcodes;
    }
}

TEST_F(Streams, BackgroundIsWhiteUnlessFileOrHostSaysOtherwise) {
    ASSERT_EQ(load(stream("(Background 1,2,3,255)")), 1);
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0x030201u);
    ASSERT_EQ(load(stream("")), 1);
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0xFFFFFFu);
    // With this set, the request's colour, 0 here, wins over the one in the file.
    loadRequest.hasBackground = 1;
    ASSERT_EQ(load(stream("(Background 1,2,3,255)")), 1);
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0u);
}

TEST_F(Streams, BeforePackagesAreShownOnBlackWhereOnlyThatShowsThem) {
    // Hidden objects have no say: the black line drawn under v does not prevent a black page.
    // White text over a filled area needs no black page, but text clear of it does: compare the
    // texts at 0,0 on the triangle with the one at 0,99. A background given by the file is kept,
    // even a white one that hides a white line.
    const std::pair<std::string, RastiqColor> cases[] = {
        {"L 0,0 9,9 ", 0},
        {"(Color 255,0,0,255) L 0,0 9,9 (Color 255,255,255,255)(Text 0,0 a)", 0},
        {"v (Color 0,0,0,255) L 0,0 9,9 V (Color 255,255,255,255) L 0,0 9,9 ", 0},
        {"L 0,0 9,9 (Color 0,0,0,255) F P 3 0,0 9,9 9,0 ", 0},
        {"(Text 0,0 a)(Color 35,31,32,255) L 0,0 9,9 ", 0xFFFFFF},
        {"L 0,0 9,9 (Color 0,0,0,255) L 2,2 3,3 ", 0xFFFFFF},
        {"L 0,0 9,9 (Color 32,32,32,255) L 2,2 3,3 L 4,2 5,3 L 6,2 7,3 ", 0},
        {"(Text 0,0 a)(Text 9,9 b)(Color 32,32,32,255)(Text 2,2 c)", 0},
        {"(Color 0,0,99,255) F P 3 0,0 9,9 9,0 (Color 255,255,255,255)(Text 0,0 a)(Text 9,9 b)(Color 32,32,32,255)"
         "(Text 2,22 c)",
         0xFFFFFF},
        {"(Color 0,0,0,255) F P 3 0,0 9,9 9,0 (Color 255,255,255,255)(Text 0,0 a)(Text 0,0 b)", 0xFFFFFF},
        {"(Color 0,99,0,255) F P 3 0,0 9,9 9,0 (Color 255,255,255,255)(Text 0,99 a)", 0},
        {"F P 3 0,0 9,9 9,0 (Color 255,0,0,255) f L 0,0 9,9 ", 0xFFFFFF},
        {"(Background 255,255,255,255) L 0,0 9,9 ", 0xFFFFFF},
        {"", 0xFFFFFF},
    };
    for (const auto& [opcodes, background] : cases) {
        ASSERT_EQ(load("(DWF V00.55)" + opcodes + "(EndOfDWF)"), 1) << opcodes;
        EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), background) << opcodes;
        // The same opcodes in the stream() wrapper stay white, so the choice depends on the kind
        // of file and not only on its content.
        ASSERT_EQ(load(stream(opcodes)), 1) << opcodes;
        EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0xFFFFFFu) << opcodes;
    }
}

TEST_F(Streams, PreviewsGiveOnlyTheirAttributesToWhatFollows) {
    const std::string guid = "(Guid 1 2 3 A001020304050607)", start = " 0 " + guid + "(Time 3 4)(Time 3 4)";
    // The preview carries its own page, a far larger line, a text and an image. If any of these
    // counted, the plan's line would not be the only object or would be scaled differently.
    const auto preview = [&](const std::string& kind, const std::string& guids, const std::string& ground = "9,9,9") {
        return "(BlockRef " + kind + start + "(Encryption 'None     ') 1 " + guids +
               " 0 5 6 7 ((1 0 0 0)(0 1 0 0)(0 0 1 0)(0 0 0 1)))" + plotInfo("mm", "0 0 1 1") + "(Background " +
               ground + ",255)(Color 255,0,0,255) L 0,0 5000,5000 (Text 0,9000 a)" + kImage;
    };
    const std::string plan = "(BlockRef Graphics" + start + " 1) L 0,0 100,50 ";
    loadRequest.decodeImage = decodeThreeBytes;
    // The preview's background holds unless the plan gives its own, and a preview that comes after
    // the plan changes nothing.
    const std::pair<std::string, RastiqColor> cases[] = {
        {preview("Thumbnail", guid) + plan, 0x090909},
        {preview("Preview", guid) + plan + "(Background 0,0,90,255)", 0x5A0000},
        {"(Background 0,0,90,255)" + preview("Overlay_Preview", guid + guid) + plan, 0x5A0000},
        {"(Color 255,0,0,255)" + plan + preview("Thumbnail", guid), 0xFFFFFF}};
    for (const auto& [opcodes, background] : cases) {
        ASSERT_EQ(load("(DWF V00.55)" + opcodes + "(EndOfDWF)"), 1) << opcodes;
        // 100 by 50 units fit the width at a scale of 0.08, giving 8 by 4 from the corner at 0.25.
        // The red pen checked next was set inside the preview, except in the last case.
        EXPECT_THAT(drawing.objects(), ElementsAre(isObject(VECTIQ_LINE, {{0.25, 0.25}, {8.25, 4.25}}))) << opcodes;
        EXPECT_EQ(drawing.objects().at(0).pen.color, 0x0000FFu);
        EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), background) << opcodes;
    }
    // A white background that comes only from a preview does not settle the matter: the plan's
    // white line would vanish on it, so the page turns black.
    load("(DWF V00.55)" + preview("Thumbnail", guid, "255,255,255") + "(Color 255,255,255,255)" + plan + "(EndOfDWF)");
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0u);
}

TEST_F(Streams, ThatBreakOffLoadOnceALineIsDrawn) {
    // A complete circle is not enough to save a broken stream; it takes a line. In the next load
    // the unfinished list adds nothing to the extent, which is that of the 10 by 5 line alone.
    EXPECT_EQ(load("(W2D V06.01) R 5,5 5 P 3 0,0 1,"), -7);
    EXPECT_EQ(load("(W2D V06.01) L 0,0 10,5 P 3 0,0 1,"), 1);
    EXPECT_EQ(xy(drawing.maximum), (XY{8.25, 4.25}));
}

TEST_F(Streams, ThatMeetALimitAreRefusedHoweverMuchIsDrawn) {
    const auto text = [](size_t length) { return "(Text 0,0 '" + std::string(length, 'a') + "')"; };
    // Builds a text of two-byte characters with a binary length. The four underscores after the
    // brace, at offset 10, are overwritten with the stated length, which may differ from the real
    // one.
    const auto wide = [](uint32_t length, uint32_t stated) {
        std::string opcode = "x________{____" + std::string(2 * length, 'a') + "}";
        std::memcpy(&opcode[10], &stated, sizeof stated);
        return opcode;
    };
    const auto macros = [](int depth) { return repeated("(Macro 1 1 (", depth) + repeated("))", depth); };
    const struct {
        std::string opcodes;
        // Every case starts with a drawn line, so mere damage gives 1, and -1 shows that a limit
        // was met. Text may take 4 MiB, which is 2 << 20 wide characters, and macros may nest 64
        // deep. A stated length that disagrees with the data counts as damage.
        int result;
    } cases[] = {{text((4 << 20) - 1), 1},
                 {text((4 << 20) + 1), -1},
                 {wide(2 << 20, 2 << 20), 1},
                 {wide((2 << 20) + 1, (2 << 20) + 1), -1},
                 {wide(3 << 20, (3 << 20) - 9), 1},  // damaged, so it is shown up to there
                 {wide(3 << 20, 900 << 20), 1},
                 {macros(64), 1},
                 {macros(65), -1}};
    for (const auto& [opcodes, result] : cases) {
        EXPECT_EQ(load(stream("L 0,0 9,9 " + opcodes + "L 0,0 9,9 ")), result) << &opcodes - &cases[0].opcodes;
    }
}

TEST_F(Streams, LongUnknownOperandsAreSkipped) {
    // The length is little-endian: 0x00040003 covers the two opcode bytes, 0x40000 operands and
    // the closing brace. The operands are the letter L, so reading them as opcodes would upset the
    // count of one line. The s suffix keeps the zero bytes in the string.
    const std::string unknown = "{\x03\x00\x04\x00\x77\x77"s + std::string(0x40000, 'L') + "}";
    ASSERT_EQ(load(stream(unknown + "L 0,0 1,1 ")), 1);
    EXPECT_EQ(drawing.layers(), "Layer:1");
}

TEST_F(Streams, AreFittedIntoThePrintableArea) {
    // The default area is 8 by 10.5 with its corner at 0.25,0.25, and the smaller of the two
    // ratios sets the scale. For 100 by 1000 that is 10.5 / 1000, so the width becomes 1.05 and
    // ends at 1.3. A side of length zero puts no bound on the scale. An empty plot area is
    // ignored, and corners in reverse order are sorted.
    const std::pair<std::string, Points> cases[] = {
        {"L 100,100 1100,600 ", {{0.25, 0.25}, {8.25, 4.25}}},
        {"L -50,0 50,1000 ", {{0.25, 0.25}, {1.3, 10.75}}},
        {"L 7,0 7,100 ", {{0.25, 0.25}, {0.25, 10.75}}},
        {"L 0,7 100,7 ", {{0.25, 0.25}, {8.25, 0.25}}},
        {"L 7,7 7,7 ", {{0.25, 0.25}, {0.25, 0.25}}},
        {"L 0,0 10,10 " + plotInfo("in", "0 0 0 0"), {{0.25, 0.25}, {8.25, 8.25}}},
        {"L 0,0 10,10 " + plotInfo("mm", "410 220 10 20"), {{10, 20}, {210, 220}}},
        {"L 0,0 10,10 " + plotInfo("mm", "10 20 410 220"), {{10, 20}, {210, 220}}},
    };
    for (const auto& [opcodes, corners] : cases) {
        ASSERT_EQ(load(stream(opcodes)), 1);
        EXPECT_EQ(drawing.objects().at(0).at, corners) << opcodes;
        EXPECT_EQ((Points{xy(drawing.minimum), xy(drawing.maximum)}), corners) << opcodes;
    }
    // These are the units of the last load above, which was in mm.
    UnitsRecord units{};
    Vectiq_GetUnits(&drawing, &units);
    EXPECT_EQ(units.code, 5);
}

TEST_F(Streams, LengthsAreScaledToo) {
    // Ten inches across 1000 units make the scale 0.01. The weight of 250 becomes 2.5, of which
    // the whole-number width keeps 2; radii and text height shrink by the same factor.
    ASSERT_EQ(load(stream(plotInfo("in", "0 0 10 10") + "L 0,0 1000,1000 (LineWeight 250) E 500,500 100,50 "
                                                        "(Font (Height 20))(Text 5,500 a)")),
              1);
    const std::vector<Object> objects = drawing.objects();
    EXPECT_EQ(objects.at(0).pen.width, 1);
    EXPECT_EQ(std::tuple(objects.at(1).pen.width, objects[1].pen.realWidth), std::tuple(2, 2.5));
    EXPECT_EQ(std::tuple(objects[1].radiusX, objects[1].radiusY, objects.at(2).textHeight), std::tuple(1.0, 0.5, 0.2));
}

}  // namespace
}  // namespace filter_test
