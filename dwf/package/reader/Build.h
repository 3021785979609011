#pragma once

// What every operation of the element builder does. For its sources only.

#include <memory>

#include "dwfcore/XMLBuildable.h"

namespace DWFPackaging {

inline constexpr const char16_t* kNoElement = u"Failed to allocate DWFXMLBuildable object";

// Constructs an element from `arguments` and lets it read its attributes.
template <class Element, class... Arguments>
std::unique_ptr<Element> _build(const char** attributes, const Arguments&... arguments) {
    auto element = DWFCore::allocating(kNoElement, [&] { return std::make_unique<Element>(arguments...); });
    element->parseAttributeList(attributes);
    return element;
}

// The same for an element that refers to others.
template <class Element>
std::unique_ptr<Element> _buildReferring(const char** attributes, DWFCore::tUnresolvedList& unresolved) {
    auto element = DWFCore::allocating(kNoElement, [] { return std::make_unique<Element>(); });
    element->parseAttributeList(attributes, unresolved);
    return element;
}

}  // namespace DWFPackaging
