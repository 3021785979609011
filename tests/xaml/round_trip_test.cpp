// Objects go into a page and come out as they were, with merging on and off.

#include "tests/w2d/streams.h"
#include "tests/xaml/pages.h"

namespace xaml_test {
namespace {

// The two sample outlines differ in how they end: `corner` is open, with three points, while
// `square` repeats its first point as a fifth. Callers that pass `square.data()` with a count of 4
// leave the repeated point out, and those that pass 5 keep it.
const Points corner = {{1000, 1000}, {4000, 1000}, {4000, 3000}};
const Points square = {{100, 100}, {900, 100}, {900, 900}, {100, 900}, {100, 100}};
const auto line = through<WT_XAML_Polyline>(corner);
const auto area = through<WT_XAML_Polygon>(square);

// The families differ so that a mix-up would show on comparison: the third and fifth arguments
// grow with `i`, and the dash count `2 * (i > 0)` is 0 for the first family and 2 for those behind
// it. So hatch(7, 3) has one family without dashes and two with both.
WT_User_Hatch_Pattern hatch(int16_t id, int definitions) {
    WT_User_Hatch_Pattern pattern(id, 20, 30);
    const double dashes[] = {0.5, 0.25};
    for (int i = 0; i < definitions; ++i) {
        pattern.add_pattern(
            WT_User_Hatch_Pattern::Hatch_Pattern::Construct(i, 0.1, 0.7 * i, 2, i, 2 * (i > 0), dashes));
    }
    return pattern;
}

WT_Fill_Pattern scaled(int32_t id, double scale) {
    WT_Fill_Pattern pattern(id);
    pattern.set_scale(scale);
    return pattern;
}

// The parameter tells whether drawables may be merged. A test calls `write()` with a lambda that
// passes its shapes to `draw()`, which notes what went in, and then gives the page to
// `expect_read_back()`. GoogleTest makes a new fixture for each test and parameter, so the notes
// begin empty; a test that drew two pages would have to compare them with both sets of notes.
class RoundTrip : public testing::TestWithParam<bool> {
protected:
    // Hides the free function of the same name, hence the qualified call inside. Tests of this
    // fixture that call `write` get the merging option of their parameter, while the plain TESTs
    // at the end reach the free function and run without it.
    Page write(const std::function<void(WT_XAML_File&)>& draw, const WT_Matrix2D& transform = sheet) {
        const auto with_option = [&](WT_XAML_File& file) {
            // Set ahead of the drawing, so that it holds from the first object on.
            file.options.allow_drawable_merging = GetParam();
            draw(file);
        };
        return xaml_test::write(with_option, transform);
    }

    // Writes the drawable, and notes it with the attributes that it was given.
    void draw(const WT_Object& drawable, WT_File& file) {
        EXPECT_OK(drawable.serialize(file));
        m_written.push_back(describe(drawable));
        // This is a copy, since the test goes on changing the wanted rendition for its next
        // drawable. It is taken after the drawable was serialized, so what that call does to the
        // wanted attributes is part of the note.
        m_states.push_back(file.wanted_rendition());
    }

    // The same drawables, and the same attributes among `bits` in force for each.
    void expect_read_back(const Page& page, uint32_t bits) {
        // The page is read twice: once for the descriptions, which also settles number and order,
        // and once more for the attributes, since these can be seen only while the reader stands
        // at a drawable. With `bits` at 0 the second pass can't fail, and just the shapes are
        // compared.
        EXPECT_EQ(drawables(page), m_written);
        size_t next = 0;
        read(page, [&](WT_Object& object, WT_File& file) {
            // If the page gives more drawables than were noted, the comparison above has already
            // failed; stopping here keeps the index inside `m_states`.
            if (object.object_kind() != WT_Object::Drawable || next == m_states.size()) return;
            EXPECT_EQ(file.rendition().differences(m_states[next]) & bits, 0u) << "drawable " << next;
            ++next;
        });
    }

    // The objects of one class that the page gives.
    template <class Plain>
    static std::vector<Plain> all_of(const Page& page) {
        std::vector<Plain> found;
        read(page, [&](WT_Object& object, WT_File&) {
            // The cast also accepts classes derived from `Plain`, and the copy keeps just their
            // `Plain` part. The copy is needed because the results are used after the reader has
            // moved on.
            if (auto* plain = dynamic_cast<Plain*>(&object)) found.push_back(*plain);
        });
        return found;
    }

private:
    // Runs in step with `m_states`: entry n of both belongs to the n-th call of `draw()`, so a
    // drawable that is serialized without `draw()` would shift the comparison.
    Trace m_written;
    std::vector<WT_Rendition> m_states;
};

// Bool() gives false and true, so each TEST_P below runs once with merging off and once with it
// on, and has to expect the same objects both times.
INSTANTIATE_TEST_SUITE_P(Merging, RoundTrip, testing::Bool());

using R = WT_Rendition;

// Nine shapes in both places of a pair make 81 pairs and 162 drawables, so each kind follows each
// other kind and itself. That matters with merging on, where neighbours with the same attributes
// may be joined and must still come back one by one.
TEST_P(RoundTrip, EveryShapeNextToEveryOther) {
    // Scale and offset are fractions that don't divide evenly, so whole coordinates come back
    // exactly only if the way to the page and back is precise enough to round to the same
    // integers.
    const WT_Matrix2D off_centre(
        {0.0016792611251049536, 0, 0, 0, 0.0016792611251049536, 0, 4.370696893, 6.160159529, 1});
    const Page page = write(
        [&](WT_File& file) {
            // The points of both rings lie in one array: the first 3 form one ring and the next 4
            // the other, which makes the total of 7 that is passed along with the counts. The
            // second ring repeats its first point 5,5; the first ring doesn't.
            const Points rings = {{0, 0}, {50, 0}, {0, 50}, {5, 5}, {9, 5}, {9, 9}, {5, 5}};
            const int32_t counts[] = {3, 4};
            const WT_XAML_Contour_Set contours(file, 2, counts, 7, rings.data(), true);
            const auto strip = through<WT_XAML_Polytriangle>({{0, 0}, {0, 9}, {9, 0}, {9, 9}, {20, 3}});
            const auto markers = through<WT_XAML_Polymarker>({{7, 8}, {-90, 100}});
            // Angles count 65536 to a full turn. The arc begins at 50000 and ends at 9000, so it
            // passes through zero, and its tilt of 49152 is three quarters of a turn. Neither its
            // start nor its tilt may be lost in the markup.
            const WT_XAML_Outline_Ellipse circle({5000, 5000}, 300, 300), arc({-50, 60}, 700, 200, 50000, 9000, 49152);
            const WT_XAML_Filled_Ellipse disc({2000, 2000}, 40, 90, 0, 0, 1234), slice({7000, 100}, 50, 50, 100, 20000);
            const WT_Object* const shapes[] = {&line, &area, &contours, &strip, &markers, &circle, &arc, &disc, &slice};
            file.wanted_rendition().line_weight() = 40;
            for (const WT_Object* first : shapes) {
                for (const WT_Object* second : shapes) {
                    // Both drawables of a pair share their colour. It changes just for the pairs
                    // of a shape with itself, which are ten pairs apart, so the nine pairs between
                    // them form a run of 18 neighbours in one colour.
                    file.wanted_rendition().color() = WT_Color(1, 2, first == second ? 3 : 4, 200);
                    draw(*first, file);
                    draw(*second, file);
                }
            }
        },
        off_centre);
    expect_read_back(page, R::Color_Bit | R::Line_Weight_Bit);
    expect_well_formed(page);
}

// 70,000 points are more than a 16-bit count can hold. The values reach both ends of the 32-bit
// range, and a step in y from INT32_MIN up to 2 is 2^31 + 2, which no longer fits a signed 32-bit
// difference.
TEST_P(RoundTrip, LongListsAndFarCoordinates) {
    Points many;
    for (int32_t i = 0; i < 70'000; ++i) many.push_back({INT32_MAX - i, i % 2 ? INT32_MIN : i});
    expect_read_back(write([&](WT_File& file) { draw(through<WT_XAML_Polyline>(many), file); }), 0);
}

// These shapes don't come back as they went in, so they are serialized without `draw()` and
// compared with a fixed list. Each call has to succeed, even where nothing is drawn.
TEST_P(RoundTrip, ShapesWithTooFewPoints) {
    const Page page = write([](WT_File& file) {
        const Points points = {{1, 1}, {2, 2}, {3, 3}};
        const int32_t counts[] = {1, 0, 2};
        EXPECT_OK(WT_XAML_Polyline().serialize(file));
        EXPECT_OK(WT_XAML_Polymarker().serialize(file));
        EXPECT_OK(WT_XAML_Contour_Set().serialize(file));
        EXPECT_OK(through<WT_XAML_Polytriangle>({{1, 2}, {3, 4}}).serialize(file));
        EXPECT_OK(through<WT_XAML_Polyline>({{5, 6}}).serialize(file));
        EXPECT_OK(WT_XAML_Contour_Set(file, 3, counts, 3, points.data(), true).serialize(file));
        EXPECT_OK(through<WT_XAML_Polygon>({{1, 2}, {3, 4}}).serialize(file));
    });
    // The first four calls leave no drawable. A single point is doubled, as in 5,6 5,6. Of the
    // contours with 1, 0 and 2 points the empty one is dropped and the single point doubled, which
    // leaves two contours of 2. The polygon of two points comes back as a line that returns to its
    // start, followed by a Polygon without points.
    EXPECT_EQ(drawables(page),
              (Trace{"Polyline 5,6 5,6", "Contour_Set 2 2: 1,1 1,1 2,2 3,3", "Polyline 1,2 3,4 1,2", "Polygon"}));
}

TEST_P(RoundTrip, EachAttributeChangesByItself) {
    const Page page = write([&](WT_File& file) {
        WT_Rendition& wanted = file.wanted_rendition();
        const WT_Color_RGBA palette[] = {{255, 0, 0}, {0, 255, 0, 128}};
        const WT_Color_Map map(2, palette, file), pen_map(1, palette + 1, file);
        const int16_t dashes[] = {30, 10, 5, 10};
        // The parameter has no name because its value isn't used: the assignment in the argument
        // is carried out before the body runs, so each call means one change followed by one line
        // drawn with it.
        const auto after = [&](const auto&) { draw(line, file); };
        after(wanted.color() = WT_Color(10, 20, 31));
        after(wanted.visibility() = false);
        after(wanted.visibility() = true);
        after(wanted.line_weight() = 25);
        after(wanted.line_pattern() = 4);
        after(wanted.dash_pattern() = WT_Dash_Pattern(100, 4, dashes));
        after(wanted.line_pattern() = 5);
        after(wanted.dash_pattern() = WT_Dash_Pattern::null());
        after(wanted.layer() = WT_Layer(file, 3, u"Wände & <Türen>"));
        after(wanted.merge_control() = WT_Merge_Control::Transparent);
        after(wanted.color_map() = map);
        after(wanted.pen_pattern() = WT_Pen_Pattern(3, 40, true, &pen_map, true));
        // The colour is given by its index, 1, in `map`. The same map became the wanted one two
        // steps earlier, so the reader has it when it meets the index.
        after(wanted.color() = WT_Color(1, map));
        after(wanted.url() = WT_URL(-1, u"http://example.org/größe?a=1", u"部屋"));
        // Adding to the list happens in place and isn't an assignment, so it can't stand in the
        // argument as the other changes do. The next drawable must still get the longer list and
        // not the link that was written before.
        wanted.url().add_url({-1, "mailto:a@example.org"}, file);
        after(wanted.url());
        after(wanted.url() = WT_URL());
        after(wanted.url() = WT_URL(-1, "mailto:a@example.org", {}));
    });
    expect_read_back(page, R::All_Bits);
    // The address is in force for two drawables, first as the second entry of a list and later
    // alone, with an empty link between them. It may stand once in the side file, and once in the
    // markup as the target of an element.
    EXPECT_EQ(count(page.w2x, "mailto:"), 1u);
    EXPECT_EQ(count(page.xaml, R"(FixedPage.NavigateUri="mailto:a@example.org")"), 1u);
    expect_well_formed(page);
}

// Follows the pattern of a program that saves the wanted attributes, draws a block with others and
// puts the saved ones back. The second line must have colour 1,2,3 and the link "own" again, and
// must also lose the layer and line weight that were set just for the block.
TEST_P(RoundTrip, AttributesAreSavedAndPutBackAroundABlock) {
    const Page page = write([&](WT_File& file) {
        WT_Rendition& wanted = file.wanted_rendition();
        wanted.color() = WT_Color(1, 2, 3);
        wanted.url() = WT_URL(-1, "own", {});
        // Nothing has been drawn yet, so the copy holds a colour and a link that are wanted but
        // not written. Putting it back has to bring them out for the first time.
        const WT_Rendition before = wanted;
        wanted.color() = WT_Color(4, 5, 6);
        wanted.layer() = WT_Layer(file, 1, "Block");
        wanted.line_weight() = 9;
        wanted.url() = WT_URL(-1, "block", {});
        draw(line, file);
        wanted = before;
        draw(line, file);
        wanted.url() = WT_URL(-1, "behind", {});
        draw(line, file);
        // It is only defined, since another one is wanted.
        EXPECT_OK(WT_XAML_Layer(file, 2, "Defined").serialize(file));
        draw(line, file);
    });
    expect_read_back(page, R::All_Bits);
}

// Colour and layer of each polygon that is read.
struct Looks {
    // Lets the object itself serve as the visitor for `read()`. Callers wrap it in std::ref, since
    // a copy would collect into its own `seen` and leave the caller's empty.
    void operator()(WT_Object& object, WT_File& file) {
        if (object.class_id() != WT_Object::Polygon_ID) return;
        seen.push_back(describe(file.rendition().color()) + ' ' +
                       std::to_string(file.rendition().layer().layer_number()));
    }
    void read_stream(w2d_test::Writer& stream) {
        w2d_test::Plain_Source copy(stream.finish());
        // The loop ends at the first result other than Success, be it the end of the drawing or an
        // error. A stream that breaks off therefore shows up as a trace that is too short.
        while (copy.file.read_and_dispatch_next() == WT_Result::Success)
            (*this)(*copy.file.current_object(), copy.file);
    }

    Trace seen;
};

// The same program writes a page and a binary stream, and both must give the same six looks. An
// attribute that the program serializes itself stays in force when a rendition without a wish of
// its own is put back, but gives way to one that was asked for.
TEST_P(RoundTrip, WhatIsPutBackGoesBeforeWhatAProgramWritesItselfOnlyIfItWasWanted) {
    const auto program = [](WT_File& file) {
        WT_Rendition& wanted = file.wanted_rendition();
        // No colour is wanted in these rounds, so assigning `before` must not bring back the
        // default colour: the area stays blue each time.
        for (int i = 0; i < 3; ++i) {
            const WT_Rendition before = wanted;
            EXPECT_OK(WT_XAML_Color(0, 0, 255).serialize(file));
            EXPECT_OK(area.serialize(file));
            wanted = before;
        }
        // Goes through the assignment operator, where the saves above use copy construction, so
        // both must carry over what is wanted. The red that it brings in then wins over the blue
        // that is serialized next.
        WT_Rendition walls;
        walls = wanted;
        walls.color() = WT_Color(255, 0, 0);
        wanted = walls;
        EXPECT_OK(WT_XAML_Color(0, 0, 255).serialize(file));
        EXPECT_OK(area.serialize(file));

        wanted.layer() = WT_Layer(file, 1);
        const WT_Rendition before = wanted;
        wanted.layer() = WT_Layer(file, 2);
        // Layer 1 is put back first and another layer is written afterwards. Since layer 1 is
        // wanted, the two areas are on 1, and neither on 3 or 4 nor on 2, which was wanted in
        // between.
        for (const int defined : {3, 4}) {
            wanted = before;
            EXPECT_OK(WT_XAML_Layer(file, defined).serialize(file));
            EXPECT_OK(area.serialize(file));
        }
    };
    const std::string blue = "Color #0000FF 0", red = "Color #FF0000 ";
    const Trace expected = {blue, blue, blue, red + '0', red + '1', red + '1'};
    Looks on_page, in_stream;
    read(write(program), std::ref(on_page));
    EXPECT_EQ(on_page.seen, expected);
    w2d_test::Writer stream(w2d_test::Binary);
    program(stream);
    in_stream.read_stream(stream);
    EXPECT_EQ(in_stream.seen, expected);
}

// Without dashes the pattern number reads -1. Asking for line pattern 3 has to end dash pattern
// 100 although the program never clears it, and the copies of a rendition must remember that
// order.
TEST_P(RoundTrip, AWantedLinePatternEndsTheDashesBeforeIt) {
    const int16_t dashes[] = {30, 10};
    const auto program = [&](WT_File& file) {
        WT_Rendition& wanted = file.wanted_rendition();
        wanted.dash_pattern() = WT_Dash_Pattern(100, 2, dashes);
        draw(line, file);
        wanted.line_pattern() = 3;
        // Copied before the next line is drawn, so pattern 3 is wanted here but hasn't reached the
        // page. `assigned` is in the same state by way of the assignment operator, and the third
        // rendition in the loop is copied after the line was drawn.
        const WT_Rendition not_written = wanted;
        WT_Rendition assigned;
        assigned = wanted;
        draw(line, file);
        for (const WT_Rendition& before : {not_written, assigned, WT_Rendition(wanted)}) {
            wanted.line_pattern() = 2;
            draw(line, file);
            wanted = before;
            draw(line, file);
        }
    };
    Trace seen;
    const auto look = [&](WT_Object& object, WT_File& file) {
        if (object.class_id() != WT_Object::Polyline_ID) return;
        seen.push_back(describe(file.rendition().line_pattern()) + ' ' +
                       std::to_string(file.rendition().dash_pattern().pattern_id()));
    };
    read(write(program), look);
    const std::string two = "Line_Pattern 2 -1", three = "Line_Pattern 3 -1";
    // One line with the dashes, one with pattern 3, then three rounds of 2 and 3 make eight. If
    // one of the saved renditions brought the dashes back, its round would end in 100 instead of
    // -1.
    EXPECT_EQ(seen, (Trace{"Line_Pattern 1 100", three, two, three, two, three, two, three}));
}

TEST_P(RoundTrip, LineStylesTravelInBothDocuments) {
    WT_Line_Style style;
    style.adapt_patterns().set(true);
    style.pattern_scale().set(0.1);
    style.line_join().set(WT_Line_Join::Round);
    style.dash_start_cap().set(WT_Line_Cap::Diamond);
    style.dash_end_cap().set(WT_Line_Cap::Square);
    style.line_start_cap().set(WT_Line_Cap::Round);
    style.line_end_cap().set(WT_Line_Cap::Diamond);
    style.miter_angle().set(20);
    style.miter_length().set(8);
    const Page page = write([&](WT_File& file) {
        file.wanted_rendition().line_style() = style;
        draw(line, file);
        // Changes one part of the wanted style in place; the others stay as `style` set them, and
        // the reader must see the full combination for this line too.
        file.wanted_rendition().line_style().line_end_cap().set(WT_Line_Cap::Butt);
        draw(line, file);
        file.wanted_rendition().line_style().line_start_cap().set(WT_Line_Cap::Square);
        file.wanted_rendition().fill_pattern() = scaled(WT_Fill_Pattern::Diamonds, 1);
        draw(area, file);
    });
    expect_read_back(page, R::Line_Style_Bit);
    // The search texts are whole elements, so a further attribute in either of them would make its
    // count 0. This keeps the side file from repeating parts of the style needlessly.
    EXPECT_EQ(count(page.w2x, R"(<Line_Style/>)"), 1u);
    EXPECT_EQ(count(page.w2x, R"(<Line_Style Line_Start_Cap="1" Complete="1"/>)"), 1u);
}

TEST_P(RoundTrip, PatternedAreasKeepTheirColours) {
    const Page page = write([&](WT_File& file) {
        WT_Rendition& wanted = file.wanted_rendition();
        const uint8_t bits[] = {0xC3, 0x3C};
        // Draws six shapes for each fill. The red values 10, 10 and 20 give a repeated colour,
        // where shapes may share what was written, and then a new one, which the pattern has to
        // take on without being set again.
        const auto in_two_colours = [&](const auto&) {
            for (const uint8_t red : {10, 10, 20}) {
                wanted.color() = WT_Color(red, 1, 2);
                draw(area, file);
                draw(through<WT_XAML_Polytriangle>(corner), file);
            }
        };
        in_two_colours(wanted.fill_pattern() = scaled(WT_Fill_Pattern::Crosshatch, 1.5));
        in_two_colours(wanted.fill_pattern() = scaled(WT_Fill_Pattern::Solid, 1));
        in_two_colours(wanted.user_fill_pattern() = WT_User_Fill_Pattern(4, 2, 8, 2, bits));
        in_two_colours(wanted.user_fill_pattern() = WT_User_Fill_Pattern());
        in_two_colours(wanted.user_hatch_pattern() = hatch(0, 1));
        in_two_colours(wanted.user_hatch_pattern() = hatch(7, 3));
        in_two_colours(wanted.user_hatch_pattern() = WT_User_Hatch_Pattern());
    });
    expect_read_back(page, R::Color_Bit | R::Fill_Pattern_Bit | R::User_Fill_Pattern_Bit);
    expect_well_formed(page);

    // Each of the three hatch settings is used by six shapes, yet the reader gives it once, when
    // it changes. The last is the empty pattern, which has to be given as well, since it ends the
    // hatch before it.
    const auto hatches = all_of<WT_User_Hatch_Pattern>(page);
    ASSERT_EQ(hatches.size(), 3u);
    EXPECT_EQ(hatches[0].pattern_id(), 0);
    EXPECT_EQ(hatches[1].y_size(), 30);
    // The lists hold pointer-like entries, and comparing these would compare where the definitions
    // are stored. The projection looks through them, so the contents are compared.
    const auto content = [](const auto& definition) { return *definition; };
    EXPECT_TRUE(std::ranges::equal(hatches[1].patterns(), hatch(7, 3).patterns(), {}, content, content));
    EXPECT_TRUE(hatches[2] == WT_User_Hatch_Pattern());
}

// The full trace is used here, so the attributes themselves count. They come just before the line,
// though not in the order of the calls, and the delineation adds the first point again at the end
// of the line.
TEST_P(RoundTrip, AttributesThatAreWrittenDirectlyApplyToTheNextDrawable) {
    const Page page = write([](WT_File& file) {
        EXPECT_OK(WT_XAML_Color(1, 2, 3).serialize(file));
        EXPECT_OK(WT_XAML_Delineate(true).serialize(file));
        EXPECT_OK(line.serialize(file));
    });
    EXPECT_EQ(trace(page), (Trace{"Delineate", "Color #010203", "Polyline 1000,1000 4000,1000 4000,3000 1000,1000"}));
}

// A line pattern ends a dash pattern and a fill ends a delineation, as in a stream, when they are
// written directly. The four lines show this in turn: dashes 100, then delineated without dashes,
// then neither, and at last both again, because these were wanted and not yet begun when the other
// two were written.
TEST_P(RoundTrip, AttributesThatAreWrittenDirectlyEndWhatTheyEndInAStream) {
    const int16_t dashes[] = {30, 10};
    const Page page = write([&](WT_File& file) {
        EXPECT_OK(WT_XAML_Dash_Pattern(100, 2, dashes).serialize(file));
        EXPECT_OK(line.serialize(file));
        // Before it has a Path, too.
        EXPECT_OK(WT_XAML_Dash_Pattern(102, 2, dashes).serialize(file));
        for (int i = 0; i < 2; ++i) EXPECT_OK(WT_XAML_Line_Pattern(WT_Line_Pattern::Solid).serialize(file));
        EXPECT_OK(WT_XAML_Delineate(true).serialize(file));
        EXPECT_OK(line.serialize(file));
        EXPECT_OK(WT_XAML_Fill(false).serialize(file));
        EXPECT_OK(line.serialize(file));
        // What is only wanted so far has not begun.
        file.wanted_rendition().dash_pattern() = WT_Dash_Pattern(101, 2, dashes);
        file.wanted_rendition().delineate() = true;
        EXPECT_OK(WT_XAML_Line_Pattern(WT_Line_Pattern::Solid).serialize(file));
        EXPECT_OK(WT_XAML_Fill(false).serialize(file));
        EXPECT_OK(line.serialize(file));
    });
    const std::string open = describe(line), closed = open + " 1000,1000";
    // A delineated line comes back with its first point added at the end, so the two descriptions
    // show by shape where the delineation was in force, and the second reading confirms it by
    // attribute.
    EXPECT_EQ(drawables(page), (Trace{open, closed, open, closed}));
    Trace in_force;
    read(page, [&](WT_Object& object, WT_File& file) {
        if (object.class_id() != WT_Object::Polyline_ID) return;
        const WT_Rendition& now = file.rendition();
        in_force.push_back(std::to_string(now.dash_pattern().pattern_id()) +
                           (now.delineate().value() ? " closed" : ""));
    });
    EXPECT_EQ(in_force, (Trace{"100", "-1 closed", "-1", "101 closed"}));
}

// A macro draw and a patterned area are the two cases in which the drawable's own markup holds no
// colour. `draw()` notes the wanted rendition after serializing, and that note has to agree with
// the colour the reader has in force.
TEST_P(RoundTrip, AColourThatIsWrittenDirectlyReachesWhatHasNoneInItsMarkup) {
    const Page page = write([&](WT_File& file) {
        EXPECT_OK(WT_XAML_Macro_Definition(0, 1).serialize(file));
        EXPECT_OK(WT_XAML_Color(1, 2, 3).serialize(file));
        draw(through<WT_XAML_Macro_Draw>(corner), file);
        EXPECT_OK(WT_XAML_Color(4, 5, 6).serialize(file));
        EXPECT_OK(WT_XAML_Fill_Pattern(scaled(WT_Fill_Pattern::Diamonds, 1)).serialize(file));
        draw(area, file);
    });
    expect_read_back(page, R::Color_Bit);
}

// Objects that aren't lines are written between the setting of the dashes and the next line: a
// macro definition, a named view and a viewport. None of them may use the setting up or lose it.
TEST_P(RoundTrip, DashesAndCapsWaitForTheNextPath) {
    const int16_t dashes[] = {30, 10, 5, 5};
    const Page page = write([&](WT_File& file) {
        file.wanted_rendition().dash_pattern() = WT_Dash_Pattern(100, 2, dashes);
        file.wanted_rendition().line_style().line_end_cap().set(WT_Line_Cap::Round);
        EXPECT_OK(WT_XAML_Macro_Definition(0, 1).serialize(file));
        EXPECT_OK(WT_XAML_Named_View({{0, 0}, {5, 5}}, "takes a name").serialize(file));
        draw(line, file);
        EXPECT_OK(WT_XAML_Dash_Pattern(101, 4, dashes).serialize(file));
        file.wanted_rendition().viewport() = WT_Viewport(file, {}, 4, square.data());
        draw(line, file);
        // Two patterns follow each other with no line between them, and the later one, 103, is in
        // force for the line.
        for (const int32_t id : {102, 103}) EXPECT_OK(WT_XAML_Dash_Pattern(id, 4, dashes).serialize(file));
        draw(line, file);
    });
    expect_read_back(page, R::Dash_Pattern_Bit);
    EXPECT_EQ(all_of<WT_Line_Style>(page).at(0).line_end_cap().value(), WT_Line_Cap::Round);
    std::vector<int> dashes_in_force;
    read(page, [&](WT_Object& object, WT_File& file) {
        if (object.class_id() == WT_Object::Polyline_ID)
            dashes_in_force.push_back(file.rendition().dash_pattern().count());
    });
    // Pattern 100 was given just the first 2 of the 4 lengths, so the counts tell it apart from
    // those that follow.
    EXPECT_EQ(dashes_in_force, (std::vector{2, 4, 4}));
}

TEST_P(RoundTrip, NamesOfLayersAndNodesAreWrittenOnce) {
    const Page page = write([](WT_File& file) {
        for (const int32_t number : {1, 2, 1}) {
            file.wanted_rendition().layer() = WT_Layer(file, number, number == 1 ? u"Süd" : u"North");
            file.wanted_rendition().object_node() = WT_Object_Node(file, number, number == 1 ? u"Tür" : u"Wall");
            if (number == 2) {
                file.wanted_rendition().attribute_url() =
                    WT_Attribute_URL(WT_Layer(), 0, "http://example.org/north", {});
            }
            EXPECT_OK(line.serialize(file));
        }
    });
    // Two layers and two nodes are named once each. The third round uses number 1 again and writes
    // no name, so the reader has to find "Tür" by its number, which the check of `nodes[2]` below
    // confirms.
    EXPECT_EQ(count(page.w2x, " Name="), 4u);
    const auto nodes = all_of<WT_Object_Node>(page);
    ASSERT_EQ(nodes.size(), 3u);
    EXPECT_TRUE(nodes[2].name() == u"Tür");
    EXPECT_EQ(all_of<WT_Layer>(page).back().layer_number(), 1);
    const auto links = all_of<WT_Attribute_URL>(page);
    ASSERT_EQ(links.size(), 1u);
    // The link was made with a WT_Layer as first argument, and that type is what comes back as the
    // attribute it belongs to.
    EXPECT_EQ(links[0].attribute_id(), WT_Object::Layer_ID);
    EXPECT_TRUE(links[0].url_list()[0].address() == "http://example.org/north");
}

// The link of each named element of the markup.
Trace links_of(const Page& page) {
    Trace links;
    const std::string_view name = " Name=", link = "NavigateUri=\"";
    // Each round takes the text from one " Name=" up to the next '>' and looks for the link there,
    // so a link is found if it follows the name in the same element. Moving on by one character is
    // enough to get past the match.
    for (size_t at = 0; (at = page.xaml.find(name, at)) != std::string::npos; ++at) {
        const std::string element = page.xaml.substr(at, page.xaml.find('>', at) - at);
        // Without a link, find() gives npos and this sum wraps around to a meaningless value. It
        // is used only in the branch where the link was found.
        const size_t start = element.find(link) + link.size();
        links.push_back(element.find(link) == element.npos ? ""
                                                           : element.substr(start, element.find('"', start) - start));
    }
    return links;
}

// A drawable takes the link of its layer or viewport ahead of its own, and gets its own back as
// soon as that layer or viewport is replaced by one without a link.
TEST_P(RoundTrip, TheLinkOfALayerEndsWithTheLayer) {
    for (const bool directly : {false, true}) {
        const Page page = write([&](WT_File& file) {
            WT_Rendition& wanted = file.wanted_rendition();
            // Gives the same attribute by either route, serialized at once or left as wanted for
            // the next drawable. Both must lead to the same links, so the expected list is shared.
            const auto set = [&](const auto& attribute, auto& member) {
                if (directly) {
                    EXPECT_OK(attribute.serialize(file));
                } else {
                    member = attribute;
                }
            };
            const auto markers = through<WT_XAML_Polymarker>(corner);
            set(WT_XAML_URL(-1, "own", {}), wanted.url());
            set(WT_XAML_Attribute_URL(WT_Layer(), 0, "layer", {}), wanted.attribute_url());
            set(WT_XAML_Layer(file, 1, "linked"), wanted.layer());
            for (const WT_Object* drawable : std::initializer_list<const WT_Object*>{&line, &markers, &line})
                EXPECT_OK(drawable->serialize(file));

            set(WT_XAML_Viewport(file, "v", 4, square.data()), wanted.viewport());
            set(WT_XAML_Layer(file, 2, "plain"), wanted.layer());
            EXPECT_OK(line.serialize(file));

            set(WT_XAML_Attribute_URL(WT_Viewport(), 0, "viewport", {}), wanted.attribute_url());
            set(WT_XAML_Viewport(file, "w", 3, corner.data()), wanted.viewport());
            EXPECT_OK(line.serialize(file));
            set(WT_XAML_Viewport(file, "x", 4, square.data()), wanted.viewport());
            EXPECT_OK(line.serialize(file));
        });
        // The three shapes on the linked layer have its link. After that come pairs of a viewport
        // and the line in it: no link and "own" for the plain ones, and "viewport" twice where the
        // viewport itself is linked.
        EXPECT_EQ(links_of(page), (Trace{"layer", "layer", "layer", "", "own", "viewport", "viewport", "", "own"}));
    }
}

// The third viewport is empty and ends the clipping of the second. Viewports aren't among the
// compared bits, so they are collected and checked one by one.
TEST_P(RoundTrip, ViewportsClipUntilTheNext) {
    WT_Matrix matrix;
    matrix(3, 0) = 2.5;
    const WT_Units units(matrix, u"µm");
    const Page page = write([&](WT_File& file) {
        WT_Viewport detail(file, u"Détail", 3, corner.data());
        detail.set_units(units);
        for (const WT_Viewport& viewport : {detail, WT_Viewport(file, {}, 4, square.data()), WT_Viewport()}) {
            file.wanted_rendition().viewport() = viewport;
            draw(through<WT_XAML_Polymarker>(corner), file);
            draw(area, file);
        }
    });
    expect_read_back(page, 0);
    const auto viewports = all_of<WT_Viewport>(page);
    ASSERT_EQ(viewports.size(), 3u);
    EXPECT_TRUE(viewports[0].name() == u"Détail" && viewports[0].units() == units);
    // The outline comes back with its points in the opposite order, beginning with the last one,
    // 4000,3000. This is the same area, but a comparison with `corner` as it stands would fail.
    EXPECT_EQ(describe(*viewports[0].contour()), "Contour_Set 3: 4000,3000 4000,1000 1000,1000");
    EXPECT_EQ(viewports[1].contour()->total_points(), 4);
    EXPECT_EQ(viewports[2].contour(), nullptr);
}

TEST_P(RoundTrip, ViewsUnitsAndDataForOthers) {
    const WT_Logical_Box box{{10, -20}, {30, 40}};
    WT_Matrix matrix;
    matrix(0, 0) = 1e-5;
    std::vector<uint8_t> bytes(100'000);
    // The product is cut to a byte, so 37 * 7 = 259 becomes 3. As 7 is odd, 256 entries in a row
    // contain each byte value once, including zero and the characters that have a meaning in
    // markup.
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<uint8_t>(i * 7);
    WT_XAML_Embed embed;
    const Page page = write([&](WT_File& file) {
        embed.set_whole_mime_type("text/plain;charset=utf-8", file);
        embed.set_description(u"Übersicht", file);
        embed.set_url("http://example.org/a.txt", file);
        WT_XAML_Named_View_List list;
        // The view with the empty name isn't kept: the list is expected to come back with 2
        // entries.
        for (const char* name : {"first", "", "second"}) list.add_named_view({box, name});
        draw(line, file);
        // The corners are passed the wrong way round on purpose of the check below, which expects
        // the view to come back as `box`, with the smaller corner first.
        EXPECT_OK(WT_XAML_View(WT_Logical_Box{box.max, box.min}).serialize(file));
        EXPECT_OK(WT_XAML_Named_View(box, u"Küche").serialize(file));
        EXPECT_OK(list.serialize(file));
        EXPECT_OK(WT_XAML_Units(matrix, "mm").serialize(file));
        EXPECT_OK(WT_XAML_Projection(WT_Projection::Chop).serialize(file));
        EXPECT_OK(WT_XAML_UserData("mine", static_cast<int32_t>(bytes.size()), bytes.data(), false).serialize(file));
        EXPECT_OK(embed.serialize(file));
        EXPECT_OK(WT_XAML_Code_Page(932).serialize(file));
        file.wanted_rendition().drawing_info().edit<WT_Named_View_List>().add_named_view({{{1, 2}, {3, 4}}, "start"});
        file.wanted_rendition().page_group().view = WT_View("start");
        // Assigning the `view` field doesn't mark it as changed, so the bit is set by hand. The
        // view goes by name, and the reader is expected to give the box that the named view
        // "start" was defined with in the line before.
        file.wanted_rendition().page_group().changed |= WT_Rendition_Page_Group::View_Bit;
        draw(area, file);
    });
    expect_read_back(page, 0);
    expect_well_formed(page);
    EXPECT_TRUE((all_of<WT_View>(page) == std::vector{WT_View(box), WT_View(WT_Logical_Box{{1, 2}, {3, 4}})}));
    const WT_Named_View named = all_of<WT_Named_View>(page).at(0);
    EXPECT_TRUE(named.name() == u"Küche" && *named.box() == box);
    EXPECT_EQ(all_of<WT_Named_View_List>(page).at(0).count(), 2u);
    EXPECT_TRUE(all_of<WT_Units>(page).at(0) == WT_Units(matrix, "mm"));
    EXPECT_EQ(all_of<WT_Projection>(page).at(0).value(), WT_Projection::Chop);
    EXPECT_TRUE(all_of<WT_Embed>(page).at(0) == embed);
    const WT_UserData data = all_of<WT_UserData>(page).at(0);
    EXPECT_TRUE(std::ranges::equal(std::span(data.data(), data.data_size()), bytes));
    EXPECT_EQ(count(page.w2x, R"(<Code_Page Type="932"/>)"), 1u);
}

// The line is drawn twice to show that the object keeps its own coordinates. With the scale of 2
// and the offset 1,2 the first point 1000,1000 becomes 2001,2002 both times; had the object been
// changed, the second would begin at 4003,4006.
TEST_P(RoundTrip, TheFilesTransformMovesAllAndLeavesTheObjects) {
    const WT_XAML_Outline_Ellipse circle({100, 200}, 10, 10);
    const Page page = write([&](WT_File& file) {
        file.options.apply_transform = true;
        file.options.transform = WT_Transform({1, 2}, 2, 2);
        for (int i = 0; i < 2; ++i) EXPECT_OK(line.serialize(file));
        EXPECT_OK(circle.serialize(file));
        EXPECT_OK(WT_XAML_Named_View({{0, 0}, {5, 5}}, "a").serialize(file));
    });
    const std::string moved = "Polyline 2001,2002 8001,2002 8001,6002";
    EXPECT_EQ(drawables(page), (Trace{moved, moved, "Outline_Ellipse 201,402 20 20 0 65536 0"}));
    EXPECT_EQ(count(page.w2x, R"(Area="1 2 11 12")"), 1u);
}

Trace contents(const WT_Object_Stream& list) {
    Trace lines;
    for (size_t i = 0; i < list.count(); ++i) lines.push_back(describe(list[i]));
    return lines;
}

// A macro's objects are placed anew at each point where it is drawn, so the offset must not be
// applied to them as well, while the objects of an overpost have their final place and are moved
// in full. The quarter turn shows that rotation reaches both.
TEST_P(RoundTrip, TheFilesTransformReachesTheListsOfTheSideFile) {
    for (const int32_t rotation : {0, 90}) {
        const WT_Transform transform({1, 2}, 2, 2, rotation);
        const Page page = write([&](WT_File& file) {
            file.options.apply_transform = true;
            file.options.transform = transform;
            WT_XAML_Macro_Definition macro(0, 1);
            WT_XAML_Overpost overpost(WT_Overpost::All, true, true);
            for (WT_Object_Stream* list : std::initializer_list<WT_Object_Stream*>{&macro, &overpost}) {
                list->add(new WT_XAML_Polyline(line));
                list->add(new WT_Text(corner[0], "a"));
                EXPECT_OK(list->serialize(file));
            }
        });
        Points symbol, moved;
        for (const WT_Logical_Point point : corner) {
            moved.push_back(point.transform(transform));
            // Taking off the image of the origin leaves scale and rotation. Without rotation
            // 1000,1000 becomes 2001,2002 for the overpost and 2000,2000 for the macro.
            symbol.push_back(moved.back() - WT_Logical_Point().transform(transform));
        }
        const auto expected = [](const Points& points) {
            return Trace{describe(through<WT_Polyline>(points)), describe(WT_Text(points[0], "a"))};
        };
        std::vector<Trace> lists;
        read(page, [&](WT_Object& object, WT_File&) {
            if (auto* list = dynamic_cast<WT_Object_Stream*>(&object)) lists.push_back(contents(*list));
        });
        EXPECT_EQ(lists, (std::vector{expected(symbol), expected(moved)}));
    }
}

TEST_P(RoundTrip, MacrosAndOverpostsKeepTheirObjects) {
    const auto strip = through<WT_XAML_Polytriangle>(corner);
    const Page page = write([&](WT_File& file) {
        for (const uint16_t index : {3, 65535}) {
            WT_XAML_Macro_Definition macro(index, 1000);
            macro.add(new WT_XAML_Layer(file, 5, "Inside"));
            macro.add(new WT_XAML_Polytriangle(strip));
            macro.add(new WT_Polymarker(1, corner.data(), true));
            // Writing the same definition again must work too, and both copies reach the reader,
            // which is why each appears twice in the expected list.
            for (int twice = 0; twice < 2; ++twice) EXPECT_OK(macro.serialize(file));
        }
        file.wanted_rendition().macro_scale() = 500;
        for (const uint8_t green : {1, 2, 3}) {
            // Switches from macro 3 to 65535, the largest 16-bit index, and back, so the draws
            // must each find their own definition among those written before.
            file.wanted_rendition().macro_index() = green == 2 ? 65535 : 3;
            file.wanted_rendition().color() = WT_Color(9, green, 9);
            draw(through<WT_XAML_Macro_Draw>({{10, 20}, {INT32_MAX, -40}}), file);
        }
        file.wanted_rendition().layer() = WT_Layer(file, 5, "Inside");
        draw(strip, file);
        WT_XAML_Overpost overpost(WT_Overpost::First_Fit, false, true);
        overpost.add(new WT_XAML_Polyline(line));
        EXPECT_OK(overpost.serialize(file));
    });
    expect_read_back(page, R::All_Bits & ~R::Fill_Bit);
    expect_well_formed(page);

    Trace lists;
    read(page, [&](WT_Object& object, WT_File&) {
        if (auto* macro = dynamic_cast<WT_Macro_Definition*>(&object)) {
            lists.push_back(std::to_string(macro->index()) + '/' + std::to_string(macro->scale_units()));
            // The marker with a single point comes back as a line from that point to itself, so
            // its description differs from the object that was added.
            EXPECT_EQ(contents(*macro), (Trace{"Layer", describe(strip), "Polyline 1000,1000 1000,1000"}));
        } else if (auto* overpost = dynamic_cast<WT_Overpost*>(&object)) {
            lists.push_back(WT_Overpost::enum_to_string(overpost->accept_mode()));
            EXPECT_TRUE(!overpost->render_entities() && overpost->add_extents());
            EXPECT_EQ(contents(*overpost), Trace{describe(line)});
        }
    });
    EXPECT_EQ(lists, (Trace{"3/1000", "3/1000", "65535/1000", "65535/1000", "FirstFit"}));
}

// An overpost is no drawable, yet it must keep its place among them and have the attributes that
// were wanted when it was written. The hidden stretch in the middle covers a polygon and an
// overpost, and must end with the third overpost.
TEST_P(RoundTrip, OverpostsKeepTheirPlaceAndAttributes) {
    const auto overpost = [](WT_XAML_File& file, uint8_t red, int32_t layer) {
        file.wanted_rendition().color() = WT_Color(red, 0, 0);
        file.wanted_rendition().layer() = WT_Layer(file, layer);
        WT_XAML_Overpost overpost(WT_Overpost::All, true, true);
        overpost.add(new WT_XAML_Polyline(line));
        EXPECT_OK(overpost.serialize(file));
    };
    const Page page = write([&](WT_XAML_File& file) {
        EXPECT_OK(line.serialize(file));
        overpost(file, 1, 1);
        file.wanted_rendition().visibility() = false;
        file.wanted_rendition().color() = WT_Color(2, 0, 0);
        file.wanted_rendition().layer() = WT_Layer(file, 2);
        EXPECT_OK(area.serialize(file));
        overpost(file, 2, 2);
        file.wanted_rendition().visibility() = true;
        overpost(file, 3, 1);
    });
    Trace objects;
    read(page, [&](WT_Object& object, WT_XAML_File& file) {
        // The descriptions are cut to eight characters, which just fits "Polyline" and "Overpost"
        // and takes in the space after "Polygon". That is why only the polygon has a gap before
        // its colour in the expected list.
        const WT_XAML_Rendition& now = file.in_force();
        if (object.object_kind() == WT_Object::Drawable || object.class_id() == WT_Object::Overpost_ID)
            objects.push_back(describe(object).substr(0, 8) + describe(now.color()) + ' ' +
                              std::to_string(now.layer().layer_number()) +
                              (now.visibility().visible() ? "" : " hidden"));
    });
    EXPECT_EQ(objects, (Trace{"PolylineColor #FFFFFF 0", "OverpostColor #010000 1", "Polygon Color #020000 2 hidden",
                              "OverpostColor #020000 2 hidden", "OverpostColor #030000 1"}));
}

// The overpost has its own colour and layer in its list, while the area behind it must have those
// wanted outside. The page is read directly, by way of a binary stream and by way of a second
// page, and the one polygon has to look the same each time.
TEST_P(RoundTrip, ACopyLeavesTheAttributesOfAnOverpostToIt) {
    const Page page = write([](WT_XAML_File& file) {
        file.wanted_rendition().color() = WT_Color(1, 0, 0);
        file.wanted_rendition().layer() = WT_Layer(file, 1, "Outside");
        WT_XAML_Overpost overpost(WT_Overpost::All, true, true);
        overpost.add(new WT_Color(2, 0, 0));
        overpost.add(new WT_Layer(file, 2, "Inside"));
        overpost.add(new WT_XAML_Polyline(line));
        EXPECT_OK(overpost.serialize(file));
        EXPECT_OK(area.serialize(file));
    });
    Looks looks;
    w2d_test::Writer stream(w2d_test::Binary);
    EXPECT_EQ(read(page, std::ref(looks), &stream), WT_Result::End_Of_Drawing);
    looks.read_stream(stream);
    read(write([&](WT_File& target) {
             read(
                 page, [](WT_Object&, WT_File&) {}, &target);
         }),
         std::ref(looks));
    EXPECT_EQ(looks.seen, Trace(3, "Color #010000 1"));
}

// The overpost is empty and merely carries the hidden state. The line before it and the macro draw
// after it must both be visible; the definition isn't a drawable and adds no entry.
TEST_P(RoundTrip, AHiddenOverpostDoesNotHideTheMacroDrawBehindIt) {
    const Page page = write([&](WT_XAML_File& file) {
        WT_XAML_Macro_Definition macro(0, 1);
        macro.add(new WT_XAML_Polyline(line));
        EXPECT_OK(macro.serialize(file));
        EXPECT_OK(line.serialize(file));
        file.wanted_rendition().visibility() = false;
        EXPECT_OK(WT_XAML_Overpost(WT_Overpost::All, true, true).serialize(file));
        file.wanted_rendition().visibility() = true;
        EXPECT_OK(through<WT_XAML_Macro_Draw>(corner).serialize(file));
    });
    std::vector<bool> visible;
    read(page, [&](WT_Object& object, WT_XAML_File& file) {
        if (object.object_kind() == WT_Object::Drawable || object.class_id() == WT_Object::Overpost_ID)
            visible.push_back(file.in_force().visibility().visible());
    });
    EXPECT_EQ(visible, (std::vector{true, false, true}));
}

TEST_P(RoundTrip, DashesThatAreSetBeforeAMacroDrawReachTheNextLine) {
    const int16_t dashes[] = {30, 10};
    const WT_Dash_Pattern pattern(100, 2, dashes);
    const Page page = write([&](WT_File& file) {
        WT_XAML_Macro_Definition macro(0, 1);
        macro.add(new WT_XAML_Polyline(line));
        EXPECT_OK(macro.serialize(file));
        file.wanted_rendition().dash_pattern() = pattern;
        EXPECT_OK(through<WT_XAML_Macro_Draw>(corner).serialize(file));
        EXPECT_OK(line.serialize(file));
        // Another line pattern ends them for a reader, who doesn't hear of the macro's own.
        file.wanted_rendition().line_pattern() = WT_Line_Pattern(2);
        file.wanted_rendition().dash_pattern() = WT_Dash_Pattern(101, 2, dashes);
        EXPECT_OK(through<WT_XAML_Macro_Draw>(corner).serialize(file));
        file.wanted_rendition().dash_pattern() = pattern;
        EXPECT_OK(line.serialize(file));
    });
    // The macro is drawn at the three points of `corner`, so two macro draws give 6 dashed lines,
    // and the two lines outside make 8.
    EXPECT_EQ(count(page.xaml, R"(StrokeDashArray="30 10")"), 8u);
    // Pattern 101 was in force for a macro draw alone and isn't reported. Pattern 100 is given
    // twice, since the change of line pattern ended it in between.
    EXPECT_TRUE(all_of<WT_Dash_Pattern>(page) == (std::vector{pattern, pattern}));
}

TEST_P(RoundTrip, EveryAreaIsPaintedWithEachFamilyOfItsHatch) {
    const Page page = write([&](WT_File& file) {
        file.wanted_rendition().user_hatch_pattern() = hatch(1, 3);
        draw(WT_XAML_Filled_Ellipse({5, 5}, 4, 3), file);
        draw(WT_XAML_Contour_Set(file, 5, square.data()), file);
        draw(area, file);
        draw(through<WT_XAML_Polytriangle>(corner), file);
    });
    expect_read_back(page, 0);
    // Four areas with three families each: a key that occurs four times means that each area
    // refers to that family once, also when merging is on.
    for (const char* key : {"R0}", "R1}", "R2}"}) EXPECT_EQ(count(page.xaml, key), 4u);
    EXPECT_EQ(count(page.xaml, " Name="), 4u) << "strict viewers refuse a page that has a name twice";
}

TEST(MacroDefinition, KeepsItsLinesBehindADelineation) {
    const Page page = write([](WT_File& file) {
        WT_XAML_Macro_Definition macro(0, 1);
        macro.add(new WT_Fill(true));
        macro.add(new WT_Delineate(true));
        macro.add(new WT_XAML_Polyline(line));
        EXPECT_OK(macro.serialize(file));
    });
    Trace objects;
    read(page, [&](WT_Object& object, WT_File&) {
        if (auto* macro = dynamic_cast<WT_Macro_Definition*>(&object)) objects = contents(*macro);
    });
    // The macro's line must end as it was added, without the first point that a delineation adds
    // on a page. If no object was read, size() - 1 wraps around and at() throws, so the test fails
    // cleanly.
    EXPECT_EQ(objects.at(objects.size() - 1), describe(line));
}

// A macro draw is refused in three cases: no macro is defined, its scale is 0, or it leads back to
// itself. The area written afterwards shows that the page can still be continued after the errors.
TEST(MacroDraw, RefusesWhatCannotBeDrawnAndLeavesThePageWhole) {
    const auto at_origin = through<WT_XAML_Macro_Draw>({{0, 0}});
    const Page page = write([&](WT_File& file) {
        EXPECT_EQ(at_origin.serialize(file), WT_Result::Usage_Error);
        EXPECT_OK(WT_XAML_Macro_Definition(0, 0).serialize(file));
        EXPECT_EQ(at_origin.serialize(file), WT_Result::Usage_Error);
        WT_XAML_Macro_Definition endless(0, 1);
        endless.add(new WT_XAML_Polyline(line));
        // No macro index is set in this test, so this draw refers to macro 0, the very one it is
        // added to, and playing it would never end.
        endless.add(new WT_XAML_Macro_Draw(at_origin));
        EXPECT_OK(endless.serialize(file));
        EXPECT_EQ(at_origin.serialize(file), WT_Result::Usage_Error);
        EXPECT_OK(area.serialize(file));
    });
    EXPECT_EQ(drawables(page), (Trace{describe(at_origin), describe(area)}));
}

// The first overpost occupies the space from 0,0 to 10,10, and the second is played into the same
// file, so its objects are measured against that. Each mode gets a new page, which keeps the
// occupied space of one case out of the next.
TEST(Overpost, PlaysWhatItsModeLetsThrough) {
    const Points taken = {{0, 0}, {10, 10}}, touching = {{10, 10}, {20, 20}}, free = {{30, 30}, {40, 40}},
                 last = {{50, 50}, {60, 60}};
    // `touching` shares just the point 10,10 with the occupied space, and that counts as a
    // collision. All plays the three lines regardless, All_Fit leaves the colliding one out, and
    // First_Fit plays in order up to and including the first that fits, so `touching` and `free`
    // appear but `last` doesn't.
    const std::pair<int32_t, std::vector<Points>> cases[] = {{WT_Overpost::All, {touching, free, last}},
                                                             {WT_Overpost::All_Fit, {free, last}},
                                                             {WT_Overpost::First_Fit, {touching, free}}};
    for (const auto& [mode, expected] : cases) {
        WT_XAML_Overpost first(WT_Overpost::All, true, true), second(mode, true, true);
        first.add(new WT_Polyline(through<WT_Polyline>(taken)));
        for (const Points& points : {touching, free, last}) second.add(new WT_Polyline(through<WT_Polyline>(points)));
        Trace lines{describe(first[0])};
        for (const Points& points : expected) lines.push_back(describe(through<WT_Polyline>(points)));
        EXPECT_EQ(lines, drawables(write([&](WT_XAML_File& file) {
                      EXPECT_OK(first.play(file));
                      EXPECT_OK(second.play(file));
                  })));
    }
}

}  // namespace
}  // namespace xaml_test
