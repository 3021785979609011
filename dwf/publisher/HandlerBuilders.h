#pragma once

// How a producer of 3D content gets a handler: it asks a builder for one, fills it, and hands it back with
// `NotifyObserver`. A builder overrides the operations of the kinds that it takes; each of the others throws
// DWFNotImplementedException. The operations are listed in handlers.def.

#define DWF_ATTRIBUTE(Handler, operation) class Handler;
#define DWF_GEOMETRY(Handler, operation) class Handler;
#define DWF_FEATURE(Handler, operation) class Handler;
#include "dwf/publisher/handlers.def"

namespace DWFPackaging {

class DWFAttributeHandlerBuilder {
public:
    virtual ~DWFAttributeHandlerBuilder() = default;

#define DWF_ATTRIBUTE(Handler, operation) virtual Handler& operation();
#include "dwf/publisher/handlers.def"

    virtual void openLocalLightAttributes();
    virtual void closeLocalLightAttributes();
};

class DWFGeometryHandlerBuilder {
public:
    virtual ~DWFGeometryHandlerBuilder() = default;

#define DWF_GEOMETRY(Handler, operation) virtual Handler& operation();
#include "dwf/publisher/handlers.def"
};

class DWFFeatureHandlerBuilder {
public:
    virtual ~DWFFeatureHandlerBuilder() = default;

#define DWF_FEATURE(Handler, operation) virtual Handler& operation();
#include "dwf/publisher/handlers.def"
};

}  // namespace DWFPackaging
