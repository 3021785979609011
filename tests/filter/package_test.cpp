#include <optional>

#include "tests/filter/support.h"
#include "tests/support/strings.h"

namespace filter_test {
namespace {

struct Sheet {
    std::optional<std::string> page;  // none: the archive lacks the entry
    std::string transform = "1 0 0 0  0 1 0 0  0 0 1 0  0 0 0 1";
    std::string mime = "application/x-w2d";
    std::string paper = "";  // an element
};

const std::string kLine = stream("L 0,0 100,50 ");

class Packages : public Filter {
protected:
    std::string package(const std::vector<Sheet>& sheets, const std::string& level = "-6") {
        std::vector<std::pair<std::string, std::string>> parts;
        std::string manifest = "<dwf:Manifest xmlns:dwf='DWF-Manifest:6.0' version='6.0'><dwf:Sections>";
        // The names fall, so that their order is not that of the manifest.
        char letter = 'z';
        for (const Sheet& sheet : sheets) {
            const std::string name(1, letter--);
            const std::string resource =
                " role='2d streaming graphics' mime='" + sheet.mime + "' href='" + name + ".w2d'";
            manifest += "<dwf:Section type='com.rovuzoda.dwf.ePlot' name='" + name + "'><dwf:Toc>" +
                        "<dwf:Resource role='descriptor' mime='text/xml' href='" + name + ".xml'/>" + "<dwf:Resource" +
                        resource + "/></dwf:Toc></dwf:Section>";
            parts.emplace_back(name + ".xml", "<ePlot:Page xmlns:ePlot='DWF-ePlot:1.2' version='1.2'>" + sheet.paper +
                                                  "<ePlot:Resources><ePlot:GraphicResource" + resource +
                                                  " transform='" + sheet.transform +
                                                  "'/></ePlot:Resources></ePlot:Page>");
            if (sheet.page) parts.emplace_back(name + ".w2d", *sheet.page);
        }
        parts.emplace_back("manifest.xml", manifest + "</dwf:Sections></dwf:Manifest>");
        return "(DWF V06.00)" + zip(parts, level);
    }

    Points firstObjectOfPage(int32_t number) {
        page.page = number;
        EXPECT_EQ(fltLoad(&loadRequest), 1) << number;
        return drawing.objects().at(0).at;
    }
};

TEST_F(Packages, PageNumbersAreBroughtIntoRange) {
    setFile(package({{kLine}, {"not a page", "", "image/png"}, {kLine}, {kLine, "", ""}}));
    for (const auto& [asked, taken] : {std::pair{0, 1}, {-4, 1}, {2, 2}, {3, 3}, {9, 3}}) {
        page.page = asked;
        ASSERT_EQ(fltInfo(&infoRequest), 1);
        EXPECT_EQ(std::tuple(info.page, page.page, info.pageCount), std::tuple(taken, taken, 3));
        EXPECT_EQ(info.sheetCount, 4) << "with the one that is no page";
    }
}

TEST_F(Packages, EachPageIsPlacedByItsOwnTransform) {
    for (const char* level : {"-0", "-9"}) {
        setFile(package({{kLine, "2 0 0 0  0 2 0 0  0 0 1 0  10 20 0 1"},
                         {stream("L 0,0 10,30 "), "0.5 0 0 0  0 0.1 0 0  0 0 1 0  1 1 0 1"}},
                        level));
        EXPECT_EQ(firstObjectOfPage(1), (Points{{10, 20}, {210, 120}}));
        EXPECT_EQ((Points{xy(drawing.minimum), xy(drawing.maximum)}), (Points{{0.25, 0.25}, {210, 120}}));
        EXPECT_EQ(firstObjectOfPage(7), (Points{{1, 1}, {6, 4}}));
    }
}

TEST_F(Packages, APageBeginsWhereItsDrawingReachesBeyondThePrintableArea) {
    const struct {
        std::string plot;
        const char* transform;
        XY minimum, maximum;
    } cases[] = {
        {"", "0.1 0 0 0  0 0.1 0 0  0 0 1 0  0 0 0 1", {0, 0}, {10, 5}},
        {"", "0.1 0 0 0  0 0.1 0 0  0 0 1 0  0 3 0 1", {0, 0.25}, {10, 8}},
        {"", "0.1 0 0 0  0 0.1 0 0  0 0 1 0  -5 -2.5 0 1", {-5, -2.5}, {5, 2.5}},
        {"", "0 0.1 0 0  -0.1 0 0 0  0 0 1 0  5 0 0 1", {0, 0}, {5, 10}},
        {plotInfo("mm", "6 6 250 200"), "0.1 0 0 0  0 0.1 0 0  0 0 1 0  1 1 0 1", {1, 1}, {11, 6}},
        {plotInfo("in", "0 0 0 0"), "0.1 0 0 0  0 0.1 0 0  0 0 1 0  1 1 0 1", {0, 0}, {11, 6}},
    };
    for (const auto& [plot, transform, minimum, maximum] : cases) {
        ASSERT_EQ(load(package({{stream(plot + "L 0,0 100,50 "), transform}})), 1);
        EXPECT_EQ(std::pair(xy(drawing.minimum), xy(drawing.maximum)), std::pair(minimum, maximum))
            << plot << transform;
    }
}

TEST_F(Packages, APageHasTheColourAndTheUnitOfItsPaper) {
    const std::string old = "(DWF V00.55)L 0,0 100,50 (EndOfDWF)";
    const std::string yellow = "F(Color 255,220,0,255)", black = "f(Color 0,0,0,255)",
                      whitePlan = "(Color 255,255,255,255)L 0,50 100,100 ";
    std::string tags, letters;  // more than areas are remembered
    for (int x = 0; x < 400; x += 10) {
        tags += "E " + std::to_string(x) + ",0 4,4 ";
        letters += "(Text " + std::to_string(x) + ",0 a)";
    }
    const struct {
        std::string paper, page;
        RastiqColor background;
        int32_t units;
    } cases[] = {
        {"", kLine, 0xFFFFFF, 0},
        {"", stream(plotInfo("mm", "0 0 9 9")), 0xFFFFFF, 5},
        {"<ePlot:Paper units='mm' color='0 0 128'/>", kLine, 0x800000, 5},
        {"<ePlot:Paper units='mm' color='0 0 128'/>", old, 0x800000, 5},
        {"<ePlot:Paper units='mm' color='0 0 128'/>", stream("(Background 1,2,3,255)"), 0x030201, 5},
        {"<ePlot:Paper units='in'/>", stream(plotInfo("mm", "0 0 9 9")), 0xFFFFFF, 0},
        {"<ePlot:Paper units='in' color=''/>", kLine, 0xFFFFFF, 0},
        {"<ePlot:Paper units='in' color='0 0 0'/>", kLine, 0, 0},
        {"<ePlot:Paper units='in' color='0 0 0'/>", stream("(Color 0,0,0,255)L 0,0 100,50"), 0xFFFFFF, 0},
        {"<ePlot:Paper units='in' color='0 0 0'/>",
         stream("(Color 255,0,0,255)L 0,0 100,50 (Color 35,31,32,255)P 3 0,0 9,9 9,0 (Color 255,255,255,255)"
                "(Text 0,0 title)(Text 0,0 legend)"),
         0xFFFFFF, 0},
        {"<ePlot:Paper units='in' color='0 0 0'/>",
         stream("(Color 255,0,0,255)L 0,0 100,50 (Color 0,0,0,255)F P 3 0,0 9,9 9,0"), 0xFFFFFF, 0},
        {"<ePlot:Paper units='in' color='0 0 0'/>",
         stream("(Color 255,0,0,255)L 0,0 100,50 (Color 0,0,0,255)F P 3 0,0 9,9 9,0 (Color 255,0,0,255)(Text 7,3 a)"),
         0, 0},
        {"<ePlot:Paper units='in' color='0 0 0'/>", stream(yellow + tags + black + letters + whitePlan), 0, 0},
        {"<ePlot:Paper units='in' color='0 0 0'/>",
         stream(yellow + "P 4 -9,-9 999,-9 999,9 -9,9 (Color 255,0,0,255)" + tags + black + "L 0,5 9,5 L 20,5 29,5 " +
                whitePlan),
         0, 0},
    };
    for (const auto& [paper, page, background, units] : cases) {
        setFile(package({{.page = page, .paper = paper}}));
        infoRequest.vector = &drawing;
        ASSERT_EQ(fltInfo(&infoRequest), 1);
        EXPECT_EQ(std::pair(Vectiq_GetBackgroundColor(&drawing), info.units), std::pair(background, units))
            << paper << page;
    }
}

TEST_F(Packages, ATurnedPageKeepsItsCirclesAndTexts) {
    setFile(package({{stream("L 0,0 100,50 (Circle 50,25 10 0,16384)(Font (Height 5))(Text 50,25 a)"),
                      "0 2 0 0  -2 0 0 0  0 0 1 0  101 1 0 1"}}));
    EXPECT_EQ(firstObjectOfPage(1), (Points{{101, 1}, {1, 201}}));
    EXPECT_EQ(xy(drawing.maximum), (XY{101, 201}));
    const std::vector<Object> objects = drawing.objects();
    EXPECT_EQ(std::tuple(objects.at(1).radiusX, objects[1].startAngle), std::tuple(20.0, 90.0));
    EXPECT_EQ(std::tuple(objects.at(2).textHeight, objects[2].font.escapement), std::tuple(10.0, 900));
}

TEST_F(Packages, AMirroredPageKeepsItsArcsInsideAndItsTextsReadable) {
    const std::string room =
        stream("L 0,0 100,50 (Circle 0,0 10 0,16384)(Font (Height 10))(Text 50,20 a) F E 50,25 8,4 ");
    const struct {
        const char* transform;
        XY corner, farCorner;
        double doorStart;
        XY text;
        int32_t escapement, alignment;
        XY radii;
    } cases[] = {
        {"-2 0 0 0  0 2 0 0  0 0 1 0  201 1 0 1", {201, 1}, {201, 101}, 90, {101, 41}, 0, 9, {16, 8}},
        {"2 0 0 0  0 -2 0 0  0 0 1 0  1 101 0 1", {1, 101}, {201, 101}, 270, {101, 48.6}, 0, 8, {16, 8}},
        {"0 2 0 0  2 0 0 0  0 0 1 0  1 1 0 1", {1, 1}, {101, 201}, 0, {53.4, 101}, 900, 8, {8, 16}},
        {"0 -2 0 0  -2 0 0 0  0 0 1 0  101 201 0 1", {101, 201}, {101, 201}, 180, {61, 101}, 900, 9, {8, 16}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.transform);
        ASSERT_EQ(load(package({{room, c.transform}})), 1);
        EXPECT_EQ(xy(drawing.maximum), c.farCorner);
        const std::vector<Object> objects = drawing.objects();
        const Object &door = objects.at(1), &text = objects.at(2), &table = objects.at(3);
        EXPECT_EQ(std::tuple(door.at[0], door.radiusX, std::fmod(door.startAngle + 360, 360), door.sweepAngle),
                  std::tuple(c.corner, 20.0, c.doorStart, 90.0));
        EXPECT_EQ(std::tuple(text.at[0], text.textHeight, text.font.escapement, text.alignment),
                  std::tuple(c.text, 20.0, c.escapement, c.alignment));
        EXPECT_EQ(std::tuple(table.type, XY{table.radiusX, table.radiusY}), std::tuple(VECTIQ_ELLIPSE, c.radii));
    }
}

TEST_F(Packages, ThatUnpackToMoreThanTheirSizeAllowsAreRefused) {
    const std::string text = "(Text 0,0 " + std::string(1 << 20, 'x') + ")";
    const std::string page = stream("L 0,0 9,9 " + text + text + text + text + text);
    EXPECT_EQ(load(package({{page}})), -1);
    EXPECT_EQ(load(package({{page}}, "-0")), 1);
    EXPECT_EQ(load(page), 1);
}

TEST_F(Packages, WhosePointsWouldTakeMoreMemoryThanAPageHasAreRefused) {
    constexpr int kPoints = 4'500'000;
    std::string line = "L 0,0 9,9 P " + std::to_string(kPoints);
    for (int i = 0; i < kPoints; ++i) line += " 1,1";
    EXPECT_EQ(load(package({{stream(line + " ")}})), -1);
}

TEST_F(Packages, WhatTheStreamKeepsCountsAgainstThatMemoryToo) {
    std::string page = "(DWF V00.55)L 0,0 9,9 ";
    for (int i = 0; i < 40'000; ++i) page += "(BlockRef Null 0 0 0)";
    page += "P 3600000";
    for (int i = 0; i < 3'600'000; ++i) page += " 1,1";
    EXPECT_EQ(load(package({{page + " (EndOfDWF)"}})), -1);
}

TEST_F(Packages, ABrokenDescriptorCostsOnlyItsTransform) {
    setFile(package({{kLine, "'<"}, {kLine}}));
    EXPECT_EQ(firstObjectOfPage(1), (Points{{0.25, 0.25}, {8.25, 4.25}}));
    EXPECT_EQ(firstObjectOfPage(2), (Points{{0, 0}, {100, 50}}));
}

TEST_F(Packages, ADescriptorThatMeetsALimitCostsItsOwnPage) {
    const std::string identity = Sheet().transform, deep = repeated("<a>", 1001) + repeated("</a>", 1001);
    setFile(package({{kLine}, {kLine, identity + "'/>" + deep + "<b c='"}, {kLine}}));
    const int results[] = {1, -1, 1};
    for (page.page = 1; page.page <= 3; ++page.page) EXPECT_EQ(fltLoad(&loadRequest), results[page.page - 1]);
}

TEST_F(Packages, APageThatIsEmptyOrMissingIsCountedAndComesLast) {
    for (const auto& none : {std::optional(""s), std::optional<std::string>()}) {
        setFile(package({{none}, {kLine}}));
        EXPECT_EQ(firstObjectOfPage(1), (Points{{0, 0}, {100, 50}}));
        page.page = 2;
        EXPECT_EQ(fltLoad(&loadRequest), -7);
        EXPECT_EQ(fltInfo(&infoRequest), -9);
        EXPECT_EQ(info.pageCount, 2);
    }
}

TEST_F(Packages, WithoutPagesAreEmptyDrawings) {
    ASSERT_EQ(load(package({{"not a page", "", "image/png"}})), 1);
    EXPECT_EQ(drawing.layers(), "Layer:0");
    ASSERT_EQ(fltInfo(&infoRequest), 1);
    EXPECT_EQ(std::tuple(info.page, info.pageCount), std::tuple(1, 1));
    EXPECT_EQ(readProperties(), 1);
    EXPECT_EQ(properties, "");
}

TEST_F(Packages, PropertiesAreThoseOfTheFirstPage) {
    setFile(package({{stream("(Title first)")}, {stream("(Title second)(Author second)")}}));
    EXPECT_EQ(readProperties(), 1);
    EXPECT_EQ(properties, "title=first;");
}

TEST_F(Packages, LongUnknownOperandsAreSkipped) {
    setFile(package({{stream("{\x03\x00\x04\x00\x77\x77"s + std::string(0x40000, 'L') + "}L 1,2 3,4 ")}}));
    EXPECT_EQ(firstObjectOfPage(1), (Points{{1, 2}, {3, 4}}));
}

TEST_F(Packages, BrokenOnesAreRefused) {
    const std::string good = package({{kLine}});
    const std::string cases[] = {
        good.substr(0, good.size() / 2),
        "(DWF V06.00)" + zip({{"z.w2d", kLine}}),
        "(DWF V06.00)" + zip({{"manifest.xml", "<dwf:Manifest xmlns:dwf='DWF-Manifest:6.0'><dwf:Sect"}}),
    };
    for (const std::string& bytes : cases) {
        EXPECT_EQ(load(bytes), -9);
        EXPECT_EQ(fltInfo(&infoRequest), -9);
        EXPECT_EQ(readProperties(), -9);
    }
}

TEST_F(Packages, DamageInOnePageSparesTheOthers) {
    std::string lines;
    for (int i = 0; i < 1000; ++i) lines += "L 0,0 " + std::to_string(i * i) + ",7 ";
    std::string bytes = package({{stream(lines)}, {kLine}});
    bytes[bytes.find("z.w2d") + 5] = '\xFF';  // a deflate block of a kind that does not exist
    EXPECT_EQ(load(bytes), -9);
    EXPECT_EQ(firstObjectOfPage(2), (Points{{0, 0}, {100, 50}}));
}

}  // namespace
}  // namespace filter_test
