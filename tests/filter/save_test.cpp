/*
 * Checks what the filter writes: the bytes of a classic file, the drawables found in it, the
 * attributes that come back when it is loaded again, and the results of saves that fail or write
 * nothing. The fixture saves `drawing` to the same path that its load request reads, so a test can
 * load, save and load again without touching the requests. For single objects, `written` builds a
 * drawing, saves it and has the file read by the toolkit, whose callbacks turn drawables into
 * short strings. Expected coordinates are therefore those of the file, not of the drawing.
 */
#include <zlib.h>

#include <functional>

#include "dwf/duzizu/drawables/ellipse.h"
#include "dwf/duzizu/drawables/polyline.h"
#include "dwf/duzizu/file.h"
#include "dwf/duzizu/rendition.h"
#include "tests/filter/support.h"

namespace filter_test {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// The callbacks capture nothing, so the list they add to travels in the file's context. Returning
// Success lets the reading go on.
WT_Result note(WT_File& file, const std::string& what) {
    static_cast<std::vector<std::string>*>(file.context)->push_back(what);
    return WT_Result::Success;
}

std::string text(WT_Logical_Point point) { return " " + std::to_string(point.x) + "," + std::to_string(point.y); }

std::string text(const WT_Point_Set& set) {
    std::string list;
    for (const WT_Logical_Point point : set.points()) list += text(point);
    return list;
}

// Radii and angles are put into points merely to share their format. The result reads centre,
// radii, then start and end in 1/65536 of a turn.
std::string text(const WT_Ellipse& e) {
    return text(e.centre()) + text({e.major(), e.minor()}) + text({e.start(), int32_t(e.end())});
}

class Save : public Filter {
protected:
    using Change = std::function<void(ObjectRecord&)>;

    int save() {
        SaveRequest request{fileName.c_str(), FLT_FORMAT_DWF, FLT_DATA_VECTOR, &drawing};
        return fltSave(&request);
    }

    // Returns void because ASSERT_EQ needs it. A failed assertion ends this function alone, and
    // the caller carries on.
    void add(int32_t type, const Points& at, const Change& change) {
        std::vector<Point3> points;
        for (const auto [x, y] : at) points.push_back({x, y, 0, 0});
        ObjectRecord record;
        Vectiq_InitObjectRecord(&record);
        record.type = type;
        record.points = points.data();
        record.pointCount = int32_t(points.size());
        if (change) change(record);
        ASSERT_EQ(Vectiq_AddObject(&drawing, nullptr, type, &record, nullptr), 1);
    }

    // What one object is written as. A frame, which is never written, makes the scale 2.
    std::vector<std::string> written(int32_t type, const Points& at, const Change& change = {}) {
        // Emptying the drawing first lets one test call this many times. The frame's 16000 units
        // become the 32000 that the longer side gets in a file, hence the scale of 2, as long as
        // the object stays within the frame.
        const LayerRecord layer{sizeof layer, u"only", 1};
        Vectiq_EmptyVector(&drawing);
        Vectiq_AddLayer(&drawing, &layer, nullptr, 0);
        add(VECTIQ_FRAME, {{0, 0}, {16000, 8000}}, {});
        add(type, at, change);
        EXPECT_EQ(save(), 1);
        return drawables();
    }

    // Lists polylines, polygons and both kinds of ellipse in the order of the file, which is also
    // the order of painting. Anything else in the file leaves no entry, so an empty list does not
    // mean an empty file.
    std::vector<std::string> drawables() {
        std::vector<std::string> found;
        WT_File file;
        file.context = &found;
        file.polyline_callback = [](WT_Polyline& o, WT_File& f) { return note(f, "line" + text(o)); };
        file.polygon_callback = [](WT_Polygon& o, WT_File& f) { return note(f, "polygon" + text(o)); };
        file.filled_ellipse_callback = [](WT_Filled_Ellipse& o, WT_File& f) { return note(f, "disc" + text(o)); };
        file.outline_ellipse_callback = [](WT_Outline_Ellipse& o, WT_File& f) { return note(f, "arc" + text(o)); };
        file.set_filename(path.c_str());
        file.set_file_mode(WT_File::Read);
        // The loop ends at the first result other than Success, so a damaged file shows up as
        // something else than End_Of_Drawing.
        WT_Result result = file.open();
        while (result == WT_Result::Success) result = file.read_and_dispatch_next();
        EXPECT_EQ(result, WT_Result::End_Of_Drawing);
        return found;
    }

    static void solid(ObjectRecord& record) { record.brush.style = VECTIQ_BRUSH_SOLID; }
    static Change arc(double start, double sweep) {
        return [=](ObjectRecord& record) {
            // Circles and circular arcs use radiusX alone, so with the scale of 2 they show radii
            // 20,20 where ellipses show 20,10.
            record.radiusX = 10;
            record.radiusY = 5;
            record.startAngle = start;
            record.sweepAngle = sweep;
        };
    }
    static Change kinds(std::vector<uint8_t> types) {
        // The record points into the vector held by the function object, so that object must live
        // until the record has been used. A temporary passed to `written` lasts for the whole
        // call.
        return [types](ObjectRecord& record) { record.pointTypes = types.data(); };
    }
};

TEST_F(Save, WritesAClassicFileThatPlainZlibReads) {
    ASSERT_EQ(load(stream("(Background 128,0,0,255)(Layer 7 walls) L 0,0 100,50 ")), 1);
    ASSERT_EQ(save(), 1);
    const std::string bytes = readFile(path);
    EXPECT_THAT(bytes, StartsWith("(DWF V00.55){"));
    EXPECT_THAT(bytes, EndsWith("(EndOfDWF)"));
    EXPECT_NE(bytes.find("(EndOfDWF)"), bytes.rfind("(EndOfDWF)"));

    // The opening text takes 12 bytes, and 7 more from the brace on come before the zlib data. The
    // length passed below runs to the end of the file, as uncompress stops where the zlib data
    // ends.
    const size_t section = 12 + 7;
    std::string plain(1000, '\0');
    uLongf size = plain.size();
    ASSERT_EQ(uncompress(reinterpret_cast<Bytef*>(plain.data()), &size, reinterpret_cast<const Bytef*>(&bytes[section]),
                         bytes.size() - section),
              Z_OK);
    // Layers are numbered anew from 0, so the 7 is gone while the name stays.
    EXPECT_THAT(plain, StartsWith("(Background 1)(Layer 0 walls)"));
    EXPECT_THAT(drawables(), ElementsAre("line 0,0 32000,16000"));
    EXPECT_EQ(xy(drawing.maximum), (XY{8.25, 4.25})) << "the host's vector stays as it was";
}

TEST_F(Save, FlatAndEmptyDrawings) {
    ASSERT_EQ(save(), 1);
    EXPECT_THAT(drawables(), ElementsAre());
    // The lower left corner moves to 0,0 and the longer side becomes 32000, so a height of 9 is
    // stretched to it. A single point has no side to stretch and is written as a line of two equal
    // points.
    for (const auto& [line, saved] : {std::pair{"L 5,0 5,9 ", "line 0,0 0,32000"}, {"P 1 5,5 ", "line 0,0 0,0"}}) {
        ASSERT_EQ(load(stream(line)), 1);
        ASSERT_EQ(save(), 1);
        EXPECT_THAT(drawables(), ElementsAre(saved));
    }
}

TEST_F(Save, LinesAndPolygons) {
    // Doubled, the last corner is 6.6,8.4 and is rounded to 7,8.
    const Points triangle = {{1, 1}, {5, 1}, {3.3, 4.2}};
    const auto noPen = [](ObjectRecord& record) { record.pen.style = VECTIQ_PEN_NONE; };
    const auto likeBackground = [](ObjectRecord& record) { record.brush = {sizeof(Brush), 0, 0xFFFFFF, 0}; };
    EXPECT_THAT(written(VECTIQ_POLYLINE, triangle), ElementsAre("line 2,2 10,2 7,8"));
    EXPECT_THAT(written(VECTIQ_POLYLINE, triangle, noPen), ElementsAre());
    EXPECT_THAT(written(VECTIQ_POLYLINE, {}), ElementsAre());
    // This brush keeps the colour the record was initialized with, and no outline follows the
    // polygon. With the red brush further down, the outline is written too, after the fill so that
    // it lies on top.
    EXPECT_THAT(written(VECTIQ_POLYGON, triangle, solid), ElementsAre("polygon 2,2 10,2 7,8"));
    EXPECT_THAT(written(VECTIQ_POLYGON, triangle), ElementsAre("line 2,2 10,2 7,8 2,2"));
    EXPECT_THAT(written(VECTIQ_POLYGON, triangle, likeBackground), ElementsAre("line 2,2 10,2 7,8 2,2"));
    EXPECT_THAT(written(VECTIQ_POLYGON, triangle, noPen), ElementsAre());
    // Two opposite corners are enough for a rectangle; the file gets all four.
    EXPECT_THAT(written(VECTIQ_RECTANGLE, {{1, 2}, {3, 4}}, solid), ElementsAre("polygon 2,4 2,8 6,8 6,4"));
    EXPECT_THAT(written(VECTIQ_MARKER, {{1, 2}}), ElementsAre());

    const auto hatched = [](ObjectRecord& record) { record.brush = {sizeof(Brush), VECTIQ_BRUSH_HATCHED, 0xFF, 0}; };
    const auto red = [](ObjectRecord& record) { record.brush = {sizeof(Brush), VECTIQ_BRUSH_SOLID, 0xFF, 0}; };
    EXPECT_THAT(written(VECTIQ_POLYGON, triangle, hatched), ElementsAre("line 2,2 10,2 7,8 2,2"));
    EXPECT_THAT(written(VECTIQ_POLYGON, triangle, red), ElementsAre("polygon 2,2 10,2 7,8", "line 2,2 10,2 7,8 2,2"));
}

TEST_F(Save, EllipsesAndArcs) {
    const Points center = {{50, 50}};
    const auto with = [](Change first, Change second) -> Change {
        return [=](ObjectRecord& record) { first(record), second(record); };
    };
    const auto noPen = [](ObjectRecord& record) { record.pen.style = VECTIQ_PEN_NONE; };
    // A sweep of 0 means a full turn for circles and ellipses, but nothing at all for the arcs,
    // pies and chords in the loop below.
    EXPECT_THAT(written(VECTIQ_CIRCLE, center, arc(0, 0)), ElementsAre("arc 100,100 20,20 0,65536"));
    EXPECT_THAT(written(VECTIQ_CIRCLE, center, with(arc(0, 0), noPen)), ElementsAre());
    EXPECT_THAT(written(VECTIQ_ELLIPSE, center, with(arc(0, 0), solid)), ElementsAre("disc 100,100 20,10 0,65536"));
    // The file's angles run upwards, so a negative sweep swaps the ends: 90 degrees with -90
    // becomes 0 to 90, or 0,16384. The brush does not fill an arc.
    EXPECT_THAT(written(VECTIQ_ARC, center, with(arc(90, -90), solid)), ElementsAre("arc 100,100 20,20 0,16384"));
    // An end past the full turn is kept above 65536: 270 + 180 = 450 degrees gives 81920.
    EXPECT_THAT(written(VECTIQ_ELLIPTICAL_ARC, center, arc(270, 180)), ElementsAre("arc 100,100 20,10 49152,81920"));
    // Sweeps beyond a full turn are cut to one, so the end is 16384 + 65536 = 81920.
    EXPECT_THAT(written(VECTIQ_ARC, center, arc(90, -400)), ElementsAre("arc 100,100 20,20 16384,81920"));
    EXPECT_THAT(written(VECTIQ_CHORD, center, arc(0, 90)),
                ElementsAre("arc 100,100 20,20 0,16384", "line 120,100 100,120"));
    // A filled pie becomes a polygon: the quarter turn in four steps of 22.5 degrees, then the
    // centre. The second point is 18.5,7.7 from the centre, rounded to 118,108.
    EXPECT_THAT(written(VECTIQ_PIE, center, with(arc(0, 90), solid)),
                ElementsAre("polygon 120,100 118,108 114,114 108,118 100,120 100,100"));
    for (const int32_t type : {VECTIQ_ARC, VECTIQ_ELLIPTICAL_ARC, VECTIQ_PIE, VECTIQ_CHORD}) {
        EXPECT_THAT(written(type, center, with(arc(30, 0), solid)), ElementsAre()) << type;
    }
}

TEST_F(Save, PathsAndCurves) {
    // Type 6 starts a new figure, 2 draws a line, and 3 draws one and then returns to the figure's
    // first point.
    EXPECT_THAT(written(VECTIQ_PATH, {{1, 1}, {2, 1}, {2, 2}, {5, 5}, {6, 5}, {6, 6}}, kinds({6, 2, 3, 6, 2, 3})),
                ElementsAre("line 2,2 4,2 4,4 2,2", "line 10,10 12,10 12,12 10,10"));
    // A curve that is cut short is left out.
    EXPECT_THAT(written(VECTIQ_PATH, {{1, 1}, {2, 1}, {7, 7}, {8, 8}}, kinds({6, 2, 4, 4})),
                ElementsAre("line 2,2 4,2"));

    const Points curve = {{0, 0}, {0, 4}, {4, 4}, {4, 0}};
    // The curve is drawn in five equal steps of its parameter. At 0.2 it is at 0.416,1.92, which
    // doubled and rounded is 1,4.
    EXPECT_THAT(written(VECTIQ_BEZIERS, curve), ElementsAre("line 0,0 1,4 3,6 5,6 7,4 8,0"));
    EXPECT_THAT(written(VECTIQ_PATH, curve, kinds({6, 4, 4, 5})), ElementsAre("line 0,0 1,4 3,6 5,6 7,4 8,0 0,0"));
    EXPECT_THAT(written(VECTIQ_RING, {{1, 1}, {2, 1}, {2, 2}}), ElementsAre("line 2,2 4,2 4,4 2,2"));
    const auto twoLists = [](ObjectRecord& record) {
        // Static, since the record keeps a pointer to it after this function has returned.
        static const int32_t sizes[] = {2, 2};
        record.listSizes = sizes;
        record.listCount = 2;
    };
    EXPECT_THAT(written(VECTIQ_POLYLINE_SET, {{1, 1}, {2, 1}, {5, 5}, {6, 6}}, twoLists),
                ElementsAre("line 2,2 4,2", "line 10,10 12,12"));
}

TEST_F(Save, WhatHasNoPlaceOrSizeIsPassedOver) {
    // One infinite or undefined number, be it a coordinate, a pen width or a radius, drops the
    // object. The save itself must still succeed, which `written` checks.
    constexpr double kNowhere = std::numeric_limits<double>::infinity();
    const auto wide = [](ObjectRecord& record) { record.pen.realWidth = kNowhere; };
    const auto large = [](ObjectRecord& record) { record.radiusX = record.radiusY = kNowhere; };
    EXPECT_THAT(written(VECTIQ_LINE, {{1, 1}, {2, kNowhere}}), ElementsAre());
    EXPECT_THAT(written(VECTIQ_LINE, {{1, 1}, {2, std::nan("")}}), ElementsAre());
    EXPECT_THAT(written(VECTIQ_LINE, {{1, 1}, {2, 2}}, wide), ElementsAre());
    EXPECT_THAT(written(VECTIQ_ELLIPSE, {{1, 1}}, large), ElementsAre());
}

TEST_F(Save, AttributesSurviveARoundTrip) {
    ASSERT_EQ(
        load(stream(
            "(Background 0,0,0,255)(Layer 4 \"03A9\")(Color 250,3,3,255) L 0,0 1000,1000 "
            "(Layer 9 empty)(Layer 2 rest)(LineWeight 25)(LinePattern Dashed) R 500,500 100 "
            "(LineWeight 0)(LinePattern Solid) L 5,5 9,9 "
            "(Font (Name 'Courier New')(Style bold italic)(Pitch fixed)(Family modern)(Height 50)(Rotation 16384))"
            "(TextHAlign Center)(Text 500,500 \"00E903A9\")(TextHAlign Left)(Text 400,400 plain)")),
        1);
    ASSERT_EQ(save(), 1);
    // Reads the file just saved and replaces the contents of `drawing`, so all that follows has
    // been through the file.
    ASSERT_EQ(fltLoad(&loadRequest), 1);
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0u);
    EXPECT_EQ(drawing.layers(), "Ω:1 empty:0 rest:4");
    const std::vector<Object> o = drawing.objects();
    ASSERT_EQ(o.size(), 5u);
    // Red is in the low byte. The 250,3,3 of the input comes back as pure red.
    EXPECT_EQ(std::tuple(o[0].pen.color, o[0].pen.realWidth), std::tuple(0x0000FFu, 0.0));
    EXPECT_EQ(std::tuple(o[1].pen.style, o[2].pen.style, o[2].pen.realWidth), std::tuple(1, 0, 0.0));
    // Lengths come back times 0.008: the weight of 25 as 0.2, the text height of 50 as 0.4.
    EXPECT_NEAR(o[1].pen.realWidth, 0.2, 1e-9);
    EXPECT_EQ(std::tuple(o[3].characters, o[3].alignment, o[4].alignment), std::tuple(u"éΩ", 10, 8));
    // The escapement is in tenths of a degree: 16384 is a quarter turn, so 900.
    EXPECT_EQ(std::tuple(o[3].font.escapement, o[3].font.weight, o[3].font.italic), std::tuple(900, 700, 1));
    EXPECT_EQ(unicode::to_utf8(o[4].font.faceName), "Courier New");
    EXPECT_EQ(o[4].font.pitchAndFamily, 0x31);
    EXPECT_NEAR(o[4].textHeight, 0.4, 1e-9);
}

TEST_F(Save, ATextKeepsItsAngleHoweverOftenItIsSaved) {
    // Steps of 67 go once around the turn, as 976 * 67 = 65392 is just below 65536.
    constexpr int kTexts = 977;
    std::string texts = "L 0,0 9,9 ";
    for (int i = 0; i < kTexts; ++i) texts += "(Font (Height 5)(Rotation " + std::to_string(i * 67) + "))(Text 5,5 a)";
    ASSERT_EQ(load(stream(texts)), 1);
    // Each pass saves what the last one loaded, so a rounding error that grows would show by the
    // fourth. Rotation 67 is 3.68 tenths of a degree and is loaded as 4; 4 is 72.8 units, which
    // has to come back as 4 again.
    for (const int32_t format : {FLT_FORMAT_DWF, FLT_FORMAT_DWF, FLT_FORMAT_DWFX, FLT_FORMAT_DWFX}) {
        SaveRequest request{fileName.c_str(), format, FLT_DATA_VECTOR, &drawing};
        ASSERT_EQ(fltSave(&request), 1);
        ASSERT_EQ(fltLoad(&loadRequest), 1);
        const std::vector<Object> objects = drawing.objects();
        ASSERT_EQ(objects.size(), 1u + kTexts);
        for (int i = 0; i < kTexts; ++i) {
            ASSERT_EQ(objects[1 + i].font.escapement, std::lround(i * 67 * 3600 / 65536.) % 3600) << i;
        }
    }
}

TEST_F(Save, ATiltedEllipseStaysTilted) {
    // The tilt of 8192 is 45 degrees, so this very thin ellipse hugs the line x = y. It comes back
    // as an outline of many points, which would leave that line if the tilt were lost.
    ASSERT_EQ(load(stream("(Ellipse 0,0 1000,10 0,0 8192)")), 1);
    ASSERT_EQ(save(), 1);
    ASSERT_EQ(fltLoad(&loadRequest), 1);
    const Points outline = drawing.objects().at(0).at;
    EXPECT_GT(outline.size(), 40u);
    for (const auto [x, y] : outline) EXPECT_NEAR(x, y, 0.1);
}

TEST_F(Save, EveryShortWriteIsReported) {
    std::string lines;
    // Unsigned, because the cube passes 32 bits from i = 1626 on and has to wrap. The scattered
    // points compress badly, which keeps the file large.
    for (unsigned i = 0; i < 25'000; ++i)
        lines += "P 1 " + std::to_string(i * i % 31'991) + "," + std::to_string(i * i * i % 30'011) + " ";
    ASSERT_EQ(load(stream("(Layer 1 large)" + lines + "(Layer 2 empty)")), 1);
    // Made after the load, whose input is an ordinary file on disk.
    MemoryFiles memory;
    ASSERT_EQ(save(), 1);
    const size_t whole = memory.files[fileName].size();
    ASSERT_GT(whole, 0x10000u) << "a write has to fail before the end, too";
    // Lets the very first write fail, then one midway, then only the last byte.
    for (const size_t room : {size_t{0}, whole / 2, whole - 1}) {
        memory.room = room;
        EXPECT_EQ(save(), -5) << room;
    }
    EXPECT_EQ(memory.opened, memory.closed);
}

TEST_F(Save, RequestsThatWriteNothing) {
    // Nothing exists at `fileName` in this test, so the path below it has no folder to be created
    // in.
    const std::u16string nowhere = fileName + u"/below";
    const std::pair<SaveRequest, int> cases[] = {
        {{fileName.c_str(), FLT_FORMAT_DWF, 0, &drawing}, -9},
        {{fileName.c_str(), 0x99, FLT_DATA_VECTOR, &drawing}, 1},
        {{nowhere.c_str(), FLT_FORMAT_DWF, FLT_DATA_VECTOR, &drawing}, -14},
    };
    // Copied, because fltSave takes a pointer to a request it may change. The unknown format 0x99
    // gives 1 and still leaves no file.
    for (auto [request, result] : cases) EXPECT_EQ(fltSave(&request), result);
    EXPECT_TRUE(std::filesystem::is_empty(scratch.path()));
}

}  // namespace
}  // namespace filter_test
