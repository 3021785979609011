#pragma once

#include <cmath>
#include <optional>

#include "dwf/duzizu/matrix.h"

namespace xaml {

// Between logical coordinates and those of the page's markup. These have the same unit, but start in the top left
// corner of the page and grow downwards; the scale to paper is applied outside the page's root Canvas.
// A new one only turns y round.
class Page_Transform {
public:
    // `page` maps logical units to those of the paper, and `unit_factor` these to inches.
    // None when a size or the factor is 0, or when the matrix has no inverse.
    static std::optional<Page_Transform> make(const WT_Matrix2D& page, double width, double height, double unit_factor);

    WT_Point_Double transformToXaml(WT_Point_Double point) const {
        return flip({point.x - m_offset.x, point.y - m_offset.y});
    }
    WT_Point_Double transformToXaml(WT_Logical_Point point) const {
        return transformToXaml(WT_Point_Double{1. * point.x, 1. * point.y});
    }
    WT_Point_Double transformFromXaml(WT_Point_Double point) const {
        const auto [x, y] = flip(point);
        return {x + m_offset.x, y + m_offset.y};
    }
    // 96 times the length on the paper.
    double transformLength(double logical_length) const { return m_length_factor * std::abs(logical_length); }

    // From logical units to the paper, where viewers show them: a page that is turned counts its offsets from the sides
    // at which its axes then begin.
    const WT_Matrix2D& to_paper() const { return m_to_paper; }
    // The translation of the root Canvas.
    WT_Point_Double root_translation() const { return m_root_translation; }
    // In the paper's units.
    WT_Point_Double page_size() const { return m_page_size; }

private:
    // The mirror image about the middle of the page, which is its own inverse.
    WT_Point_Double flip(WT_Point_Double point) const {
        return {point.x * m_x_axis.x + point.y * m_y_axis.x + m_origin.x,
                point.x * m_x_axis.y + point.y * m_y_axis.y + m_origin.y};
    }

    WT_Point_Double m_x_axis{1, 0}, m_y_axis{0, -1}, m_origin;
    WT_Point_Double m_offset;
    double m_length_factor = 96;
    WT_Matrix2D m_to_paper;
    WT_Point_Double m_root_translation;
    WT_Point_Double m_page_size;
};

}  // namespace xaml
