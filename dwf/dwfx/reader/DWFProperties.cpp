/*
 * Reads and writes the DWF properties of a package. The parser looks the name of a Property
 * element up in one table, which yields the operation for it. By default that operation calls the
 * virtual provide() with its name, and the part's provide() stores the value in the set that the
 * getters read and serializeXML() writes.
 */
#include "dwf/dwfx/reader/DWFProperties.h"

#include <algorithm>

#include "dwf/dwfx/reader/XML.h"
#include "dwf/package/reader/Cost.h"

namespace DWFPackaging {

namespace {

namespace Name = DWFXML::PackageProperty;
using Reader = DWFXDWFPropertiesReader;

struct KnownProperty {
    std::string_view name;
    // A call through a pointer to a virtual member still reaches the override of a subclass.
    DWFString (Reader::*provide)(const DWFString&);
};

// IsProperty() and the parser know only the names listed here, so a new property needs a row as
// well as its operation.
constexpr KnownProperty kProperties[] = {
    {Name::SourceProductVendor, &Reader::provideSourceProductVendor},
    {Name::SourceProductName, &Reader::provideSourceProductName},
    {Name::SourceProductVersion, &Reader::provideSourceProductVersion},
    {Name::DWFProductVendor, &Reader::provideDWFProductVendor},
    {Name::DWFProductVersion, &Reader::provideDWFProductVersion},
    {Name::DWFPackagingVersion, &Reader::provideDWFPackagingVersion},
    {Name::DWFFormatVersion, &Reader::provideDWFFormatVersion},
    {Name::PasswordEncryptedDocument, &Reader::providePasswordEncryptedDocument},
};

// The name must match to the letter, case included.
const KnownProperty* findKnown(std::string_view name) {
    const KnownProperty* found = std::ranges::find(kProperties, name, &KnownProperty::name);
    return found == std::end(kProperties) ? nullptr : found;
}

}  // namespace

// These operations only add the name. Overriding provide() therefore catches them all, while an
// override of a single operation bypasses provide() for that property unless it calls the base.
DWFString Reader::provideSourceProductVendor(const Text& value) { return provide(Name::SourceProductVendor, value); }
DWFString Reader::provideSourceProductName(const Text& value) { return provide(Name::SourceProductName, value); }
DWFString Reader::provideSourceProductVersion(const Text& value) { return provide(Name::SourceProductVersion, value); }
DWFString Reader::provideDWFProductVendor(const Text& value) { return provide(Name::DWFProductVendor, value); }
DWFString Reader::provideDWFProductVersion(const Text& value) { return provide(Name::DWFProductVersion, value); }
DWFString Reader::provideDWFPackagingVersion(const Text& value) { return provide(Name::DWFPackagingVersion, value); }
DWFString Reader::provideDWFFormatVersion(const Text& value) { return provide(Name::DWFFormatVersion, value); }
DWFString Reader::providePasswordEncryptedDocument(const Text& value) {
    return provide(Name::PasswordEncryptedDocument, value);
}

bool Reader::IsProperty(std::string_view name) { return findKnown(name) != nullptr; }

void Reader::notifyStartElement(const char* element, const char** attributes) {
    if (std::string_view(element) != DWFXML::Element::Property) return;
    budgetShare().spend(costOfElement(element, attributes));

    const char* name = XMLAttributes(attributes).find(DWFXML::Attribute::name);
    const char* value = XMLAttributes(attributes).find(DWFXML::Attribute::value);
    // An element that lacks either attribute is passed over, though its cost has been charged by
    // now.
    if (!name || !value) return;
    if (const KnownProperty* property = findKnown(name)) _provide(property->provide, Text(value));
}

DWFXDWFProperties::DWFXDWFProperties() { m_set.setSchemaID(DWFXXML::kDWFPropertiesSchemaID); }

DWFString DWFXDWFProperties::getProperty(const Text& name) {
    const DWFProperty* property = m_set.findProperty(name);
    return property ? property->value() : Text();
}

DWFString DWFXDWFProperties::provide(const char* name, const Text& value) {
    // An empty value is not stored, so it cannot replace one that was read earlier. setProperty()
    // called directly has no such check.
    if (!value.empty()) setProperty(name, value);
    return value;
}

void DWFXDWFProperties::serializeXML(DWFXMLSerializer& serializer) {
    serializer.emitXMLHeader();
    serializer.startElement(DWFXXML::Element::DWFProperties);
    m_set.serializeProperties(serializer, DWFXMLSerializable::eElementOpen);
    serializer.endElement();
}

}  // namespace DWFPackaging
