#include "dwf/package/writer/ProtectedSection.h"

#include "dwf/package/content/ObjectDefinition.h"

using namespace DWFPackaging;

DWFXProtectedSection::DWFXProtectedSection(DWFSection* section) : DWFSection(*section) {
    m_section.reset(section, section->owner() == nullptr);
}

DWFXProtectedSection::~DWFXProtectedSection() {
    // The base is a copy from before any manifest pointed the section at a manager of its own.
    if (m_section && !m_section.owns()) m_section->setContentManager(DWFSection::contentManager());
}

DWFSection& DWFXProtectedSection::section() const {
    if (!m_section) throw DWFIllegalStateException(u"The protected section has been deleted");
    return *m_section;
}

DWFSection& DWFXProtectedSection::Unwrap(DWFSection& section) {
    const auto* wrapper = dynamic_cast<DWFXProtectedSection*>(&section);
    return wrapper ? Unwrap(wrapper->section()) : section;
}

void DWFXProtectedSection::rename(const DWFString& suffix) {
    section().rename(suffix);
    _notifyRenamed();
}

DWFXProtectedSection::Definition DWFXProtectedSection::getObjectDefinition() { return section().getObjectDefinition(); }

DWFXProtectedSection::Definition DWFXProtectedSection::getObjectDefinition(DefinitionReader* filter,
                                                                           DWFResource* resource) {
    return section().getObjectDefinition(filter, resource);
}
