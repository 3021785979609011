#include "dwf/package/DocumentResources.h"

#include "dwf/package/Manifest.h"
#include "dwf/package/content/ContentManager.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwfcore/MIME.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

constexpr char16_t kSectionContentSchema[] = u"DWF-ContentResource:";
constexpr char kSectionContentSchemaPath[] = "/global/dwf/sectioncontent.xsd";
constexpr size_t kFirstBufferBytes = 16384;

}  // namespace

bool GeneratedResource::mustGenerate() {
    if (attachedStream()) return false;
    // With nothing stored, even an empty document is better than a descriptor that names a missing one.
    return isOutOfDate() || (!packageReader() && !m_attachedHandedOut);
}

std::unique_ptr<DWFInputStream> GeneratedResource::getInputStream(bool) {
    if (!mustGenerate()) return storedStream();
    m_attachedHandedOut = false;
    return std::make_unique<DWFBufferInputStream>(generate());
}

std::unique_ptr<DWFInputStream> GeneratedResource::storedStream() {
    m_attachedHandedOut |= attachedStream() != nullptr;
    return DWFResource::getInputStream(false);
}

void GeneratedResource::measure() {
    if (m_attachedHandedOut && !attachedStream()) return;  // it was measured on its way out
    if (mustGenerate())
        setSize(generate().size());
    else
        DWFResource::measure();
}

std::string GeneratedResource::serialized(DWFUUID& ids, unsigned flags) {
    DWFBufferOutputStream bytes(kFirstBufferBytes);
    DWFXMLSerializer serializer(ids);
    serializer.attach(bytes);
    serializer.emitXMLHeader();
    serializeXML(serializer, flags);
    serializer.detach();
    return bytes.release();
}

DWFSectionContentResource::DWFSectionContentResource(DWFPackageReader* reader) : GeneratedResource(reader) {}

DWFSectionContentResource::DWFSectionContentResource(DWFContent* content)
    : GeneratedResource({}, Role::ContentDefinition, DWFMIME::kXML) {
    if (!content) throw DWFNullPointerException(u"An null content pointer was passed to the resource.");
    DWFResource::addContentID(content->id());
    DWFResource::setObjectID(content->getIDProvider()->next(true));
    content->addResourceObjectID(objectID());
    m_content.reset(content, true);
}

DWFSectionContentResource::~DWFSectionContentResource() {
    if (!m_content.owns()) return;
    DWFContentManager* const manager = m_content->contentManager();
    if (manager && manager->holds(content())) manager->insertContent(content());
}

const DWFString& DWFSectionContentResource::version() {
    static const DWFString version = u"1.0";
    return version;
}

void DWFSectionContentResource::setObjectID(const DWFString& id) {
    if (m_content) m_content->updateResourceObjectID(objectID(), id);
    DWFResource::setObjectID(id);
}

void DWFSectionContentResource::parseAttributeList(const char** attributes) {
    DWFResource::parseAttributeList(attributes);
    if (contentIDs().empty()) throw DWFUnexpectedException(u"Vector index is past the end of range");
    if (contentIDs().front().empty())
        throw DWFUnexpectedException(u"Cannot create a section content resource without a valid content.");

    DWFContentManager* const manager = packageReader() ? packageReader()->getManifest()->getContentManager() : nullptr;
    if (!manager) throw DWFUnexpectedException(u"The manifest did not return a valid content manager.");
    DWFContent* const content = manager->getContent(contentIDs().front());
    if (!content) throw DWFUnexpectedException(u"A content with the given ID was not found in the content manager");
    m_content.reset(content, true);
}

DWFContent& DWFSectionContentResource::boundContent() const {
    if (!m_content) throw DWFUnexpectedException(u"Content object is null");
    return *m_content;
}

bool DWFSectionContentResource::isOutOfDate() {
    DWFContent& content = boundContent();
    // A content that was edited before this resource was read: what is stored must be neither lost nor left stale.
    const bool edited = content.isResourceModified(objectID()) || content.hasRemovedRenderables();
    if (edited && !objectID().empty() && !content.isResourceComplete(objectID()))
        if (const auto stored = storedStream()) content.loadResourceInstances(objectID(), *stored);
    return content.isResourceModified(objectID());
}

std::string DWFSectionContentResource::generate() {
    return serialized(*boundContent().getIDProvider(), eSectionContent);
}

void DWFSectionContentResource::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (!(flags & eSectionContent)) return DWFResource::serializeXML(serializer, flags);

    DWFContent& content = boundContent();
    NamespaceTable().startRoot(serializer, Element::SectionContent, namespaceXML(flags), kSectionContentSchema,
                               kSectionContentSchemaPath, version());
    content.setCurrentResourceID(objectID());
    content.serializeXML(serializer, flags);
    content.setCurrentResourceID({});
    serializer.endElement();
}

DWFContentPresentationResource::DWFContentPresentationResource(const DWFString& role)
    : GeneratedResource({}, role, DWFMIME::kXML) {}

void DWFContentPresentationResource::addPresentation(DWFContentPresentation* presentation, bool own) {
    DWFContentPresentationDocument::addPresentation(presentation, own);
    m_hasHeldPresentations = true;
}

const DWFXMLNamespace& DWFContentPresentationResource::addNamespace(const DWFString& prefix, const DWFString& xmlns) {
    return m_namespaces.add(prefix, xmlns);
}

std::string DWFContentPresentationResource::generate() {
    DWFUUID ids;
    return serialized(ids, ePresentations);
}

void DWFContentPresentationResource::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (flags & ePresentations) return DWFContentPresentationDocument::serializer().serializeXML(serializer, flags);
    // This pass writes nothing, but the reference nodes add the content ids that the element lists.
    if (flags & eDescriptor) DWFContentPresentationContainer::serializer().serializeXML(serializer, flags);
    DWFResource::serializeXML(serializer, flags);
}

}  // namespace DWFPackaging
