// What reading a deflated entry costs beside zlib itself, and how an archive's cost grows with its entries.

#include <memory>
#include <random>
#include <string>

#include "bench/measure.h"
#include "dwfcore/TempFile.h"
#include "dwfcore/Zlib.h"
#include "dwfcore/zip/FileDescriptor.h"

namespace {

using namespace DWFCore;
using Zip = DWFZipFileDescriptor;

// The generator has its default seed, so every call gives the same text for a size. Lines are at
// most 12 bytes long and are kept whole, so the text may exceed `size` by up to 11 bytes.
std::string coordinates(size_t size) {
    std::minstd_rand random;
    std::string text;
    while (text.size() < size) {
        text += "L " + std::to_string(random() % 9000) + ',' + std::to_string(random() % 9000) + '\n';
    }
    return text;
}

DWFString entryName(int number) { return "sections/" + std::to_string(number) + "/page.xml"; }

void writeArchive(const DWFFile& file, int entries, std::string_view content) {
    Zip zip(file, Zip::eZipFastest);
    zip.open();
    for (int number = 0; number < entries; ++number) {
        // The entry's stream is destroyed at the end of each turn, so it is gone before the next
        // entry begins and before the archive is closed.
        const std::unique_ptr<DWFOutputStream> entry(zip.zip(entryName(number), zip.mode(), {}, true));
        writeAll(*entry, content);
    }
    zip.close();
}

// As a package reader does it: one index, and a descriptor for each entry.
void readArchive(const DWFFile& file, int entries) {
    unzLocal_EntryIndex index;
    for (int number = 0; number < entries; ++number) {
        Zip zip(file, Zip::eUnzip);
        zip.openIndexed(&index);
        // A search that must fail: numbers are written from 0 up, while this asks for -1, -2 and
        // so on. Misses are thus timed along with hits.
        zip.locate(entryName(-number - 1));
        const std::unique_ptr<DWFInputStream> entry(zip.unzip(entryName(number)));
        drainStream(*entry);
    }
}

// The input may run on past the entry, to the end of the archive, since a deflate stream marks its
// own end. The loop stops when a run yields nothing.
uLong inflateWithCrc(std::string_view deflated) {
    Inflater zlib;
    zlib.feed(deflated.data(), deflated.size());
    Bytef block[kStreamBlockBytes];
    uLong crc = 0;
    while (const size_t count = zlib.run(block, sizeof block, Z_SYNC_FLUSH).produced) crc = crc32_z(crc, block, count);
    return crc;
}

}  // namespace

int main() {
    const std::unique_ptr<DWFTempFile> scratch(DWFTempFile::Create(u"_zip_bench_", true));
    const DWFFile& file = scratch->file();

    // One entry of 40 MB, so that opening the archive hardly counts beside the inflating.
    writeArchive(file, 1, coordinates(40 << 20));
    const std::string archive = readAll(*DWFFileInputStream::Open(file));
    // The compressed data follows the local header and the name, here the 19 bytes of
    // "sections/0/page.xml". This holds for the first entry alone, and only while its header has
    // no extra field.
    const std::string_view deflated = std::string_view(archive).substr(sizeof(ZipLocalHeader) + entryName(0).chars());
    bench::report("reading a deflated entry / zlib's inflate and CRC", bench::seconds([&] { readArchive(file, 1); }),
                  bench::seconds([&] { inflateWithCrc(deflated); }), 1.2);

    const std::string page = coordinates(100);
    // Writing comes first because it leaves the archive that is then read.
    const auto costs = [&](int entries) {
        const double writing = bench::seconds([&] { writeArchive(file, entries, page); }, 3);
        return std::pair(writing, bench::seconds([&] { readArchive(file, entries); }, 3));
    };
    // The second count is four times the first, so linear cost gives a ratio near 1 in the reports
    // below, and quadratic cost one near 4. Both counts stay under the 65,535 entries of a plain
    // ZIP directory.
    const auto few = costs(15'000), many = costs(60'000);
    bench::report("writing 60,000 entries / four times 15,000", many.first, 4 * few.first, 1.0);
    bench::report("opening and reading 60,000 entries / four times 15,000", many.second, 4 * few.second, 1.0);
}
