#pragma once

// Matrices for row vectors: the translation stands in the last row. A new one is the identity.
// In a stream they are always text, a parenthesised list of parenthesised rows.

#include <array>
#include <cstddef>

#include "dwf/duzizu/geometry.h"
#include "dwf/duzizu/result.h"

class WT_File;

template <size_t N>
class WT_Square_Matrix {
public:
    using Elements = std::array<double, N * N>;  // row by row

    WT_Square_Matrix() { set_to_identity(); }
    WT_Square_Matrix(const Elements& elements) : m_elements(elements) {}

    void set(const WT_Square_Matrix& other) { *this = other; }
    const Elements& get() const { return m_elements; }
    double& operator[](size_t index) { return m_elements[index]; }
    double operator[](size_t index) const { return m_elements[index]; }
    double& operator()(size_t row, size_t column) { return m_elements[row * N + column]; }
    double operator()(size_t row, size_t column) const { return m_elements[row * N + column]; }

    void set_to_identity();
    bool is_identity() const { return *this == WT_Square_Matrix(); }
    friend bool operator==(const WT_Square_Matrix&, const WT_Square_Matrix&) = default;

    WT_Result read_operands(WT_File& file);
    WT_Result serialize(WT_File& file) const { return write(file, false); }
    // With numbers of a fixed width, for an opcode that is written again in its place.
    WT_Result serialize_padded(WT_File& file) const { return write(file, true); }

private:
    WT_Result read_row(WT_File& file, size_t row);
    WT_Result write(WT_File& file, bool padded) const;

    Elements m_elements;
};

class WT_Matrix : public WT_Square_Matrix<4> {
public:
    using WT_Square_Matrix::WT_Square_Matrix;
    using Point = std::array<double, 3>;

    // `out` is divided by w only when w is above `threshold`.
    void transform(const Point& in, Point& out, double* w = nullptr, double threshold = 0) const;
    // The transposed matrix of cofactors: the inverse times the determinant.
    void get_adjoint(WT_Matrix& out) const;
    // This matrix followed by a quarter turn of logical space. Throws `Internal_Error` for other angles.
    void rotate(WT_Matrix& out, int32_t degrees) const;
    // This matrix followed by the transform's scales and translation, not its rotation.
    void apply_transform(const WT_Transform& transform);
};

class WT_Matrix2D : public WT_Square_Matrix<3> {
public:
    using WT_Square_Matrix::WT_Square_Matrix;

    // Returns w. `out` is divided by it only when it is above `threshold`.
    double transform(const WT_Point_Double& in, WT_Point_Double& out, double threshold = 0) const;
    void scale(double factor);
    // this = this x other
    WT_Matrix2D& multiply(const WT_Matrix2D& other);
    // out = rotation x this
    void rotate(WT_Matrix2D& out, double radians) const;
    void rotate(WT_Matrix2D& out, int32_t degrees) const;

    double determinant() const;
    // Throws `Usage_Error` for an index above 2.
    double minor(size_t row_a, size_t row_b, size_t column_a, size_t column_b) const;
    void adjoint(WT_Matrix2D& out) const;
    // A singular matrix gives elements that are not finite.
    void get_inverse(WT_Matrix2D& out) const;
};
