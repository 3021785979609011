/*
 * Holds the texts that describe one stored item, supplies its bytes, and reads and writes its
 * entry in a manifest or descriptor. Parsing strips a suffix from the MIME type and notes it as a
 * flag, by which getInputStream later puts decryption and inflation around what the reader
 * extracts. An attached stream goes out once, so its size is taken before that. Changes of href,
 * MIME type and object id are announced to the sinks, which can then refile the resource.
 */
#include "dwf/package/Resource.h"

#include <algorithm>
#include <cstdlib>

#include "dwf/package/Manifest.h"
#include "dwf/package/content/ContentManager.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwfcore/Attributes.h"
#include "dwfcore/CipherStream.h"
#include "dwfcore/CompressionStream.h"
#include "dwfcore/MIME.h"

namespace DWFPackaging {

using namespace DWFXML;

DWFResourceRelationship::DWFResourceRelationship(DWFResource* target, DWFString type)
    : m_type(std::move(type)), m_target([this](DWFResource* dying) {
          // Keeps the id beyond the target's life, unless one was read from XML. This reads from
          // the dying resource, so ~DWFResource has to give notice while its fields still exist.
          if (m_resourceID.empty()) m_resourceID = dying->objectID();
      }) {
    m_target.reset(target);
}

DWFResourceRelationship::~DWFResourceRelationship() { _notifyDelete(); }

const DWFString& DWFResourceRelationship::resourceID() const {
    if (!m_resourceID.empty()) return m_resourceID;
    if (!m_target) throw DWFInvalidArgumentException(u"No ObjectID or resource provided");
    return m_target->objectID();
}

void DWFResourceRelationship::parseAttributeList(const char** list) {
    const Attributes attributes(list, kCommonPrefixes);
    attributes.read(Attribute::objectId, m_resourceID);
    attributes.read(Attribute::type, m_type);
}

DWFResource::DWFResource(DWFString title, DWFString role, DWFString mime, DWFString href)
    : m_title(std::move(title)), m_role(std::move(role)), m_mime(std::move(mime)), m_href(std::move(href)) {}

DWFResource::~DWFResource() { _notifyDelete(); }

void DWFResource::setMIME(const DWFString& mime) {
    m_mime = mime;
    m_mimeSet = true;
    notifySinks(&NotificationSink::notifyKeysChanged);
}

void DWFResource::setHRef(const DWFString& href) {
    // Sent while the old href is still in place, so that a sink can find the entry it filed under
    // it.
    notifySinks(&NotificationSink::notifyHRefChanging);
    m_href = href;
    notifySinks(&NotificationSink::notifyHRefChanged);
}

// The content is given the old and the new id, so it has to be told before m_objectID changes. The
// first content id alone decides which content that is.
void DWFResource::setObjectID(const DWFString& id) {
    // A content files instances under this id, also those of a definition that is not bound to it.
    if (m_reader && m_role == DWFXML::Role::ContentDefinition && !m_contentIDs.empty()) {
        DWFContentManager* const manager = m_reader->getManifest()->getContentManager();
        if (DWFContent* const content = manager ? manager->getContent(m_contentIDs.front()) : nullptr)
            content->updateResourceObjectID(m_objectID, id);
    }
    m_objectID = id;
    m_objectIDSet = true;
    notifySinks(&NotificationSink::notifyKeysChanged);
}

void DWFResource::setParentResource(const DWFResource* parent) {
    // A copy of the id as it is now; a later change in the parent is not followed.
    m_parentObjectID = parent ? parent->objectID() : DWFString();
}

// For the container "page" and the id "7", a resource without object id gets "7" and the published
// href "page\7", plus a dot and the extension if the MIME type has one. A resource with the object
// id "A" keeps it, yet its href is still built from "7".
void DWFResource::setPublishedIdentity(const DWFString& containerName, const DWFString& id) {
    if (m_objectID.empty()) setObjectID(id);
    if (!publishedName().empty()) return;

    m_publishedHRef = containerName + u"\\" + id;
    if (const char16_t* const extension = DWFMIME::GetExtension(m_mime)) m_publishedHRef.append(u'.').append(extension);
}

bool DWFResource::addContentID(const DWFString& id) {
    if (std::ranges::find(m_contentIDs, id) != m_contentIDs.end()) return false;
    m_contentIDs.push_back(id);
    return true;
}

void DWFResource::removeContentID(const DWFString& id) {
    std::erase(m_contentIDs, DWFString(id));  // a copy, because `id` may be an element of the list
}

std::unique_ptr<DWFInputStream> DWFResource::getInputStream(bool cache) {
    if (m_stream) {
        // The qualified call skips overrides, and since a stream is attached here, it does not
        // come back to getInputStream.
        DWFResource::measure();  // the descriptor may be written after the stream is used up
        m_streamSpent = true;
        return std::move(m_stream);
    }
    std::unique_ptr<DWFInputStream> stream = m_reader ? m_reader->extract(m_href, cache) : nullptr;
    if (!stream || !m_protected) return stream;

    DWFString password;
    m_reader->getResourcePassword(*this, password);
    // Decryption is the inner layer because the bytes were deflated first and enciphered
    // afterwards.
    return makeOver<DWFDecompressingInputStream>(makeOver<DWFDecryptingInputStream>(std::move(stream), password), true);
}

void DWFResource::setInputStream(DWFInputStream* stream, uint64_t size) {
    // Attaching the same stream again is allowed, for instance to give its size; reset() with the
    // pointer it already holds would delete the stream.
    if (stream != m_stream.get()) m_stream.reset(stream);
    m_size = size;
    m_streamSpent = false;
}

void DWFResource::takeEditsFrom(DWFResource& listed) {
    if (listed.m_stream) setInputStream(listed.m_stream.release(), listed.m_size);
    // Has to follow setInputStream, which clears the flag.
    m_streamSpent = listed.m_streamSpent;
    // MIME type and object id are taken over only if a caller set them, so that values merely
    // parsed from the manifest do not displace the descriptor's.
    if (listed.m_mimeSet) setMIME(listed.m_mime);
    if (listed.m_objectIDSet) setObjectID(listed.m_objectID);
    if (!listed.m_parentObjectID.empty()) m_parentObjectID = listed.m_parentObjectID;
    setPublishedName(listed.publishedName());
    for (const DWFString& id : listed.m_contentIDs) addContentID(id);
    for (DWFResourceRelationship* relationship : listed.m_relationships) addRelationship(relationship);
    copy(listed, true, false);
}

// Zero means unknown, so an empty item is measured again at each call. Without an attached stream
// this costs an extraction, and for a protected resource the length is that of the deciphered and
// inflated bytes.
void DWFResource::measure() {
    if (m_size > 0) return;
    if (m_stream)
        m_size = m_stream->available();
    else if (const auto stream = getInputStream(false))
        m_size = m_protected ? drainStream(*stream) : stream->available();
}

void DWFResource::addRelationship(DWFResourceRelationship* relationship) {
    if (!relationship) throw DWFInvalidArgumentException(u"No resource relationship object provided");
    adopt(relationship, [&] { m_relationships.add(relationship, true); });
}

void DWFResource::addRelationship(DWFResource* target, const DWFString& type) {
    addRelationship(new DWFResourceRelationship(target, type));
}

void DWFResource::removeRelationship(DWFResourceRelationship* relationship, bool deleteRelationship) {
    if (!relationship) throw DWFInvalidArgumentException(u"No resource relationship object provided");
    m_relationships.remove(relationship, false);
    if (deleteRelationship) delete relationship;  // also one that was not held here
}

void DWFResource::addNotificationSink(NotificationSink* sink) {
    if (sink && std::ranges::find(m_sinks, sink) == m_sinks.end()) m_sinks.push_back(sink);
}

void DWFResource::removeNotificationSink(NotificationSink* sink) { std::erase(m_sinks, sink); }

void DWFResource::notifySinks(void (NotificationSink::*notice)(DWFResource*)) {
    // Over a copy, so that a sink may leave when it hears the notice.
    for (NotificationSink* sink : std::vector(m_sinks)) (sink->*notice)(this);
}

void DWFResource::parseAttributeList(const char** list) {
    const Attributes attributes(list, kCommonPrefixes);
    if (const char* const value = attributes.find(Attribute::mime)) {
        std::string_view mime = value;
        m_protected = mime.ends_with(kProtectedSuffix);
        if (m_protected) mime.remove_suffix(kProtectedSuffix.size());
        m_mime = mime;
    }
    if (const char* const href = attributes.find(Attribute::href)) setHRef(href);
    attributes.read(Attribute::role, m_role);
    attributes.read(Attribute::title, m_title);
    // Assigned directly, not through setObjectID: the id does not count as a caller's edit, no
    // content is refiled, and one notice at the end covers all keys.
    attributes.read(Attribute::objectId, m_objectID);
    attributes.read(Attribute::parentObjectId, m_parentObjectID);
    attributes.read(Attribute::internalId, m_internalID);
    // Text that is no number gives 0 and "-5" is raised to 0; both then count as unknown, and the
    // size is measured when needed.
    if (const char* const size = attributes.find(Attribute::size))
        m_size = std::max(std::strtoll(size, nullptr, 10), 0LL);
    if (const char* const ids = attributes.findEither(Attribute::contentIds, Attribute::contentId))
        for (const std::string_view id : splitAtSpaces(ids)) m_contentIDs.emplace_back(id);
    notifySinks(&NotificationSink::notifyKeysChanged);
}

void DWFResource::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (flags & eManifest) {
        serializer.startElement(Element::Resource, Prefix::dwf);
        writeLocation(serializer);
        serializer.endElement();
        return;
    }
    if (!(flags & eDescriptor) || m_role == Role::Descriptor) return;
    if (flags & eElementOpen) return writeAttributes(serializer);

    serializer.startElement(elementName(), namespaceXML(flags));
    writeAttributes(serializer);
    writeChildren(serializer, flags);
    serializer.endElement();
}

void DWFResource::writeLocation(DWFXMLSerializer& serializer) const {
    serializer.addAttribute(Attribute::role, m_role);
    serializer.addAttribute(Attribute::mime, m_mime);
    serializer.addAttribute(Attribute::href, m_publishedHRef.empty() ? m_href : m_publishedHRef);
}

void DWFResource::writeAttributes(DWFXMLSerializer& serializer) {
    writeLocation(serializer);
    serializer.addAttribute(Attribute::title, m_title);
    // May extract the whole item when the size is unknown. If it is still 0 afterwards, the
    // attribute is left out.
    measure();
    if (m_size > 0) serializer.addAttribute(Attribute::size, m_size);
    serializer.addAttribute(Attribute::internalId, m_internalID);
    serializer.addAttribute(Attribute::objectId, m_objectID);
    serializer.addAttribute(Attribute::parentObjectId, m_parentObjectID);

    DWFString ids;
    for (const DWFString& id : m_contentIDs) appendToIdList(ids, id);
    serializer.addAttribute(Attribute::contentIds, ids);
}

void DWFResource::writeChildren(DWFXMLSerializer& serializer, unsigned flags) {
    // Resources with these two roles write their relationships here, but no properties.
    if (m_role != Role::ObjectDefinition && m_role != Role::MarkupObjectDefinition)
        serializeProperties(serializer, flags);
    writeRelationships(serializer, flags);
}

void DWFResource::writeRelationships(DWFXMLSerializer& serializer, unsigned flags) {
    if (m_relationships.empty()) return;
    const DWFString prefix = namespaceXML(flags);
    serializer.startElement(Element::Relationships, prefix);
    for (const DWFResourceRelationship* relationship : m_relationships) {
        serializer.startElement(Element::Relationship, prefix);
        // Asked for at the time of writing, so a target that got its object id after it was linked
        // is written with it.
        serializer.addAttribute(Attribute::objectId, relationship->resourceID());
        serializer.addAttribute(Attribute::type, relationship->type());
        serializer.endElement();
    }
    serializer.endElement();
}

}  // namespace DWFPackaging
