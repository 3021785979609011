// A libFuzzer target for the package model: reads all that a package holds, and writes it again as DWFx.
//
// Checksums and deflate would hide the documents from the mutations, so the input is a package unpacked: each entry is
// a form feed, its name, a line break and its bytes. One with "_rels/.rels" is DWFx.

#include <ranges>

#include "dwf/package/SectionKinds.h"
#include "dwf/package/content/ContentManager.h"
#include "dwf/package/content/ObjectDefinition.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwf/package/signature/Signature.h"
#include "dwf/package/writer/DWFXPackageWriter.h"
#include "dwf/presentation/ContentPresentationDocument.h"
#include "dwfcore/BufferStream.h"
#include "tests/support/zip.h"

namespace {

using namespace DWFPackaging;

std::string pack(std::string_view input) {
    testing_support::Entries entries;
    for (const auto piece : std::views::split(input, '\f')) {
        const std::string_view entry(piece.begin(), piece.end());
        if (const size_t end = entry.find('\n'); end != entry.npos)
            entries.emplace(entry.substr(0, end), entry.substr(end + 1));
    }
    return (entries.contains("_rels/.rels") ? "" : "(DWF V06.00)") + testing_support::zipOf(entries);
}

// A step may be refused, which must leave everything fit for the next.
bool attempt(auto&& step) {
    try {
        step();
        return true;
    } catch (const DWFException&) {
        return false;
    }
}

void readSection(DWFSection& section) {
    attempt([&] { section.readDescriptor(); });
    attempt([&] { section.getContentDefinition(); });
    attempt([&] { section.readContentPresentations(); });
    attempt([&] {
        const auto definition = section.getObjectDefinition();
        if (!definition) return;
        definition->linkInstances();
        definition->getInstanceProperties(u"1");
    });
    for (DWFResource* resource : section.getResourcesByRole()) {
        attempt([&] {
            if (const auto stream = resource->getInputStream()) drainStream(*stream);
            if (auto* signatures = dynamic_cast<DWFSignatureSection*>(&section)) signatures->getSignature(resource);
        });
    }
}

void readContents(DWFContentManager& manager) {
    for (DWFContent* content : manager.getContents()) {
        attempt([&] { content->load(); });
        if (DWFContentElement* element = content->findElement(u"front")) element->getAllProperties(true);
        content->removeEntity(u"gone");
    }
}

// The length of the input chooses the mode of merging, and whether there is a password.
void copyPackage(DWFPackageReader& reader, const DWFFile& target, size_t choice) {
    DWFManifest& manifest = *reader.getManifest();
    attempt([&] { reader.getCoreProperties(), reader.getCustomProperties(); });
    for (DWFSection* section : manifest.getSections()) readSection(*section);
    for (DWFSection* section : manifest.getGlobalSections()) readSection(*section);
    readContents(*manifest.getContentManager());

    const DWFString password = choice % 5 == 0 ? u"secret" : u"";
    DWFXPackageWriter writer(target, password);
    writer.requestContentMerge(choice % 3);
    for (DWFProperty* property : manifest.getProperties()) writer.getPackageProperties()->addProperty(property, false);
    for (DWFSection* section : manifest.getSections()) attempt([&] { writer.addSection(section); });
    for (DWFSection* section : manifest.getGlobalSections()) attempt([&] { writer.addSection(section); });
    if (DWFPackageContentPresentations* presentations = manifest.getContentPresentations())
        for (auto* presentation : presentations->getPresentations()) writer.addPresentation(presentation, false);
    const bool written = attempt([&] { writer.write({}, {}, {}, {}, {}, DWFZipFileDescriptor::eZipNone); });
    writer.restoreMergedContents();

    // Whatever it was made from, what has been written must open.
    if (written && password.empty() && !attempt([&] { DWFPackageReader(target).getManifest(); })) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const std::unique_ptr<DWFTempFile> target(DWFTempFile::Create(u"fuzz", true));
    DWFBufferInputStream package(pack({reinterpret_cast<const char*>(data), size}));
    DWFPackageReader reader(package);
    attempt([&] { copyPackage(reader, target->file(), size); });
    return 0;
}
