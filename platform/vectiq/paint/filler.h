#pragma once

// Fills closed figures with a colour, a hatch or a picture. The only part of the painter that uses cairo.

#include <cairo.h>

#include <map>
#include <optional>
#include <tuple>

#include "platform/text/owned.h"
#include "platform/vectiq/paint/coverage.h"
#include "platform/vectiq/paint/figures.h"

namespace vectiq {

class Filler {
public:
    // `corner` is where the canvas lies in the whole picture, so that hatches carry on from one tile to the next.
    Filler(Canvas& canvas, Point corner);

    // Open figures are passed over. Fills close up with others of their colour.
    void fill(const Figures& figures, int fillRule, Pixel color);
    // Only marks what the fill covers.
    void mark(const Figures& figures, int fillRule, Coverage& coverage);
    void hatch(const Figures& figures, int fillRule, Pixel color, int hatch);

    // `frame` lays the unit square over the picture, with row 0 at y = 0. REQUIRES: the bitmap has data, and stays as
    // it is while this lives.
    void fillImage(const BitmapRecord& bitmap, const Frame& frame);

private:
    using Surface = text::Owned<cairo_surface_t, cairo_surface_destroy>;

    // What cairo paints on.
    struct Sheet {
        explicit Sheet(cairo_surface_t* newSurface) : surface(newSurface), cairo(cairo_create(newSurface)) {}

        Surface surface;
        text::Owned<cairo_t, cairo_destroy> cairo;
    };

    cairo_surface_t* reduced(const BitmapRecord& bitmap, int width, int height);
    void fillWith(const Figures& figures, int fillRule, cairo_surface_t* source, const cairo_matrix_t& toSource);
    void fillSheet(const Sheet& sheet, const Figures& figures, int fillRule, int pixelWork);
    void addPolygon(const Sheet& sheet, std::span<const Point> corners, int pixelWork);
    void touchRows(std::span<const Point> corners);
    void fillMask(const Figures& figures, int fillRule);
    template <class PressIn>
    void pressMask(int octetWork, PressIn pressIn);

    Canvas& m_canvas;
    Box m_box;
    Point m_corner;
    Sheet m_picture;
    std::optional<Sheet> m_mask;     // how much of each pixel a fill covers; blank in between
    std::vector<Stretch> m_touched;  // the columns of each row between which that is
    Stretch m_touchedRows;
    std::map<std::tuple<const BitmapRecord*, int, int>, Surface>
        m_reduced;  // the images that were shown, by their size
    size_t m_reducedPixels = 0;
    int64_t m_readingWork = 0;  // what it took to make them
};

}  // namespace vectiq
