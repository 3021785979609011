/*
 * Holds the vocabulary of the scene XML as constant tables. Arrays of attribute names follow the
 * order of the floats that they label, so a name and its number share an index. Arrays of pairs
 * tie a code to its word and can be searched from either side.
 */
#pragma once

// What the writer and the reader of a model scene must agree on, beyond the names in XML.h.

#include <utility>

#include "dwf/presentation/ModelScene.h"
#include "dwf/w3dtk/attributes/color.h"

namespace DWFPackaging::DWFXML::Scene {

inline constexpr char kOn[] = "on", kOff[] = "off";
inline constexpr char kPerspective[] = "Perspective", kOrthographic[] = "Orthographic";

// In the order of W3DCamera's constructor.
inline constexpr const char* kCameraNumbers[] = {
    Attribute::positionX, Attribute::positionY,  Attribute::positionZ,   Attribute::targetX,
    Attribute::targetY,   Attribute::targetZ,    Attribute::upVectorX,   Attribute::upVectorY,
    Attribute::upVectorZ, Attribute::fieldWidth, Attribute::fieldHeight,
};
inline constexpr const char* kPlaneNumbers[] = {Attribute::a, Attribute::b, Attribute::c, Attribute::d};
inline constexpr const char* kColorNumbers[] = {Attribute::red, Attribute::green, Attribute::blue};

// The word for an attribute is the name of the element that its own change is written as.
inline constexpr std::pair<uint32_t, std::string_view> kAttributeCodes[] = {
    {DWFModelScene::eColor, Element::Color},
    {DWFModelScene::eCuttingPlane, Element::CuttingPlane},
    {DWFModelScene::eModellingMatrix, Element::ModellingMatrix},
    {DWFModelScene::eTextureMatrix, Element::TextureMatrix},
    {DWFModelScene::eVisibility, Element::Visibility},
};

inline constexpr std::pair<uint32_t, std::string_view> kDisplayModes[] = {
    {DWFModelScene::eShaded, "Shaded"},
    {DWFModelScene::eEdges, "Edges"},
    {DWFModelScene::eShadedWithEdges, "ShadedWithEdges"},
};

// Gloss and Index are absent because they are single numbers, for which `TK_Color::channel`
// throws.
inline constexpr std::pair<TK_Color::Which, std::string_view> kChannels[] = {
    {TK_Color::Diffuse, "diffuse"},   {TK_Color::Specular, "specular"},
    {TK_Color::Mirror, "mirror"},     {TK_Color::Transmission, "transmission"},
    {TK_Color::Emission, "emission"}, {TK_Color::Environment, "environment"},
    {TK_Color::Bump, "bump"},
};

// Relies on the order of `Which`: the channels with a colour are 0 to 4, while Environment and
// Bump are 8 and 9.
constexpr bool canBeColored(TK_Color::Which channel) { return channel <= TK_Color::Emission; }

}  // namespace DWFPackaging::DWFXML::Scene
