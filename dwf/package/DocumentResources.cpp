/*
 * Supplies the bytes of resources that are XML documents, either from a stream or by writing the
 * document anew from the objects in memory. getInputStream() and measure() both ask
 * mustGenerate(), which prefers an attached stream and otherwise lets the subclass decide through
 * isOutOfDate(). Section content resources share their instances with a content, under the
 * resource's object id, and load what is stored before they write it again. For plain resources,
 * refreshInstances() attaches a fresh stream instead.
 */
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

template <class Write>
std::string documentOf(DWFUUID& ids, Write&& write) {
    DWFBufferOutputStream bytes(kFirstBufferBytes);
    DWFXMLSerializer serializer(ids);
    serializer.attach(bytes);
    serializer.emitXMLHeader();
    write(serializer);
    serializer.detach();
    return bytes.release();
}

void writeInstances(DWFXMLSerializer& serializer, unsigned flags, DWFResource& resource, DWFContent& content) {
    NamespaceTable().startRoot(serializer, Element::SectionContent, resource.namespaceXML(flags), kSectionContentSchema,
                               kSectionContentSchemaPath, DWFSectionContentResource::version());
    content.setCurrentResourceID(resource.objectID());
    content.serializeXML(serializer, flags);
    content.setCurrentResourceID({});
    serializer.endElement();
}

// A content that was edited before the resource was read: what is stored must be neither lost nor left stale.
bool mustCatchUp(const DWFResource& resource, const DWFContent& content) {
    // Without an id there are no instances to look up. Complete ones need nothing; incomplete ones
    // matter once some are loaded, or once objects of the content were removed or renamed.
    const DWFString& id = resource.objectID();
    return !id.empty() && !content.isResourceComplete(id) &&
           (content.isResourceLoaded(id) || content.hasRemovedRenderables() || content.hasRenamedRenderables());
}

void catchUp(const DWFResource& resource, DWFContent& content, const std::unique_ptr<DWFInputStream>& stored) {
    // The objects have to be there before the instances that are made of them.
    content.load();
    if (stored) content.loadResourceInstances(resource.objectID(), *stored);
}

void handBack(DWFContent* content) {
    DWFContentManager* const manager = content->contentManager();
    // Ownership goes back to the manager, but a content that it has let go of must not return to
    // it.
    if (manager && manager->holds(content)) manager->insertContent(content);
}

}  // namespace

bool GeneratedResource::mustGenerate() {
    // Tested first, since isOutOfDate() may load a content and its instances, which an attached
    // stream makes needless.
    if (attachedStream()) return false;
    // With nothing stored, even an empty document is better than a descriptor that names a missing one.
    return isOutOfDate() || (!packageReader() && !isStreamSpent());
}

std::unique_ptr<DWFInputStream> GeneratedResource::getInputStream(bool) {
    if (!mustGenerate()) return storedStream();
    forgetSpentStream();
    return std::make_unique<DWFBufferInputStream>(generate());
}

void GeneratedResource::measure() {
    if (isStreamSpent()) return;  // it was measured on its way out
    if (mustGenerate())
        setSize(generate().size());
    else
        DWFResource::measure();
}

std::string GeneratedResource::serialized(DWFUUID& ids, unsigned flags) {
    return documentOf(ids, [&](DWFXMLSerializer& serializer) { serializeXML(serializer, flags); });
}

DWFSectionContentResource::DWFSectionContentResource(DWFPackageReader* reader) : GeneratedResource(reader) {}

// The base class setter is called by name, as there are no instances to rename yet. The id must be
// set before it is registered with the content. Ownership is taken last, so an exception before
// that leaves the content with the caller.
DWFSectionContentResource::DWFSectionContentResource(DWFContent* content)
    : GeneratedResource({}, Role::ContentDefinition, DWFMIME::kXML) {
    if (!content) throw DWFNullPointerException(u"An null content pointer was passed to the resource.");
    DWFResource::addContentID(content->id());
    DWFResource::setObjectID(content->getIDProvider()->next(true));
    content->addResourceObjectID(objectID());
    m_content.reset(content, true);
}

DWFSectionContentResource::~DWFSectionContentResource() {
    if (m_content.owns()) handBack(content());
    for (DWFContent* former : m_formerContents)
        if (m_formerContents.owns(former)) handBack(former);
}

const DWFString& DWFSectionContentResource::version() {
    static const DWFString version = u"1.0";
    return version;
}

void DWFSectionContentResource::setObjectID(const DWFString& id) {
    // Comes first, while objectID() still gives the old id under which the content knows the
    // instances.
    if (m_content) m_content->updateResourceObjectID(objectID(), id);
    DWFResource::setObjectID(id);
}

// The instances are written out before the binding changes, because afterwards generate() would
// read the new content. They wait in m_carried until isOutOfDate() loads them there. If the stored
// document is still up to date, nothing is carried and it serves instead. The former content is
// remembered together with its ownership, so that it lives on.
void DWFSectionContentResource::moveTo(DWFContent& content) {
    if (!m_content || m_content.get() == &content) return;
    if (!attachedStream() && (isOutOfDate() || !packageReader())) {
        m_carried = generate();
        setSize(m_carried->size());
    }
    m_formerContents.add(m_content.get(), m_content.owns());
    m_content.reset(&content);
    content.expectResource(objectID());
}

std::unique_ptr<DWFInputStream> DWFSectionContentResource::storedStream() {
    // A stream attached later replaces the carried instances for good. Otherwise a copy is handed
    // out, so that they can be read again.
    if (attachedStream()) m_carried.reset();
    return m_carried ? std::make_unique<DWFBufferInputStream>(std::string(*m_carried))
                     : GeneratedResource::storedStream();
}

// Binds the resource to the first content id; further ids are not looked up. The base class has to
// go first, because it parses the list of ids.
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
    // Carried instances are loaded even if nothing was edited, since the new content has merely
    // been told to expect them. After that, what counts is whether the content has changed
    // anything under this id.
    if (mustCatchUp(*this, content) || (m_carried && !content.isResourceComplete(objectID())))
        catchUp(*this, content, storedStream());
    return content.isResourceModified(objectID());
}

std::string DWFSectionContentResource::generate() {
    return serialized(*boundContent().getIDProvider(), eSectionContent);
}

void DWFSectionContentResource::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (!(flags & eSectionContent)) return DWFResource::serializeXML(serializer, flags);
    writeInstances(serializer, flags, *this, boundContent());
}

void refreshInstances(DWFResource& resource, DWFContent& content) {
    if (dynamic_cast<DWFSectionContentResource*>(&resource)) return;  // does it whenever it is asked for its bytes
    if (mustCatchUp(resource, content)) catchUp(resource, content, resource.getInputStream());

    const DWFString& id = resource.objectID();
    // Unchanged instances need no new document, unless the stream is used up and the content has
    // all it takes to replace it. If the instances are incomplete, a spent stream is left as it
    // is.
    if (!content.isResourceModified(id) && !(resource.isStreamSpent() && content.isResourceComplete(id))) return;
    DWFUUID ids;
    resource.setInputStream(new DWFBufferInputStream(documentOf(ids, [&](DWFXMLSerializer& serializer) {
        writeInstances(serializer, DWFXMLSerializable::eSectionContent, resource, content);
    })));
}

void moveInstances(DWFResource& resource, DWFContent& content) {
    if (auto* const bound = dynamic_cast<DWFSectionContentResource*>(&resource))
        bound->moveTo(content);
    else
        content.expectResource(resource.objectID());
}

DWFContentPresentationResource::DWFContentPresentationResource(const DWFString& role)
    : GeneratedResource({}, role, DWFMIME::kXML) {}

void DWFContentPresentationResource::addPresentation(DWFContentPresentation* presentation, bool own) {
    // Once a presentation is held, generate() writes the held ones in place of the stored ones, so
    // these have to be read in before the first is added. The flag keeps that from happening
    // twice.
    if (presentation && !m_hasHeldPresentations)
        if (const auto stored = storedStream()) parseWhole(*stored);
    DWFContentPresentationDocument::addPresentation(presentation, own);
    m_hasHeldPresentations = true;
}

void DWFContentPresentationResource::keep(DWFContentPresentation* presentation) {
    // A null leaves the flag as it was; it does not reset an earlier true.
    m_hasHeldPresentations |= presentation != nullptr;
    DWFContentPresentationDocument::keep(presentation);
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
