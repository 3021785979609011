#pragma once

// Turns one line of text into placed glyphs: kerned and joined as the fonts say, right to left where the script runs
// so, and in another font wherever the one asked for lacks a character. Thread-safe.

#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/text/font.h"
#include "platform/text/text_extent.h"

namespace text {

struct Glyph {
    const Font* font;
    uint32_t index;
    float x, y;  // ems from the left end of the baseline
    bool isIdeograph = false;

    bool operator==(const Glyph&) const = default;
};

struct ShapedText {
    const Font* font = nullptr;  // the one asked for, or its stand-in; null when no font is installed
    std::vector<Glyph> glyphs;   // from left to right
    double advance = 0;          // ems
};

// Control characters count as blanks.
ShapedText shape(const TextFace& face, std::u16string_view line);

}  // namespace text
