#pragma once

// The many line patterns of W2D against the five pen styles of the vector kernel.

#include "platform/vectiq/vectiq.h"

namespace dwffilter {

constexpr int32_t PenStyleOf(int32_t pattern) {
    switch (pattern) {
        case 2: return VECTIQ_PEN_DASH;
        case 3:
        case 17: return VECTIQ_PEN_DOT;
        case 4:
        case 15:
        case 16: return VECTIQ_PEN_DASH_DOT;
        case 14: return VECTIQ_PEN_DASH_DOT_DOT;
        default: return pattern >= 5 && pattern <= 13 ? VECTIQ_PEN_DASH : VECTIQ_PEN_SOLID;
    }
}

constexpr int32_t LinePatternOf(int32_t penStyle) {
    switch (penStyle) {
        case VECTIQ_PEN_DASH: return 2;
        case VECTIQ_PEN_DOT: return 3;
        case VECTIQ_PEN_DASH_DOT: return 4;
        case VECTIQ_PEN_DASH_DOT_DOT: return 14;
        default: return 1;
    }
}

}  // namespace dwffilter
