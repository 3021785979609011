/*
 * Sorts properties into one map per group and writes the groups as one XML document. setProperty()
 * finds the group by the property's name; provide() stores through it too, so both obey the same
 * rule that the first value stays. Reading searches the maps in turn, while serializeXML() walks
 * them group by group and gives each element its group's prefix.
 */
#include "dwf/opc/CoreProperties.h"

#include <cstdio>

#include "dwf/opc/XMLStream.h"

namespace DWFPackaging {

using namespace DWFCore;

void OPCCoreProperties::setProperty(std::string_view name, const Text& text) {
    // The key is the name from the property table and not the argument: the maps hold string
    // views, and a view of the caller's text could outlive its characters.
    if (const Property* property = FindProperty(name)) m_groups[property->group].try_emplace(property->name, text);
}

DWFString OPCCoreProperties::getProperty(std::string_view name) const {
    for (const auto& group : m_groups)
        if (const auto found = group.find(name); found != group.end()) return found->second;
    return {};
}

DWFString OPCCoreProperties::provide(std::string_view name, const Text& text) {
    setProperty(name, text);
    // This is the text passed in, even if an earlier value was kept, so it can differ from what
    // getProperty() returns.
    return text;
}

OPCCoreProperties::Properties OPCCoreProperties::propertiesOf(Group group) const {
    return iteratorUnlessEmpty(std::vector<std::pair<Text, Text>>(m_groups[group].begin(), m_groups[group].end()));
}

DWFString OPCCoreProperties::_getDateString(int year, int month, int day) {
    if (month < 1 || month > 12 || day < 1 || day > 31)
        throw DWFInvalidArgumentException(u"Invalid value for month or day.");
    // February 29 passes for any year, as the year is not looked at.
    if (month == 2 && day > 29) throw DWFInvalidArgumentException(u"Invalid value for day in February.");
    if (day == 31 && (month == 4 || month == 6 || month == 9 || month == 11))
        throw DWFInvalidArgumentException(u"Invalid value for day.");

    char text[32];
    // 2024, 3, 5 gives "2024-03-05T00:00:00". Even an eleven-character year makes only 26
    // characters, which fit the buffer.
    std::snprintf(text, sizeof text, "%d-%02d-%02dT00:00:00", year, month, day);
    return text;
}

void OPCCoreProperties::serializeXML(DWFXMLSerializer& serializer) {
    using namespace OPCXML;
    static constexpr const char* kPrefixes[eGroupCount] = {"", Prefix::dc, Prefix::dcterms};
    const auto declare = [&](std::string_view prefix, const char* xmlns) {
        // Cutting the last character turns a prefix such as "dc:" into "dc", for the attribute
        // xmlns:dc.
        serializer.addAttribute(prefix.substr(0, prefix.size() - 1), xmlns, "xmlns:");
    };

    startDocument(serializer, Element::coreProperties, Namespace::CoreProperties);
    // These attributes belong to the root element, so they must be added before the first property
    // starts an element of its own.
    if (!m_groups[eDublinCore].empty()) declare(Prefix::dc, Namespace::DublinCore);
    if (!m_groups[eDublinCoreTerms].empty()) {
        declare(Prefix::dcterms, Namespace::DublinCoreTerms);
        declare(Prefix::xsi, Namespace::SchemaInstance);
    }
    for (const Group group : {eCoreGroup, eDublinCore, eDublinCoreTerms}) {
        for (const auto& [name, text] : m_groups[group]) {
            serializer.startElement(name, kPrefixes[group]);
            if (group == eDublinCoreTerms) serializer.addAttribute("type", "dcterms:W3CDTF", Prefix::xsi);
            serializer.addCData(text);
            serializer.endElement();
        }
    }
    serializer.endElement();
}

}  // namespace DWFPackaging
