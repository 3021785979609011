/*
 * Describes how simple geometry stands in a stream. Each fields method names its members in stream
 * order, and the same code reads and writes. Classes that serve several opcodes ask Opcode() for
 * the differences, and later additions to the format are guarded by version numbers.
 */
#include "dwf/w3dtk/geometry/primitives.h"

#include <cstdlib>

using namespace w3d;

namespace {
constexpr int first_version_with_several_planes = 1305;
}

void TK_Point::fields(Coder& io) {
    io.field("Point", point);
    // The opcode is tested first, so markers and text paths never ask for version 1170.
    if ((Opcode() == TKE_Local_Light || Opcode() == TKE_Distant_Light) && io.needs(1170)) io.field("Options", options);
}

// The path of a text is an attribute, and no object of its own.
TK_Status TK_Point::write_tags(BStreamFileToolkit& toolkit) {
    return Opcode() == TKE_Text_Path ? TK_Ok : Handler::write_tags(toolkit);
}

void TK_Polypoint::SetPoints(int count, const float* points) {
    // A count of -4 copies 12 floats and is itself kept as -4. Widening to 64 bits keeps both the
    // absolute value and the product from overflowing.
    this->points = copied(points, 3 * std::abs(int64_t{count}));
    this->count = count;
}

void TK_Polypoint::fields(Coder& io) {
    // When writing, a count of 0 with 12 floats is stated as 4; the member stays 0.
    const int32_t stated = io.value<int32_t>("Count", count == 0 && io.writing() ? points.size() / 3 : count);
    if (io.reading()) count = stated;
    const int64_t size = Opcode() == TKE_Polygon ? stated : std::abs(int64_t{stated});
    io.check((Opcode() != TKE_Polygon && io.binary()) || ValidateCount(size, limits::count), "bad Polypoint count");
    // Keeps a writer from stating one number of points and sending another.
    io.check(io.reading() || points.size() == size_t(3 * size),
             "the count of a polyline or polygon does not fit its points");
    io.array("Points", points, 3 * size);
}

void TK_Circle::fields(Coder& io) {
    io.field("Start", start);
    io.field("Middle", middle);
    io.field("End", end);
    if (!io.needs(1215)) return;
    io.field("Flags", flags, Hex);
    // The flags come first because a reader learns from them whether a center follows.
    if (flags & has_center) io.field("Center", center);
}

void TK_Circle::Reset() {
    // Without this, a center left from an earlier object would still count as given.
    flags = 0;
    Handler::Reset();
}

void TK_Ellipse::fields(Coder& io) {
    io.field("Center", center);
    io.field("Major", major);
    io.field("Minor", minor);
    if (Opcode() == TKE_Elliptical_Arc) io.field("Limits", limits);
}

void TK_Sphere::fields(Coder& io) {
    io.needs(traits.since);
    io.field("Flags", flags, Hex);
    io.field("Center", center);
    io.field("Radius", radius);
    // The record ends here, and axis and ortho keep the values they have.
    if (flags & default_orientation) return;
    io.field("Axis", axis);
    io.field("Ortho", ortho);
}

void TK_Sphere::Reset() {
    const Point kept = center;
    Handler::Reset();
    center = kept;
}

void TK_Cylinder::fields(Coder& io) {
    io.field("Axis", axis);
    io.field("Radius", radius);
    // Lives to the end of the function, so it covers Flags but not Axis and Radius.
    const OutdentScope beside_tags(io.toolkit());
    io.field("Flags", flags, Hex);
}

void TK_Grid::fields(Coder& io) {
    io.field("Type", type);
    io.field("Origin", origin);
    io.field("Ref1", ref1);
    io.field("Ref2", ref2);
    io.field("Counts", counts);
}

bool TK_Cutting_Plane::prepare(BStreamFileToolkit& toolkit) {
    // Newer streams can state a count of 0. Older ones have no count and need a plane.
    return !planes.empty() || toolkit.options.target_version >= first_version_with_several_planes;
}

void TK_Cutting_Plane::fields(Coder& io) {
    // Eight floats make two planes; without a count, just the first four floats are passed on.
    const size_t count = io.needs(first_version_with_several_planes) ? io.count("Count", planes.size() / 4) : 1;
    io.array("Planes", planes, 4 * count);
}
