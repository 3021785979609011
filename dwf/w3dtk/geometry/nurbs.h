#pragma once

// Rational B-splines. There is a weight for each control point, and there are degree + 1 more knots than points.
// The setters take a null pointer for what is not given, and say in the options what is. Whoever assigns weights or
// knots says so too.

#include <deque>

#include "dwf/w3dtk/coding/handler.h"

class TK_NURBS_Curve : public w3d::Handler<TK_NURBS_Curve> {
public:
    static constexpr w3d::Traits traits{.tagged = true};
    static constexpr uint8_t has_weights = 0x01, has_knots = 0x02, has_start = 0x04, has_end = 0x08;

    TK_NURBS_Curve() : Handler(TKE_NURBS_Curve) {}

    uint8_t optionals = 0;
    uint8_t degree = 0;
    std::vector<float> control_points, weights, knots;
    float start = 0, end = 1;

    void SetCurve(int degree, int count, const float* points, const float* weights = nullptr,
                  const float* knots = nullptr, float start = 0, float end = 1);

protected:
    void fields(w3d::Coder& io) override;
};

// A boundary in the parameter space of a surface. It is no opcode, but stands inside the surface's.
struct HT_NURBS_Trim {
    enum Type : uint8_t { None = 0, Poly = 1, Curve = 2, Collection = 3 };
    static constexpr uint8_t has_weights = 0x02, has_knots = 0x04;

    uint8_t type = None;
    uint8_t options = 0;
    uint8_t degree = 0;
    std::vector<float> points;  // u and v of each
    std::vector<float> weights, knots;
    float start = 0, end = 0;  // no stream holds these
    std::vector<HT_NURBS_Trim> collection;

    void SetPoly(int count, const float* points);
    void SetCurve(int degree, int count, const float* points, const float* weights = nullptr,
                  const float* knots = nullptr, float start = 0, float end = 1);
    void SetCollection();
};

class TK_NURBS_Surface : public w3d::Handler<TK_NURBS_Surface> {
public:
    static constexpr w3d::Traits traits{.since = 650, .tagged = true};
    static constexpr uint8_t has_weights = 0x01, has_knots = 0x02, has_trims = 0x04;

    TK_NURBS_Surface() : Handler(TKE_NURBS_Surface) {}

    uint8_t optionals = 0;
    std::array<uint8_t, 2> degree{};  // in u and in v
    std::array<int32_t, 2> size{};
    std::vector<float> control_points, weights, u_knots, v_knots;
    std::deque<HT_NURBS_Trim> trims;  // read in the reverse of their order in the stream

    void SetSurface(int u_degree, int v_degree, int u_count, int v_count, const float* points,
                    const float* weights = nullptr, const float* u_knots = nullptr, const float* v_knots = nullptr);
    // A new first trim.
    HT_NURBS_Trim& NewTrim(uint8_t type);

protected:
    void fields(w3d::Coder& io) override;
};
