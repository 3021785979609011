#pragma once

// Filled triangles, which come in their thousands as strips and meshes.

#include "platform/vectiq/paint/coverage.h"

namespace vectiq {

using Triangle = std::array<Point, 3>;

// Adds the exact area that it takes of each pixel, so that neighbours together cover the pixels between them.
void markTriangle(Coverage& coverage, const Triangle& triangle);

}  // namespace vectiq
