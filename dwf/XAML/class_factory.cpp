#include "dwf/XAML/class_factory.h"

#include <new>

#include "dwfcore/Exception.h"

using namespace xaml;

namespace {

template <class Plain>
constexpr bool is_offered = !std::same_as<Class_For<Plain>, Plain> || std::derived_from<Plain, WT_Option>;

template <class Plain>
struct Maker {
    const char* function;
    const char16_t* failure = nullptr;  // thrown in place of what the constructor throws

    template <class... Arguments>
    Plain* operator()(Arguments&... arguments) const {
        if constexpr (!is_offered<Plain>) {
            throw DWFCore::DWFNotImplementedException(u"This opcode not implemented in the factory...", function);
        } else if constexpr (std::same_as<Plain, WT_Fill_Pattern> && (std::same_as<Arguments, const Plain> || ...)) {
            return new (std::nothrow) WT_XAML_Fill_Pattern(arguments.pattern_id()...);
        } else {
            try {
                return new (std::nothrow) Class_For<Plain>(arguments...);
            } catch (const WT_Result&) {
                if (!failure) throw;
            } catch (const std::bad_alloc&) {
                if (!failure) throw;
            }
            throw DWFCore::DWFMemoryException(failure, function);
        }
    }
};

template <class Plain>
std::unique_ptr<WT_Object> copy_as(const WT_Object& object) {
    if constexpr (std::derived_from<Plain, WT_Drawable> || std::derived_from<Plain, WT_Attribute>) {
        return std::make_unique<Class_For<Plain>>(static_cast<const Plain&>(object));
    }
    return nullptr;
}

}  // namespace

#define WT_FORM(Name, parameters, arguments, ...)                                               \
    WT_##Name* WT_XAML_Class_Factory::Create_##Name parameters {                                \
        return Maker<WT_##Name>{"WT_XAML_Class_Factory::Create_" #Name, __VA_ARGS__} arguments; \
    }
#include "dwf/duzizu/classes.def"

std::unique_ptr<WT_Object> xaml::copy_for_page(const WT_Object& object) {
    switch (object.class_id()) {
#define XAML_CLASS(Name) \
    case WT_Object::Name##_ID: return copy_as<WT_##Name>(object);
#include "dwf/XAML/classes.def"
        default: return nullptr;
    }
}
