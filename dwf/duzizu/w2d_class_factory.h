/*
 * Declares an override for each form in classes.def and adds a few creators of its own as new
 * virtual methods.
 */
#pragma once

#include "dwf/duzizu/class_factory.h"

// The factory of the plain classes.
class WT_W2D_Class_Factory : public WT_Class_Factory {
public:
#define WT_FORM(Name, parameters, ...) WT_##Name* Create_##Name parameters override;
#include "dwf/duzizu/classes.def"

    // These call `new` directly, so a lack of memory surfaces as `std::bad_alloc`.
    virtual WT_FileTime* Create_FileTime() { return new WT_FileTime; }
    virtual WT_FileTime* Create_FileTime(const uint32_t& low, const uint32_t& high) {
        return new WT_FileTime(low, high);
    }
    virtual WT_Named_View_List* Create_Named_View_List(const WT_Named_View_List& other) {
        return new WT_Named_View_List(other);
    }
    virtual WT_Orientation* Create_Orientation() { return new WT_Orientation; }
};
