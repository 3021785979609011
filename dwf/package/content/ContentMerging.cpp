/*
 * Merges one content into another in two passes. mergeElements() finds or makes a local
 * counterpart for the elements and nested sets of the source, merges their properties, and records
 * each pair in m_counterparts. mergeRelations() then looks up both ends of a relation in that map,
 * so that local elements refer to local ones and not to those of the source. It has to come
 * second, because a relation may point to an element that stands later in its table.
 */
#include <unordered_map>

#include "dwf/package/content/Content.h"

namespace DWFPackaging {

// One merge. First every set and element of the source gets its counterpart, then the relations are made between those.
class DWFContent::Merger {
public:
    Merger(DWFContent& local, const DWFContent& source, bool keep) : m_local(local), m_source(source), m_keep(keep) {}

    void mergeElements();
    void mergeRelations();

private:
    template <class Element, class Create>
    void mergeKind(IdTable<Element> DWFContent::*table, Create&& create);
    void mergeTree(DWFObject& root);
    DWFObject& mergeObject(DWFObject& source, DWFObject* parent);
    void _mergeProperties(DWFPropertySet& source, DWFPropertySet& local);
    void mergeNestedSets(DWFPropertySet& source, DWFPropertySet& local);

    template <class Element, class Relate>
    void relateKind(IdTable<Element> DWFContent::*table, const char16_t* whenMissing, Relate&& relate);
    void _acquirePropertySetReferences(DWFPropertyContainer& source, DWFPropertySet& local);

    // Null for what the source does not hold.
    template <class Element = DWFPropertySet>
    Element* counterpartOf(const DWFPropertyContainer* source) const {
        // The cast holds because a source is paired with a local element of its own kind. Null is
        // never a key, so the parent of a root object gives null.
        const auto found = m_counterparts.find(source);
        return found == m_counterparts.end() ? nullptr : static_cast<Element*>(found->second);
    }

    DWFContent& m_local;
    const DWFContent& m_source;
    const bool m_keep;
    std::unordered_map<const DWFPropertyContainer*, DWFPropertySet*> m_counterparts;
};

namespace {

// What has no id matches nothing.
template <class Element>
Element* namesakeIn(const IdTable<Element>& table, const Element& element) {
    return element.id().empty() ? nullptr : table.find(element.id());
}

}  // namespace

// Null and this content itself are ignored. After an exception this content keeps what was merged
// until then.
void DWFContent::mergeContent(DWFContent* other, bool keep) {
    if (!other || other == this) return;
    loadWhole();
    other->loadWhole();

    Merger merger(*this, *other, keep);
    merger.mergeElements();
    merger.mergeRelations();
}

template <class Element, class Create>
void DWFContent::Merger::mergeKind(IdTable<Element> DWFContent::*table, Create&& create) {
    for (Element* source : (m_source.*table).items()) {
        Element* local = namesakeIn(m_local.*table, *source);
        if (!local) {
            local = create(*source);
            local->copyIdentity(*source);
        }
        _mergeProperties(*source, *local);
    }
}

void DWFContent::Merger::mergeElements() {
    mergeKind(&DWFContent::m_sharedProperties,
              [&](DWFPropertySet& source) { return m_local.addSharedProperty({}, source.id()); });
    mergeKind(&DWFContent::m_classes, [&](DWFClass& source) { return m_local.addClass(nullptr, source.id()); });
    mergeKind(&DWFContent::m_features, [&](DWFFeature& source) { return m_local.addFeature(nullptr, source.id()); });
    mergeKind(&DWFContent::m_entities, [&](DWFEntity& source) { return m_local.addEntity(nullptr, source.id()); });
    // Entities have to be merged by now, because mergeObject() needs the entity of an object that
    // it makes. Only objects without parent start a tree; the others are reached from there.
    for (DWFObject* object : m_source.m_objects.items())
        if (!object->parent()) mergeTree(*object);
    mergeKind(&DWFContent::m_groups, [&](DWFGroup& source) { return m_local.addGroup(source.id()); });
}

// Depth first, without recursion, because editing and merging can make trees of any depth.
void DWFContent::Merger::mergeTree(DWFObject& root) {
    // A parent is merged before its children are pushed, so that counterpartOf() finds it for each
    // of them. They go in backwards: for the children a and b the stack ends in b, a, and a is
    // taken first.
    for (std::vector<DWFObject*> waiting{&root}; !waiting.empty();) {
        DWFObject& source = *waiting.back();
        waiting.pop_back();
        _mergeProperties(source, mergeObject(source, counterpartOf<DWFObject>(source.parent())));
        const std::vector<DWFObject*> children = source.children().toVector();
        waiting.insert(waiting.end(), children.rbegin(), children.rend());
    }
}

DWFObject& DWFContent::Merger::mergeObject(DWFObject& source, DWFObject* parent) {
    if (DWFObject* const existing = namesakeIn(m_local.m_objects, source)) {
        // With m_keep even a local object without parent fails here if the source has it below
        // one. Without m_keep such an object goes below `parent`, while one that has another
        // parent stays where it is.
        if (parent && m_keep && existing->parent() != parent)
            throw DWFUnexpectedException(u"Inconsistent object parent-child relationship found during merge.");
        if (!existing->parent()) addChildObject(parent, existing);
        return *existing;
    }
    DWFEntity* entity = counterpartOf<DWFEntity>(source.entity());
    // The entity may be one that the source content does not hold, and so was never paired. A
    // local one with the same id will do then.
    if (!entity && source.entity()) entity = namesakeIn(m_local.m_entities, *source.entity());
    if (!entity) throw DWFUnexpectedException(u"Entity corresponding to object was not found in local content.");
    DWFObject& created = *m_local.addObject(entity, parent, source.id());
    created.copyIdentity(source);
    return created;
}

// Properties match by name and category. One that is missing locally is added whatever m_keep
// says; m_keep decides only where two meet: a local 5 and a source 7 give 5 with it and 7 without.
void DWFContent::Merger::_mergeProperties(DWFPropertySet& source, DWFPropertySet& local) {
    m_counterparts.try_emplace(&source, &local);
    for (DWFProperty* property : source.properties()) {
        // Not the form that inherits, which would overwrite the value of a class with that of an object.
        DWFProperty* const existing = local.findProperty(property->name(), property->category());
        if (!existing) {
            local.addProperty(property, false);
        } else if (!m_keep) {
            // Type and units go along, because the new value would otherwise be read in the old
            // units.
            existing->setValue(property->value());
            existing->setType(property->type());
            existing->setUnits(property->units());
        }
    }
    if (!source.ownedContainers().empty()) mergeNestedSets(source, local);
}

void DWFContent::Merger::mergeNestedSets(DWFPropertySet& source, DWFPropertySet& local) {
    std::unordered_map<DWFString, DWFPropertyContainer*> existing;
    // Sets without id stay out of the map, so a source set without one is always created anew.
    // Sets created below are not entered either: two source sets with the same new id give two
    // local sets.
    for (DWFPropertyContainer* set : local.ownedContainers())
        if (!set->id().empty()) existing.try_emplace(set->id(), set);

    for (DWFPropertyContainer* owned : source.ownedContainers()) {
        auto& set = static_cast<DWFPropertySet&>(*owned);
        if (const auto found = existing.find(set.id()); found != existing.end()) {
            _mergeProperties(set, static_cast<DWFPropertySet&>(*found->second));
            continue;
        }
        DWFPropertySet& created = *local.addPropertySet(set.label());
        created.copyIdentity(set);
        created.setId(set.id());
        _mergeProperties(set, created);
    }
}

template <class Element, class Relate>
void DWFContent::Merger::relateKind(IdTable<Element> DWFContent::*table, const char16_t* whenMissing, Relate&& relate) {
    for (Element* source : (m_source.*table).items()) {
        Element* const local = counterpartOf<Element>(source);
        // mergeKind() paired every item of its table, but an object is paired only if a tree led
        // to it.
        if (!local) throw DWFUnexpectedException(whenMissing);
        _acquirePropertySetReferences(*source, *local);
        relate(*source, local);
    }
}

void DWFContent::Merger::mergeRelations() {
    relateKind(&DWFContent::m_sharedProperties, u"Property set was not found for merging references",
               [](DWFPropertySet&, DWFPropertySet*) {});
    relateKind(&DWFContent::m_classes, u"Class was not found for merging references", [&](auto& source, auto* local) {
        for (DWFClass* base : source.baseClasses()) m_local.addBaseClass(local, counterpartOf<DWFClass>(base));
    });
    relateKind(&DWFContent::m_features, u"Feature was not found for merging references",
               [&](auto& source, auto* local) {
                   for (DWFClass* element : source.classes())
                       m_local.addClassToFeature(local, counterpartOf<DWFClass>(element));
               });
    relateKind(&DWFContent::m_entities, u"Entity was not found for merging references", [&](auto& source, auto* local) {
        for (DWFEntity* child : source.childEntities()) addChildEntity(local, counterpartOf<DWFEntity>(child));
        for (DWFClass* element : source.classes()) m_local.addClassToEntity(local, counterpartOf<DWFClass>(element));
        for (DWFFeature* feature : source.features())
            m_local.addFeatureToEntity(local, counterpartOf<DWFFeature>(feature));
    });
    // Parent and entity were settled by mergeObject(), so only the features remain.
    relateKind(&DWFContent::m_objects, u"Object was not found for merging references", [&](auto& source, auto* local) {
        for (DWFFeature* feature : source.features())
            m_local.addFeatureToObject(local, counterpartOf<DWFFeature>(feature));
    });
    relateKind(&DWFContent::m_groups, u"Group was not found for merging references", [&](auto& source, auto* local) {
        for (DWFContentElement* member : source.members())
            m_local.addMemberToGroup(local, counterpartOf<DWFContentElement>(member));
    });
}

void DWFContent::Merger::_acquirePropertySetReferences(DWFPropertyContainer& source, DWFPropertySet& local) {
    for (DWFPropertyContainer* referenced : source.referencedContainers()) {
        // The referenced set must be one that the first pass met, as shared or as nested, or there
        // is no local set to refer to.
        DWFPropertySet* const set = counterpartOf(referenced);
        if (!set) throw DWFUnexpectedException(u"Missing a set to set mapping for merging references");
        m_local.addSharedPropertyReference(&local, set);
    }
    // Nested sets have references of their own. The dereference relies on mergeNestedSets() having
    // paired each owned set, and so on this running after mergeElements().
    for (DWFPropertyContainer* owned : source.ownedContainers())
        _acquirePropertySetReferences(*owned, *counterpartOf(owned));
}

}  // namespace DWFPackaging
