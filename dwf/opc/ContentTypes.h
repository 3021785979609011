#pragma once

// "/[Content_Types].xml": the content type of every other part, by extension (a default) or by name (an override).
// Entries are never replaced or removed. Keys are compared exactly.

#include <map>

#include "dwf/opc/Part.h"

namespace DWFPackaging {

class OPCContentTypes : public OPCXMLPart {
public:
    OPCContentTypes() : OPCXMLPart(u"[Content_Types].xml", u"/") {}

    // Whether the extension (without its dot) stands for that type now, be it from an earlier call.
    bool addDefault(const DWFCore::DWFString& extension, const DWFCore::DWFString& contentType);
    // False when the part has an override already.
    bool addOverride(const DWFCore::DWFString& partName, const DWFCore::DWFString& contentType);
    // A default for the part's extension where that is possible, else an override.
    void addPart(const DWFCore::DWFString& partName, const DWFCore::DWFString& contentType);

    // Empty when there is none.
    DWFCore::DWFString contentTypeForExtension(const DWFCore::DWFString& extension) const;
    DWFCore::DWFString contentTypeForPart(const DWFCore::DWFString& partName) const;

    void serializeXML(DWFCore::DWFXMLSerializer& serializer) override;

private:
    std::map<DWFCore::DWFString, DWFCore::DWFString> m_defaults;
    std::map<DWFCore::DWFString, DWFCore::DWFString> m_overrides;
};

}  // namespace DWFPackaging
