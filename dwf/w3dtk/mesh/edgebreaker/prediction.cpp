/*
 * Orders the points of a surface and codes each value as its difference from a prediction. The
 * constructor fixes the order once, from connectivity alone, so that writer and reader arrive at
 * the same one. Both encode() and decode() then walk it through for_each_coordinate(), which
 * predicts from quantised codes rather than from floats, so rounding errors do not add up from
 * point to point.
 */
#include "dwf/w3dtk/mesh/edgebreaker/prediction.h"

#include <array>
#include <utility>

#include "dwf/w3dtk/mesh/quantize.h"

namespace w3d::edgebreaker {
namespace {

std::array<Quantizer, 3> axes_of(const QuantizationBox& box, const BitCounts& bits) {
    // The box holds three minima and then three maxima, so axis 1 runs from box[1] to box[4].
    const auto axis = [&](int i) { return Quantizer(box[i], box[3 + i], bits[i], Quantizer::Step::divided); };
    return {axis(0), axis(1), axis(2)};
}

// Codes 10 and 12 with 7 opposite give 15. If one of the three is missing, the first that is there
// serves alone. The sum is taken in 64 bits because it may leave the range of a code at either
// end: 10 + 20 - 35 is -5.
int64_t expected_code(const Predictor& from, const std::vector<uint32_t>& codes, int axis) {
    const auto code = [&](int32_t point) { return int64_t{codes[3 * point + axis]}; };
    if (from.a != none && from.b != none && from.opposite != none)
        return code(from.a) + code(from.b) - code(from.opposite);
    for (const int32_t point : {from.a, from.b, from.opposite})
        if (point != none) return code(point);
    return 0;
}

}  // namespace

Prediction::Prediction(Form form, const Connectivity& connectivity, int32_t point_count) : m_point_count(point_count) {
    m_steps.reserve(point_count);
    if (form == Form::combined)
        spread_from_seeds(connectivity.corners);
    else
        for (int32_t point = 0; point < point_count; ++point)
            m_steps.push_back({point, connectivity.predictors[point]});
}

// A triangle with an unknown point is a seed. From there knowledge spreads across edges for as long as the triangle on
// the other side brings a new point.
void Prediction::spread_from_seeds(const corner_table& corners) {
    std::vector<uint8_t> known(m_point_count);
    std::vector<int32_t> edges;
    const auto cross_later = [&](int32_t corner) {
        if (corners.mate(corner) != none) edges.push_back(corner);
    };
    for (int32_t start = 0; start < corners.size(); ++start) {
        if (corners.vertex(start) == none || known[corners.vertex(start)]) continue;
        for (const int32_t corner : {start, next(start), previous(start)}) {
            // Corners that an earlier spread has reached are not seeds again, so a start triangle
            // gives one to three seeds.
            if (!std::exchange(known[corners.vertex(corner)], true)) m_seeds.push_back(corners.vertex(corner));
            cross_later(corner);
        }
        while (!edges.empty()) {
            // The last edge found is crossed first. This order, and that of the calls to
            // cross_later, decides where each residual stands, so changing either breaks existing
            // workspaces.
            const int32_t here = edges.back(), there = corners.mate(here);
            edges.pop_back();
            const int32_t point = corners.vertex(previous(there));
            // Such a triangle is not entered, so its other edges are not queued from here. Points
            // left behind it are found by another edge or by a later start.
            if (std::exchange(known[point], true)) continue;
            m_steps.push_back(
                {point, {corners.vertex(there), corners.vertex(next(there)), corners.vertex(previous(here))}});
            cross_later(next(there));
            cross_later(previous(there));
        }
    }
}

// All seeds go first, then the steps in the order they were made. Each expectation is worked out
// just before its visit, since decode() fills `codes` during the walk and later steps build on
// what it has written.
template <class Visit>
void Prediction::for_each_coordinate(const std::vector<uint32_t>& codes, Visit visit) const {
    for (const int32_t seed : m_seeds)
        for (int axis = 0; axis < 3; ++axis) visit(3 * seed + axis, 0);
    for (const Step& step : m_steps)
        for (int axis = 0; axis < 3; ++axis) visit(3 * step.point + axis, expected_code(step.predictor, codes, axis));
}

std::optional<Residuals> Prediction::encode(std::span<const float> values, const QuantizationBox& box,
                                            const BitCounts& bits) const {
    const std::array<Quantizer, 3> axes = axes_of(box, bits);
    std::vector<uint32_t> codes(values.size());
    for (size_t i = 0; i < codes.size(); ++i) codes[i] = axes[i % 3].code(values[i]);

    Residuals residuals;
    residuals.reserve(codes.size());
    bool fits = true;
    for_each_coordinate(codes, [&](int32_t coordinate, int64_t expected) {
        const int64_t residual = codes[coordinate] - expected;
        // The walk cannot be left early, so a misfit is only noted here, and the narrowed
        // residuals are thrown away after it.
        fits = fits && std::in_range<int32_t>(residual);
        residuals.push_back(int32_t(residual));
    });
    if (!fits) return std::nullopt;
    return residuals;
}

std::vector<float> Prediction::decode(Residuals residuals, const QuantizationBox& box, const BitCounts& bits) const {
    std::vector<uint32_t> codes(3 * m_point_count);
    auto residual = residuals.begin();
    // The sum wraps to 32 bits, so a negative code such as -1 is held as 4294967295 until it is
    // given its sign back below.
    for_each_coordinate(
        codes, [&](int32_t coordinate, int64_t expected) { codes[coordinate] = uint32_t(expected + *residual++); });
    residuals = Residuals();  // Their room goes to the values.

    const std::array<Quantizer, 3> axes = axes_of(box, bits);
    std::vector<float> values(codes.size());
    for (size_t i = 0; i < codes.size(); ++i) {
        // Other writers give points below their box a negative code, for which 32 bits leave no room.
        const int64_t code = bits[i % 3] == 32 ? int64_t{codes[i]} : int64_t{int32_t(codes[i])};
        values[i] = axes[i % 3].value(code);
    }
    return values;
}

}  // namespace w3d::edgebreaker
