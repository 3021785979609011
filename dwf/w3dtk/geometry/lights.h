#pragma once

// The lights that are more than a `TK_Point`.

#include "dwf/w3dtk/coding/handler.h"

class TK_Area_Light : public w3d::Handler<TK_Area_Light> {
public:
    static constexpr w3d::Traits traits{.tagged = true};

    TK_Area_Light() : Handler(TKE_Area_Light) {}

    std::vector<float> points;
    int8_t options = 0;
    void SetPoints(int count, const float* points = nullptr) { this->points = w3d::copied(points, int64_t{3} * count); }

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Spot_Light : public w3d::Handler<TK_Spot_Light> {
public:
    static constexpr w3d::Traits traits{.tagged = true, .reset_keeps = true};
    // Any bit of a mask says that the value is there.
    static constexpr int has_outer = 0x03, has_inner = 0x0C, has_concentration = 0x20;

    TK_Spot_Light() : Handler(TKE_Spot_Light) {}

    w3d::Point position{}, target{};
    int8_t options = 0;
    float outer = 0, inner = 0;  // the two cones
    float concentration = 0;

protected:
    void fields(w3d::Coder& io) override;
};
