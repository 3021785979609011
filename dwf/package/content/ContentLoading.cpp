/*
 * Reads the content document into the tables of a DWFContent and links the elements as their
 * targets turn up. The provide methods take parsed elements, file them and work through their
 * unresolved ids. An id whose target may come later waits in m_pending until the notifyEnd method
 * for its section or, when more is still to be read, until a later reading. An element read under
 * an id in use either gives way to one that the caller has added or supersedes the earlier one.
 */
#include <set>

#include "dwf/package/content/Content.h"
#include "dwf/package/reader/PackageReader.h"

namespace DWFPackaging {

namespace {

// Calls visit(id) for each id in the references of one kind.
template <class Visit>
void forEachId(const tUnresolvedList& unresolved, uint32_t kind, Visit&& visit) {
    for (const tUnresolved& entry : unresolved) {
        if (entry.kind != kind) continue;
        // Kept in a variable because the views from splitAtSpaces() point into it. A text of "a b"
        // calls visit with a, then with b.
        const std::string text = entry.references.utf8();
        for (const std::string_view id : splitAtSpaces(text)) visit(DWFString(id));
    }
}

template <class Element>
void defer(DWFHeldList<Element, std::vector<DWFString>>& pending, Element& element, const DWFString& id) {
    pending.add(&element, false);
    pending.record(&element).push_back(id);
}

// Calls link(element, id) for each reference that has waited.
template <class Element, class Link>
void resolve(DWFHeldList<Element, std::vector<DWFString>>& pending, Link&& link) {
    // The link function must not add to the same pending list, which is being walked here and is
    // cleared afterwards.
    for (Element* element : pending)
        for (const DWFString& id : pending.record(element)) link(*element, id);
    pending.clear();
}

}  // namespace

void DWFContent::Pending::clear() {
    baseClasses.clear();
    childEntities.clear();
    members.clear();
    sets.clear();
    nestedSets.clear();
    unread.clear();
    added.clear();
}

std::unique_ptr<DWFInputStream> DWFContent::_openContentStream(std::source_location caller) {
    if (!m_reader)
        throw DWFIllegalStateException(u"If a package reader is not set load cannot be called on the content", caller);
    std::unique_ptr<DWFInputStream> stream = m_reader->extract(getHRef());
    if (!stream) throw DWFDoesNotExistException(u"The content document is missing from the package", caller);
    return stream;
}

// Does nothing once loaded. The stream is opened before anything is dropped, so a missing reader
// or document leaves the present state alone. After a failed read m_partlyLoaded stays true, and
// the next call starts again from an empty content.
void DWFContent::load(DWFContentReader* filter, unsigned flags) {
    if (m_loaded) return;
    const std::unique_ptr<DWFInputStream> document = _openContentStream();
    if (m_partlyLoaded) unload(false);

    m_unread = DWFContentReader::eProvideAll;
    m_partlyLoaded = true;
    read(*document, filter, flags);
    m_partlyLoaded = false;
    m_loaded = true;
}

void DWFContent::loadWhole() {
    load();
    if (m_unread) read(*_openContentStream(), nullptr, m_unread);
}

void DWFContent::read(DWFInputStream& document, DWFContentReader* filter, unsigned flags) {
    DWFContentReader& reader = *this;
    const ScopedFilter scoped(reader, filter ? filter : reader.getFilter());
    // During the first reading m_loaded is still false, so only a reading that follows it counts
    // as one of many.
    reader.budgetShare().setKind(m_loaded ? BudgetShare::Kind::eManyDocuments : BudgetShare::Kind::eOneDocument);
    const unsigned formerFlags = providerFlags();
    setProviderFlags(flags);
    try {
        reader.parse(document);
    } catch (...) {
        setProviderFlags(formerFlags);
        throw;
    }
    setProviderFlags(formerFlags);
    // Reached only after a parse that succeeded. If bits 1, 2 and 4 are unread and flags holds 1
    // and 2, bit 4 remains for loadWhole().
    m_unread &= ~flags;
}

void DWFContent::load(DWFXMLCallback& callback) { parseInto(callback, *_openContentStream()); }

bool DWFContent::unload(bool onlyIfUnchanged) {
    if (onlyIfUnchanged && getModifiedResourceIDs()) return false;

    // The waiting lists go first, as they point to elements that the tables below own.
    m_pending.clear();
    m_instances.clear();
    m_lists.clear();
    m_removedRenderables.clear();
    m_renamedRenderables = false;
    m_groups.clear();
    m_objects.clear();
    m_entities.clear();
    m_features.clear();
    m_classes.clear();
    m_sharedProperties.clear();
    m_loaded = m_partlyLoaded = false;
    m_unread = 0;
    return true;
}

// Remembers what the caller adds while part of the document is unread, so that file() can prefer
// it to an element read later under the same id.
void DWFContent::noteAdded(DWFPropertySet& set) {
    if (!m_loaded || m_unread) m_pending.added.add(&set, false);
}

// Takes ownership of an element that is not yet filed. When its id belongs to one added by the
// caller, the element read is destroyed and the result is false, so the provide methods must not
// touch it afterwards. Otherwise it replaces an earlier element with that id. An element already
// in the table only gets its content and its waiting references.
template <class Element>
bool DWFContent::file(IdTable<Element>& table, Element* element, const tUnresolvedList& unresolved) {
    if (!table.owns(element)) {
        std::unique_ptr<Element> read(element);
        if (m_pending.added.contains(table.find(element->id()))) return false;
        if (Element* const earlier = table.insert(element->id(), std::move(read))) supersede(*earlier, *element);
    }
    element->setContent(this);
    deferSetReferences(*element, unresolved);
    return true;
}

void DWFContent::deferSetReferences(DWFPropertySet& set, const tUnresolvedList& unresolved) {
    forEachId(unresolved, kPropertySetReferences, [&](const DWFString& id) { defer(m_pending.sets, set, id); });
}

// The function is stored with its id and called again in notifyEndOfDocument(), so it must look up
// its target by id on each call. When nothing more is expected, a missing target leaves the
// reference out without an error.
template <class Relate>
void DWFContent::relateOrWait(DWFPropertySet& referrer, const DWFString& id, Relate&& relate) {
    if (relate(id) || !expectsMore()) return;
    m_pending.unread.add(&referrer, false);
    m_pending.unread.record(&referrer).push_back({id, relate});
}

DWFClass* DWFContent::provideClass(DWFClass* element, tUnresolvedList& unresolved) {
    if (!element || !file(m_classes, element, unresolved)) return nullptr;
    // A base class may follow later in the document, so the ids wait for notifyEndOfClasses().
    forEachId(unresolved, DWFClass::eBaseClasses,
              [&](const DWFString& id) { defer(m_pending.baseClasses, *element, id); });
    return element;
}

DWFFeature* DWFContent::provideFeature(DWFFeature* feature, tUnresolvedList& unresolved) {
    if (!feature || !file(m_features, feature, unresolved)) return nullptr;
    // Captured by copy, since relateOrWait() may keep the function after this method has returned.
    const auto relateToClass = [=, this](const DWFString& id) {
        return relate(feature->m_classes, findClass(id), &DWFClass::m_features);
    };
    forEachId(unresolved, DWFFeature::eClasses,
              [&](const DWFString& id) { relateOrWait(*feature, id, relateToClass); });
    return feature;
}

DWFEntity* DWFContent::provideEntity(DWFEntity* entity, tUnresolvedList& unresolved) {
    if (!entity || !file(m_entities, entity, unresolved)) return nullptr;
    forEachId(unresolved, DWFEntity::eChildEntities,
              [&](const DWFString& id) { defer(m_pending.childEntities, *entity, id); });
    const auto relateToClass = [=, this](const DWFString& id) {
        return relate(entity->m_classes, findClass(id), &DWFClass::m_entities);
    };
    const auto relateToFeature = [=, this](const DWFString& id) {
        return relate(entity->m_features, findFeature(id), &DWFFeature::m_entities);
    };
    forEachId(unresolved, DWFEntity::eClasses, [&](const DWFString& id) { relateOrWait(*entity, id, relateToClass); });
    forEachId(unresolved, DWFEntity::eFeatures,
              [&](const DWFString& id) { relateOrWait(*entity, id, relateToFeature); });
    return entity;
}

// Filing comes first, because removeObject() below works on filed objects only.
DWFObject* DWFContent::provideObject(DWFObject* object, tUnresolvedList& unresolved) {
    if (!object || !file(m_objects, object, unresolved)) return nullptr;
    for (const tUnresolved& entry : unresolved) {
        if (entry.kind != DWFObject::eEntity) continue;
        DWFEntity* const entity = findEntity(entry.references);
        if (!entity) {
            // Once the entities have been read, a missing one is taken as removed, and its object
            // goes too. During the first load, or while the entities are still unread, it is an
            // error.
            const bool isReadBefore = m_loaded && !(m_unread & eProvideEntities);
            if (!isReadBefore) throw DWFIllegalStateException(u"An entity could not be found for the object.");
            removeObject(object);  // as when it had been there when the entity was removed
            return nullptr;
        }
        object->m_entity.clear();
        object->m_entity.add(entity->m_objects);
    }
    const auto relateToFeature = [=, this](const DWFString& id) {
        return relate(object->m_features, findFeature(id), &DWFFeature::m_objects);
    };
    forEachId(unresolved, DWFObject::eFeatures,
              [&](const DWFString& id) { relateOrWait(*object, id, relateToFeature); });
    return object;
}

DWFObject* DWFContent::provideChildObject(DWFObject* child, DWFObject* parent, tUnresolvedList& unresolved) {
    // Keeps an unfiled child from leaking if addChildObject() throws. Ownership is then released
    // to provideObject(), which files the child with its parent already linked.
    std::unique_ptr<DWFObject> unfiled(m_objects.owns(child) ? nullptr : child);
    addChildObject(parent, child);
    (void)unfiled.release();
    return provideObject(child, unresolved);
}

DWFGroup* DWFContent::provideGroup(DWFGroup* group, tUnresolvedList& unresolved) {
    if (!group || !file(m_groups, group, unresolved)) return nullptr;
    // Members already read are linked at once, and the others, such as a group further on, wait.
    // With members g2 and o1, of which only o1 has been read, o1 is linked before g2.
    forEachId(unresolved, DWFGroup::eMembers, [&](const DWFString& id) {
        if (DWFContentElement* const member = findElement(id))
            group->m_members.add(member->m_groups);
        else
            defer(m_pending.members, *group, id);
    });
    return group;
}

DWFPropertySet* DWFContent::provideSharedProperty(DWFPropertySet* set, tUnresolvedList& unresolved) {
    return set && file(m_sharedProperties, set, unresolved) ? set : nullptr;
}

DWFPropertySet* DWFContent::providePropertySet(DWFPropertySet* set, DWFPropertyContainer* owner,
                                               tUnresolvedList& unresolved) {
    if (!set) return nullptr;
    adopt<DWFPropertyContainer>(set, [&] { owner->addPropertyContainer(set); });
    m_pending.nestedSets.add(set->id(), set, false);
    deferSetReferences(*set, unresolved);
    return set;
}

void DWFContent::notifyEndOfClasses() {
    resolve(m_pending.baseClasses, [&](DWFClass& element, const DWFString& id) {
        relate(element.m_baseClasses, findClass(id), &DWFClass::m_derivedClasses);
    });
}

void DWFContent::notifyEndOfEntities() {
    // addChildEntity() would search the lists, which many parents of the same many children make long.
    const DWFEntity* parent = nullptr;
    std::set<const DWFEntity*> children;
    resolve(m_pending.childEntities, [&](DWFEntity& entity, const DWFString& id) {
        // The ids of one parent arrive in a row, so the set is refilled only when the parent
        // changes. It starts with the children already present, so for the ids e2, e3, e2 each is
        // linked once.
        if (std::exchange(parent, &entity) != &entity) {
            children.clear();
            for (const DWFEntity* child : entity.m_children) children.insert(child);
        }
        DWFEntity* const child = findEntity(id);
        if (child && children.insert(child).second) entity.m_children.add(child->m_parents);
    });
}

void DWFContent::notifyEndOfGroups() {
    resolve(m_pending.members, [this](DWFGroup& group, const DWFString& id) {
        relateOrWait(group, id, [this, &group](const DWFString& memberID) {
            return relate(group.m_members, findElement(memberID), &DWFContentElement::m_groups);
        });
    });
}

void DWFContent::notifyEndOfDocument() {
    resolve(m_pending.sets, [this](DWFPropertySet& set, const DWFString& id) {
        relateOrWait(set, id, [this, &set](const DWFString& setID) {
            DWFPropertySet* referenced = findSharedProperty(setID);
            if (!referenced) referenced = m_pending.nestedSets.find(setID);
            if (referenced) set.referencePropertySet(referenced);
            return referenced != nullptr;
        });
    });
    // With more to come, m_pending is kept, nested sets included, for the next reading.
    if (expectsMore()) return;
    // The last try calls the stored function directly, so a reference whose target is still
    // missing is dropped and does not wait again.
    for (DWFPropertySet* referrer : m_pending.unread)
        for (const Pending::Unread& reference : m_pending.unread.record(referrer)) reference.relate(reference.id);
    m_pending.clear();
}

// Each cuts the references that the earlier element makes, and hands those that are made to it over to its heir.

void DWFContent::supersede(DWFClass& earlier, DWFClass& heir) {
    m_pending.baseClasses.remove(&earlier, false);
    earlier.m_baseClasses.clear();
    earlier.m_derivedClasses.handOver(heir.m_derivedClasses);
    earlier.m_entities.handOver(heir.m_entities);
    earlier.m_features.handOver(heir.m_features);
    supersedeElement(earlier, heir);
}

void DWFContent::supersede(DWFFeature& earlier, DWFFeature& heir) {
    earlier.m_classes.clear();
    earlier.m_entities.handOver(heir.m_entities);
    earlier.m_objects.handOver(heir.m_objects);
    earlier.m_instances.handOver(heir.m_instances);
    supersedeElement(earlier, heir);
}

void DWFContent::supersede(DWFEntity& earlier, DWFEntity& heir) {
    m_pending.childEntities.remove(&earlier, false);
    earlier.m_children.clear();
    earlier.m_classes.clear();
    earlier.m_features.clear();
    earlier.m_parents.handOver(heir.m_parents);
    earlier.m_objects.handOver(heir.m_objects);
    supersedeElement(earlier, heir);
}

void DWFContent::supersede(DWFObject& earlier, DWFObject& heir) {
    // The children become roots. Under the heir they could form a tree too deep to be written.
    earlier.m_children.clear();
    earlier.m_parent.clear();
    earlier.m_entity.clear();
    earlier.m_features.clear();
    earlier.m_instances.handOver(heir.m_instances);
    supersedeElement(earlier, heir);
}

void DWFContent::supersede(DWFGroup& earlier, DWFGroup& heir) {
    m_pending.members.remove(&earlier, false);
    earlier.m_members.clear();
    supersedeElement(earlier, heir);
}

void DWFContent::supersedeElement(DWFContentElement& earlier, DWFContentElement& heir) {
    earlier.m_groups.handOver(heir.m_groups);
    supersede(static_cast<DWFPropertySet&>(earlier), heir);
}

void DWFContent::supersede(DWFPropertySet& earlier, DWFPropertySet& heir) {
    // Has to precede isolate(), which clears the referrers and would leave the heir nothing to
    // take over.
    earlier.referrers().handOver(heir.referrers());
    isolate(earlier);
}

// Cuts every reference from and to the set and the sets inside it, also those that are still to be made.
void DWFContent::isolate(DWFPropertySet& set) {
    m_pending.sets.remove(&set, false);
    m_pending.nestedSets.remove(&set, false);
    m_pending.unread.remove(&set, false);
    set.referrers().clear();
    DWFPropertyContainer::tList referenced;
    set.removeReferencedPropertyContainers(referenced);
    // Sets inside this one lose their links as well. The cast relies on the owned containers being
    // property sets.
    for (DWFPropertyContainer* owned : set.ownedContainers()) isolate(static_cast<DWFPropertySet&>(*owned));
}

}  // namespace DWFPackaging
