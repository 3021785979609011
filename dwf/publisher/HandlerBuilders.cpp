/*
 * Defines the default operations of the three builders, which all throw. Including handlers.def
 * under the macros below generates one body for each entry of the list.
 */
#include "dwf/publisher/HandlerBuilders.h"

#include "dwfcore/Exception.h"

namespace DWFPackaging {
namespace {

// The default argument is evaluated at the call, so the exception names the operation that was
// refused and not this function.
[[noreturn]] void refuse(std::source_location caller = std::source_location::current()) {
    throw DWFCore::DWFNotImplementedException(u"Handler not available in this builder", caller);
}

}  // namespace

#define DWF_ATTRIBUTE(Handler, operation) \
    Handler& DWFAttributeHandlerBuilder::operation() { refuse(); }
#define DWF_GEOMETRY(Handler, operation) \
    Handler& DWFGeometryHandlerBuilder::operation() { refuse(); }
#define DWF_FEATURE(Handler, operation) \
    Handler& DWFFeatureHandlerBuilder::operation() { refuse(); }
#include "dwf/publisher/handlers.def"

void DWFAttributeHandlerBuilder::openLocalLightAttributes() { refuse(); }
void DWFAttributeHandlerBuilder::closeLocalLightAttributes() { refuse(); }

}  // namespace DWFPackaging
