#pragma once

#include "Common/LoadContext.h"

namespace dwffilter {

// Replaces the contents of `vector` by the context's drawing, placed on its paper, and sets the context's units code.
// A drawing that breaks off after a line or polygon counts as loaded. REQUIRES: the context is open.
int ConvertW2dToVector(LoadContext& context, Vector* vector, ImageDecodeFunction decodeImage);

}  // namespace dwffilter
