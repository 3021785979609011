/*
 * Keeps a stack of declarations for each prefix, and swaps unfamiliar prefixes for usual ones.
 * m_order lists the declarations as they came, so that closing an element undoes just its own. An
 * element needs openElement() first, then note() for its attributes, and only then the renaming,
 * because its own declarations apply to its name too. Its end tag must be renamed before
 * closeElement(). note() raises the totals m_unusual and m_bytesTaken, and closeElement() lowers
 * them by the same amounts.
 */
#include "dwfcore/XMLNamespaces.h"

#include <algorithm>

#include "dwfcore/XMLBuildable.h"
#include "dwfcore/limits.h"

namespace DWFCore {
namespace {

// A namespace is known by how it begins, with its version behind that, or by how it ends, with any host in front.
struct Usual {
    std::string_view xmlns;
    std::string_view prefix;

    // `text` comes without a colon: "dwf" matches "dwf:". An empty prefix matches nothing, not
    // even an empty text.
    bool isCalled(std::string_view text) const { return prefix.size() == text.size() + 1 && prefix.starts_with(text); }
};
constexpr Usual kUsual[] = {
    {"DWF-Manifest:", "dwf:"},
    {"DWF-Section:", "dwf:"},
    {"DWF-Content:", "dwf:"},
    {"DWF-ContentResource:", "dwf:"},
    {"DWF-eCommon:", "eCommon:"},
    {"DWF-ePlot:", "ePlot:"},
    {"DWF-eModel:", "eModel:"},
    {"DWF-Data:", "Data:"},
    {"DWF-Signatures:", "Signatures:"},
    {"/dwfx/2006/11", ""},
    {"/xps/2005/06", ""},
    {"/package/2006/relationships", ""},
};

bool isUsual(std::string_view prefix) {
    return std::ranges::any_of(kUsual, [&](const Usual& usual) { return usual.isCalled(prefix); });
}

// What takes the place of a prefix: "dwf:" goes everywhere. Null where names can keep theirs.
const char* usualPrefixOf(std::string_view prefix, std::string_view xmlns) {
    if (xmlns.find(' ') != xmlns.npos) return nullptr;  // our writer gives the place of a schema like a namespace
    const auto found = std::ranges::find_if(
        kUsual, [&](const Usual& usual) { return xmlns.starts_with(usual.xmlns) || xmlns.ends_with(usual.xmlns); });
    // For "DWF-ePlot:", the prefixes "ePlot" and "dwf" stay, while "p" gives way to "dwf:".
    if (found == std::end(kUsual) || found->isCalled(prefix) || prefix == "dwf") return nullptr;
    return found->prefix.empty() ? "" : "dwf:";
}

}  // namespace

// The attribute counts twice because the map's key copies part of it.
size_t XMLNamespaces::Declaration::bytesTaken() const {
    return limits::kXMLDeclarationCost + 2 * attribute.size() + xmlns.size();
}

// Needs a matching openElement(), or m_depth wraps below zero. A prefix leaves the map with its
// last declaration, since find() takes back() without checking for an empty list.
void XMLNamespaces::closeElement() {
    for (; !m_order.empty() && m_order.back()->second.back().depth == m_depth; m_order.pop_back()) {
        const ByPrefix::iterator prefix = m_order.back();
        m_unusual -= prefix->second.back().usualPrefix != nullptr;
        m_bytesTaken -= prefix->second.back().bytesTaken();
        prefix->second.pop_back();
        if (prefix->second.empty()) m_byPrefix.erase(prefix);
    }
    --m_depth;
}

void XMLNamespaces::note(std::string_view attribute, std::string_view value) {
    if (!isDeclaration(attribute)) return;
    const std::string_view prefix = attribute.substr(attribute.find(':') + 1);
    const char* const usualPrefix = usualPrefixOf(prefix, value);

    // A prefix that is declared again further in hides the outer declaration until the inner
    // element closes.
    const ByPrefix::iterator entry = m_byPrefix.try_emplace(std::string(prefix)).first;
    entry->second.push_back({std::string(attribute), std::string(value), m_depth, usualPrefix});
    m_order.push_back(entry);
    m_unusual += usualPrefix != nullptr;
    m_bytesTaken += entry->second.back().bytesTaken();
}

// A later note() of the same prefix may move the declaration, so the pointer must not be kept.
const XMLNamespaces::Declaration* XMLNamespaces::find(std::string_view prefix) const {
    const auto found = m_byPrefix.find(prefix);
    return found == m_byPrefix.end() ? nullptr : &found->second.back();
}

const XMLNamespaces::Declaration* XMLNamespaces::declarationOf(std::string_view name) const {
    const size_t colon = name.find(':');
    return colon == name.npos ? nullptr : find(name.substr(0, colon));
}

// Returns `name` itself when nothing changes; withUsualPrefixes() compares the pointers to see
// that. With "p" declared as "DWF-Section:", "p:Section" becomes "dwf:Section".
const char* XMLNamespaces::withUsualPrefix(const char* name) {
    const Declaration* const declaration = m_unusual > 0 ? declarationOf(name) : nullptr;
    if (!declaration || !declaration->usualPrefix) return name;
    m_name.assign(declaration->usualPrefix).append(std::string_view(name).substr(std::string_view(name).find(':') + 1));
    return m_name.c_str();
}

const char** XMLNamespaces::withUsualPrefixes(const char** attributes) {
    if (m_unusual == 0) return attributes;
    m_attributeNames.clear();
    m_renamed.clear();
    for (const auto [name, value] : XMLAttributes(attributes)) {
        const char* const usualName = withUsualPrefix(name.data());
        // The next changed name overwrites m_name, so this one is copied. A deque that grows at
        // its end leaves its strings in place, which keeps the earlier pointers valid.
        m_renamed.push_back(usualName == name.data() ? usualName : m_attributeNames.emplace_back(usualName).c_str());
        m_renamed.push_back(value);
    }
    m_renamed.push_back(nullptr);
    return m_renamed.data();
}

const char** XMLNamespaces::withDeclarations(const char** attributes) {
    m_extended.clear();
    for (const auto [name, value] : XMLAttributes(attributes))
        m_extended.insert(m_extended.end(), {name.data(), value});
    const size_t given = m_extended.size();
    for (const auto [name, value] : XMLAttributes(attributes)) {
        const Declaration* const declaration = declarationOf(name);
        // A declaration at m_depth belongs to this very element, so it needs no adding.
        if (!declaration || declaration->depth == m_depth || isUsual(name.substr(0, name.find(':')))) continue;
        const char* const attribute = declaration->attribute.c_str();
        if (m_extended.size() == given || m_extended[m_extended.size() - 2] != attribute)
            m_extended.insert(m_extended.end(), {attribute, declaration->xmlns.c_str()});
    }
    m_extended.push_back(nullptr);
    return m_extended.data();
}

}  // namespace DWFCore
