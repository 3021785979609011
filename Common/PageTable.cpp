#include "Common/PageTable.h"

#include <algorithm>

#include "Common/limits.h"
#include "dwf/package/Manifest.h"
#include "dwf/package/SectionKinds.h"
#include "dwfcore/MIME.h"

namespace dwffilter {

using namespace DWFPackaging;

namespace {

bool IsPage(const DWFResource& resource) {
    return resource.mime().empty() || resource.mime() == DWFCore::DWFMIME::kW2D;
}

// Whether the archive has any for the resource.
bool HasBytes(DWFResource& resource) try {
    const auto stream = Noticed(resource.getInputStream());
    return stream && stream->available() > 0;
} catch (const DWFCore::DWFDoesNotExistException&) {
    return false;
}

PageEntry EntryOf(DWFResource& resource) {
    if (!HasBytes(resource)) return {};
    const auto* graphic = dynamic_cast<const DWFGraphicResource*>(&resource);
    return {&resource, graphic ? std::optional(graphic->transform()) : std::nullopt};
}

// A descriptor that is broken is done without: the manifest lists the resources too, if without their transforms.
// False when it was too much for the package's budget, which makes each further attempt as costly and as vain.
bool ReadDescriptor(DWFSection& section) try {
    section.readDescriptor();
    return true;
} catch (const DWFCore::DWFMemoryException&) {
    throw;  // the descriptor may be sound, and the page would come out at another scale
} catch (const DWFCore::DWFOverflowException&) {
    return false;
} catch (const DWFCore::DWFException&) {
    return true;
}

void AddPages(DWFSection& section, bool isRefused, std::vector<PageEntry>& pages) {
    const auto* sheet = dynamic_cast<const DWFEPlotSection*>(&section);
    for (DWFResource* resource : section.getResourcesByMIME()) {
        if (!IsPage(*resource)) continue;
        pages.push_back(EntryOf(*resource));
        pages.back().paper = sheet ? sheet->paper() : nullptr;
        pages.back().isRefused = isRefused;
    }
}

}  // namespace

bool IsSheet(const DWFSection& section) {
    return dynamic_cast<const DWFEPlotSection*>(&section) || dynamic_cast<const DWFEModelSection*>(&section);
}

std::unique_ptr<PageTable> BuildDwf6PageTable(const char16_t* fileName) try {
    auto table = std::make_unique<PageTable>(fileName);
    DWFPackageReader::tPackageInfo info;
    table->reader.getPackageInfo(info);
    if (info.type != DWFPackageReader::tPackageInfo::eDWFPackage) return nullptr;

    const auto sections = Noticed(table->reader.getManifest()->getSections());
    for (bool affordable = true; sections->valid(); sections->next()) {
        const DWFCore::RefusalWatch watch;
        affordable = affordable && ReadDescriptor(*sections->get());
        AddPages(*sections->get(), !affordable || watch.refused(), table->pages);
        table->sheetCount += IsSheet(*sections->get());
        watch.forgive();  // the other pages lack nothing
    }
    std::ranges::stable_partition(table->pages, [](const PageEntry& page) { return page.resource != nullptr; });
    return table;
} catch (const std::exception&) {
    return nullptr;
}

PageStream::PageStream(const PageEntry& page) {
    if (page.resource) m_stream = Noticed(page.resource->getInputStream());
}

size_t PageStream::read(void* buffer, size_t bytes) try {
    if (!m_stream || m_failed) return 0;
    const size_t count = m_stream->read(buffer, bytes);
    m_position += count;
    m_failed = m_position > limits::kPageBytes;
    return m_failed ? 0 : count;
} catch (const std::exception&) {
    m_failed = true;
    return 0;
}

void PageStream::skip(uint64_t bytes) {
    char block[16 * 1024];
    while (bytes > 0) {
        const size_t count = read(block, std::min<uint64_t>(bytes, sizeof block));
        if (count == 0) return;
        bytes -= count;
    }
}

bool PageStream::finish() {
    skip(UINT64_MAX);
    return !m_failed;
}

}  // namespace dwffilter
