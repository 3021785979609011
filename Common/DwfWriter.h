#pragma once

#include "Common/dwffilter.h"

namespace dwffilter {

// Writes the drawing as a classic, compressed DWF file of version 00.55. The result is that of the first failure.
// REQUIRES: the extents are those of the objects.
int WriteDwfFile(Vector& drawing, const char16_t* fileName);

}  // namespace dwffilter
