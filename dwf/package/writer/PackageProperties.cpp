// How DWFXPackageWriter fills the three property parts.

#include <set>

#include "dwf/dwfx/reader/CustomProperties.h"
#include "dwf/dwfx/reader/DWFProperties.h"
#include "dwf/dwfx/reader/XML.h"
#include "dwf/opc/CoreProperties.h"
#include "dwf/package/writer/DWFXPackageWriter.h"

namespace DWFPackaging {

namespace {

constexpr char16_t kPackagingVersion[] = u"7.6.0.62";
constexpr char16_t kDefaultFormatVersion[] = u"7.00";

template <class Part>
Part& madeOnDemand(std::unique_ptr<Part>& part) {
    if (!part) part = std::make_unique<Part>();
    return *part;
}

}  // namespace

void DWFXPackageWriter::setCoreProperties(DWFPropertySet& set) {
    if (set.schemaID() != OPCXML::kCorePropertiesSchemaID)
        throw DWFUnexpectedException(u"The PropertySet does not have the CoreProperties SchemaID");

    OPCCoreProperties& part = madeOnDemand(m_coreProperties);
    for (const DWFProperty* property : set.getProperties())
        part.setProperty(property->name().utf8(), property->value());
}

void DWFXPackageWriter::setDWFProperties(DWFPropertySet& set) {
    if (set.schemaID() != DWFXXML::kDWFPropertiesSchemaID)
        throw DWFUnexpectedException(u"The PropertySet does not have the DWFProperties SchemaID");

    DWFXDWFProperties& part = madeOnDemand(m_dwfProperties);
    std::set<DWFString> used;
    for (const DWFProperty* property : set.getProperties()) {
        const DWFString& name = property->name();
        if (DWFXDWFProperties::IsProperty(name.utf8()) && used.insert(name).second)
            part.setProperty(name, property->value());
    }
}

void DWFXPackageWriter::setCustomProperties(DWFPropertySet& set) {
    DWFXCustomProperties& part = madeOnDemand(m_customProperties);
    for (DWFProperty* property : set.getProperties()) part.addProperty(property, false);
}

void DWFXPackageWriter::sortManifestProperties() {
    DWFPropertySet core, dwf, custom;
    core.setSchemaID(OPCXML::kCorePropertiesSchemaID);
    dwf.setSchemaID(DWFXXML::kDWFPropertiesSchemaID);
    for (DWFProperty* property : m_manifest->getProperties()) {
        const DWFString& category = property->category();
        (category == core.schemaID() ? core : category == dwf.schemaID() ? dwf : custom).addProperty(property, false);
    }

    if (!core.properties().empty()) setCoreProperties(core);
    if (!dwf.properties().empty()) setDWFProperties(dwf);
    if (!custom.properties().empty()) setCustomProperties(custom);
}

void DWFXPackageWriter::_preparePackageProperties(const DWFString& sourceProductVendor,
                                                  const DWFString& sourceProductName,
                                                  const DWFString& sourceProductVersion,
                                                  const DWFString& dwfProductVendor,
                                                  const DWFString& dwfProductVersion) {
    sortManifestProperties();

    DWFXDWFProperties& part = madeOnDemand(m_dwfProperties);
    if (!sourceProductVendor.empty()) part.setSourceProductVendor(sourceProductVendor);
    if (!sourceProductName.empty()) part.setSourceProductName(sourceProductName);
    if (!sourceProductVersion.empty()) part.setSourceProductVersion(sourceProductVersion);
    if (!dwfProductVendor.empty()) part.setDWFProductVendor(dwfProductVendor);
    if (!dwfProductVersion.empty()) part.setDWFProductVersion(dwfProductVersion);
    part.setDWFPackagingVersion(kPackagingVersion);

    const DWFString formatVersion = m_versionProvider ? m_versionProvider->formatVersion() : DWFString();
    part.setDWFFormatVersion(formatVersion.empty() ? DWFString(kDefaultFormatVersion) : formatVersion);
    if (!m_password.empty()) part.setPasswordEncryptedDocument(u"true");
}

}  // namespace DWFPackaging
