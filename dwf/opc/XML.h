/*
 * Holds the fixed strings that are matched when a package is read and put out when it is written,
 * so that both sides share one spelling. XML names and namespaces are narrow strings, as the XML
 * callbacks deliver them; part names, relationship types and the schema id are char16_t, like the
 * literals given to DWFString. Nested namespaces keep equal words apart, such as
 * Element::Relationships and Namespace::Relationships.
 */
#pragma once

// The names and addresses that the Open Packaging Conventions define.

namespace DWFPackaging::OPCXML {

// Marks a property set, or as their category single package properties, as core properties.
inline constexpr char16_t kCorePropertiesSchemaID[] = u"6B241FB3-E174-4B01-9685-60381F320DA7";

// The relationships of the package itself, written without a leading slash. Those of a part lie
// beside it: for a/b.xml the entry is a/_rels/b.xml.rels.
inline constexpr char16_t kPackageRelationshipsPart[] = u"_rels/.rels";

namespace Namespace {
inline constexpr char ContentTypes[] = "http://schemas.openxmlformats.org/package/2006/content-types";
inline constexpr char CoreProperties[] = "http://schemas.openxmlformats.org/package/2006/metadata/core-properties";
inline constexpr char Relationships[] = "http://schemas.openxmlformats.org/package/2006/relationships";
// Dublin Core comes in two namespaces: created and modified belong to the terms below, the other
// borrowed properties to this one.
inline constexpr char DublinCore[] = "http://purl.org/dc/elements/1.1/";
inline constexpr char DublinCoreTerms[] = "http://purl.org/dc/terms/";
// Needed for the xsi:type attribute that the format demands on created and modified.
inline constexpr char SchemaInstance[] = "http://www.w3.org/2001/XMLSchema-instance";
}  // namespace Namespace

namespace Prefix {
// The colon is included, so a prefix and a name join directly: "dc:" and "title" give "dc:title".
// A declaration such as xmlns:dc has to do without it.
inline constexpr char dc[] = "dc:";
inline constexpr char dcterms[] = "dcterms:";
inline constexpr char xsi[] = "xsi:";
}  // namespace Prefix

namespace Element {
inline constexpr char Relationships[] = "Relationships";
inline constexpr char Relationship[] = "Relationship";
inline constexpr char Types[] = "Types";
// Default gives a content type to a file extension, Override to one single part.
inline constexpr char Default[] = "Default";
inline constexpr char Override[] = "Override";
inline constexpr char coreProperties[] = "coreProperties";
}  // namespace Element

namespace Attribute {
inline constexpr char TargetMode[] = "TargetMode";
inline constexpr char Target[] = "Target";
inline constexpr char Type[] = "Type";
inline constexpr char Id[] = "Id";
inline constexpr char ContentType[] = "ContentType";
inline constexpr char Extension[] = "Extension";
inline constexpr char PartName[] = "PartName";
}  // namespace Attribute

// Every other target mode, and none, means "Internal".
inline constexpr char kExternal[] = "External";

namespace Relationship {
// Relationship types are whole URIs that are compared exactly, so one changed character makes a
// different type.
inline constexpr char16_t Thumbnail[] =
    u"http://schemas.openxmlformats.org/package/2006/relationships/metadata/thumbnail";
// The type of the link to the core properties part. It is not interchangeable with
// Namespace::CoreProperties, which is the namespace inside that part.
inline constexpr char16_t CoreProperties[] =
    u"http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties";
}  // namespace Relationship

// The elements of the core properties part, without their prefix.
namespace CoreProperty {
// Case matters: this contentType is an element, while Attribute::ContentType begins with a
// capital. The first eight names belong to the core properties namespace, the next six to Dublin
// Core and the last two to its terms.
inline constexpr char keywords[] = "keywords";
inline constexpr char contentType[] = "contentType";
inline constexpr char category[] = "category";
inline constexpr char version[] = "version";
inline constexpr char revision[] = "revision";
inline constexpr char lastModifiedBy[] = "lastModifiedBy";
inline constexpr char lastPrinted[] = "lastPrinted";
inline constexpr char contentStatus[] = "contentStatus";
inline constexpr char creator[] = "creator";
inline constexpr char identifier[] = "identifier";
inline constexpr char title[] = "title";
inline constexpr char subject[] = "subject";
inline constexpr char description[] = "description";
inline constexpr char language[] = "language";
inline constexpr char created[] = "created";
inline constexpr char modified[] = "modified";
}  // namespace CoreProperty

}  // namespace DWFPackaging::OPCXML
