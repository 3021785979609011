#include "dwf/package/writer/PackageWriter.h"

#include <utility>

#include "dwf/package/DocumentResources.h"
#include "dwf/package/SectionKinds.h"
#include "dwf/package/content/Content.h"
#include "dwf/package/content/ContentManager.h"
#include "dwf/package/writer/Checks.h"
#include "dwf/package/writer/ProtectedSection.h"
#include "dwf/presentation/ContentPresentationDocument.h"
#include "dwfcore/MIME.h"

namespace DWFPackaging {

namespace {

void replaceDescriptorResource(DWFSection& section) {
    section.removeResourcesByRole(DWFXML::Role::Descriptor, true);
    const DWFString href = section.name() + u"\\descriptor.xml";
    auto* const descriptor = new DWFResource({}, DWFXML::Role::Descriptor, DWFMIME::kXML, href);
    DWFCore::adopt(descriptor, [&] { section.addResource(descriptor, true); });
}

DWFSection::tContentMapping contentMappingOf(const DWFSection& section) {
    DWFSection::tContentMapping mapping;
    section.getResourceContentMapping(mapping);
    return mapping;
}

}  // namespace

DWFPackageWriter::DWFPackageWriter(const DWFFile& file)
    : m_file(file),
      m_ownPresentations(std::make_unique<DWFPackageContentPresentations>()),
      m_presentations(*m_ownPresentations) {}

DWFPackageWriter::~DWFPackageWriter() = default;

void DWFPackageWriter::_ensureManifest() {
    if (!m_manifest) m_manifest = std::make_unique<DWFManifest>(m_uuid.uuid(false));
}

DWFManifest& DWFPackageWriter::manifest() {
    _ensureManifest();
    return *m_manifest;
}

void DWFPackageWriter::addSection(DWFSection* section, DWFInterface* interface) {
    if (!section) throw DWFInvalidArgumentException(u"No section provided");

    std::unique_ptr<DWFInterface> given(interface);
    readStoredDescriptor(*section);
    if (m_mergePending) noteContentManager(*section, section->contentManager());
    if (auto* global = dynamic_cast<DWFGlobalSection*>(section)) return addGlobalSection(global);

    manifest().provideInterface(given ? given.release() : section->buildInterface().release());

    const DWFSection::tPublishOptions options = section->publishOptions();
    if (options.bAssignName) section->rename(m_uuid.next(false));
    ensureName(*section);
    if (options.bWriteDescriptor) {
        section->setPlotOrder(m_nextPlotOrder++);
        replaceDescriptorResource(*section);
    }
    m_manifest->provideSection(section);
    m_sections.add(section, false);
    watch(*section);
}

void DWFPackageWriter::addGlobalSection(DWFGlobalSection* section) {
    if (!section) throw DWFInvalidArgumentException(u"No section provided");

    _ensureManifest();
    readStoredDescriptor(*section);
    const DWFString& type = section->type();
    const bool isUnique = type == DWFXML::SectionType::EPlotGlobal || type == DWFXML::SectionType::EModelGlobal;
    if (isUnique && !m_uniqueGlobalTypes.insert(type).second)
        throw DWFUnexpectedException(u"Global section already exists [" + type + u"]");

    if (m_mergePending) noteContentManager(*section, section->contentManager());
    ensureName(*section);
    replaceDescriptorResource(*section);
    m_manifest->provideSection(section);
    m_globalSections.add(section, false);
    watch(*section);
}

void DWFPackageWriter::readStoredDescriptor(DWFSection& section) {
    const bool isKnownKind = dynamic_cast<DWFSectionDescriptorReader*>(&section) != nullptr;
    if (!isKnownKind || section.isDescriptorRead()) return;

    const auto descriptors = section.findResourcesByRole(DWFXML::Role::Descriptor);
    if (descriptors->valid() && descriptors->get()->packageReader()) section.readDescriptorKeepingEdits();
}

void DWFPackageWriter::watch(DWFSection& added) {
    DWFSection& section = DWFXProtectedSection::Unwrap(added);
    if (m_watched.add(&section, false)) m_watched.record(&section) = nameInMessages(section);
}

void DWFPackageWriter::requireWatchedSections() const {
    if (!m_deletedSection.empty())
        throw DWFUnexpectedException(u"A section that was added has been deleted [" + m_deletedSection + u"]");
}

void DWFPackageWriter::ensureName(DWFSection& section) {
    if (section.name().empty()) section.rename(m_uuid.next(false));
}

DWFInterface* DWFPackageWriter::addInterface(DWFInterface* interface) {
    _ensureManifest();
    if (!interface) throw DWFInvalidArgumentException(u"Interface must be specified");
    return m_manifest->provideInterface(interface);
}

void DWFPackageWriter::attachContentManager(DWFContentManager* manager, bool takeOwnership) {
    manifest().attachContentManager(manager, takeOwnership, true);
}

DWFContentManager* DWFPackageWriter::getContentManager() { return manifest().getContentManager(); }

DWFPropertyContainer* DWFPackageWriter::getPackageProperties() { return &manifest(); }

void DWFPackageWriter::addPresentation(DWFContentPresentation* presentation, bool own) {
    m_presentations.addPresentation(presentation, own);
}

DWFPackageContentPresentations& DWFPackageWriter::handPresentationsToManifest() {
    if (m_ownPresentations) manifest().provideContentPresentations(m_ownPresentations.release());
    return m_presentations;
}

void DWFPackageWriter::requestContentMerge(int mode) {
    m_mergePending = true;
    m_mergeMode = mode;
    for (DWFSection* section : m_sections) noteContentManager(*section, getContentManager());
    for (DWFSection* section : m_globalSections) noteContentManager(*section, getContentManager());
}

void DWFPackageWriter::noteContentManager(DWFSection& section, DWFContentManager* manager) {
    if (manager && m_sectionManagers.add(&section, false)) m_sectionManagers.record(&section).reset(manager);
}

void DWFPackageWriter::_mergeContents() {
    const auto refersToContent = [](const DWFSection* section) { return !contentMappingOf(*section).empty(); };
    if (std::ranges::none_of(m_sectionManagers, refersToContent) || !getContentManager()) return;

    if (m_mergeMode == eGather)
        gatherContents(*getContentManager());
    else
        mergeIntoPrimaryContent(*getContentManager());
}

void DWFPackageWriter::gatherContents(DWFContentManager& target) {
    for (DWFSection* section : m_sectionManagers) {
        DWFContentManager* source = m_sectionManagers.record(section).get();
        if (!source) continue;

        for (const auto& [objectID, contentID] : contentMappingOf(*section)) {
            DWFContent* content = source->getContent(contentID);
            if (!content || target.holds(content)) continue;
            if (target.getContent(content->id())) refuseSecondContent(content->id());
            m_movedContents.add(content, false);
            m_movedContents.record(content).reset(source);
            target.insertContent(content);
        }
    }
}

void DWFPackageWriter::mergeIntoPrimaryContent(DWFContentManager& target) {
    DWFContent* primary = target.getContent();
    if (!primary) primary = target.addContent();

    DWFHeldList<DWFContent> merged;
    for (DWFSection* section : m_sectionManagers) {
        DWFContentManager* source = m_sectionManagers.record(section).get();
        if (!source) continue;

        for (DWFResource* resource : DWFXProtectedSection::Unwrap(*section).resources()) {
            for (const DWFString& contentID : std::vector(resource->contentIDs())) {
                DWFContent* content = source->getContent(contentID);
                if (!content || content == primary) continue;
                if (merged.add(content, false)) primary->mergeContent(content, m_mergeMode == eMergeKeeping);
                // The section no longer finds the content of another package by itself.
                if (resource->role() == DWFXML::Role::ContentDefinition) refreshInstances(*resource, *content);
                section->updateResourceContentMapping(resource, contentID, primary->id());
            }
        }
    }
    // Only now, because each resource took its instances from the content that it left.
    for (DWFContent* content : std::vector(merged.begin(), merged.end()))
        if (target.holds(content)) target.removeContent(content->id(), {}, true);
}

void DWFPackageWriter::restoreMergedContents() {
    for (DWFContent* content : m_movedContents) {
        DWFContentManager* source = m_movedContents.record(content).get();
        if (source && source != getContentManager()) source->insertContent(content);
    }
    m_movedContents.clear();
    m_sectionManagers.clear();
    m_mergePending = false;
}

}  // namespace DWFPackaging
