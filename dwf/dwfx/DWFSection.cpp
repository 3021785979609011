#include "dwf/dwfx/DWFSection.h"

#include <algorithm>
#include <utility>

#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"
#include "dwf/package/SectionKinds.h"
#include "dwfcore/CipherStream.h"
#include "dwfcore/CompressionStream.h"
#include "dwfcore/MIME.h"
#include "dwfcore/NumberText.h"
#include "dwfcore/XMLReader.h"
#include "dwfcore/zip/FileDescriptor.h"

namespace DWFPackaging {

namespace {

bool isPageMarkup(const DWFResource& resource) { return resource.mime().startsWith(DWFXXML::kFixedPageMIME); }

// The document beside a page that says what its markup cannot. It repeats the names of the page and of its dictionary.
bool isSideFile(const DWFResource& resource) { return resource.role() == DWFXML::Role::GraphicsExtension2D; }

bool isDictionary(const DWFResource& resource) { return resource.role() == DWFXML::Role::GraphicsDictionary2D; }

// Page markup has no part of its own, and so no file name.
bool hasEscapedName(const DWFResource* part) {
    return !isPageMarkup(*part) && part->publishedName().findFirst(u'%') >= 0;
}

// Whether the parts that the document may name are beside it, and are called as they were there.
bool keepsFileNames(const DWFSection& section, const DWFResource& document) {
    const DWFString folder = OPCPartName::folderOf(document.href());
    return std::ranges::all_of(section.resources(), [&](const DWFResource* part) {
        if (part->packageReader() != document.packageReader()) return !hasEscapedName(part);
        return isPageMarkup(*part) || (part->publishedName() == OPCPartName::fileName(part->href()) &&
                                       OPCPartName::folderOf(part->href()) == folder);
    });
}

// Whether a document has a "/" that does not belong to a tag.
bool hasSlashInText(const std::string& document) {
    for (size_t at = 0; (at = document.find('/', at + 1)) != document.npos;)
        if (document[at - 1] != '<' && document[at + 1] != '>') return true;
    return false;
}

// Gives a document back with the new names of the parts that it names.
class MarkupPublisher : public DWFXMLCallback {
public:
    MarkupPublisher(const DWFSection& section, const DWFResource& document)
        : m_section(section), m_documents{&document}, m_isInside(!isPageMarkup(document)) {
        if (!isSideFile(document)) return;
        for (const DWFResource* other : section.resources())
            if (isDictionary(*other) && other->packageReader() == document.packageReader())
                m_documents.push_back(other);
    }

    bool hasRenamed() const { return m_hasRenamed; }
    std::string take() { return m_capture.take(); }

    void notifyStartElement(const char* name, const char** attributes) override {
        if (!std::exchange(m_isInside, true)) return;
        m_capture.startElement(name, m_renamedParts.in(attributes, [this](const char* part) { return renamed(part); }));
    }

    void notifyEndElement(const char* name) override {
        if (m_capture.depth() > 0) m_capture.endElement(name);
    }

    // Only a side file has text that is more than the blanks between elements.
    void notifyCharacterData(const char* characters, int length) override {
        if (isSideFile(*m_documents.front())) m_capture.addText({characters, size_t(length)});
    }

private:
    std::string renamed(const char* quoted) {
        const DWFString name = quoted;
        std::u16string_view part = name;
        const DWFResource* resource = nullptr;
        for (const DWFResource* document : m_documents)
            if (!resource) resource = findNamedPart(m_section, *document, part);
        if (!resource) return escaped(quoted);
        const DWFString file =
            isKeyedByName(*resource) ? OPCPartName::fileName(resource->href()) : resource->publishedName().view();
        const DWFString published = file + name.view().substr(part.size());
        m_hasRenamed |= published != name;
        return published.utf8();
    }

    // A caller names the parts that he adds as he has called them.
    std::string escaped(std::string_view quoted) {
        for (const std::string_view file : {quoted, quoted.substr(0, quoted.find('#'))}) {
            const DWFString published = OPCPartName::escaped(DWFString(file));
            if (published == DWFString(file)) continue;
            if (std::ranges::none_of(m_section.resources(),
                                     [&](const DWFResource* part) { return part->publishedName() == published; }))
                continue;
            m_hasRenamed = true;
            return published.utf8().append(quoted.substr(file.size()));
        }
        return std::string(quoted);
    }

    const DWFSection& m_section;
    std::vector<const DWFResource*> m_documents;  // in whose folders its names are looked for
    RenamedParts m_renamedParts;
    OPCMarkupCapture m_capture{*this};
    bool m_isInside;
    bool m_hasRenamed = false;
};

}  // namespace

bool mayNameParts(const DWFResource& resource) {
    return resource.packageReader() && (isPageMarkup(resource) || isDictionary(resource));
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
    const bool isMarkupAsRead = isPageMarkup(resource) && !resource.attachedStream();
    std::unique_ptr<DWFInputStream> bytes = resource.getInputStream(false);
    if (!section || !bytes || !(isPageMarkup(resource) || isDictionary(resource) || isSideFile(resource))) return bytes;
    if (!resource.packageReader() && std::ranges::none_of(section->resources(), hasEscapedName)) return bytes;

    std::string document = readAll(*bytes);
    // These two are long, and seldom need a new name. Markup is read with plain file names for the parts beside it.
    const bool namesFolders = isMarkupAsRead ? document.find("=\"/") != document.npos : hasSlashInText(document);
    if ((isMarkupAsRead || isSideFile(resource)) && !namesFolders && keepsFileNames(*section, resource))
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
    const bool isGlobal = dynamic_cast<const DWFGlobalSection*>(m_section) != nullptr;
    serializer.startElement(isGlobal ? DWFXML::Element::Global : DWFXML::Element::Section, DWFXML::Prefix::dwf);
    const std::string version = formatVersion(m_section->version());
    serializer.addAttribute("dwf", "DWF-Section:" + version, DWFXML::Prefix::xmlns);
    serializer.addAttribute(DWFXML::Attribute::version, version);
    m_section->serializeXML(serializer, DWFXMLSerializable::eDescriptor);
    serializer.endElement();
}

}  // namespace DWFPackaging
