/*
 * Keeps two tables of content types, one by extension and one by part name, and writes both as one
 * XML document. addPart() chooses the table: it tries a default first and falls back to an
 * override. A lookup by part goes the other way, so that an override wins over the default. Both
 * tables are sorted maps, so the order of the output follows from the keys and not from the order
 * of the calls.
 */
#include "dwf/opc/ContentTypes.h"

#include <algorithm>

#include "dwf/opc/PartName.h"
#include "dwf/opc/XML.h"
#include "dwf/opc/XMLStream.h"
#include "platform/text/ascii.h"

namespace DWFPackaging {

using namespace DWFCore;

bool OPCContentTypes::addDefault(const DWFString& extension, const DWFString& contentType) {
    // try_emplace() leaves an existing entry alone, so the comparison is with the stored type:
    // once "png" stands for "image/png", asking for that type again gives true and another type
    // gives false.
    return m_defaults.try_emplace(extension, contentType).first->second == contentType;
}

bool OPCContentTypes::addOverride(const DWFString& partName, const DWFString& contentType) {
    return m_overrides.try_emplace(partName, contentType).second;
}

void OPCContentTypes::addPart(const DWFString& partName, const DWFString& contentType) {
    // Other programs ignore the case of extensions, and refuse a package with defaults for both "png" and "PNG".
    const std::u16string_view extension = OPCPartName::extension(partName);
    const bool lowerCase = extension == ascii::lowered(extension);
    // "/a/b.PNG", a name without an extension, and a part whose type differs from the stored
    // default all end up as overrides.
    if (extension.empty() || !lowerCase || !addDefault(extension, contentType)) addOverride(partName, contentType);
}

DWFString OPCContentTypes::contentTypeForExtension(const DWFString& extension) const {
    const auto found = m_defaults.find(extension);
    return found == m_defaults.end() ? DWFString() : found->second;
}

DWFString OPCContentTypes::contentTypeForPart(const DWFString& partName) const {
    // The override has to be asked first, because the part may have it precisely since its
    // extension stands for another type.
    if (const auto found = m_overrides.find(partName); found != m_overrides.end()) return found->second;
    const std::u16string_view extension = OPCPartName::extension(partName);
    return extension.empty() ? DWFString() : contentTypeForExtension(extension);
}

void OPCContentTypes::serializeXML(DWFXMLSerializer& serializer) {
    const auto writeTable = [&](const auto& table, const char* element, const char* keyAttribute) {
        for (const auto& [key, contentType] : table) {
            serializer.startElement(element);
            serializer.addAttribute(keyAttribute, key);
            serializer.addAttribute(OPCXML::Attribute::ContentType, contentType);
            serializer.endElement();
        }
    };
    startDocument(serializer, OPCXML::Element::Types, OPCXML::Namespace::ContentTypes);
    writeTable(m_defaults, OPCXML::Element::Default, OPCXML::Attribute::Extension);
    writeTable(m_overrides, OPCXML::Element::Override, OPCXML::Attribute::PartName);
    serializer.endElement();
}

}  // namespace DWFPackaging
