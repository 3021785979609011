#pragma once

#include <string>

namespace DWFPackaging::test {

inline std::string presentationsDocument(const std::string& presentations) {
    return R"(<ContentPresentation version="1.0"><Presentations>)" + presentations +
           "</Presentations></ContentPresentation>";
}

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
    R"(<View id="w"/></Views></Presentation>)");

}  // namespace DWFPackaging::test
