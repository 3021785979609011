#pragma once

#include <cstdint>
#include <span>

namespace w2d {

// The bytes that both compression schemes are primed with, the terminating zero included.
std::span<const uint8_t> compression_dictionary();

}  // namespace w2d
