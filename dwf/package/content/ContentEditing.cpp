/*
 * Builds and edits the tables of classes, features, entities, objects, groups and shared property
 * sets that a DWFContent owns. An add method files a new element under the given or a newly made
 * id and then links it to the elements it was given. The relation methods change a list on one
 * element together with its counterpart on the other, so that both ends can be followed. Removing
 * an entity or an object also removes the objects below it and their instances, and the removal is
 * recorded for instance documents that are read later.
 */
#include "dwf/package/content/Content.h"

namespace DWFPackaging {

namespace {

template <class Element>
DWFOrderedVector<Element*> listOfOne(Element* element) {
    DWFOrderedVector<Element*> list;
    list.push_back(element);
    return list;
}

}  // namespace

DWFString DWFContent::idOrNew(const DWFString& id) const { return id.empty() ? getIDProvider()->next(true) : id; }

// Files an element under an id that must still be unused, unlike addSharedProperty(), which
// replaces. The location is taken in the public add method, so the exception points there and not
// at this template.
template <class Element, class... Arguments>
Element* DWFContent::create(IdTable<Element>& table, const DWFString& givenID, const char16_t* whenTaken,
                            std::source_location caller, Arguments... arguments) {
    const DWFString id = idOrNew(givenID);
    if (table.find(id)) throw DWFInvalidArgumentException(whenTaken, caller);
    auto element = std::make_unique<Element>(id, arguments..., this);
    Element* const created = element.get();
    table.insert(id, std::move(element));
    noteAdded(*created);
    return created;
}

DWFClass* DWFContent::addClass(const DWFOrderedVector<DWFClass*>& baseClasses, const DWFString& id) {
    DWFClass* const element =
        create(m_classes, id, u"A class with the provided ID already exists", std::source_location::current());
    // Relations are made after create() has succeeded, so a duplicate id leaves the base classes
    // untouched.
    for (DWFClass* base : baseClasses) relate(element->m_baseClasses, base, &DWFClass::m_derivedClasses);
    return element;
}

DWFClass* DWFContent::addClass(DWFClass* baseClass, const DWFString& id) { return addClass(listOfOne(baseClass), id); }

DWFFeature* DWFContent::addFeature(const DWFOrderedVector<DWFClass*>& classes, const DWFString& id) {
    DWFFeature* const feature =
        create(m_features, id, u"A feature with the provided ID already exists", std::source_location::current());
    for (DWFClass* element : classes) relate(feature->m_classes, element, &DWFClass::m_features);
    return feature;
}

DWFFeature* DWFContent::addFeature(DWFClass* element, const DWFString& id) {
    return addFeature(listOfOne(element), id);
}

DWFEntity* DWFContent::addEntity(const DWFOrderedVector<DWFClass*>& classes, DWFEntity* parent, const DWFString& id) {
    DWFEntity* const entity =
        create(m_entities, id, u"An entity with the provided ID already exists", std::source_location::current());
    // A null parent is ignored by addChildEntity() and leaves the entity as a root.
    addChildEntity(parent, entity);
    for (DWFClass* element : classes) relate(entity->m_classes, element, &DWFClass::m_entities);
    return entity;
}

DWFEntity* DWFContent::addEntity(DWFEntity* parent, const DWFString& id) { return addEntity({}, parent, id); }

DWFObject* DWFContent::addObject(DWFEntity* entity, DWFObject* parent, const DWFString& id) {
    // Checked before create(), which would otherwise file an object without an entity.
    if (!entity) throw DWFInvalidArgumentException(u"Cannot create an object without a valid entity");
    DWFObject* const object = create(m_objects, id, u"An object with the provided ID already exists",
                                     std::source_location::current(), entity);
    addChildObject(parent, object);
    return object;
}

DWFGroup* DWFContent::addGroup(const DWFOrderedVector<DWFContentElement*>& members, const DWFString& id) {
    DWFGroup* const group =
        create(m_groups, id, u"A group with the provided ID already exists", std::source_location::current());
    for (DWFContentElement* member : members) relate(group->m_members, member, &DWFContentElement::m_groups);
    return group;
}

DWFGroup* DWFContent::addGroup(const DWFString& id) { return addGroup({}, id); }

// An id in use is no error here: the new set takes it over, and supersede() hands it the
// references made to the earlier set. If a feature refers to a set s1 and another s1 is added, the
// feature then refers to the new one.
DWFPropertySet* DWFContent::addSharedProperty(const DWFString& label, const DWFString& id) {
    auto set = std::make_unique<DWFPropertySet>(label);
    set->setId(idOrNew(id));
    set->setContent(this);
    DWFPropertySet* const added = set.get();
    if (DWFPropertySet* const earlier = m_sharedProperties.insert(added->id(), std::move(set)))
        supersede(*earlier, *added);
    noteAdded(*added);
    return added;
}

// This and the relation methods below do nothing when either side is null, and addOnce() keeps a
// repeated call from making a second link.
void DWFContent::addBaseClass(DWFClass* element, DWFClass* base) {
    if (element && base) element->m_baseClasses.addOnce(base->m_derivedClasses);
}

void DWFContent::removeBaseClass(DWFClass* element, DWFClass* base) {
    if (element && base) element->m_baseClasses.remove(base->m_derivedClasses);
}

void DWFContent::addClassToEntity(DWFEntity* entity, DWFClass* element) {
    if (entity && element) entity->m_classes.addOnce(element->m_entities);
}

void DWFContent::removeClassFromEntity(DWFEntity* entity, DWFClass* element) {
    if (entity && element) entity->m_classes.remove(element->m_entities);
}

void DWFContent::addClassToFeature(DWFFeature* feature, DWFClass* element) {
    if (feature && element) feature->m_classes.addOnce(element->m_features);
}

void DWFContent::removeClassFromFeature(DWFFeature* feature, DWFClass* element) {
    if (feature && element) feature->m_classes.remove(element->m_features);
}

void DWFContent::addFeatureToEntity(DWFEntity* entity, DWFFeature* feature) {
    if (entity && feature) entity->m_features.addOnce(feature->m_entities);
}

void DWFContent::removeFeatureFromEntity(DWFEntity* entity, DWFFeature* feature) {
    if (entity && feature) entity->m_features.remove(feature->m_entities);
}

void DWFContent::addFeatureToObject(DWFObject* object, DWFFeature* feature) {
    if (object && feature) object->m_features.addOnce(feature->m_objects);
}

void DWFContent::removeFeatureFromObject(DWFObject* object, DWFFeature* feature) {
    if (object && feature) object->m_features.remove(feature->m_objects);
}

void DWFContent::addMemberToGroup(DWFGroup* group, DWFContentElement* member) {
    if (group && member && member != group) group->m_members.addOnce(member->m_groups);
}

void DWFContent::removeMemberFromGroup(DWFGroup* group, DWFContentElement* member) {
    if (group && member) group->m_members.remove(member->m_groups);
}

void DWFContent::addSharedPropertyReference(DWFPropertyContainer* container, DWFPropertySet* set) {
    // The search goes by the set's list of referrers, so a container that already refers to the
    // set does not get a second reference.
    if (container && set && !container->referencedContainers().contains(set->referrers()))
        container->referencePropertyContainer(set);
}

void DWFContent::removeSharedPropertyReference(DWFPropertyContainer* container, DWFPropertySet* set) {
    if (container && set) container->removeReferencedPropertyContainer(set);
}

void DWFContent::addChildEntity(DWFEntity* parent, DWFEntity* child) {
    if (parent && child && parent != child) parent->addChildEntity(child);
}

void DWFContent::removeChildEntity(DWFEntity* parent, DWFEntity* child) {
    if (parent && child) parent->removeChildEntity(child);
}

void DWFContent::addChildObject(DWFObject* parent, DWFObject* child) {
    if (parent && child) parent->addChildObject(child);
}

void DWFContent::removeChildObject(DWFObject* parent, DWFObject* child) {
    if (parent && child) parent->removeChildObject(child);
}

void DWFContent::removeFeature(DWFFeature* feature) {
    if (!m_features.owns(feature)) return;
    // The table key is passed and not feature->id(), because a rename can make the two differ, and
    // instance documents read later may still name the feature by the key. This has to come before
    // erase(), while the feature is still filed.
    removeInstancesOf(*feature, m_features.keyOf(feature));
    m_features.erase(feature);
}

// The objects go first, along with their children, whatever entity those belong to. The loop runs
// over a copy because each removal changes the list.
void DWFContent::removeEntity(DWFEntity* entity) {
    if (!m_entities.owns(entity)) return;
    // Some will have gone with a parent when their turn comes; removeObject() only compares their addresses.
    for (DWFObject* object : entity->m_objects.toVector()) removeObject(object);
    m_entities.erase(entity);
}

void DWFContent::removeObject(DWFObject* object) {
    // Without recursion, because editing and merging can make trees of any depth.
    for (std::vector<DWFObject*> doomed{object}; !doomed.empty();) {
        DWFObject* const next = doomed.back();
        doomed.pop_back();
        if (!m_objects.owns(next)) continue;
        // The children are noted before their parent is erased, since its list goes with it. For A
        // with children B and C the stack holds A, then B and C, and C is taken next.
        for (DWFObject* child : next->children()) doomed.push_back(child);
        removeInstancesOf(*next, m_objects.keyOf(next));
        m_objects.erase(next);
    }
}

}  // namespace DWFPackaging
