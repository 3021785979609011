#pragma once

// Finds the installed font for a request. The system's list of fonts is read at the first call, not before, and a
// font stays open from its first use until the library is unloaded. Thread-safe.

#include "platform/text/font.h"
#include "platform/text/text_extent.h"

namespace text {

// The face of that name or the nearest one; null only when no font is installed.
const Font* findFont(const TextFace& face);

// The font nearest to `face` among those that have `character`; null when none has it.
const Font* findFallback(const TextFace& face, char32_t character);

}  // namespace text
