#pragma once

// What a content library is made of. An object is one thing in a drawing and realises an entity; entities and features
// belong to classes; groups gather elements of any kind. Each is a property set, and inherits properties: an object
// from its entity, an entity or feature from its classes, a class from its base classes.
//
// Elements belong to their DWFContent, which also makes and cuts the relations between them. Both ends know of a
// relation, in the order in which the relations were made, and it goes with either. Not thread-safe.

#include <vector>

#include "dwf/package/PropertySet.h"

namespace DWFPackaging {

class DWFClass;
class DWFEntity;
class DWFFeature;
class DWFGroup;
class DWFInstance;
class DWFObject;

class DWFContentElement : public DWFPropertySet {
public:
    using tElementList = std::vector<DWFContentElement*>;

    explicit DWFContentElement(const DWFString& id = {}, DWFContent* content = nullptr);

    const Links<DWFContentElement, DWFGroup>& groups() const { return m_groups; }

    // These search the element and then, nearest first and each once, the elements that it inherits from.
    DWFProperty* findProperty(const DWFString& name, const DWFString& category, bool searchClosed) override;
    using DWFPropertySet::findProperty;
    IteratorPtr<DWFProperty*> getAllProperties(const DWFString& category, bool searchClosed) override;
    IteratorPtr<DWFProperty*> getAllProperties(bool searchClosed) override;
    IteratorPtr<DWFPropertySet*> getAllPropertySets(bool searchClosed) override;
    virtual DWFPropertySet* findInheritedPropertySet(const DWFString& identifier, IDKind kind);
    // The properties of the set that findInheritedPropertySet() finds; null when there are none.
    virtual IteratorPtr<DWFProperty*> getPropertiesBySchemaID(const DWFString& schemaID);
    virtual IteratorPtr<DWFProperty*> getPropertiesBySetID(const DWFString& setID);

    // These two do not inherit.
    virtual DWFProperty* findPropertyBySchemaID(const DWFString& schemaID, const DWFString& name,
                                                const DWFString& category = {});
    virtual DWFProperty* findPropertyBySetID(const DWFString& setID, const DWFString& name,
                                             const DWFString& category = {});

    // Writes the whole element, and only under eContent. serializeXML() writes its attributes.
    void serializeProperties(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    // Appends the elements that this one inherits from directly.
    virtual void _getInheritedElements(tElementList&) const {}
    virtual const char* elementName() const { return DWFXML::Element::ContentElement; }
    // What follows the properties inside the element.
    virtual void writeNestedElements(DWFXMLSerializer&, unsigned /*flags*/) {}

private:
    friend DWFContent;

    template <class Visit>
    auto walkInheritance(Visit&& visit);
    IteratorPtr<DWFProperty*> inheritedProperties(const DWFString* category, bool searchClosed);

    Links<DWFContentElement, DWFGroup> m_groups{this};
};

// Below, each class numbers the attributes that parseAttributeList() leaves in the unresolved list. Kind 0 is the
// "refs" of every property set.
inline constexpr uint32_t kPropertySetReferences = 0;

class DWFClass : public DWFContentElement {
public:
    enum Reference : uint32_t { eBaseClasses = 1 };

    using DWFContentElement::DWFContentElement;

    const Links<DWFClass, DWFClass>& baseClasses() const { return m_baseClasses; }

    void parseAttributeList(const char** attributes, tUnresolvedList& unresolved) override;
    using DWFContentElement::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    void _getInheritedElements(tElementList& elements) const override;
    const char* elementName() const override { return DWFXML::Element::Class; }

private:
    friend DWFContent;

    Links<DWFClass, DWFClass> m_baseClasses{this};
    Links<DWFClass, DWFClass> m_derivedClasses{this};
    Links<DWFClass, DWFEntity> m_entities{this};
    Links<DWFClass, DWFFeature> m_features{this};
};

// What an instance can place in the graphics of a section.
class DWFRenderable : public DWFContentElement {
public:
    using DWFContentElement::DWFContentElement;

    // The documents that hold its instances are written anew.
    void setId(const DWFString& id) override;

private:
    friend DWFContent;
    friend DWFInstance;

    Links<DWFRenderable, DWFInstance> m_instances{this};
};

class DWFFeature : public DWFRenderable {
public:
    enum Reference : uint32_t { eClasses = 1 };

    using DWFRenderable::DWFRenderable;

    const Links<DWFFeature, DWFClass>& classes() const { return m_classes; }

    void parseAttributeList(const char** attributes, tUnresolvedList& unresolved) override;
    using DWFRenderable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    void _getInheritedElements(tElementList& elements) const override;
    const char* elementName() const override { return DWFXML::Element::Feature; }

private:
    friend DWFContent;

    Links<DWFFeature, DWFClass> m_classes{this};
    Links<DWFFeature, DWFEntity> m_entities{this};
    Links<DWFFeature, DWFObject> m_objects{this};
};

class DWFEntity : public DWFContentElement {
public:
    enum Reference : uint32_t { eChildEntities = 1, eClasses = 2, eFeatures = 3 };

    using DWFContentElement::DWFContentElement;

    const Links<DWFEntity, DWFEntity>& parentEntities() const { return m_parents; }
    const Links<DWFEntity, DWFEntity>& childEntities() const { return m_children; }
    const Links<DWFEntity, DWFClass>& classes() const { return m_classes; }
    const Links<DWFEntity, DWFFeature>& features() const { return m_features; }

    // An entity may have many parents, and lists a child once. REQUIRES for both: `child` is not null.
    void addChildEntity(DWFEntity* child) { m_children.addOnce(child->m_parents); }
    // False when it is no child.
    bool removeChildEntity(DWFEntity* child) { return m_children.remove(child->m_parents); }
    void removeChildEntities() { m_children.clear(); }

    void parseAttributeList(const char** attributes, tUnresolvedList& unresolved) override;
    using DWFContentElement::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    void _getInheritedElements(tElementList& elements) const override;
    const char* elementName() const override { return DWFXML::Element::Entity; }

private:
    friend DWFContent;
    friend DWFObject;

    Links<DWFEntity, DWFEntity> m_parents{this};
    Links<DWFEntity, DWFEntity> m_children{this};
    Links<DWFEntity, DWFClass> m_classes{this};
    Links<DWFEntity, DWFFeature> m_features{this};
    Links<DWFEntity, DWFObject> m_objects{this};
};

class DWFObject : public DWFRenderable {
public:
    enum Reference : uint32_t { eEntity = 1, eFeatures = 2 };

    // For reading.
    DWFObject() = default;
    // DWFInvalidArgumentException without id or entity.
    DWFObject(const DWFString& id, DWFEntity* entity, DWFContent* content);

    // Null for an object that was read without one, which cannot be written.
    DWFEntity* entity() const { return m_entity.first(); }
    DWFObject* parent() const { return m_parent.first(); }
    const Links<DWFObject, DWFObject>& children() const { return m_children; }
    const Links<DWFObject, DWFFeature>& features() const { return m_features; }

    // Takes the child from its former parent. Does nothing for this object itself or one of its ancestors, so objects
    // always form trees. REQUIRES for both: `child` is not null.
    void addChildObject(DWFObject* child);
    // False when it is no child.
    bool removeChildObject(DWFObject* child) { return m_children.remove(child->m_parent); }
    void removeChildObjects() { m_children.clear(); }

    void parseAttributeList(const char** attributes, tUnresolvedList& unresolved) override;
    using DWFRenderable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    void _getInheritedElements(tElementList& elements) const override;
    const char* elementName() const override { return DWFXML::Element::Object; }
    void writeNestedElements(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    friend DWFContent;

    bool isWithin(const DWFObject& tree) const;

    Links<DWFObject, DWFEntity> m_entity{this};
    Links<DWFObject, DWFObject> m_parent{this};
    Links<DWFObject, DWFObject> m_children{this};
    Links<DWFObject, DWFFeature> m_features{this};
};

class DWFGroup : public DWFContentElement {
public:
    enum Reference : uint32_t { eMembers = 1 };

    using DWFContentElement::DWFContentElement;

    const Links<DWFGroup, DWFContentElement>& members() const { return m_members; }

    void parseAttributeList(const char** attributes, tUnresolvedList& unresolved) override;
    using DWFContentElement::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    const char* elementName() const override { return DWFXML::Element::Group; }

private:
    friend DWFContent;

    Links<DWFGroup, DWFContentElement> m_members{this};
};

}  // namespace DWFPackaging
