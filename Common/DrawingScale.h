#pragma once

#include <span>

#include "Common/LoadContext.h"
#include "dwf/duzizu/info/plot_info.h"
#include "dwf/duzizu/matrix.h"

namespace dwffilter {

// A matrix for the objects from `first` on, up to the first one of the next stretch.
struct Stretch {
    ObjectHandle first;
    WT_Matrix2D matrix;
};

// Moves the objects of each stretch. REQUIRES: they stand in the order of their objects.
int MoveObjects(LoadContext& context, std::span<const Stretch> stretches);

// Moves the objects of the context's vector from W2D coordinates onto the paper: by the page's transform where there
// is one, else as large as fits into the printable area. Sets the vector's extents and units, and the context's units
// code. Fails for a page that has overdrawn its allowance. REQUIRES: the vector's extents are those of its objects.
int ComputeDrawingScale(const WT_Plot_Info& stated, LoadContext& context);

}  // namespace dwffilter
