/*
 * Declares the kinds of change, each of which combines its data with the `SceneChange` template,
 * the source of copying and scope. Kinds that exist in the 3D stream also derive from their
 * toolkit handler, such as `TK_Color`, and keep its opcode. The others take `_W3DXMLPseudoHandler`
 * as the template's base, so they fit where a handler is expected but can only be written as XML.
 * They get their data on construction.
 */
#pragma once

// The changes that a model scene records. Each is a handler of the 3D stream that writes itself as XML.

#include <optional>

#include "dwf/presentation/ModelScene.h"
#include "dwf/w3dtk/attributes/color.h"
#include "dwf/w3dtk/attributes/switches.h"
#include "dwf/w3dtk/attributes/viewing.h"
#include "dwf/w3dtk/geometry/primitives.h"

namespace DWFPackaging {

// Fixed for each class at compile time and reported by `isInstanceScoped`. The change that opens
// or closes an instance is itself of scope `eScene`.
enum class ChangeScope { eScene, eInstance };

// `Self` must be the very class that derives from this template, since `copy` casts to it without
// a check.
template <class Self, ChangeScope kScope, class Base = DWFModelSceneChangeHandler>
class SceneChange : public Base {
public:
    // Gives null when memory runs out, so callers have to test the result. Other exceptions pass
    // through.
    std::unique_ptr<DWFModelSceneChangeHandler> copy() const final {
        try {
            // Builds exactly a `Self`. As `copy` is final, a class derived further from `Self`
            // would lose its own part here.
            return std::make_unique<Self>(static_cast<const Self&>(*this));
        } catch (const std::bad_alloc&) {
            return nullptr;
        }
    }
    bool isInstanceScoped() const final { return kScope == ChangeScope::eInstance; }
};

// A change that has no opcode. Read and Write throw DWFUnexpectedException.
class DWFModelScene::_W3DXMLPseudoHandler : public BBaseOpcodeHandler, public DWFModelSceneChangeHandler {
public:
    // All changes built on this class carry the same opcode, so it cannot tell them apart.
    _W3DXMLPseudoHandler() : BBaseOpcodeHandler(TKE_Extended) {}

    TK_Status Read(BStreamFileToolkit& toolkit) override;
    TK_Status Write(BStreamFileToolkit& toolkit) override;
};

class DWFModelScene::_W3DCamera : public W3DCamera,
                                  public SceneChange<_W3DCamera, ChangeScope::eScene, _W3DXMLPseudoHandler> {
public:
    _W3DCamera(const W3DCamera& camera, bool smooth) : W3DCamera(camera), smoothTransition(smooth) {}
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

    // Being const, it rules out assignment, but `copy` still works because it uses the copy
    // constructor.
    const bool smoothTransition;
};

// Opens the element of an instance or, without an id, closes it.
class DWFModelScene::_W3DInstance : public SceneChange<_W3DInstance, ChangeScope::eScene, _W3DXMLPseudoHandler> {
public:
    _W3DInstance() = default;
    explicit _W3DInstance(const DWFString& id) : m_id(std::make_shared<DWFString>(id)) {}
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

    // The reference points into the string that copies of this change share, so it must not
    // outlive the last of them.
    const DWFString& id() const { return m_id ? *m_id : DWFString::Empty(); }
    // Tests the text and not the pointer, so a change made with an empty id closes an instance
    // too.
    bool opens() const { return !id().empty(); }

private:
    std::shared_ptr<const DWFString> m_id;  // a file can have one instance opened again any number of times
};

class DWFModelScene::_W3DInstanceOptions
    : public SceneChange<_W3DInstanceOptions, ChangeScope::eInstance, _W3DXMLPseudoHandler> {
public:
    struct Options {
        // Three states each: unset leaves the setting out of the XML, while true and false are
        // both written.
        std::optional<bool> visible{}, transparent{};
        int32_t variation = -1;  // not set when negative
    };

    explicit _W3DInstanceOptions(Options options) : options(options) {}
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

    const Options options;
};

class DWFModelScene::_W3DAttributeLock
    : public SceneChange<_W3DAttributeLock, ChangeScope::eInstance, _W3DXMLPseudoHandler> {
public:
    _W3DAttributeLock(bool locks, uint32_t code) : locks(locks), code(code) {}
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

    const bool locks;
    // Expected to be in `kAttributeCodes`, which supplies the word for it.
    const uint32_t code;
};

class DWFModelScene::_W3DDisplayMode : public SceneChange<_W3DDisplayMode, ChangeScope::eScene, _W3DXMLPseudoHandler> {
public:
    explicit _W3DDisplayMode(uint32_t mode) : mode(mode) {}
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

    // Kept as given. The fallback for an unknown mode applies only to the XML.
    const uint32_t mode;
};

// `copy` goes through the copy constructor of `TK_Color`, which tidies the masks: a geometry of
// 0x4000 becomes 0x4080 in the copy.
class DWFModelScene::_W3DColor : public TK_Color, public SceneChange<_W3DColor, ChangeScope::eInstance> {
public:
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;
};

class DWFModelScene::_W3DCuttingPlanes : public TK_Cutting_Plane,
                                         public SceneChange<_W3DCuttingPlanes, ChangeScope::eScene> {
public:
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;
};

// The opcode passed to the inherited constructor decides which of the two matrix elements is
// written.
class DWFModelScene::_W3DTransform : public TK_Matrix, public SceneChange<_W3DTransform, ChangeScope::eInstance> {
public:
    using TK_Matrix::TK_Matrix;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;
};

class DWFModelScene::_W3DVisibility : public TK_Visibility, public SceneChange<_W3DVisibility, ChangeScope::eInstance> {
public:
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;
};

}  // namespace DWFPackaging
