#include "dwf/dwfx/DWFSection.h"

#include <algorithm>
#include <utility>

#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"
#include "dwfcore/CipherStream.h"
#include "dwfcore/CompressionStream.h"
#include "dwfcore/MIME.h"
#include "dwfcore/NumberText.h"
#include "dwfcore/XMLReader.h"
#include "dwfcore/zip/FileDescriptor.h"

namespace DWFPackaging {

namespace {

bool isPageMarkup(const DWFResource& resource) { return resource.mime().startsWith(DWFXXML::kFixedPageMIME); }

// Whether the parts that came from a package are called as they were there.
bool keepsFileNames(const DWFSection& section, const DWFPackageReader* source) {
    return std::ranges::all_of(section.resources(), [source](const DWFResource* part) {
        return part->packageReader() != source || isPageMarkup(*part) ||
               part->publishedName() == OPCPartName::fileName(part->href());
    });
}

// Gives a document back with the new names of the parts that it names.
class MarkupPublisher : public DWFXMLCallback {
public:
    MarkupPublisher(const DWFSection& section, const DWFResource& document)
        : m_section(section), m_document(document), m_isInside(!isPageMarkup(document)) {}

    bool hasRenamed() const { return m_hasRenamed; }
    std::string take() { return m_capture.take(); }

    void notifyStartElement(const char* name, const char** attributes) override {
        if (!std::exchange(m_isInside, true)) return;
        m_capture.startElement(name, m_renamedParts.in(attributes, [this](const char* part) { return renamed(part); }));
    }

    void notifyEndElement(const char* name) override {
        if (m_capture.depth() > 0) m_capture.endElement(name);
    }

private:
    std::string renamed(const char* quoted) {
        const DWFString name = quoted;
        std::u16string_view part = name;
        const DWFResource* const resource = findNamedPart(m_section, m_document, part);
        if (!resource) return quoted;
        const DWFString file =
            isKeyedByName(*resource) ? OPCPartName::fileName(resource->href()) : resource->publishedName().view();
        const DWFString published = file + name.view().substr(part.size());
        m_hasRenamed |= published != name;
        return published.utf8();
    }

    const DWFSection& m_section;
    const DWFResource& m_document;
    RenamedParts m_renamedParts;
    OPCMarkupCapture m_capture{budgetShare()};
    bool m_isInside;
    bool m_hasRenamed = false;
};

}  // namespace

bool mayNameParts(const DWFResource& resource) {
    return resource.packageReader() &&
           (isPageMarkup(resource) || resource.role() == DWFXML::Role::GraphicsDictionary2D);
}

bool isKeyedByName(const DWFResource& resource) {
    return resource.packageReader() && resource.mime().startsWith(DWFMIME::kObfuscatedOpenType);
}

void parseNamingParts(DWFXMLCallback& callback, const DWFResource& resource, std::string document) {
    if (isPageMarkup(resource)) document = "<Canvas>" + std::move(document) + "</Canvas>";
    DWFBufferInputStream stream(std::move(document));
    parseInto(callback, stream);
}

std::unique_ptr<DWFInputStream> openToPublish(DWFResource& resource, const DWFSection* section) {
    const bool isAsRead = isPageMarkup(resource) && !resource.attachedStream();
    std::unique_ptr<DWFInputStream> bytes = resource.getInputStream(false);
    if (!section || !bytes || !mayNameParts(resource)) return bytes;

    std::string document = readAll(*bytes);
    // Page markup is read with plain file names for the parts beside it, and is long.
    if (isAsRead && document.find("=\"/") == document.npos && keepsFileNames(*section, resource.packageReader()))
        return std::make_unique<DWFBufferInputStream>(std::move(document));

    MarkupPublisher publisher(*section, resource);
    try {
        parseNamingParts(publisher, resource, document);
        if (publisher.hasRenamed()) document = publisher.take();
    } catch (const DWFIOException&) {
        // A broken one is copied as it is.
    }
    return std::make_unique<DWFBufferInputStream>(std::move(document));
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
