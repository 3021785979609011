/*
 * Keeps the instances of resources, one list for each resource id, and ties them to their
 * renderables, which are features or objects. Instances come from documents through
 * provideInstance() or from callers through addInstance(), and both paths end in fileInstance(). A
 * list carries flags for whether it has been read in full and whether it differs from what is
 * stored. A running count of removals decides whether an instance that is read late still means a
 * renderable that has gone.
 */
#include <algorithm>
#include <set>
#include <unordered_map>

#include "dwf/package/content/Content.h"

namespace DWFPackaging {

InstanceList& DWFContent::listOf(const DWFString& resourceID) {
    const auto [entry, isNew] = m_lists.try_emplace(resourceID);
    if (isNew) entry->second.resourceID = resourceID;
    return entry->second;
}

// The new instance takes over the id. If section A files instance 1 twice, the first leaves A's
// list and its renderable; if section B then files its own instance 1, A's stays listed.
DWFInstance* DWFContent::fileInstance(std::unique_ptr<DWFInstance> instance, InstanceList& list) {
    DWFInstance* const filed = instance.get();
    filed->m_list.add(list.instances);
    DWFInstance* const earlier = m_instances.insert(filed->id(), std::move(instance));
    // Two sections may well number their instances alike, so one of another resource stays in its list.
    if (earlier && earlier->m_list.first() == &list) {
        earlier->m_list.clear();
        earlier->m_renderable.clear();
    }
    return filed;
}

// Takes ownership of an instance that is not yet filed, so it is destroyed when this throws or
// returns null for a removed renderable. A renderable id that is neither present nor recorded as
// removed is an error.
DWFInstance* DWFContent::provideInstance(DWFInstance* provided, const DWFString& renderableID,
                                         const DWFString& resourceID) {
    if (!provided || m_instances.owns(provided)) return provided;
    std::unique_ptr<DWFInstance> instance(provided);
    DWFRenderable* const renderable = findRenderable(renderableID);
    const auto removal = m_removedRenderables.find(renderableID);
    // Suppose f was removed as number 3 and a new f was added. A list with removalsBefore 2 was
    // expected before that removal, so 3 > 2 drops the instance; with removalsBefore 3 the
    // instance means the new f and is kept.
    const bool wasRemoved = removal != m_removedRenderables.end();
    if (!renderable && !wasRemoved)
        throw DWFUnexpectedException(u"The renderable element for the instance could not be determined.");

    InstanceList& list = listOf(resourceID);
    list.complete = true;
    // One that has been added under the id of a removed one is not what the document means.
    if (!renderable || (wasRemoved && removal->second > list.removalsBefore)) {
        list.modified = true;
        return nullptr;
    }
    // The renderable may be filed under a former id. The stored document then names an id that is
    // no longer its own, so the list counts as changed.
    list.modified |= renderable->id() != renderableID;
    instance->m_renderable.clear();
    instance->m_renderable.add(renderable->m_instances);
    return fileInstance(std::move(instance), list);
}

// When parsing fails, a list that was there before stays and is marked incomplete, while one made
// by this call is dropped with its instances.
void DWFContent::loadResourceInstances(const DWFString& resourceID, DWFInputStream& document,
                                       DWFContentResourceReader* filter) {
    DWFContentResourceReader& reader = *this;
    const ScopedFilter scoped(reader, filter ? filter : reader.getFilter());
    const bool hadList = isResourceLoaded(resourceID);
    try {
        reader.parseResource(resourceID, document);
    } catch (...) {
        if (hadList)
            listOf(resourceID).complete = false;
        else
            unloadResourceInstances(resourceID, false);
        throw;
    }
    if (hadList) listOf(resourceID).complete = true;
    // A document without instances may have made no list, and listOf() would create one.
    if (isResourceLoaded(resourceID)) reader.budgetShare().handOver(listOf(resourceID).cost);
}

DWFInstance* DWFContent::addInstance(const DWFString& resourceID, DWFRenderable* renderable, int32_t node,
                                     unsigned graphicsAttributes, int32_t geometricVariation) {
    if (!renderable)
        throw DWFInvalidArgumentException(u"Cannot create an instance without a valid renderable feature or object.");
    auto instance = std::make_unique<DWFInstance>(getIDProvider()->next(true), renderable, node, graphicsAttributes,
                                                  geometricVariation);
    InstanceList& list = listOf(resourceID);
    list.modified = true;
    return fileInstance(std::move(instance), list);
}

void DWFContent::removeInstance(DWFInstance* instance) {
    if (!m_instances.owns(instance)) return;
    // Marked before the erase, while the instance can still be asked for its list.
    if (InstanceList* const list = instance->m_list.first()) list->modified = true;
    m_instances.erase(instance);
}

// A null storedID removes the instances without recording the removal. The count is raised before
// it is stored, so a removal after expectResource() gets a number above that list's
// removalsBefore.
void DWFContent::removeInstancesOf(DWFRenderable& renderable, const DWFString* storedID) {
    for (DWFInstance* instance : renderable.m_instances.toVector()) removeInstance(instance);
    // The instances of stored resources may be yet to come.
    if (storedID) m_removedRenderables[*storedID] = ++m_removals;
}

void DWFRenderable::setId(const DWFString& newID) {
    if (content() && newID != id()) content()->noteRenamed(*this);
    DWFContentElement::setId(newID);
}

void DWFContent::noteRenamed(DWFRenderable& renderable) {
    m_renamedRenderables = true;
    for (DWFInstance* instance : renderable.m_instances)
        if (InstanceList* const list = instance->m_list.first()) list->modified = true;
}

// Instances that arrive later mean the renderables as they stand now.
void DWFContent::expectResource(const DWFString& resourceID) {
    InstanceList& list = listOf(resourceID);
    list.complete = false;
    list.removalsBefore = m_removals;
}

std::set<DWFString> DWFContent::renderableIDs() const {
    std::set<DWFString> ids;
    for (const DWFFeature* feature : m_features.items()) ids.insert(feature->id());
    for (const DWFObject* object : m_objects.items()) ids.insert(object->id());
    return ids;
}

// Moves the list to the new id and joins it with one already there. Joined lists count as
// modified, since neither stored document holds both. With removalsBefore 2 and 5 the result is 5.
void DWFContent::updateResourceObjectID(const DWFString& oldID, const DWFString& newID) {
    const auto old = m_lists.find(oldID);
    if (old == m_lists.end() || oldID == newID) return;

    InstanceList& from = old->second;
    // Asked before listOf(), which would make the list and turn the answer into yes.
    const bool joining = isResourceLoaded(newID);
    // The container must keep old and from valid during this insertion, since both are used below.
    InstanceList& to = listOf(newID);
    from.instances.handOver(to.instances);
    to.complete |= from.complete;
    to.removalsBefore = std::max(to.removalsBefore, from.removalsBefore);
    to.modified |= from.modified || joining;
    m_lists.erase(old);
}

bool DWFContent::unloadResourceInstances(const DWFString& resourceID, bool onlyIfUnchanged) {
    const auto list = m_lists.find(resourceID);
    if (list == m_lists.end() || (onlyIfUnchanged && list->second.modified)) return false;
    for (DWFInstance* instance : list->second.instances.toVector()) m_instances.erase(instance);
    m_lists.erase(list);
    return true;
}

bool DWFContent::isResourceComplete(const DWFString& resourceID) const {
    const auto list = m_lists.find(resourceID);
    return list != m_lists.end() && list->second.complete;
}

bool DWFContent::isResourceModified(const DWFString& resourceID) const {
    const auto list = m_lists.find(resourceID);
    return list != m_lists.end() && list->second.modified;
}

IteratorPtr<DWFString> DWFContent::getModifiedResourceIDs() const {
    std::vector<DWFString> ids;
    for (const auto& [id, list] : m_lists)
        if (list.modified) ids.push_back(id);
    return iteratorUnlessEmpty(std::move(ids));
}

IteratorPtr<DWFInstance*> DWFContent::findInstancesByResourceID(const DWFString& resourceID) const {
    const auto list = m_lists.find(resourceID);
    if (list == m_lists.end()) throw DWFInvalidArgumentException(u"The given resource ID was not found in the map");

    // The renderables go by their first instances, not by their addresses, so that what is written can be repeated.
    std::unordered_map<const DWFRenderable*, size_t> ranks;
    std::vector<std::pair<size_t, DWFInstance*>> ranked;
    // For instances of f, g, f the ranks are 0, 1, 0, because size() is taken before the
    // insertion. The stable sort then gives f, f, g and keeps the order inside f.
    for (DWFInstance* instance : list->second.instances)
        ranked.emplace_back(ranks.try_emplace(instance->renderable(), ranks.size()).first->second, instance);
    std::ranges::stable_sort(ranked, {}, [](const auto& entry) { return entry.first; });

    std::vector<DWFInstance*> instances;
    for (const auto& [rank, instance] : ranked) instances.push_back(instance);
    return iteratorUnlessEmpty(std::move(instances));
}

IteratorPtr<DWFInstance*> DWFContent::findInstancesByRenderable(DWFRenderable* renderable,
                                                                const DWFString& resourceID) const {
    if (!renderable) return nullptr;
    const auto resourceOf = [](const DWFInstance* instance) -> const DWFString& {
        return instance->m_list.first()->resourceID;
    };
    std::vector<DWFInstance*> instances;
    // Ownership is tested first, because an instance replaced in fileInstance() may be in no list,
    // and resourceOf() would then read through null.
    for (DWFInstance* instance : renderable->m_instances)
        if (m_instances.owns(instance) && (resourceID.empty() || resourceOf(instance) == resourceID))
            instances.push_back(instance);
    std::ranges::stable_sort(instances, {}, resourceOf);
    return iteratorUnlessEmpty(std::move(instances));
}

IteratorPtr<DWFString> DWFContent::findResourceIDsByRenderable(DWFRenderable* renderable) const {
    if (!renderable || m_lists.empty()) return nullptr;
    std::set<DWFString> ids;
    for (DWFInstance* instance : findInstancesByRenderable(renderable))
        ids.insert(instance->m_list.first()->resourceID);
    return snapshotOf(ids);
}

}  // namespace DWFPackaging
