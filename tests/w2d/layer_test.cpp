/*
 * Checks how layers are written, how the list of a reader keeps them, and how they act together
 * with the rendition a writer is asked for. The first time, a layer goes out with its name; after
 * that its number is enough, and the reader finds the name in its list. A drawable brings the
 * wanted attributes back into the stream before it is written, so the tests set attributes, write
 * a polyline and look at the rendition the reader ends with.
 */
#include "dwf/duzizu/drawables/polyline.h"
#include "tests/w2d/streams.h"

using namespace w2d_test;

namespace {

TEST(Layer, IsDefinedOnceAndThenNamedByItsNumber) {
    const struct {
        Form form;
        int32_t number;
        WT_Counted_String name;
        std::string expected;
    } cases[] = {
        {ASCII, 3, "Walls", "\r\n(Layer 3 Walls)\r\n(Layer 3 )"},
        {ASCII, 3, u"\u5C4Ba", "\r\n(Layer 3 \"5C4B0061\")\r\n(Layer 3 )"},
        {Binary, 3, "Roof slab", "(Layer 3 'Roof slab')" + bytes("AC 03")},
        {Binary, 556, "", "(Layer 556 '')" + bytes("AC 00 2C01")},
        {Binary, 3, u"\u5C4B", bytes("'(Layer 3 {' 01000000 4B5C '})' AC 03")},
        {Binary, 0, "a", "(Layer 0 a)(Layer 0 )"},
        {Binary, -1, "a", "(Layer -1 a)(Layer -1 )"},
        {Binary, 65'792, "a", "(Layer 65792 a)(Layer 65792 )"},
    };
    for (const auto& [form, number, name, expected] : cases) {
        SCOPED_TRACE(expected);
        Writer writer(form);
        const WT_Layer layer(writer, number, name);
        for (int i = 0; i < 2; ++i) EXPECT_EQ(layer.serialize(writer), WT_Result::Success);
        EXPECT_EQ(writer.body(), expected);
        EXPECT_TRUE(can_be_skipped(expected));

        Reader reader(stream(expected), Byte_By_Byte);
        ASSERT_EQ(reader.result, WT_Result::End_Of_Drawing);
        EXPECT_TRUE(reader.rendition().layer() == WT_Layer(reader, number));
        // Two operands name the layer, but it has one entry. The entry is found by the layer
        // number, not by its position.
        ASSERT_EQ(reader.layer_list().count(), 1u);
        EXPECT_TRUE(*reader.layer_list().layer_at_index(number) == layer);
    }
}

TEST(Layer, WrittenByItselfYieldsToAWantedOneAsOtherAttributesDo) {
    const WT_Logical_Point ends[] = {{0, 0}, {9, 9}};
    for (const bool wanted : {true, false}) {
        Writer writer(Binary);
        if (wanted) {
            writer.wanted_rendition().layer() = WT_Layer(writer, 1, "Walls");
            writer.wanted_rendition().color() = WT_Color(255, 0, 0);
            writer.wanted_rendition().line_weight() = 1;
        }
        for (const uint8_t n : {2, 3}) {
            EXPECT_EQ(WT_Polyline(2, ends, true).serialize(writer), WT_Result::Success);
            EXPECT_EQ(WT_Layer(writer, n, "Defined").serialize(writer), WT_Result::Success);
            EXPECT_EQ(WT_Color(n, 0, 0).serialize(writer), WT_Result::Success);
            EXPECT_EQ(WT_Line_Weight(n).serialize(writer), WT_Result::Success);
        }
        // Without this last polyline the stream would end in the attributes of 3 in both cases.
        // Drawing it makes the writer return to the wanted ones, if there are any.
        EXPECT_EQ(WT_Polyline(2, ends, true).serialize(writer), WT_Result::Success);
        Reader reader(writer.finish());
        EXPECT_EQ(reader.rendition().layer().layer_number(), wanted ? 1 : 3);
        EXPECT_EQ(reader.rendition().color().rgba().r, wanted ? 255 : 3);
        EXPECT_EQ(reader.rendition().line_weight().weight(), wanted ? 1 : 3);
    }
}

TEST(Layer, DefinedBeforeTheFirstDrawableLeavesTheWantedOne) {
    const WT_Logical_Point ends[] = {{0, 0}, {9, 9}};
    for (const bool is_put_back : {false, true}) {
        Writer writer(Binary);
        WT_Rendition& wanted = writer.wanted_rendition();
        // Setting another layer and then putting the old rendition back must not disturb the layer
        // that is wanted next.
        if (is_put_back) {
            const WT_Rendition before = wanted;
            wanted.layer() = WT_Layer(writer, 9, "Block");
            wanted = before;
        }
        wanted.layer() = WT_Layer(writer, 1, "Walls");
        // Layer 3 is the last one defined, so the polyline has to name layer 1 again although it
        // was written before.
        for (const int number : {1, 2, 3}) {
            EXPECT_EQ(WT_Layer(writer, number, "Walls").serialize(writer), WT_Result::Success);
        }
        EXPECT_EQ(WT_Polyline(2, ends, true).serialize(writer), WT_Result::Success);
        EXPECT_EQ(Reader(writer.finish()).rendition().layer().layer_number(), 1);
    }
}

TEST(Layer, TheListHoldsTheLatestDefinition) {
    // The last operand has no name; it selects layer 1 and must not clear the name "new".
    Reader reader(stream("(Layer 1 old)(Layer 2 other)(Layer 1 new)(Layer 1)"));
    EXPECT_EQ(reader.layer_list().layer_at_index(1)->layer_name(), "new");
    EXPECT_EQ(reader.layer_list().layer_at_index(3), nullptr);
}

}  // namespace
