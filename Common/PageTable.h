#pragma once

// The pages of a DWF 6 package: its W2D resources, section after section. None is inflated before it is read.

#include <memory>
#include <optional>
#include <vector>

#include "Common/Kernel.h"
#include "dwf/package/GraphicResource.h"
#include "dwf/package/Metadata.h"
#include "dwf/package/Section.h"
#include "dwf/package/reader/PackageReader.h"

namespace dwffilter {

// From a page's coordinates to its paper.
using PageTransform = DWFPackaging::DWFGraphicResource::Matrix;

struct PageEntry {
    DWFPackaging::DWFResource* resource = nullptr;  // null for a page without bytes
    std::optional<PageTransform> transform;         // none when the section's descriptor does not give one
    const DWFPackaging::DWFPaper* paper = nullptr;  // likewise
    bool isRefused = false;  // the descriptor was too much for the package, so the page's scale is not known
};

struct PageTable {
    explicit PageTable(const char16_t* fileName) : reader(DWFCore::DWFFile(fileName)) {}

    DWFPackaging::DWFPackageReader reader;  // owns the resources
    std::vector<PageEntry> pages;           // those without bytes come last
    int32_t sheetCount = 0;
};

// Whether the section is a drawing or a model of its own, even one that is not shown.
bool IsSheet(const DWFPackaging::DWFSection& section);

// Null when the file is not a package that can be read. A broken descriptor costs no page.
std::unique_ptr<PageTable> BuildDwf6PageTable(const char16_t* fileName);

// The bytes of one page, inflated as they are read. A failure looks like the end of the page until `finish` is asked.
class PageStream {
public:
    explicit PageStream(const PageEntry& page);

    size_t read(void* buffer, size_t bytes);
    void skip(uint64_t bytes);
    std::shared_ptr<DWFCore::Budget> budget() const { return m_stream ? m_stream->budget() : nullptr; }
    // Reads the rest. False when the package could not deliver the whole page.
    bool finish();

private:
    NoticedPtr<DWFCore::DWFInputStream> m_stream;
    uint64_t m_position = 0;
    bool m_failed = false;
};

}  // namespace dwffilter
