#pragma once

// From a vector to the rows that the host receives.

#include "Common/Kernel.h"

namespace dwffilter {

// Paints `vector` into `picture`, which has no data yet, at the size of the request and the depth of its bitmap.
// That bitmap gets the resolution and the palette.
int PaintVector(const LoadRequest& request, Vector* vector, Bitmap& picture);

// Hands the rows to the request's callback, from the top down.
int DeliverRows(const LoadRequest& request, Bitmap& picture);

}  // namespace dwffilter
