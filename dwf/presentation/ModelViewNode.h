#pragma once

// A node that says how a 3D model is to be shown when the node is chosen. It keeps every change that is recorded
// through its scene, each under its own instance: one for the whole scene closes the open instance, and the next one
// for an instance opens that again. Without a current instance, such a change is a DWFIllegalStateException. Not
// thread-safe.

#include "dwf/package/content/NamespaceTable.h"
#include "dwf/presentation/ModelScene.h"
#include "dwf/presentation/Nodes.h"

namespace DWFPackaging {

class DWFContentPresentationModelViewNode : public DWFContentPresentationReferenceNode, public DWFModelScene {
public:
    using DWFContentPresentationReferenceNode::DWFContentPresentationReferenceNode;

    virtual int32_t getResetFlags() const { return m_resetFlags; }
    virtual void setResetFlags(int32_t flags) { m_resetFlags = flags; }

    // Empty when there is none.
    const DWFString& currentInstanceID() const;

    // Replays the changes into `target`, between its open() and close(). Handlers that its `notify` receives stay ours.
    virtual void getModelSceneChanges(DWFModelScene& target);
    // Appends copies of the source's changes, and adds its reset flags. The source may be this node.
    virtual void insertSceneChanges(const DWFContentPresentationModelViewNode& source);

    // A handler that is no scene change is a DWFTypeMismatchException.
    void notify(BBaseOpcodeHandler* handler, void* data) override;
    void close() override;

    // For the user attributes of the changes. The prefix is without its colon.
    const DWFXMLNamespace& addNamespace(const DWFString& prefix, const DWFString& xmlns) override;

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    // Writes the whole node, also when it is called on the scene. The URIs of property references are left out.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    void file(DWFModelSceneChangeHandler& change);
    void _preProcessHandler(const DWFModelSceneChangeHandler& change);

    NamespaceTable m_namespaces;
    int32_t m_resetFlags = 0;
    const _W3DInstance* m_currentInstance = nullptr;  // in the list; stays while a scene-wide change has closed it
};

}  // namespace DWFPackaging
