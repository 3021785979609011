#pragma once

#include "Common/LoadContext.h"
#include "dwf/package/Resource.h"

namespace dwffilter {

// Adds what a 3D stream has of lines and shells to the context's vector; see ModelHandlers.h. FLT_READ_FAILED when the
// package lacks the stream, or when that is cut or senseless; FLT_NO_MEMORY when it costs too much. REQUIRES: the
// resource's section has read its descriptor.
int LoadModel(LoadContext& context, DWFPackaging::DWFResource& resource);

}  // namespace dwffilter
