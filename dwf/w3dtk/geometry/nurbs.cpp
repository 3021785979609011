/*
 * Puts NURBS curves, surfaces and their trims into the stream and takes them out again, and fills
 * them from callers' arrays. The option bits stand before the arrays that they announce, and the
 * setters keep those bits in step with what they copy. Trims form a tree: `trim_list` and
 * `trim_fields` call each other for a collection inside a collection. The lengths of weights and
 * knots are not stored but worked out from counts and degrees.
 */
#include "dwf/w3dtk/geometry/nurbs.h"

using namespace w3d;

namespace {

// Degree 3 with 4 points takes 3 + 4 + 1 = 8 knots. The sum is made in 64 bits, so a large count
// does not overflow.
int64_t knot_count(int degree, int64_t points) { return degree + points + 1; }

void trim_fields(Coder& io, HT_NURBS_Trim& trim);

// Each trim begins with its type, and the type `None` ends the list.
template <class Trims>
void trim_list(Coder& io, Trims& trims) {
    io.loop([&](size_t i) {
        // On writing, the pass after the last trim writes the type 0 that ends the list.
        const bool to_write = io.writing() && i < trims.size();
        const uint8_t type = io.value<uint8_t>("Type", to_write ? trims[i].type : 0, Hex);
        if (type == HT_NURBS_Trim::None && !to_write) return false;
        // Here `None` can only come from a trim in the list that is being written, where it would
        // end the list early.
        io.check(type != HT_NURBS_Trim::None && type <= HT_NURBS_Trim::Collection, "Unknown trim type");
        HT_NURBS_Trim& trim = io.item(trims, i);
        trim.type = type;
        trim_fields(io, trim);
        return true;
    });
}

void trim_fields(Coder& io, HT_NURBS_Trim& trim) {
    io.field("Options", trim.options, Hex);
    if (trim.type == HT_NURBS_Trim::Collection) return io.nested([&] { trim_list(io, trim.collection); });

    const size_t count = io.count("Count", trim.points.size() / 2, "bad NURBS Trim count");
    io.array("Points", trim.points, 2 * count);
    if (trim.type == HT_NURBS_Trim::Poly) return;
    io.field("Degree", trim.degree);
    if (trim.options & HT_NURBS_Trim::has_weights) io.array("Weights", trim.weights, count);
    if (trim.options & HT_NURBS_Trim::has_knots) io.array("Knots", trim.knots, knot_count(trim.degree, count));
}

}  // namespace

void TK_NURBS_Curve::SetCurve(int degree, int count, const float* points, const float* weights, const float* knots,
                              float start, float end) {
    this->degree = uint8_t(degree);
    control_points = copied(points, int64_t{3} * count);
    this->weights = copied(weights, count);
    this->knots = copied(knots, knot_count(degree, count));
    this->start = start;
    this->end = end;
    // Bits of an earlier call must go, or arrays of mere zeros would be announced.
    optionals &= ~(has_weights | has_knots | has_start | has_end);
    if (weights) optionals |= has_weights;
    if (knots) optionals |= has_knots;
    // A start of 0 and an end of 1 are taken as understood and stay out of the stream.
    if (start != 0) optionals |= has_start;
    if (end != 1) optionals |= has_end;
}

void TK_NURBS_Curve::fields(Coder& io) {
    io.field("Optionals", optionals, Hex);
    io.field("Degree", degree);
    const size_t count = io.count("Control_Point_Count", control_points.size() / 3, "bad NURBS Curve count");
    io.array("Control_Points", control_points, 3 * count);
    if (optionals & has_weights) io.array("Weights", weights, count);
    if (optionals & has_knots) io.array("Knots", knots, knot_count(degree, count));
    if (optionals & has_start) io.field("Start", start);
    if (optionals & has_end) io.field("End", end);
}

void HT_NURBS_Trim::SetPoly(int count, const float* points) {
    // Empties the trim first, so weights and knots of an earlier curve do not stay.
    SetCollection();
    type = Poly;
    this->points = copied(points, int64_t{2} * count);
}

void HT_NURBS_Trim::SetCurve(int degree, int count, const float* points, const float* weights, const float* knots,
                             float start, float end) {
    SetPoly(count, points);
    type = Curve;
    this->degree = uint8_t(degree);
    this->weights = copied(weights, count);
    this->knots = copied(knots, knot_count(degree, count));
    this->start = start;
    this->end = end;
    if (weights) options |= has_weights;
    if (knots) options |= has_knots;
}

void HT_NURBS_Trim::SetCollection() {
    // The other option bits survive the reset; these two go, since their arrays become empty.
    const uint8_t kept = options & ~(has_weights | has_knots);
    *this = {};
    options = kept;
    type = Collection;
}

void TK_NURBS_Surface::SetSurface(int u_degree, int v_degree, int u_count, int v_count, const float* points,
                                  const float* weights, const float* u_knots, const float* v_knots) {
    degree = {uint8_t(u_degree), uint8_t(v_degree)};
    size = {u_count, v_count};
    const int64_t count = int64_t{u_count} * v_count;
    control_points = copied(points, 3 * count);
    this->weights = copied(weights, count);
    this->u_knots = copied(u_knots, knot_count(u_degree, u_count));
    this->v_knots = copied(v_knots, knot_count(v_degree, v_count));
    trims.clear();
    optionals &= ~(has_weights | has_knots | has_trims);
    if (weights) optionals |= has_weights;
    // One bit announces both knot arrays. If one pointer is null, that array goes out as zeros.
    if (u_knots || v_knots) optionals |= has_knots;
}

HT_NURBS_Trim& TK_NURBS_Surface::NewTrim(uint8_t type) {
    optionals |= has_trims;
    // The newest trim stands first, and is written first.
    trims.emplace_front().type = type;
    return trims.front();
}

void TK_NURBS_Surface::fields(Coder& io) {
    io.field("Optionals", optionals, Hex);
    io.field("Degree", degree);
    io.field("Size", size);
    const int64_t count = int64_t{size[0]} * size[1];
    // The sides are checked one by one, since -2 and -3 have the positive product 6.
    io.check(size[0] >= 0 && size[1] >= 0 && count <= limits::count, "bad NURBS Surface count");
    io.array("Control_Points", control_points, 3 * count);
    if (optionals & has_weights) io.array("Weights", weights, count);
    if (optionals & has_knots) {
        io.array("U_Knots", u_knots, knot_count(degree[0], size[0]));
        io.array("V_Knots", v_knots, knot_count(degree[1], size[1]));
    }
    if (optionals & has_trims) {
        trim_list(io, trims);
        // The first trim in the stream ends up last, as if `NewTrim` had been called for each in
        // turn. Trims inside a collection keep their order.
        io.decode([&] { std::ranges::reverse(trims); });
    }
}
