#include "Common/PackageGraphics.h"

#include "Common/FixedPage.h"
#include "Common/Model.h"
#include "Common/Results.h"
#include "dwf/package/Manifest.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwf/package/reader/SectionDescriptorReader.h"

namespace dwffilter {

using namespace DWFPackaging;

namespace {

int LoadResource(LoadContext& context, DWFSection& section, DWFResource& resource, ImageDecodeFunction decodeImage) {
    if (resource.role() == DWFXML::Role::Graphics2D) return LoadFixedPage(context, section, resource, decodeImage);
    if (resource.role() == DWFXML::Role::Graphics3D) return LoadModel(context, resource);
    return FLT_SUCCESS;
}

// Only the known kinds of section can read their own descriptor.
bool IsOfKnownKind(DWFSection& section) { return dynamic_cast<DWFSectionDescriptorReader*>(&section) != nullptr; }

}  // namespace

int LoadPackageGraphics(LoadContext& context, ImageDecodeFunction decodeImage) {
    DWFPackageReader reader(DWFCore::DWFFile(context.fileName.c_str()));
    DWFPackageReader::tPackageInfo info;
    reader.getPackageInfo(info);

    int result = FLT_SUCCESS;
    for (const auto sections = Noticed(reader.getManifest()->getSections()); sections->valid(); sections->next()) {
        DWFSection& section = *sections->get();
        if (!IsOfKnownKind(section)) continue;
        section.readDescriptor();
        for (DWFResource* resource : section.getResourcesByRole()) {
            KeepFirstFailure(result, Guarded([&] { return LoadResource(context, section, *resource, decodeImage); }));
            context.allowance.settle(context.vector);
        }
    }
    return result;
}

}  // namespace dwffilter
