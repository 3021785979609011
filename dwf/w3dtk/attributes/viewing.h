#pragma once

// Where a segment stands and how it is looked at: matrices, cameras, windows and clipping.

#include "dwf/w3dtk/coding/handler.h"

// TKE_Modelling_Matrix or TKE_Texture_Matrix. A stream does not hold the last column, which is read as 0, 0, 0, 1.
class TK_Matrix : public w3d::Handler<TK_Matrix> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    explicit TK_Matrix(uint8_t opcode) : Handler(opcode) {}

    w3d::Matrix matrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    void SetMatrix(const float elements[16]) { std::copy_n(elements, matrix.size(), matrix.begin()); }

protected:
    void fields(w3d::Coder& io) override;
};

// TKE_Camera, or TKE_View for a camera with a name.
class TK_Camera : public w3d::Handler<TK_Camera> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};
    // Of `projection`.
    static constexpr int has_oblique_y = 0x4, has_oblique_x = 0x8, has_near_limit = 0x10;

    explicit TK_Camera(uint8_t opcode) : Handler(opcode) {}

    int8_t projection = 0;
    std::array<float, 11> setting{};  // position, target, up vector, and the field's width and height
    float oblique_y = 0, oblique_x = 0, near_limit = 0;
    std::string name;

protected:
    void fields(w3d::Coder& io) override;
    bool prepare(BStreamFileToolkit& toolkit) override;
};

class TK_Window : public w3d::Handler<TK_Window> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    TK_Window() : Handler(TKE_Window) {}

    std::array<float, 4> window{};

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Clip_Rectangle : public w3d::Handler<TK_Clip_Rectangle> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    TK_Clip_Rectangle() : Handler(TKE_Clip_Rectangle) {}

    int8_t options = 0;
    std::array<float, 4> rectangle{};

    // Keeps the rectangle.
    void Reset() override;

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Clip_Region : public w3d::Handler<TK_Clip_Region> {
public:
    TK_Clip_Region() : Handler(TKE_Clip_Region) {}

    int8_t options = 0;
    std::vector<float> points;
    void SetPoints(int count, const float* points = nullptr) { this->points = w3d::copied(points, int64_t{3} * count); }

protected:
    void fields(w3d::Coder& io) override;
};
