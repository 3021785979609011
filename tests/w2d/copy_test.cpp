// What is written is what is read, for each version, and a copy shows the same, on both roads.

#include <random>
#include <sstream>

#include "dwf/duzizu/drawables/needs.h"
#include "tests/support/scratch.h"
#include "tests/w2d/streams.h"

#define WT_INCLUDE_CLASSES
#include "dwf/duzizu/classes.def"

using namespace w2d_test;
using namespace testing_support;

namespace {

// A line for each drawable: its geometry and the attributes that it depends on.
using Picture = std::vector<std::string>;

// The unary plus prints the byte-sized channels as numbers, not as characters. Alpha is left out,
// so pictures do not tell colours apart by it.
std::ostream& operator<<(std::ostream& out, WT_Color_RGBA c) { return out << +c.r << ',' << +c.g << ',' << +c.b; }
std::ostream& operator<<(std::ostream& out, const WT_Counted_String& text) {
    return out << (text.empty() ? "" : text.ascii());
}
std::ostream& operator<<(std::ostream& out, std::span<const WT_Logical_Point> points) {
    for (const auto [x, y] : points) out << ' ' << x << ',' << y;
    return out;
}

// Returns the attributes that the drawable depends on.
uint32_t describe_geometry(std::ostream& out, const WT_Object& drawable) {
    // Points held by a WT_Point_Set_Data are printed first, whichever kind is found after that. A
    // drawable that matches none of the later casts counts as a polygon or a polyline.
    out << "class " << drawable.class_id();
    if (const auto* list = dynamic_cast<const WT_Point_Set_Data*>(&drawable)) out << list->points();
    if (const auto* shaded = dynamic_cast<const WT_Gouraud_Polyline*>(&drawable)) {
        out << " from " << shaded->colors()[0];
        return w2d::needs::gouraud_polyline;
    }
    if (const auto* set = dynamic_cast<const WT_Contour_Set*>(&drawable))
        return out << set->points(), w2d::needs::contour_set;
    if (const auto* text = dynamic_cast<const WT_Text*>(&drawable)) {
        out << std::span(&text->position(), 1) << ' ' << text->string();
        return w2d::needs::text;
    }
    if (const auto* arc = dynamic_cast<const WT_Ellipse*>(&drawable)) {
        out << ' ' << arc->centre().x << ' ' << arc->minor();
        // An end of 65536 becomes 0 in 16 bits, so 0 to 65536 and 16384 to 16384 both count as the
        // full ellipse and print no angles.
        if (arc->start() != uint16_t(arc->end())) out << ' ' << arc->start() << '-' << uint16_t(arc->end());
        return w2d::needs::outline_ellipse;
    }
    return drawable.class_id() == WT_Object::Polygon_ID ? w2d::needs::polygon : w2d::needs::polyline;
}

std::string describe(const WT_Object& drawable, const WT_Rendition& r, const WT_Counted_String& layer, bool with_node) {
    using R = WT_Rendition;
    std::ostringstream out;
    // The geometry decides which of the attributes below are printed. One that the drawable does
    // not depend on may differ between source and copy without making the pictures unequal.
    const uint32_t needs = describe_geometry(out, drawable);
    out << " layer " << r.layer().layer_number() << layer << " visible " << r.visibility().visible();
    for (const WT_URL_Item& link : r.url().url_list().items()) out << " link " << link.address();
    if (r.viewport().contour()) out << " clip" << r.viewport().contour()->points();
    if (with_node) out << " node " << r.object_node().number();
    if (drawable.class_id() == WT_Object::Contour_Set_ID) out << " fill " << r.fill().fill();
    if (needs & R::Delineate_Bit) out << " delineate " << r.delineate().delineate();
    if (needs & R::Color_Bit) out << " colour " << r.color().rgba();
    if (needs & R::Line_Weight_Bit) out << " weight " << r.line_weight().weight();
    if (needs & R::Line_Style_Bit) out << " join " << int(r.line_style().line_join().value());
    if (needs & R::Line_Pattern_Bit) out << " dash " << r.line_pattern().pattern_id() << r.dash_pattern().pattern_id();
    if (needs & R::Fill_Pattern_Bit) out << " pattern " << r.fill_pattern().pattern_id();
    if (const WT_Font& font = r.font(); needs & R::Font_Bit) {
        out << " font " << font.font_name().value() << ' ' << font.height().value() << ' ' << font.rotation().value()
            << ' ' << +font.pitch().value() << ' ' << +font.style().value().bits();
    }
    return out.str();
}

// Lists the geometry of the drawables and the node numbers in a macro. Its other attributes are
// not compared, so the needs that describe_geometry() returns go unused.
std::string describe(const WT_Macro_Definition& macro) {
    std::ostringstream out;
    for (size_t i = 0; i < macro.count(); ++i) {
        if (dynamic_cast<const WT_Drawable*>(&macro[i])) describe_geometry(out, macro[i]);
        if (const auto* node = dynamic_cast<const WT_Object_Node*>(&macro[i])) out << " node " << node->number();
    }
    return "macro " + out.str();
}

// Reads a stream to its end and returns a line for each drawable that reaches one of the six
// callbacks and for each macro definition, in the order of the stream.
Picture picture_of(const std::string& stream, bool with_nodes = false) {
    Plain_Source source(stream);
    WT_File& file = source.file;
    // Holds the picture and the node switch behind file.context, because the callback below
    // captures nothing and can reach them only through the file.
    std::pair<Picture, bool> seen{{}, with_nodes};
    file.context = &seen;
    const auto draw = [](auto& drawable, WT_File& from) {
        auto& [picture, nodes] = *static_cast<decltype(seen)*>(from.context);
        // Looks the layer up at the time of drawing, as a name may be given or changed later in
        // the stream. A number that is not listed gives an empty name.
        const WT_Layer* layer = from.layer_list().layer_at_index(from.rendition().layer().layer_number());
        picture.push_back(describe(drawable, from.rendition(), layer ? layer->layer_name() : "", nodes));
        return WT_Result();
    };
    std::apply([&](auto&... actions) { ((actions = draw), ...); },
               std::tie(file.polyline_callback, file.polygon_callback, file.contour_set_callback, file.text_callback,
                        file.outline_ellipse_callback, file.gouraud_polyline_callback));
    WT_Result result;
    while ((result = file.read_and_dispatch_next()) == WT_Result::Success) {
        if (auto* macro = dynamic_cast<WT_Macro_Definition*>(file.current_object()))
            seen.first.push_back(describe(*macro));
    }
    // Without this, a stream that broke off would yield a short picture that looks like a valid
    // one.
    EXPECT_EQ(result, WT_Result::End_Of_Drawing);
    return seen.first;
}

// Writes a random drawing as an application does, and keeps its own account of what that should show.
class Artist {
public:
    // `version` is the oldest that the drawing has to fit.
    Artist(std::mt19937& random, WT_File& file, int version)
        : m_random(random), m_file(file), m_version(version), m_state(file.wanted_rendition()) {
        // The whole drawing is made here, so picture is complete once the constructor returns,
        // even from a temporary Artist. The generator is the caller's and moves on with each step.
        for (int i = 0; i < 40; ++i) step(nullptr, 0);
    }

    Picture picture;

private:
    int below(int bound) { return m_random() % bound; }
    WT_Counted_String name(int number) { return std::string_view("n" + std::to_string(number)); }

    // At the top through the wanted rendition, in a list as an object.
    template <class Attribute>
    void set(WT_Object_Stream* list, Attribute& (WT_Rendition::*member)(), const Attribute& value) {
        (m_state.*member)() = value;
        // m_state follows in both cases, as the picture is made from it. A list owns the object it
        // is given, hence the new copy.
        list ? void(list->add(new Attribute(value))) : void((m_file.wanted_rendition().*member)() = value);
    }

    void set_fill(WT_Object_Stream* list, bool fill) {
        set(list, &WT_Rendition::fill, WT_Fill(fill));
        // A fill ends delineation. At the top the writer has to be told so; in a list only the
        // fill object goes out, and the reader must come to the same state from that.
        m_state.delineate() = false;
        if (!list) m_file.wanted_rendition().delineate() = false;
    }

    void set_attribute(WT_Object_Stream* list) {
        using R = WT_Rendition;
        // n runs from 1 to 4, and names and node numbers are derived from it, so a layer or node
        // number keeps one name through the whole drawing.
        const int n = 1 + below(4);
        const int16_t dashes[] = {int16_t(n), 2};
        const WT_Logical_Point corners[] = {{0, 0}, {n, 0}, {n, n}};
        const WT_Color_RGBA colors[] = {{200, uint8_t(n), 0}, {0, 0, uint8_t(n)}};
        WT_Line_Style style;
        style.line_join().set(WT_Line_Join(n - 1));
        WT_Font font;
        switch (below(15)) {
            case 0: return set(list, &R::color, WT_Color(255, uint8_t(n), 0));
            case 1: return set(list, &R::color, WT_Color(n % 2, m_state.color_map()));
            case 2:
                if (list) return;
                set(list, &R::color_map, WT_Color_Map(2, colors, m_file));
                // Chosen anew, so that no drawable of the Artist depends on what an index into the
                // old map means in the new one.
                return set(list, &R::color, WT_Color(n % 2, m_state.color_map()));
            case 3: return set(list, &R::visibility, WT_Visibility(n > 1));
            case 4: return set(list, &R::line_weight, WT_Line_Weight(n));
            case 5: return set(list, &R::line_style, style);
            case 6: return set(list, &R::layer, WT_Layer(m_file, n, name(n)));
            case 7: return set(list, &R::url, n == 1 ? WT_URL() : WT_URL(0, name(n), ""));
            case 8: return set(list, &R::object_node, WT_Object_Node(m_file, 100 + n, n > 2 ? name(n) : ""));
            case 9: return set(list, &R::fill_pattern, WT_Fill_Pattern(n));
            case 10: return set(list, &R::viewport, n == 1 ? WT_Viewport() : WT_Viewport(m_file, "v", 3, corners));
            case 11:
                set(list, &R::line_pattern, WT_Line_Pattern(n));
                return set(list, &R::dash_pattern, below(2) ? WT_Dash_Pattern(n, 2, dashes) : WT_Dash_Pattern());
            case 12:
                if (m_version < w2d::first_macro_version) return;
                // Comes first: set_fill() clears delineation, so the other way round it would be
                // off again.
                set_fill(list, false);
                return set(list, &R::delineate, WT_Delineate(true));
            case 13: font.height().set(1020 + 2 * n); return set(list, &R::font, font);
            default:
                return set(list, &R::font,
                           WT_Font(name(n), n > 2, false, n > 1, 0, n % 3, 0, 1024, n, 1024, 1024, 0, 0));
        }
    }

    std::unique_ptr<WT_Object> make_drawable(WT_Object_Stream* list) {
        // No two share a point, so none are merged.
        const int x = ++m_drawn * 10 + below(2) * 100'000;
        // x steps by 10 and the points reach only to x + 2, so the third drawable has 30 to 32 or
        // 100'030 to 100'032. The larger values do not fit into 16 bits.
        const WT_Logical_Point points[] = {{x, 1}, {x + 1, 5}, {x + 2, 3}};
        const WT_Color_RGBA colors[] = {{255, 9, 0}, {1, 2, 3}};
        const uint16_t start = below(4) * 16'384, end = below(4) * 16'384;
        switch (below(6)) {
            case 0: return std::make_unique<WT_Polyline>(2 + below(2), points, true);
            // The fill is settled before the drawable is made, so it precedes it in a list and is
            // already in m_state when step() describes the drawable.
            case 1: return set_fill(list, true), std::make_unique<WT_Polygon>(3, points, true);
            case 2: return set_fill(list, below(2)), std::make_unique<WT_Contour_Set>(m_file, 3, points);
            case 3: return std::make_unique<WT_Outline_Ellipse>(points[0], 9, 8 + below(2), start, end);
            case 4: return std::make_unique<WT_Gouraud_Polyline>(2, points, colors, true);
            default: return std::make_unique<WT_Text>(points[0], name(x));
        }
    }

    std::unique_ptr<WT_Object> make_list(bool macro, int depth) {
        std::unique_ptr<WT_Object_Stream> list;
        macro ? list.reset(new WT_Macro_Definition) : list.reset(new WT_Overpost);
        // What is set in a list ends with it, so the state is put back once the list is filled.
        const WT_Rendition outside = m_state;
        const size_t shown = picture.size();
        // The contents of a macro get the greatest depth at once, so no list can stand in a macro.
        // Overposts do nest: from depth 0 to 1, and then deepest stops them. With a count of 0 the
        // list stays empty.
        for (int i = below(8); i > 0; --i) step(list.get(), macro ? deepest : depth + 1);
        m_state = outside;
        // Defining a macro draws nothing, so the lines that its contents added are dropped; those
        // of an overpost stay.
        if (macro) picture.resize(shown);
        // A macro inside an overpost gets no line, as picture_of() looks for macros only among the
        // objects at the top.
        if (macro && depth == 0) picture.push_back(describe(static_cast<WT_Macro_Definition&>(*list)));
        return list;
    }

    void step(WT_Object_Stream* list, int depth) {
        // Of 12 choices, 0 to 5 set an attribute, 6 starts a list, 7 writes an unknown object and
        // the rest draw. A 6 that the version or the depth forbids becomes a drawable too.
        const int choice = below(12);
        if (choice < 6) return set_attribute(list);
        std::unique_ptr<WT_Object> object;
        if (choice == 6 && m_version >= w2d::first_macro_version && depth < deepest) {
            object = make_list(below(2), depth);
        } else if (choice == 7) {
            auto foreign = std::make_unique<WT_Unknown>();
            foreign->set(7, reinterpret_cast<const uint8_t*>("(New 1)"));
            object = std::move(foreign);
        } else {
            object = make_drawable(list);
            // Must come after make_drawable(), which may change the fill, and before release(),
            // which leaves object empty.
            picture.push_back(describe(*object, m_state, m_state.layer().layer_name(), m_version >= 600));
        }
        EXPECT_EQ(list ? list->add(object.release()) : object->serialize(m_file), WT_Result::Success);
    }

    static constexpr int deepest = 2;
    std::mt19937& m_random;
    WT_File& m_file;
    const int m_version;
    WT_Rendition m_state;
    int m_drawn = 0;
};

class Copy : public testing::Test {
protected:
    // By each road that the target version has.
    std::vector<std::string> copies(const std::string& stream, Form form, int version, bool compressed = false) {
        // The first stream returned is the stepwise copy, the one that a test gets with [0]. A
        // second follows only from first_directory_version on, made by copy_objects_from() out of
        // a file on disk.
        Writer stepwise(form, version), whole(form, version);
        stepwise.options.allow_data_compression = whole.options.allow_data_compression = compressed;
        EXPECT_EQ(Plain_Source(stream).copy_into(stepwise), WT_Result::End_Of_Drawing);
        if (version < w2d::first_directory_version) return {stepwise.finish()};
        WT_File source;
        source.set_filename(writeFile(m_scratch / "source.w2d", stream).c_str());
        EXPECT_EQ(whole.copy_objects_from(source), WT_Result::Success);
        return {stepwise.finish(), whole.finish()};
    }

private:
    Scratch m_scratch;
};

TEST_F(Copy, RandomDrawingsAreShownAsTheyWereMeantInAnyTwoVersions) {
    constexpr int versions[] = {20, 23, 24, 30, 31, 32, 33, 36, 37, 38, 41, 42, 55, 600, 601};
    for (unsigned seed = 0; seed < 400 && !HasFailure(); ++seed) {
        std::mt19937 random(seed);
        // Odd seeds copy from 601 to 601, where the Artist leaves nothing out for an older
        // version; even seeds pick both versions from the list.
        const auto any_version = [&] { return seed % 2 ? 601 : versions[random() % std::size(versions)]; };
        const int from = any_version(), to = any_version(), oldest = std::min(from, to);
        SCOPED_TRACE(testing::Message() << "seed " << seed << ", " << from << " to " << to);

        Writer writer(Form(random() % 2), from);
        writer.options.allow_data_compression = random() % 2;
        const Picture meant = Artist(random, writer, oldest).picture;
        const std::string stream = writer.finish();
        ASSERT_EQ(picture_of(stream, oldest >= 600), meant);
        // seed / 2 changes the form after every two seeds, so the odd seeds, 1 and 3 for instance,
        // get both forms.
        for (const std::string& copy : copies(stream, Form(seed / 2 % 2), to, random() % 2)) {
            ASSERT_EQ(picture_of(copy, oldest >= 600), meant);
        }
    }
}

TEST_F(Copy, ShowsWhatOnlyOtherWritersSay) {
    // Here the source's own picture is the measure. In the stream with layer 2, its first line is
    // drawn while the layer has no name, and a copy must not give it "late" too early.
    const std::string streams[] = {
        stream("C 1 L 0,0 1,1 (ColorMap 2 1,2,3,255 4,5,6,255) L 2,2 3,3 C 1 L 4,4 5,5", 36),
        stream("(Text 0,0 plain)(Font (Name Own))(Text 0,0 own)", 55),
        stream(bytes("18 0040 2C010000 05000000 06000000 01 6100 '(Text 0,0 b)'"), 30),
        stream("(Text 5,5 Plan (Underscore (2 0,1))) L 0,0 1,1", 55),
        stream("F L 0,0 1,1 (Contour 1 3 0,0 1,0 1,1)", 55),
        stream("(Layer 1 old) L 0,0 1,1 (Layer 1 new) L 2,2 3,3 (Layer 2) L 4,4 5,5 (Layer 2 late) L 6,6 7,7", 55),
        stream("F (Macro 1 1 (L 0,0 1,1)) (Contour 1 3 0,0 1,0 1,1)"),
        stream("F (Overpost All True True (L 0,0 1,1 (Contour 1 3 0,0 1,0 1,1) (Color 0,0,255,255))) P 1 0,0"),
        stream("(Delineate) (Macro 1 1 (F P 1 0,0)) P 1 0,0 (Delineate) (Macro 1 1 (P 1 0,0)) P 1 2,2"),
        stream("(Macro 1 1 ((LineWeight 1) (Overpost All True True ((LineWeight 2) (Layer 1 a))))) L 0,0 1,1"),
    };
    for (const std::string& source : streams) {
        for (int version : {30, 36, 55, 601}) {
            // What a 601 stream holds need not have a form in an older version, so streams with
            // this moniker go to 601 alone.
            if (version < 601 && source.starts_with("(W2D")) continue;
            for (Form form : {ASCII, Binary}) {
                for (const std::string& copy : copies(source, form, version)) {
                    EXPECT_EQ(picture_of(copy), picture_of(source)) << source << " to " << version;
                }
            }
        }
    }
}

TEST_F(Copy, KeepsTheNamesOfSourcesThatUseTheSameNumbers) {
    Writer target(Binary);
    // Both sources call their layer and node 1. The second returns to them by number alone, which
    // must find b and not the a that the target already had.
    for (const char* body : {"(Layer 1 a)(Node 1 a)", "(Layer 1 b)(Node 1 b)(Layer 1)(Node 1)"}) {
        EXPECT_EQ(Plain_Source(stream(body)).copy_into(target), WT_Result::End_Of_Drawing);
    }
    Reader reader(target.finish());
    EXPECT_EQ(reader.layer_list().layer_at_index(1)->layer_name(), "b");
    EXPECT_EQ(reader.object_node_list().object_node_at_index(1)->name(), "b");
}

TEST_F(Copy, KeepsTheBackgroundWhereAColourMapWouldSetIt) {
    const auto background = [](const std::string& s) {
        return Reader(s).rendition().page_group().background.color().rgba();
    };
    const std::string map = "(ColorMap 1 9,9,9,255)";
    // In version 24 the map's colour becomes the background, and a copy to 55 has to keep that.
    // The other way, the map written for 24 must not override 1,2,3.
    EXPECT_EQ(background(copies(stream(map, 24), ASCII, 55)[0]), WT_Color_RGBA(9, 9, 9));
    EXPECT_EQ(background(copies(stream("(Background 1,2,3,255)" + map, 55), ASCII, 24)[0]), WT_Color_RGBA(1, 2, 3));
}

TEST_F(Copy, OwesNothingToTheSourcesActionsNorToWhatTheTargetHadWritten) {
    const std::string source = stream("L 5,5 6,6 (LineWeight 3) L 7,7 8,8");
    const WT_Logical_Point line[] = {{0, 0}, {1, 1}};
    Writer target(Binary);
    target.wanted_rendition().line_style().line_join().set(WT_Line_Join::Round);
    WT_Polyline(2, line, false).serialize(target);
    Plain_Source deaf(source);
    // An action that does nothing with the weight; the second line of the copy must still get its
    // weight of 3.
    deaf.file.line_weight_callback = [](WT_Line_Weight&, WT_File&) { return WT_Result(); };
    EXPECT_EQ(deaf.copy_into(target), WT_Result::End_Of_Drawing);
    const Picture shown = picture_of(target.finish());
    // The first line is the target's own, written with the round join. The source's lines must not
    // inherit that join.
    EXPECT_EQ(Picture(shown.begin() + 1, shown.end()), picture_of(source));
}

TEST_F(Copy, RefusesWhatTheTargetCannotShow) {
    const std::pair<std::string, int> cases[] = {
        {stream("(Gouraud 3 0,0 1,1,1,1 1,0 1,1,1,1 1,1 1,1,1,1)"), 55},
        {stream("(Viewport v (Contour 2 1 1 0,0 1,1))"), 41},
        {stream("(Circle 0,0 5 7,8)"), 30},
        {stream("S 5", 55), 601},
        {stream("(Macro 1 1 ())"), 600},
    };
    for (const auto& [source, version] : cases) {
        Writer target(Binary, version);
        EXPECT_EQ(Plain_Source(source).copy_into(target), WT_Result::Usage_Error) << source;
        // A refused copy must still leave a target that can be finished and read to its end.
        EXPECT_EQ(Reader(target.finish()).result, WT_Result::End_Of_Drawing);
    }
}

}  // namespace
