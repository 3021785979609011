#pragma once

// Paints the objects of a store onto one canvas, each by the road that suits it.

#include <optional>

#include "platform/vectiq/paint/lettering.h"
#include "platform/vectiq/paint/stroker.h"
#include "platform/vectiq/paint/thin_areas.h"
#include "platform/vectiq/paint/triangles.h"
#include "platform/vectiq/paint/view.h"
#include "platform/vectiq/path.h"
#include "platform/vectiq/store.h"

namespace vectiq {

class Painter {
public:
    // `view` leads to the whole picture, in which the canvas has its top left corner at `corner`.
    Painter(Canvas& canvas, Point corner, const View& view);

    void paint(const Store& store);

    // For a picture of 1 bit, the paper from which its lines and texts are to stand out with all their pixels.
    std::optional<Pixel> paper;

private:
    // Glyphs as they were painted.
    struct Writing {
        std::span<const text::Glyph> glyphs;
        Frame frame;
        Pixel color;
    };

    void paintObject(const Object& object, const Shape& shape, const Style& style);
    // Of an area without an outline, which must show however thin it is.
    void fillFigures(int fillRule, Pixel color);
    bool fillSmallSquare();  // false for any other figure
    void paintThinArea(std::span<const Point> outline, Thickness thickness, Pixel color);
    void paintText(const Text& text, Point position, Pixel color);
    void traceFigures(const Shape& shape);
    void addTriangle(const Triangle& corners);
    // Areas of one colour that follow one another are finished together.
    void beginArea(Pixel color);
    void finishAreas();

    Canvas& m_canvas;
    View m_view;
    Coverage m_coverage;
    std::optional<Pixel> m_areaColor;  // of the areas that are not yet finished
    Writing m_topmost{};               // without glyphs unless the latest object was a text
    Stroker m_stroker;
    Filler m_filler;
    Lettering m_lettering;
    Path m_path;
    Figures m_figures;
    std::vector<Thickness> m_thicknesses;  // of those that are being filled
};

}  // namespace vectiq
