// 3D models in DWFx packages. The streams are spelt by hand; docs/w3d.md has the format.

#include <cmath>
#include <random>
#include <set>

#include "Common/limits.h"
#include "tests/filter/support.h"
#include "tests/support/dwfx.h"
#include "tests/support/strings.h"
#include "tests/support/zip.h"

namespace filter_test {
namespace {

using testing::ElementsAre;

const std::string kHeader = ";; HSF V15.55 \n", kEnd(1, '\0');
enum Suboptions : uint8_t { kPolygons = 0x10, kStrips = 0x14 };

template <class Number>
std::string raw(const std::vector<Number>& numbers) {
    return {reinterpret_cast<const char*>(numbers.data()), numbers.size() * sizeof(Number)};
}

std::string word(size_t value) { return raw<int32_t>({int32_t(value)}); }
std::string line(const std::vector<float>& ends) { return "l" + raw(ends); }
std::string color(uint8_t red, uint8_t green, uint8_t blue) { return "~" + raw<uint8_t>({1, red, green, blue}); }

// With signed face words of 8 bits.
std::string shell(Suboptions form, const std::vector<float>& points, const std::vector<int8_t>& faces) {
    return "S" + raw<uint8_t>({uint8_t(form | 0x80), 4, 0, 0}) + word(points.size() / 3) + raw(points) + "\1" +
           word(faces.size() + 1) + "\x08" + raw(faces);
}

std::string compressed(const std::string& opcodes) { return "Z" + testing_support::zlibOf(opcodes + "z"); }

using testing_support::repeated;

const std::string kLine = line({0, 0, 0, 1, 1, 20});
// Each point has its number as z, by which the tests know it after the drawing has been scaled.
const std::vector<float> kPoints = {10, 10, 0, 20, 10, 1, 20, 20, 2, 10, 20, 3, 15, 30, 4};

class ModelLoad : public Filter {
protected:
    // A section with a resource for each of `hrefs`.
    int loadParts(const Parts& streams, const std::vector<std::string>& hrefs, std::vector<Sheet> sheets = {}) {
        sheets.push_back({.type = "com.rovuzoda.dwf.eModel"});
        Parts parts = dwfxParts(sheets);
        parts.insert(streams.begin(), streams.end());
        std::string& descriptor = parts[std::to_string(sheets.size()) + "/descriptor.xml"];
        descriptor = "<Space version='1.0'><Resources>";
        for (const std::string& href : hrefs)
            descriptor += "<GraphicResource role='3d streaming graphics' href='/" + href + "'/>";
        descriptor += "</Resources></Space>";
        return load(packDwfx(parts));
    }
    int loadStream(const std::string& bytes) { return loadParts({{"a", bytes}}, {"a"}); }
    int loadOpcodes(const std::string& opcodes) { return loadStream(kHeader + opcodes + kEnd); }

    // Such as "0 1 2, 0 2 3": the z of each point of each object.
    std::string heights() {
        std::ostringstream list;
        Vectiq_EnumObjects(
            &drawing,
            [](Vector* vector, ObjectHandle object, void* user) {
                auto& list = *static_cast<std::ostringstream*>(user);
                ObjectRecord record;
                Vectiq_GetObjectData(vector, object, Vectiq_GetObjectType(object), &record);
                if (list.tellp() > 0) list << ", ";
                for (int i = 0; i < record.pointCount; ++i) list << (i > 0 ? " " : "") << record.points[i].z;
                return Vectiq_FreeObjectData(record.type, &record);
            },
            &list, 0);
        return list.str();
    }

    std::vector<RastiqColor> colors() {
        std::vector<RastiqColor> found;
        for (const Object& object : drawing.objects()) found.push_back(object.pen.color);
        return found;
    }
};

TEST_F(ModelLoad, LinesAndFacesAreThinOutlinesSeenFromAbove) {
    ASSERT_EQ(loadOpcodes(line({0, 0, 50, 32, 42, 11}) + shell(kPolygons, kPoints, {3, 0, 1, 2})), 1);
    const std::vector<Object> objects = drawing.objects();
    ASSERT_EQ(objects.size(), 2u);
    EXPECT_EQ(std::pair(objects[0].type, objects[0].at), std::pair(+VECTIQ_LINE, Points{{0.25, 0.25}, {8.25, 10.75}}));
    const Object& face = objects[1];
    EXPECT_EQ(face.at, (Points{{2.75, 2.75}, {5.25, 2.75}, {5.25, 5.25}}));
    EXPECT_EQ(std::tuple(face.type, face.brush.style, face.fillRule, face.pen.realWidth),
              std::tuple(VECTIQ_POLYGON, VECTIQ_BRUSH_HOLLOW, VECTIQ_FILL_WINDING, 0));
}

TEST_F(ModelLoad, WhatIsDrawn) {
    const std::vector<float> withLowPoint = {10, 10, 0, 20, 10, 1, 5, 4, 2, 4.9f, 4.9f, 3};
    const std::vector<float> withNoNumbers = {10, 10, 0, 20, 10, 1, 20, 20, 2, NAN, 9, 3, -INFINITY, 0, 4};
    std::string coarser = shell(kPolygons, kPoints, {3, 0, 1, 4});
    coarser[4] = 1;  // its level of detail
    const std::pair<std::string, std::string> cases[] = {
        {shell(kPolygons, kPoints, {4, 0, 1, 2, 3}) + coarser + kLine, "0 1 2 3, 0 20"},
        {line({0, 0, 20, 1, 1, 10}) + line({0, 0, 20, 1, 1, 10.00005f}) + kLine, "0 20"},
        {line({0, 0, -1.23456f, 1, 1, 11.23456f}), "-1.2345 11.2345"},
        {line({0, 0, 0, 1, 1, 1e6f}), "0 1e+06"},
        {line({NAN, 0, 0, 1, 1, 30}) + line({0, 0, 0, 1, 1, INFINITY}) + kLine, "0 20"},
        {shell(kPolygons, kPoints, {4, 0, 1, 2, 3, 3, 2, 3, 4}), "0 1 2 3, 2 3 4"},
        {shell(kPolygons, kPoints, {3, 0, 1, 4, -3, 1, 2, 3}), "0 1 4, 1 2 3"},
        {shell(kPolygons, kPoints, {3, 0, 1, 5, 3, 0, -1, 2, 0, 3, 2, 3, 4, 3, 0, 1}), "2 3 4"},
        {shell(kStrips, kPoints, {4, 0, 1, 3, 2, -4, 4, 0, 1, 2}), "0 1 3, 3 1 2, 4 0 1, 4 1 2"},
        {shell(kPolygons, withLowPoint, {3, 0, 1, 2, 3, 0, 1, 3, 3, 2, 1, 0}) + kLine, "0 1 2, 0 20"},
        {shell(kPolygons, withNoNumbers, {5, 0, 3, 1, 4, 2, 2, 3, 4, 3, 2, 1, 0}), "0 1 2, 2 1 0"},
        // A tetrahedron for the edgebreaker, with exact points behind it.
        {"S\x50\0\5"s + word(52) + raw<uint32_t>({2, 4, 16, 8, 4, 0, 0x02030003, 16, 2, 3, 1, 0x6000A000, 0}) +
             raw(kPoints).substr(0, 48),
         "0 1 2, 0 2 3, 3 2 1, 3 1 0"},
        // A polyline, and a line in the collection of a shell.
        {"L" + word(5) + raw(kPoints) + "S\x90\1\0\0"s + kLine + kEnd, ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(loadOpcodes(c.first), 1) << &c - cases;
        EXPECT_EQ(heights(), c.second) << &c - cases;
    }
}

TEST_F(ModelLoad, AColourWithSomeRedHoldsForLinesAndFacesUpToTheEndOfItsStream) {
    const std::string face = shell(kPolygons, kPoints, {3, 0, 1, 2});
    const std::string opcodes = kLine + color(255, 128, 0) + kLine + color(0, 255, 0) + face + color(1, 2, 254) + face;
    ASSERT_EQ(loadParts({{"a", kHeader + opcodes}, {"b", kHeader + opcodes}}, {"a", "b"}), 1);
    EXPECT_THAT(colors(), ElementsAre(0, 0x0080FF, 0x0080FF, 0xFE0201, 0, 0x0080FF, 0x0080FF, 0xFE0201));
}

TEST_F(ModelLoad, DamageIsReportedUnlessSomethingIsDrawn) {
    const std::string many = repeated(kLine, 2000);  // several of the blocks in which a stream is read
    const struct {
        std::string stream;
        int result;
        size_t objects;
    } cases[] = {
        {kHeader + kEnd, 1, 0},
        {kHeader + color(1, 2, 3), 1, 0},
        {kHeader + compressed(color(1, 2, 3)), 1, 0},
        {"", -7, 0},
        {repeated(kEnd, 9), -7, 0},
        {"no model at all", -7, 0},
        {kHeader + kLine.substr(0, 9), -7, 0},
        {kHeader + compressed(many).substr(0, 5), -7, 0},
        {kHeader + "\xFF" + kLine, -7, 0},
        {kHeader + kLine + "\xFF" + many, 1, 1},
        {kHeader + kLine + kLine.substr(0, 9), 1, 1},
        {kHeader + kLine + "[" + word(INT32_MAX) + many, 1, 1},
        {kHeader + kEnd + repeated("x", 16 * 1024 - kHeader.size() - 1) + many, 1, 0},
        {";; HSF V99.00 \n" + many + kEnd, 1, 2000},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(loadStream(c.stream), c.result) << &c - cases;
        EXPECT_EQ(drawing.objects().size(), c.objects) << &c - cases;
    }
    EXPECT_EQ(loadParts({}, {"lost"}), -7);
    const Sheet sheet{"<Path Stroke='#FF0000' Data='M0,6000L8000,0'/>"};
    EXPECT_EQ(loadParts({{"a", "?"}}, {"a"}, {sheet}), 1);
    EXPECT_EQ(loadParts({{"a", "?"}, {"b", kHeader + kLine}}, {"a", "lost", "b"}, {sheet}), 1);
    EXPECT_EQ(drawing.objects().size(), 2u);
}

TEST_F(ModelLoad, ImagesAndExternalReferencesAreNotLookedInto) {
    const std::string brokenJpeg = "i" + raw<float>({0, 0, 0}) + "\2" + word(8) + word(8) + "\2" + word(4) + "junk";
    ASSERT_EQ(loadOpcodes(brokenJpeg + repeated("\x12\1a", 20'000) + kLine), 1);
    EXPECT_EQ(heights(), "0 20");
}

// A shell of two polylines whose points are all one: they take that much memory, and as much work, but hardly a byte of
// the stream. It ends there, so the memory is not given back.
std::string taking(size_t bytes) {
    const std::string polyline = "\x10\x04\x15" + word(bytes / 24);
    return "S" + raw<uint8_t>({0x90, 1, 0, 0}) + polyline + polyline;
}

// A shell that pays for its packed points before it finds that there are none, which takes no time.
std::string unpacked(size_t points) {
    return "S" + raw<uint8_t>({0x11, 0, 1}) + word(points) + std::string(24, '\0') + "\x08" + word(0);
}

// Three such streams leave about a million units of work.
const std::string kCostly = kHeader + unpacked((dwffilter::limits::kModelWork.base - 1'000'000) / 3 / 12);

TEST_F(ModelLoad, TheStreamsOfAPackageShareWorkThatItsSizeEarns) {
    const std::string last = kHeader + kLine + taking(10'000'000);
    Parts parts = {{"a", kCostly}, {"b", kCostly}, {"c", kCostly}, {"d", last}};
    EXPECT_EQ(loadParts(parts, {"a", "b", "d"}), 1);
    EXPECT_EQ(loadParts(parts, {"a", "b", "c", "d"}), -1);

    for (std::mt19937 random; parts["noise"].size() < 100'000;) parts["noise"] += char(random());
    EXPECT_EQ(loadParts(parts, {"a", "b", "c", "d"}), 1);
}

TEST_F(ModelLoad, WhatKeepsNothingIsWorkAllTheSame) {
    const auto loadLast = [&](const std::string& opcodes) {
        return loadParts({{"a", kCostly}, {"b", kCostly}, {"c", kCostly}, {"d", kHeader + kLine + opcodes}},
                         {"a", "b", "c", "d"});
    };
    const auto closings = [](size_t count) { return compressed(repeated(")", count)); };
    const auto dictionary = [](size_t count) {
        return compressed("D\0"s + word(count) + repeated(kEnd, 5 * count + 4));
    };
    const auto emptyBlocks = [](size_t count) { return "Z\x78\x9C" + repeated("\0\0\0\xFF\xFF"s, count); };
    EXPECT_EQ(loadLast(closings(1000) + dictionary(1000) + emptyBlocks(1000)), 1);
    EXPECT_EQ(loadLast(closings(100'000)), -1);
    EXPECT_EQ(loadLast(dictionary(100'000)), -1);
    EXPECT_EQ(loadLast(emptyBlocks(100'000)), -1);
}

TEST_F(ModelLoad, AnOpcodeMayTakeOnlyTheMemoryThatTheDrawingLeaves) {
    EXPECT_EQ(loadOpcodes(kLine + taking(383 << 20)), 1);
    const std::string faces = shell(kPolygons, kPoints, std::vector<int8_t>(4 * 200'000, 3));
    EXPECT_EQ(loadOpcodes(faces + taking(383 << 20)), -1);
}

TEST_F(ModelLoad, WhatThePackageHasBuiltCountsAgainstThatMemoryToo) {
    const Sheet crowded{.paper = "<Resources>" + repeated("<Resource/>", 20'000) + "</Resources>"};
    EXPECT_EQ(loadParts({{"a", kHeader + kLine + taking(300 << 20)}}, {"a"}, {crowded}), 1);
    EXPECT_EQ(loadParts({{"a", kHeader + kLine + taking(383 << 20)}}, {"a"}, {crowded}), -1);
}

TEST_F(ModelLoad, TheSampleIsDrawnWholeAndCanBeSaved) {
    ASSERT_EQ(load(readFile(std::filesystem::path(DWF_SOURCE_DIR) / "samples/model.dwfx")), 1);
    std::map<RastiqColor, int> counts;
    for (const RastiqColor color : colors()) ++counts[color];
    // Lines; the engines' strips; the body's compressed triangles; the wings' quadrilaterals.
    EXPECT_EQ(counts, (std::map<RastiqColor, int>{{0x1999F3, 6}, {0x1933D9, 128}, {0x51473F, 360}, {0xBF5919, 102}}));

    for (const int format : {FLT_FORMAT_DWF, FLT_FORMAT_DWFX}) {
        SaveRequest request{fileName.c_str(), format, FLT_DATA_VECTOR, &drawing};
        ASSERT_EQ(fltSave(&request), 1);
        ASSERT_EQ(fltLoad(&loadRequest), 1);
        const std::vector<RastiqColor> saved = colors();
        EXPECT_EQ(std::set(saved.begin(), saved.end()).size(), counts.size());
    }
}

}  // namespace
}  // namespace filter_test
