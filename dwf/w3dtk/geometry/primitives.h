#pragma once

// The geometry that is a handful of numbers, and lists of points and planes.

#include "dwf/w3dtk/coding/handler.h"

// Marker, Local_Light, Distant_Light and Text_Path.
class TK_Point : public w3d::Handler<TK_Point> {
public:
    static constexpr w3d::Traits traits{.tagged = true};

    explicit TK_Point(uint8_t opcode) : Handler(opcode) {}

    w3d::Point point{};
    int8_t options = 0;  // of a light

protected:
    void fields(w3d::Coder& io) override;
    TK_Status write_tags(BStreamFileToolkit& toolkit) override;
};

class TK_Line : public w3d::Handler<TK_Line> {
public:
    static constexpr w3d::Traits traits{.tagged = true, .reset_keeps = true};

    explicit TK_Line(uint8_t opcode = TKE_Line) : Handler(opcode) {}

    std::array<float, 6> points{};  // start and end

protected:
    void fields(w3d::Coder& io) override { io.field("Points", points); }
};

class TK_Infinite_Line : public w3d::Handler<TK_Infinite_Line> {
public:
    static constexpr w3d::Traits traits{.binary_since = 1515, .tagged = true, .reset_keeps = true};

    explicit TK_Infinite_Line(uint8_t opcode = TKE_Infinite_Line) : Handler(opcode) {}

    std::array<float, 6> points{};  // two on the line

protected:
    void fields(w3d::Coder& io) override { io.field("Points", points); }
};

// Polygon and Polyline.
class TK_Polypoint : public w3d::Handler<TK_Polypoint> {
public:
    static constexpr w3d::Traits traits{.tagged = true};

    explicit TK_Polypoint(uint8_t opcode) : Handler(opcode) {}

    // A polyline's may be negative: the sign is carried, the rest counts the points. A writer takes 0 for all of them,
    // and refuses any other count that does not fit.
    int32_t count = 0;
    std::vector<float> points;
    void SetPoints(int count, const float* points = nullptr);

protected:
    void fields(w3d::Coder& io) override;
};

// Circle, Circular_Arc, Circular_Chord and Circular_Wedge, each through three points.
class TK_Circle : public w3d::Handler<TK_Circle> {
public:
    static constexpr w3d::Traits traits{.tagged = true, .reset_keeps = true};
    static constexpr uint8_t has_center = 0x01;

    explicit TK_Circle(uint8_t opcode) : Handler(opcode) {}

    w3d::Point start{}, middle{}, end{}, center{};
    uint8_t flags = 0;

    // Keeps the points.
    void Reset() override;

protected:
    void fields(w3d::Coder& io) override;
};

// Ellipse and Elliptical_Arc.
class TK_Ellipse : public w3d::Handler<TK_Ellipse> {
public:
    static constexpr w3d::Traits traits{.tagged = true, .reset_keeps = true};

    explicit TK_Ellipse(uint8_t opcode) : Handler(opcode) {}

    w3d::Point center{}, major{}, minor{};
    std::array<float, 2> limits{};  // where an arc starts and ends

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Sphere : public w3d::Handler<TK_Sphere> {
public:
    static constexpr w3d::Traits traits{.since = 1155, .tagged = true};
    static constexpr uint8_t default_orientation = 0x01;

    TK_Sphere() : Handler(TKE_Sphere) {}

    uint8_t flags = default_orientation;
    w3d::Point center{};
    float radius = -1;
    w3d::Point axis{0, 1, 0}, ortho{1, 0, 0};

    // Keeps the centre.
    void Reset() override;

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Cylinder : public w3d::Handler<TK_Cylinder> {
public:
    static constexpr w3d::Traits traits{.since = 650, .tagged = true, .reset_keeps = true};

    TK_Cylinder() : Handler(TKE_Cylinder) {}

    std::array<float, 6> axis{};  // its two ends
    float radius = 0;
    uint8_t flags = 0;

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Grid : public w3d::Handler<TK_Grid> {
public:
    static constexpr w3d::Traits traits{.tagged = true, .reset_keeps = true};

    TK_Grid() : Handler(TKE_Grid) {}

    int8_t type = 0;
    w3d::Point origin{}, ref1{}, ref2{};
    std::array<int32_t, 2> counts{};

protected:
    void fields(w3d::Coder& io) override;
};

// Before version 13.05 a stream holds exactly one plane: the first is written, and nothing when there is none.
class TK_Cutting_Plane : public w3d::Handler<TK_Cutting_Plane> {
public:
    static constexpr w3d::Traits traits{.tagged = true};

    TK_Cutting_Plane() : Handler(TKE_Cutting_Plane) {}

    std::vector<float> planes;  // a, b, c and d of each a x + b y + c z + d = 0
    void SetPlanes(int count, const float* planes = nullptr) { this->planes = w3d::copied(planes, int64_t{4} * count); }

protected:
    void fields(w3d::Coder& io) override;
    bool prepare(BStreamFileToolkit& toolkit) override;
};
