/*
 * Reads, writes and combines 3x3 and 4x4 matrices for homogeneous row vectors, whose results may
 * be divided by w. The 4x4 adjugate takes its cofactors from 3x3 determinants, and the 3x3 inverse
 * is an adjugate scaled by one over the determinant. Methods that give a matrix in `out` work from
 * copies or temporaries, or take what they need first, so `out` may be the matrix itself.
 */
#include "dwf/duzizu/matrix.h"

#include <cmath>
#include <numbers>

#include "dwf/duzizu/codec.h"

using namespace w2d;

template <size_t N>
void WT_Square_Matrix<N>::set_to_identity() {
    m_elements.fill(0);
    for (size_t i = 0; i < N; ++i) (*this)(i, i) = 1;
}

template <size_t N>
WT_Result WT_Square_Matrix<N>::read_row(WT_File& file, size_t row) {
    // Taken before the parenthesis opens, so that the skip at the end leaves the row and not just
    // something inside it.
    const int level = file.nesting_level;
    WT_TRY(opening(file));
    // The numbers go straight into the matrix, so a failure partway leaves new elements beside old
    // ones.
    for (size_t column = 0; column < N; ++column) WT_TRY(file.read_text((*this)(row, column)));
    return file.skip_past_matching_paren(level);
}

template <size_t N>
WT_Result WT_Square_Matrix<N>::read_operands(WT_File& file) {
    return file.all_or_nothing([&]() -> WT_Result {
        const int level = file.nesting_level;
        WT_TRY(opening(file));
        for (size_t row = 0; row < N; ++row) WT_TRY(read_row(file, row));
        return file.skip_past_matching_paren(level);
    });
}

template <size_t N>
WT_Result WT_Square_Matrix<N>::write(WT_File& file, bool padded) const {
    for (size_t row = 0; row < N; ++row) {
        if (!file.options.allow_binary_data) WT_TRY(write_ascii(file, new_line, "\t\t"));
        // The first row also opens the outer list. With binary data allowed, a 3x3 identity
        // becomes ((1 0 0)(0 1 0)(0 0 1)).
        WT_TRY(file.write(row == 0 ? "((" : "("));
        for (size_t column = 0; column < N; ++column) {
            const double element = (*this)(row, column);
            WT_TRY(padded ? file.write_padded_text(element) : file.write_text(element));
            WT_TRY(file.write(column + 1 < N ? ' ' : ')'));
        }
    }
    return file.write(')');
}

// The members are defined in this source file, so another size needs its own instantiation here.
template class WT_Square_Matrix<3>;
template class WT_Square_Matrix<4>;

void WT_Matrix::transform(const Point& in, Point& out, double* w, double threshold) const {
    const auto& m = *this;
    // `in` is captured by value, so that `out` may be the same point: the loop below overwrites it
    // while later columns still need it.
    const auto column = [&m, in](size_t c) { return in[0] * m(0, c) + in[1] * m(1, c) + in[2] * m(2, c) + m(3, c); };
    const double weight = column(3);
    for (size_t c = 0; c < 3; ++c) out[c] = weight > threshold ? column(c) / weight : column(c);
    if (w) *w = weight;
}

void WT_Matrix::get_adjoint(WT_Matrix& out) const {
    const WT_Matrix m = *this;
    for (size_t row = 0; row < 4; ++row) {
        for (size_t column = 0; column < 4; ++column) {
            WT_Matrix2D rest;
            for (size_t r = 0; r < 3; ++r) {
                // Steps over the row and column being left out: for row 1, r = 0, 1, 2 picks rows
                // 0, 2, 3.
                for (size_t c = 0; c < 3; ++c) rest(r, c) = m(r + (r >= row), c + (c >= column));
            }
            out(column, row) = (row + column) % 2 ? -rest.determinant() : rest.determinant();
        }
    }
}

void WT_Matrix::rotate(WT_Matrix& out, int32_t degrees) const {
    if (degrees < 0 || degrees > 270 || degrees % 90 != 0) throw WT_Result(WT_Result::Internal_Error);
    const WT_Matrix m = *this;
    out = m;
    if (degrees == 0) return;
    for (size_t row = 0; row < 4; ++row) {
        // Only the translation row gets the offset that keeps turned points within logical space;
        // the other rows hold directions and just change sign. At 90 degrees a translation of (10,
        // 20) becomes (logical_max - 20, 10).
        const auto mirrored = [row](double element) { return row == 3 ? logical_max - element : -element; };
        const double x = m(row, 0), y = m(row, 1);
        out(row, 0) = degrees == 90 ? mirrored(y) : degrees == 180 ? mirrored(x) : y;
        out(row, 1) = degrees == 90 ? x : degrees == 180 ? mirrored(y) : mirrored(x);
    }
}

void WT_Matrix::apply_transform(const WT_Transform& transform) {
    auto& m = *this;
    for (size_t row = 0; row < 4; ++row) {
        // The old translation in row 3 is scaled too, but the new one is added afterwards and is
        // not. With 10 in the matrix, a scale of 2 and a translation of 5, the result is 25.
        m(row, 0) *= transform.x_scale;
        m(row, 1) *= transform.y_scale;
    }
    m(3, 0) += transform.translation.x;
    m(3, 1) += transform.translation.y;
}

double WT_Matrix2D::transform(const WT_Point_Double& in, WT_Point_Double& out, double threshold) const {
    const auto& m = *this;
    const auto column = [&m, in](size_t c) { return in.x * m(0, c) + in.y * m(1, c) + m(2, c); };
    const double w = column(2);
    const double divisor = w > threshold ? w : 1;
    out = {column(0) / divisor, column(1) / divisor};
    return w;
}

void WT_Matrix2D::scale(double factor) {
    // The w column is multiplied as well, so this is no zoom of the drawing. It serves
    // `get_inverse` as the division by the determinant.
    for (size_t i = 0; i < 9; ++i) (*this)[i] *= factor;
}

WT_Matrix2D& WT_Matrix2D::multiply(const WT_Matrix2D& other) {
    const WT_Matrix2D a = *this, b = other;
    for (size_t r = 0; r < 3; ++r) {
        for (size_t c = 0; c < 3; ++c) (*this)(r, c) = a(r, 0) * b(0, c) + a(r, 1) * b(1, c) + a(r, 2) * b(2, c);
    }
    return *this;
}

void WT_Matrix2D::rotate(WT_Matrix2D& out, double radians) const {
    const double cos = std::cos(radians), sin = std::sin(radians);
    // The rotation is the left factor, so a row vector is turned first and then goes through this
    // matrix. At 90 degrees the rotation takes (1, 0) to (0, -1).
    out = WT_Matrix2D(Elements{cos, -sin, 0, sin, cos, 0, 0, 0, 1}).multiply(*this);
}

void WT_Matrix2D::rotate(WT_Matrix2D& out, int32_t degrees) const { rotate(out, degrees * (std::numbers::pi / 180)); }

// Swapping the two rows or the two columns flips the sign, which `adjoint` relies on.
double WT_Matrix2D::minor(size_t row_a, size_t row_b, size_t column_a, size_t column_b) const {
    if (row_a > 2 || row_b > 2 || column_a > 2 || column_b > 2) throw WT_Result(WT_Result::Usage_Error);
    const auto& m = *this;
    return m(row_b, column_b) * m(row_a, column_a) - m(row_b, column_a) * m(row_a, column_b);
}

double WT_Matrix2D::determinant() const {
    const auto& m = *this;
    return m[0] * minor(1, 2, 1, 2) - m[1] * minor(1, 2, 0, 2) + m[2] * minor(1, 2, 0, 1);
}

// For r = 0 and c = 1 the columns come as 2, 0 instead of 0, 2, and that swap supplies the minus
// sign of the cofactor.
void WT_Matrix2D::adjoint(WT_Matrix2D& out) const {
    const WT_Matrix2D m = *this;
    for (size_t r = 0; r < 3; ++r) {
        // Rows and columns taken in cyclic order give each cofactor its sign.
        for (size_t c = 0; c < 3; ++c) out(c, r) = m.minor((r + 1) % 3, (r + 2) % 3, (c + 1) % 3, (c + 2) % 3);
    }
}

void WT_Matrix2D::get_inverse(WT_Matrix2D& out) const {
    // Must be taken before `adjoint` writes, since `out` may be this matrix.
    const double factor = 1 / determinant();
    adjoint(out);
    out.scale(factor);
}
