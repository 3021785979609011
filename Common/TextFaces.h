#pragma once

#include "Common/dwffilter.h"
#include "platform/text/font_finder.h"
#include "platform/text/unicode.h"

namespace dwffilter {

// What the painter asks for.
inline TextFace FaceOf(const FontRecord& font) {
    return {.name = std::u16string(unicode::field_text(font.faceName)),
            .pitch_family = font.pitchAndFamily,
            .bold = font.weight >= VECTIQ_WEIGHT_BOLD,
            .italic = font.italic != 0};
}

// On a fixed page the height of a font is that of its em square, and in the kernel that of its cell.
inline double CellHeightInEms(const FontRecord& font) {
    const text::Font* const installed = text::findFont(FaceOf(font));
    return installed ? installed->metrics().cellHeight : 1;
}

}  // namespace dwffilter
