#include "dwf/dwfx/DWFSection.h"

#include "dwfcore/CipherStream.h"
#include "dwfcore/CompressionStream.h"
#include "dwfcore/NumberText.h"
#include "dwfcore/zip/FileDescriptor.h"

namespace DWFPackaging {

std::unique_ptr<DWFInputStream> DWFXResourcePart::getInputStream() {
    return m_resource ? m_resource->getInputStream(false) : nullptr;
}

std::unique_ptr<DWFInputStream> DWFXProtectedResourcePart::getInputStream() {
    std::unique_ptr<DWFInputStream> plain = DWFXResourcePart::getInputStream();
    if (!plain) return nullptr;
    auto deflated = std::make_unique<DWFCompressingInputStream>(plain.release(), DWFZipFileDescriptor::eZip, true);
    return std::make_unique<DWFEncryptingInputStream>(deflated.release(), m_password);
}

DWFXDWFSection::DWFXDWFSection(DWFSection* section) : OPCXMLPart(u"descriptor.xml"), m_section(section) {
    if (!section) throw DWFInvalidArgumentException(u"A valid DWFSection must be passed");
}

void DWFXDWFSection::addResourcePart(DWFXResourcePart* part, bool own) {
    if (!m_resourceParts.add(part, own) || !part->resource()) return;
    if (const char16_t* type = DWFXXML::getRelationship(part->resource()->role().c_str())) addRelationship(part, type);
}

void DWFXDWFSection::setPath(const DWFString& path) {
    OPCXMLPart::setPath(path);

    const auto descriptors = m_section->findResourcesByRole(DWFXML::Role::Descriptor);
    if (!descriptors->valid()) return;
    descriptors->get()->setPublishedName(name());
    descriptors->get()->setPublishedHRef(uri());
}

void DWFXDWFSection::serializeXML(DWFXMLSerializer& serializer) {
    serializer.emitXMLHeader();
    if (m_section->writesDescriptorRoot()) return m_section->serializeXML(serializer, DWFXMLSerializable::eDescriptor);

    // A section of unknown kind writes only a body, which is no document by itself.
    serializer.startElement(DWFXML::Element::Section, DWFXML::Prefix::dwf);
    serializer.addAttribute("dwf", "DWF-Section:" + formatVersion(m_section->version()), DWFXML::Prefix::xmlns);
    m_section->serializeXML(serializer, DWFXMLSerializable::eDescriptor);
    serializer.endElement();
}

}  // namespace DWFPackaging
