// Views, viewports, links, object nodes and groups.

#include <gmock/gmock.h>

#include "dwf/duzizu/navigation/group.h"
#include "tests/w2d/streams.h"

using namespace w2d_test;
using testing::ElementsAre;

namespace {

constexpr WT_Logical_Box front{{0, 0}, {500, 500}};
constexpr WT_Logical_Point triangle[] = {{0, 0}, {9, 0}, {9, 9}};

// Views added here are only wanted. Each is defined in the stream when it is first used or when
// the list is serialized.
WT_Named_View_List& wanted_views(WT_File& file) {
    return file.wanted_rendition().drawing_info().edit<WT_Named_View_List>();
}

// The braces guarantee evaluation from left to right, so the opcodes appear in the order of the
// arguments. All of them are synced before the first result is checked.
void sync_all(WT_File& file, const auto&... attributes) {
    for (const WT_Result result : {attributes.sync(file)...}) EXPECT_EQ(result, WT_Result::Success);
}

// The addresses in each link opcode of the stream.
std::vector<std::string> addresses(const std::string& stream) {
    const Reader reader(stream, Byte_By_Byte);
    EXPECT_EQ(reader.result, WT_Result::End_Of_Drawing);
    std::vector<std::string> found;
    for (const WT_URL* url : reader.all<WT_URL>()) {
        // The entry is made before the items are looked at, so an opcode without any link keeps
        // its place as an empty string.
        std::string& text = found.emplace_back();
        for (const WT_URL_Item& item : url->url_list().items()) text += item.address().ascii();
    }
    return found;
}

// Corners given crosswise are sorted into minimum and maximum. With a transform the sorting must
// come last: the factor -2 takes x from 0 and 500 to 1 and -999, which swaps the two sides.
TEST(View, ItsBoxIsWrittenInOrderAndTransformed) {
    expect_round_trip(WT_View(front), ASCII, "\r\n(View 0,0 500,500)");
    EXPECT_EQ(written(WT_View(WT_Logical_Box{{1000, 0}, {0, 800}}), Binary), "(View 0,0 1000,800)");
    Writer writer(Binary);
    writer.options.apply_transform = true;
    writer.options.transform = WT_Transform({1, 2}, -2, 1);
    sync_all(writer, WT_View(front));
    EXPECT_EQ(writer.body(), "(View -999,2 1,502)");
}

// The twin has the same box as the current view, so using it writes neither a view nor a
// definition. Serializing the list first flushes the pending page view, then defines the twin, the
// only one still missing. An unknown name is reported and leaves no trace in the body.
TEST(View, ANameIsDefinedBeforeItsFirstUse) {
    Writer writer(Binary);
    wanted_views(writer).add_named_view({front, "front"});
    wanted_views(writer).add_named_view({front, "twin"});
    sync_all(writer, WT_View("front"), WT_View("twin"), WT_View(WT_Logical_Box{{1, 1}, {2, 2}}));
    writer.wanted_rendition().page_group().view = WT_View("front");
    writer.wanted_rendition().page_group().changed |= WT_Rendition_Page_Group::View_Bit;
    EXPECT_EQ(wanted_views(writer).serialize(writer), WT_Result::Success);
    EXPECT_EQ(WT_View("back").sync(writer), WT_Result::Named_View_Not_Found);
    EXPECT_EQ(writer.body(),
              "(NamedView 0,0 500,500 front)(View 'front')(View 1,1 2,2)(View 'front')"
              "(NamedView 0,0 500,500 twin)");
}

// Of two definitions with one name the first counts, so the box 1,1 2,2 is ignored. Names are
// case-sensitive and must be defined before use. Skipping a view needs no lookup, which is why an
// undefined name does no harm there.
TEST(View, ANameGivesTheBoxOfTheFirstViewOfThatName) {
    for (const std::string name : {"'front'", "\"4E2D\""}) {
        Reader reader(stream("(NamedView 0,0 500,500 " + name + ")(NamedView 1,1 2,2 " + name + ")(View " + name + ")"),
                      Byte_By_Byte);
        EXPECT_EQ(reader.rendition().page_group().view.box(), front);
    }
    EXPECT_EQ(outcome("(View 'front')"), WT_Result::Corrupt_Data);
    EXPECT_EQ(outcome("(NamedView 0,0 5,5 Front)(View 'front')"), WT_Result::Corrupt_Data);
    EXPECT_TRUE(can_be_skipped("(View 'front')"));
}

// Assigning an equal view does not count as a change, so the second "a" writes nothing.
TEST(NamedView, IsWrittenOnceUntilItChanges) {
    WT_Named_View view(front, "a");
    Writer writer(Binary);
    for (const char* name : {"a", "a", "b c"}) {
        view = WT_Named_View(front, name);
        EXPECT_EQ(view.serialize(writer), WT_Result::Success);
    }
    EXPECT_EQ(writer.body(), "(NamedView 0,0 500,500 a)(NamedView 0,0 500,500 'b c')");
}

// The move is added before the scale: (0+1)*10 = 10 and (0+2)*100 = 200 for one corner, (5+1)*10 =
// 60 and (5+2)*100 = 700 for the other. The rotation of 90 has no effect on the box.
TEST(NamedView, IsMovedAndThenScaledWhenRead) {
    Memory_File file(stream("(NamedView 0,0 5,5 a)(View 'a')"));
    file.options.apply_transform = true;
    file.options.transform = WT_Transform({1, 2}, 10, 100, 90);
    file.set_file_mode(WT_File::Read);
    ASSERT_EQ(file.open(), WT_Result::Success);
    while (file.read_and_dispatch_next() == WT_Result::Success) {
    }
    EXPECT_EQ(file.rendition().page_group().view.box(), (WT_Logical_Box{{10, 200}, {60, 700}}));
}

// Assigning a list to itself must leave it intact. The copy made afterwards puts B before A.
TEST(NamedView, AListIsCopiedBackwards) {
    WT_Named_View_List list;
    for (const char* name : {"A", "B"}) list.add_named_view({{}, name});
    const WT_Named_View_List& itself = list;
    list = itself;
    EXPECT_EQ(written(WT_Named_View_List(list), Binary), "(NamedView 0,0 0,0 B)(NamedView 0,0 0,0 A)");
}

// Version 42 introduces the Contour option, and 41 lists the points directly behind the name.
// Units need a contour in front of them and are refused without one. Unknown options and stray
// words are skipped.
TEST(Viewport, Forms) {
    WT_File file;
    WT_Viewport viewport(file, "a b", 3, triangle);
    expect_round_trip(WT_Viewport(), Binary, "(Viewport)");
    expect_round_trip(viewport, Binary, "(Viewport 'a b' \r\n   (Contour 1 3 0,0 9,0 9,9) )", 42);
    expect_round_trip(viewport, Binary, "(Viewport 'a b'\r\n     3 0,0 9,0 9,9)", 41);
    viewport.set_units({{}, "mm"});
    expect_round_trip(viewport, ASCII,
                      "\r\n(Viewport 'a b' \r\n   (Contour 1 3 0,0 9,0 9,9) \r\n     (Units mm \r\n     \t\t((1 0 0 0)"
                      "\r\n     \t\t(0 1 0 0)\r\n     \t\t(0 0 1 0)\r\n     \t\t(0 0 0 1))))");
    EXPECT_EQ(outcome("(Viewport a (Units mm ((1 0 0 0)(0 1 0 0)(0 0 1 0)(0 0 0 1))))"), WT_Result::Corrupt_Data);
    EXPECT_EQ(outcome("(Viewport a (Contour 1 1 0,0) (Newer (1 2)) word)"), WT_Result::End_Of_Drawing);
}

// Six viewports go in and five come out, because the repeated b is already current. The a has
// units but no contour to carry them, so b must still write mm. The c can rely on the reader
// knowing mm by then, d has none, and e has a label that differs from mm.
TEST(Viewport, UnitsAreWrittenWhenTheReaderDoesNotHaveThem) {
    const auto make = [](const char* name, bool with_contour, const char* label) {
        WT_File file;
        WT_Viewport viewport(file, "", 3, triangle);
        viewport.set_name(name);
        if (!with_contour) viewport.set(nullptr);
        if (label) viewport.set_units({{}, label});
        return viewport;
    };
    Writer writer(Binary);
    sync_all(writer, make("a", false, "mm"), make("b", true, "mm"), make("b", true, "mm"), make("c", true, "mm"),
             make("d", true, nullptr), make("e", true, ""));
    const Reader reader(writer.finish());
    std::vector<bool> with_units;
    for (const WT_Viewport* viewport : reader.all<WT_Viewport>()) with_units.push_back(viewport->has_units());
    EXPECT_THAT(with_units, ElementsAre(false, true, false, false, true));
}

// Indices are given out by the writer, whatever number the caller passes: 7 and 9 both end up as
// 1, since address and name decide. Likewise d asks for 0, which is taken, and gets 3. Later uses
// are the bare number, and a set of links that is already current writes nothing.
TEST(URL, ALinkIsDefinedOnceAndThenNumbered) {
    Writer writer(Binary);
    WT_URL both;
    both.add_url({-1, "a", "A"}, writer);
    both.add_url({7, "b", "B b"}, writer);
    sync_all(writer, both, both, WT_URL(9, "b", "B b"), WT_URL(-1, "c", ""), WT_URL(0, "d", "D"), WT_URL(), both);
    EXPECT_EQ(writer.body(), "(URL (0 a A) (1 b 'B b'))(URL 1)(URL (2 c ''))(URL (3 d D))(URL)(URL 0 1)");
    EXPECT_THAT(addresses(writer.finish()), ElementsAre("ab", "b", "c", "d", "", "ab"));

    // A new stream has a reader that knows no links, so b is defined again in full, though it
    // keeps its index 1.
    writer.set_file_mode(WT_File::Write);
    ASSERT_EQ(writer.open(), WT_Result::Success);
    sync_all(writer, WT_URL(0, "b", "B b"));
    EXPECT_EQ(writer.body(), "(URL (1 b 'B b'))");
}

// An index without a definition adds nothing. In the third opcode the new definition gives b, but
// the bare 3 still means the first one, a. In version 36 there are no indices, so 3 is itself an
// address.
TEST(URL, Reading) {
    EXPECT_THAT(addresses(stream("(URL 3)(URL (3 a A) 3 4)(URL (3 b B) 3)(URL 'c d')")),
                ElementsAre("", "aa", "ba", "c d"));
    EXPECT_THAT(addresses(stream("(URL 3)(URL)", 36)), ElementsAre("3", ""));
    for (const char* body : {"(URL (0 a b c))", "(URL <3>)", "(AttributeURL <3 )"}) {
        EXPECT_EQ(outcome(body), WT_Result::Corrupt_Data) << body;
    }
}

TEST(URL, OldStreamsHaveOnlyTheFirstAddress) {
    Writer writer(Binary, 36);
    WT_URL url(0, "a", "A");
    url.add_url({1, "b", "B"}, writer);
    sync_all(writer, url);
    EXPECT_EQ(writer.body(), "(URL a)");
}

// The -1 asks for a free index. The second link at index 1 is hidden by the first, so it cannot be
// referred to by that number and gets a new one, 3. A link that can be found keeps its own.
TEST(URL, ANewLinkNeverTakesAnIndexThatIsInUse) {
    WT_URL_List known;
    known.add_url({1, "a"});
    EXPECT_EQ(known.register_url({-1, "b"}), 2);
    known.add_url({1, "shadowed"});
    EXPECT_EQ(known.register_url({-1, "shadowed"}), 3);
    EXPECT_EQ(known.register_url({-1, "a"}), 1);
}

// The number in angle brackets is the class of the attribute, here the layer. Version 36 keeps the
// address only. Writing again what was read must reproduce the text, so nothing else is lost on
// the way.
TEST(AttributeURL, CarriesTheClassOfItsAttribute) {
    for (const auto& [version, text] : {std::pair(601, "(AttributeURL <28> (0 a b))"), {36, "(AttributeURL <28> a)"}}) {
        EXPECT_EQ(written(WT_Attribute_URL(WT_Layer(), 0, "a", "b"), Binary, version), text);
        Reader reader(stream(text, version), Byte_By_Byte);
        EXPECT_EQ(written(reader.rendition().attribute_url(), Binary, version), text);
    }
    EXPECT_EQ(written(WT_Attribute_URL(), Binary), "(AttributeURL)");
}

// Binary picks the form by the step from the previous node. 5 to 6 is the single byte 0E, and 6 to
// 5 is n with -1. 6 on to 32772 passes through 5, a step of 32767 that just fits. The step of
// -32768 down to 4 goes out as N with the full number, and so does the step from -1 to 0.
TEST(ObjectNode, IsNamedOnceAndThenGivenInTheShortestForm) {
    const std::pair<int32_t, const char*> nodes[] = {{5, "door"}, {6, ""},  {5, "door"}, {32772, ""},
                                                     {4, ""},     {-1, ""}, {0, ""},     {INT32_MIN, ""}};
    const std::string binary = bytes(
        "'(Node 5 door)' 0E 'n' FF FF 'n' FF 7F 'N' 04 00 00 00 'n' FB FF"
        "'N' 00 00 00 00 'N' 00 00 00 80");
    for (Form form : {ASCII, Binary}) {
        Writer writer(form);
        for (const auto& [number, name] : nodes) sync_all(writer, WT_Object_Node(writer, number, name));
        EXPECT_THAT(writer.body(),
                    testing::StartsWith(form == Binary ? binary : "\r\n(Node 5 door)\r\n(Node 6)\r\n(Node 5)"));

        Reader reader(writer.finish(), Byte_By_Byte);
        const auto read = reader.all<WT_Object_Node>();
        EXPECT_TRUE(std::ranges::equal(read, nodes, {}, &WT_Object_Node::number, [](auto node) { return node.first; }));
        WT_Object_Node door;
        // The stream gives the name only once, so the reader must have remembered it for number 5.
        door.set(reader, 5);
        EXPECT_EQ(door.name(), "door");
    }
    EXPECT_TRUE(can_be_skipped(binary));
    WT_File file;
    EXPECT_EQ(written(WT_Object_Node(file, 5, "door"), Binary, 599), "");
}

// Groups are written at version 55 and refused at 600, with nothing left in the body.
TEST(Group, HasAFormOnlyOutsidePackages) {
    expect_round_trip(WT_Group_Begin("a b"), ASCII, "\r\n(GroupBegin 'a b')", 55);
    expect_round_trip(WT_Group_End(), Binary, "(GroupEnd)", 55);
    Writer writer(Binary, 600);
    EXPECT_EQ(WT_Group_Begin("a").serialize(writer), WT_Result::Usage_Error);
    EXPECT_EQ(WT_Group_End().serialize(writer), WT_Result::Usage_Error);
    EXPECT_EQ(writer.body(), "");
}

// Reading a group selects a node by name or makes one. A new node gets the highest number so far
// plus one, so 2, 0 and 1 lead to 3, but never less than 0, as the -9 shows. A repeated B finds
// its old node 1 again, and GroupEnd selects a node without a name that is made only once.
TEST(Group, SelectsAnObjectNode) {
    const std::tuple<const char*, int32_t, const char*, size_t> cases[] = {
        {"(GroupBegin Walls)", 0, "Walls", 1},
        {"(GroupEnd)(GroupEnd)", 0, "", 1},
        {"(GroupEnd)(GroupBegin A)", 1, "A", 2},
        {"(Node 2 a)(Node 0 b)(Node 1 c)(GroupBegin A)", 3, "A", 4},
        {"(GroupBegin A)(GroupBegin B)(GroupBegin C)(GroupBegin B)", 1, "B", 3},
        {"(GroupBegin '')(GroupBegin '')", 1, "", 2},
        {"(Node -9 a)(GroupBegin A)", 0, "A", 2}};
    for (const auto& [body, number, name, count] : cases) {
        SCOPED_TRACE(body);
        Reader reader(stream(body, 55), Byte_By_Byte);
        EXPECT_EQ(reader.rendition().object_node().number(), number);
        EXPECT_EQ(reader.rendition().object_node().name(), name);
        EXPECT_EQ(reader.object_node_list().count(), count);
    }
}

}  // namespace
