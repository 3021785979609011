#pragma once

// Reading the W2D stream of a load context: a whole file, or the chosen page of a package.

#include "Common/LoadContext.h"

namespace dwffilter {

// As an action of any kind, it does nothing.
template <class... Arguments>
WT_Result W2dStreamNoop(Arguments&...) {
    return WT_Result::Success;
}

// Opens `file` on the context's input and hands each object to the file's actions, up to the end of the stream or the
// first failure. The result is the context's status if that is a failure, else the stream's. Throws when a package
// cannot deliver its page, since nothing that was read of it can be trusted. REQUIRES: the context is open.
int ReadW2dStream(WT_File& file, LoadContext& context);

}  // namespace dwffilter
