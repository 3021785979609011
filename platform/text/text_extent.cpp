/*
 * Measures a text by shaping it and scaling its advance to a font whose cell, not its em square,
 * is unitsPerEm high.
 */
#include "platform/text/text_extent.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/text/shaper.h"

bool measure_text(const TextFace& face, const char16_t* text, int32_t length, int32_t& em, int32_t& cx, int32_t& cy) {
    if (length < 0 || (!text && length > 0)) return false;
    const text::ShapedText shaped = text::shape(face, {text, static_cast<size_t>(length)});
    if (!shaped.font) return false;
    const text::FontMetrics& metrics = shaped.font->metrics();
    // With 1000 units per em and a cell of 1.25 ems, an advance of 5 ems gives 4000.
    const double width = std::round(shaped.advance / metrics.cellHeight * metrics.unitsPerEm);
    em = cy = metrics.unitsPerEm;
    cx = static_cast<int32_t>(std::clamp<double>(width, 0, std::numeric_limits<int32_t>::max()));
    return true;
}
