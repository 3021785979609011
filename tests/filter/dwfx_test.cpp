/*
 * Builds small DWFx packages from sheets of markup, loads them through the filter and checks the
 * drawing that comes out; the second half saves drawings as DWFx and reads them back. A load test
 * turns its sheets into a map of named parts, edits that map as text where a case needs it, then
 * packs and loads it. Results are read from the drawing of the fixture, which the next load fills
 * anew, so whatever is compared across two loads has to be copied first. Save tests also look into
 * the written package with unzip. A result of 1 is success, negative ones are errors.
 */
#include "tests/support/dwfx.h"

#include <thread>

#include "dwf/package/XML.h"
#include "tests/filter/support.h"
#include "tests/support/strings.h"

namespace filter_test {
namespace {

using testing::HasSubstr;
namespace fs = std::filesystem;

// Stands for a sheet on which something is drawn: one object, red. A drawing keeps red in the
// lowest byte, so #FF0000 is found there as 0x0000FF.
const Sheet kLine{"<Path Stroke='#FF0000' Data='M0,6000L8000,0'/>"};
// Well-formed, but it yields no object, and if nothing else is drawn the load ends with -9.
const Sheet kBroken{"<Unheard/>"};

class DwfxLoad : public Filter {
protected:
    // Tests that must alter a page or descriptor call dwfxParts and packDwfx themselves and edit
    // the map in between. Sheet n has its parts in folder n, so the page of the first is
    // 1/page.fpage.
    int loadSheets(const std::vector<Sheet>& sheets) { return load(packDwfx(dwfxParts(sheets))); }
};

// The side file refers to elements of the page by refName. N0 receives a layer, a pen width and a
// link, N1 a font, and the second sheet has no side entries of its own.
TEST_F(DwfxLoad, LayersLinksTextsAndFacesArriveByNameAndNoPenOutlivesItsSheet) {
    const Sheet first{"<Path Name='N0' Stroke='#0000FF' Data='M0,0h8000'/><Glyphs Name='N1' UnicodeString='Küche'/>",
                      "<RenditionSync refName='N0'><Layer Name='Wände' Number='1'/><Line_Weight Weight='50'/>"
                      "<URL><Item Index='0' Address='http://a/' Friendly_Name='A'/></URL></RenditionSync>"
                      "<RenditionSync refName='N1'><Font Name='Nonesuch' Height='100'/></RenditionSync>"
                      "<Text refName='N1' StartPoint='100,100'/>"};
    ASSERT_EQ(loadSheets({first, kLine}), 1);
    // One layer holds all three objects, although only the entry of N0 names it.
    EXPECT_EQ(drawing.layers(), "Wände:3");
    const std::vector<Object> objects = drawing.objects();
    ASSERT_EQ(objects.size(), 3u);
    EXPECT_EQ(objects[0].link + objects[0].linkName, u"http://a/A");
    EXPECT_GT(objects[0].pen.realWidth, 0);
    EXPECT_EQ(objects[1].characters + objects[1].font.faceName, u"KücheNonesuch");
    // The line of the second sheet must have neither the link nor the width of 50 that were given
    // to N0 on the first.
    EXPECT_EQ(std::tuple(objects[2].link, objects[2].pen.realWidth, objects[2].pen.color),
              std::tuple(u"", 0, 0x0000FF));

    ASSERT_EQ(fltInfo(&infoRequest), 1);
    EXPECT_EQ(std::pair(info.format, info.pageCount), std::pair(0x178, 0));
}

// An unnamed element takes its pen from its own attributes, while a named one without an entry in
// the side file goes on with the pen of the last entry.
TEST_F(DwfxLoad, ElementsWithoutANameHaveTheirOwnPensAndFillRules) {
    // Both strings lack their beginning and close the element themselves, so every use has to open
    // the tag, and for area also the Data attribute.
    const std::string line = " Stroke='#0000FF' Data='M0,0h8000'/>", area = "M0,0h9v9l-9,-5zM3,3h9v9h-9z'/>";
    const Sheet sheet{"<Path Name='N0'" + line + "<Path StrokeThickness='10'" + line + "<Path Name='N1'" + line +
                          "<Path Fill='#0000FF' Data='F1 " + area + "<Path Fill='#0000FF' Data='" + area,
                      "<RenditionSync refName='N0'><Line_Weight Weight='50'/><Line_Pattern Id='2'/></RenditionSync>"};
    ASSERT_EQ(loadSheets({sheet}), 1);
    const std::vector<Object> objects = drawing.objects();
    ASSERT_EQ(objects.size(), 5u);
    const double wide = objects[0].pen.realWidth;
    // N0 has weight 50 and a dash pattern. The unnamed path states a thickness of 10, hence a
    // fifth of that width and a solid pen. N1 has no entry and is wide and dashed again, which
    // shows that the unnamed path did not disturb the pen of N0.
    const std::pair<double, int> pens[] = {
        {wide, VECTIQ_PEN_DASH}, {wide / 5, VECTIQ_PEN_SOLID}, {wide, VECTIQ_PEN_DASH}};
    for (size_t i = 0; i < std::size(pens); ++i) {
        EXPECT_NEAR(objects[i].pen.realWidth, pens[i].first, 1e-9) << i;
        EXPECT_EQ(objects[i].pen.style, pens[i].second) << i;
    }
    // The F1 in front of the first area asks for winding; without it the rule is alternate.
    EXPECT_EQ(std::pair(objects[3].fillRule, objects[4].fillRule),
              std::pair(VECTIQ_FILL_WINDING + 0, VECTIQ_FILL_ALTERNATE + 0));
}

// The path filled with the solid brush arrives in its colour, the one filled with an image brush
// not at all, hence a single object from two paths.
TEST_F(DwfxLoad, ColoursMayStandInTheDictionaryOfThePage) {
    Parts parts =
        dwfxParts({{"<Path Fill='{StaticResource a}' Data='M0,0h9v9l-2,-7z'/>"
                    "<Path Fill='{StaticResource b}' Data='M0,0h9v9l-2,-7z'/>"}});
    std::string& page = parts["1/page.fpage"];
    // The dictionary belongs to the page and not to the Canvas, so it has to stand before the
    // first Canvas. Should the marker not be found, insert throws instead of quietly testing an
    // unchanged page.
    page.insert(page.find("<Canvas"),
                "<FixedPage.Resources><ResourceDictionary xmlns:x='x'><SolidColorBrush x:Key='a' "
                "Color='#0000FF'/><ImageBrush x:Key='b'/></ResourceDictionary></FixedPage.Resources>");
    ASSERT_EQ(load(packDwfx(parts)), 1);
    ASSERT_EQ(drawing.objects().size(), 1u);
    EXPECT_EQ(drawing.objects()[0].brush.color, 0xFF0000u);
}

// The namespace decides what an element is. The prefix is bound on the path itself, so the loader
// has to look at declarations on the very element it is reading.
TEST_F(DwfxLoad, ElementsOfAPageMayHaveAPrefix) {
    const char* const xps = "xmlns:p='http://schemas.microsoft.com/xps/2005/06'";
    ASSERT_EQ(loadSheets({{"<p:Path "s + xps + " Stroke='#FF0000' Data='M0,6000L8000,0'/>"}}), 1);
    EXPECT_EQ(drawing.objects().size(), 1u);
}

TEST_F(DwfxLoad, ThePapersColourIsTheBackground) {
    // A copy, since the cases below change its paper and markup one after the other.
    Sheet sheet = kLine;
    sheet.paper = "<Paper units='mm' width='297' height='210' color='1 2 3'/>";
    ASSERT_EQ(loadSheets({sheet}), 1);
    // The three numbers are red, green and blue, so 1 2 3 becomes 0x030201.
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0x030201u);
    sheet.paper = "";
    ASSERT_EQ(loadSheets({sheet}), 1);
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0xFFFFFFu);
    // The paper is no object of its own, and after two loads there is still only the one line.
    EXPECT_EQ(drawing.objects().size(), 1u);

    // Black paper stays black as long as what is drawn on it can be seen, here the red line.
    sheet.paper = "<Paper units='in' width='8' height='6' color='0 0 0'/>";
    ASSERT_EQ(loadSheets({sheet}), 1);
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0u);
    const std::string markup = sheet.markup;
    const auto line = [](const std::string& color, const std::string& data) {
        return "<Path Stroke='" + color + "' Data='" + data + "'/>";
    };
    // A black line on black paper turns the background white.
    sheet.markup = markup + line("#000000", "M0,0L8000,6000");
    ASSERT_EQ(loadSheets({sheet}), 1);
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0xFFFFFFu) << "or the black line would vanish";
    // Here white would hide the diagonal, so the paper stays black even though the zigzag in
    // #202020 is hard to see on it.
    sheet.markup = markup + line("#FFFFFF", "M0,0L8000,6000") + line("#202020", "M9,9L99,99 9,99 99,9 9,50 99,50");
    ASSERT_EQ(loadSheets({sheet}), 1);
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0u) << "or the white frame would vanish";
}

TEST_F(DwfxLoad, GraphicsOfOneSheetMeetOnItsPaperTheHighestOnTop) {
    // Each with a line of its own units. On the paper they begin at 0,0, at 0,3 and, turned, at 8,0; one is empty, and
    // the last, which states no units, is drawn in inches.
    Parts parts = dwfxParts({kLine});
    // Adds one more graphic to sheet 1. The name behind the question mark in href must equal the
    // Name of the Canvas, as that is how a graphic finds its part of the shared page. New entries
    // go to the end of the descriptor, so the order of the calls below differs from the order
    // expected on the paper.
    const auto add = [&](int number, const std::string& order, const std::string& transform, const std::string& line) {
        const std::string name = "dwfresource_" + std::to_string(number);
        std::string& descriptor = parts["1/descriptor.xml"];
        descriptor.insert(descriptor.find("</Resources>"),
                          "<GraphicResource role='2d streaming graphics' href='/1/page.fpage?" + name +
                              "' mime="
                              "'application/vnd.zevo-package.dwfx-fixedpage+xml' zOrder='" +
                              order + "' transform='" + transform + "'/>");
        std::string& page = parts["1/page.fpage"];
        page.insert(page.find("</FixedPage>"), "<Canvas Name='" + name + "'><Canvas>" + line + "</Canvas></Canvas>");
    };
    // Scaled by 0.0005 the 4000 units become 2, and the last row of the matrix lifts the line by
    // 3: from 0,3 to 2,3.
    add(2, "1", "0.0005 0 0 0 0 0.0005 0 0 0 0 1 0 0 3 0 1", "<Path Stroke='#000002' Data='M0,6000h4000'/>");
    add(3, "-1", "0.001 0 0 0 0 0.001 0 0 0 0 1 0 0 0 0 1", "<Path Stroke='#000003' Data='M0,6000h4000'/>");
    // A quarter turn combined with a scale of 0.002: the 1000 units to the right become 2 units
    // upwards.
    add(4, "0", "0 0.002 0 0 -0.002 0 0 0 0 0 1 0 0 0 0 1", "<Path Stroke='#000004' Data='M0,4000h1000'/>");
    add(5, "2", "0.001 0 0 0 0 0.001 0 0 0 0 1 0 0 0 0 1", "");
    add(6, "3", "1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1", "<Path Stroke='#000006' Data='M5,2h2'/>");
    ASSERT_EQ(load(packDwfx(parts)), 1);
    std::vector<std::pair<RastiqColor, Points>> lines;
    // Positions are compared relative to the first object, the start of graphic 3, which lies at
    // 0,0 of the paper. This keeps the margin of the drawing out of the expected numbers.
    const XY corner = drawing.objects().at(0).at[0];
    for (const Object& object : drawing.objects()) {
        // The blue byte says which graphic a line came from: #000002 gives 2, while the red kLine
        // gives 0.
        lines.emplace_back(object.pen.color >> 16, object.at);
        for (XY& point : lines.back().second) point = {point.x - corner.x, point.y - corner.y};
    }
    // Sorted by zOrder from -1 to 3, with nothing from the empty graphic 5. Since y runs downwards
    // in a page and upwards in a drawing, kLine goes from 0,0 to 8,6, and y 2 of the last graphic
    // becomes 6 - 2 = 4.
    const std::vector<std::pair<RastiqColor, Points>> expected = {{3, {{0, 0}, {4, 0}}},
                                                                  {0, {{0, 0}, {8, 6}}},
                                                                  {4, {{8, 0}, {8, 2}}},
                                                                  {2, {{0, 3}, {2, 3}}},
                                                                  {6, {{5, 4}, {7, 4}}}};
    EXPECT_EQ(lines, expected);
}

// Damaged sheets are passed over if another one yields an object; otherwise the load reports an
// error. A sheet that is merely empty is no damage and gives 1 without objects. A missing
// descriptor is the exception here: it gives -9 although the other sheet has been drawn.
TEST_F(DwfxLoad, DamageIsReportedUnlessSomethingIsDrawn) {
    // Content of a foreign type is skipped and does not count as damage.
    const Sheet foreign{.markup = kLine.markup, .type = "org.example.unknown"};
    // A dictionary that cannot be found costs only the colours in it; the line has a colour of its
    // own and still arrives.
    const Sheet noDictionary{"<Canvas.Resources><ResourceDictionary Source='no.xml'/></Canvas.Resources>" +
                             kLine.markup};
    const Sheet announced{"", "<Layer Name='a' Number='1'/>"};
    const struct {
        std::vector<Sheet> sheets;
        std::string missing;
        int result;
        size_t objects;
    } cases[] = {
        {{kBroken, Sheet{}}, "", -9, 0},
        {{Sheet{"<Path"}}, "", -9, 0},
        {{kLine}, "1/page.fpage", -7, 0},
        {{announced}, "1/side.xml", -7, 0},
        {{kLine, kLine}, "2/descriptor.xml", -9, 1},
        {{kBroken, Sheet{"<Path"}, kLine, kLine}, "3/page.fpage", 1, 1},
        {{foreign, kLine}, "", 1, 1},
        {{noDictionary}, "", 1, 1},
        {{Sheet{}}, "", 1, 0},
    };
    // Has to be a reference, because the messages compute the number of the case from the address
    // of c.
    for (const auto& c : cases) {
        Parts parts = dwfxParts(c.sheets);
        parts.erase(c.missing);
        EXPECT_EQ(load(packDwfx(parts)), c.result) << &c - cases;
        EXPECT_EQ(drawing.objects().size(), c.objects) << &c - cases;
    }
}

// A page may hold several graphics, and each is read from the first Canvas with its name up to the
// end of that Canvas. What stands before or behind does not matter, even if it is not well-formed,
// whereas a page without the named Canvas gives -7.
TEST_F(DwfxLoad, OnlyTheCanvasOfTheGraphicIsReadAndDamageBehindItCostsNothing) {
    const std::string line = kLine.markup, end = "</Canvas></Canvas>", open = "<Canvas Name='dwfresource_1'><Canvas>";
    const std::string image = "<Path Fill='{StaticResource a}' Data='M0,0h9v9h-9z'/>";
    const std::string text = "<Text refName='N0' StartPoint='0,0'/>";
    const struct {
        const char* what;
        // Only the first occurrence of from is replaced. If from is empty, the page loses its
        // whole content instead.
        std::string from, to;  // what is replaced in the page
        Sheet sheet;
        int result;
        size_t objects;
    } cases[] = {
        {"other elements around it",
         "<Canvas Name",
         line + "<Canvas Name='dwfresource_2'>" + line + "</Canvas><Canvas Name",
         {line + end + line + open + line},
         1,
         1},
        {"damage behind it", "</FixedPage>", "<", {line + line}, 1, 2},
        {"damage in it", "</FixedPage>", "", {line + line + "<Path"}, 1, 1},
        {"a property and a dictionary of its own",
         "<Canvas>",
         "<Canvas.RenderTransform><MatrixTransform Matrix='1,0,0,1,0,0'/></Canvas.RenderTransform><Canvas.Resources>"
         "<ResourceDictionary><ImageBrush x:Key='a'/></ResourceDictionary></Canvas.Resources><Canvas>",
         {image + line},
         1,
         1},
        {"several elements in it", "<Canvas>", line + "<Canvas>", {line}, 1, 2},
        {"no such Canvas", "dwfresource_1", "dwfresource_2", {line, text}, -7, 0},
        {"an empty Canvas", "<Canvas Name='dwfresource_1'", "<Canvas Name='dwfresource_1'/><Canvas", {line}, 1, 0},
        {"an empty page", "", "", {}, -7, 0},
    };
    for (const auto& c : cases) {
        Parts parts = dwfxParts({c.sheet});
        std::string& page = parts["1/page.fpage"];
        // Both branches must have the same type; clear returns nothing, so the result of replace
        // is cast to void.
        c.from.empty() ? page.clear() : void(page.replace(page.find(c.from), c.from.size(), c.to));
        EXPECT_EQ(load(packDwfx(parts)), c.result) << c.what;
        EXPECT_EQ(drawing.objects().size(), c.objects) << c.what;
    }
    Parts parts = dwfxParts({kLine});
    std::string& descriptor = parts["1/descriptor.xml"];
    // The marker is 13 characters long, so the suffix lands directly behind the mime type and
    // marks the page as protected. Such a page gives -7, like one that cannot be found.
    descriptor.insert(descriptor.find("fixedpage+xml") + 13, DWFPackaging::DWFXML::kProtectedSuffix);
    EXPECT_EQ(load(packDwfx(parts)), -7) << "enciphered";
}

TEST_F(DwfxLoad, APageNamesItsPartsFromItsOwnFolder) {
    // Static, because the routine is a plain function pointer: its lambda can capture nothing, yet
    // may use a static. It outlives the load and is therefore cleared before it.
    static std::string decoded;
    loadRequest.decodeImage = [](const void* data, BitmapRecord*, int, int, int, int bytes, int, int) {
        decoded.append(static_cast<const char*>(data), bytes);
        return 1;
    };
    Sheet sheet{.parts = {{"a.png", "A"}, {"b.png", "B"}, {"c.png", "C"}, {"in/d.png", "D"}}};
    // Names are relative to the folder of the page unless they begin with a slash. Seven of the
    // nine lead to an image: none.png does not exist, and /0/unlisted.png exists but is not
    // mentioned in the descriptor.
    for (const std::string name : {"./a.png", "/1/b.png", "../1/b.png", "none.png", "c.png", "in/d.png", "/0/e.png",
                                   "../0/e.png", "/0/unlisted.png"}) {
        sheet.sideFile += "<PNG_Group4_Image Format='12' Width='1' Height='1' Area='0,0,9,9' Ref='" + name + "'/>";
    }
    Parts parts = dwfxParts({sheet});
    parts["0/e.png"] = parts["0/unlisted.png"] = "E";
    std::string& descriptor = parts["1/descriptor.xml"];
    descriptor.insert(descriptor.find("</Resources>"), "<Resource role='raster reference' href='/0/e.png'/>");
    decoded.clear();
    EXPECT_EQ(load(packDwfx(parts)), 1);
    // Both b.png and e.png are reached by two names each but decoded once, so there are five
    // letters for seven objects.
    EXPECT_EQ(decoded, "ABCDE");
    EXPECT_EQ(drawing.objects().size(), 7u);
}

// The path gives the image its visibility through the name they share: N1 has an opacity of 0, so
// its image is dropped.
TEST_F(DwfxLoad, AnImageIsHiddenLikeAnyOtherObject) {
    loadRequest.decodeImage = [](const void*, BitmapRecord*, int, int, int, int, int, int) { return 1; };
    Sheet sheet{.parts = {{"a", "A"}}};
    for (const std::string number : {"0", "1", "2"}) {
        sheet.markup += "<Path Name='N" + number + "' Opacity='" + (number == "1" ? "0" : "1") +
                        "' Fill='{StaticResource a}' Data='M0,0h9v9h-9z'/>";
        sheet.sideFile +=
            "<Image refName='N" + number + "' Format='8' Width='1' Height='1' Area='" + number + ",0,9,9' Ref='a'/>";
    }
    ASSERT_EQ(loadSheets({sheet}), 1);
    const std::vector<Object> images = drawing.objects();
    ASSERT_EQ(images.size(), 2u);
    // Proves that the image left out is the middle one. The Area of number 2 begins at x 2, which
    // gives 0.25 + 16/9, about 2.03; number 1 would lie at about 1.14.
    EXPECT_EQ(images[1].at[0], (XY{0.25 + 8 * 2. / 9, 0.25}));
}

// Blanks add no objects but count as markup, in a page as well as in a side file. Two lots of 60
// MiB are accepted and three are refused with -1, so the limit holds for the sum over the package
// and not for a single sheet.
TEST_F(DwfxLoad, AllSheetsShareOneAllowanceForTheirMarkup) {
    const std::string blanks(60 << 20, ' ');
    EXPECT_EQ(loadSheets({kLine, {blanks}, {"", blanks}}), 1);
    EXPECT_EQ(loadSheets({kLine, {blanks}, {"", blanks}, {blanks}}), -1);
}

TEST_F(DwfxLoad, APageIsNotPaidAgainForEachOfItsGraphics) {
    Parts parts = dwfxParts({kLine});
    std::string &page = parts["1/page.fpage"], &descriptor = parts["1/descriptor.xml"];
    // With 1 MiB of blanks in the page, counting it anew for each of its 300 graphics would come
    // to more than 300 MiB, far beyond the 180 MiB that are refused above.
    std::string canvases = repeated(" ", 1 << 20), graphics;
    // Starts at 2, because the sheet itself brings dwfresource_1.
    for (int i = 2; i <= 300; ++i) {
        const std::string name = "dwfresource_" + std::to_string(i);
        canvases += "<Canvas Name='" + name + "'><Canvas>" + kLine.markup + "</Canvas></Canvas>";
        graphics += "<GraphicResource role='2d streaming graphics' href='/1/page.fpage?" + name + "'/>";
    }
    page.insert(page.find("</FixedPage>"), canvases);
    descriptor.insert(descriptor.find("</Resources>"), graphics);
    EXPECT_EQ(load(packDwfx(parts)), 1);
    EXPECT_EQ(drawing.objects().size(), 300u);
}

TEST_F(DwfxLoad, WhatIsBuiltFromAPageIsPaidFromThePackagesBudget) {
    // The markup has only 18 million characters, well within what is accepted as text above. The
    // refusal is due to the memory for the six million figures made from it.
    EXPECT_EQ(loadSheets({{kLine.markup + "<Path Data='M0,0" + repeated("h1z", 6'000'000) + "'/>"}}), -1);
}

// Each pair of a move and a line becomes an object of its own, so a million of them and the two
// lines around the path make 1,000,002.
TEST_F(DwfxLoad, ALongPathIsAsGoodAsManyShortOnes) {
    const auto path = [](size_t lines) {
        return "<Path Stroke='#000000' Data='M0,0" + repeated("m5,-2l4,2", lines) + "'/>";
    };
    ASSERT_EQ(loadSheets({{kLine.markup + path(1'000'000) + kLine.markup}}), 1);
    EXPECT_EQ(drawing.objects().size(), 1'000'002);
}

TEST_F(DwfxLoad, AnImageIsDecodedAndKeptOnceHoweverOftenItIsShown) {
    // Of the 16 million pixels for which a page has room four times.
    static std::string decoded;
    loadRequest.decodeImage = [](const void* data, BitmapRecord* bitmap, int size, int, int, int bytes, int, int) {
        decoded.append(static_cast<const char*>(data), bytes);
        Rastiq_InitBitmap(bitmap, size, 4096, 4096, 24);
        Rastiq_AllocBitmapData(bitmap, 1);
        // Marks the bitmap with the letter of its part, so that the objects can tell afterwards
        // which image they show.
        bitmap->data[0] = decoded.back();
        return 1;
    };
    Sheet sheet{.markup = kLine.markup};
    for (const char c : std::string("aabcabdacdea")) {
        // The number makes every name unique while the content is just the letter. Images are
        // therefore recognised as equal by their bytes and not by their names.
        const std::string name = c + std::to_string(sheet.parts.size());
        sheet.parts[name] = c;
        sheet.sideFile += "<Image Format='8' Width='1' Height='1' Area='0,0,9,9' Ref='" + name + "'/>";
    }
    decoded.clear();
    ASSERT_EQ(loadSheets({sheet}), 1);
    EXPECT_EQ(decoded, "abcde");
    std::string shown;
    for (const Object& object : drawing.objects()) {
        if (object.type == VECTIQ_IMAGE) shown += static_cast<char>(object.bitmap->data[0]);
    }
    // The letter e is missing: it was decoded as the fifth different image, but the room was taken
    // by a, b, c and d. Later uses of an image already kept cost nothing, so the final a is shown.
    EXPECT_EQ(shown, "aabcabdacda");
    // Four bitmaps of 2^24 pixels with 3 bytes each take 192 MiB, and the bound is 208 MiB. A
    // single bitmap kept twice would exceed it.
    EXPECT_LT(Vectiq_GetMemoryUse(&drawing), size_t{4 * 3 + 1} << 24);
}

TEST_F(DwfxLoad, APartMayBeNamedForAllThePixelsOfAPageButNotWithoutEnd) {
    loadRequest.decodeImage = [](const void*, BitmapRecord* bitmap, int size, int, int, int, int, int) {
        Rastiq_InitBitmap(bitmap, size, 300, 300, 24);
        return Rastiq_AllocBitmapData(bitmap, 1);
    };
    // Returns how many images were shown; the line of the sheet is subtracted. The check inside
    // has to be an EXPECT, as an ASSERT cannot stand in a function that returns a value.
    const auto count = [&](size_t bytes, int times) {
        Sheet sheet{.markup = kLine.markup, .parts = {{"a.png", std::string(bytes, 'a')}}};
        for (int i = 0; i < times; ++i) {
            sheet.sideFile += "<PNG_Group4_Image refName='N" + std::to_string(i) +
                              "' Format='12' Width='1' Height='1' Area='0,0,9,9' Ref='a.png'/>";
        }
        EXPECT_EQ(loadSheets({sheet}), 1);
        return int(drawing.objects().size()) - 1;
    };
    // 67,108,864 pixels divided by 90,000 for each image, rounded down, gives 745.
    constexpr int kAllPixels = (64 << 20) / (300 * 300);
    EXPECT_EQ(count(270'000, kAllPixels), kAllPixels);
    // The decoded images are as small as before, so what stops the repetition here is the size of
    // the part, 10 MiB for each naming.
    EXPECT_LT(count(10 << 20, 100), 60);
}

// The first sheet names images 410 times, among them a part of 10 MiB 70 times and a missing one
// 40 times. The dictionary of the second sheet must still be readable afterwards, since its path
// has no other source for its colour.
TEST_F(DwfxLoad, ImagesLeaveEnoughForADictionary) {
    Sheet images{.parts = {{"a", std::string(10 << 20, 'a')}, {"b", std::string(50 << 10, 'b')}}};
    for (const auto& [name, times] : {std::pair("a", 70), std::pair("b", 300), std::pair("none", 40)}) {
        images.sideFile +=
            repeated("<Image Format='8' Width='1' Height='1' Area='0,0,9,9' Ref='"s + name + "'/>", times);
    }
    const Sheet area{.markup =
                         "<Canvas.Resources><ResourceDictionary Source='a.xml'/></Canvas.Resources>"
                         "<Path Fill='{StaticResource a}' Data='M0,0h9v9l-2,-7z'/>",
                     .parts = {{"a.xml",
                                "<ResourceDictionary xmlns:x='x'><SolidColorBrush x:Key='a' Color='#0000FF'/>"
                                "</ResourceDictionary>"}}};
    ASSERT_EQ(loadSheets({images, area}), 1);
    EXPECT_EQ(drawing.objects().size(), 1u);
}

class DwfxSave : public Filter {
protected:
    int save(const char16_t* name) {
        SaveRequest request{name, FLT_FORMAT_DWFX, FLT_DATA_VECTOR, &drawing};
        return fltSave(&request);
    }

    // Loads into the same drawing that was saved, so the original is gone afterwards. Tests that
    // compare take a copy beforehand.
    int saveAndLoad() {
        EXPECT_EQ(save(fileName.c_str()), 1);
        return fltLoad(&loadRequest);
    }

    // Replaces the content of the drawing with one line on one layer. The ASSERT at the end leaves
    // only this function, not the test that called it.
    void setLine(XY from, XY to) {
        const LayerRecord layer{sizeof layer, u"only", 1};
        Point3 points[] = {{from.x, from.y, 0, 0}, {to.x, to.y, 0, 0}};
        ObjectRecord record;
        Vectiq_InitObjectRecord(&record);
        record.type = VECTIQ_LINE;
        record.points = points;
        record.pointCount = 2;
        Vectiq_EmptyVector(&drawing);
        Vectiq_AddLayer(&drawing, &layer, nullptr, 0);
        ASSERT_EQ(Vectiq_AddObject(&drawing, nullptr, record.type, &record, nullptr), 1);
    }

    // The pattern is matched by unzip against the names in the package; the contents of several
    // matching parts come out one after the other.
    std::string part(const std::string& pattern) {
        return runCommand("unzip -p " + shellWord(path) + " " + shellWord(pattern)).output;
    }
};

TEST_F(DwfxSave, LayersTextsAndBackgroundComeBack) {
    ASSERT_EQ(load("(DWF V00.55)(Background 0,0,128,255)(Layer 1 walls) L 0,0 9000,6000 (Layer 2 labels)"
                   "(Font (Name Nonesuch)(Style bold underlined)(Height 400))(TextHAlign Center)"
                   "(Text 4000,3000 \"0052002090E85C4B\")(EndOfDWF)"),
              1);
    const Object before = drawing.objects().at(1);
    ASSERT_EQ(saveAndLoad(), 1);
    EXPECT_EQ(drawing.layers(), "walls:1 labels:1");
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0x800000u);
    const Object text = drawing.objects().at(1);
    EXPECT_EQ(text.characters + text.font.faceName, u"R 部屋Nonesuch");
    EXPECT_EQ(std::tuple(text.font.weight, text.font.underline, text.alignment),
              std::tuple(before.font.weight, before.font.underline, before.alignment));
    EXPECT_NEAR(text.textHeight / before.textHeight, 1, 0.05);
    // The background is written as a filled path, yet the counts of the layers above show that it
    // does not come back as an object.
    EXPECT_THAT(part("*.fpage"), HasSubstr("<Path Fill=\"#000080\""));
}

// Things hidden against the background must stay hidden after saving. The loader may change a
// black background if black lines lie on it, so black is tried separately.
TEST_F(DwfxSave, WhatHasTheColourOfTheBackgroundKeepsIt) {
    ASSERT_EQ(load("(DWF V00.55)(Background 10,20,90,255)(Color 200,0,0,255) L 0,0 9000,6000 (Color 10,20,90,255)"
                   "(LineWeight 900) L 0,6000 9000,0 (EndOfDWF)"),
              1);
    ASSERT_EQ(saveAndLoad(), 1);
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing), 0x5A140Au);
    EXPECT_EQ(drawing.objects().at(1).pen.color, 0x5A140Au);

    ASSERT_EQ(load("(DWF V00.55)(Background 0,0,0,255)(Color 200,0,0,255) L 0,0 9000,6000 (Color 0,0,0,255)"
                   "F P 4 3000,2000 6000,2000 6000,4000 3000,4000 L 0,6000 9000,0 (EndOfDWF)"),
              1);
    ASSERT_EQ(saveAndLoad(), 1);
    // Leaves out the lowest bit of each channel: 0 and 1 both pass, but a background turned white
    // would not.
    EXPECT_EQ(Vectiq_GetBackgroundColor(&drawing) & 0xFEFEFE, 0u);
}

TEST_F(DwfxSave, DrawingsOfAnySizeKeepTheirShape) {
    ASSERT_EQ(saveAndLoad(), 1) << "no layer at all";
    // The drawing is enlarged until it fills 6528 by 8448 units in one direction. For 100 by 200
    // the height decides: 8448 / 200 = 42.24, which makes the width 4224. Steps upwards are
    // negative because y runs downwards in a page. The quotation mark ensures that the step is the
    // last one in its path.
    const std::pair<XY, const char*> cases[] = {
        {{200, 100}, "l6528,-3264\""}, {{100, 200}, "l4224,-8448\""},     {{5, 0}, "h6528\""},
        {{0, 5}, "v-8448\""},          {{2e300, 1e300}, "l6528,-3264\""}, {{0, 0}, "h0\""},
    };
    for (const auto& [end, step] : cases) {
        setLine({0, 0}, end);
        ASSERT_EQ(saveAndLoad(), 1) << end;
        EXPECT_THAT(part("*.fpage"), HasSubstr(step));
        EXPECT_EQ(drawing.objects().size(), 1u);
    }
}

// The 5000 lines are spread over a few paths, and each must come back as an object of its own.
TEST_F(DwfxSave, LinesOfOneStyleShareAPathButNotWithoutEnd) {
    std::string lines;
    for (int i = 0; i < 5000; ++i) lines += "L 0," + std::to_string(i) + " 5000," + std::to_string(i) + " ";
    ASSERT_EQ(load(stream(lines)), 1);
    ASSERT_EQ(saveAndLoad(), 1);
    EXPECT_EQ(drawing.objects().size(), 5000u);
    // With -o every match is printed on a line of its own, so this counts elements however the
    // markup is broken into lines.
    EXPECT_EQ(runCommand("unzip -p " + shellWord(path) + " '*.fpage' | grep -o '<Path' | wc -l").output, "3\n");
}

TEST_F(DwfxSave, ACurveIsOneFigureWithoutAStyleOfItsOwn) {
    ASSERT_EQ(load(stream("(Ellipse 0,0 1000,10 0,0 8192)(Ellipse 900,0 1000,10 0,0 8192)")), 1);
    ASSERT_EQ(saveAndLoad(), 1);
    EXPECT_EQ(drawing.objects().size(), 2u);
    EXPECT_EQ(runCommand("unzip -p " + shellWord(path) + " '*.fpage' | grep -o '<Path' | wc -l").output, "2\n");
    EXPECT_THAT(part("*"), Not(HasSubstr("<Line_Style")));
}

// Saving and reading properties run at the same time in one process, and each save must still
// succeed. The result of the reader does not matter.
TEST_F(DwfxSave, ACallOnAnotherThreadLeavesItsTextsAlone) {
    setLine({0, 0}, {1, 1});
    ASSERT_EQ(save(fileName.c_str()), 1);
    const std::u16string other = fileName + u"x";
    // At the end of the test, or when an ASSERT leaves it early, the destructor requests the stop
    // and waits for the thread. The strings it uses are declared earlier and so live longer.
    const std::jthread reader([&](std::stop_token stop) {
        MetadataRequest request{fileName.c_str(), nullptr, nullptr};
        while (!stop.stop_requested()) fltReadFileMetaDataItems(&request);
    });
    for (int i = 0; i < 100; ++i) ASSERT_EQ(save(other.c_str()), 1);
}

TEST_F(DwfxSave, ABareNameGoesThroughTheKernelAndLeavesNoTemporaryFile) {
    const Scratch temporary;
    const char* const formerFolder = std::getenv("TMP");
    // Copied at once, because setenv may invalidate the pointer that getenv returned. The pointer
    // itself is used later only to see whether the variable existed.
    const std::string former = formerFolder ? formerFolder : "";
    setenv("TMP", temporary.path().c_str(), 1);
    setLine({0, 0}, {1, 1});
    {
        MemoryFiles memory;
        EXPECT_EQ(save(u"out.dwfx"), 1);
        // Puts the package written to memory on the disk, where the load near the end of the test
        // reads it.
        setFile(memory.files[u"out.dwfx"]);
        // Now the package no longer fits, so writing fails halfway with -5, and here too no
        // temporary file may remain.
        memory.room = 11'000;
        EXPECT_EQ(save(u"out.dwfx"), -5);
    }
    EXPECT_EQ(save(u"."), -1490);
    formerFolder ? setenv("TMP", former.c_str(), 1) : unsetenv("TMP");
    EXPECT_TRUE(fs::is_empty(temporary.path()));
    EXPECT_EQ(fltLoad(&loadRequest), 1);

    // This device can be opened, but every write to it fails for lack of space. That separates a
    // failed write, -5, from a file that cannot be created, -14 in the next line.
    EXPECT_EQ(save(u"/dev/full"), -5);
    EXPECT_EQ(save(unicode::from_utf8((scratch / "none/out").string()).c_str()), -14);
}

}  // namespace
}  // namespace filter_test
