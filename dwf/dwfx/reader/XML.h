#pragma once

// The names and relationship types that DWFx adds to the packaging conventions. Thread-safe.
//
// A relationship type is known by its path alone: producers put different hosts in front. Compare with sameType().

#include <algorithm>
#include <string_view>

#include "dwf/package/XML.h"

namespace DWFPackaging::DWFXXML {

// A literal that can be a template argument, and be joined to others while compiling.
template <size_t Size>
struct Literal {
    constexpr Literal() = default;
    template <class Char>
    constexpr Literal(const Char (&literal)[Size]) {
        std::ranges::copy(literal, text);
    }

    template <size_t Other>
    constexpr Literal<Size + Other - 1> operator+(const Literal<Other>& other) const {
        Literal<Size + Other - 1> joined;
        std::ranges::copy(other.text, std::copy_n(text, Size - 1, joined.text));
        return joined;
    }

    char16_t text[Size] = {};
};

template <Literal Path>
inline constexpr auto kAddress = Literal(DWFXML::kFormatHost) + Path;
template <Literal Name>
inline constexpr const char16_t* kType = kAddress<Literal(u"/dwfx/2007/relationships/") + Name>.text;

inline constexpr const char16_t* kNamespace = kAddress<u"/dwfx/2006/11">.text;

// Marks a property set, or as their category single package properties, as DWF properties.
inline constexpr char16_t kDWFPropertiesSchemaID[] = u"6B241FB6-E174-4B01-9685-60381F320DA7";

// How the internal id of a resource begins, and with it the name of the Canvas that carries it in a fixed page.
inline constexpr char kInternalIDPrefix[] = "dwfresource_";

namespace Element {
inline constexpr char DWFDocumentSequence[] = "DWFDocumentSequence";
inline constexpr char ManifestReference[] = "ManifestReference";
inline constexpr char DWFProperties[] = "DWFProperties";
}  // namespace Element

namespace Attribute {
inline constexpr char Source[] = "Source";
}  // namespace Attribute

// The types that link the structural parts. Those of resources come from getRelationship().
namespace Relationship {
inline constexpr const char16_t* DocumentSequence = kType<u"documentsequence">;
inline constexpr const char16_t* Document = kType<u"document">;
inline constexpr const char16_t* DWFProperties = kType<u"dwfproperties">;
inline constexpr const char16_t* CustomProperties = kType<u"customproperties">;
inline constexpr const char16_t* Content = kType<u"content">;
inline constexpr const char16_t* DocumentPresentations = kType<u"documentpresentations">;
inline constexpr const char16_t* Section = kType<u"section">;
inline constexpr const char16_t* RequiredResource = kType<u"requiredresource">;
}  // namespace Relationship

// The type of a relationship to a resource of that role, and the way back. Null for null, and when there is none.
// The texts live as long as the library.
const char16_t* getRelationship(const char16_t* role);
const char16_t* getRole(const char16_t* type);

// Whether two relationship types have the same path, whatever their scheme and host.
bool sameType(std::u16string_view left, std::u16string_view right);

}  // namespace DWFPackaging::DWFXXML
