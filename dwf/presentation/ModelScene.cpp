/*
 * Records changes to a model as a list of handler objects and writes that list as XML. A change
 * starts as a copy made by handOut() with this scene as its observer; the caller, or record() for
 * a change that is complete at once, then notifies, and a derived class passes what it wants to
 * keep(). The order of m_changes matters, because an opening instance change holds for those after
 * it until a closing one.
 */
#include "dwf/presentation/ModelScene.h"

#include <set>

#include "dwf/package/content/Instance.h"
#include "dwf/presentation/SceneChanges.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

constexpr const char16_t* kNoHandler = u"Failed to allocate handler";

}  // namespace

void DWFModelSceneChangeHandler::addUserAttribute(const DWFString& name, const DWFString& value,
                                                  const DWFString& prefix) {
    if (name.empty() || value.empty() || prefix.empty())
        throw DWFInvalidArgumentException(u"The namespace, attribute and value must all be non null strings");
    m_userAttributes.push_back({name, value, prefix});
}

void DWFModelSceneChangeHandler::serializeXML(DWFXMLSerializer& serializer, unsigned) {
    if (m_userAttributes.empty()) return;
    serializer.startElement(Element::UserAttributes);
    std::set<DWFString> written;  // an attribute that stands twice would make the document unreadable
    // Prefix and name count together, so a:x and b:x are both written while a second a:x is passed
    // over.
    for (const auto& [name, value, prefix] : m_userAttributes)
        if (written.insert(prefix + name).second) serializer.addAttribute(name, value, prefix);
    serializer.endElement();
}

template <class Change>
Change& DWFModelScene::handOut(const Change& model, std::source_location caller) {
    Change* const change = allocating(
        kNoHandler, [&] { return new Change(model); }, caller);
    change->SetObserver(this);
    return *change;
}

template <class Change>
void DWFModelScene::record(const Change& model, std::source_location caller) {
    // keep() sets m_kept when a scene takes the change. One that was not taken, also because the
    // notification threw, is deleted here.
    const auto unlessKept = [](Change* change) {
        if (!change->m_kept) delete change;
    };
    const std::unique_ptr<Change, decltype(unlessKept)> change(&handOut(model, caller));
    change->NotifyObserver(nullptr);
}

void DWFModelScene::keep(DWFModelSceneChangeHandler& change) {
    std::unique_ptr<DWFModelSceneChangeHandler> copy = change.m_kept ? change.copy() : nullptr;
    if (change.m_kept && !copy) throw DWFMemoryException(kNoHandler);
    // The slot is made before the change is taken over: growing the list can fail, the reset and
    // the flag after it cannot.
    allocating(kNoHandler, [&] { m_changes.emplace_back(); });
    m_changes.back().reset(copy ? copy.release() : &change);
    m_changes.back()->m_kept = true;
    if (const auto* const instance = dynamic_cast<_W3DInstance*>(&change)) m_instanceOpen = instance->opens();
}

TK_Color& DWFModelScene::getColorHandler() { return handOut(_W3DColor()); }
TK_Cutting_Plane& DWFModelScene::getCuttingPlaneHandler() { return handOut(_W3DCuttingPlanes()); }
TK_Matrix& DWFModelScene::getModellingMatrixHandler() { return handOut(_W3DTransform(TKE_Modelling_Matrix)); }
TK_Matrix& DWFModelScene::getTextureMatrixHandler() { return handOut(_W3DTransform(TKE_Texture_Matrix)); }
TK_Visibility& DWFModelScene::getVisibilityHandler() { return handOut(_W3DVisibility()); }

// Instances do not nest: going from a to b notifies an open a, a close and an open b. The flag is
// set even when the derived class keeps none of these.
void DWFModelScene::openInstance(const _W3DInstance& instance, std::source_location caller) {
    closeInstance(caller);
    record(instance, caller);
    m_instanceOpen = true;
}

void DWFModelScene::closeInstance(std::source_location caller) {
    if (m_instanceOpen) record(_W3DInstance(), caller);
    m_instanceOpen = false;
}

void DWFModelScene::setCurrentInstance(const DWFInstance& instance) { setCurrentInstanceID(instance.id()); }

void DWFModelScene::setCurrentInstanceID(const DWFString& id) {
    if (id.empty()) return close();
    openInstance(allocating(kNoHandler, [&] { return _W3DInstance(id); }));
}

void DWFModelScene::close() { closeInstance(); }

void DWFModelScene::setCamera(const W3DCamera& camera, bool smoothTransition) {
    record(_W3DCamera(camera, smoothTransition));
}

void DWFModelScene::setDisplayMode(uint32_t mode) { record(_W3DDisplayMode(mode)); }
// The options not named here stay at their defaults, so each call records a single setting.
void DWFModelScene::setGeometricVariationIndex(int32_t index) { record(_W3DInstanceOptions({.variation = index})); }
void DWFModelScene::setVisibility(bool visible) { record(_W3DInstanceOptions({.visible = visible})); }
void DWFModelScene::setTransparency(bool transparent) { record(_W3DInstanceOptions({.transparent = transparent})); }
void DWFModelScene::lockAttribute(uint32_t code) { record(_W3DAttributeLock(true, code)); }
void DWFModelScene::unlockAttribute(uint32_t code) { record(_W3DAttributeLock(false, code)); }

void DWFModelScene::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    serializer.startElement(Element::ModelScene);
    bool insideInstance = false;
    for (const auto& change : m_changes) {
        change->serializeXML(serializer, flags);
        // Judged by the list, not by m_instanceOpen, as a derived class need not keep all that was
        // notified. After an open a and a color, the element of a is still open and is ended
        // below; a closing change would already have ended it.
        if (const auto* const instance = dynamic_cast<_W3DInstance*>(change.get())) insideInstance = instance->opens();
    }
    if (insideInstance) serializer.endElement();
    serializer.endElement();
}

}  // namespace DWFPackaging
