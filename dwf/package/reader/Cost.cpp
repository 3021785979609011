#include "dwf/package/reader/Cost.h"

#include <algorithm>

#include "dwf/package/XML.h"
#include "dwf/package/limits.h"
#include "dwfcore/XMLBuildable.h"
#include "dwfcore/limits.h"

namespace DWFPackaging {
namespace {

using namespace DWFXML;
using DWFCore::limits::kKeptTextCost;

size_t costOfObject(std::string_view name) {
    if (name == Element::Property) return limits::kPropertyCost;
    if (name == Element::Section || name == Element::Content) return limits::kSectionCost;
    if (name == Element::ModelViewNode) return limits::kModelViewNodeCost;
    return name.ends_with(Element::Resource) ? limits::kResourceCost : limits::kElementCost;
}

bool isPropertyField(std::string_view attribute) {
    return attribute == Attribute::name || attribute == Attribute::value || attribute == Attribute::category ||
           attribute == Attribute::type || attribute == Attribute::units;
}

bool isKeptWithName(std::string_view element, std::string_view attribute) {
    if (element == Element::Property) return !isPropertyField(attribute);
    return element == Element::UserAttributes || attribute.starts_with(Prefix::xmlns);
}

// Its numbers are a part of the object, however long their text is.
bool isMatrix(std::string_view element, std::string_view attribute) {
    return attribute == Attribute::elements &&
           (element == Element::ModellingMatrix || element == Element::TextureMatrix);
}

bool listsIds(std::string_view attribute) {
    constexpr std::string_view kEndings[] = {"Refs", Attribute::refs, Attribute::children, Attribute::contentId,
                                             Attribute::contentIds};
    return std::ranges::any_of(kEndings, [&](std::string_view ending) { return attribute.ends_with(ending); });
}

}  // namespace

uint64_t costOfElement(std::string_view name, const char* const* attributes) {
    return costOfElement(name, attributes, costOfObject(name));
}

uint64_t costOfElement(std::string_view name, const char* const* attributes, size_t objectCost) {
    uint64_t cost = objectCost;
    for (const auto attribute : DWFCore::XMLAttributes(attributes)) {
        if (isMatrix(name, attribute.name)) continue;
        const std::string_view value = attribute.value;
        cost += value.size() * kKeptTextCost;
        if (isKeptWithName(name, attribute.name))
            cost += limits::kLinkCost + attribute.name.size() * kKeptTextCost;
        else if (listsIds(attribute.name))
            cost += (std::ranges::count(value, ' ') + 1) * limits::kLinkCost;
    }
    return cost;
}

}  // namespace DWFPackaging
