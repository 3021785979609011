#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace DWFPackaging {

// What a reader pays to the package's budget before it builds an element: about the memory that the object will take,
// with its texts, its links and its places in the lists and indexes of its keeper. `name` is without its prefix.
uint64_t costOfElement(std::string_view name, const char* const* attributes);
// The same where the name alone does not tell the object, which takes `objectCost`.
uint64_t costOfElement(std::string_view name, const char* const* attributes, size_t objectCost);

}  // namespace DWFPackaging
