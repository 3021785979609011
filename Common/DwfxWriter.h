#pragma once

#include "Common/dwffilter.h"

namespace dwffilter {

// Writes the drawing as a DWFx package of one sheet, 11 by 8.5 inches, on which it stands as large as the margins
// allow. The result is that of the first failure. Only a name without a folder goes through the kernel's file
// routines, and so through a host's redirection of them.
// REQUIRES: the extents are those of the objects.
int WriteDwfxPackage(Vector& drawing, const char16_t* fileName);

}  // namespace dwffilter
