#pragma once

#include "Common/LoadContext.h"

namespace dwffilter {

// Adds the graphics of all sections of a DWFx package to the context's vector, in their own coordinates. A resource
// that cannot be read does not stop the others; the result is the first such failure. Throws when the package, its
// manifest or a descriptor is broken. REQUIRES: the context is open, and its vector has a layer.
int LoadPackageGraphics(LoadContext& context, ImageDecodeFunction decodeImage);

}  // namespace dwffilter
