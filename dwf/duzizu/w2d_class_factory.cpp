/*
 * Defines a Create method for each form listed in classes.def, all of them running their `new`
 * through `create`.
 */
#include "dwf/duzizu/w2d_class_factory.h"

#include "dwfcore/Exception.h"

namespace {

// With a `failure`, that is thrown in place of a result or a lack of memory.
auto* create(auto&& construct, const char* function, unsigned line, const char16_t* failure = nullptr) {
    try {
        return construct();
    } catch (const WT_Result&) {
        if (!failure) throw;
    } catch (const std::bad_alloc&) {
        if (!failure) throw;
    }
    // Reached after a caught result or lack of memory when `failure` is given. Other exceptions
    // pass through unchanged.
    throw DWFCore::DWFMemoryException(failure, function, R"(..\..\..\src\dwf\duzizu\w2d_class_factory)", line);
}

}  // namespace

// Extra arguments of a form become `failure`. Without them `__VA_OPT__` drops the comma too.
#define WT_FORM(Name, parameters, arguments, ...)                                                     \
    WT_##Name* WT_W2D_Class_Factory::Create_##Name parameters {                                       \
        return create([&] { return new WT_##Name arguments; }, "WT_W2D_Class_Factory::Create_" #Name, \
                      __LINE__ __VA_OPT__(, ) __VA_ARGS__);                                           \
    }
#include "dwf/duzizu/classes.def"
