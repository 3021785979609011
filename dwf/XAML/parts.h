#pragma once

// How a page reaches the other parts of its package: its dictionary, fonts and images. The caller implements both.

#include <memory>

#include "dwf/duzizu/result.h"
#include "dwfcore/Stream.h"
#include "dwfcore/String.h"

class WT_OpcResourceSerializer {
public:
    virtual ~WT_OpcResourceSerializer() = default;

    // Adds a part to the package, and tells the name by which the page refers to it. The part is complete when its
    // stream is destroyed. The name of a font part must hold 32 hexadecimal digits.
    virtual WT_Result getPartOutputStream(const DWFCore::DWFString& content_type, DWFCore::DWFString& part_name,
                                          std::unique_ptr<DWFCore::DWFOutputStream>& stream) = 0;
};

class WT_OpcResourceMaterializer {
public:
    virtual ~WT_OpcResourceMaterializer() = default;

    // Opens the part that the page names so.
    virtual WT_Result getPartInputStream(const DWFCore::DWFString& uri,
                                         std::unique_ptr<DWFCore::DWFInputStream>& stream) = 0;
    // The same for a dictionary. A page can do without an image but not without that, so `Out_Of_Memory` ends it.
    virtual WT_Result getDictionaryInputStream(const DWFCore::DWFString& uri,
                                               std::unique_ptr<DWFCore::DWFInputStream>& stream) {
        return getPartInputStream(uri, stream);
    }
};
