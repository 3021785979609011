/*
 * Loads the graphics of a package's sections into one vector and brings the resources of a section
 * to common units. For each section the descriptor is read, then its resources are loaded from the
 * lowest z-order up, and each one that drew something leaves a stretch: its first object and the
 * matrix to apply. `MoveObjects` applies the matrices at the end. The loaders report through the
 * context, whose `firstObject` and `toPaper` are cleared before each resource.
 */
#include "Common/PackageGraphics.h"

#include <algorithm>

#include "Common/DrawingScale.h"
#include "Common/FixedPage.h"
#include "Common/Model.h"
#include "Common/PageTable.h"
#include "Common/Results.h"
#include "dwf/package/GraphicResource.h"
#include "dwf/package/Manifest.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwf/package/reader/SectionDescriptorReader.h"

namespace dwffilter {

using namespace DWFPackaging;

namespace {

int LoadResource(LoadContext& context, DWFSection& section, DWFResource& resource, ImageDecodeFunction decodeImage) {
    if (resource.role() == DWFXML::Role::Graphics2D) return LoadFixedPage(context, section, resource, decodeImage);
    if (resource.role() == DWFXML::Role::Graphics3D) return LoadModel(context, resource);
    // Resources of other roles, such as fonts, are no failure.
    return FLT_SUCCESS;
}

// Only the known kinds of section can read their own descriptor.
bool IsOfKnownKind(DWFSection& section) { return dynamic_cast<DWFSectionDescriptorReader*>(&section) != nullptr; }

// From the bottom up.
std::vector<DWFResource*> ResourcesOf(DWFSection& section) {
    std::vector<DWFResource*> resources;
    for (DWFResource* resource : section.getResourcesByRole()) resources.push_back(resource);
    // What is not a graphic counts as 0, and equal orders keep the section's sequence, as the sort
    // is stable.
    std::ranges::stable_sort(resources, {}, [](const DWFResource* resource) {
        const auto* graphic = dynamic_cast<const DWFGraphicResource*>(resource);
        return graphic ? graphic->zOrder() : 0;
    });
    return resources;
}

// From the units of one fixed page to those of another on the same paper.
WT_Matrix2D Between(const WT_Matrix2D& page, const WT_Matrix2D& other) {
    // Gives an exact identity. Multiplying by an inverse could leave rounding errors, and
    // `LoadPackageGraphics` would then move objects for nothing.
    if (page == other) return {};
    WT_Matrix2D fromPaper;
    other.get_inverse(fromPaper);
    // If the page scales by 2 and the other by 4, then 10 units are 20 on paper and 5 units of the
    // other.
    return WT_Matrix2D(page).multiply(fromPaper);
}

}  // namespace

int LoadPackageGraphics(LoadContext& context, ImageDecodeFunction decodeImage) {
    DWFPackageReader reader(DWFCore::DWFFile(context.fileName.c_str()));
    DWFPackageReader::tPackageInfo info;
    reader.getPackageInfo(info);

    int result = FLT_SUCCESS;
    std::vector<Stretch> stretches;
    for (const auto sections = Noticed(reader.getManifest()->getSections()); sections->valid(); sections->next()) {
        // What has met a limit is refused as a whole, however many sheets follow.
        if (result == FLT_NO_MEMORY || context.watch.refused()) break;
        DWFSection& section = *sections->get();
        if (!IsOfKnownKind(section)) continue;
        section.readDescriptor();
        context.sheetCount += IsSheet(section);
        std::optional<WT_Matrix2D> lowest;
        for (DWFResource* resource : ResourcesOf(section)) {
            context.firstObject = nullptr;
            context.toPaper.reset();
            // A failure does not skip the lines below: objects added before it still get their
            // stretch.
            KeepFirstFailure(result, Guarded([&] { return LoadResource(context, section, *resource, decodeImage); }));
            context.allowance.settle(context.vector);
            if (!context.firstObject) continue;
            // Stays empty until a resource that drew something has a matrix, so it is set whenever
            // `toPaper` is.
            if (!lowest) lowest = context.toPaper;
            stretches.push_back(
                {context.firstObject, context.toPaper ? Between(*context.toPaper, *lowest) : WT_Matrix2D()});
        }
    }
    const bool oneUnit = std::ranges::all_of(stretches, &WT_Matrix2D::is_identity, &Stretch::matrix);
    if (!oneUnit) KeepFirstFailure(result, MoveObjects(context, stretches));
    return result;
}

}  // namespace dwffilter
