#pragma once

// What pen and brush do to an object, and how far that takes the ink.

#include "platform/vectiq/store.h"

namespace vectiq {

struct Inking {
    Inking(const Object& object, const Style& style) {
        const bool takesBrush = object.type != VECTIQ_FRAME && object.type != VECTIQ_RING;
        solid = takesBrush && style.brushStyle == VECTIQ_BRUSH_SOLID;
        hatched = takesBrush && style.brushStyle == VECTIQ_BRUSH_HATCHED;
        hasPen = style.penStyle != VECTIQ_PEN_NONE;
        plain = solid && hasPen && object.penColor == object.brushColor;
    }

    bool solid, hatched, hasPen;
    // A solid fill with a pen of its own colour, which has no outline.
    bool plain;
};

// `extents`, widened for the outer halves of the wide lines along their edges. `pixel` is the width of the thinnest
// line, for which there is room already. An object that crosses an edge is meant to be cut there.
Box withWideLines(const Box& extents, const Store& store, double pixel);

}  // namespace vectiq
