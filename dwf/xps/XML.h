#pragma once

// The names and addresses that XPS defines, as far as packages need them.

namespace DWFPackaging::XPSXML {

inline constexpr char kNamespace[] = "http://schemas.microsoft.com/xps/2005/06";

// Lengths in a fixed page are 1/96 inch.
inline constexpr double kUnitsPerInch = 96;

namespace Element {
inline constexpr char FixedDocumentSequence[] = "FixedDocumentSequence";
inline constexpr char DocumentReference[] = "DocumentReference";
inline constexpr char FixedDocument[] = "FixedDocument";
inline constexpr char PageContent[] = "PageContent";
inline constexpr char FixedPage[] = "FixedPage";
}  // namespace Element

namespace Attribute {
inline constexpr char Source[] = "Source";
inline constexpr char Width[] = "Width";
inline constexpr char Height[] = "Height";
}  // namespace Attribute

namespace Relationship {
inline constexpr char16_t FixedRepresentation[] = u"http://schemas.microsoft.com/xps/2005/06/fixedrepresentation";
inline constexpr char16_t RequiredResource[] = u"http://schemas.microsoft.com/xps/2005/06/required-resource";
}  // namespace Relationship

}  // namespace DWFPackaging::XPSXML
