/*
 * Maps points between application and logical coordinates with one 4x4 matrix: forward by the
 * matrix itself, back by its adjugate. The adjugate is worked out at the first inverse call and
 * then kept, so whatever changes the matrix must drop it. Reading fills the matrix and the label,
 * and the callback stores a copy in the rendition's drawing info.
 */
#include "dwf/duzizu/info/units.h"

#include <cmath>

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

const WT_Matrix& WT_Units::inverse_matrix() const {
    if (!m_inverse) m_transform.get_adjoint(m_inverse.emplace());
    return *m_inverse;
}

void WT_Units::set_transform(const WT_Matrix& transform) {
    m_transform = transform;
    m_inverse.reset();
}

WT_Point_Double WT_Units::transform(const WT_Point_Double& point) const {
    WT_Matrix::Point out;
    m_transform.transform({point.x, point.y, 0}, out);
    return {out[0], out[1]};
}

WT_Logical_Point WT_Units::transform_to_logical(const WT_Point_Double& point) const {
    const auto [x, y] = transform(point);
    return {trunc_i32(x), trunc_i32(y)};
}

WT_Point_Double WT_Units::inverse_transform(const WT_Point_Double& point) const {
    // The matrix would divide by a positive w only, and mirrored units have a negative one.
    WT_Matrix::Point out;
    double w = 0;
    // No w is above INFINITY, so the product comes back undivided. With x scaled by -2, x = -6
    // gives -6 and w = -2, hence 3.
    inverse_matrix().transform({point.x, point.y, 0}, out, &w, INFINITY);
    if (w == 0) w = 1;
    return {out[0] / w, out[1] / w};
}

WT_Point_Double WT_Units::transform_from_logical(WT_Logical_Point point) const {
    return inverse_transform({double(point.x), double(point.y)});
}

WT_Result WT_Units::read(const WT_Opcode& opcode, WT_File& file) {
    // Dropped before the read, so that no adjugate of the old matrix survives a read that fails
    // halfway.
    m_inverse.reset();
    return read_ascii(file, m_label, m_transform, closing(opcode));
}

WT_Result WT_Units::serialize(WT_File& file) const {
    WT_Matrix matrix = m_transform;
    if (file.options.apply_transform) matrix.apply_transform(file.options.transform);
    // Comes after the scales and translation, because it turns their result within the range up to
    // `logical_max`.
    if (file.options.rotate_units) matrix.rotate(matrix, file.options.transform.rotation);
    WT_TRY(preamble(file));
    return write_whole(file, new_line, "(Units ", m_label, ' ', matrix, ')');
}

WT_Result WT_Units::default_callback(WT_Units& units, WT_File& file) {
    file.rendition().drawing_info().edit<WT_Units>() = units;
    return WT_Result::Success;
}
