// Macros, the markers that came before them, overposts, and the lists of objects inside both.

#include "dwf/duzizu/drawables/macro.h"

#include <gmock/gmock.h>

#include "dwf/duzizu/drawables/origin.h"
#include "dwf/duzizu/drawables/overpost.h"
#include "dwf/duzizu/drawables/polyline.h"
#include "dwf/duzizu/drawables/text.h"
#include "tests/w2d/points.h"

using namespace w2d_test;
using testing::ElementsAre;

namespace {

// The steps are +10,+10 and then +10,-10, which show up as 0A00 0A00 and 0A00 F6FF in relative
// binary coordinates.
const WT_Logical_Point path[] = {{10, 10}, {20, 20}, {30, 10}};

// Walks the list from its start. reset() comes first because the list keeps its own position, and
// next() must succeed before current() is used.
std::vector<int> ids_in(WT_Object_Stream& list) {
    std::vector<int> ids;
    for (list.reset(); list.next();) ids.push_back(list.current()->class_id());
    return ids;
}

// The same bytes mean a marker in older streams and a macro in newer ones, so only the version
// tells a reader which class to make. The calls with 600 or 55 are markers, those without a
// version are macros. 250 is FA hexadecimal, stored as four bytes.
TEST(Marker, SharesItsOpcodesWithMacros) {
    expect_round_trip(WT_Marker_Size(250), Binary, bytes("'s' FA000000"), 600);
    expect_round_trip(WT_Macro_Scale(250), Binary, bytes("'s' FA000000"));
    expect_round_trip(WT_Marker_Size(-7), ASCII, "\r\nS -7", 55);
    expect_round_trip(WT_Macro_Scale(7), ASCII, "\r\nS 7");
    expect_round_trip(WT_Marker_Symbol(5), Binary, "G 5", 600);
    expect_round_trip(WT_Macro_Index(5), ASCII, "\r\n   G 5");
}

// 600 is the last version of the markers and 601 the first of the macros. Each refusal must come
// before a byte is written, which the joined bodies check for both streams at once.
TEST(Marker, EachGenerationIsRefusedInStreamsOfTheOther) {
    Writer older(Binary, 600), newer(Binary, 601);
    EXPECT_EQ(WT_Macro_Scale(1).serialize(older), WT_Result::Usage_Error);
    EXPECT_EQ(WT_Macro_Index(1).serialize(older), WT_Result::Usage_Error);
    EXPECT_EQ(WT_Macro_Draw(1, path, false).serialize(older), WT_Result::Usage_Error);
    EXPECT_EQ(WT_Macro_Definition().serialize(older), WT_Result::Usage_Error);
    EXPECT_EQ(WT_Overpost().serialize(older), WT_Result::Usage_Error);
    EXPECT_EQ(WT_Marker_Size(1).sync(newer), WT_Result::Usage_Error);
    EXPECT_EQ(WT_Marker_Symbol(1).sync(newer), WT_Result::Usage_Error);
    EXPECT_EQ(older.body() + newer.body(), "");
}

// The symbol is wanted from the start but held back while there is no size. Once a size is set,
// both go out, the size first, ahead of the next marker.
TEST(Marker, NeedsItsSymbolOnlyWhenItHasASize) {
    Writer writer(ASCII, 600);
    writer.wanted_rendition().marker_symbol().set(2);
    WT_Polymarker(1, path, false).serialize(writer);
    writer.wanted_rendition().marker_size().set(9);
    WT_Polymarker(1, path + 1, false).serialize(writer);
    EXPECT_EQ(writer.body(), "\r\n   M 1 10,10\r\nS 9\r\n   G 2\r\n   M 1 20,20");
    // Each point becomes a line of no length: a start relative to the previous position and a zero
    // step. The second start is 20 - 10 = 10 in both directions.
    EXPECT_EQ(written(WT_Polymarker(2, path, false), Binary), bytes("0C 0A00 0A00 0000 0000  0C 0A00 0A00 0000 0000"));
}

// The two lines meet at 20,20 and would otherwise be candidates for merging into one. Inside a
// macro they must stay two objects. An empty macro has no inner parentheses at all. In the binary
// form the second line starts at offset 0,0, because the first one ended at that point.
TEST(Macro, HoldsItsObjectsUnmerged) {
    WT_Macro_Definition macro(3, 1000);
    expect_round_trip(macro, ASCII, "\r\n(Macro 3 1000 )");
    macro.add(new WT_Polyline(2, path, false));
    macro.add(new WT_Polyline(2, path + 1, false));
    expect_round_trip(macro, ASCII, "\r\n(Macro 3 1000 (\r\n   L 10,10 20,20\r\n   L 20,20 30,10))");
    expect_round_trip(macro, Binary, bytes("'(Macro 3 1000 (' 0C 0A00 0A00 0A00 0A00  0C 0000 0000 0A00 F6FF '))'"));
}

// P reads as a polygon when fill is on and as a polyline when it is off. The macro starts with
// fill off despite the F outside, and the outer fill is back after it, so the last P is a polygon.
// The other way round, an F inside does not reach the P behind.
TEST(Macro, HasAFillOfItsOwn) {
    for (Pace pace : {Whole, Byte_By_Byte}) {
        const Reader on(stream("F (Macro 1 1 (P 1 0,0 F P 1 0,0 f)) P 1 0,0"), pace);
        EXPECT_THAT(ids_in(on.first<WT_Macro_Definition>()),
                    ElementsAre(WT_Object::Polyline_ID, WT_Object::Fill_ID, WT_Object::Polygon_ID, WT_Object::Fill_ID));
        EXPECT_EQ(on.all<WT_Polygon>().size(), 1u);
        EXPECT_EQ(Reader(stream("(Macro 1 1 (F)) P 1 0,0"), pace).all<WT_Polyline>().size(), 1u);
    }
    // The outer fill must also come back when the list breaks off with an error after its own f.
    Reader broken(stream("F (Macro 1 1 (f) x)"));
    EXPECT_EQ(broken.result, WT_Result::Corrupt_Data);
    EXPECT_TRUE(broken.rendition().fill().fill());
}

// The fill that the inner polygon needs ends with the macro for the reader. The writer has to
// treat it the same way and turn fill on again, or the second polygon would be read as a polyline.
TEST(Macro, APolygonBehindItIsStillOne) {
    WT_Macro_Definition macro;
    macro.add(new WT_Polygon(3, path, false));
    Writer writer(Binary);
    macro.serialize(writer);
    WT_Polygon(3, path, false).serialize(writer);
    EXPECT_EQ(points_of(Reader(writer.finish()).first<WT_Polygon>()), Points(path, path + 3));
}

// The line weight inside the macro leaves the rendition at 0. The origin 10,10 does count: the
// line starts there and its step of 10,10 takes it to 20,20, the far corner of the bounds.
TEST(Macro, OnlyItsOriginsAndFillsTakeEffect) {
    Reader reader(stream(bytes("'(Macro 1 1 ((LineWeight 8) O' 0A000000 0A000000 0C 0000 0000 0A00 0A00 '))'")));
    EXPECT_EQ(reader.rendition().line_weight().weight(), 0);
    EXPECT_EQ(reader.first<WT_Macro_Definition>().bounds(), WT_Logical_Box({{0, 0}, {20, 20}}));
}

// A point of a symbol, where the symbol is drawn, must come to where the transform takes that place.
TEST(Macro, ItsSymbolIsScaledAndTurnedButMovedOnlyOnce) {
    for (const int32_t rotation : {0, 90, 180, 270}) {
        SCOPED_TRACE(rotation);
        const WT_Transform transform({1000, -300}, 2, 3, rotation);
        const WT_Logical_Point place(500, 400);
        WT_Macro_Definition macro(1, 1);
        // A list inside the list, so that its polyline has to be transformed by the same rule as
        // the one directly in the macro.
        auto* const inner = new WT_Overpost;
        inner->add(new WT_Polyline(3, path, false));
        macro.add(new WT_Polyline(3, path, false));
        macro.add(inner);
        for (Form form : {ASCII, Binary}) {
            // The transform is applied once while writing and once while reading a plain stream.
            // Both ways must give the same drawing.
            Writer plain(form), moving(form);
            applying(transform)(moving);
            for (Writer* writer : {&plain, &moving}) {
                macro.serialize(*writer);
                WT_Macro_Draw(1, &place, false).serialize(*writer);
            }
            const Reader written(moving.finish()), read(plain.finish(), Whole, applying(transform));
            for (const Reader* reader : {&written, &read}) {
                const WT_Logical_Point at = reader->first<WT_Macro_Draw>().points()[0];
                auto& found = reader->first<WT_Macro_Definition>();
                for (WT_Object* object : {&found[0], &dynamic_cast<WT_Overpost&>(found[1])[0]}) {
                    const auto symbol = dynamic_cast<WT_Polyline&>(*object).points();
                    // The place already carries the move of 1000,-300. If the symbol's points were
                    // moved too, the sum would contain it twice.
                    for (size_t i = 0; i < 3; ++i) EXPECT_EQ(at + symbol[i], (place + path[i]).transform(transform));
                }
            }
        }
    }
}

// A serialized polyline is held back in case the next drawable can be merged with it. The overpost
// must force it out first, or the line would end up behind or inside the list. Merging is off only
// within the list and has to be on again afterwards.
TEST(Overpost, IsWrittenBehindTheDelayedDrawable) {
    WT_Overpost overpost(WT_Overpost::All_Fit, false, true);
    expect_round_trip(overpost, Binary, "(Overpost AllFit False True )");
    overpost.add(new WT_Text({1, 2}, "a"));

    Writer writer(ASCII);
    WT_Polyline(2, path, false).serialize(writer);
    overpost.serialize(writer);
    EXPECT_EQ(writer.body(), "\r\n   L 10,10 20,20\r\n(Overpost AllFit False True (\r\n   (Text 1,2 a)))");
    EXPECT_TRUE(writer.options.allow_drawable_merging);
}

// Words must match exactly. "AllFitter" and the lower-case "false" change nothing, so mode 0 and
// true remain, while "False" is known and takes effect.
TEST(Overpost, KeepsItsValuesForForeignWords) {
    const Reader reader(stream("(Overpost AllFitter false False ( ))"));
    const WT_Overpost& read = reader.first<WT_Overpost>();
    EXPECT_EQ(std::tuple(read.accept_mode(), read.render_entities(), read.add_extents()), std::tuple(0, true, false));
}

// The inner overpost is read as part of the outer one, so its text could easily be dispatched
// twice or out of turn. The letters collected show one call each, in stream order. The outer list
// still counts three objects afterwards: two texts and the inner overpost.
TEST(Overpost, ItsObjectsReachTheirActionsOnce) {
    for (Pace pace : {Whole, Byte_By_Byte}) {
        std::u16string seen;
        const Reader reader(
            stream("(Overpost All True True ((Text 0,0 a) (Overpost FirstFit True True ((Text 0,0 b))) (Text 0,0 c)))"),
            pace, [&](WT_File& file) {
                file.context = &seen;
                file.text_callback = [](WT_Text& text, WT_File& f) {
                    return *static_cast<std::u16string*>(f.context) += text.string().units(), WT_Result();
                };
            });
        EXPECT_EQ(reader.result, WT_Result::End_Of_Drawing);
        EXPECT_EQ(seen, u"abc");
        EXPECT_EQ(reader.first<WT_Overpost>().count(), 3u);
        EXPECT_EQ(reader.nesting_level, 0);
    }
}

// The head must open two parentheses, one for the opcode and one for its list, hence two closing
// ones per level.
std::string nested(const std::string& head, int depth) {
    std::string body;
    for (int i = 0; i < depth; ++i) body += head;
    return body + std::string(2 * depth, ')');
}

// Covers the limits of the operands: an empty list is fine, a list without parentheses is not, and
// an index must fit 16 bits. Lists may nest 64 deep. Level 65 is refused, and 100,000 levels must
// end in the same error rather than in exhausted stack space.
TEST(ObjectList, BadOperandsAreRefused) {
    const std::pair<std::string, WT_Result> cases[] = {
        {"(Macro 1 1 ())", WT_Result::End_Of_Drawing},
        {"(Macro 1 1 F)", WT_Result::Corrupt_Data},
        {"(Macro 65536 1 (F))", WT_Result::Corrupt_Data},
        {"(Macro 1 1 (\x01))", WT_Result::Corrupt_Data},
        {"(Overpost All True True (P 0 ))", WT_Result::Corrupt_Data},
        {bytes("'{' 03000000 7101 '}'"), WT_Result::Wrong_Opcode_Form},
        {bytes("'{' 03000000 7901 '}'"), WT_Result::Wrong_Opcode_Form},
        {nested("(Macro 1 1 (", 64), WT_Result::End_Of_Drawing},
        {nested("(Macro 1 1 (", 65), WT_Result::Corrupt_Data},
        {nested("(Overpost All True True (", 100'000), WT_Result::Corrupt_Data},
    };
    for (const auto& [body, result] : cases) EXPECT_EQ(outcome(body), result) << body.substr(0, 40);
}

// A marker symbol is refused in a stream that takes overposts, and the error must come out through
// the list. Merging has to be switched on again on this path as well. When reading, a callback's
// result for an inner object likewise becomes the result of the whole read.
TEST(ObjectList, ReportsTheFailureOfAnObject) {
    WT_Overpost overpost;
    overpost.add(new WT_Marker_Symbol(1));
    Writer writer(ASCII);
    EXPECT_EQ(overpost.serialize(writer), WT_Result::Usage_Error);
    EXPECT_TRUE(writer.options.allow_drawable_merging);

    const Reader reader(stream("(Overpost All True True (L 0,0 1,1))"), Whole, [](WT_File& file) {
        file.polyline_callback = [](WT_Polyline&, WT_File&) { return WT_Result(WT_Result::User_Cancelled); };
    });
    EXPECT_EQ(reader.result, WT_Result::User_Cancelled);
}

// Growing the vector and erasing its first element both relocate macros. Each must bring its
// polyline along, so that it is neither lost nor deleted twice.
TEST(ObjectList, MovesWithItsObjects) {
    std::vector<WT_Macro_Definition> macros;
    for (uint16_t index = 0; index < 10; ++index) macros.emplace_back(index, 1).add(new WT_Polyline(3, path, true));
    macros.erase(macros.begin());
    for (WT_Macro_Definition& macro : macros) EXPECT_EQ(macro.count(), 1u) << macro.index();
}

TEST(ObjectList, CanHandItsObjectsOver) {
    WT_Origin origin;
    WT_Object_Stream list;
    EXPECT_FALSE(list.next());
    EXPECT_EQ(list.current(), nullptr);
    // The origin lives on the stack, so the list must not delete it.
    list.owns_objects = false;
    list.add(&origin);
    EXPECT_THAT(ids_in(list), ElementsAre(WT_Object::Origin_ID));
    // After the walk has run off the end, current() still gives the last object. A copy of the
    // list, by contrast, holds no objects.
    EXPECT_EQ(list.current(), &origin);
    EXPECT_EQ(WT_Object_Stream(list).count(), 0u);
}

}  // namespace
