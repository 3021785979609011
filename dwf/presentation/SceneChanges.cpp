/*
 * Turns the recorded changes of a model scene into XML, one `serializeXML` for each kind of
 * change. Most kinds start an element, add their own attributes and finish through
 * `endWithUserAttributes`, which lets the shared base class add its part before the element ends.
 * Instances work as a pair instead: one change starts the element and a later one ends it, so the
 * changes have to be serialized in their recorded order. Words and the order of numeric attributes
 * come from the tables in SceneWords.h.
 */
#include "dwf/presentation/SceneChanges.h"

#include "dwf/presentation/SceneWords.h"

namespace DWFPackaging {

using namespace DWFXML;
using namespace DWFXML::Scene;

namespace {

// Empty when the table has none.
std::string_view wordFor(uint32_t value, std::span<const std::pair<uint32_t, std::string_view>> table) {
    for (const auto& [known, word] : table)
        if (known == value) return word;
    return {};
}

// Only `names` has a length, so `numbers` must point to at least that many floats, in the same
// order.
void addNumbers(DWFXMLSerializer& serializer, std::span<const char* const> names, const float* numbers) {
    for (size_t i = 0; i < names.size(); ++i) serializer.addAttribute(names[i], numbers[i]);
}

// `value` keeps the caller's type, so this serves both the words for on and off and the number of
// a variation.
void writeElement(DWFXMLSerializer& serializer, const char* element, const char* attribute, auto value) {
    serializer.startElement(element);
    serializer.addAttribute(attribute, value);
    serializer.endElement();
}

// The qualified call is not virtual. A plain `change.serializeXML` would run the override that
// called this function, and so recurse without end. It must also come before `endElement`, while
// the element of the change is still open.
void endWithUserAttributes(DWFXMLSerializer& serializer, DWFModelSceneChangeHandler& change, unsigned flags) {
    change.DWFModelSceneChangeHandler::serializeXML(serializer, flags);
    serializer.endElement();
}

}  // namespace

TK_Status DWFModelScene::_W3DXMLPseudoHandler::Read(BStreamFileToolkit&) {
    throw DWFUnexpectedException(u"This handler cannot be materialized into the scene graph");
}

TK_Status DWFModelScene::_W3DXMLPseudoHandler::Write(BStreamFileToolkit&) {
    throw DWFUnexpectedException(u"This handler cannot be serialized from the scene graph");
}

// The getters fill 3 + 3 + 3 + 2 = 11 floats at the offsets 0, 3, 6 and 9, which has to match the
// 11 names in `kCameraNumbers`.
void DWFModelScene::_W3DCamera::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    float numbers[std::size(kCameraNumbers)];
    getPosition(numbers);
    getTarget(numbers + 3);
    getUpVector(numbers + 6);
    getField(numbers + 9);
    serializer.startElement(Element::Camera);
    addNumbers(serializer, kCameraNumbers, numbers);
    // Any projection other than `orthographic` is written as perspective, whatever its number.
    serializer.addAttribute(Attribute::projectionType, getProjection() == orthographic ? kOrthographic : kPerspective);
    serializer.addAttribute(Attribute::smoothTransition, smoothTransition ? "true" : "false");
    endWithUserAttributes(serializer, *this, flags);
}

void DWFModelScene::_W3DInstance::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    // A closing change starts nothing of its own. It ends the innermost open element, so
    // everything started since the instance was opened must have ended by then.
    if (!opens()) return endWithUserAttributes(serializer, *this, flags);
    serializer.startElement(Element::InstanceAttributes);
    serializer.addAttribute(Attribute::id, id());
}

void DWFModelScene::_W3DInstanceOptions::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    const auto& [visible, transparent, variation] = options;
    // The test asks whether the option is set and the dereference gives its value: false writes
    // the word for off, while an unset option writes no element.
    if (visible) writeElement(serializer, Element::InstanceVisibility, Attribute::state, *visible ? kOn : kOff);
    if (transparent)
        writeElement(serializer, Element::InstanceTransparency, Attribute::state, *transparent ? kOn : kOff);
    if (variation >= 0) writeElement(serializer, Element::GeometricVariation, Attribute::index, variation);
    // No element of this change is still open here. `endWithUserAttributes` would end the
    // enclosing one.
    DWFModelSceneChangeHandler::serializeXML(serializer, flags);
}

void DWFModelScene::_W3DAttributeLock::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    serializer.startElement(locks ? Element::AttributeLock : Element::AttributeUnlock);
    // A code that the table lacks gives an empty type.
    serializer.addAttribute(Attribute::type, wordFor(code, kAttributeCodes));
    endWithUserAttributes(serializer, *this, flags);
}

void DWFModelScene::_W3DDisplayMode::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    const std::string_view word = wordFor(mode, kDisplayModes);
    serializer.startElement(Element::DisplayMode);
    // A mode that the table lacks is written as shaded with edges, so the attribute always has a
    // known word.
    serializer.addAttribute(Attribute::mode, word.empty() ? wordFor(eShadedWithEdges, kDisplayModes) : word);
    endWithUserAttributes(serializer, *this, flags);
}

void DWFModelScene::_W3DColor::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    serializer.startElement(Element::Color);
    serializer.addAttribute(Attribute::mask, geometry);
    // Gloss and index are attributes of the colour element, so they are added before the channels
    // start as a child element.
    if (has(Gloss)) serializer.addAttribute(Attribute::gloss, gloss);
    if (has(Index)) serializer.addAttribute(Attribute::index, index);
    serializer.startElement(Element::Channels);
    for (const auto& [which, type] : kChannels) {
        if (!has(which)) continue;
        const auto& [rgb, name] = channel(which);
        serializer.startElement(Element::Channel);
        serializer.addAttribute(Attribute::type, type);
        serializer.addAttribute(Attribute::name, name);
        // A name takes precedence over the colour. The environment and bump channels get no
        // numbers even when their name is empty.
        if (name.empty() && canBeColored(which)) addNumbers(serializer, kColorNumbers, rgb.data());
        serializer.endElement();
    }
    serializer.endElement();
    endWithUserAttributes(serializer, *this, flags);
}

void DWFModelScene::_W3DCuttingPlanes::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    constexpr size_t kWidth = std::size(kPlaneNumbers);
    // Four floats make a plane, so 8 floats give a count of 2. A remainder of fewer than four is
    // not written.
    const size_t count = planes.size() / kWidth;
    serializer.startElement(Element::CuttingPlane);
    serializer.addAttribute(Attribute::count, count);
    serializer.startElement(Element::Planes);
    for (size_t i = 0; i < count; ++i) {
        serializer.startElement(Element::Plane);
        addNumbers(serializer, kPlaneNumbers, &planes[i * kWidth]);
        serializer.endElement();
    }
    serializer.endElement();
    endWithUserAttributes(serializer, *this, flags);
}

void DWFModelScene::_W3DTransform::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    // Every opcode but the one for modelling matrices is written as a texture matrix.
    serializer.startElement(Opcode() == TKE_Modelling_Matrix ? Element::ModellingMatrix : Element::TextureMatrix);
    serializer.addAttribute(Attribute::elements, matrix.data(), matrix.size());
    endWithUserAttributes(serializer, *this, flags);
}

void DWFModelScene::_W3DVisibility::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    serializer.startElement(Element::Visibility);
    serializer.addAttribute(Attribute::mask, mask);
    serializer.addAttribute(Attribute::value, value);
    endWithUserAttributes(serializer, *this, flags);
}

}  // namespace DWFPackaging
