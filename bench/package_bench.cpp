// What one page of a large package costs, and how the cost of reading grows with sheets, resources and properties.

#include <cstdlib>
#include <functional>
#include <memory>
#include <random>
#include <stdexcept>
#include <string>

#include "Common/dwffilter.h"
#include "bench/measure.h"
#include "dwf/package/Manifest.h"
#include "dwf/package/reader/PackageReader.h"

namespace {

using namespace DWFPackaging;

// The counts multiply: 1,000 sheets with one resource of 5,000 lines hold five million lines in
// all.
struct Shape {
    int sheets = 1;
    int resources = 1;  // in each sheet, as are the properties
    int properties = 0;
    int lines = 1;  // in each resource
};

// The engine starts afresh in each call, so the same number of lines gives the same text again.
std::string drawing(int lines) {
    std::minstd_rand random;
    const auto point = [&] { return ' ' + std::to_string(random() % 9000) + ',' + std::to_string(random() % 9000); };
    std::string text = "(W2D V06.00)";
    for (int line = 0; line < lines; ++line) text += "\nL" + point() + point();
    return text + "\n(EndOfDWF)";
}

// Calls the piece in order with "0", "1" and so on. writeArchive relies on one call for each
// number, because its piece for a sheet also writes that sheet's files.
std::string repeated(int count, const std::function<std::string(const std::string& number)>& piece) {
    std::string text;
    for (int number = 0; number < count; ++number) text += piece(std::to_string(number));
    return text;
}

// Writes the files of each sheet while it puts together that sheet's section of the manifest. The
// manifest itself therefore goes in last, once all sections are known, and closing the archive
// ends the work.
void writeArchive(const DWFFile& file, const Shape& shape) {
    DWFZipFileDescriptor archive(file, DWFZipFileDescriptor::eZipFastest);
    archive.open();
    const auto add = [&](const std::string& name, const std::string& bytes) {
        // The stream of an entry is owned here and destroyed at the end of the statement, before
        // the next entry is begun.
        writeAll(*std::unique_ptr<DWFOutputStream>(archive.zip(name, archive.mode(), {}, true)), bytes);
    };
    // Made once and stored for every resource; the list of properties is likewise shared by all
    // the descriptors.
    const std::string page = drawing(shape.lines);
    const std::string properties = repeated(shape.properties, [](const std::string& number) {
        return "<Property name='name " + number + "' value='value " + number + "' category='bench'/>";
    });

    const std::string sections = repeated(shape.sheets, [&](const std::string& sheet) {
        // The same list is needed twice under different element names, in the descriptor and in
        // the manifest, and both must give the path under which the file was added: resource 0 of
        // sheet 3 is "3/0".
        const auto resources = [&](const std::string& element) {
            return repeated(shape.resources, [&](const std::string& number) {
                return '<' + element + " role='2d streaming graphics' mime='application/x-w2d' href='" + sheet + '/' +
                       number + "' objectId='" + number + "'/>";
            });
        };
        for (int number = 0; number < shape.resources; ++number) add(sheet + '/' + std::to_string(number), page);
        add(sheet + "/descriptor.xml", "<Page><Paper units='in' width='11' height='8.5'/><Properties>" + properties +
                                           "</Properties><Resources>" + resources("GraphicResource") +
                                           "</Resources></Page>");
        return "<Section type='com.rovuzoda.dwf.ePlot' name='" + sheet + "'><Toc><Resource role='descriptor'" +
               " mime='text/xml' href='" + sheet + "/descriptor.xml'/>" + resources("Resource") + "</Toc></Section>";
    });
    add("manifest.xml", "<Manifest><Sections>" + sections + "</Sections></Manifest>");
    archive.close();
}

// The archive is finished in a temporary file of its own and then copied behind the 12 bytes of
// the package header. The flush makes the bytes reach the file before a reader opens it by name.
// The caller owns the result.
std::unique_ptr<DWFTempFile> makePackage(const Shape& shape) {
    const std::unique_ptr<DWFTempFile> archive(DWFTempFile::Create(u"bench", true));
    writeArchive(archive->file(), shape);

    std::unique_ptr<DWFTempFile> package(DWFTempFile::Create(u"bench", true));
    writeAll(*package->getOutputStream(), "(DWF V06.00)");
    copyStream(*DWFFileInputStream::Open(archive->file()), *package->getOutputStream());
    package->getOutputStream()->flush();
    return package;
}

// The manifest, every descriptor, and the value of every property.
void readStructure(const DWFFile& file) {
    DWFPackageReader reader(file);
    for (DWFSection* section : reader.getManifest()->getSections()) {
        // The properties were written to the descriptor and not to the manifest, so they can be
        // asked for only after this.
        section->readDescriptor();
        for (const DWFProperty* property : section->getProperties())
            if (property->value().empty()) throw std::runtime_error("a property has lost its value");
    }
}

// Asks through the filter's entry point, as an application would. Pages count from one, and the
// page that comes back is compared with the one wanted, so that an answer about another page
// cannot pass as a fast one.
void loadPage(const DWFFile& file, int page) {
    FileInfoRecord info{};
    PageOptions options{0, 0, page};
    InfoRequest request{};
    request.fileName = file.name().c_str();
    request.info = &info;
    request.pageOptions = &options;
    if (fltInfo(&request) != FLT_SUCCESS || info.page != page) throw std::runtime_error("the page did not load");
}

// Each large shape is four times the small one, so linear cost gives a ratio near 4 and quadratic
// cost one near 16; the target of 4.5 tells them apart.
void reportGrowth(const char* what, const Shape& large, const Shape& small) {
    const auto cost = [](const Shape& shape) {
        // Made outside the timed work, so that writing the package does not count.
        const auto package = makePackage(shape);
        return bench::seconds([&] { readStructure(package->file()); }, 3);
    };
    bench::report(what, cost(large), cost(small), 4.5);
}

// Inflating the other pages would take many times as long as everything that is measured here.
void reportOnePage() {
    constexpr int kLines = 5000;
    // Both packages have to exist before TMP is changed, since making them takes temporary files.
    const auto set = makePackage({.sheets = 1000, .lines = kLines}), single = makePackage({.lines = kLines});
    setenv("TMP", "/dev/null", 1);  // from here on, whatever needs a temporary file fails
    // The baseline reads the structure of the same large package and loads the page from a package
    // that has no other, which is the least that loading page 500 can be expected to take.
    bench::report("one page of 1,000 / manifest, descriptors and that page",
                  bench::seconds([&] { loadPage(set->file(), 500); }),
                  bench::seconds([&] { readStructure(set->file()), loadPage(single->file(), 1); }), 1.5);
}

}  // namespace

int main() {
    reportGrowth("10,000 sheets / 2,500", {.sheets = 10000}, {.sheets = 2500});
    reportGrowth("10,000 resources in one section / 2,500", {.resources = 10000}, {.resources = 2500});
    reportGrowth("100,000 paged properties / 25,000", {.properties = 100000}, {.properties = 25000});
    // Has to stay last: it changes TMP for the rest of the process, and the reports above make
    // packages.
    reportOnePage();
}
