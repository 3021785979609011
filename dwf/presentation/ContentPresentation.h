#pragma once

// How a viewer is to present the content of a package. A presentation is a list of views; a view is one panel, with
// the properties that it shows and a tree of nodes (see Nodes.h). A setter that throws leaves its object unchanged.
// Each class writes its element only under eSerializeDocument. Not thread-safe.

#include "dwf/presentation/Containers.h"

namespace DWFPackaging {

// Names one property of content elements, optionally inside the set with a given set id or schema id.
class DWFPropertyReference : public ContainedItem<DWFPropertyReferenceContainer, DWFPropertyReference> {
public:
    explicit DWFPropertyReference(DWFString id = {}) : ContainedItem(std::move(id)) {}
    ~DWFPropertyReference() override { _notifyDelete(); }

    virtual void setID(const DWFString& id) { m_id = id; }
    // Each replaces the whole reference. An empty name, set id or schema id is a DWFInvalidArgumentException.
    virtual void setReference(const DWFString& name, const DWFString& category = {}, const DWFString& label = {});
    virtual void setReferenceWithSetID(const DWFString& setID, const DWFString& name, const DWFString& category = {},
                                       const DWFString& label = {});
    virtual void setReferenceWithSchemaID(const DWFString& schemaID, const DWFString& name,
                                          const DWFString& category = {}, const DWFString& label = {});

    virtual const DWFString& getName() const { return m_target.name; }
    virtual const DWFString& getCategory() const { return m_target.category; }
    virtual const DWFString& getPropertySetID() const { return m_target.setID; }
    virtual const DWFString& getPropertySchemaID() const { return m_target.schemaID; }
    virtual const DWFString& getLabel() const { return m_target.label; }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    // A reference without a name is left out, because it could not be read.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    struct Target {
        DWFString setID, schemaID, name, category, label;
    };

    void setTarget(Target target, std::source_location caller = std::source_location::current());

    Target m_target;
};

class DWFContentPresentationView
    : public DWFPropertyReferenceContainer,
      public DWFContentPresentationNodeContainer,
      public ContainedItem<DWFContentPresentationViewContainer, DWFContentPresentationView> {
public:
    explicit DWFContentPresentationView(DWFString label = {}, DWFString id = {})
        : ContainedItem(std::move(id)), m_label(std::move(label)) {}
    ~DWFContentPresentationView() override { _notifyDelete(); }

    // Here and below, an empty id is a DWFInvalidArgumentException.
    virtual void setID(const DWFString& id);
    virtual const DWFString& getLabel() const { return m_label; }
    virtual void setLabel(const DWFString& label) { m_label = label; }

    // Where the view's references are looked for. Each clears the other id, and returns the flag.
    virtual bool setPropertySetID(const DWFString& id, bool useDefaultPropertyIfMissing);
    virtual bool setPropertySchemaID(const DWFString& id, bool useDefaultPropertyIfMissing);
    virtual const DWFString& getPropertySetID() const { return m_setID; }
    virtual const DWFString& getPropertySchemaID() const { return m_schemaID; }
    virtual bool getUseDefaultPropertyIfMissing() const { return m_useDefault; }

    virtual bool getHidden() const { return m_hidden; }
    virtual void setHidden(bool hidden) { m_hidden = hidden; }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    DWFString m_label;
    DWFString m_setID;
    DWFString m_schemaID;
    bool m_useDefault = false;
    bool m_hidden = false;
};

class DWFContentPresentation : public DWFContentPresentationViewContainer,
                               public ContainedItem<DWFContentPresentationContainer, DWFContentPresentation> {
public:
    explicit DWFContentPresentation(DWFString label = {}, DWFString id = {})
        : ContainedItem(std::move(id)), m_label(std::move(label)) {}
    ~DWFContentPresentation() override { _notifyDelete(); }

    // An empty id is a DWFInvalidArgumentException.
    virtual void setID(const DWFString& id);
    virtual const DWFString& getLabel() const { return m_label; }
    virtual void setLabel(const DWFString& label) { m_label = label; }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    DWFString m_label;
};

}  // namespace DWFPackaging
