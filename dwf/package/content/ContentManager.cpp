/*
 * Keeps the contents of a package in m_contents and marks one of them through m_primary, which
 * only observes. Contents come in through insertContent(), which addContent() uses too, and one
 * that arrives while there is no primary takes that place. Whatever takes a content out of the
 * list also has to settle who is primary.
 */
#include "dwf/package/content/ContentManager.h"

namespace DWFPackaging {

using namespace DWFXML;

DWFContentManager::~DWFContentManager() {
    // Let go first, or deleting the primary below would call choosePrimary() on a list that is
    // being emptied.
    m_primary.reset();
    for (DWFContent* content : m_contents)
        if (!content->owner()) m_contents.add(content->id(), content, true);
    m_contents.clear();
    _notifyDelete();
}

DWFContent* DWFContentManager::getContent(const DWFString& id) {
    if (!id.empty()) return m_contents.find(id);
    return m_primary || m_reader ? m_primary.get() : addContent();
}

DWFContent* DWFContentManager::findContentByHRef(const DWFString& href) const {
    for (DWFContent* content : m_contents.sortedById())
        if (content->getHRef() == href) return content;
    return nullptr;
}

DWFContent* DWFContentManager::addContent(const DWFString& id, DWFPackageReader* reader) {
    // One for reading keeps an empty id, so that too can be taken.
    if (DWFContent* const held = !id.empty() || reader ? m_contents.find(id) : nullptr) return held;
    auto content = reader ? std::make_unique<DWFContent>(reader, id) : std::make_unique<DWFContent>(this, id);
    insertContent(content.get());
    return content.release();
}

bool DWFContentManager::insertContent(DWFContent* content) {
    // find() would report a content that is already held as a clash with itself, hence the holds()
    // test.
    if (!content || (!holds(content) && m_contents.find(content->id()))) return false;
    m_contents.add(content->id(), content, true);
    content->setContentManager(this);
    if (!m_primary) m_primary.reset(content);
    return true;
}

void DWFContentManager::choosePrimary(const DWFContent* leaving) {
    for (DWFContent* content : m_contents.sortedById())
        if (content != leaving) return m_primary.reset(content);
    m_primary.reset();
}

DWFContent* DWFContentManager::removeContent(const DWFString& id, const DWFString& newPrimaryID, bool deleteIfOwned) {
    DWFContent* const content = m_contents.find(id);
    if (!content) return nullptr;
    // Takes the deletion over from the list, so that the content still exists for the comparison
    // with m_primary and is deleted on leaving, also by the exception.
    const std::unique_ptr<DWFContent> doomed(deleteIfOwned && m_contents.owns(content) ? content : nullptr);
    m_contents.remove(content, false);

    if (content == m_primary.get()) {
        choosePrimary(content);
        // With a, b and c held, removing the primary a makes b the primary, and then c if
        // `newPrimaryID` is c. If it is x, b stays primary and a is no longer held when the
        // exception leaves.
        if (m_primary && !newPrimaryID.empty()) {
            DWFContent* const successor = m_contents.find(newPrimaryID);
            if (!successor)
                throw DWFUnexpectedException(
                    u"Could not set primary content since the requested content was not found");
            m_primary.reset(successor);
        }
    }
    return doomed ? nullptr : content;
}

void DWFContentManager::releaseContents(std::vector<DWFContent*>& contents) {
    m_primary.reset();
    for (DWFContent* content : m_contents.sortedById()) {
        contents.push_back(content);
        m_contents.remove(content, false);
    }
}

void DWFContentManager::mergeContent(bool keep) {
    if (!m_primary) return;
    m_primary->loadWhole();
    std::vector<DWFContent*> others = m_contents.sortedById();
    std::erase(others, m_primary.get());
    // Goes up by id: for a property that the primary lacks, 2 in b and 3 in c give 2 with `keep`
    // and 3 without. Removal waits until all are merged, so an exception leaves every one listed.
    for (DWFContent* other : others) m_primary->mergeContent(other, keep);
    for (DWFContent* other : others) m_contents.remove(other, true);
}

void DWFContentManager::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (!(flags & eManifest) || !m_primary) return;
    serializer.startElement(Element::Contents, Prefix::dwf);
    m_primary->serializeXML(serializer, flags);
    for (DWFContent* content : m_contents.sortedById())
        if (content != m_primary.get()) content->serializeXML(serializer, flags);
    serializer.endElement();
}

}  // namespace DWFPackaging
