#pragma once

#include "dwf/XAML/rendition.h"
#include "dwf/duzizu/class_factory.h"

#define XAML_INCLUDE_CLASSES
#include "dwf/XAML/classes.def"

// The factory of the page's classes and of its file. The options of a font are made as they are; for any other class
// that has no form on a page it throws `DWFNotImplementedException`. The copy of a fill pattern has no scale.
// The answer is null when there is no memory for the object itself; a constructor that lacks some throws.
class WT_XAML_Class_Factory : public WT_Class_Factory {
public:
#define WT_FORM(Name, parameters, ...) WT_##Name* Create_##Name parameters override;
#include "dwf/duzizu/classes.def"
};

namespace xaml {

// A drawable or an attribute as an object of the page's class. Null for any other object, and where there is no such
// class.
std::unique_ptr<WT_Object> copy_for_page(const WT_Object& object);

}  // namespace xaml
