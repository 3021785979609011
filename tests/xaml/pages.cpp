/*
 * Writes pages through WT_XAML_File into strings, reads them back through the file's own loop, and
 * turns them into text or pixels that a test can compare. The Page holds the documents and parts,
 * and also serves the file as its source and sink of parts, so it has to outlive the file's use of
 * it. Reading hands each current object to a visitor, from which the traces build their lines. For
 * a picture the same strings are packed as an XPS file, drawn by mutool and sampled in logical
 * coordinates.
 */
#include "tests/xaml/pages.h"

#include "tests/support/streams.h"
#include "tests/support/zip.h"

namespace xaml_test {
namespace {

using namespace DWFCore;
using namespace testing_support;

// The sheet of 10 inches is drawn at 100 dots per inch, which gives 1000 pixels for 10000 logical
// units. These two numbers, the -r option and the page size in the package must change together.
constexpr int picture_side = 1000;
constexpr int units_per_pixel = 10;

class From_Archive : public DWFBufferInputStream {
public:
    From_Archive(std::string bytes, std::shared_ptr<Budget> budget)
        : DWFBufferInputStream(std::move(bytes)), m_budget(std::move(budget)) {}
    std::shared_ptr<Budget> budget() const override { return m_budget; }

private:
    std::shared_ptr<Budget> m_budget;
};

// The included list expands to one comparison per class, so a class added there gets its name here
// too. An id outside the list gives "?".
std::string class_name(WT_Object::WT_ID id) {
#define WT_CLASS(Name, field, number, kind) \
    if (id == WT_Object::Name##_ID) return #Name;
#include "dwf/duzizu/classes.def"
    return "?";
}

std::string text(std::span<const WT_Logical_Point> points) {
    std::string all;
    for (const auto [x, y] : points) all += ' ' + std::to_string(x) + ',' + std::to_string(y);
    return all;
}

std::string numbers(const auto& values) {
    std::string all;
    for (const auto value : values) all += ' ' + std::to_string(value);
    return all;
}

// The first cast that fits decides. A class without a branch gives an empty text, so a trace shows
// just its name, and two such objects with different values look alike. The alpha of a colour is
// not shown either.
std::string value_text(const WT_Object& object) {
    if (auto* set = dynamic_cast<const WT_Point_Set_Data*>(&object)) return text(set->points());
    if (auto* set = dynamic_cast<const WT_Contour_Set*>(&object))
        return numbers(set->counts()) + ':' + text(set->points());
    if (auto* e = dynamic_cast<const WT_Ellipse*>(&object)) {
        return text(Points{e->centre()}) +
               numbers(std::vector<int64_t>{e->major(), e->minor(), e->start(), e->end(), e->tilt()});
    }
    if (auto* label = dynamic_cast<const WT_Text*>(&object)) {
        return text(Points{label->position()}) + ' ' + DWFString(label->string().units()).utf8();
    }
    if (auto* color = dynamic_cast<const WT_Color*>(&object)) {
        char digits[16];
        std::snprintf(digits, sizeof digits, " #%02X%02X%02X", color->rgba().r, color->rgba().g, color->rgba().b);
        return digits;
    }
    if (auto* fill = dynamic_cast<const WT_Fill*>(&object)) return fill->fill() ? " on" : " off";
    if (auto* visibility = dynamic_cast<const WT_Visibility*>(&object)) return visibility->visible() ? " on" : " off";
    if (auto* weight = dynamic_cast<const WT_Line_Weight*>(&object)) return numbers(std::array{weight->weight()});
    if (auto* pattern = dynamic_cast<const WT_Line_Pattern*>(&object)) return numbers(std::array{pattern->value()});
    if (auto* index = dynamic_cast<const WT_Macro_Index*>(&object)) return numbers(std::array{index->index()});
    return "";
}

// A loop that ends early fails the test but still returns the lines gathered so far, which helps
// to find the place.
Trace trace_of(const Page& page, bool only_drawables) {
    Trace lines;
    const WT_Result end = read(page, [&](WT_Object& object, WT_XAML_File&) {
        const bool frame =
            object.class_id() == WT_Object::DWF_Header_ID || object.class_id() == WT_Object::End_Of_DWF_ID;
        if (only_drawables ? object.object_kind() == WT_Object::Drawable : !frame) lines.push_back(describe(object));
    });
    EXPECT_EQ(end, WT_Result::End_Of_Drawing);
    return lines;
}

// The smallest package around the page that a viewer takes.
std::string packed(const Page& page) {
    const std::string xps = "http://schemas.microsoft.com/xps/2005/06";
    Entries entries = {
        {"_rels/.rels", "<Relationships><Relationship Id='a' Type='" + xps +
                            "/fixedrepresentation' Target='/a.fdseq'/></Relationships>"},
        {"a.fdseq", "<FixedDocumentSequence><DocumentReference Source='/a.fdoc'/></FixedDocumentSequence>"},
        {"a.fdoc", "<FixedDocument><PageContent Source='/a.fpage'/></FixedDocument>"},
        {"a.fpage", "<FixedPage xmlns='" + xps +
                        "' Width='960' Height='960'><Canvas RenderTransform='0.096,0,0,0.096,0,0'>" + page.xaml +
                        "</Canvas></FixedPage>"}};
    // Part names start with a slash and zip entries do not; the comparison yields 1 or 0 as the
    // number of characters to skip.
    for (const auto& [name, bytes] : page.parts) entries[name.substr(name[0] == '/')] = bytes;
    return zipOf(entries);
}

}  // namespace

WT_Result Page::getPartOutputStream(const DWFString& content_type, DWFString& name,
                                    std::unique_ptr<DWFOutputStream>& stream) {
    // Starting at 100000000000 keeps the number at twelve digits, so the name has the shape of a
    // GUID and names sort in the order they were asked for. Page::dictionary relies on that order
    // when it takes the first entry.
    const std::string type = content_type.utf8(), number = std::to_string(100000000000 + parts.size());
    // What follows the last separator becomes the ending, as png from image/png. Without a
    // separator, npos + 1 is 0 and the whole type is used.
    const std::string ending =
        type.ends_with("obfuscated-opentype") ? "odttf" : type.substr(type.find_last_of("/+-") + 1);
    name = "/0A1B2C3D-4E5F-6071-8293-" + number + "." + ending;
    stream = std::make_unique<IntoString>(parts[name.utf8()]);
    return WT_Result::Success;
}

WT_Result Page::getPartInputStream(const DWFString& uri, std::unique_ptr<DWFInputStream>& stream) {
    if (uri == u"throws") throw DWFIOException(u"Failed to open file");
    if (uri == u"takes too much") throw DWFMemoryException(u"Failed to open archived file");
    const auto found = parts.find(uri.utf8());
    if (found == parts.end()) return WT_Result::Open_Failed;
    stream = std::make_unique<From_Archive>(found->second, budget);
    return WT_Result::Success;
}

// The file keeps plain pointers to the page, so the page must stay where it is until the file is
// closed. Its transform must be set before this call.
void attach(WT_XAML_File& file, Page& page) {
    file.set_file_mode(WT_File::Write);
    file.xamlOutputStream = std::make_unique<IntoString>(page.xaml);
    file.w2xOutputStream = std::make_unique<IntoString>(page.w2x);
    file.opcResourceSerializer = &page;
    file.opcResourceMaterializer = &page;
    EXPECT_OK(file.setPageTransform(page.transform, 10, 10, 1));
}

Page write(const std::function<void(WT_XAML_File&)>& draw, const WT_Matrix2D& transform) {
    Page page;
    page.transform = transform;
    WT_XAML_File file;
    attach(file, page);
    EXPECT_OK(file.open());
    draw(file);
    EXPECT_OK(file.close());
    return page;
}

Page by_hand(const std::string& markup, const std::string& side_elements) {
    return {"<Canvas>" + markup + "</Canvas>",
            "<W2X VersionMajor='7' VersionMinor='0' NamePrefix='N'>" + side_elements + "</W2X>"};
}

// The page is a copy, so the file works on parts that the caller does not share.
WT_Result read(Page page, const std::function<void(WT_Object&, WT_XAML_File&)>& visit, WT_File* copy) {
    WT_XAML_File file;
    file.set_file_mode(WT_File::Read);
    file.sharedWork = page.shared_work;
    file.xamlInputStream = std::make_unique<From_Archive>(page.xaml, page.budget);
    if (!page.w2x.empty()) file.w2xInputStream = std::make_unique<From_Archive>(page.w2x, page.budget);
    file.opcResourceMaterializer = &page;
    EXPECT_OK(file.setPageTransform(page.transform, 10, 10, 1));
    WT_Result result = file.open();
    // The visit comes before the result is tested, so the object that arrives with the end or with
    // an error is seen too. If open fails, the loop is skipped and that result is returned.
    while (result == WT_Result::Success) {
        result = copy ? file.read_and_dispatch_next_into(*copy) : file.read_and_dispatch_next();
        if (file.current_object()) visit(*file.current_object(), file);
    }
    EXPECT_OK(file.close());
    return result;
}

std::string describe(const WT_Object& object) { return class_name(object.class_id()) + value_text(object); }

Trace trace(const Page& page) { return trace_of(page, false); }

Trace drawables(const Page& page) { return trace_of(page, true); }

size_t count(std::string_view text, std::string_view piece) {
    size_t found = 0;
    // Moving on by one character counts overlapping pieces too: "aa" is found twice in "aaa".
    for (size_t at = text.find(piece); at != text.npos; at = text.find(piece, at + 1)) ++found;
    return found;
}

void expect_well_formed(const Page& page) {
    const Scratch folder;
    std::string command = "xmllint --noout";
    int number = 0;
    // The page must have at least one part, because dictionary() reads the first entry without a
    // check.
    for (const std::string* document : {&page.xaml, &page.w2x, &page.dictionary()}) {
        command += " " + shellWord(writeFile(folder / std::to_string(++number), *document).native());
    }
    const CommandResult run = runCommand(command);
    EXPECT_EQ(run.status, 0) << run.output;
}

Picture::Picture(const Page& page) {
    const Scratch folder;
    const std::string source = shellWord(writeFile(folder / "page.xps", packed(page)).native());
    const auto draw = [&](const std::filesystem::path& picture) {
        return runCommand("mutool draw -q -r 100 -c rgb -o " + shellWord(picture) + " " + source);
    };
    const CommandResult run = draw(folder / "page.ppm");
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_EQ(count(run.output, "error"), 0u) << run.output;
    if (const char* kept = std::getenv("XAML_PICTURES")) {
        draw(std::filesystem::path(kept) / testing::UnitTest::GetInstance()->current_test_info()->name() += ".png");
    }
    m_pixels = readFile(folder / "page.ppm");
    // Keeps the last 3,000,000 bytes, which cuts off the header of the picture without reading it.
    // A shorter file stays whole, and at() then throws for bytes beyond its end.
    m_pixels.erase(0, m_pixels.size() - std::min<size_t>(m_pixels.size(), 3 * picture_side * picture_side));
}

uint32_t Picture::at(int32_t x, int32_t y) const {
    // Rows run downwards while y runs upwards: for (1000, 9530) the row is 999 - 953 = 46 and the
    // column 100. Both coordinates must be from 0 to 9999, or the index leaves its row or the
    // picture.
    const size_t first = 3 * ((picture_side - 1 - y / units_per_pixel) * picture_side + x / units_per_pixel);
    // The cast to uint8_t comes first because char may be signed, and 0xFF would otherwise spread
    // into the higher bits.
    const auto channel = [&](size_t i) { return uint32_t{static_cast<uint8_t>(m_pixels.at(first + i))}; };
    return channel(0) << 16 | channel(1) << 8 | channel(2);
}

double Picture::ink(const WT_Logical_Box& box) const {
    double inked = 0, all = 0;
    // Both edges of the box are sampled. A box with min above max has no samples, and the share is
    // then 0 / 0.
    for (int32_t y = box.min.y; y <= box.max.y; y += units_per_pixel) {
        for (int32_t x = box.min.x; x <= box.max.x; x += units_per_pixel, ++all) inked += at(x, y) != 0xFFFFFF;
    }
    return inked / all;
}

}  // namespace xaml_test
