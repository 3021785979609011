/*
 * Builds a property object at the start tag of a Property element and passes it at the end tag
 * through the filter, if there is one, to provideProperty(), where the part puts it in its set.
 */
#include "dwf/dwfx/reader/CustomProperties.h"

#include "dwf/package/reader/Cost.h"
#include "dwf/package/reader/XMLElementBuilder.h"

namespace DWFPackaging {

void DWFXCustomPropertiesReader::notifyStartElement(const char* name, const char** attributes) {
    attributes = withDeclarations(attributes);
    budgetShare().spend(costOfElement(name, attributes));
    const bool isProperty = std::string_view(name) == DWFXML::Element::Property;
    m_current = isProperty ? DWFXMLElementBuilder().buildProperty(attributes) : nullptr;
}

void DWFXCustomPropertiesReader::notifyEndElement(const char*) {
    if (m_current && getFilter()) m_current = getFilter()->provideProperty(std::move(m_current));
    // The move leaves m_current null, so the end tag of an enclosing element provides nothing a
    // second time.
    if (m_current) provideProperty(std::move(m_current));
}

std::unique_ptr<DWFProperty> DWFXCustomProperties::provideProperty(std::unique_ptr<DWFProperty> property) {
    if (property) m_set.addProperty(property.release(), true);
    return nullptr;
}

void DWFXCustomProperties::serializeXML(DWFXMLSerializer& serializer) {
    serializer.emitXMLHeader();
    m_set.serializeProperties(serializer, 0);
}

}  // namespace DWFPackaging
