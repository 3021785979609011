/*
 * Converts a relationship from and to its XML element. One that was made with a target part asks
 * that part for its URI each time, so it follows a change of name; one that was read has only the
 * text from its Target attribute. Writing may also fill in the id, which is why serializeXML() is
 * not const.
 */
#include "dwf/opc/Relationship.h"

#include "dwf/opc/Part.h"
#include "dwf/opc/XML.h"

namespace DWFPackaging {

using namespace DWFCore;
namespace Attribute = OPCXML::Attribute;

OPCRelationship::OPCRelationship(OPCPart* target, const DWFString& type, TargetMode targetMode)
    : m_target(target), m_type(type), m_targetMode(targetMode) {}

DWFString OPCRelationship::targetURI() const { return m_target ? m_target->uri() : m_targetURI; }

void OPCRelationship::parseAttributeList(const char** attributes) {
    if (!attributes) throw DWFInvalidArgumentException(u"No attributes provided");

    const XMLAttributes list(attributes);
    // An attribute that is absent leaves its field as it was.
    if (const char* target = list.find(Attribute::Target)) m_targetURI = target;
    if (const char* type = list.find(Attribute::Type)) m_type = type;
    if (const char* id = list.find(Attribute::Id)) m_id = id;
    // The comparison is exact: "External" gives eExternal, but "external" gives eInternal.
    if (const char* mode = list.find(Attribute::TargetMode))
        m_targetMode = std::string_view(mode) == OPCXML::kExternal ? eExternal : eInternal;
}

void OPCRelationship::serializeXML(DWFXMLSerializer& serializer) {
    // An XML id must not begin with a digit.
    if (m_id.empty()) m_id = u"_" + serializer.nextUUID(false);

    serializer.startElement(OPCXML::Element::Relationship);
    serializer.addAttribute(Attribute::Target, targetURI());
    // Internal is the default of the format, so it is left out.
    if (m_targetMode == eExternal) serializer.addAttribute(Attribute::TargetMode, OPCXML::kExternal);
    serializer.addAttribute(Attribute::Id, m_id);
    serializer.addAttribute(Attribute::Type, m_type);
    serializer.endElement();
}

}  // namespace DWFPackaging
