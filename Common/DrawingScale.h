#pragma once

#include "Common/LoadContext.h"
#include "dwf/duzizu/info/plot_info.h"

namespace dwffilter {

// Moves the objects of the context's vector from W2D coordinates onto the paper: by the page's transform where there
// is one, else as large as fits into the printable area. Sets the vector's extents and units, and the context's units
// code. Fails for a page that has overdrawn its allowance. REQUIRES: the vector's extents are those of its objects.
int ComputeDrawingScale(const WT_Plot_Info& stated, LoadContext& context);

}  // namespace dwffilter
