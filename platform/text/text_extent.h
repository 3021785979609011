#pragma once

// The size of a text in an installed font. Thread-safe.

#include <cstdint>
#include <string>

// A font as a drawing asks for it. The nearest installed face stands in for one that is missing.
struct TextFace {
    std::u16string name;
    uint8_t charset = 0;
    uint8_t pitch_family = 0;  // fixed pitch 0x01; roman 0x10, swiss 0x20, modern 0x30
    bool bold = false;
    bool italic = false;
    bool underline = false;
};

// `em` becomes the face's em square, and `cx` and `cy` the extent of the text in a font whose CELL height (descent to
// ascent) is `em`. False when nothing could be measured: no font is installed.
bool measure_text(const TextFace& face, const char16_t* text, int32_t length, int32_t& em, int32_t& cx, int32_t& cy);
