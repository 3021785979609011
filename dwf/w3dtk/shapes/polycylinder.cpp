/*
 * Takes points, radii and flags in turn; the flags decide which normals follow and whether
 * attributes do. For a target before version 805 a writer keeps only the `Carried` bits, so none
 * of those parts follow.
 */
#include "dwf/w3dtk/shapes/polycylinder.h"

void TK_PolyCylinder::fields(w3d::Coder& io) {
    io.array("Points", points, 3 * io.count("Count", point_count(), "bad TK_PolyCylinder count"));
    io.array("Radii", radii, io.count("Radius_Count", radii.size(), "bad TK_PolyCylinder radius_count"));
    const uint8_t stated = io.value<uint8_t>("Flags", io.since(805) ? flags : flags & Carried, w3d::Hex);
    if (io.reading()) flags = stated;
    if (stated & First_Normal) io.field("Normals", first_normal);
    if (stated & Second_Normal) io.field("Normals", second_normal);
    if (stated & With_Attributes) attribute_section(io);
}
