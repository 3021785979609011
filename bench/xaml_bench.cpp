// Reading a fixed page against a bare pass of Expat over its two documents, and how writing and reading grow with
// the number of objects.

#include <expat.h>

#include <functional>
#include <random>
#include <string>

#include "bench/measure.h"
#include "dwf/XAML/class_factory.h"
#include "dwfcore/BufferStream.h"
#include "tests/support/streams.h"

using namespace DWFCore;
using testing_support::IntoString;

namespace {

// Keeps the documents of one page in memory: write fills the three strings, then read and
// bare_pass take markup and side_file from them. It is also the store for the page's parts, where
// a dictionary can be written but each request to read a part fails.
struct Page : WT_OpcResourceSerializer, WT_OpcResourceMaterializer {
    WT_Result getPartOutputStream(const DWFString&, DWFString& name,
                                  std::unique_ptr<DWFOutputStream>& stream) override {
        name = "dictionary.xml";
        stream = std::make_unique<IntoString>(dictionary);
        return WT_Result::Success;
    }
    WT_Result getPartInputStream(const DWFString&, std::unique_ptr<DWFInputStream>&) override {
        return WT_Result::Open_Failed;
    }

    // The caller sets the streams and options first, since this ends by opening the file. The file
    // keeps pointers to this Page, which must outlive it.
    void open(WT_XAML_File& file, WT_File::WT_File_Mode mode) {
        file.set_file_mode(mode);
        file.opcResourceSerializer = this;
        file.opcResourceMaterializer = this;
        // The scale of 0.001 makes the 11 by 8.5 sheet span 11,000 by 8,500 logical units, the
        // range that anywhere draws from.
        file.setPageTransform(WT_Matrix2D({0.001, 0, 0, 0, 0.001, 0, 0, 0, 1}), 11, 8.5, 1);
        file.open();
    }

    std::string markup, side_file, dictionary;
};

using Random = std::minstd_rand;

struct Case {
    const char* name;
    void (*draw)(WT_XAML_File& file, int number, Random& random);
    bool merging;
};

// Braces evaluate from left to right, so x takes the first random number and y the second.
WT_Logical_Point anywhere(Random& random) { return {int32_t(random() % 11'000), int32_t(random() % 8'500)}; }

template <class Drawable>
void shape(WT_XAML_File& file, int, Random& random) {
    WT_Logical_Point points[5] = {anywhere(random)};
    // Each step is from -100 to 100 in x and in y, as remainders of 0 and 200 show. Nothing holds
    // the walk to the sheet: from x = 0, four steps can lead to -400.
    for (int i = 1; i < 5; ++i)
        points[i] = points[i - 1] + WT_Logical_Point(random() % 201 - 100, random() % 201 - 100);
    Drawable(5, points, false).serialize(file);
}

void circle(WT_XAML_File& file, int, Random& random) {
    WT_XAML_Outline_Ellipse(anywhere(random), 40, 40).serialize(file);
}

// The rendition must be set before shape serializes. The number gives each object a URL of its
// own, so none can share its neighbour's.
void link(WT_XAML_File& file, int number, Random& random) {
    const std::string address = "http://example.org/" + std::to_string(number);
    file.wanted_rendition().url() = WT_URL(number, std::string_view(address), "A room");
    shape<WT_XAML_Polyline>(file, number, random);
}

void pattern(WT_XAML_File& file, int number, Random& random) {
    WT_Fill_Pattern bars(WT_Fill_Pattern::Vertical_Bars);
    // The point in 1000. keeps the division from being an integer one: object 500 gets a scale of
    // 1.5, where otherwise the first thousand would all get 1.
    bars.set_scale(1 + number / 1000.);
    file.wanted_rendition().fill_pattern() = bars;
    shape<WT_XAML_Polygon>(file, number, random);
}

constexpr Case cases[] = {
    {"polylines, a Path each", shape<WT_XAML_Polyline>, false},
    {"polylines in one Path", shape<WT_XAML_Polyline>, true},
    {"polygons", shape<WT_XAML_Polygon>, true},
    {"circles, a Path each", circle, false},
    {"circles in one Path", circle, true},
    {"links", link, true},
    {"patterns", pattern, true},
};

// Into the memory that the page has from the run before, so that its growth is not measured.
void write(Page& page, const Case& drawing, int count) {
    for (std::string* document : {&page.markup, &page.side_file, &page.dictionary}) document->clear();
    WT_XAML_File file;
    file.xamlOutputStream = std::make_unique<IntoString>(page.markup);
    file.w2xOutputStream = std::make_unique<IntoString>(page.side_file);
    file.options.allow_drawable_merging = drawing.merging;
    page.open(file, WT_File::Write);
    // Seeded alike in each run, so repeated runs draw the same objects, and the large page begins
    // with those of the small one.
    Random random;
    for (int number = 0; number < count; ++number) drawing.draw(file, number, random);
    file.close();
}

void read(Page& page, int count) {
    WT_XAML_File file;
    file.xamlInputStream = std::make_unique<DWFBufferInputStream>(page.markup.data(), page.markup.size());
    file.w2xInputStream = std::make_unique<DWFBufferInputStream>(page.side_file.data(), page.side_file.size());
    page.open(file, WT_File::Read);
    // Any result but Success ends the loop, a failure as well as the end, so the count is what
    // shows a short read. Each drawable takes one off: 0 is left if all came, a negative number if
    // there were too many.
    while (file.read_and_dispatch_next() == WT_Result::Success)
        count -= file.current_object()->object_kind() == WT_Object::Drawable;
    if (count != 0) std::printf("%d drawables were not read\n", count);
}

// Each document in one piece, with handlers that do nothing.
void bare_pass(const Page& page) {
    // The dictionary is left out because read does not take it in either.
    for (const std::string* document : {&page.markup, &page.side_file}) {
        const XML_Parser parser = XML_ParserCreate(nullptr);
        XML_SetElementHandler(
            parser, [](void*, const char*, const char**) {}, [](void*, const char*) {});
        // The last argument marks the final piece. Expat takes the length as an int, so a document
        // must stay below 2 GiB.
        XML_Parse(parser, document->data(), static_cast<int>(document->size()), true);
        XML_ParserFree(parser);
    }
}

}  // namespace

int main() {
    bench::keep_freed_memory();
    constexpr int few = 25'000, many = 4 * few;
    for (const Case& drawing : cases) {
        // Both pages last for the whole case, because the reading and the bare pass use what the
        // last write left in them.
        Page small, large;
        const double write_few = bench::seconds([&] { write(small, drawing, few); }, 3);
        const double write_many = bench::seconds([&] { write(large, drawing, many); }, 3);
        const double read_few = bench::seconds([&] { read(small, few); });
        const double read_many = bench::seconds([&] { read(large, many); });
        const std::string name = drawing.name;
        bench::report((name + ": reading / Expat").c_str(), read_many, bench::seconds([&] { bare_pass(large); }), 2.5);
        // The count grows from 25,000 to 100,000, so time in proportion to it gives a ratio of 4,
        // while quadratic work would come near 16.
        bench::report((name + ": reading four times as many").c_str(), read_many, read_few, 4);
        bench::report((name + ": writing four times as many").c_str(), write_many, write_few, 4);
    }
}
