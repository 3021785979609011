#pragma once

// Filled triangles, which come in their thousands as strips and meshes.

#include "platform/vectiq/paint/coverage.h"

namespace vectiq {

using Triangle = std::array<Point, 3>;

// Adds the exact area that it takes of each pixel, so that neighbours together cover the pixels between them.
void markTriangle(Coverage& coverage, const Triangle& triangle);
// The same for two triangles: the halves of an area with four corners, cut from the first to the third.
void markHalves(Coverage& coverage, const std::array<Point, 4>& corners);

}  // namespace vectiq
