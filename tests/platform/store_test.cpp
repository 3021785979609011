/*
 * Checks a vector store through its Vectiq_ functions: layers, objects, copies, extents, text,
 * outlines and image sizes. The tests build a Sketch, which is passed wherever the interface wants
 * a vector, and fill it with sketch.add. That call takes a type, points, a Change that fills in
 * the rest of the record, and the result code to expect where a refusal is wanted; Changes are
 * joined with +. Results are read back through the interface itself, through Data, which holds an
 * object's record, or through sketch.measure(), whose four numbers are the least x and y and the
 * greatest x and y.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "tests/platform/sketch.h"

namespace {

using namespace platform_test;
using testing::DoubleNear;
using testing::ElementsAre;

// Pointwise also fails when the two lists differ in length, so a short result cannot pass.
auto isNear(const std::vector<double>& expected, double error = 1e-9) {
    return testing::Pointwise(DoubleNear(error), expected);
}

// All objects, or those of one layer.
std::vector<ObjectHandle> objectsOf(Vector& vector, const LayerHandle* layer = nullptr) {
    std::vector<ObjectHandle> objects;
    // The lambda captures nothing, because it is passed as a plain callback; the list travels
    // through the untyped last pointer instead.
    const auto collect = [](Vector*, ObjectHandle object, void* list) -> int {
        static_cast<std::vector<ObjectHandle>*>(list)->push_back(object);
        return RASTIQ_SUCCESS;
    };
    // With a null layer the walk covers the whole vector, otherwise just that layer.
    EXPECT_EQ(layer ? Vectiq_EnumLayerObjects(&vector, layer, collect, &objects, 0)
                    : Vectiq_EnumObjects(&vector, collect, &objects, 0),
              RASTIQ_SUCCESS);
    return objects;
}

std::u16string linkOf(const Vector& vector, ObjectHandle object) {
    const char16_t *address, *name;
    EXPECT_EQ(Vectiq_GetLink(&vector, object, &address, &name), RASTIQ_SUCCESS);
    // The inner parentheses matter: without them two pointers would be added. A link without a
    // name therefore ends in a space, as in "u ", and an object without a link gives "none".
    return address ? address + (u" " + std::u16string(name)) : u"none";
}

TEST(VectorLayers, KeepTheirObjectsInOrderAndTakeThemAlongWhenDeleted) {
    Sketch sketch;
    const LayerHandle walls = sketch.addLayer(u"walls");
    const ObjectHandle a = sketch.add(VECTIQ_POINT, {{1, 1}});
    const LayerHandle doors = sketch.addLayer(u"doors");
    const ObjectHandle b = sketch.add(VECTIQ_POINT, {{2, 2}});
    // Asking for a name that is in use hands back the existing layer with its old id and reports
    // it with a code of its own.
    EXPECT_EQ(sketch.addLayer(u"walls", true, VECTIQ_LAYER_EXISTS).id, walls.id);
    Vectiq_SetActiveLayer(&sketch, &walls);
    const ObjectHandle c = sketch.add(VECTIQ_POINT, {{3, 3}});
    // Objects come in the order in which they were added, not grouped by layer: c went to walls
    // after b went to doors, and still stands last.
    EXPECT_THAT(objectsOf(sketch), ElementsAre(a, b, c));
    EXPECT_THAT(objectsOf(sketch, &walls), ElementsAre(a, c));

    EXPECT_EQ(Vectiq_DeleteLayer(&sketch, &walls), RASTIQ_SUCCESS);
    EXPECT_THAT(objectsOf(sketch), ElementsAre(b));
    // The extents shrink to b, the one point left, so its coordinates are both the least and the
    // greatest.
    EXPECT_THAT(sketch.measure(), ElementsAre(2, 2, 2, 2));
    // The deleted layer was the active one. Its handle is refused from now on, and with no active
    // layer there is nowhere to add an object.
    EXPECT_EQ(Vectiq_SetActiveLayer(&sketch, &walls), RASTIQ_BAD_ARGUMENT);
    sketch.add(VECTIQ_POINT, {{4, 4}}, {}, RASTIQ_BAD_ARGUMENT);

    LayerHandle second;
    LayerRecord record;
    // Besides doors there is one layer that this test did not add, at index 0. Indices run from 0,
    // so 2 is just past the end.
    EXPECT_EQ(Vectiq_GetLayerCount(&sketch), 2);
    EXPECT_EQ(Vectiq_GetLayerByIndex(&sketch, 2, &second), RASTIQ_BAD_ARGUMENT);
    ASSERT_EQ(Vectiq_GetLayerByIndex(&sketch, 1, &second), RASTIQ_SUCCESS);
    ASSERT_EQ(Vectiq_GetLayerInfo(&sketch, &second, &record), RASTIQ_SUCCESS);
    EXPECT_EQ(unicode::field_text(record.name), u"doors");
    const LayerHandle again = sketch.addLayer(u"walls");
    // The name is free again, but the id is new and higher than that of doors. Ids are not reused,
    // so an old handle cannot come to mean the new layer.
    EXPECT_GT(again.id, doors.id);
    EXPECT_TRUE(Vectiq_IsLayerEmpty(&sketch, &again));
    EXPECT_FALSE(Vectiq_IsLayerEmpty(&sketch, &doors));
}

TEST(VectorObjects, AWalkEndsWithTheFirstOtherResult) {
    Sketch sketch;
    for (int i = 0; i < 3; ++i) sketch.add(VECTIQ_POINT, {{0, 0}});
    int calls = 0;
    // A result of 1 lets the walk go on. The second call returns -77, which becomes the result of
    // the whole walk, and the third object is not visited.
    const auto failSecond = [](Vector*, ObjectHandle, void* n) { return ++*static_cast<int*>(n) == 2 ? -77 : 1; };
    EXPECT_EQ(Vectiq_EnumObjects(&sketch, failSecond, &calls, 0), -77);
    EXPECT_EQ(calls, 2);
}

TEST(VectorObjects, ACopyHoldsEverythingAndOutlivesItsSource) {
    // The copy is declared outside the block, so the source is gone before the checks begin. Text,
    // pixels or lists still shared with the source would be read after their end.
    Sketch copy;
    {
        Sketch source;
        Bitmap bitmap(2, 1);
        bitmap.set(1, 0, kRed);
        const LinkRecord link = {0, u"http://a"};
        const ObjectHandle line = source.add(VECTIQ_LINE, {{1, 2, 3}, {4, 5}}, pen(0.25, VECTIQ_PEN_DOT, kBlue));
        Vectiq_AttachLink(&source, line, &link);
        Vectiq_SetLinkName(&source, line, u"A");
        source.add(VECTIQ_PIE, {{0, 0}}, arc(5, 0, 10, 20) + brush(kGreen, VECTIQ_BRUSH_HATCHED, 3));
        source.add(VECTIQ_TEXT, {{0, 0}}, words(u"hall", 7, VECTIQ_ALIGN_RIGHT));
        source.add(VECTIQ_IMAGE, {{0, 0}, {1, 1}}, picture(bitmap));
        // The sizes must add up to the number of points, here 1 + 2 = 3.
        source.add(VECTIQ_POLYLINE_SET, {{0, 0}, {1, 1}, {2, 2}}, listSizes({1, 2}));
        Vectiq_SetBackgroundColor(&source, kRed);
        ASSERT_EQ(Vectiq_CopyVector(&copy, &source, 0), RASTIQ_SUCCESS);
    }
    const std::vector<ObjectHandle> objects = objectsOf(copy);
    ASSERT_EQ(objects.size(), 5u);
    const Data line(copy, objects[0]), pie(copy, objects[1]), text(copy, objects[2]), image(copy, objects[3]),
        set(copy, objects[4]);
    // Coordinates left out when adding come back as 0, like the z of the second point.
    EXPECT_THAT(line.points[0], testing::FieldsAre(1, 2, 3, 0));
    EXPECT_THAT(line.points[1], testing::FieldsAre(4, 5, 0, 0));
    EXPECT_THAT(line.pen, testing::FieldsAre(sizeof(Pen), VECTIQ_PEN_DOT, 1, 0, kBlue, 0.25));
    EXPECT_EQ(linkOf(copy, objects[0]), u"http://a A");
    EXPECT_EQ(linkOf(copy, objects[1]), u"none");
    EXPECT_THAT(pie.brush, testing::FieldsAre(sizeof(Brush), VECTIQ_BRUSH_HATCHED, kGreen, 3));
    EXPECT_EQ(std::tie(pie.radiusX, pie.startAngle, pie.sweepAngle), std::tuple(5, 10, 20));
    EXPECT_EQ(std::tie(text.text, text.font.faceName, text.textHeight, text.alignment),
              std::tuple(std::u16string(u"hall"), std::u16string(u"Arial"), 7, 9));
    // Byte 5 belongs to pixel (1, 0), the one that was painted.
    EXPECT_EQ(image.bitmap->data[5], 255);
    EXPECT_THAT(std::vector(set.listSizes, set.listSizes + set.listCount), ElementsAre(1, 2));
    EXPECT_EQ(Vectiq_GetBackgroundColor(&copy), kRed);

    // Emptying removes the layers along with the objects but leaves the background colour as it
    // was.
    Vectiq_EmptyVector(&copy);
    EXPECT_EQ(Vectiq_GetLayerCount(&copy), 0);
    EXPECT_EQ(Vectiq_GetBackgroundColor(&copy), kRed);
}

TEST(VectorObjects, AChangedObjectKeepsItsLinkAndLeavesItsNeighboursAlone) {
    Sketch sketch;
    const ObjectHandle first = sketch.add(VECTIQ_LINE, {{0, 0}, {1, 1}});
    const ObjectHandle second = sketch.add(VECTIQ_TEXT, {{5, 6}}, words(u"narrow", 1));
    const LinkRecord link = {0, u"u"};
    // A name needs a link to belong to, so it is refused before one is attached.
    EXPECT_EQ(Vectiq_SetLinkName(&sketch, first, u"n"), RASTIQ_BAD_ARGUMENT);
    for (const ObjectHandle object : {first, second}) Vectiq_AttachLink(&sketch, object, &link);
    Vectiq_SetLinkName(&sketch, first, std::u16string(5000, 'n').c_str());

    // The record is read, changed and written back under another type. The handle stays valid and
    // the link stays attached, since neither is part of the record.
    Data line(sketch, first);
    line.points[1].z = 9;
    line.pen.realWidth = 2;
    EXPECT_EQ(Vectiq_SetObjectData(&sketch, first, VECTIQ_POLYLINE, &line), RASTIQ_SUCCESS);
    EXPECT_EQ(Data(sketch, first).points[1].z, 9);
    EXPECT_EQ(Vectiq_GetObjectType(first), VECTIQ_POLYLINE);
    // Of the 5000 characters the first 1024 are kept.
    EXPECT_EQ(linkOf(sketch, first), u"u " + std::u16string(1024, 'n'));
    EXPECT_EQ(linkOf(sketch, second), u"u ");

    Data text(sketch, second);
    // The second object must read as it was added: its point is unmoved, and the width 2 given to
    // the first object's pen has not reached it.
    EXPECT_THAT(text.points[0], testing::FieldsAre(5, 6, 0, 0));
    EXPECT_EQ(text.pen.realWidth, 0);
    // The text starts at x = 5, beyond the line's end at 1, so it alone sets the right edge. Bold
    // letters are wider, and the edge must move when the new record is stored.
    const double right = sketch.measure()[2];
    text.font.weight = VECTIQ_WEIGHT_BOLD;
    EXPECT_EQ(Vectiq_SetObjectData(&sketch, second, VECTIQ_TEXT, &text), RASTIQ_SUCCESS);
    EXPECT_GT(sketch.measure()[2], right);
    EXPECT_EQ(sketch.maximum.z, 9);
}

TEST(VectorObjects, ARecordThatDoesNotFitItsTypeIsRefused) {
    // The bitmap claims rows of 4000 bytes, far more than its 4 by 4 pixels provide, so reading by
    // that claim would run past the data.
    Bitmap cut(4, 4);
    cut.bytesPerLine = 4000;
    const std::vector<Xy> one = {{0, 0}}, two = {{0, 0}, {1, 1}};
    // Types 0 and 20 are unknown, and other rows have too few points or lack the path's point
    // types, the text or the bitmap. A count of 3 comes without points, and -1 is negative. In the
    // last row the sizes 3 and -1 add up to the right total of 2, so checking the sum alone would
    // let it through.
    const std::tuple<int, std::vector<Xy>, Change> cases[] = {
        {0, one, {}},
        {20, one, {}},
        {VECTIQ_LINE, one, {}},
        {VECTIQ_CIRCLE, {}, {}},
        {VECTIQ_POLYLINE, {}, [](ObjectRecord& record) { record.pointCount = 3; }},
        {VECTIQ_POLYLINE, two, [](ObjectRecord& record) { record.pointCount = -1; }},
        {VECTIQ_PATH, two, {}},
        {VECTIQ_TEXT, one, {}},
        {VECTIQ_IMAGE, two, {}},
        {VECTIQ_IMAGE, two, picture(cut)},
        {VECTIQ_POLYLINE_SET, two, listSizes({3})},
        {VECTIQ_POLYLINE_SET, two, listSizes({3, -1})},
    };
    Sketch sketch;
    for (const auto& [type, points, change] : cases) sketch.add(type, points, change, RASTIQ_BAD_ARGUMENT);
    // A refused record must leave nothing behind in the store.
    EXPECT_THAT(objectsOf(sketch), testing::IsEmpty());

    ObjectRecord record;
    EXPECT_EQ(Vectiq_GetObjectData(&sketch, sketch.add(VECTIQ_LINE, two), VECTIQ_TEXT, &record), RASTIQ_BAD_ARGUMENT);
    // Freeing follows a refused read, so that call has to leave the record in a state that can be
    // freed.
    Vectiq_FreeObjectData(VECTIQ_TEXT, &record);
    Vectiq_FreeVector(&sketch);
    sketch.add(VECTIQ_LINE, two, {}, RASTIQ_BAD_ARGUMENT);
}

TEST(VectorExtents, AreThoseOfTheShapesAsShownAlsoAfterTurning) {
    const Bitmap bitmap(1, 1);
    // An ellipse with radii a and b, turned by 45 degrees, reaches sqrt((a² + b²) / 2) to each
    // side: for 10 and 4 that is sqrt(58), about 7.62.
    const double half = std::sqrt(0.5), tilted = std::sqrt((100 + 16) / 2.0);
    const struct {
        int type;
        std::vector<Xy> points;
        // A second radius of 0 in arc() means a circle. A positive sweep runs counter-clockwise,
        // so from 45 degrees a sweep of 90 passes the top and -90 passes the right side.
        Change change;
        // Degrees, counter-clockwise about the origin: 90 takes the image's corner (5, 3) to (-3,
        // 5).
        double turn;
        // A shape that its own type can no longer describe becomes a more general one: a tilted
        // ellipse turns into a path, a rectangle into a polygon and a frame into a ring.
        int typeAfter;
        // The box follows the curve, not its control points: the Bézier's height is 12t(1 - t), at
        // most 3 although two controls lie at 4, and the fifth point completes no curve and is
        // ignored. Pen width does not count either. Objects with NaN or infinite values are
        // accepted but add nothing to the extents.
        std::vector<double> box;
    } cases[] = {
        {VECTIQ_ELLIPSE, {{1, 2}}, arc(10, 4) + pen(5), 0, VECTIQ_ELLIPSE, {-9, -2, 11, 6}},
        {VECTIQ_ELLIPSE, {{0, 0}}, arc(10, 4), 45, VECTIQ_PATH, {-tilted, -tilted, tilted, tilted}},
        {VECTIQ_ELLIPTICAL_ARC, {{0, 0}}, arc(10, 4, 0, 90), 90, VECTIQ_PATH, {-4, 0, 0, 10}},
        {VECTIQ_ARC, {{0, 0}}, arc(1, 0, 45, 90), 0, VECTIQ_ARC, {-half, half, half, 1}},
        {VECTIQ_ARC, {{0, 0}}, arc(1, 0, 45, -90), 0, VECTIQ_ARC, {half, -half, 1, half}},
        {VECTIQ_PIE, {{5, 0}}, arc(1, 0, 45, 90), 180, VECTIQ_PIE, {-5 - half, -1, -5 + half, 0}},
        {VECTIQ_BEZIERS, {{0, 0}, {0, 4}, {4, 4}, {4, 0}, {99, 99}}, {}, 0, VECTIQ_BEZIERS, {0, 0, 4, 3}},
        {VECTIQ_RECTANGLE, {{0, 0}, {1, 1}}, {}, 45, VECTIQ_POLYGON, {-half, 0, half, 2 * half}},
        {VECTIQ_FRAME, {{0, 0}, {2, 1}}, {}, -90, VECTIQ_RING, {0, -2, 1, 0}},
        {VECTIQ_IMAGE, {{1, 1}, {5, 3}}, picture(bitmap), 90, VECTIQ_IMAGE, {-3, 1, -1, 5}},
        {VECTIQ_LINE, {{1, 1}, {NAN, 3}}, {}, 90, VECTIQ_LINE, {0, 0, 0, 0}},
        {VECTIQ_CIRCLE, {{1, 1}}, arc(INFINITY), 0, VECTIQ_CIRCLE, {0, 0, 0, 0}},
    };
    for (const auto& c : cases) {
        Sketch sketch;
        const ObjectHandle object = sketch.add(c.type, c.points, c.change);
        sketch.rotate(object, c.turn, {0, 0});
        // The pointer difference is the row's index in the table, which names the failing case.
        EXPECT_THAT(sketch.measure(), isNear(c.box, 1e-4)) << "case " << &c - cases;
        EXPECT_EQ(Vectiq_GetObjectType(object), c.typeAfter) << "case " << &c - cases;
    }
}

TEST(VectorText, HangsOnItsPointAsAlignedAndKeepsItsTurnInTheFont) {
    Sketch sketch;
    const auto baseline = [&](ObjectHandle object) {
        Point3 start, end;
        EXPECT_EQ(Vectiq_GetTextExtent(&sketch, object, &start, &end, 0), RASTIQ_SUCCESS);
        return std::vector{start.x, start.y, end.x, end.y};
    };
    // In the font's own units, a digit is 1139 wide and the cell reaches from -434 to 1854.
    const ObjectHandle left = sketch.add(VECTIQ_TEXT, {{0, 0}}, words(u"00", 2288));
    // At height 2288, which is 1854 + 434, one font unit is one drawing unit, so two digits are
    // 2278 wide. This is measured before more texts join the extents.
    EXPECT_THAT(sketch.measure(), isNear({0, -434, 2278, 1854}));
    EXPECT_THAT(baseline(sketch.add(VECTIQ_TEXT, {{0, 7}}, words(u"00", 2288, VECTIQ_ALIGN_CENTER))),
                isNear({-1139, 7, 1139, 7}));
    // A given width replaces the natural one: right-aligned at 0, the text runs from -50 to 0.
    const Change stretched = [](ObjectRecord& record) { record.textWidth = 50; };
    EXPECT_THAT(baseline(sketch.add(VECTIQ_TEXT, {{0, 0}}, words(u"00", 2288, VECTIQ_ALIGN_RIGHT) + stretched)),
                isNear({-50, 0, 0, 0}));

    // The turns add up to 30 - 120 = -90 degrees. The font holds tenths of a degree without a
    // sign, hence 2700, and the baseline points straight down.
    sketch.rotate(left, 30, {0, 0});
    sketch.rotate(left, -120, {0, 0});
    EXPECT_EQ(Data(sketch, left).font.escapement, 2700);
    EXPECT_THAT(baseline(left), isNear({0, 0, 0, -2278}));
}

TEST(VectorOutline, IsAWellFormedPathWhateverWasGiven) {
    Sketch sketch;
    const auto typesOf = [&](ObjectHandle object) {
        const Data data(sketch, object);
        Outline outline;
        EXPECT_EQ(Vectiq_GetObjectOutline(&data, &outline), RASTIQ_SUCCESS);
        // The types are copied out before the outline that owns them is freed.
        std::vector<int> types(outline.pointTypes, outline.pointTypes + outline.pointCount);
        Vectiq_FreeOutline(&outline);
        return types;
    };
    const std::vector<Xy> five = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {2, 2}};
    // In these lists 6 begins a figure, 2 continues it and 3 closes it.
    EXPECT_THAT(typesOf(sketch.add(VECTIQ_RING, five)), ElementsAre(6, 2, 2, 2, 3));
    // The list of size 0 adds no figure; the other two begin with a 6 of their own.
    EXPECT_THAT(typesOf(sketch.add(VECTIQ_POLYLINE_SET, five, listSizes({2, 0, 3}))), ElementsAre(6, 2, 6, 2, 2));
    // Bad types are mended by position. The first point must begin a figure, so 2 becomes 6; the
    // unknown 99 becomes 2; after the closing 3 a new figure has to begin; and a lone 4 at the end
    // becomes 2.
    EXPECT_THAT(typesOf(sketch.add(VECTIQ_PATH, five, pointTypes({2, 99, 3, 2, 4}))), ElementsAre(6, 2, 3, 6, 2));
    EXPECT_THAT(typesOf(sketch.add(VECTIQ_POLYGON, {})), ElementsAre());
}

TEST(VectorImageSize, TakesTheProportionsOfTheExtents) {
    // Fitting into 640 by 480 shrinks one side: 200 by 100 gives 640 by 320. Fitting to one side
    // keeps it and lets the other grow past the box, as in 640 by 1280. Extreme proportions are
    // held between 2 and INT32_MAX, and extents without width or height leave the given size
    // unchanged.
    const struct {
        Xy size;
        int mode, width, height;
    } cases[] = {{{200, 100}, VECTIQ_FIT_BOX, 640, 320},    {{100, 200}, VECTIQ_FIT_BOX, 240, 480},
                 {{100, 200}, VECTIQ_FIT_WIDTH, 640, 1280}, {{200, 100}, VECTIQ_FIT_HEIGHT, 960, 480},
                 {{1e9, 1}, VECTIQ_FIT_BOX, 640, 2},        {{1e9, 1}, VECTIQ_FIT_HEIGHT, INT32_MAX, 480},
                 {{100, 0}, VECTIQ_FIT_BOX, 640, 480},      {{0, 0}, VECTIQ_FIT_WIDTH, 640, 480}};
    for (const auto& c : cases) {
        Sketch sketch;
        sketch.setExtents({0, 0}, c.size);
        // Both numbers go in as the wanted size and come out as the result.
        int32_t width = 640, height = 480;
        EXPECT_EQ(Vectiq_GetImageSize(&sketch, c.mode, &width, &height), RASTIQ_SUCCESS);
        EXPECT_EQ(std::pair(width, height), std::pair(c.width, c.height));
    }
}

}  // namespace
