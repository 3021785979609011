#pragma once

// What is drawn of a 3D stream: its lines, and the outlines of its shells' faces, in the colour that was set last. Of a
// shell's levels of detail only the finest counts. There is no camera and no matrix, so the kernel shows them from
// above. Three rules select among them:
//  - a colour without any red is not taken;
//  - a line is drawn only if it ends above z = 10;
//  - a shell ends before the first face that has a point with x, y and z all below 5.

#include "Common/LoadContext.h"

class BStreamFileToolkit;

namespace dwffilter {

// What the handlers of one stream share.
struct W3dDrawState {
    LoadContext& context;
    RastiqColor color = 0;
};

// Makes `toolkit` add what it reads to the context's vector, and lowers its memory limit as that grows. `state` must
// outlive it.
void InstallModelHandlers(BStreamFileToolkit& toolkit, W3dDrawState& state);

}  // namespace dwffilter
