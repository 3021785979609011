#pragma once

// Makes and destroys objects for code that must not name their concrete classes, so that a layer above can put its own
// subclasses in their place. The read loop uses no factory.

#include "dwf/duzizu/file.h"

#define WT_INCLUDE_CLASSES
#include "dwf/duzizu/classes.def"

class WT_Class_Factory {
public:
    virtual ~WT_Class_Factory() = default;

    // One for each constructor that classes.def lists, such as `Create_Color(index, map)`. The caller gives the object
    // back through `Destroy`. Unless overridden they throw `DWFNotImplementedException`.
#define WT_FORM(Name, parameters, ...) virtual WT_##Name* Create_##Name parameters;
#include "dwf/duzizu/classes.def"

    // Null is ignored.
    virtual void Destroy(WT_Object* object) { delete object; }
    virtual void Destroy(WT_Attribute* attribute) { delete attribute; }
    virtual void Destroy(WT_File* file) { delete file; }
    virtual void Destroy(WT_Dash_Pattern* pattern) { delete pattern; }
    virtual void Destroy(WT_Layer* layer) { delete layer; }
    virtual void Destroy(WT_Named_View* view) { delete view; }
    virtual void Destroy(WT_Object_Node* node) { delete node; }
};
