#pragma once

#include "dwf/w3dtk/shapes/polyhedron.h"

// PolyCylinder: a tube along its points. It has attributes of vertices, which are written only when the flags have
// `With_Attributes`, but neither faces nor edges.
class TK_PolyCylinder : public w3d::Handler<TK_PolyCylinder, TK_Polyhedron> {
public:
    static constexpr w3d::Traits traits{.since = 705, .tagged = true};

    enum Flag : uint8_t {
        Carried = 0x03,  // two options that mean nothing to the handler
        First_Normal = 0x04,
        Second_Normal = 0x08,
        With_Attributes = 0x10,
    };

    TK_PolyCylinder() : Handler(TKE_PolyCylinder) {}

    std::vector<float> radii;
    uint8_t flags = 0;
    w3d::Point first_normal{}, second_normal{};

    void SetRadii(int count, const float* radii = nullptr) { this->radii = w3d::copied(radii, count); }

protected:
    void fields(w3d::Coder& io) override;
};
