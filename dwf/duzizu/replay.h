#pragma once

// Writing objects one after another, attributes among them, as a copy does and as macros and overposts do. An
// application sets its attributes in the wanted rendition; here they come as objects, and both renditions must follow.

#include <cstdint>

#include "dwf/duzizu/rendition.h"

namespace w2d {

// Writes the object so that a drawable looks as the attributes before it say. A header, end, moniker or directory
// belongs to the stream that it came from, and is left out.
WT_Result replay(const WT_Object& object, WT_File& file);

// Changes the attributes of `rendition` as reading the object does.
void take_effect(const WT_Object& object, WT_Rendition& rendition);

// Makes the members that `bits` names the wanted ones, so that the next drawable is written with them.
void want_members(const WT_Rendition& from, uint32_t bits, WT_File& file);

}  // namespace w2d
