#pragma once

// Points and normals as the differences between their quantised values and what their neighbours let one expect.

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "dwf/w3dtk/mesh/edgebreaker/connectivity.h"

namespace w3d::edgebreaker {

// What normals are quantised against.
constexpr QuantizationBox normal_box{-1, -1, -1, 1, 1, 1};

// The order in which a workspace holds the points, and what each is predicted from.
class Prediction {
public:
    // REQUIRES: number_points() has accepted the connectivity with this count.
    Prediction(Form form, const Connectivity& connectivity, int32_t point_count);

    int32_t seed_count() const { return int32_t(m_seeds.size()); }
    int32_t predicted_count() const { return int32_t(m_steps.size()); }

    // `values` are three floats for each point. Gives nothing if a residual needs more than 32 bits.
    std::optional<Residuals> encode(std::span<const float> values, const QuantizationBox& box,
                                    const BitCounts& bits) const;

    // REQUIRES: three residuals for each seed and each predicted point.
    std::vector<float> decode(Residuals residuals, const QuantizationBox& box, const BitCounts& bits) const;

private:
    struct Step {
        int32_t point;
        Predictor predictor;
    };

    void spread_from_seeds(const corner_table& corners);

    // Calls visit(coordinate, expected) in the order of the residuals. It may set the code of that coordinate.
    template <class Visit>
    void for_each_coordinate(const std::vector<uint32_t>& codes, Visit visit) const;

    size_t m_point_count;
    std::vector<int32_t> m_seeds;
    std::vector<Step> m_steps;
};

}  // namespace w3d::edgebreaker
