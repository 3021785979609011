#pragma once

#include "dwf/w3dtk/coding/coder.h"

namespace w3d {

// The region of each of `faces` faces, in binary mostly as runs. `block` must last from one `Read` to the next.
void region_fields(Coder& io, std::vector<int32_t>& regions, size_t faces, std::vector<uint8_t>& block);

}  // namespace w3d
