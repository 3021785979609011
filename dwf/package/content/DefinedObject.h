#pragma once

// The objects of an object definition and their occurrences in the graphics. Neither owns the objects that it points
// at, and each forgets one that is deleted. Not thread-safe.

#include <cstdint>
#include <map>
#include <vector>

#include "dwf/package/utility/PropertyContainer.h"

namespace DWFPackaging {

class DWFDefinedObjectInstance;

class DWFDefinedObject : public DWFXMLBuildable, public DWFXMLSerializable, public DWFPropertyContainer {
public:
    explicit DWFDefinedObject(DWFString id = {}) : DWFPropertyContainer(std::move(id)) {}
    ~DWFDefinedObject() override;

    // The id of a property set of the object definition. Null is ignored.
    void addPropertyRef(const char* id);
    IteratorPtr<DWFString> getPropertyRefs() const { return snapshotOf(m_propertyRefs); }

    // A new instance, which is found by these graphics nodes from now on. Here and in getInstance(), empty nodes are a
    // DWFInvalidArgumentException.
    std::unique_ptr<DWFDefinedObjectInstance> instance(const DWFString& nodes);
    // Null when there is none.
    DWFDefinedObjectInstance* getInstance(const DWFString& nodes) const;
    // Forgets it, without deleting it.
    void removeInstance(const DWFString& nodes);

    // To be written among the "children", in the order of the keys. Null is ignored.
    void addChild(DWFDefinedObject* child, unsigned key);

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    // The last attribute, which lists `childIDs` and then the added children, and all that is inside the element.
    void writeChildrenAndProperties(DWFXMLSerializer& serializer, unsigned flags,
                                    const std::vector<DWFString>& childIDs);

private:
    std::vector<DWFString> m_propertyRefs;
    std::map<DWFString, DWFHeldPtr<DWFDefinedObjectInstance>> m_instances;
    std::multimap<unsigned, DWFHeldPtr<DWFDefinedObject>> m_children;
};

class DWFDefinedObjectInstance : public DWFDefinedObject {
public:
    // For reading.
    explicit DWFDefinedObjectInstance(uint32_t sequence = 0) : m_sequence(sequence) {}
    DWFDefinedObjectInstance(DWFDefinedObject& object, DWFString nodes);

    // Its place among the instances that were read, from 1; else 0.
    uint32_t getSequence() const { return m_sequence; }
    const DWFString& getNodes() const { return m_nodes; }
    const DWFString& getObjectID() const { return m_objectID; }
    IteratorPtr<DWFString> getChildIDs() const { return snapshotOf(m_childIDs); }

    // An instance that is read without an id takes a number that no other instance has been given.
    bool hasNumberAsID() const { return m_numbered; }
    void renumber();

    // What those ids stand for, once DWFObjectDefinition::linkInstances() has run.
    DWFDefinedObject* getObject() const { return m_object.get(); }
    void setObject(DWFDefinedObject* object) { m_object.reset(object); }
    DWFDefinedObjectInstance* getParent() const { return m_parent.get(); }
    void setParent(DWFDefinedObjectInstance* parent) { m_parent.reset(parent); }
    // In the order of their ids.
    IteratorPtr<DWFDefinedObjectInstance*> getResolvedChildren() const;
    // Replaces a child with the same id. Null is ignored.
    void resolveChild(DWFDefinedObjectInstance* child);

    void parseAttributeList(const char** attributes) override;
    using DWFDefinedObject::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    uint32_t m_sequence = 0;
    bool m_numbered = false;
    DWFString m_nodes;
    DWFString m_objectID;
    std::vector<DWFString> m_childIDs;
    DWFHeldPtr<DWFDefinedObject> m_object;
    DWFHeldPtr<DWFDefinedObjectInstance> m_parent;
    std::map<DWFString, DWFHeldPtr<DWFDefinedObjectInstance>> m_resolvedChildren;
};

}  // namespace DWFPackaging
