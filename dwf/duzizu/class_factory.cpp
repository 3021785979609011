#include "dwf/duzizu/class_factory.h"

#include "dwfcore/Exception.h"

// The parameters have names for the sake of the factory that uses them.
#pragma GCC diagnostic ignored "-Wunused-parameter"

#define WT_FORM(Name, parameters, ...)                                                                            \
    WT_##Name* WT_Class_Factory::Create_##Name parameters {                                                       \
        throw DWFCore::DWFNotImplementedException(u"This opcode not implemented in the factory...",               \
                                                  "WT_Class_Factory::Create_" #Name, "dwf\\duzizu/class_factory", \
                                                  __LINE__);                                                      \
    }
#include "dwf/duzizu/classes.def"
