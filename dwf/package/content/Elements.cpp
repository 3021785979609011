#include "dwf/package/content/Elements.h"

#include <algorithm>
#include <initializer_list>

namespace DWFPackaging {

using namespace DWFXML;

namespace {

// The attribute at position i of `names` is of kind i + 1.
void readReferences(DWFPropertySet& element, const char** attributes, tUnresolvedList& unresolved,
                    std::initializer_list<std::string_view> names,
                    std::source_location caller = std::source_location::current()) {
    if (!attributes) throw DWFInvalidArgumentException(u"No attributes provided", caller);
    element.DWFPropertySet::parseAttributeList(attributes, unresolved);

    unsigned taken = 0;
    for (const auto [name, value] : XMLAttributes(attributes)) {
        const auto position = static_cast<uint32_t>(std::ranges::find(names, name) - names.begin());
        if (position == names.size() || (taken & 1u << position)) continue;
        taken |= 1u << position;
        unresolved.push_back({position + 1, value});
    }
}

template <class Holder, class Other>
void writeIds(DWFXMLSerializer& serializer, const char* attribute, const Links<Holder, Other>& elements) {
    DWFString ids;
    for (Other* element : elements) appendToIdList(ids, element->ensureId(serializer));
    serializer.addAttribute(attribute, ids);
}

template <class Holder, class Other>
void appendAll(DWFContentElement::tElementList& list, const Links<Holder, Other>& elements) {
    for (Other* element : elements) list.push_back(element);
}

}  // namespace

DWFContentElement::DWFContentElement(const DWFString& id, DWFContent* content) {
    DWFPropertySet::setId(id);
    setContent(content);
}

// `visit` must use the forms of DWFPropertySet, or each element would begin a walk of its own.
template <class Visit>
auto DWFContentElement::walkInheritance(Visit&& visit) {
    std::unordered_set<const DWFContentElement*> visited;
    return walkBreadthFirst(tElementList{this}, visited, [&](DWFContentElement& element, tElementList& queue) {
        auto* const found = visit(element);
        if (!found) element._getInheritedElements(queue);
        return found;
    });
}

DWFProperty* DWFContentElement::findProperty(const DWFString& name, const DWFString& category, bool searchClosed) {
    PropertySearch search;
    return walkInheritance(
        [&](DWFContentElement& element) { return element.searchProperty(name, category, searchClosed, search); });
}

DWFPropertySet* DWFContentElement::findInheritedPropertySet(const DWFString& identifier, IDKind kind) {
    Visited entered;
    return walkInheritance(
        [&](DWFContentElement& element) { return element.searchPropertySet(identifier, kind, entered); });
}

IteratorPtr<DWFProperty*> DWFContentElement::inheritedProperties(const DWFString* category, bool searchClosed) {
    PropertyCollection found;
    walkInheritance([&](DWFContentElement& element) -> DWFProperty* {
        element.collectProperties(found, category, searchClosed);
        return nullptr;
    });
    return found.iterator();
}

IteratorPtr<DWFProperty*> DWFContentElement::getAllProperties(const DWFString& category, bool searchClosed) {
    return inheritedProperties(&category, searchClosed);
}

IteratorPtr<DWFProperty*> DWFContentElement::getAllProperties(bool searchClosed) {
    return inheritedProperties(nullptr, searchClosed);
}

IteratorPtr<DWFPropertySet*> DWFContentElement::getAllPropertySets(bool searchClosed) {
    SetCollection found;
    walkInheritance([&](DWFContentElement& element) -> DWFPropertySet* {
        element.collectPropertySets(found, searchClosed);
        return nullptr;
    });
    return found.iterator();
}

IteratorPtr<DWFProperty*> DWFContentElement::getPropertiesBySchemaID(const DWFString& schemaID) {
    DWFPropertySet* const set = findInheritedPropertySet(schemaID, eSchemaID);
    return set ? set->getAllProperties(false) : nullptr;
}

IteratorPtr<DWFProperty*> DWFContentElement::getPropertiesBySetID(const DWFString& setID) {
    DWFPropertySet* const set = findInheritedPropertySet(setID, eSetID);
    return set ? set->getAllProperties(false) : nullptr;
}

DWFProperty* DWFContentElement::findPropertyBySchemaID(const DWFString& schemaID, const DWFString& name,
                                                       const DWFString& category) {
    return findPropertyInSet(schemaID, name, category, eSchemaID);
}

DWFProperty* DWFContentElement::findPropertyBySetID(const DWFString& setID, const DWFString& name,
                                                    const DWFString& category) {
    return findPropertyInSet(setID, name, category, eSetID);
}

void DWFContentElement::serializeProperties(DWFXMLSerializer& xml, unsigned flags) {
    if (!(flags & DWFXMLSerializable::eContent)) return;
    if (flags & DWFXMLSerializable::eElementOpen) return DWFPropertySet::serializeProperties(xml, flags);

    xml.startElement(elementName(), serializer().namespaceXML(flags));
    serializeXML(xml, flags);
    DWFPropertySet::serializeProperties(xml, flags | DWFXMLSerializable::eElementOpen);
    writeNestedElements(xml, flags);
    xml.endElement();
}

void DWFClass::parseAttributeList(const char** attributes, tUnresolvedList& unresolved) {
    readReferences(*this, attributes, unresolved, {Attribute::classRefs});
}

void DWFClass::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    DWFContentElement::serializeXML(serializer, flags);
    writeIds(serializer, Attribute::classRefs, m_baseClasses);
}

void DWFClass::_getInheritedElements(tElementList& elements) const { appendAll(elements, m_baseClasses); }

void DWFFeature::parseAttributeList(const char** attributes, tUnresolvedList& unresolved) {
    readReferences(*this, attributes, unresolved, {Attribute::classRefs});
}

void DWFFeature::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    DWFRenderable::serializeXML(serializer, flags);
    writeIds(serializer, Attribute::classRefs, m_classes);
}

void DWFFeature::_getInheritedElements(tElementList& elements) const { appendAll(elements, m_classes); }

void DWFEntity::parseAttributeList(const char** attributes, tUnresolvedList& unresolved) {
    readReferences(*this, attributes, unresolved,
                   {Attribute::entityRefs, Attribute::classRefs, Attribute::featureRefs});
}

void DWFEntity::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    DWFContentElement::serializeXML(serializer, flags);
    writeIds(serializer, Attribute::entityRefs, m_children);
    writeIds(serializer, Attribute::classRefs, m_classes);
    writeIds(serializer, Attribute::featureRefs, m_features);
}

void DWFEntity::_getInheritedElements(tElementList& elements) const { appendAll(elements, m_classes); }

DWFObject::DWFObject(const DWFString& id, DWFEntity* entity, DWFContent* content) : DWFRenderable(id, content) {
    if (id.empty()) throw DWFInvalidArgumentException(u"An new object ID was not provided");
    if (!entity) throw DWFInvalidArgumentException(u"Objects cannot be created without a valid entity");
    m_entity.add(entity->m_objects);
}

bool DWFObject::isWithin(const DWFObject& tree) const {
    if (tree.m_children.empty()) return this == &tree;  // spares the walk while a deep tree is built
    const DWFObject* object = this;
    while (object && object != &tree) object = object->parent();
    return object != nullptr;
}

void DWFObject::addChildObject(DWFObject* child) {
    if (child->parent() == this || isWithin(*child)) return;
    child->m_parent.clear();
    m_children.add(child->m_parent);
}

void DWFObject::parseAttributeList(const char** attributes, tUnresolvedList& unresolved) {
    readReferences(*this, attributes, unresolved, {Attribute::entityRef, Attribute::featureRefs});
}

void DWFObject::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    DWFRenderable::serializeXML(serializer, flags);
    if (!entity()) throw DWFNullPointerException(u"The entity reference in object should not be NULL");
    serializer.addAttribute(Attribute::entityRef, entity()->ensureId(serializer));
    writeIds(serializer, Attribute::featureRefs, m_features);
}

void DWFObject::writeNestedElements(DWFXMLSerializer& serializer, unsigned flags) {
    for (DWFObject* child : m_children) child->serializeProperties(serializer, flags);
}

void DWFObject::_getInheritedElements(tElementList& elements) const { appendAll(elements, m_entity); }

void DWFGroup::parseAttributeList(const char** attributes, tUnresolvedList& unresolved) {
    readReferences(*this, attributes, unresolved, {Attribute::contentElementRefs});
}

void DWFGroup::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    DWFContentElement::serializeXML(serializer, flags);
    writeIds(serializer, Attribute::contentElementRefs, m_members);
}

}  // namespace DWFPackaging
