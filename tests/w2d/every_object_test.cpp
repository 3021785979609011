// One stream with every kind of object, written, read and written again.

#include <set>

#include "tests/w2d/streams.h"

#define WT_INCLUDE_CLASSES
#include "dwf/duzizu/classes.def"

using namespace w2d_test;

namespace {

// Writes objects into a file, and leaves out those that its target version has no form for.
class Samples {
public:
    // Takes the version when it is made, so the file's target version must be set before.
    explicit Samples(WT_File& file) : file(file), version(file.options.target_version) {}

    // The object is added for from <= version < below: with 0 and 600, a stream of version 55 has
    // it and one of 600 does not.
    void add(const WT_Object& object, int from = 0, int below = INT_MAX) {
        if (version < from || version >= below) return;
        // An attribute goes the way that applications use, so that the writer knows what is in force.
        if (const auto* map = dynamic_cast<const WT_Color_Map*>(&object)) file.wanted_rendition().color_map() = *map;
        if (const auto* block = dynamic_cast<const WT_BlockRef*>(&object)) file.wanted_rendition().blockref() = *block;
        if (const auto* size = dynamic_cast<const WT_Marker_Size*>(&object))
            file.wanted_rendition().marker_size() = *size;
        if (const auto* scale = dynamic_cast<const WT_Macro_Scale*>(&object))
            file.wanted_rendition().macro_scale() = *scale;
        const auto* attribute = dynamic_cast<const WT_Attribute*>(&object);
        EXPECT_EQ(attribute ? attribute->sync(file) : object.serialize(file), WT_Result::Success)
            << "class " << object.class_id();
    }

    WT_File& file;
    const int version;
};

void add_attributes(Samples& samples) {
    const uint8_t triples[] = {1, 2, 3, 41, 125, 39};
    const int16_t dashes[] = {10, 5};
    const double hatch_dashes[] = {0.5, -2};
    const WT_Color_Map map(2, triples, samples.file);
    samples.add(map);
    // Needs the map in force, as it names a colour by its index there.
    samples.add(WT_Color(1, map));
    samples.add(WT_Color(9, 8, 7, 6));
    samples.add(WT_Background(WT_Color(1, 2, 3)), 0, w2d::first_package_version);
    samples.add(WT_Contrast_Color(4, 5, 6));
    samples.add(WT_Layer(samples.file, 300, u"D\u00E4cher"));

    samples.add(WT_Font("Old Face", true, false, true, 161, 1, 32, 250, 1, 2, 3, 4, 5));
    samples.add(WT_Font_Extension("Old Face", "OldFace-Bold"));
    samples.add(WT_Text_HAlign(WT_Text_HAlign::Right));
    samples.add(WT_Text_VAlign(WT_Text_VAlign::Capline));
    samples.add(WT_Text_Background(WT_Text_Background::Solid, 3));
    samples.add(WT_Code_Page(932));
    WT_Trusted_Font_List fonts;
    fonts.add({0, "Old Face"});
    samples.add(fonts);

    WT_Line_Style style;
    style.line_join().set(WT_Line_Join::Round);
    style.pattern_scale().set(2.5);
    samples.add(style);
    samples.add(WT_Line_Weight(12));
    samples.add(WT_Line_Pattern(4));
    samples.add(WT_Dash_Pattern(100, 2, dashes));
    samples.add(WT_Pen_Pattern(3, 40, true, &map, false));
    samples.add(WT_PenPat_Options(false, true, false, true));

    WT_Fill_Pattern fill(WT_Fill_Pattern::Slant_Left);
    fill.set_scale(2);
    samples.add(fill);
    WT_User_Fill_Pattern user_fill(1, 2, 125, sizeof triples, triples);
    user_fill.set_scale(1.5);
    samples.add(user_fill);
    WT_User_Hatch_Pattern hatch(2, 8, 8);
    hatch.add_pattern(WT_User_Hatch_Pattern::Hatch_Pattern::Construct(1, -1, 45, 0.125, 0.25, 2, hatch_dashes));
    samples.add(hatch);
    samples.add(WT_Delineate(true), w2d::first_macro_version);
    samples.add(WT_Fill(true));
    samples.add(WT_Fill(false));

    samples.add(WT_Visibility(false));
    // On again last, as this value stays in force for what add_drawables() adds later.
    samples.add(WT_Visibility(true));
    samples.add(WT_Merge_Control(WT_Merge_Control::Merge));
    samples.add(WT_Projection(WT_Projection::Chop));
}

// Adds texts and numbers that are awkward to quote or print: a space, an apostrophe, brackets, a
// backslash, characters beyond ASCII, an empty text and a negative time.
void add_information(Samples& samples) {
    samples.add(WT_Author("a b"));
    samples.add(WT_Comments(u"\u4E2D"));
    samples.add(WT_Copyright("it's"));
    samples.add(WT_Creator("c"));
    samples.add(WT_Description("(d)"));
    samples.add(WT_Keywords("k"));
    samples.add(WT_Source_Filename("c:\\f"));
    samples.add(WT_Subject("s"));
    samples.add(WT_Title("t"));
    samples.add(WT_Creation_Time(1, "1 May"));
    samples.add(WT_Modification_Time(2, "b"));
    samples.add(WT_Source_Creation_Time(-3, ""));
    samples.add(WT_Source_Modification_Time(4, "d"));
    samples.add(WT_FileTime(5, 6));

    const WT_Logical_Point corners[] = {{0, 0}, {9, 0}, {9, 9}, {0, 9}};
    const WT_Units units(WT_Matrix({2, 0, 0, 0, 0, -2, 0, 0, 0, 0, 1, 0, 0.5, 7, 0, 1}), "mm");
    samples.add(units);
    samples.add(WT_Plot_Info());
    samples.add(WT_Plot_Optimized(true));
    samples.add(WT_Inked_Area(corners), 0, 600);
    samples.add(WT_Named_View({{1, 2}, {3, 4}}, "front"));
    samples.add(WT_View(WT_Logical_Box{{0, 0}, {9, 9}}));

    // Through the wanted rendition, or the drawables that follow would switch them off again.
    WT_Rendition& wanted = samples.file.wanted_rendition();
    wanted.viewport() = WT_Viewport(samples.file, "v", 4, corners);
    wanted.viewport().set_units(units);
    samples.add(wanted.viewport());
    // The third address repeats the first, so the stream also holds a return to a link already
    // given.
    for (const char* address : {"a", "b", "a"}) samples.add(wanted.url() = WT_URL(0, address, "name"));
    samples.add(WT_Attribute_URL(WT_Layer(), 0, "b", "name"));
    // The assignment runs before add() looks at the version, so below 600 the wanted node is set
    // even though no sample is added.
    for (int number : {1, 2, 1}) samples.add(wanted.object_node() = WT_Object_Node(samples.file, number, "node"), 600);
    samples.add(WT_Group_Begin("g"), 0, 600);
    samples.add(WT_Group_End(), 0, 600);
}

void add_blocks(Samples& samples) {
    // Both closing characters and a zero, inside data whose length is given: a reader that
    // searched for the end would stop too early.
    const uint8_t data[] = {'}', ')', 0};
    samples.add(WT_BlockRef(WT_BlockRef::Overlay_Hdr), 0, 600);
    WT_Guid_List guids;
    // The guid goes into the list here, before the list itself and the signature made with it are
    // added.
    samples.add(guids.add({1, 2, 3, {4}}));
    samples.add(guids);
    samples.add(WT_SignData(guids, 3, data, true), 0, 600);
    samples.add(WT_UserData("u", 3, data, true));
    samples.add(WT_Block_Meaning(WT_Block_Meaning::Seal));
    samples.add(WT_Encryption());
    samples.add(WT_Orientation());
    samples.add(WT_Alignment());
    samples.add(WT_Password({'p', '\''}));
    samples.add(WT_Embedded_Font(1, 2, 3, 3, data, 2, data, 1, data, true));
    WT_Embed embed;
    embed.set_whole_mime_type("text/plain", samples.file);
    samples.add(embed);
}

void add_drawables(Samples& samples) {
    // The first four are the corners of a rectangle far from the origin. The fifth lies near it
    // with a negative x, which makes for a long step back.
    const WT_Logical_Point points[] = {{90'000, 41}, {90'125, 41}, {90'125, 80}, {90'000, 80}, {-5, 7}};
    const WT_Color_RGBA colors[] = {{1, 2, 3}, {'}', ')', '\''}, {7, 8, 9}};
    // Adds up to the 5 points given to the contour set below.
    const int32_t counts[] = {3, 2};
    const uint16_t scored[] = {0, 300};
    const uint8_t pixels[] = {1, 0, '}', ')'};
    const WT_Color_Map map(2, colors, samples.file);

    samples.add(WT_Polyline(2, points, false));
    samples.add(WT_Polygon(5, points, false));
    // Added only where binary data is allowed, so here the option decides and not the version.
    if (samples.file.options.allow_binary_data) samples.add(WT_Origin({7, -7}));
    samples.add(WT_Polytriangle(4, points, false));
    samples.add(WT_Contour_Set(samples.file, 2, counts, 5, points, false));
    samples.add(WT_Filled_Ellipse(points[0], 20, 10, 100, 200, 300));
    samples.add(WT_Gouraud_Polytriangle(3, points, colors, false), w2d::first_package_version);
    samples.add(WT_Gouraud_Polyline(2, points, colors, false));
    samples.add(WT_Outline_Ellipse(points[1], 5, 5));
    samples.add(WT_Text(points[2], u"\u4E2D"));
    samples.add(WT_Text(points[3], "a (b)", points, 2, scored, 1, scored));
    samples.add(WT_Image(2, 2, WT_Image::Mapped, 1, &map, 4, pixels, &points[0], &points[2], false));
    samples.add(
        WT_PNG_Group4_Image(1, 1, WT_PNG_Group4_Image::PNG, 2, nullptr, 4, pixels, &points[0], &points[2], false));

    // Marker kinds and macro kinds exclude each other: below first_macro_version the markers are
    // added and the function ends, and from there on the macro kinds follow instead.
    if (samples.version < w2d::first_macro_version) {
        samples.add(WT_Marker_Size(9));
        samples.add(WT_Marker_Symbol(2));
        samples.add(WT_Polymarker(3, points, false));
        return;
    }
    WT_Macro_Definition macro(3, 1000);
    macro.add(new WT_Polygon(3, points, false));
    macro.add(new WT_Polyline(3, points, false));
    // Macro 3 has to be defined before WT_Macro_Index selects it and WT_Macro_Draw uses it.
    samples.add(macro);
    samples.add(WT_Macro_Scale(250));
    samples.add(WT_Macro_Index(3));
    samples.add(WT_Macro_Draw(2, points, false));
    WT_Overpost overpost(WT_Overpost::First_Fit, true, false);
    overpost.add(new WT_Text(points[4], "label"));
    samples.add(overpost);
}

void add_unknown(Samples& samples) {
    // The quoted bracket must not close the object: counting brackets without regard for quotes
    // would end it after 11 characters instead of 17.
    const std::string_view text = "(Newer 1 ')' (a))";
    WT_Unknown unknown;
    unknown.set(text.size(), reinterpret_cast<const uint8_t*>(text.data()));
    samples.add(unknown);
}

// The functions share one Samples and run in this order, so each starts from the state that the
// ones before it left in the writer, and the attributes are set before the drawables.
std::string every_object(Form form, int version, bool compressed = false) {
    Writer writer(form, version);
    writer.options.allow_data_compression = compressed;
    Samples samples(writer);
    for (auto add : {add_attributes, add_information, add_blocks, add_drawables, add_unknown}) add(samples);
    return writer.finish();
}

// Reads and copies in one pass. Only form and version are given to the writer, so a compressed
// source is expected to come out just as a plain one does.
std::string rewritten(const std::string& stream, Form form, int version) {
    Writer writer(form, version);
    EXPECT_EQ(Plain_Source(stream).copy_into(writer), WT_Result::End_Of_Drawing);
    return writer.finish();
}

// Returns void because ASSERT needs that; a failed one leaves only this function, and the calling
// test goes on. Attributes are compared by value, other objects by their class alone.
void expect_equal_objects(const Reader& a, const Reader& b) {
    ASSERT_EQ(a.result, WT_Result::End_Of_Drawing);
    ASSERT_EQ(b.result, WT_Result::End_Of_Drawing);
    ASSERT_EQ(a.objects.size(), b.objects.size());
    for (size_t i = 0; i < a.objects.size(); ++i) {
        ASSERT_EQ(a.objects[i]->class_id(), b.objects[i]->class_id());
        // These are equal only to their own copies.
        const WT_Object::WT_ID id = a.objects[i]->class_id();
        if (id == WT_Object::User_Hatch_Pattern_ID || id == WT_Object::Attribute_URL_ID) continue;
        if (const auto* attribute = dynamic_cast<const WT_Attribute*>(a.objects[i].get())) {
            EXPECT_TRUE(*attribute == static_cast<const WT_Attribute&>(*b.objects[i])) << attribute->class_id();
        }
    }
}

constexpr int versions[] = {31, 32, 36, 37, 38, 40, 42, 55, 600, 601};

class EveryObject : public testing::TestWithParam<std::tuple<Form, int>> {};
INSTANTIATE_TEST_SUITE_P(, EveryObject, testing::Combine(testing::Values(ASCII, Binary), testing::ValuesIn(versions)));

TEST_P(EveryObject, IsWrittenAgainAsItWasRead) {
    const auto [form, version] = GetParam();
    const std::string first = every_object(form, version);
    const std::string second = rewritten(first, form, version);
    // A stream copied in its own form and version must come back byte for byte. This also covers
    // the drawables, which expect_equal_objects() compares only by class.
    EXPECT_EQ(second, first);
    // The second stream is read with its bytes arriving singly, so the reader also has to resume
    // in the middle of objects.
    expect_equal_objects(Reader(first), Reader(second, Byte_By_Byte));
    EXPECT_EQ(rewritten(every_object(form, version, true), form, version), first);
}

TEST(EveryObjectStream, LeavesNoClassOut) {
    std::set<int> seen{WT_Object::Named_View_List_ID};  // has no opcode
    // Some samples exist only in some versions or in one form, so what is seen is gathered over
    // all combinations.
    for (int version : versions) {
        for (Form form : {ASCII, Binary}) {
            for (const auto& object : Reader(every_object(form, version, true)).objects)
                seen.insert(object->class_id());
        }
    }
// The list of classes expands to one check for each class, so a class added there fails here until
// the samples include it.
#define WT_CLASS(Name, field, id, kind) EXPECT_TRUE(seen.contains(id)) << #Name;
#include "dwf/duzizu/classes.def"
}

class EveryObjectDamaged : public testing::TestWithParam<std::tuple<Form, int>> {};
INSTANTIATE_TEST_SUITE_P(, EveryObjectDamaged,
                         testing::Combine(testing::Values(ASCII, Binary), testing::Values(55, 601)));

TEST_P(EveryObjectDamaged, NoPrefixPassesForAWholeStream) {
    const std::string whole =
        std::apply([](Form form, int version) { return every_object(form, version); }, GetParam());
    // A size equal to the last bracket's position cuts off just that bracket; one more would keep
    // it, and the drawing would be whole.
    for (size_t size = 0; size <= whole.rfind(')'); ++size) {
        EXPECT_EQ(Plain_Source(whole.substr(0, size)).read_all(), WT_Result::End_Of_Stream) << size;
    }
}

// The sanitizers and the time limit judge most of this.
TEST_P(EveryObjectDamaged, EveryChangedByteGetsAResult) {
    const std::string whole =
        std::apply([](Form form, int version) { return every_object(form, version); }, GetParam());
    for (size_t at = 0; at < whole.size(); ++at) {
        // A fresh copy each time, so that only one byte is changed and damage does not add up.
        std::string changed = whole;
        // Nine choices from eight written characters, as index 8 is the literal's closing zero. At
        // 4 and 13 a ')' is put in, at 8 and 17 a zero.
        changed[at] = "\xFF\x7F(9)-{\x80"[at % 9];
        // Other failures, and success too, are accepted. A damaged length or count must not drive
        // the reader to ask for memory that it cannot get.
        EXPECT_NE(Plain_Source(changed).read_all(), WT_Result::Out_Of_Memory) << at;
    }
}

}  // namespace
