/*
 * Walks a graph whose nodes are property sets and whose links are either owned or referenced, and
 * moves single sets to and from XML. A query starts with fresh bookkeeping and passes it to a
 * protected worker, so that a derived class can run several walks against one record of where they
 * have been. Set lookup uses its own stack, property lookup and listing go through
 * walkBreadthFirst, and set listing uses its result list as the queue. Content travels down owned
 * links.
 */
#include "dwf/package/PropertySet.h"

#include "dwfcore/Attributes.h"

namespace DWFPackaging {
namespace {

using namespace DWFXML;
using Sets = std::vector<DWFPropertySet*>;

enum Relation { eOwned, eReferenced };
constexpr Relation kRelations[] = {eOwned, eReferenced};

void appendRelated(const DWFPropertySet& set, Relation relation, Sets& sets) {
    const auto append = [&sets](const auto& containers) {
        // A set takes nothing but sets.
        for (DWFPropertyContainer* container : containers) sets.push_back(static_cast<DWFPropertySet*>(container));
    };
    relation == eOwned ? append(set.ownedContainers()) : append(set.referencedContainers());
}

Sets related(const DWFPropertySet& set, Relation relation) {
    Sets sets;
    appendRelated(set, relation, sets);
    return sets;
}

}  // namespace

void DWFPropertySet::setClosed(const DWFString& setID) {
    if (setID.empty())
        throw DWFInvalidArgumentException(u"A property set cannot be made closed without providing a Set ID.");
    m_setID = setID;
    m_closed = true;
}

void DWFPropertySet::copyIdentity(const DWFPropertySet& source) {
    m_label = source.m_label;
    m_schemaID = source.m_schemaID;
    m_setID = source.m_setID;
    m_closed = source.m_closed;
}

void DWFPropertySet::setContent(DWFContent* content) {
    // A set that has this content already ends the descent, so the sets it owns are taken to have
    // it too. That is why addPropertySet hands the content on.
    if (!content || content == m_content) return;
    m_content = content;
    for (DWFPropertySet* set : related(*this, eOwned)) set->setContent(content);
}

void DWFPropertySet::addPropertyContainer(DWFPropertyContainer* container) {
    // The cast gives null for a null container as well, so that is refused with the same
    // exception. The static_cast in appendRelated relies on this check.
    auto* const set = dynamic_cast<DWFPropertySet*>(container);
    if (!set)
        throw DWFInvalidArgumentException(
            u"Property sets only accept property set derived classes as containers to add.");
    // Named with its class, the call bypasses an override of addPropertySet in a derived class.
    DWFPropertySet::addPropertySet(set);
}

void DWFPropertySet::referencePropertyContainer(DWFPropertyContainer* container) {
    if (!dynamic_cast<DWFPropertySet*>(container))
        throw DWFInvalidArgumentException(
            u"Property sets only accept property set derived classes as containers to reference.");
    DWFPropertyContainer::referencePropertyContainer(container);
}

void DWFPropertySet::addPropertySet(DWFPropertySet* set) {
    DWFPropertyContainer::addPropertyContainer(set);
    set->setContent(m_content);
}

DWFPropertySet* DWFPropertySet::addPropertySet(const DWFString& label) {
    auto* const set = new DWFPropertySet(label);
    addPropertySet(set);
    return set;
}

void DWFPropertySet::referencePropertySet(DWFPropertySet* set) {
    DWFPropertyContainer::referencePropertyContainer(set);
}

bool DWFPropertySet::hasIdentifier(const DWFString& identifier, IDKind kind) const {
    switch (kind) {
        case eID: return id() == identifier;
        case eSchemaID: return m_schemaID == identifier;
        case eSetID: return m_setID == identifier;
    }
    return false;
}

DWFPropertySet* DWFPropertySet::findPropertySet(const DWFString& identifier, IDKind kind) {
    Visited entered;
    return searchPropertySet(identifier, kind, entered);
}

// With a stack of its own, because a file can chain references to any length.
DWFPropertySet* DWFPropertySet::searchPropertySet(const DWFString& identifier, IDKind kind, Visited& entered) {
    // An entry stands for one kind of link of one set, still to be followed. If A owns B and
    // refers to C, and B refers to D, the sets are compared in the order B, D, C: A's referenced
    // entry waits at the bottom until all below B is done.
    std::vector<std::pair<DWFPropertySet*, Relation>> pending = {{this, eOwned}};
    bool passedOver = false;
    while (!pending.empty()) {
        const auto [set, relation] = pending.back();
        pending.pop_back();
        if (relation == eOwned) {
            // Marked in the owned step alone, because that step pushes the referenced one; a check
            // there too would make the second step skip itself.
            if (!entered.insert(set).second) continue;
            pending.emplace_back(set, eReferenced);
        }
        const Sets children = related(*set, relation);
        // All children are compared before one of them is entered, so a direct child wins over an
        // equal match deeper down.
        for (DWFPropertySet* child : children) {
            if (!child->hasIdentifier(identifier, kind)) continue;
            if (child != this) return child;
            passedOver = true;
        }
        // Pushed in reverse, so that the first child is popped first.
        for (auto child = children.rbegin(); child != children.rend(); ++child) pending.emplace_back(*child, eOwned);
    }
    // A set does not find itself at the end of a ring, but the next walk of the query may find it there.
    if (passedOver) entered.clear();
    return nullptr;
}

DWFProperty* DWFPropertySet::findPropertyInSet(const DWFString& identifier, const DWFString& name,
                                               const DWFString& category, IDKind kind) {
    DWFPropertySet* const set = findPropertySet(identifier, kind);
    return set ? set->findProperty(name, category, false) : nullptr;
}

DWFProperty* DWFPropertySet::findProperty(const DWFString& name, const DWFString& category, bool searchClosed) {
    PropertySearch search;
    return searchProperty(name, category, searchClosed, search);
}

DWFProperty* DWFPropertySet::searchProperty(const DWFString& name, const DWFString& category, bool searchClosed,
                                            PropertySearch& search) {
    DWFProperty* found = findProperty(name, category);
    for (const Relation relation : kRelations) {
        if (found) break;
        // One record for each kind of link, because a set passed in the owned walk must still be
        // open to the referenced one. The kinds are not mixed on the way: with A owning B and B
        // referring to C, a search from A does not reach C.
        Visited& visited = relation == eOwned ? search.owned : search.referenced;
        found = walkBreadthFirst(related(*this, relation), visited, [&](DWFPropertySet& set, Sets& queue) {
            // A closed set is still asked for the property itself.
            if (searchClosed || !set.isClosed()) appendRelated(set, relation, queue);
            return set.findProperty(name, category);
        });
    }
    return found;
}

IteratorPtr<DWFProperty*> DWFPropertySet::getAllProperties(const DWFString& category, bool searchClosed) {
    PropertyCollection found;
    collectProperties(found, &category, searchClosed);
    return found.iterator();
}

IteratorPtr<DWFProperty*> DWFPropertySet::getAllProperties(bool searchClosed) {
    PropertyCollection found;
    collectProperties(found, nullptr, searchClosed);
    return found.iterator();
}

IteratorPtr<DWFPropertySet*> DWFPropertySet::getAllPropertySets(bool searchClosed) {
    SetCollection found;
    collectPropertySets(found, searchClosed);
    return found.iterator();
}

void DWFPropertySet::PropertyCollection::add(DWFProperty* property) {
    // Compares addresses, not texts, which works because equal texts share one place in the pool.
    // The first property with a given pair stays, so the nearest has to be added first.
    if (seen.emplace(&property->category(), &property->name()).second) list.push_back(property);
}

void DWFPropertySet::collectProperties(PropertyCollection& found, const DWFString* category, bool searchClosed) {
    const auto collectFrom = [&](DWFPropertySet& set) {
        for (DWFProperty* property : category ? set.getProperties(*category) : set.getPropertiesInAddOrder())
            found.add(property);
    };
    collectFrom(*this);
    for (const Relation first : kRelations) {
        walkBreadthFirst(related(*this, first), found.visited, [&](DWFPropertySet& set, Sets& queue) -> DWFProperty* {
            // Stricter than searchProperty: a closed set contributes none of its own properties
            // either.
            if (set.isClosed() && !searchClosed) return nullptr;
            collectFrom(set);
            // Both kinds of link are followed from here on, so that, unlike in searchProperty, a
            // set referenced by an owned one is reached.
            for (const Relation relation : kRelations) appendRelated(set, relation, queue);
            return nullptr;
        });
    }
}

void DWFPropertySet::collectPropertySets(SetCollection& found, bool searchClosed) {
    const auto collectBelow = [&](const DWFPropertySet& parent) {
        for (const Relation relation : kRelations)
            for (DWFPropertySet* set : related(parent, relation))
                if (set != this && found.seen.insert(set).second) found.list.push_back(set);
    };
    // The list is result and queue in one. Starting at its present end keeps this walk from
    // expanding what an earlier walk into the same collection has listed.
    size_t next = found.list.size();
    for (collectBelow(*this); next < found.list.size(); ++next)
        if (searchClosed || !found.list[next]->isClosed()) collectBelow(*found.list[next]);
}

void DWFPropertySet::parseAttributeList(const char** list, tUnresolvedList& unresolved) {
    const Attributes attributes(list);
    if (const char* const id = attributes.find(Attribute::id)) setId(id);
    attributes.read(Attribute::label, m_label);
    attributes.read(Attribute::schemaId, m_schemaID);
    attributes.read(Attribute::setId, m_setID);
    attributes.readStrictly(Attribute::closed, m_closed);
    if (const char* const references = attributes.find(Attribute::refs)) unresolved.push_back({0, references});
}

void DWFPropertySet::serializeProperties(DWFXMLSerializer& serializer, unsigned flags) {
    const bool ownElement = !(flags & DWFXMLSerializable::eElementOpen);
    // The flag speaks for the outermost element alone. Left in place, it would make the owned sets
    // write their children without an element of their own.
    flags &= ~DWFXMLSerializable::eElementOpen;
    if (ownElement) {
        // The parameter hides the member function of that name, hence this->.
        serializer.startElement(Element::Properties, this->serializer().propertyPrefix(flags));
        serializeXML(serializer, flags);
    }
    for (DWFProperty* property : properties()) property->serializeXML(serializer, flags);
    for (DWFPropertyContainer* set : ownedContainers()) set->serializeProperties(serializer, flags);
    if (ownElement) serializer.endElement();
}

void DWFPropertySet::serializeXML(DWFXMLSerializer& serializer, unsigned) {
    writeId(serializer);
    serializer.addAttribute(Attribute::label, m_label);
    serializer.addAttribute(Attribute::schemaId, m_schemaID);
    serializer.addAttribute(Attribute::setId, m_setID);
    // Left out when false, which is the value a new set starts with.
    if (m_closed) serializer.addAttribute(Attribute::closed, "true");
    writeReferences(serializer);
}

}  // namespace DWFPackaging
