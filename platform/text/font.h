#pragma once

// One face of an installed font file: its measures and the shapes of its glyphs. Lengths are in ems, with y pointing
// up. Thread-safe.

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct hb_font_t;

namespace text {

class PairTable;

// Where a face is found, and what must be done to it because the style asked for is not installed.
struct FontSource {
    std::string path;
    int index = 0;
    bool embolden = false;
    bool slant = false;

    auto operator<=>(const FontSource&) const = default;
};

struct FontMetrics {
    int unitsPerEm;
    double cellHeight;  // ascent plus descent; above 0
    double descent;     // the part of the cell below the baseline
    double underlinePosition;
    double underlineThickness;
};

// From ems to pixels, with y pointing down: x' = xx x + xy y + dx, and y' = yx x + yy y + dy.
struct GlyphTransform {
    double xx, xy, yx, yy, dx, dy;
};

// How much of each pixel a glyph covers, row by row from the top.
struct GlyphMask {
    int left = 0;
    int top = 0;
    int width = 0;
    int height = 0;
    std::vector<uint8_t> coverage;
};

// One stretch of a glyph's contour: a jump to its end point, or a cubic curve there.
struct GlyphCurve {
    bool jump;
    double x[3], y[3];  // two control points and the end
};

class Font {
public:
    // Null when the file holds no such face with outlines.
    static std::unique_ptr<Font> open(const FontSource& source);
    ~Font();

    const FontMetrics& metrics() const { return m_metrics; }
    bool has(char32_t character) const { return glyphOf(character) != 0; }
    // The character's own glyph, whatever stands beside it; 0 when there is none.
    uint32_t glyphOf(char32_t character) const;
    double advanceOf(uint32_t glyph) const;

    // The face for the shaper, scaled to its own units.
    hb_font_t* shaper() const;
    const PairTable& pairs() const { return *m_pairs; }

    // REQUIRES: the transform makes an em at most a few hundred pixels large and leaves the origin near 0.
    GlyphMask render(uint32_t glyph, const GlyphTransform& transform) const;

    // Closed contours, to be filled by the winding rule.
    std::vector<GlyphCurve> contours(uint32_t glyph) const;

private:
    struct Faces;

    explicit Font(std::unique_ptr<Faces> faces);

    std::unique_ptr<Faces> m_faces;
    FontMetrics m_metrics;
    std::unique_ptr<PairTable> m_pairs;
};

}  // namespace text
