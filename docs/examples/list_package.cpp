// Lists the sections and resources of a DWF 6 or DWFx package. Link dwf_package.
//
//     list_package FILE

#include <iostream>

#include "dwf/package/Manifest.h"
#include "dwf/package/reader/PackageReader.h"

using namespace DWFPackaging;

int main(int argc, char** argv) try {
    if (argc != 2) {
        std::cerr << "usage: list_package FILE\n";
        return 2;
    }
    DWFPackageReader reader{DWFFile(argv[1])};
    for (DWFSection* section : reader.getManifest()->getSections()) {
        // Only the known kinds of section can read their descriptor, which adds the properties.
        if (section->writesDescriptorRoot()) section->readDescriptor();
        std::cout << section->title().utf8() << " (" << section->type().utf8() << ")\n";

        for (const DWFProperty* property : section->getProperties())
            std::cout << "  " << property->name().utf8() << " = " << property->value().utf8() << '\n';
        for (DWFResource* resource : section->getResourcesByRole()) {
            const std::unique_ptr<DWFInputStream> bytes = resource->getInputStream();
            std::cout << "  " << resource->role().utf8() << ": " << resource->href().utf8() << ", "
                      << (bytes ? drainStream(*bytes) : 0) << " bytes\n";
        }
    }
} catch (const DWFException& failure) {
    std::cerr << failure.what() << '\n';
    return 1;
}
