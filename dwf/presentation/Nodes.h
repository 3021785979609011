#pragma once

// The tree that a view shows. The resources, sections, content elements and property references that a node points at
// are only observed: when one dies the node forgets the object, and keeps the text that it has made of it so far.
// Not thread-safe.

#include <map>
#include <memory>

#include "dwf/presentation/ContentPresentation.h"

namespace DWFPackaging {

class DWFContentElement;
class DWFResource;
class DWFSection;

// A URI, given as text or as the resource that it is to name.
class ResourceLink {
public:
    ResourceLink();
    ~ResourceLink();

    void setResource(DWFResource* resource);
    void setResource(DWFResource* resource, DWFSection* section);

    // An empty `uri` is first made from the resource, and stays. That names a section, and gives a resource an object
    // id, where they have none.
    void write(DWFXMLSerializer& serializer, const char* attribute);

    DWFString uri;

private:
    struct Target;

    Target& target();
    DWFString _buildResourceURI(DWFXMLSerializer& serializer) const;

    std::unique_ptr<Target> m_target;  // few nodes have one
};

class DWFContentPresentationNode
    : public DWFContentPresentationNodeContainer,
      public ContainedItem<DWFContentPresentationNodeContainer, DWFContentPresentationNode> {
public:
    explicit DWFContentPresentationNode(DWFString label = {}, DWFString id = {})
        : ContainedItem(std::move(id)), m_label(std::move(label)) {}
    ~DWFContentPresentationNode() override { _notifyDelete(); }

    // An empty id is a DWFInvalidArgumentException.
    virtual void setID(const DWFString& id);
    virtual const DWFString& getLabel() const { return m_label; }
    virtual void setLabel(const DWFString& label) { m_label = label; }
    virtual bool getExclusivity() const { return m_exclusivity; }
    virtual void setExclusivity(bool exclusivity) { m_exclusivity = exclusivity; }
    virtual bool getHidden() const { return m_hidden; }
    virtual void setHidden(bool hidden) { m_hidden = hidden; }

    // The URI of an icon goes before its resource. The forms without a section keep the one that was set.
    virtual void setDefaultIconResource(DWFResource* resource) { m_defaultIcon.setResource(resource); }
    virtual void setDefaultIconResource(DWFResource* resource, DWFSection* section);
    virtual void setDefaultIconURI(const DWFString& uri) { m_defaultIcon.uri = uri; }
    virtual const DWFString& getDefaultIconURI() const { return m_defaultIcon.uri; }
    virtual void setActiveIconResource(DWFResource* resource) { m_activeIcon.setResource(resource); }
    virtual void setActiveIconResource(DWFResource* resource, DWFSection* section);
    virtual void setActiveIconURI(const DWFString& uri) { m_activeIcon.uri = uri; }
    virtual const DWFString& getActiveIconURI() const { return m_activeIcon.uri; }
    virtual void setExpandedIconResource(DWFResource* resource) { m_expandedIcon.setResource(resource); }
    virtual void setExpandedIconResource(DWFResource* resource, DWFSection* section);
    virtual void setExpandedIconURI(const DWFString& uri) { m_expandedIcon.uri = uri; }
    virtual const DWFString& getExpandedIconURI() const { return m_expandedIcon.uri; }

    virtual void addChild(DWFContentPresentationNode* child) { addNode(child); }
    virtual IteratorPtr<DWFContentPresentationNode*> getChildren() const { return getNodes(); }
    virtual void removeChild(DWFContentPresentationNode* child, bool deleteChild = true) {
        removeNode(child, deleteChild);
    }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    DWFString m_label;
    bool m_exclusivity = false;
    bool m_hidden = false;
    ResourceLink m_defaultIcon;
    ResourceLink m_activeIcon;
    ResourceLink m_expandedIcon;
};

// A node that stands for a content element, a resource or any URI, and may give properties URIs of their own.
class DWFContentPresentationReferenceNode : public DWFContentPresentationNode {
public:
    explicit DWFContentPresentationReferenceNode(DWFString label = {}, DWFString id = {});
    ~DWFContentPresentationReferenceNode() override;

    // Copies its id. Null clears both.
    virtual void setContentElement(DWFContentElement* element);
    virtual const DWFString& getContentElementID() const { return m_elementID; }

    // The URI and the resource replace each other.
    virtual void setResourceURI(const DWFString& uri);
    virtual void setResource(DWFResource* resource);
    virtual void setResource(DWFResource* resource, DWFSection* section);
    virtual const DWFString& getResourceURI() const { return m_resource.uri; }

    // An empty URI is a DWFInvalidArgumentException.
    virtual void setPropertyReferenceURI(const DWFString& referenceID, const DWFString& uri);
    virtual void setPropertyReferenceURI(DWFPropertyReference* reference, const DWFString& uri);
    // What was set for the object, else for its id, else an empty text.
    virtual const DWFString& getPropertyReferenceURI(DWFPropertyReference* reference);

    virtual const DWFString& getURI() const { return m_uri; }
    virtual void setURI(const DWFString& uri) { m_uri = uri; }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    // Under eSerializeDescriptor alone, tells the resource that holds the presentation which content it refers to.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    void _serializeAttributes(DWFXMLSerializer& serializer);
    void writePropertyReferenceURIs(DWFXMLSerializer& serializer);
    DWFResource* _getOwningResource() const;

    DWFHeldPtr<DWFContentElement> m_element;
    DWFString m_elementID;
    ResourceLink m_resource;
    DWFString m_uri;
    DWFHeldList<DWFPropertyReference, DWFString> m_urisByReference;
    std::map<DWFString, DWFString> m_urisByID;
};

}  // namespace DWFPackaging
