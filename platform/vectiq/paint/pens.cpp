/*
 * Grows a drawing's extents by the pen width that sticks out, looking only at shown objects whose
 * outline the painter really strokes.
 */
#include "platform/vectiq/paint/pens.h"

#include "platform/vectiq/path.h"

namespace vectiq {
namespace {

bool drawsWithWholePen(const Object& object, const Style& style) {
    const Inking inking(object, style);
    switch (object.type) {
        case VECTIQ_TEXT:
        case VECTIQ_IMAGE: return false;
        case VECTIQ_POINT:
        case VECTIQ_LINE:
        case VECTIQ_POLYLINE:
        case VECTIQ_BEZIERS:
        case VECTIQ_ARC:
        case VECTIQ_ELLIPTICAL_ARC:
        case VECTIQ_MARKER:
        case VECTIQ_POLYLINE_SET: return inking.hasPen;
        // The other types are closed, and the painter strokes no closed figure when `plain` holds,
        // so their pens add nothing.
        default: return inking.hasPen && !inking.plain;
    }
}

}  // namespace

Box withWideLines(const Box& extents, const Store& store, double pixel) {
    Box shown = extents;
    Path scratch;
    for (const Object& object : store.objects()) {
        const Style& style = store.styleOf(object);
        const double reach = (style.realWidth() - pixel) / 2;
        if (reach <= 0 || !store.isShown(object) || !drawsWithWholePen(object, style)) continue;
        const Box line = boundsOf(store.shapeOf(object), scratch), ink = line.widened(reach);
        // Tested against `extents`, not the growing `shown`, so the order of the objects cannot
        // change the result.
        if (!line.isBounded() || !ink.isBounded() || !ink.meets(extents)) continue;
        const Box along = extents.widened(reach);
        for (const auto axis : {&Point::x, &Point::y}) {
            // Each side is judged alone: with `extents` from 0 and a reach of 5, a line from -5
            // moves the edge to -10, one from -6 leaves it.
            if (line.low.*axis >= along.low.*axis) shown.low.*axis = std::min(shown.low.*axis, ink.low.*axis);
            if (line.high.*axis <= along.high.*axis) shown.high.*axis = std::max(shown.high.*axis, ink.high.*axis);
        }
    }
    return shown;
}

}  // namespace vectiq
