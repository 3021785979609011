#pragma once

#include "Common/LoadContext.h"
#include "dwf/package/Section.h"

namespace dwffilter {

// Adds a XAML page to the context's vector through the drawing actions, and makes its paper's colour the background.
// FLT_READ_FAILED when the package lacks its part or its side file. All pages share the context's allowance.
// REQUIRES: the section has read its descriptor.
int LoadFixedPage(LoadContext& context, DWFPackaging::DWFSection& section, DWFPackaging::DWFResource& page,
                  ImageDecodeFunction decodeImage);

// From a paper's colour to the kernels', and back.
constexpr uint32_t SwapRedAndBlue(uint32_t color) {
    return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}

}  // namespace dwffilter
