#pragma once

// The part that says which program made a DWFx package, in which version of the format, and whether it has a password.
// Parse into it to read one. Not thread-safe.

#include "dwf/opc/Part.h"
#include "dwf/package/PropertySet.h"
#include "dwfcore/XMLReader.h"

namespace DWFPackaging {

// A subclass overrides the operations of single properties, or provide() for all.
class DWFXDWFPropertiesReader : public DWFXMLFormatCallback, public DWFFilterChain<DWFXDWFPropertiesReader> {
public:
    using Text = DWFString;

    virtual Text provideSourceProductVendor(const Text& value);
    virtual Text provideSourceProductName(const Text& value);
    virtual Text provideSourceProductVersion(const Text& value);
    virtual Text provideDWFProductVendor(const Text& value);
    virtual Text provideDWFProductVersion(const Text& value);
    virtual Text provideDWFPackagingVersion(const Text& value);
    virtual Text provideDWFFormatVersion(const Text& value);
    virtual Text providePasswordEncryptedDocument(const Text& value);

    // Whether `name` is one of the eight.
    static bool IsProperty(std::string_view name);

    void notifyStartElement(const char* name, const char** attributes) override;

protected:
    virtual Text provide(const char* /*name*/, const Text& value) { return value; }
};

// A setter replaces the value. A property that is not set reads as empty. The package names the part.
class DWFXDWFProperties : public OPCXMLPart, public DWFXDWFPropertiesReader {
public:
    DWFXDWFProperties();

    // By the names in DWFXML::PackageProperty.
    void setProperty(const Text& name, const Text& value) { m_set.addProperty(name, value); }
    Text getProperty(const Text& name);

    void setSourceProductVendor(const Text& value) { setProperty(DWFXML::PackageProperty::SourceProductVendor, value); }
    void setSourceProductName(const Text& value) { setProperty(DWFXML::PackageProperty::SourceProductName, value); }
    void setSourceProductVersion(const Text& value) {
        setProperty(DWFXML::PackageProperty::SourceProductVersion, value);
    }
    void setDWFProductVendor(const Text& value) { setProperty(DWFXML::PackageProperty::DWFProductVendor, value); }
    void setDWFProductVersion(const Text& value) { setProperty(DWFXML::PackageProperty::DWFProductVersion, value); }
    void setDWFPackagingVersion(const Text& value) { setProperty(DWFXML::PackageProperty::DWFPackagingVersion, value); }
    void setDWFFormatVersion(const Text& value) { setProperty(DWFXML::PackageProperty::DWFFormatVersion, value); }
    void setPasswordEncryptedDocument(const Text& value) {
        setProperty(DWFXML::PackageProperty::PasswordEncryptedDocument, value);
    }

    Text getSourceProductVendor() { return getProperty(DWFXML::PackageProperty::SourceProductVendor); }
    Text getSourceProductName() { return getProperty(DWFXML::PackageProperty::SourceProductName); }
    Text getSourceProductVersion() { return getProperty(DWFXML::PackageProperty::SourceProductVersion); }
    Text getDWFProductVendor() { return getProperty(DWFXML::PackageProperty::DWFProductVendor); }
    Text getDWFProductVersion() { return getProperty(DWFXML::PackageProperty::DWFProductVersion); }
    Text getDWFPackagingVersion() { return getProperty(DWFXML::PackageProperty::DWFPackagingVersion); }
    Text getDWFFormatVersion() { return getProperty(DWFXML::PackageProperty::DWFFormatVersion); }
    Text getPasswordEncryptedDocument() { return getProperty(DWFXML::PackageProperty::PasswordEncryptedDocument); }

    DWFPropertySet& properties() { return m_set; }

    void serializeXML(DWFXMLSerializer& serializer) override;

private:
    Text provide(const char* name, const Text& value) override;

    DWFPropertySet m_set;
};

}  // namespace DWFPackaging
