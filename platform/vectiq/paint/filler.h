#pragma once

// Fills closed figures with a colour, a hatch or a picture. The only part of the painter that uses cairo.

#include <cairo.h>

#include "platform/text/owned.h"
#include "platform/vectiq/paint/canvas.h"
#include "platform/vectiq/paint/figures.h"

namespace vectiq {

class Filler {
public:
    // `corner` is where the canvas lies in the whole picture, so that hatches carry on from one tile to the next.
    Filler(Canvas& canvas, Point corner);

    // Open figures are passed over.
    void fill(const Figures& figures, int fillRule, Pixel color);
    void hatch(const Figures& figures, int fillRule, Pixel color, int hatch);

    // `frame` lays the unit square over the picture, with row 0 at y = 0. REQUIRES: the bitmap has data.
    void fillImage(const BitmapRecord& bitmap, const Frame& frame);

private:
    void fillWith(const Figures& figures, int fillRule, cairo_surface_t* source, const cairo_matrix_t& toSource,
                  cairo_extend_t extend);
    void fillWithSource(const Figures& figures, int fillRule, int pixelWork);
    void addPolygon(std::span<const Point> corners, int pixelWork);

    Canvas& m_canvas;
    Box m_box;
    Point m_corner;
    text::Owned<cairo_surface_t, cairo_surface_destroy> m_surface;
    text::Owned<cairo_t, cairo_destroy> m_cairo;
};

}  // namespace vectiq
