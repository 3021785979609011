#include "dwf/package/utility/ResourceContainer.h"

#include "dwfcore/SkipList.h"
#include "platform/text/ascii.h"

namespace DWFPackaging {
namespace {

using namespace DWFXML;

template <class Position>
class EntryIterator final : public MapIterator<DWFString, DWFResource*, Position> {
    using Base = MapIterator<DWFString, DWFResource*, Position>;

public:
    using Base::Base;

    const DWFString& key() override { return current().Base::key(); }
    DWFResource*& value() override { return current().Base::value(); }

private:
    Base& current() {
        if (!this->valid())
            throw DWFDoesNotExistException(u"No more elements",
                                           "DWFPackaging::DWFResourceContainer::ResourceIterator::get");
        return *this;
    }
};

template <class Position>
auto iterate(std::pair<Position, Position> range) {
    return std::make_unique<EntryIterator<Position>>(range.first, range.second);
}

template <class Index>
auto iterateAll(Index& index) {
    return iterate(std::pair(index.begin(), index.end()));
}

template <class Index>
DWFResource* lookUp(const Index& index, const DWFString& key) {
    const auto entry = index.find(key);
    return entry == index.end() ? nullptr : entry->second;
}

// Leaves an entry alone that another resource has taken over.
template <class Index>
void eraseOwn(Index& index, const DWFString& key, const DWFResource* resource) {
    if (const auto entry = index.find(key); entry != index.end() && entry->second == resource) index.erase(entry);
}

// An entry whose key is still right keeps its place, also under a loop that stands on it.
template <class Index>
void refile(Index& index, typename Index::iterator& entry, const DWFString& key) {
    if (entry->first != key) index.erase(std::exchange(entry, index.emplace(key, entry->second)));
}

}  // namespace

DWFResourceContainer::DWFResourceContainer()
    : m_resources([this](DWFResource* dying, Record& record) { unfile(dying, record); }) {}

DWFResourceContainer::~DWFResourceContainer() {
    for (DWFResource* resource : m_resources) resource->removeNotificationSink(this);
}

DWFResource* DWFResourceContainer::addResource(DWFResource* resource, bool own, bool replace,
                                               bool deleteReplacedIfOwned, DWFResource* parent) {
    if (!resource) return nullptr;
    if (resource->href().empty()) resource->setHRef(m_hrefs.next(false));
    if (m_resources.contains(resource)) {
        m_resources.add(resource, own);
        return nullptr;
    }

    m_resources.add(resource, false);
    Record& record = m_resources.record(resource);
    record.role = m_byRole.end();
    record.mime = m_byMIME.end();
    UniqueIndex::iterator byObjectID, byHRef;
    try {
        record.href = resource->href();
        record.objectID = resource->objectID();
        record.role = m_byRole.emplace(resource->role(), resource);
        record.mime = m_byMIME.emplace(resource->mime(), resource);
        record.parent.reset(parent);
        resource->addNotificationSink(this);
        if (!record.objectID.empty()) byObjectID = m_byObjectID.try_emplace(record.objectID, resource).first;
        byHRef = m_byHRef.try_emplace(record.href, resource).first;
        m_spellings.clear();
        if (own) m_resources.add(resource, true);
    } catch (...) {
        DWFResourceContainer::_removeResource(resource, false);
        throw;
    }

    if (!replace) return nullptr;
    if (!record.objectID.empty()) byObjectID->second = resource;
    DWFResource* const replaced = std::exchange(byHRef->second, resource);
    return replaced == resource ? nullptr : _removeResource(replaced, deleteReplacedIfOwned);
}

DWFResource* DWFResourceContainer::findResourceByHREF(const DWFString& href) const { return lookUp(m_byHRef, href); }

DWFString DWFResourceContainer::spellingOf(const DWFString& partName) const {
    if (findResourceByHREF(partName)) return partName;
    if (m_spellings.empty()) {
        std::map<std::u16string, DWFString> spellings;
        for (const UniqueIndex* index : {&m_byHRef, &m_givenUp})
            for (const auto& [href, resource] : *index) spellings.try_emplace(ascii::lowered(href.view()), href);
        m_spellings.swap(spellings);
    }
    const auto entry = m_spellings.find(ascii::lowered(partName.view()));
    return entry == m_spellings.end() ? partName : entry->second;
}

DWFResource* DWFResourceContainer::findResourceByObjectID(const DWFString& id) const {
    return lookUp(m_byObjectID, id);
}

auto DWFResourceContainer::findResourcesByRole(const DWFString& role) -> std::unique_ptr<ResourceIterator> {
    return iterate(m_byRole.equal_range(role));
}

auto DWFResourceContainer::findResourcesByMIME(const DWFString& mime) -> std::unique_ptr<ResourceIterator> {
    return iterate(m_byMIME.equal_range(mime));
}

auto DWFResourceContainer::getResourcesByHREF() -> std::unique_ptr<ResourceKVIterator> { return iterateAll(m_byHRef); }
auto DWFResourceContainer::getResourcesByRole() -> std::unique_ptr<ResourceKVIterator> { return iterateAll(m_byRole); }
auto DWFResourceContainer::getResourcesByMIME() -> std::unique_ptr<ResourceKVIterator> { return iterateAll(m_byMIME); }
auto DWFResourceContainer::getResourcesByObjectID() -> std::unique_ptr<ResourceKVIterator> {
    return iterateAll(m_byObjectID);
}

DWFResource* DWFResourceContainer::removeResource(DWFResource& resource, bool deleteIfOwned) {
    if (m_resources.contains(&resource)) return _removeResource(&resource, deleteIfOwned);
    if (findResourceByHREF(resource.href()))
        throw DWFTypeMismatchException(u"Resource with matching HREF was found but was not the same object");
    return nullptr;
}

DWFResource* DWFResourceContainer::removeResourceByHREF(const DWFString& href, bool deleteIfOwned) {
    DWFResource* const resource = findResourceByHREF(href);
    if (!resource) throw DWFDoesNotExistException(u"Resource not found");
    return _removeResource(resource, deleteIfOwned);
}

DWFResource* DWFResourceContainer::removeResourceByObjectID(const DWFString& id, bool deleteIfOwned) {
    DWFResource* const resource = findResourceByObjectID(id);
    if (!resource) throw DWFDoesNotExistException(u"Resource not found");
    return _removeResource(resource, deleteIfOwned);
}

auto DWFResourceContainer::removeResourcesByRole(const DWFString& role, bool deleteIfOwned)
    -> std::unique_ptr<ResourceIterator> {
    return removeAll(*findResourcesByRole(role), deleteIfOwned);
}

auto DWFResourceContainer::removeResourcesByMIME(const DWFString& mime, bool deleteIfOwned)
    -> std::unique_ptr<ResourceIterator> {
    return removeAll(*findResourcesByMIME(mime), deleteIfOwned);
}

auto DWFResourceContainer::removeAll(ResourceIterator& matches, bool deleteIfOwned)
    -> std::unique_ptr<ResourceIterator> {
    if (!matches.valid()) return nullptr;
    auto removed = std::make_unique<DWFCachingIterator<DWFResource*>>();
    for (; matches.valid(); matches.next()) removed->add(matches.get());
    for (DWFResource* resource : removed) _removeResource(resource, deleteIfOwned);
    return deleteIfOwned ? nullptr : std::move(removed);
}

DWFResource* DWFResourceContainer::_removeResource(DWFResource* resource, bool deleteIfOwned) {
    const bool deleting = deleteIfOwned && m_resources.owns(resource);
    resource->removeNotificationSink(this);
    unfile(resource, m_resources.record(resource));
    m_resources.remove(resource, deleting);
    return deleting ? nullptr : resource;
}

void DWFResourceContainer::giveUpHRef(const DWFResource* resource, const Record& record) {
    m_spellings.clear();
    // The entry itself moves, because a resource that is being deleted cannot afford an allocation.
    if (findResourceByHREF(record.href) == resource) m_givenUp.insert(m_byHRef.extract(record.href));
}

void DWFResourceContainer::unfile(const DWFResource* resource, Record& record) {
    giveUpHRef(resource, record);
    eraseOwn(m_byObjectID, record.objectID, resource);
    if (record.role != m_byRole.end()) m_byRole.erase(record.role);
    if (record.mime != m_byMIME.end()) m_byMIME.erase(record.mime);
}

void DWFResourceContainer::notifyHRefChanged(DWFResource* resource) {
    Record& record = m_resources.record(resource);
    giveUpHRef(resource, record);
    record.href = resource->href();
    m_byHRef[record.href] = resource;
}

void DWFResourceContainer::notifyKeysChanged(DWFResource* resource) {
    Record& record = m_resources.record(resource);
    refile(m_byRole, record.role, resource->role());
    refile(m_byMIME, record.mime, resource->mime());
    if (record.objectID == resource->objectID()) return;
    eraseOwn(m_byObjectID, record.objectID, resource);
    record.objectID = resource->objectID();
    if (!record.objectID.empty()) m_byObjectID[record.objectID] = resource;
}

void DWFResourceContainer::_Serializer::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (flags & eManifest)
        m_container.writeToc(serializer, flags);
    else if (flags & eDescriptor)
        m_container.writeResources(serializer, flags);
}

void DWFResourceContainer::writeToc(DWFXMLSerializer& serializer, unsigned flags) {
    serializer.startElement(Element::Toc, Prefix::dwf);
    for (const auto& [role, resource] : m_byRole) {
        if (role != Role::Descriptor) resource->setPublishedIdentity(m_containerName, serializer.nextUUID(false));
        resource->serializeXML(serializer, flags);
    }
    serializer.endElement();

    // Only now has every parent an object id.
    for (DWFResource* child : m_resources) {
        const DWFResource* const parent = m_resources.record(child).parent.get();
        if (m_resources.contains(parent) && parent->role() != Role::Descriptor) child->setParentResource(parent);
    }
}

void DWFResourceContainer::writeResources(DWFXMLSerializer& serializer, unsigned flags) {
    if (m_resources.empty() || (m_resources.size() == 1 && m_resources.front()->role() == Role::Descriptor)) return;
    serializer.startElement(Element::Resources, m_serializer.namespaceXML(flags));
    for (const auto& [role, resource] : m_byRole) resource->serializeXML(serializer, flags);
    serializer.endElement();
}

}  // namespace DWFPackaging
