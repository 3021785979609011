#include "dwf/package/utility/PropertyContainer.h"

namespace DWFPackaging {
namespace {

using namespace DWFXML;

template <class Containers>
DWFPropertyContainer* findById(const Containers& containers, const DWFString& id) {
    if (id.empty()) return nullptr;
    for (DWFPropertyContainer* container : containers)
        if (container->id() == id) return container;
    return nullptr;
}

}  // namespace

DWFPropertyContainer::DWFPropertyContainer(DWFString id)
    : m_id(std::move(id)), m_properties([this](DWFProperty*, Index::iterator entry) { m_index.erase(entry); }) {}

DWFPropertyContainer::~DWFPropertyContainer() {
    m_ownable._notifyDelete();
    clearTree(m_owned, [](DWFPropertyContainer& container) -> auto& { return container.m_owned; });
}

DWFProperty* DWFPropertyContainer::findProperty(const DWFString& name, const DWFString& category) {
    const auto entry = m_index.find({category.view(), name.view()});
    return entry == m_index.end() ? nullptr : entry->second;
}

IteratorPtr<DWFProperty*> DWFPropertyContainer::getProperties(const DWFString& category) {
    const bool all = category.empty();
    std::vector<DWFProperty*> found;
    for (auto entry = m_index.lower_bound({category.view(), {}}); entry != m_index.end(); ++entry) {
        if (!all && entry->first.first != category.view()) break;
        found.push_back(entry->second);
    }
    return all || !found.empty() ? iteratorOver(std::move(found)) : nullptr;
}

IteratorPtr<DWFProperty*> DWFPropertyContainer::getPropertiesInAddOrder(const DWFString& category) {
    std::vector<DWFProperty*> found;
    for (DWFProperty* property : m_properties)
        if (category.empty() || property->category() == category) found.push_back(property);
    return iteratorOver(std::move(found));
}

DWFProperty* DWFPropertyContainer::addProperty(const DWFString& name, const DWFString& value, const DWFString& category,
                                               const DWFString& type, const DWFString& units) {
    auto* const property = new DWFProperty(name, value, category, type, units);
    addProperty(property, true);
    return property;
}

void DWFPropertyContainer::addProperty(DWFProperty* property, bool own) {
    if (!property) throw DWFNullPointerException(u"Property was null");
    if (m_properties.contains(property)) {
        m_properties.add(property, own);
        return;
    }

    std::unique_ptr<DWFProperty> added(own ? property : new DWFProperty(*property));
    const Key key(added->category().view(), added->name().view());
    if (const auto former = m_index.find(key); former != m_index.end()) remove(former->second, true);
    const Index::iterator entry = m_index.emplace(key, added.get()).first;
    try {
        m_properties.add(added.get(), true);
    } catch (...) {
        m_index.erase(entry);
        throw;
    }
    m_properties.record(added.get()) = entry;
    (void)added.release();
}

void DWFPropertyContainer::removeProperty(DWFProperty* property, bool deleteIfOwned) {
    if (!property) throw DWFNullPointerException(u"Property was null");
    if (!m_properties.contains(property))
        property = DWFPropertyContainer::findProperty(property->name(), property->category());
    if (property) remove(property, deleteIfOwned);
}

void DWFPropertyContainer::remove(DWFProperty* property, bool deleteIfOwned) {
    m_index.erase(m_properties.record(property));
    m_properties.remove(property, deleteIfOwned);
}

void DWFPropertyContainer::addPropertyContainer(DWFPropertyContainer* container) {
    if (!container) throw DWFNullPointerException(u"Property container was null");
    m_owned.add(container, true);
}

void DWFPropertyContainer::referencePropertyContainer(DWFPropertyContainer* container) {
    if (container) m_referenced.add(container->m_referrers);
}

void DWFPropertyContainer::getOwnedPropertyContainers(tList& containers) {
    containers.insert(containers.end(), m_owned.begin(), m_owned.end());
}

void DWFPropertyContainer::getReferencedPropertyContainers(tList& containers) {
    for (DWFPropertyContainer* container : m_referenced) containers.push_back(container);
}

void DWFPropertyContainer::getAllPropertyContainers(tList& containers) {
    getOwnedPropertyContainers(containers);
    getReferencedPropertyContainers(containers);
}

void DWFPropertyContainer::removeOwnedPropertyContainers(tList& containers, bool makeReferences) {
    while (!m_owned.empty()) {
        containers.push_back(m_owned.front());
        if (makeReferences) m_referenced.add(containers.back()->m_referrers);
        m_owned.remove(containers.back(), false);
    }
}

void DWFPropertyContainer::removeReferencedPropertyContainers(tList& containers) {
    getReferencedPropertyContainers(containers);
    m_referenced.clear();
}

void DWFPropertyContainer::removeAllPropertyContainers(tList& containers) {
    removeOwnedPropertyContainers(containers, false);
    removeReferencedPropertyContainers(containers);
}

DWFPropertyContainer* DWFPropertyContainer::findPropertyContainer(const DWFString& id) const {
    return findById(m_owned, id);
}

DWFPropertyContainer* DWFPropertyContainer::findReferencedPropertyContainer(const DWFString& id) const {
    return findById(m_referenced, id);
}

bool DWFPropertyContainer::removeOwnedPropertyContainer(DWFPropertyContainer* container, bool deleteContainer) {
    return m_owned.remove(container, deleteContainer);
}

bool DWFPropertyContainer::removeReferencedPropertyContainer(DWFPropertyContainer* container) {
    return container && m_referenced.removeFirst(container->m_referrers);
}

void DWFPropertyContainer::copy(DWFPropertyContainer& source, bool takeOwnership, bool makeReferences) {
    if (&source == this) return;
    for (DWFProperty* property : source.getProperties()) addProperty(property, false);

    if (takeOwnership) {
        // The source lets go last, so that a container which is refused here still has its owner.
        for (DWFPropertyContainer* container : source.m_owned) addPropertyContainer(container);
        tList moved;
        source.removeOwnedPropertyContainers(moved, makeReferences);
    }
    tList remaining;
    source.getAllPropertyContainers(remaining);
    for (DWFPropertyContainer* container : remaining) referencePropertyContainer(container);
}

void DWFPropertyContainer::serializeProperties(DWFXMLSerializer& serializer, unsigned flags) {
    for (DWFPropertyContainer* container : m_owned) container->serializeProperties(serializer, flags);
    if (m_properties.empty() && m_referenced.empty()) return;

    serializer.startElement(Element::Properties, m_serializer.propertyPrefix(flags));
    writeId(serializer);
    writeReferences(serializer);
    for (DWFProperty* property : m_properties) property->serializeXML(serializer, flags);
    serializer.endElement();
}

void DWFPropertyContainer::writeId(DWFXMLSerializer& serializer) {
    serializer.addAttribute(Attribute::id, ensureId(serializer));
}

void DWFPropertyContainer::writeReferences(DWFXMLSerializer& serializer) {
    DWFString references;
    for (DWFPropertyContainer* container : m_referenced) appendToIdList(references, container->ensureId(serializer));
    serializer.addAttribute(Attribute::refs, references);
}

const DWFString& DWFPropertyContainer::ensureId(DWFXMLSerializer& serializer) {
    if (id().empty()) setId(serializer.nextUUID(true));
    return id();
}

}  // namespace DWFPackaging
