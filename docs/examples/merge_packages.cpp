// Makes one DWFx package of the sheets of several. Link dwf_writer.
//
//     for page in 1 2 3; do dwfhost convert set.dwf $page.dwfx --page $page; done
//     merge_packages set.dwfx 1.dwfx 2.dwfx 3.dwfx

#include <iostream>
#include <list>

#include "dwf/package/reader/PackageReader.h"
#include "dwf/package/writer/DWFXPackageWriter.h"
#include "dwfcore/zip/FileDescriptor.h"

using namespace DWFPackaging;

int main(int argc, char** argv) try {
    if (argc < 3) {
        std::cerr << "usage: merge_packages OUTPUT.dwfx INPUT.dwfx...\n";
        return 2;
    }
    DWFXPackageWriter writer{DWFFile(argv[1])};
    writer.requestContentMerge(DWFPackageWriter::eGather);  // so that the contents of the sheets come along
    std::list<DWFPackageReader> readers;                    // which must outlive the writing
    for (int i = 2; i < argc; ++i) {
        DWFPackageReader& reader = readers.emplace_back(DWFFile(argv[i]));
        for (DWFSection* section : reader.getManifest()->getSections()) writer.addSection(section);
    }
    writer.write(u"Example Ltd", u"merge_packages", u"1.0", u"Example Ltd", u"1.0", DWFZipFileDescriptor::eZipSmallest);
} catch (const DWFException& failure) {
    std::cerr << failure.what() << '\n';
    return 1;
}
