/*
 * Walks the fields of area and spot lights in stream order, for reading and writing alike.
 */
#include "dwf/w3dtk/geometry/lights.h"

using namespace w3d;

void TK_Area_Light::fields(Coder& io) {
    // Three floats make a point: 12 floats give a count of 4.
    io.array("Points", points, 3 * io.count("Count", points.size() / 3, "bad Area Light count"));
    io.field("Options", options, Hex);
}

void TK_Spot_Light::fields(Coder& io) {
    io.field("Position", position);
    io.field("Target", target);
    io.field("Options", options, Hex);
    if (options & has_outer) io.field("Outer", outer);
    if (options & has_inner) io.field("Inner", inner);
    if (options & has_concentration) io.field("Concentration", concentration);
}
