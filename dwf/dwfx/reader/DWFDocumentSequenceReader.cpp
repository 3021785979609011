/*
 * Takes the Source of a ManifestReference at its start tag and hands it on at the end tag, through
 * the filter if one is set.
 */
#include "dwf/dwfx/reader/DWFDocumentSequenceReader.h"

#include "dwf/dwfx/reader/XML.h"
#include "dwf/opc/reader/Cost.h"
#include "dwfcore/XMLBuildable.h"

namespace DWFPackaging {

void DWFXDWFDocumentSequenceReader::notifyStartElement(const char* name, const char** attributes) {
    if (!(m_flags & eProvideManifests) || std::string_view(name) != DWFXXML::Element::ManifestReference) return;
    budgetShare().spend(costOfItem(attributes));
    // Assigned even when the attribute is missing, so that a reference does not inherit the name
    // before it.
    m_source = DWFCore::XMLAttributes(attributes).find(DWFXXML::Attribute::Source);
}

void DWFXDWFDocumentSequenceReader::notifyEndElement(const char* name) {
    if (std::string_view(name) == DWFXXML::Element::ManifestReference)
        provideManifestURI(m_filter ? m_filter->provideManifestURI(m_source) : m_source);
}

}  // namespace DWFPackaging
