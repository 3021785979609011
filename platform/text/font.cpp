/*
 * Opens a scalable font in two libraries: FreeType supplies outlines, HarfBuzz glyph numbers,
 * advances and shaping. Metrics, advances and contours are given as fractions of the em, while
 * masks are in pixels. Drawing a mask and collecting contours both load the glyph into the one
 * slot of the FreeType face and work on it there, so each holds the mutex from loading to the last
 * use of the outline. Lookups through the HarfBuzz font need no lock.
 */
#include "platform/text/font.h"

#include <ft2build.h>
#include <hb.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <cmath>
#include <mutex>
#include <span>

#include "platform/text/owned.h"
#include "platform/text/pair_table.h"

namespace text {
namespace {

constexpr int kSubpixels = 64;  // FreeType's unit of length
constexpr int kLargestMask = 4096;

FontMetrics measure(FT_Face face) {
    const double em = face->units_per_EM;
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    // Fonts without usable Windows metrics fall back to the general ones, where the descender is
    // negative below the baseline and so changes its sign. With 2048 units per em, 1854 up and 434
    // down give a cell of 2288 / 2048, about 1.12 em.
    const bool hasCell = os2 && os2->usWinAscent + os2->usWinDescent > 0;
    const int descent = hasCell ? os2->usWinDescent : -face->descender;
    const int cell = descent + (hasCell ? os2->usWinAscent : face->ascender);
    return {face->units_per_EM, cell > 0 ? cell / em : 1, descent / em, face->underline_position / em,
            face->underline_thickness / em};
}

// Turns FreeType's three kinds of segment into cubic curves.
struct ContourCollector {
    // `jump` marks the start of a contour, whose control points mean nothing. The end is kept in
    // font units, because the next conic curve needs it as its start.
    void add(bool jump, double x1, double y1, double x2, double y2, const FT_Vector& to) {
        curves.push_back({jump, {x1 / em, x2 / em, to.x / em}, {y1 / em, y2 / em, to.y / em}});
        at = to;
    }
    static int moveTo(const FT_Vector* to, void* self) {
        static_cast<ContourCollector*>(self)->add(true, 0, 0, 0, 0, *to);
        return 0;
    }
    // With the end as its control point the curve stays on the straight line: from 0 to 9 the
    // cubic's control points are 6 and 9.
    static int lineTo(const FT_Vector* to, void* self) { return conicTo(to, to, self); }
    static int conicTo(const FT_Vector* control, const FT_Vector* to, void* self) {
        auto& collector = *static_cast<ContourCollector*>(self);
        // Each cubic control point lies two thirds of the way from an end to the conic's one. With
        // start 0, control 3 and end 6 they are 2 and 4, which describes exactly the same curve.
        const auto toward = [](double end, double middle) { return (end + 2 * middle) / 3; };
        collector.add(false, toward(collector.at.x, control->x), toward(collector.at.y, control->y),
                      toward(to->x, control->x), toward(to->y, control->y), *to);
        return 0;
    }
    static int cubicTo(const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* self) {
        static_cast<ContourCollector*>(self)->add(false, first->x, first->y, second->x, second->y, *to);
        return 0;
    }

    double em;
    std::vector<GlyphCurve> curves{};
    FT_Vector at{};
};

}  // namespace

struct Font::Faces {
    // The glyph in font units, valid until the next call; null when it has no outline. REQUIRES: `mutex` is held.
    FT_Outline* load(uint32_t glyph) {
        if (FT_Load_Glyph(face.get(), glyph, FT_LOAD_NO_SCALE) != 0) return nullptr;
        if (face->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return nullptr;
        FT_Outline* outline = &face->glyph->outline;
        // In 16.16 fixed point: x grows by a fifth of y, so a point 1000 units up moves 200 to the
        // right.
        constexpr FT_Matrix kSlant = {0x10000, 0x10000 / 5, 0, 0x10000};
        // At 2048 units per em this is 73 units. It comes before the slant, so strokes are
        // thickened upright and then sheared along with the rest.
        if (source.embolden) FT_Outline_Embolden(outline, face->units_per_EM / 28);
        if (source.slant) FT_Outline_Transform(outline, &kSlant);
        return outline;
    }

    FontSource source;
    std::mutex mutex;
    // Members are destroyed from the last to the first, so the face goes before its library. The
    // other way round, the library would take the face with it and the face would be freed twice.
    Owned<FT_LibraryRec_, FT_Done_FreeType> library;
    Owned<FT_FaceRec, FT_Done_Face> face;
    Owned<hb_font_t, hb_font_destroy> shaper;
};

std::unique_ptr<Font> Font::open(const FontSource& source) {
    auto faces = std::make_unique<Faces>();
    faces->source = source;
    FT_Library library;
    if (FT_Init_FreeType(&library) != 0) return nullptr;
    // Each handle gets its owner at once, so that the early returns below release it.
    faces->library.reset(library);
    FT_Face face;
    if (FT_New_Face(library, source.path.c_str(), source.index, &face) != 0) return nullptr;
    faces->face.reset(face);
    // Later code needs outlines, reads SFNT tables and divides by the em.
    if (!FT_IS_SCALABLE(face) || !FT_IS_SFNT(face) || face->units_per_EM == 0) return nullptr;

    const Owned<hb_blob_t, hb_blob_destroy> file(hb_blob_create_from_file(source.path.c_str()));
    const Owned<hb_face_t, hb_face_destroy> tables(hb_face_create(file.get(), source.index));
    // HarfBuzz objects count their references: the font keeps the tables and they keep the file,
    // so the two local owners may let go.
    faces->shaper.reset(hb_font_create(tables.get()));
    // An immutable font can be read from several threads at once.
    hb_font_make_immutable(faces->shaper.get());
    return std::unique_ptr<Font>(new Font(std::move(faces)));
}

// Metrics and pairs are made from `m_faces`, so it has to be declared before them in the class.
Font::Font(std::unique_ptr<Faces> faces)
    : m_faces(std::move(faces)),
      m_metrics(measure(m_faces->face.get())),
      m_pairs(std::make_unique<PairTable>(shaper())) {}

// Defined here because deleting Faces needs its full definition.
Font::~Font() = default;

hb_font_t* Font::shaper() const { return m_faces->shaper.get(); }

// A character that the font lacks gives 0, the number of the missing-glyph picture.
uint32_t Font::glyphOf(char32_t character) const {
    hb_codepoint_t glyph;
    return hb_font_get_nominal_glyph(shaper(), character, &glyph) ? glyph : 0;
}

double Font::advanceOf(uint32_t glyph) const {
    // No scale was set on the shaper, so HarfBuzz answers in font units.
    return hb_font_get_glyph_h_advance(shaper(), glyph) / double(m_metrics.unitsPerEm);
}

GlyphMask Font::render(uint32_t glyph, const GlyphTransform& t) const {
    const std::lock_guard lock(m_faces->mutex);
    FT_Outline* outline = m_faces->load(glyph);
    if (!outline || outline->n_points == 0) return {};

    // FreeType's y points up, so the picture is drawn mirrored and its rows come out top first.
    const double em = m_metrics.unitsPerEm;
    for (FT_Vector& point : std::span(outline->points, outline->n_points)) {
        const double x = point.x / em, y = point.y / em;
        // From font units to em, through the transform to pixels, and then to 64ths: half an em at
        // a scale of 20 becomes 640, which is 10 pixels.
        point = {std::lrint((t.xx * x + t.xy * y + t.dx) * kSubpixels),
                 -std::lrint((t.yx * x + t.yy * y + t.dy) * kSubpixels)};
    }
    FT_BBox box;
    FT_Outline_Get_CBox(outline, &box);
    // Rounds outward to whole pixels, so 70 to 130 becomes pixels 1 to 3, and the shift rounds
    // negative numbers down as well. The box surrounds the control points, so it may be larger
    // than the picture but cuts nothing off.
    const FT_Pos left = box.xMin >> 6, bottom = box.yMin >> 6, right = (box.xMax + 63) >> 6, top = (box.yMax + 63) >> 6;
    // Checked before the mask is allocated, so an extreme transform yields an empty mask and no
    // giant buffer.
    if (right - left > kLargestMask || top - bottom > kLargestMask) return {};
    // The bitmap's corner is at 0, 0, so the box has to be moved there. The mask remembers where
    // it was, with `top` negated to undo the mirroring.
    FT_Outline_Translate(outline, -left * kSubpixels, -bottom * kSubpixels);

    GlyphMask mask{int(left), int(-top), int(right - left), int(top - bottom), {}};
    // The buffer starts out zeroed because FreeType draws onto what is there and does not clear
    // it.
    mask.coverage.resize(size_t(mask.width) * mask.height);
    FT_Bitmap target{};
    target.rows = mask.height;
    target.width = target.pitch = mask.width;
    target.buffer = mask.coverage.data();
    target.num_grays = 256;
    target.pixel_mode = FT_PIXEL_MODE_GRAY;
    FT_Outline_Get_Bitmap(m_faces->library.get(), outline, &target);
    return mask;
}

std::vector<GlyphCurve> Font::contours(uint32_t glyph) const {
    const std::lock_guard lock(m_faces->mutex);
    FT_Outline* outline = m_faces->load(glyph);
    if (!outline) return {};
    // A contour adds at most one curve per point, plus one for its start and one to close it. A
    // square of 4 points makes 5 curves, and 6 are reserved.
    ContourCollector collector{double(m_metrics.unitsPerEm)};
    // With room for all of them, nothing can be thrown through FreeType.
    collector.curves.reserve(outline->n_points + 2 * outline->n_contours);
    constexpr FT_Outline_Funcs kSteps = {
        ContourCollector::moveTo, ContourCollector::lineTo, ContourCollector::conicTo, ContourCollector::cubicTo, 0, 0};
    FT_Outline_Decompose(outline, &kSteps, &collector);
    // A member of a local object is not moved by itself on return; without std::move the curves
    // would be copied.
    return std::move(collector.curves);
}

}  // namespace text
