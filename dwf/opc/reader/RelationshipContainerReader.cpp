/*
 * Turns Relationship elements into objects and passes them through an optional filter on the way
 * to provideRelationship(). An object is built at the start tag and waits in m_current until the
 * end tag moves it out.
 */
#include "dwf/opc/reader/RelationshipContainerReader.h"

#include "dwf/opc/XML.h"
#include "dwf/opc/reader/Cost.h"
#include "dwf/opc/reader/ElementBuilder.h"

namespace DWFPackaging {

void OPCRelationshipContainerReader::notifyStartElement(const char* name, const char** attributes) {
    if (!(m_flags & eProvideRelationships) || std::string_view(name) != OPCXML::Element::Relationship) return;
    budgetShare().spend(costOfItem(attributes));
    m_current = OPCXMLElementBuilder().build<OPCRelationship>(attributes);
}

void OPCRelationshipContainerReader::notifyEndElement(const char* name) {
    if (m_current && std::string_view(name) == OPCXML::Element::Relationship)
        _provideRelationship(std::move(m_current));
}

void OPCRelationshipContainerReader::_provideRelationship(std::unique_ptr<OPCRelationship> relationship) {
    if (m_filter) relationship = m_filter->provideRelationship(std::move(relationship));
    // A filter that keeps the relationship returns null, and then this reader gets nothing.
    if (relationship) provideRelationship(std::move(relationship));
}

}  // namespace DWFPackaging
