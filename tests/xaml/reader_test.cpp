// The reader on documents that no writer of ours has made: written by hand, broken, and hostile.
// On this sheet the markup's y is 10000 less the logical one.

#include "tests/support/strings.h"
#include "tests/xaml/pages.h"

namespace xaml_test {
namespace {

// Feeds small pages, a markup document paired with a side file, to the reader and compares what
// comes out with a list of expected objects or with the result that ended the reading. The early
// tests fix how the two documents are merged by name and which colours, pens and fills each figure
// gets. Later ones damage the input, pile it up or put it under a memory budget, and look at the
// final result, the number of objects and what the budget has left. Most pages go through by_hand,
// then through read, trace or drawables; busy_page supplies the rich page that the last two tests
// cut and distort attribute by attribute. The brush strings begin and end with a blank so that
// they can stand between a tag's name and its next attribute.
const std::string stroke = " Stroke='#FFFFFF' ", fill = " Fill='#FFFFFF' ";
// Completes a tag that has been left open, as in "<Path Name='N0'" + short_line, and closes the
// element itself. Its data runs from 0,10000 to 5,10000, hence the "Polyline 0,0 5,0" in so many
// expected traces. White gives no Color entry in those traces, so the line adds nothing but
// itself. The definition has to stay below that of stroke, since strings at this level are built
// in the order in which they are written.
const std::string short_line = stroke + "Data='M0,10000h5'/>";

// Reads the page to its end with a callback that ignores the objects, for tests that care only
// about how the reading ended. The objects are still built and dispatched on the way, so limits on
// memory and depth take effect as they do in a full reading.
WT_Result outcome(const Page& page) {
    return read(page, [](WT_Object&, WT_File&) {});
}

using testing_support::repeated;

// Coordinates round to whole units after the flip of y. In the first case z returns to 0,10000,
// m5,-5 moves to 5,9995, which is 5,5, and v-1.5 ends at 9993.5, whose logical 6.5 becomes 7. The
// same rounding turns the radius 2.5 of the ellipse into 3. Its rotation of 90 degrees becomes
// 49152, which is 270 degrees where 65536 is the full turn, because the flip reverses the sense of
// angles.
TEST(PageReader, MakesObjectsFromMarkupAndSideFile) {
    // The cases on pens rest on one distinction: a named element is drawn with the pen that the
    // side file has set so far, one without a name with the pen in its own markup. So N1, which
    // sets nothing, gets back weight 60 and pattern 2 from N0 after unnamed lines had changed
    // them. N2 then sets weight 7 and still has pattern 2. An entry appears in a trace only where
    // the value is to be announced again, so the order of elements within a case matters.
    const struct {
        const char* what;
        // The refName in the side file ties an object to the markup element of that Name, and the
        // two documents are read in step. Names that run backwards show the effect: after N3, the
        // line in the Canvas N2 no longer comes out. A macro with End='2' covers the elements of
        // N0 and N1, so their lines are skipped and the first Path drawn is N2. Its points
        // 30.5,40.4 come out as 31,40.
        std::string markup, side;
        // The full sequence is compared, so an extra, absent or displaced attribute fails as
        // surely as a wrong point. A filled outline may come out as a strip whose points alternate
        // between its two ends: the open row 20 to 24 is expected as 24, 20, 23, 21, 22. Concave
        // outlines and those with holes are expected as one Polygon that returns to its start,
        // since such a strip would also paint what lies outside them.
        Trace objects;
    } cases[] = {
        {"figures of a stroke",
         "<Path Name='N0' Stroke='#FF0000' Data='M0,10000L10,9990 20,10000zm5,-5v-1.5'/>",
         "",
         {"Color #FF0000", "Polyline 0,0 10,10 20,0 0,0", "Polyline 5,5 5,7"}},
        {"filled figures that nothing announces",
         "<Path Name='N0'" + fill + "Data='M0,10000h1m0,0h9v-9zM20,10000l1,0 1,0 1,0 1,0M30,10000h9v-9h-9z'/>",
         "",
         {"Fill on", "Polyline 0,0 1,0", "Polytriangle 1,0 10,0 10,9 1,0", "Polytriangle 24,0 20,0 23,0 21,0 22,0",
          "Polytriangle 30,0 30,0 30,9 39,0 39,9"}},
        {"concave and star-shaped outlines",
         "<Path" + fill + "Data='M0,10000h9v-9l-2,7zM100,9990L119,9990 104,10000 110,9982 116,10000z'/>",
         "",
         {"Fill on", "Polygon 0,0 9,0 9,9 7,2 0,0", "Polygon 100,10 119,10 104,0 110,18 116,0 100,10"}},
        {"an L, a strip round a bend, and islands with a hole, all without an end",
         "<Path" + fill + "Data='M0,10000h6v-2h-4v-4h-2'/><Path" + fill + "Data='M0,9998h4l2,-4 2,2 -4,4h-4'/><Path" +
             fill + "Data='M0,10000h9v-9h-9M20,10000h9v-9h-9M3,9997h3v-3h-3'/>",
         "",
         {"Fill on", "Polygon 0,0 6,0 6,2 2,2 2,6 0,6 0,0", "Polytriangle 0,0 0,2 4,0 4,2 8,4 6,6",
          "Polygon 0,0 9,0 9,9 0,9 0,0 20,0 29,0 29,9 20,9 20,0 3,3 6,3 6,6 3,6 3,3 20,0 0,0"}},
        {"one polygon with a hole",
         "<Path Name='N0'" + fill + "Data='M0,10000h9v-9h-9zM3,9997h3v-3h-3z'/>",
         "<Polygon refName='N0'/>",
         {"Fill on", "Polygon 0,0 9,0 9,9 0,9 0,0 3,3 6,3 6,6 3,6 3,3 0,0"}},
        {"pens of elements without a name, between named ones",
         "<Path Name='N0'" + short_line + "<Path StrokeThickness='12'" + short_line +
             "<Path StrokeThickness='12' StrokeDashArray='1 3'" + short_line + "<Path" + short_line +
             "<Path Name='N1'" + short_line + "<Path" + short_line + "<Path Name='N2'" + short_line,
         "<RenditionSync refName='N0'><Line_Weight Weight='60'/><Line_Pattern Id='2'/></RenditionSync>"
         "<RenditionSync refName='N2'><Line_Weight Weight='7'/></RenditionSync>",
         {"Line_Weight 60",   "Line_Pattern 2",   "Polyline 0,0 5,0", "Line_Weight 12",   "Line_Pattern 1",
          "Polyline 0,0 5,0", "Line_Pattern 3",   "Polyline 0,0 5,0", "Line_Weight 0",    "Line_Pattern 1",
          "Polyline 0,0 5,0", "Line_Weight 60",   "Line_Pattern 2",   "Polyline 0,0 5,0", "Line_Weight 0",
          "Line_Pattern 1",   "Polyline 0,0 5,0", "Line_Weight 7",    "Line_Pattern 2",   "Polyline 0,0 5,0"}},
        {"pens and hatches of the side file that are those of the element without a name before them",
         "<Path Name='N0'" + short_line + "<Path" + short_line + "<Path Name='N1'" + short_line + "<Path Name='N2'" +
             fill + "Data='M0,10000h1v-1z'/><Path" + fill + "Data='M0,10000h1v-1z'/><Path Name='N3'" + fill +
             "Data='M0,10000h1v-1z'/>",
         "<RenditionSync refName='N0'><Line_Weight Weight='80'/><Line_Pattern Id='2'/></RenditionSync>"
         "<RenditionSync refName='N1'><Line_Weight Weight='0'/><Line_Pattern Id='1'/></RenditionSync>"
         "<RenditionSync refName='N2'><Fill_Pattern Value='3' Scale='1'/></RenditionSync>"
         "<RenditionSync refName='N3'><Fill_Pattern Value='1' Scale='1'/></RenditionSync>",
         {"Line_Weight 80", "Line_Pattern 2", "Polyline 0,0 5,0", "Line_Weight 0", "Line_Pattern 1", "Polyline 0,0 5,0",
          "Line_Weight 0", "Line_Pattern 1", "Polyline 0,0 5,0", "Fill_Pattern", "Fill on",
          "Polytriangle 0,0 1,0 1,1 0,0", "Fill_Pattern", "Polytriangle 0,0 1,0 1,1 0,0", "Fill_Pattern",
          "Polytriangle 0,0 1,0 1,1 0,0"}},
        {"both brushes, and neither",
         "<Path Name='N0' Fill='#FF0000' Stroke='#0000FF' Data='M0,10000h5v-5zh9'/><Path Name='N1' Data='M0,0h5'/>"
         "<Path Name='N2' Fill='#FF0000' Stroke='#0000FF' Data='M0,10000a5,5 0 1 1 1,1m0,0a5,5 0 0 0 1,1'/>",
         "<Filled_Ellipse refName='N2' CenterX='1' CenterY='2' Start='0' End='65536'/>",
         {"Color #FF0000", "Fill on", "Polytriangle 0,0 5,0 5,5 0,0", "Color #0000FF", "Fill off",
          "Polyline 0,0 5,0 5,5 0,0", "Polyline 0,0 9,0", "Color #FF0000", "Fill on",
          "Filled_Ellipse 1,2 5 5 0 65536 0", "Color #0000FF", "Fill off", "Outline_Ellipse 1,2 5 5 0 65536 0"}},
        {"opacity",
         "<Path Name='N0' Opacity='0'" + short_line + "<Path Name='N1' Opacity='0.001'" + short_line,
         "",
         {"Visibility off", "Polyline 0,0 5,0", "Visibility on", "Polyline 0,0 5,0"}},
        {"attributes in their own turn",
         "<Path Name='N0'" + short_line + "<Path Name='N2000000000'" + short_line,
         "<RenditionSync refName='N2000000000'><Line_Weight Weight='4'/></RenditionSync>",
         {"Polyline 0,0 5,0", "Line_Weight 4", "Polyline 0,0 5,0"}},
        {"names that run backwards",
         "<Path Name='N3'" + short_line + "<Canvas Name='N2'><Path" + short_line + "</Canvas>",
         "",
         {"Polyline 0,0 5,0"}},
        {"a whole ellipse is two arcs",
         "<Path Name='N0'" + stroke + "Data='M0,0a5,2.5 90 1 1 1,1m0,0a5,2.5 90 0 0 1,1m0,0a7,7 0 0 0 1,1'/>",
         "<Outline_Ellipse refName='N0' CenterX='1' CenterY='2' Start='0' End='65536'/>"
         "<Outline_Ellipse refName='N0' CenterX='3' CenterY='4' Start='5' End='6'/>",
         {"Outline_Ellipse 1,2 5 3 0 65536 49152", "Outline_Ellipse 3,4 7 7 5 6 0"}},
        {"blanks in place of commas",
         "<Glyphs Name='N0' UnicodeString='a'/>",
         "<Text refName='N0' StartPoint='1 2'/>",
         {"Text 1,2 a"}},
        {"a polygon behind a slice",
         "<Path Name='N0'" + fill + "Data='M100,9900l10,0a10,10 0 0 0 -10,-10zm50,0h5v-5z'/>",
         "<Filled_Ellipse refName='N0' CenterX='100' CenterY='100' Start='0' End='16384'/><Polygon refName='N0'/>",
         {"Fill on", "Filled_Ellipse 100,100 10 10 0 16384 0", "Polygon 150,100 155,100 155,105 150,100"}},
        {"contour sets with wrong counts",
         "<Path Name='N0'" + fill + "Data='M0,10000h1v-1z'/><Path Name='N1'" + fill + "Data='M0,10000h1v-1z'/>",
         "<Contour_Set refName='N0' Contours='1' Count='2000000000'/><Contour_Set refName='N1' Contours='2000000000' "
         "Count='4'/>",
         {"Fill on", "Contour_Set 4: 0,0 1,0 1,1 0,0", "Contour_Set:"}},
        {"a reference makes no colour",
         "<Path Name='N0' Fill='{StaticResource R0}' Data='M0,10000h1v-1z'/>",
         "<RenditionSync refName='N0'><User_Hatch_Pattern Id='-1'/><Fill_Pattern Value='3' Scale='1'/></RenditionSync>"
         "<Polygon refName='N0'/>",
         {"User_Hatch_Pattern", "Fill_Pattern", "Fill on", "Polygon 0,0 1,0 1,1 0,0"}},
        {"properties that are elements",
         "<Canvas.Resources><ResourceDictionary><VisualBrush><VisualBrush.Visual><Path Name='N0'" + short_line +
             "</VisualBrush.Visual></VisualBrush></ResourceDictionary></Canvas.Resources><Path Name='N0' "
             "Data='M0,10000h1v-1z'><Path.Fill><SolidColorBrush Color='#FF0000'/></Path.Fill></Path><Path Name='N1' "
             "Data='M0,10000h5'><Path.Stroke><SolidColorBrush Color='#0000FF'/></Path.Stroke></Path><Glyphs Name='N2' "
             "UnicodeString='a'><Glyphs.RenderTransform><MatrixTransform "
             "Matrix='1,0,0,1,0,0'/></Glyphs.RenderTransform>"
             "<Glyphs.Fill><SolidColorBrush Color='#00FF00'/></Glyphs.Fill></Glyphs>",
         "<Text refName='N2' StartPoint='1,2'/>",
         {"Color #FF0000", "Fill on", "Polytriangle 0,0 1,0 1,1 0,0", "Color #0000FF", "Fill off", "Polyline 0,0 5,0",
          "Color #00FF00", "Text 1,2 a"}},
        {"an image and a pattern that stand in their Paths",
         "<Path Name='N0' Data='M0,10000h5v-5h-5z'><Path.Fill><ImageBrush/></Path.Fill></Path><Path Name='N1' "
         "Data='M0,10000h1v-1z'><Path.Fill><VisualBrush/></Path.Fill></Path>",
         "<RenditionSync refName='N0'><Fill_Pattern Value='3' Scale='1'/></RenditionSync><Polygon refName='N1'/>",
         {"Fill_Pattern", "Fill on", "Polygon 0,0 1,0 1,1 0,0"}},
        {"an ellipse in the Canvas of a polygon with two families of hatch lines",
         "<Canvas Name='N0'><Path Name='N0' Fill='{StaticResource R0}' Data='M30,9950a10,10 0 1 1 -20,0m20,0a10,10 0 0 "
         "0 -20,0M50,9950h20v20z'/><Path Fill='{StaticResource R1}' Data='M50,9950h20v20z'/></Canvas>",
         "<RenditionSync refName='N0'><User_Hatch_Pattern Count='2'><Pattern/><Pattern Angle='1'/></User_Hatch_Pattern>"
         "</RenditionSync><Filled_Ellipse refName='N0' CenterX='20' CenterY='50' Start='0' End='65536'/><Polygon "
         "refName='N0'/>",
         {"User_Hatch_Pattern", "Fill on", "Filled_Ellipse 20,50 10 10 0 65536 0", "Polygon 50,50 70,50 70,30 50,50"}},
        {"linear colours, references to a dictionary, and a colour out of a profile",
         "<Path Name='N0' Stroke='sc#0,0.5,1' Data='M0,10000h1'/><Path Name='N1' Stroke='{StaticResource b}' "
         "Data='M0,10000h2'/><Path Name='N2' Stroke='#FF0000' Data='{StaticResource g}'/><Path "
         "Fill='sc#1, 1, 0, 0' Data='M0,10000h3v-3z'/><Path Fill='ContextColor a.icc 1, 0, 0, 1' "
         "Data='M0,10000h4v-4z'/>",
         "",
         {"Color #00BCFF", "Polyline 0,0 1,0", "Polyline 0,0 2,0", "Color #FF0000", "Fill on",
          "Polytriangle 0,0 3,0 3,3 0,0"}},
        {"names that are their writer's own",
         "<Canvas Name='Walls'><Path Name='N' Stroke='#FF0000' Data='M0,10000h1'/><Path Name='N4294967299' "
         "Stroke='#0000FF' Data='M0,10000h2'/><Path Name='N0' Stroke='#0000FF' Data='M0,10000h3'/></Canvas>",
         "",
         {"Color #FF0000", "Polyline 0,0 1,0", "Color #0000FF", "Polyline 0,0 2,0", "Polyline 0,0 3,0"}},
        {"a Canvas with two polygons, their outline and further elements",
         "<Canvas Name='N0'><Path Fill='#FF0000' Data='M0,10000h1v-1zM5,10000h1v-1z'/><Path Stroke='#0000FF' "
         "Data='M0,10000h1v-1z'/><Path Name='N1' Stroke='#0000FF' Data='M0,10000h2'/><Path Fill='#FF0000' "
         "Data='M0,10000h3v-3z'/></Canvas>",
         "<Polygon refName='N0'/><Polygon refName='N0'/>",
         {"Color #FF0000", "Fill on", "Polygon 0,0 1,0 1,1 0,0", "Polygon 5,0 6,0 6,1 5,0", "Color #0000FF", "Fill off",
          "Polyline 0,0 1,0 1,1 0,0", "Polyline 0,0 2,0", "Color #FF0000", "Fill on", "Polytriangle 0,0 3,0 3,3 0,0"}},
        {"elements without a name, before, between and behind named ones",
         "<Path Fill='#111111' Data='M0,10000h1v-1z'/><Path Name='N0' Fill='#222222' Data='M0,10000h2v-2z'/><Path "
         "Fill='#333333' Data='M0,10000h3v-3z'/><Path Stroke='#444444' Data='M0,10000h4'/><Path Name='N1' "
         "Fill='{StaticResource R0}' Data='M0,10000h5v-5z'/><Path Fill='{StaticResource R1}' Data='M0,10000h5v-5z'/>"
         "<Path Fill='#666666' Data='M0,10000h6v-6z'/>",
         "<RenditionSync refName='N0'><Layer Number='1'/></RenditionSync><Polygon refName='N0'/>"
         "<RenditionSync refName='N1'><Fill_Pattern Value='3' Scale='1'/></RenditionSync><Polygon refName='N1'/>",
         {"Color #111111", "Fill on", "Polytriangle 0,0 1,0 1,1 0,0", "Layer", "Color #222222",
          "Polygon 0,0 2,0 2,2 0,0", "Color #333333", "Polytriangle 0,0 3,0 3,3 0,0", "Color #444444", "Fill off",
          "Polyline 0,0 4,0", "Fill_Pattern", "Color #222222", "Fill on", "Polygon 0,0 5,0 5,5 0,0", "Color #666666",
          "Fill_Pattern", "Polytriangle 0,0 6,0 6,6 0,0"}},
        {"a second family of hatch lines, in a colour since its dashes are odd",
         "<Path Name='N0' Fill='{StaticResource R0}' Data='M0,10000h1v-1z'/><Path Fill='#FFFFFF' "
         "Data='M0,10000h1v-1z'/>",
         "<RenditionSync refName='N0'><User_Hatch_Pattern Count='2'><Pattern/><Pattern Data_Size='1' Data='1'/>"
         "</User_Hatch_Pattern></RenditionSync>",
         {"User_Hatch_Pattern", "Fill on", "Polytriangle 0,0 1,0 1,1 0,0"}},
        {"elements without a name in the Canvas of a viewport, and in one that stands for nothing",
         "<Canvas Name='N0' Clip='M0,0h9v9z'><Path Fill='#111111' Data='M0,10000h1v-1z'/><Path Fill='#222222' "
         "Data='M0,10000h2v-2z'/></Canvas><Canvas Name='N1'><Path Fill='#333333' Data='M0,10000h3v-3z'/><Path "
         "Fill='#444444' Data='M0,10000h4v-4z'/></Canvas>",
         "<RenditionSync refName='N0'><Viewport Name='v'/></RenditionSync>",
         {"Viewport", "Color #111111", "Fill on", "Polytriangle 0,0 1,0 1,1 0,0", "Color #222222",
          "Polytriangle 0,0 2,0 2,2 0,0", "Color #333333", "Polytriangle 0,0 3,0 3,3 0,0", "Color #444444",
          "Polytriangle 0,0 4,0 4,4 0,0"}},
        {"a Canvas in a Canvas, and a Path behind its object",
         "<Canvas Name='N0'><Canvas Name='N0'><Path" + short_line + "</Canvas><Path Name='N1'" + short_line +
             "</Canvas>",
         "<Polymarker refName='N0'/>",
         {"Polymarker 0,0", "Polyline 0,0 5,0"}},
        {"ghosts and a background give no colour",
         "<Canvas Name='N0'><Path Fill='#111111' Data='M0,0h1v1z'/>" +
             repeated("<Glyphs Fill='#222222' UnicodeString='{}{a}'/>", 4) +
             "<Glyphs Fill='#333333' UnicodeString='{}{a}'/></Canvas><Glyphs Name='N1' Fill='#333333' "
             "UnicodeString='b'/>",
         "<RenditionSync refName='N0'><Text_Background Value='Ghosted' Offset='5'/></RenditionSync>"
         "<Text refName='N0' StartPoint='1,2'/><Text refName='N1' StartPoint='3,4'/>",
         {"Text_Background", "Color #333333", "Text 1,2 {a}", "Text 3,4 b"}},
        {"the expansion of a macro is skipped",
         "<Canvas Name='N0'><Path" + short_line + "<Path Name='N1'" + short_line + "</Canvas><Path Name='N2'" +
             short_line,
         "<Macro_Draw refName='N0' End='2' Points='10,20 30.5,40.4'><Layer Number='1'/></Macro_Draw>"
         "<RenditionSync refName='N2'><Macro_Index Index='2'/></RenditionSync>",
         {"Macro_Draw 10,20 31,40", "Macro_Index 2", "Polyline 0,0 5,0"}},
        {"colours by index and by value",
         "",
         "<Color_Map Count='2' Color='#010101 #020202 #030303 '/><Color Index='1'/><Color Index='2'/><Color "
         "Index='-3'/>"
         "<Color Index='0' Color='#040404'/>",
         {"Color_Map", "Color #020202", "Color #000000", "Color #040404"}},
        {"what a class refuses is dropped",
         "",
         "<Line_Pattern/><Line_Pattern id='2'/><Fill_Pattern Value='2'/><Pen_Pattern Id='113'><Color_Map Count='1' "
         "Color='#000000'/></Pen_Pattern>"
         "<View Area='1,2,3'/><Named_View Area='1 2 3 4'/><Contour_Set Contours='1'/><Macro_Draw Points='1,2'/>"
         "<User_Fill_Pattern Id='1' Rows='1' Columns='8' Data_Size='1000' Data='AAAAAAA='/><Code_Page Type='1'/>",
         {}},
        {"an overpost between attributes of one name, and behind the macro that it draws",
         "<Path Name='N1' Stroke='#FF0000' Data='M0,10000h5'/>",
         "<RenditionSync refName='N1'><Line_Weight Weight='1'/></RenditionSync><Macro_Definition Index='1' Scale='1'/>"
         "<Overpost Mode='0' Render='1' Extent='1'/><RenditionSync refName='N1'><Line_Weight Weight='2'/>"
         "</RenditionSync>",
         {"Line_Weight 1", "Macro_Definition", "Overpost", "Line_Weight 2", "Color #FF0000", "Polyline 0,0 5,0"}},
        {"children of another class",
         "",
         "<URL Count='1'><Color_Map Count='1' Color='#000000'/></URL><Item Index='0' Address='a'/><Pattern X='1'/>",
         {"URL"}},
    };
    // The description of the case is printed on a mismatch, which is the only clue to the row, as
    // all rows share this one check. Two rows show how claimed counts are treated. A Count of
    // 2000000000 on four points gives those four. A map with Count='2' knows only its first two
    // colours, so index 2 gives #000000 although the string lists a third.
    for (const auto& [what, markup, side, objects] : cases) EXPECT_EQ(trace(by_hand(markup, side)), objects) << what;
}

// Runs four kinds of brush through three places where a brush can stand and three side files, 36
// pages in all. The places are a dictionary in the page, a dictionary in a part of its own, and
// the Path.Fill element of the Path. The side files are an empty one, one without objects and one
// that claims the Path as a Polygon. The outcome has to depend on the kind of brush alone.
TEST(PageReader, OfBrushesThatStandApartOnlyColoursArePainted) {
    // The tag is left open because the markups finish it in two ways: area adds a Fill that refers
    // to the key a, while the last markup closes the tag and puts the brush inside the element.
    const std::string path = "<Path Name='N0' Data='M0,10000h9v-9z'", area = path + " Fill='{StaticResource a}'/>";
    for (const std::string brush : {"SolidColorBrush", "LinearGradientBrush", "ImageBrush", "VisualBrush"}) {
        // Every brush gets the same Color attribute, also the kinds for which it means nothing. A
        // reader that looked only for a Color and not for the class of the brush would paint them,
        // and the count below would show it.
        const auto with = [&](const char* key) { return "<" + brush + key + " Color='#FF0000'/>"; };
        const std::string dictionary = "<ResourceDictionary>" + with(" x:Key='a'") + "</ResourceDictionary>";
        for (const std::string& markup :
             {"<Canvas.Resources>" + dictionary + "</Canvas.Resources>" + area,
              "<Canvas.Resources><ResourceDictionary Source='part'/></Canvas.Resources>" + area,
              path + "><Path.Fill>" + with("") + "</Path.Fill></Path>"}) {
            for (const std::string side : {"", "<W2X/>", "<W2X><Polygon refName='N0'/></W2X>"}) {
                Page page("<Canvas>" + markup + "</Canvas>", side);
                // The part is supplied for all three markups although only the second names it as
                // a Source. The other two must give the same result with it lying there unused.
                page.parts["part"] = dictionary;
                const Trace seen = trace(page);
                // The comparison on the right yields 0 or 1, so a solid colour must be announced
                // exactly once and the fill switched on exactly once. For the other three brushes
                // neither entry may occur at all.
                for (const char* sign : {"Color #FF0000", "Fill on"})
                    EXPECT_EQ(std::ranges::count(seen, sign), brush == "SolidColorBrush") << markup << side;
            }
        }
    }
}

// The first Path takes its colour from the dictionary and the second carries its own. When the
// dictionary cannot be had, the first is left out rather than painted in some default, and the
// second is drawn as usual. The page as a whole does not fail.
TEST(PageReader, OnlyTheColoursOfAMissingDictionaryAreLost) {
    const auto page = [](const std::string& part) {
        return by_hand("<Canvas.Resources><ResourceDictionary Source='" + part +
                           "'/></Canvas.Resources><Path Fill='{StaticResource a}' Data='M0,10000h9v-9z'/><Path "
                           "Stroke='#FF0000' Data='M0,10000h5'/>",
                       "");
    };
    // Both ways of failing to deliver a part, having none of that name and throwing, must look
    // alike from outside.
    for (const char* part : {"missing", "throws"})
        EXPECT_EQ(trace(page(part)), (Trace{"Color #FF0000", "Polyline 0,0 5,0"})) << part;
    // Running out of memory while the part is fetched is the exception. It is not treated as a
    // lost dictionary but ends the reading, and with its own result, so that a caller can tell a
    // shortage from a page that lacks colours.
    EXPECT_EQ(read(page("takes too much"), [](WT_Object&, WT_XAML_File&) {}), WT_Result::Out_Of_Memory);
}

// The names b7 and a follow no numbering, and with no side file nothing refers to them, so the
// elements come in the order of the markup and each in its own colour. "Fill on" is expected once,
// since the second triangle finds the fill already on. The Glyphs yield nothing: in the other
// tests the start point of a text comes from a Text element of the side file.
TEST(PageReader, WithoutASideFileEachElementHasItsOwnTurn) {
    const Page page(
        "<Canvas><Path Name='b7' Fill='#FF0000' Data='M0,10000h9v-9z'/><Canvas><Path Name='a' Fill='#00FF00' "
        "Data='M0,10000h5v-5z'/></Canvas><Glyphs Fill='#00FF00' UnicodeString='lost'/></Canvas>",
        "");
    EXPECT_EQ(trace(page), (Trace{"Color #FF0000", "Fill on", "Polytriangle 0,0 9,0 9,9 0,0", "Color #00FF00",
                                  "Polytriangle 0,0 5,0 5,5 0,0"}));
}

// Each string closes the quote of the major version and opens that of the minor one, and the
// literals around it supply the outer two quotes. Versions 7.0 and 7.1 put a header first, the
// others let the colour come first without failing. The last row takes both numbers to the ends of
// a 32-bit int, so whatever combines them is tried with the extremes.
TEST(PageReader, OnlyAHeaderOfAKnownVersionGoesBeforeTheAttributes) {
    const std::pair<std::string, std::string> cases[] = {{"7' VersionMinor='0", "DWF_Header"},
                                                         {"7' VersionMinor='1", "DWF_Header"},
                                                         {"8' VersionMinor='0", "Color #FF0000"},
                                                         {"6' VersionMinor='99", "Color #FF0000"},
                                                         {"2147483647' VersionMinor='-2147483648", "Color #FF0000"}};
    for (const auto& [version, first] : cases) {
        Trace seen;
        read({"<Path Stroke='#FF0000' Data='M0,0h1'/>", "<W2X VersionMajor='" + version + "'/>"},
             [&](WT_Object& object, WT_File&) { seen.push_back(describe(object)); });
        // Taking the first entry with at() makes a page that gave no objects throw and fail the
        // test, where an index operator would read past the end of an empty vector.
        EXPECT_EQ(seen.at(0), first) << version;
    }
}

// Here the names have the form N_0 instead of N0. The start point 1,2 stands in the side file and
// the string a in the markup, so "Text 1,2 a" can only appear if the two N_1 were matched. The
// line was drawn at markup y 0, which is 10000 on the logical side.
TEST(PageReader, NamesAreTiedAlsoWhereNoPrefixIsKnown) {
    const Page page(
        "<Canvas><Path Name='N_0' Stroke='#FF0000' Data='M0,0h1'/><Glyphs Name='N_1' UnicodeString='a'/></Canvas>",
        "<W2X VersionMajor='7' VersionMinor='0'><Text refName='N_1' StartPoint='1,2'/></W2X>");
    EXPECT_EQ(drawables(page), (Trace{"Polyline 0,10000 1,10000", "Text 1,2 a"}));
}

// The encoded text is broken up by a line feed and by the character reference &#90;, which is Z.
// Joined it reads YWJjZA==, the four bytes abcd. The claimed size of two thousand million must
// neither be allocated nor believed. The AAAA behind the end tag would add three zero bytes if it
// were taken for content.
TEST(PageReader, TextIsDecodedWholeAndOnlyBetweenItsTags) {
    std::string data;
    read(by_hand("", "<UserData Data_Size='2000000000'>YW\nJj&#90;A==</UserData>\nAAAA"),
         [&](WT_Object& object, WT_File&) {
             if (auto* user = dynamic_cast<WT_UserData*>(&object))
                 data.assign(user->data(), user->data() + user->data_size());
         });
    EXPECT_EQ(data, "abcd");
}

// Builds the file by hand instead of through read, because the stream itself has to be replaced.
// The stream claims that nothing is available although it has data, so the reader has to go on
// until a read brings nothing more. An empty stream must end as properly as one with a line in it.
TEST(PageReader, ReadsAStreamThatCannotTellItsSize) {
    struct Endless : DWFCore::DWFBufferInputStream {
        using DWFBufferInputStream::DWFBufferInputStream;
        size_t available() const override { return 0; }
    };
    for (const std::string markup : {"", "<Canvas><Path Stroke='#000000' Data='M0,0L9,9'/></Canvas>"}) {
        // The file keeps a plain pointer to the page as the source of its resources. The page is
        // declared first and therefore destroyed last, so the pointer holds for the whole life of
        // the file.
        Page page;
        WT_XAML_File file;
        file.set_file_mode(WT_File::Read);
        file.xamlInputStream = std::make_unique<Endless>(markup);
        file.opcResourceMaterializer = &page;
        EXPECT_OK(file.setPageTransform(sheet, 10, 10, 1));
        EXPECT_OK(file.open());
        int lines = 0;
        WT_Result result;
        // The last result is kept outside the loop, as it tells a proper end from a failure.
        // Without that check, a reading that broke off after the line would still show the right
        // count.
        while ((result = file.read_and_dispatch_next()) == WT_Result::Success)
            lines += file.current_object()->class_id() == WT_Object::Polyline_ID;
        EXPECT_EQ(result, WT_Result::End_Of_Drawing);
        EXPECT_EQ(lines, markup.empty() ? 0 : 1);
    }
}

// Only the markup carries the FontUri, while the face is known to the side file or, without a font
// attribute there, is Arial by default. The part is asked for in the callback at the moment the
// Text arrives, since by then the Glyphs of the same name have been read. An empty answer would
// mean that the link between face and part was never made.
TEST(PageReader, KnowsThePartOfAFaceThatOnlyTheMarkupNames) {
    const auto part_of = [](const std::string& attributes, const char16_t* name) {
        std::string uri;
        read(by_hand("<Glyphs Name='N0' Fill='#000000' FontUri='a.odttf' UnicodeString='x'/>",
                     attributes + "<Text refName='N0' StartPoint='1,2'/>"),
             [&](WT_Object& object, WT_XAML_File& file) {
                 if (object.class_id() == WT_Object::Text_ID) uri = file.fontUri(name).utf8();
             });
        return uri;
    };
    EXPECT_EQ(part_of("", u"Arial"), "a.odttf");
    EXPECT_EQ(
        part_of("<RenditionSync refName='N0'><Font_Extension Cannonical='Arial Bold'/></RenditionSync>", u"Arial Bold"),
        "a.odttf");
}

// Each entry breaks one rule, among them a number without its partner in M0, a colour of two
// digits, a brace that is never closed and a tag without an end. The 100,000 nested Canvas
// elements must end with an ordinary failure too, not by using up the stack. The message shows
// only 60 characters, because that last entry would otherwise fill the log with 800,000.
TEST(PageReader, BrokenMarkupEndsTheReading) {
    const std::string cases[] = {"<FixedPage/>",
                                 "<Path><ResourceDictionary Source='a'/></Path>",
                                 "<Canvas.Resources/><SolidBrush/>",
                                 "<Path Data='M0'/>",
                                 "<Path Fill='#12'/>",
                                 "<Glyphs UnicodeString='{a'/>",
                                 "<Path>",
                                 repeated("<Canvas>", 100'000)};
    for (const std::string& markup : cases)
        EXPECT_EQ(outcome(by_hand(markup, "")), WT_Result::Internal_Error) << markup.substr(0, 60);
    // The side file has elements of its own that can be nested, so depth is tried there
    // separately.
    EXPECT_EQ(outcome(by_hand("", repeated("<Macro_Draw>", 100'000))), WT_Result::Internal_Error);
}

// The damage stands under N1. The line of N0 comes before that turn and must still be delivered,
// while the line of N1 shares the turn with the damage and is held back. That gives exactly one
// drawable for each kind of damage: an unclosed quote, stray text, an end tag without a start, and
// a lone bracket.
TEST(PageReader, DamageInTheSideFileCostsNoDrawableBeforeIt) {
    const std::string markup = "<Path Name='N0'" + short_line + "<Path Name='N1'" + short_line;
    for (const char* damage : {"<Line_Weight Weight='4/>", "X/>", "</Layer>", "<"}) {
        int lines = 0;
        const Page page = by_hand(markup, std::string("<RenditionSync refName='N1'>") + damage);
        EXPECT_EQ(
            read(page, [&](WT_Object& object, WT_File&) { lines += object.object_kind() == WT_Object::Drawable; }),
            WT_Result::Internal_Error);
        EXPECT_EQ(lines, 1) << damage;
    }
}

// Gives each of 200 lines a data object that grows with its number, so that the side file comes to
// about four million characters and cannot all be at hand when the first line is due. The objects
// must still alternate strictly, data and then line, and the pieces of data must arrive in full
// size.
TEST(PageReader, WhatStandsFarBeforeDamageComesWholeAndInOrder) {
    constexpr int elements = 200;
    std::string markup, side;
    Trace expected;
    for (int i = 0; i < elements; ++i) {
        const std::string name = "'N" + std::to_string(i) + "'";
        markup += "\n<Path Name=" + name + short_line;
        side += "<UserData refName=" + name + ">" + repeated("AAAA\n", 40 * i) + "</UserData>\n";
        // Four characters of Base64 make three bytes, so 40 * i groups make 120 * i bytes, up to
        // 23,880 for the last element. The line feed after each group does not count. As every
        // size differs, a cut or exchanged object shows up in the comparison.
        expected.push_back("Data " + std::to_string(120 * i));
        expected.push_back("Line");
    }
    // They share the turn of the damage.
    expected.resize(expected.size() - 2);
    // The damage is put once at the end of the markup and once at the end of the side file. What
    // had been complete before it must be the same in both runs.
    for (const auto& [rest_of_page, rest_of_side] : {std::pair("<Path Data='M0", ""), std::pair("", "<Layer")}) {
        Trace objects;
        EXPECT_EQ(read(by_hand(markup + rest_of_page, side + rest_of_side),
                       [&](WT_Object& object, WT_File&) {
                           if (auto* user = dynamic_cast<WT_UserData*>(&object))
                               objects.push_back("Data " + std::to_string(user->data_size()));
                           if (object.object_kind() == WT_Object::Drawable) objects.push_back("Line");
                       }),
                  WT_Result::Internal_Error);
        EXPECT_EQ(objects, expected);
    }
}

// One part of 16 MiB is referred to a hundred times under the single name N1, which would come to
// 1600 MiB if each image held its bytes until that turn. The images stand once behind one another
// and once inside one another, as a limit that looks only at finished images would not see the
// nested ones. Giving up with an error is the expected outcome.
TEST(PageReader, ASideFileCannotPileUpLargePartsUnderOneName) {
    const std::string image = "<Image refName='N1' Format='8' Width='1' Height='1' Area='0,0,1,1' Ref='big'>",
                      end = "</Image>";
    for (const std::string& images : {repeated(image + end, 100), repeated(image, 100) + repeated(end, 100)}) {
        Page page = by_hand("", images);
        page.parts["big"].resize(16 << 20);
        EXPECT_EQ(outcome(page), WT_Result::Internal_Error);
    }
}

// The first node carries a name of 1 MiB, and a thousand later ones give only the number 1. All
// 1001 must report the full name, although separate copies would take about a gibibyte. The shift
// binds tighter than the comparison, so the length is compared with 1,048,576.
TEST(PageReader, ALongNameIsSharedByAllReferences) {
    const std::string named = "<Object_Node Number='1' Name='" + std::string(1 << 20, 'a') + "'/>";
    int with_name = 0;
    const WT_Result end = read(by_hand("", named + repeated("<Object_Node refName='N1' Number='1'/>", 1000)),
                               [&](WT_Object& object, WT_File&) {
                                   if (auto* node = dynamic_cast<WT_Object_Node*>(&object))
                                       with_name += node->name().length() == 1 << 20;
                               });
    EXPECT_EQ(end, WT_Result::End_Of_Drawing);
    EXPECT_EQ(with_name, 1001);
}

// The part holds the two bytes 0 and 1, one index for each of the two pixels. Without a map these
// cannot be turned into colours, so the two images that bring none are expected as not
// materialized.
TEST(PageReader, AMappedImageIsCompleteWithItsMap) {
    const std::string image = " Ref='a' Width='2' Height='1' Area='0,0,1,1'";
    Page page = by_hand("", "<Image Format='5'" + image + "><Color_Map Count='2' Color='#000000 #FF0000'/></Image>" +
                                "<Image Format='5'" + image + "/><PNG_Group4_Image Format='13'" + image + "/>");
    page.parts["a"] = {0, 1};
    std::vector<int> map_sizes;
    read(page, [&](WT_Object& object, WT_File&) {
        if (auto* raster = dynamic_cast<WT_Raster*>(&object))
            map_sizes.push_back(raster->materialized && raster->color_map() ? raster->color_map()->size()
                                                                            : raster->materialized - 1);
    });
    EXPECT_EQ(map_sizes, (std::vector{2, -1, -1}));
}

// Some writers close the image too late, behind attributes of the next drawable.
TEST(PageReader, ElementsInsideOthersAreReadByTheirNames) {
    // The image's tag is left open at Ref, so a case can name the part it wants and put any
    // content inside. The link hides a Layer between its two Items, which tests that a foreign
    // child neither ends the list nor gets lost.
    const std::string image = "<PNG_Group4_Image refName='N0' Width='2' Height='1' Area='0,0,1,1' Format='13' Ref=",
                      map = "<Color_Map Count='2' Color='#000000 #FF0000'/>",
                      link =
                          "<URL Count='2'><Item Index='0' Address='a'/><Layer Number='2'/><Item Index='1' "
                          "Address='b'/></URL>",
                      frame = "<Path Name='N0' Fill='{StaticResource R0}' Data='M0,10000h1v-1h-1'/>",
                      next = "<Path Name='N1'" + short_line;
    const struct {
        const char* what;
        std::string markup, side;
        // A container is complete only at its end tag, which fixes the order: the Layer inside the
        // URL comes before the URL, and in the fourth case both come before the image around them.
        // Where two maps stand inside the image, one completes the image and the other comes out
        // as a Color_Map. If the image's part cannot be had, the image is dropped but the Layer
        // inside it remains.
        Trace objects;
    } cases[] = {
        {"a map and attributes under the next name",
         frame + next,
         image + "'a'><RenditionSync refName='N1'>" + map + "</RenditionSync>" + link + map +
             "</PNG_Group4_Image><RenditionSync refName='N2'><Macro_Index Index='3'/></RenditionSync>",
         {"PNG_Group4_Image", "Layer", "URL", "Color_Map", "Polyline 0,0 5,0", "Macro_Index 3"}},
        {"the same for an image without its part",
         next,
         image + "'none'><RenditionSync refName='N1'>" + map + "</RenditionSync><Layer Number='1'/></PNG_Group4_Image>",
         {"Layer", "Polyline 0,0 5,0"}},
        {"an image that ends after its turn",
         frame + next,
         "<Image refName='N0' Format='8' Width='1' Height='1' Area='0 0 1 1' Ref='a'><RenditionSync refName='N1'>"
         "<Layer Number='1'/></RenditionSync></Image>",
         {"Image", "Layer", "Polyline 0,0 5,0"}},
        {"containers in one another, and children of other classes",
         "",
         image + "'a'>" + link + "<Named_View Name='v' Area='1 2 3 4'/>" + map + "</PNG_Group4_Image>",
         {"Layer", "URL", "PNG_Group4_Image"}},
        {"elements in a text",
         "",
         "<UserData>AA<Layer Number='1'>CC</Layer><Nothing>CC</Nothing>AA</UserData>",
         {"Layer", "UserData"}},
    };
    for (const auto& [what, markup, side, objects] : cases) {
        Page page = by_hand(markup, side);
        page.parts["a"] = {0, 1};
        EXPECT_EQ(trace(page), objects) << what;
        // The page is read a second time because the trace does not show whether the objects are
        // complete. Each check passes at once for objects of other classes, where the cast gives
        // null. The URL must have both Items from either side of the Layer. The data must have
        // three bytes, from the AA before and the AA after the inner elements, without the CC
        // inside them.
        read(page, [&](WT_Object& object, WT_File&) {
            auto* const image = dynamic_cast<WT_Raster*>(&object);
            auto* const links = dynamic_cast<WT_URL*>(&object);
            auto* const data = dynamic_cast<WT_UserData*>(&object);
            EXPECT_TRUE(!image || image->materialized) << what;
            EXPECT_TRUE(!links || links->url_list().count() == 2) << what;
            EXPECT_TRUE(!data || data->data_size() == 3) << what;
        });
    }
}

// The stream opens 100,000 macros inside one another and closes none. It travels as Base64, so the
// markup around it is flat and a limit on nested elements would not notice it. The outer
// definition is still expected, which means that excessive depth inside a stream does not cost the
// object that contains it.
TEST(PageReader, NestedStreamsHaveADepthLimit) {
    const std::string stream = "(W2D V06.01)" + repeated("(Macro 1 1 (", 100'000);
    const std::string text = xaml::to_base64({reinterpret_cast<const uint8_t*>(stream.data()), stream.size()});
    EXPECT_EQ(trace(by_hand("", "<Macro_Definition Index='1' Scale='1'>" + text + "</Macro_Definition>")),
              Trace{"Macro_Definition"});
}

// Wraps the given text as the content of one macro in a stream and encodes it for the side file.
// The encoder gets a view of the local string's bytes and not a copy, so the string has to live
// until the call returns.
std::string macro_of(const std::string& objects) {
    const std::string stream = "(W2D V06.01)(Macro 1 1 (" + objects + "))";
    return "<Macro_Definition Index='1' Scale='1'>" +
           xaml::to_base64({reinterpret_cast<const uint8_t*>(stream.data()), stream.size()}) + "</Macro_Definition>";
}

// The markup itself costs less than half of the budget in each case.
TEST(PageReader, WhatItBuildsIsPaidFromTheBudgetOfTheArchive) {
    // Each use makes one whole stroked element, so a case can put its bulk either into one long
    // Data or into many elements.
    const auto path = [](const std::string& data) { return "<Path" + stroke + "Data='M0,0" + data + "'/>"; };
    const struct {
        const char* what;
        std::string markup, side;
    } cases[] = {
        {"figures of one Path", path(repeated("h1z", 50'000)), ""},
        {"points of many", repeated(path(repeated("h1", 1000)), 200), ""},
        {"room at every depth",
         repeated("<Path Data='M0,0" + repeated("h1", 500) + "'>", 100) + repeated("</Path>", 100), ""},
        {"numbers", "", "<View Area='" + repeated("1,", 100'000) + "'/>"},
        {"objects", "", repeated("<Color_Map Count='0'/>", 2000)},
        {"links", "", "<URL>" + repeated("<Item Address='a'/>", 7000) + "</URL>"},
        {"Base64", "", "<UserData>" + repeated("AAAA", 100'000) + "</UserData>"},
        {"nested objects", "", macro_of(repeated("v", 20'000))},
        {"nested streams", "", repeated(macro_of(""), 500)},
        {"missing parts", "", repeated("<Embedded_Font FontUri='none'/>", 2000)},
    };
    for (const auto& [what, markup, side] : cases) {
        // The first reading proves that the page is well formed and runs to its end without the
        // small budget. Only then does a failure under 1,200,000 say something about the budget.
        // For example, the Base64 case is 400,000 characters long, a third of that sum, so it is
        // the things built from the text that exceed it.
        Page page = by_hand(markup, side);
        EXPECT_EQ(outcome(page), WT_Result::End_Of_Drawing) << what;
        page.budget = std::make_shared<DWFCore::Budget>(1'200'000);
        // The watch has to exist before the reading whose refusals it is to notice. It separates a
        // reading that ended because memory was denied from one that failed for another reason.
        // The check after it asks the budget for nothing and expects the full total, so that even
        // a reading that broke off must have given back what it took.
        const DWFCore::RefusalWatch watch;
        EXPECT_NE(outcome(page), WT_Result::End_Of_Drawing) << what;
        EXPECT_TRUE(watch.refused()) << what;
        EXPECT_EQ(page.budget->take(0), page.budget->total()) << what;
    }
}

// The budget gets its memory back after each page, but the work on resources that pages have in
// common is counted in a second sum that only grows. One page is a hundred Canvases that each read
// the same dictionary of 1000 brushes, in which the wanted key a does not occur. The other is a
// macro with 20,000 blanks.
TEST(PageReader, TheWorkThatPagesShareAddsUp) {
    const std::string canvas =
        "<Canvas><Canvas.Resources><ResourceDictionary Source='a'/></Canvas.Resources><Path Fill='{StaticResource a}' "
        "Data='M0,0h9v9z'/></Canvas>";
    Page colours = by_hand(repeated(canvas, 100), "");
    colours.parts["a"] = "<a>" + repeated("<SolidColorBrush x:Key='b'/>", 1000) + "</a>";
    // The list hands out copies, so each page can get budgets of its own here. Reading one page
    // again and again stands for an archive with many pages. More than two readings must succeed,
    // so that ordinary use is not cut off, and fewer than twenty, so that the sum really adds up.
    for (Page page : {colours, by_hand("", macro_of(repeated(" ", 20'000)))}) {
        page.budget = std::make_shared<DWFCore::Budget>(1'200'000);
        page.shared_work = std::make_shared<DWFCore::Budget>(1'200'000);
        int pages = 0;
        while (pages < 100 && outcome(page) == WT_Result::End_Of_Drawing) ++pages;
        EXPECT_GT(pages, 2) << page.parts.size();
        EXPECT_LT(pages, 20) << page.parts.size();
        // Without the shared sum the same page must be readable again while its budget is still
        // the used one. This shows that the loop was stopped by the shared work and not by memory
        // that an earlier reading had kept.
        page.shared_work = nullptr;
        EXPECT_EQ(outcome(page), WT_Result::End_Of_Drawing) << "the archive has it all back";
    }
}

// Each m5,2l4,2 begins a new figure with one line, so both markups yield 20,000 polylines, once
// from a single Path and once from 2000 Paths of ten. With 2,500,000 to spend, that leaves 125 for
// each figure, its text included. A copy of the whole Path for each figure would break this at
// once.
TEST(PageReader, APathCostsLittleMoreThanItsFiguresOnTheirOwn) {
    const auto path = [](int lines) { return "<Path" + stroke + "Data='M0,0" + repeated("m5,2l4,2", lines) + "'/>"; };
    for (const std::string& markup : {path(20'000), repeated(path(10), 2000)}) {
        Page page = by_hand(markup, "");
        page.budget = std::make_shared<DWFCore::Budget>(2'500'000);
        EXPECT_EQ(drawables(page).size(), 20'000);
    }
}

// Ten images of 200,000 bytes ask for 2,000,000, more than the whole budget. One is delivered and
// the rest are left out, but the line that follows them must still be drawn. Images are thus given
// up first, and the reading is not ended on their account.
TEST(PageReader, ImagesThatTheArchiveCannotAffordAreDroppedBeforeTheDrawingIs) {
    Page page = by_hand("<Path Name='N1'" + short_line,
                        repeated("<Image Format='8' Width='1' Height='1' Area='0,0,1,1' Ref='a'/>", 10));
    page.parts["a"].resize(200'000);
    page.budget = std::make_shared<DWFCore::Budget>(1'200'000);
    EXPECT_EQ(drawables(page), (Trace{"Image", "Polyline 0,0 5,0"}));
}

// The last Path is made large by 150,000 blanks that draw nothing, while an image of 200,000 bytes
// is due two elements earlier. The image must be there in spite of what follows, and the blanks
// must not change the data behind them: h9 still gives the line from 0,0 to 9,0.
TEST(PageReader, ALargePathBehindAnImageDoesNotTakeItsMemory) {
    Page page = by_hand("<Path Name='N0'" + fill + "Data='M0,0h1v1h-1z'/><Path Name='N1'" + short_line +
                            "<Path Name='N2'" + stroke + "Data='M0,10000" + repeated(" ", 150'000) + "h9'/>",
                        "<Image refName='N0' Format='8' Width='1' Height='1' Area='0,0,1,1' Ref='a'/>");
    page.parts["a"].resize(200'000);
    page.budget = std::make_shared<DWFCore::Budget>(1'200'000);
    EXPECT_EQ(drawables(page), (Trace{"Image", "Polyline 0,0 5,0", "Polyline 0,0 9,0"}));
}

// No small budget is set here; the 400,000 fonts inside one macro are too much in themselves. The
// result has to be Out_Of_Memory and not the Internal_Error that broken pages give, so that the
// caller does not blame the content.
TEST(PageReader, ALackOfMemoryIsNotAFaultOfThePage) {
    EXPECT_EQ(outcome(by_hand("", macro_of(repeated("(Font)", 400'000)))), WT_Result::Out_Of_Memory);
}

// One of nearly everything.
Page busy_page() {
    // The tests below expect eight drawables from this page: two each from N1 and N2, and one each
    // from N3, N4, N5 and N6. The last two names occur only in the side file. Whoever adds a
    // drawable has to change that number. Attributes should stay separated by blanks and quoted
    // singly, because the last test finds them by these signs.
    Page page = by_hand(
        "<Canvas Name='N0' Clip='M0,0h9v9z'><Path Name='N1' Stroke='#102030' StrokeDashArray='2 1' "
        "StrokeEndLineCap='Round' "
        "Opacity='1' Data='M1,2h3m1,1a4,5 6 0 1 7,8'/><Path Name='N2' Fill='{StaticResource R0}' "
        "Data='M1,2h3v4zm1,1h3v4'/>"
        "<Canvas Name='N3'><Path Data='M0,0h9'><Path.Stroke><LinearGradientBrush StartPoint='0,0' EndPoint='9,0'>"
        "<GradientStop Color='#FF0000' Offset='0'/></LinearGradientBrush></Path.Stroke></Path></Canvas>"
        "<Glyphs Name='N4' Fill='#000000' UnicodeString='a'/></Canvas>",
        "<RenditionSync refName='N0'><Viewport Name='v' Label='m' "
        "Transform='1,0,0,0,0,1,0,0,0,0,1,0,0,0,0,1'/></RenditionSync>"
        "<RenditionSync refName='N1'><Dash_Pattern Value='100'/><Line_Style Line_Join='1' Scale='2'/><Line_Weight "
        "Weight='3'/>"
        "<Color_Map Count='1' Color='#000000'/><Color Index='0'/><Layer Name='l' Number='1'/><Object_Node Number='1'/>"
        "<URL Count='1'><Item Index='0' Address='a'/></URL></RenditionSync>"
        "<Outline_Ellipse refName='N1' CenterX='1' CenterY='2' Start='3' End='4'/>"
        "<RenditionSync refName='N2'><User_Fill_Pattern Id='1' Rows='1' Columns='8' Data_Size='1' Data='AA=='/>"
        "<User_Hatch_Pattern Id='1' Count='1'><Pattern Spacing='1' Data_Size='2' Data='1 2 "
        "'/></User_Hatch_Pattern></RenditionSync>"
        "<Polygon refName='N2'/><Contour_Set refName='N2' Contours='1' Count='3'/><Gouraud_Polyline refName='N3' "
        "Count='2'/>"
        "<Text refName='N4' StartPoint='1,2' Bounds='0 0 1 0 1 1 0 1' Underscore='0'/><Macro_Draw refName='N5' End='6' "
        "Points='1,2'/>"
        "<Image refName='N6' Format='8' Width='1' Height='1' Area='0,0,1,1' Ref='image'/>");
    page.parts["image"] = "bytes";
    return page;
}

// Cuts each of the two documents at every possible length, and no cut may pass for a complete
// page. The count of eight comes first, since the cuts prove nothing if the whole page is not read
// properly.
TEST(PageReader, EveryCutIsAFailure) {
    const Page whole = busy_page();
    EXPECT_EQ(drawables(whole).size(), 8u);
    for (const auto document : {&Page::xaml, &Page::w2x}) {
        // Length 0 is left out because an empty document is accepted, as other tests rely on. The
        // longest cut lacks just one character and must fail as well, so neither document may end
        // in anything dispensable, not even a line break.
        for (size_t length = 1; length < (whole.*document).size(); ++length) {
            Page page = whole;
            (page.*document).resize(length);
            EXPECT_EQ(outcome(page), WT_Result::Internal_Error) << page.*document;
        }
    }
}

// What is read is written again, which uses every count and array that the objects claim to have.
TEST(PageReader, EveryAttributeMayBeWildOrMissing) {
    const Page whole = busy_page();
    // The values aim at different limits: an empty string, a negative count, a count near the end
    // of a 32-bit int, a number beyond 64 bits, infinities and no number at all. In the last one,
    // the relative step from 1e308 by another 1e308 exceeds the range of a double. None contains a
    // single quote, which would end the attribute early.
    const std::string wild[] = {"",
                                "-1",
                                "2000000000",
                                "99999999999999999999",
                                "1e999,-1e999",
                                "nan",
                                "M1e308,1e308l1e308,1e308a1e99,1e99 1e99 1 1 0,0z"};
    // A distorted page may be read to its end or be refused, but any other result, such as a lack
    // of memory, fails the test. Each object is written at once from within the callback, while it
    // is the reader's current object. The message prints both documents, as there is no other hint
    // to which attribute and value were at fault.
    const auto survives = [](const Page& page) {
        write([&](WT_File& copy) {
            const WT_Result end = read(page, [&](WT_Object& object, WT_File&) { object.serialize(copy); });
            EXPECT_TRUE(end == WT_Result::End_Of_Drawing || end == WT_Result::Internal_Error) << page.xaml << page.w2x;
        });
    };
    for (const auto document : {&Page::xaml, &Page::w2x}) {
        const std::string& text = whole.*document;
        // An attribute is found by its equals sign and quote. In <Path Name='N0'> the sign is at
        // 10, the blank before the name at 5 and the closing quote at 14, so erasing 10 characters
        // from 5 removes the attribute with its blank. For a new value the text is kept up to 12
        // and again from 14, which leaves both quotes. The positions belong to the unchanged text,
        // so they hold for all variants.
        for (size_t at = text.find("='"); at != text.npos; at = text.find("='", at + 1)) {
            const size_t name = text.rfind(' ', at), end = text.find('\'', at + 2);
            Page page = whole;
            (page.*document).erase(name, end + 1 - name);
            survives(page);
            for (const std::string& value : wild) {
                // The document is built anew from the original for each value, so neither the
                // erasure above nor the previous value carries over, and just one attribute is
                // wrong at a time.
                page.*document = text.substr(0, at + 2) + value + text.substr(end);
                survives(page);
            }
        }
    }
}

}  // namespace
}  // namespace xaml_test
