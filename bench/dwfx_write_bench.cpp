// What writing a DWFx package costs beyond deflating its entries, and how that grows with the number of sheets.

#include <zlib.h>

#include <random>
#include <string>
#include <vector>

#include "bench/measure.h"
#include "dwf/package/GraphicResource.h"
#include "dwf/package/SectionKinds.h"
#include "dwf/package/writer/DWFXPackageWriter.h"
#include "dwfcore/BufferStream.h"
#include "dwfcore/MIME.h"
#include "dwfcore/TempFile.h"
#include "dwfcore/zip/FileDescriptor.h"

namespace {

using namespace DWFPackaging;

// Used both by the package writer and by the zlib baseline. If the two differed, the ratio would
// compare compression levels and not the writer's own work.
constexpr int kLevel = 9;

// Each path has five points with coordinates from 0 to 9999: a move, then four lines, since
// further pairs after an M are lines. The default seed makes the markup the same in every run.
std::string paths(int count) {
    std::minstd_rand random;
    std::string markup;
    while (count--) {
        markup += R"(<Path Stroke="#000000" Data="M)";
        for (int point = 0; point < 5; ++point)
            markup += " " + std::to_string(random() % 10000) + "," + std::to_string(random() % 10000);
        markup += R"("/>)";
    }
    return markup;
}

// The seconds that it takes, without the making of the sheets.
double writeOnce(const DWFFile& file, int sheets, const std::string& markup) {
    // Declared before the writer, so the paper that the sections are given by address is destroyed
    // after it.
    const DWFPaper paper(297, 210, DWFPaper::eMillimeters);
    DWFXPackageWriter writer(file);
    while (sheets--) {
        auto* sheet = new DWFEPlotSection(u"sheet", {}, 0, {}, DWFPaper::kWhite, &paper);
        auto* graphic = new DWFGraphicResource({}, DWFXML::Role::Graphics2D, DWFXXML::kFixedPageMIME);
        graphic->setInputStream(new DWFBufferInputStream(markup.data(), markup.size()));
        // The extension is a single empty element, so it adds an entry to the sheet but next to
        // nothing to deflate.
        auto* extension = new DWFResource({}, DWFXML::Role::GraphicsExtension2D, DWFMIME::kXML);
        extension->setInputStream(new DWFBufferInputStream(std::string("<W2X/>")));
        sheet->addResource(graphic, true);
        sheet->addResource(extension, true);
        writer.addSection(sheet);
    }
    // Only this call is timed, and it runs once, since the writer and its sheets are built for a
    // single writing. Repeating is left to writePackage, which builds everything afresh.
    return bench::seconds([&] { writer.write({}, {}, {}, {}, {}, kLevel); }, 1);
}

// The best of five runs. Each writes to the same file, so what remains there afterwards is the
// package of the last run.
double writePackage(const DWFFile& file, int sheets, const std::string& markup) {
    double best = writeOnce(file, sheets, markup);
    for (int run = 1; run < 5; ++run) best = std::min(best, writeOnce(file, sheets, markup));
    return best;
}

// Returns the inflated content of each entry in the order of the directory. The file is opened
// twice: the directory handle walks the names, and the descriptor inflates the entry of each name.
// The loop reads before it steps on, so it needs an archive with at least one entry.
std::vector<std::string> entriesOf(const DWFFile& file) {
    DWFZipFileDescriptor archive(file, DWFZipFileDescriptor::eUnzip);
    archive.open();
    std::vector<std::string> entries;
    unzLocal_Archive* directory = unzLocal_OpenFile(file.name());
    unzLocal_EntryInfo info;
    do {
        std::string name;
        unzLocal_GetEntryInfo(directory, info, &name);
        entries.push_back(readAll(*std::unique_ptr<DWFInputStream>(archive.unzip(name))));
    } while (unzLocal_NextEntry(directory) == eZipOk);
    unzLocal_CloseArchive(directory);
    return entries;
}

void compareWithZlib(const char* what, const DWFFile& file, int sheets, const std::string& markup) {
    // Must come before entriesOf, which reads the package that this leaves in the file. The
    // baseline therefore deflates the very contents that the writer produced, and the time for
    // reading them back is not counted.
    const double writing = writePackage(file, sheets, markup);
    const std::vector<std::string> entries = entriesOf(file);
    // Kept outside the lambda, so the buffer only grows to fit the largest entry and is reused for
    // the others.
    std::vector<Bytef> deflated;
    const auto deflateAll = [&] {
        for (const std::string& entry : entries) {
            // compress2 takes the room available in `size` and puts the compressed length there,
            // so it is set anew for each entry. With compressBound the output always fits.
            uLongf size = compressBound(entry.size());
            deflated.resize(std::max<size_t>(deflated.size(), size));
            compress2(deflated.data(), &size, reinterpret_cast<const Bytef*>(entry.data()), entry.size(), kLevel);
        }
    };
    bench::report(what, writing, bench::seconds(deflateAll), 1.5);
}

}  // namespace

int main() {
    const std::unique_ptr<DWFTempFile> target(DWFTempFile::Create(u"dwfx-bench", true));
    const DWFFile& file = target->file();
    const std::string small = paths(100);

    compareWithZlib("writing one sheet of 250,000 paths / deflating its entries", file, 1, paths(250'000));
    // Some 200,000 paths in all, near the 250,000 of the single sheet, so the two ratios differ
    // mainly by what the extra sheets cost.
    compareWithZlib("writing 200 sheets of 1,000 paths / deflating their entries", file, 200, paths(1000));
    // Here the fixed cost of a sheet shows: its objects, their names and four entries.
    compareWithZlib("writing 1,000 sheets of 100 paths / deflating their entries", file, 1000, small);
    // Here the package is measured against itself: twice the sheets should take about twice the
    // time.
    bench::report("writing 2,000 sheets / 1,000 sheets", writePackage(file, 2000, small),
                  writePackage(file, 1000, small), 2);
}
