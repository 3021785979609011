// The page file itself: its frame, its coordinates, its failures, and the factory.

#include <regex>

#include "dwf/XAML/memory_file.h"
#include "tests/xaml/pages.h"

namespace xaml_test {
namespace {

using namespace DWFCore;

const auto line = through<WT_XAML_Polyline>({{1000, 1000}, {4000, 1000}, {4000, 3000}});

// The documents with "N" for the prefix.
Page with_short_names(Page page) {
    // Matches 32 hex digits that start with a letter, or an N followed by 32 digits, since an XML
    // name may not start with a digit.
    const std::regex prefix("[A-FN][0-9A-F]{31,32}_");
    for (std::string* document : {&page.xaml, &page.w2x}) *document = std::regex_replace(*document, prefix, "N");
    return page;
}

TEST(PageFile, EmptyPageHasOnlyTheRootsOfSideFileAndDictionary) {
    const Page page = with_short_names(write([](WT_File&) {}));
    EXPECT_EQ(page.xaml, "");
    EXPECT_EQ(page.w2x, R"(<W2X VersionMajor="7" VersionMinor="0" NamePrefix="N"/>)");
    EXPECT_TRUE(page.dictionary().starts_with("<ResourceDictionary xmlns=") && page.dictionary().ends_with("\"/>"));
    EXPECT_EQ(trace(page), Trace{});
}

TEST(PageFile, NamesTieTheTwoDocumentsWithMergingOnAndOff) {
    for (const bool merging : {true, false}) {
        const Page page = with_short_names(write([&](WT_File& file) {
            file.options.allow_drawable_merging = merging;
            file.wanted_rendition().color() = WT_Color(255, 0, 0);
            file.wanted_rendition().line_weight() = 50;
            file.wanted_rendition().layer() = WT_Layer(file, 1, "Walls");
            EXPECT_OK(line.serialize(file));
            EXPECT_OK(through<WT_XAML_Polygon>({{0, 0}, {10, 0}, {0, 10}}).serialize(file));
            // Comes after the last drawable, so it ends up in a RenditionSync of its own, whose
            // name N2 belongs to no path.
            EXPECT_OK(WT_XAML_Line_Weight(7).serialize(file));
        }));
        // Page y runs downwards on a sheet of 10000 units: the start 1000,1000 becomes 1000,9000
        // and the rise of 2000 becomes v-2000. The dictionary has to be the first entry of the
        // parts map, since its name is taken from there.
        EXPECT_EQ(page.xaml,
                  R"(<Canvas xmlns="http://schemas.microsoft.com/xps/2005/06" RenderTransform="1,0,0,1,0,0">)"
                  R"(<Canvas.Resources><ResourceDictionary Source=")" +
                      page.parts.begin()->first +
                      R"("/></Canvas.Resources>)"
                      R"(<Path Name="N0" Stroke="#FF0000" StrokeThickness="50" Data="M1000,9000h3000v-2000"/>)"
                      R"(<Path Name="N1" Fill="#FF0000" StrokeThickness="50" Data="M0,10000h10l-10,-10z"/></Canvas>)");
        // The colour is missing here because Stroke and Fill carry it. N1 is marked as a polygon,
        // and it has no RenditionSync because no attribute changed after N0.
        EXPECT_EQ(page.w2x,
                  R"(<W2X VersionMajor="7" VersionMinor="0" NamePrefix="N"><RenditionSync refName="N0">)"
                  R"(<Line_Weight Weight="50"/><Layer Name="Walls" Number="1"/></RenditionSync><Polygon refName="N1"/>)"
                  R"(<RenditionSync refName="N2"><Line_Weight Weight="7"/></RenditionSync></W2X>)");
    }
}

TEST(PageFile, MapsPointsAsThePageMatrixSays) {
    // Points are mapped to paper units, y is flipped, and the result is divided by the scale. With
    // scale 0.01 and offset 2,3 the point 100,200 lies at 3,5, which gives 3 / 0.01 = 300 and (8.5
    // - 5) / 0.01 = 350. The quarter turn swaps the offsets and makes 11 the height, so x is (1 +
    // 3) / 0.01 = 400 and y is (11 - 2 - 2) / 0.01 = 700. The half turn maps like no turn.
    const struct {
        WT_Matrix2D matrix;
        WT_Point_Double mapped, root;  // the logical point 100,200
    } cases[] = {
        {{}, {100, 8.5 - 200}, {0, 0}},
        {WT_Matrix2D({0.01, 0, 0, 0, 0.01, 0, 2, 3, 1}), {300, 350}, {-200 / 96., -300 / 96.}},
        {WT_Matrix2D({0, 0.01, 0, -0.01, 0, 0, 2, 3, 1}), {400, 700}, {-300 / 96., -200 / 96.}},
        {WT_Matrix2D({-0.01, 0, 0, 0, -0.01, 0, 2, 3, 1}), {300, 350}, {-200 / 96., -300 / 96.}},
    };
    for (const auto& [matrix, mapped, root] : cases) {
        const auto transform = xaml::Page_Transform::make(matrix, 11, 8.5, 1).value();
        const WT_Point_Double there = transform.transformToXaml(WT_Logical_Point(100, 200)),
                              back = transform.transformFromXaml(there);
        EXPECT_NEAR(there.x, mapped.x, 1e-9);
        EXPECT_NEAR(there.y, mapped.y, 1e-9);
        EXPECT_NEAR(back.x, 100, 1e-9);
        EXPECT_NEAR(back.y, 200, 1e-9);
        EXPECT_NEAR(transform.root_translation().x, root.x, 1e-9);
        EXPECT_NEAR(transform.root_translation().y, root.y, 1e-9);
    }
}

TEST(PageFile, DrawsOnlyWithAUsableTransformWhichThenStays) {
    write([](WT_XAML_File& file) {
        // This matrix sends both axes in the same direction, so it has no inverse; the next call
        // fails on a paper height of 0. After these refusals drawing fails as well, until a usable
        // transform is set.
        EXPECT_EQ(file.setPageTransform(WT_Matrix2D({1, 0, 0, 1, 0, 0, 0, 0, 1}), 10, 10, 1), WT_Result::Usage_Error);
        EXPECT_EQ(file.setPageTransform(sheet, 10, 0, 1), WT_Result::Usage_Error);
        EXPECT_EQ(line.serialize(file), WT_Result::Usage_Error);
        EXPECT_OK(file.setPageTransform(sheet, 10, 10, 1));
        EXPECT_OK(line.serialize(file));
        EXPECT_EQ(file.setPageTransform(sheet, 20, 20, 1), WT_Result::Usage_Error);
    });
}

TEST(PageFile, RefusesWhatCannotBeOpenedOrWritten) {
    struct Without_Parts : Page {
        WT_Result getPartOutputStream(const DWFString&, DWFString&, std::unique_ptr<DWFOutputStream>&) override {
            return WT_Result::Write_Failed;
        }
    } page;
    WT_XAML_File file;
    file.set_file_mode(WT_File::Read);
    EXPECT_EQ(file.open(), WT_Result::Usage_Error);
    EXPECT_EQ(file.read_and_dispatch_next(), WT_Result::Internal_Error);
    attach(file, page);
    EXPECT_EQ(file.open(), WT_Result::Write_Failed);
    EXPECT_EQ(line.serialize(file), WT_Result::Internal_Error);

    write([](WT_File& file) {
        EXPECT_EQ(file.open(), WT_Result::Already_Open);
        EXPECT_EQ(WT_XAML_DWF_Header().serialize(file), WT_Result::Usage_Error);
        EXPECT_EQ(WT_Line_Weight(3).serialize(file), WT_Result::Usage_Error);
        EXPECT_EQ(WT_XAML_Pen_Pattern(113).serialize(file), WT_Result::Internal_Error);
        EXPECT_EQ(WT_XAML_Named_View().serialize(file), WT_Result::Usage_Error);
        EXPECT_OK(line.serialize(file));
    });
}

TEST(PageFile, APlainLineIsNotLostWithoutAWord) {
    Page page;
    WT_XAML_File file;
    attach(file, page);
    EXPECT_OK(file.open());
    WT_Result result = through<WT_Polyline>({{0, 0}, {5, 5}}).serialize(file);
    // The refusal may come from serialize or from close, so the first failure of the two is what
    // counts.
    result.keep_first(file.close());
    EXPECT_EQ(result, WT_Result::Usage_Error);
}

TEST(PageFile, AFullDiskIsReportedFromThenOn) {
    struct Full : DWFOutputStream {
        void flush() override {}
        size_t write(const void*, size_t) override { return 0; }
    };
    // One line stays in a buffer and its loss shows at close, while 2000 lines reach the full
    // stream during drawing, and the last serialize must still report it. Merging is off so that
    // the lines are not joined into one.
    for (const int lines : {1, 2000}) {
        Page page;
        WT_XAML_File file;
        attach(file, page);
        file.xamlOutputStream = std::make_unique<Full>();
        file.options.allow_drawable_merging = false;
        EXPECT_OK(file.open());
        WT_Result last;
        for (int i = 0; i < lines; ++i) last = line.serialize(file);
        EXPECT_EQ(last, lines == 1 ? WT_Result::Success : WT_Result::Write_Failed);
        EXPECT_EQ(file.close(), WT_Result::Write_Failed);
    }
}

TEST(PageFile, AttributesWithoutAFormDoNotCostTheNextDrawable) {
    const Page page = write([](WT_File& file) {
        file.wanted_rendition().blockref();
        WT_Rendition_Page_Group& group = file.wanted_rendition().page_group();
        group.background = WT_Background(WT_Color(1, 2, 3));
        group.plot_optimized = true;
        // Marks the members of the group as changed although the page has no form for them. They
        // have to be passed over without an error and without an object in the trace.
        group.changed = WT_Rendition_Page_Group::All_Bits;
        EXPECT_OK(line.serialize(file));
    });
    EXPECT_EQ(trace(page), Trace{describe(line)});
}

TEST(PageFile, ARefusedAttributeCostsOneDrawableAndNoOtherAttribute) {
    const Page page = write([](WT_File& file) {
        // Pattern 113 has no form on a page. The first line fails and takes the pattern with it,
        // but the object node survives and goes out before the second line. Three calls thus leave
        // two lines in the trace.
        file.wanted_rendition().pen_pattern() = WT_Pen_Pattern(113);
        file.wanted_rendition().object_node() = WT_Object_Node(file, 4, u"node");
        EXPECT_EQ(line.serialize(file), WT_Result::Internal_Error);
        EXPECT_OK(line.serialize(file));
        file.wanted_rendition().pen_pattern() = WT_Pen_Pattern(3);
        EXPECT_OK(line.serialize(file));
    });
    EXPECT_EQ(trace(page), (Trace{"Object_Node", describe(line), "Pen_Pattern", describe(line)}));
}

TEST(PageFile, IsClosedByItsDestructor) {
    Page page;
    {
        // The block ends before the page is read, because here the destructor is what closes the
        // file.
        WT_XAML_File file;
        attach(file, page);
        EXPECT_OK(file.open());
        EXPECT_OK(line.serialize(file));
    }
    EXPECT_EQ(trace(page), Trace{describe(line)});
}

TEST(PageFile, ObjectsMayBeKeptAndTheEndComesOnce) {
    // One path with two figures yields two polylines. The relative m0,0 starts the second where
    // the first ended, at 1,0.
    Page page = by_hand("<Path Stroke='#FFFFFF' Data='M0,0h1m0,0h2'/>", "");
    WT_XAML_File file;
    file.set_file_mode(WT_File::Read);
    file.xamlInputStream = std::make_unique<DWFBufferInputStream>(page.xaml);
    file.w2xInputStream = std::make_unique<DWFBufferInputStream>(page.w2x);
    file.opcResourceMaterializer = &page;
    // With deferred deletion the caller owns the objects read, hence the unique_ptrs. They are
    // described after close to show that they do not need an open file.
    file.options.deferred_delete = true;
    EXPECT_OK(file.open());
    std::vector<std::unique_ptr<WT_Object>> kept;
    while (file.read_next_object() == WT_Result::Success) kept.emplace_back(file.current_object());
    EXPECT_EQ(file.read_next_object(), WT_Result::Need_More_Data);
    EXPECT_OK(file.close());

    Trace seen;
    for (const auto& object : kept) seen.push_back(describe(*object));
    EXPECT_EQ(seen, (Trace{"DWF_Header", "Polyline 0,0 1,0", "Polyline 1,0 3,0", "End_Of_DWF"}));
}

TEST(PageFactory, MakesThePagesClassesAndNoOthers) {
    WT_XAML_Class_Factory factory;
    const std::unique_ptr<WT_File> file(factory.Create_File());
    EXPECT_EQ(file->toolkit_revision(), 700);
    const std::unique_ptr<WT_Polyline> copy(factory.Create_Polyline(line));
    // Writing the copy proves its class, since a plain WT_Polyline is refused by a page, as tested
    // above.
    EXPECT_EQ(trace(write([&](WT_File& page) { copy->serialize(page); })), Trace{describe(line)});

    // The copy drops the scale of 2 and equals a pattern with the default scale.
    WT_Fill_Pattern scaled(WT_Fill_Pattern::Diamonds);
    scaled.set_scale(2);
    EXPECT_TRUE(*std::unique_ptr<WT_Fill_Pattern>(factory.Create_Fill_Pattern(scaled)) ==
                WT_Fill_Pattern(WT_Fill_Pattern::Diamonds));
    EXPECT_EQ(std::unique_ptr<WT_Font_Option_Height>(factory.Create_Font_Option_Height(7))->value(), 7);
    EXPECT_THROW(factory.Create_Plot_Optimized(), DWFNotImplementedException);
}

TEST(MemoryFile, TakesThePagesObjectsAsOpcodesAndGivesThemToVirtualActions) {
    WT_XAML_Memory_File out;
    EXPECT_OK(out.open());
    EXPECT_OK(WT_XAML_Line_Weight(3).serialize(out));
    EXPECT_OK(out.flush());
    EXPECT_OK(out.close());
    EXPECT_EQ(std::string(out.bytes().begin(), out.bytes().end()), "(W2D V06.01)\r\n(LineWeight 3)");

    struct Watcher : WT_XAML_Memory_File {
        using WT_XAML_Memory_File::WT_XAML_Memory_File;
        // Returns the weight as if it were a result code, so that read_and_dispatch_next shows
        // that the override ran: first 0 for the header, then 3.
        WT_Result process_line_weight(WT_Line_Weight& weight) override { return WT_Result::Enum(weight.weight()); }
    } in(out.bytes());
    EXPECT_OK(in.open());
    for (const int expected : {0, 3}) {
        EXPECT_EQ(in.read_and_dispatch_next(), expected);
        delete in.current_object();
    }
}

}  // namespace
}  // namespace xaml_test
