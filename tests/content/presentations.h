/*
 * Supplies presentation documents as text for tests that read and write them. Tests compare these
 * strings with the output character by character, so attribute order, number format and the lack
 * of white space all matter. A fieldHeight of 0.100000001, for example, is 0.1 held as a float and
 * printed to nine digits. kTour contains kCutaway and copies it when it is initialised, so
 * kCutaway has to stay defined above it.
 */
#pragma once

#include <string>

namespace DWFPackaging::test {

// The text is inserted as it is, without escaping or checking. Callers pass complete Presentation
// elements for a valid document, but may also pass unknown or unbalanced elements to see how the
// reader deals with them. An empty string gives an empty Presentations element, which is not the
// form in which an empty set is written: that has no such element at all.
inline std::string presentationsDocument(const std::string& presentations) {
    return R"(<ContentPresentation version="1.0"><Presentations>)" + presentations +
           "</Presentations></ContentPresentation>";
}

// A scene with every kind of change, in the very form in which it is written.
inline const std::string kCutaway =
    R"(<ModelScene><Camera positionX="1" positionY="2" positionZ="3" targetX="4" targetY="5" targetZ="6" upVectorX="7")"
    R"( upVectorY="8" upVectorZ="9" fieldWidth="10" fieldHeight="0.100000001" projectionType="Orthographic")"
    R"( smoothTransition="true"/><InstanceAttributes id="door">)"
    R"(<InstanceVisibility state="off"/><InstanceTransparency state="on"/><GeometricVariation index="0"/>)"
    R"(<AttributeLock type="TextureMatrix"/><AttributeUnlock type="Color"/>)"
    R"(<Color mask="385" gloss="2.5" index="3"><Channels><Channel type="diffuse" red="1" green="0.5" blue="0"/>)"
    R"(<Channel type="specular" name="s"/><Channel type="mirror" name="m"/><Channel type="transmission" name="t"/>)"
    R"(<Channel type="emission" red="0" green="0" blue="1"/><Channel type="environment" name="sky"/>)"
    R"(<Channel type="bump" name="&lt;b"/></Channels></Color></InstanceAttributes>)"
    R"(<DisplayMode mode="Edges"/><CuttingPlane count="2"><Planes><Plane a="1" b="2" c="3" d="4"/>)"
    R"(<Plane a="-5" b="6" c="7" d="8"/></Planes></CuttingPlane><InstanceAttributes id="knob">)"
    R"(<ModellingMatrix elements="1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16"/>)"
    R"(<TextureMatrix elements="2 0 0 0 0 2 0 0 0 0 2 0 0 0 0 1"/><Visibility mask="5" value="-1"/>)"
    R"(</InstanceAttributes></ModelScene>)";

// With every element and attribute, in the very form in which it is written.
inline const std::string kTour = presentationsDocument(
    R"(<Presentation id="p" label="Tour"><Views>)"
    R"(<View id="v" label="Doors" setId="money" useDefaultPropertyIfMissing="false" hidden="true">)"
    R"(<PropertyReferences><PropertyReference id="r" schemaId="safety" name="rating" category="c" label="l"/>)"
    R"(</PropertyReferences><Nodes>)"
    R"(<Node id="top" label="Top" exclusivity="true" hidden="true" defaultIconURI="d" activeIconURI="a")"
    R"( expandedIconURI="e"><Nodes>)"
    R"(<ReferenceNode contentElementRefs="front" resourceURI="resource=1" uri="u" id="door"><Nodes><Node id="knob"/></Nodes>)"
    R"(<PropertyReferenceURIs><PropertyReferenceURI propertyReferenceID="r" uri="x"/></PropertyReferenceURIs>)"
    R"(</ReferenceNode></Nodes></Node><Node id="last"/></Nodes></View>)"
    R"(<View id="w"/><View id="3d"><Nodes>)"
    R"(<ModelViewNode xmlns:a="urn:a" xmlns:b="urn:b" resetFlags="-3" uri="u" id="marked" label="Marked"><Nodes>)"
    R"(<ModelViewNode id="cutaway">)" +
    kCutaway +
    R"(</ModelViewNode></Nodes><ModelScene><InstanceAttributes id="frame"><Visibility mask="1" value="0">)"
    R"(<UserAttributes b:why="in the way" a:by="me"/></Visibility></InstanceAttributes></ModelScene></ModelViewNode>)"
    R"(</Nodes></View></Views></Presentation>)");

}  // namespace DWFPackaging::test
