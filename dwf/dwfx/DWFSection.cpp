#include "dwf/dwfx/DWFSection.h"

#include <utility>

#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"
#include "dwfcore/CipherStream.h"
#include "dwfcore/CompressionStream.h"
#include "dwfcore/NumberText.h"
#include "dwfcore/XMLReader.h"
#include "dwfcore/zip/FileDescriptor.h"

namespace DWFPackaging {

namespace {

// Takes markup inside one element, and gives it back with the new names.
class MarkupPublisher : public DWFXMLCallback {
public:
    explicit MarkupPublisher(const DWFSection& section) : m_section(section) {}

    std::string take() { return m_capture.take(); }

    void notifyStartElement(const char* name, const char** attributes) override {
        if (!std::exchange(m_isInside, true)) return;
        m_capture.startElement(name, m_renamedParts.in(attributes, [this](const char* part) {
            const DWFResource* const resource = m_section.findResourceByHREF(part);
            return resource ? resource->publishedName().utf8() : std::string(part);
        }));
    }

    void notifyEndElement(const char* name) override {
        if (m_capture.depth() > 0) m_capture.endElement(name);
    }

private:
    const DWFSection& m_section;
    RenamedParts m_renamedParts;
    OPCMarkupCapture m_capture{budgetShare()};
    bool m_isInside = false;
};

}  // namespace

bool isStoredMarkup(const DWFResource& resource) {
    return resource.mime().startsWith(DWFXXML::kFixedPageMIME) && resource.href().findFirst(u'?') >= 0 &&
           !resource.attachedStream();
}

std::unique_ptr<DWFInputStream> openToPublish(DWFResource& resource, const DWFSection* section) {
    const bool isStored = section && isStoredMarkup(resource);
    std::unique_ptr<DWFInputStream> bytes = resource.getInputStream(false);
    if (!isStored || !bytes) return bytes;

    std::string markup = readAll(*bytes);
    if (markup.find("=\"/") != markup.npos) {
        MarkupPublisher publisher(*section);
        DWFBufferInputStream document("<Canvas>" + std::move(markup) + "</Canvas>");
        parseInto(publisher, document);
        markup = publisher.take();
    }
    return std::make_unique<DWFBufferInputStream>(std::move(markup));
}

std::unique_ptr<DWFInputStream> DWFXResourcePart::getInputStream() {
    return m_resource ? openToPublish(*m_resource, m_section) : nullptr;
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
