#pragma once

#include <cstring>

#include "dwf/opc/limits.h"
#include "dwfcore/XMLBuildable.h"
#include "dwfcore/limits.h"

namespace DWFPackaging {

// What a reader pays to the archive's budget before it keeps a small record with the texts of these attributes.
inline uint64_t costOfItem(const char* const* attributes) {
    uint64_t cost = limits::kKeptItemCost;
    for (const auto attribute : DWFCore::XMLAttributes(attributes))
        cost += std::strlen(attribute.value) * DWFCore::limits::kKeptTextCost;
    return cost;
}

}  // namespace DWFPackaging
