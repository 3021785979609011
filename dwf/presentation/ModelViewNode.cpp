#include "dwf/presentation/ModelViewNode.h"

#include "dwf/presentation/SceneChanges.h"
#include "dwfcore/Attributes.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

using ModelViewNode = DWFContentPresentationModelViewNode;

// Makes the call that recorded `change`. False for a class that it does not know.
bool replay(const DWFModelScene::_W3DXMLPseudoHandler* change, DWFModelScene& target) {
    if (const auto* const camera = dynamic_cast<const DWFModelScene::_W3DCamera*>(change)) {
        target.setCamera(*camera, camera->smoothTransition);
    } else if (const auto* const instance = dynamic_cast<const DWFModelScene::_W3DInstance*>(change)) {
        if (instance->opens()) target.setCurrentInstanceID(instance->id());
    } else if (const auto* const lock = dynamic_cast<const DWFModelScene::_W3DAttributeLock*>(change)) {
        lock->locks ? target.lockAttribute(lock->code) : target.unlockAttribute(lock->code);
    } else if (const auto* const set = dynamic_cast<const DWFModelScene::_W3DInstanceOptions*>(change)) {
        const auto& [visible, transparent, variation] = set->options;
        if (visible) target.setVisibility(*visible);
        if (transparent) target.setTransparency(*transparent);
        if (variation >= 0) target.setGeometricVariationIndex(variation);
    } else if (const auto* const display = dynamic_cast<const DWFModelScene::_W3DDisplayMode*>(change)) {
        target.setDisplayMode(display->mode);
    } else {
        return false;
    }
    return true;
}

}  // namespace

void ModelViewNode::notify(BBaseOpcodeHandler* handler, void*) {
    auto* const change = dynamic_cast<DWFModelSceneChangeHandler*>(handler);
    if (!change) throw DWFTypeMismatchException(u"Bad handler observed - this handler cannot modify the scene.");
    file(*change);
}

void ModelViewNode::file(DWFModelSceneChangeHandler& change) {
    _preProcessHandler(change);
    keep(change);
    if (const auto* const instance = dynamic_cast<_W3DInstance*>(changes().back().get()))
        m_currentInstance = instance->opens() ? instance : nullptr;
}

// Records what must stand before `change`, so that instances neither nest nor are closed twice.
void ModelViewNode::_preProcessHandler(const DWFModelSceneChangeHandler& change) {
    const auto* const instance = dynamic_cast<const _W3DInstance*>(&change);
    const bool needsOpenInstance = instance ? !instance->opens() : change.isInstanceScoped();
    const _W3DInstance* const current = m_currentInstance;
    if (!needsOpenInstance) {
        closeInstance();
        m_currentInstance = current;
    } else if (!isInstanceOpen()) {
        if (!current) throw DWFIllegalStateException(u"There is no currently instance to receive this change");
        openInstance(*current);
    }
}

const DWFString& ModelViewNode::currentInstanceID() const {
    return m_currentInstance ? m_currentInstance->id() : DWFString::Empty();
}

void ModelViewNode::close() {
    DWFModelScene::close();
    m_currentInstance = nullptr;
}

// Both of these go by index up to the size at the start, because source and target may be one list.
void ModelViewNode::insertSceneChanges(const ModelViewNode& source) {
    const size_t count = source.changes().size();
    m_resetFlags |= source.getResetFlags();
    closeInstance();
    for (size_t i = 0; i < count; ++i) file(*source.changes()[i]);
}

void ModelViewNode::getModelSceneChanges(DWFModelScene& target) {
    const size_t count = changes().size();
    target.open();
    for (size_t i = 0; i < count; ++i) {
        auto* const handler = dynamic_cast<BBaseOpcodeHandler*>(changes()[i].get());
        if (!handler) throw DWFTypeMismatchException(u"An unknown handler class made it's way onto the change stack.");
        const auto* const pseudo = dynamic_cast<_W3DXMLPseudoHandler*>(handler);
        if (!pseudo)
            target.notify(handler, nullptr);
        else if (!replay(pseudo, target))
            throw DWFTypeMismatchException(
                u"An unknown specialized handler class made it's way onto the change stack.");
    }
    target.close();
}

const DWFXMLNamespace& ModelViewNode::addNamespace(const DWFString& prefix, const DWFString& xmlns) {
    return m_namespaces.add(prefix, xmlns);
}

void ModelViewNode::parseAttributeList(const char** list) {
    DWFContentPresentationReferenceNode::parseAttributeList(list);
    const Attributes attributes(list);
    if (int32_t flags = 0; attributes.read(Attribute::resetFlags, flags)) setResetFlags(flags);
    attributes.forEach([&](std::string_view name, std::string_view xmlns) {
        constexpr std::string_view kDeclaration = Prefix::xmlns;
        if (!name.starts_with(kDeclaration) || xmlns.empty()) return;
        try {
            addNamespace(DWFString(name.substr(kDeclaration.size())), DWFString(xmlns));
        } catch (const DWFInvalidArgumentException&) {
            // A reserved prefix, or none: the view is of use without it.
        } catch (const DWFUnexpectedException&) {
            // Declared before.
        }
    });
}

void ModelViewNode::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (!(flags & eSerializeDocument)) return DWFContentPresentationReferenceNode::serializeXML(serializer, flags);
    const bool opens = !(flags & eSerializeElementStarted);
    if (opens) serializer.startElement(Element::ModelViewNode);
    m_namespaces.declare(serializer);
    if (m_resetFlags != 0) serializer.addAttribute(Attribute::resetFlags, m_resetFlags);
    DWFContentPresentationReferenceNode::serializeXML(serializer, flags | eSerializeElementStarted);
    DWFModelScene::serializeXML(serializer, flags);
    if (opens) serializer.endElement();
}

}  // namespace DWFPackaging
