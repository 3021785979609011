#pragma once

// A list of changes to a 3D model, and the operations that record them. Cameras, cutting planes and the display mode
// concern the whole scene; every other change belongs to the current instance. The classes of the changes are in
// SceneChanges.h. Not thread-safe.
//
//     scene.setCurrentInstanceID(u"door");
//     TK_Color& color = scene.getColorHandler();
//     color.SetGeometry(w3d::Color_Faces);
//     color.SetChannelColor(TK_Color::Diffuse, 1, 0, 0);
//     color.NotifyObserver(nullptr);

#include <memory>
#include <vector>

#include "dwf/package/XMLSerializable.h"
#include "dwf/publisher/HandlerBuilders.h"
#include "dwf/w3dtk/attributes/camera.h"
#include "dwf/w3dtk/opcode_handler.h"
#include "dwfcore/Iterator.h"

namespace DWFPackaging {

class DWFInstance;

// What every change is beside a handler of the 3D stream.
class DWFModelSceneChangeHandler : public DWFXMLSerializable {
public:
    struct UserAttribute {
        DWFString name;
        DWFString value;
        DWFString prefix;  // with its colon
    };

    DWFModelSceneChangeHandler& operator=(const DWFModelSceneChangeHandler&) = delete;

    // The same change without an observer and without user attributes. Null when memory runs out.
    virtual std::unique_ptr<DWFModelSceneChangeHandler> copy() const = 0;
    virtual bool isInstanceScoped() const = 0;

    // An empty text is a DWFInvalidArgumentException. Of several with one prefix and name, the first is written.
    virtual void addUserAttribute(const DWFString& name, const DWFString& value, const DWFString& prefix);
    virtual IteratorPtr<UserAttribute> getUserAttributes() const { return snapshotOf(m_userAttributes); }

    // Here: the user attributes.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    DWFModelSceneChangeHandler() = default;
    DWFModelSceneChangeHandler(const DWFModelSceneChangeHandler&) : DWFModelSceneChangeHandler() {}

private:
    friend class DWFModelScene;

    std::vector<UserAttribute> m_userAttributes;
    bool m_kept = false;  // by some scene, which owns it
};

// Every change arrives in `notify`, where a derived class passes those that it wants to `keep`.
class DWFModelScene : public DWFAttributeHandlerBuilder,
                      public DWFGeometryHandlerBuilder,
                      public DWFFeatureHandlerBuilder,
                      public BaseOpcodeHandlerObserver,
                      public DWFXMLSerializable {
public:
    enum AttributeCode : uint32_t {
        eColor = 2,
        eCuttingPlane = 4,
        eModellingMatrix = 8,
        eTextureMatrix = 16,
        eVisibility = 32,
    };
    enum DisplayMode : uint32_t { eShaded = 1, eEdges = 2, eShadedWithEdges = 3 };

    class _W3DXMLPseudoHandler;
    class _W3DAttributeLock;
    class _W3DCamera;
    class _W3DColor;
    class _W3DCuttingPlanes;
    class _W3DDisplayMode;
    class _W3DInstance;
    class _W3DInstanceOptions;
    class _W3DTransform;
    class _W3DVisibility;

    // Each gives a new handler. It is the caller's until `NotifyObserver` has returned, so also if that throws.
    TK_Color& getColorHandler() override;
    TK_Cutting_Plane& getCuttingPlaneHandler() override;
    TK_Matrix& getModellingMatrixHandler() override;
    TK_Matrix& getTextureMatrixHandler() override;
    TK_Visibility& getVisibilityHandler() override;

    virtual void setCurrentInstance(const DWFInstance& instance);
    // An empty id does what close() does.
    virtual void setCurrentInstanceID(const DWFString& id);

    virtual void setCamera(const W3DCamera& camera, bool smoothTransition);
    virtual void setDisplayMode(uint32_t mode);

    virtual void setGeometricVariationIndex(int32_t index);
    virtual void setVisibility(bool visible);
    virtual void setTransparency(bool transparent);
    virtual void lockAttribute(uint32_t code);
    virtual void unlockAttribute(uint32_t code);

    // Runs before another scene is replayed into this one.
    virtual void open() {}
    // Afterwards there is no current instance.
    virtual void close();

    // Writes "ModelScene", whole also while an instance is open.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    // Appends the change and takes it over. Of one that a scene has kept before, it appends a copy.
    // After a DWFMemoryException the change is still the caller's.
    void keep(DWFModelSceneChangeHandler& change);
    const std::vector<std::unique_ptr<DWFModelSceneChangeHandler>>& changes() const { return m_changes; }

    // Whether the last instance change opened one.
    bool isInstanceOpen() const { return m_instanceOpen; }
    void openInstance(const _W3DInstance& instance, std::source_location caller = std::source_location::current());
    void closeInstance(std::source_location caller = std::source_location::current());

private:
    template <class Change>
    Change& handOut(const Change& model, std::source_location caller = std::source_location::current());
    template <class Change>
    void record(const Change& model, std::source_location caller = std::source_location::current());

    std::vector<std::unique_ptr<DWFModelSceneChangeHandler>> m_changes;
    bool m_instanceOpen = false;
};

}  // namespace DWFPackaging
