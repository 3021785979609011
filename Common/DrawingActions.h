#pragma once

#include "Common/dwffilter.h"

class WT_File;

namespace dwffilter {

// Makes `file` add what it reads to the vector of its load context, in W2D coordinates. Lines, polygons, triangle
// strips, ellipses, texts and images are drawn; other drawables, viewports and previews are passed over, and so are
// images without `decodeImage` or beyond the context's allowance. An action that fails leaves the reason in the
// context's status.
void InstallDrawingActions(WT_File& file, ImageDecodeFunction decodeImage);

}  // namespace dwffilter
