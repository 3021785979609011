#include "dwf/package/Manifest.h"

#include "dwf/package/SectionKinds.h"
#include "dwf/package/content/ContentManager.h"
#include "dwf/presentation/ContentPresentationDocument.h"
#include "dwfcore/NumberText.h"

namespace DWFPackaging {
namespace {

using namespace DWFXML;

constexpr double kWrittenVersion = 6.0;

bool isGlobal(const DWFSection& section) { return dynamic_cast<const DWFGlobalSection*>(&section) != nullptr; }

}  // namespace

DWFManifest::DWFManifest(DWFPackageReader* reader) : DWFManifest(reader, 0, {}) {}

DWFManifest::DWFManifest(DWFString objectID) : DWFManifest(nullptr, kWrittenVersion, std::move(objectID)) {}

DWFManifest::DWFManifest(DWFPackageReader* reader, double version, DWFString objectID)
    : DWFManifestReader(reader),
      m_version(version),
      m_objectID(std::move(objectID)),
      m_sections([this](DWFSection*, Record& record) { m_byName.erase(record.name); }) {
    m_contentManager.reset(new DWFContentManager(reader), true);
}

DWFManifest::~DWFManifest() {
    for (DWFSection* section : m_sections) {
        section->removeRenameSink(*this);
        if (!m_sections.owns(section) && section->contentManager() == m_contentManager.get())
            section->setContentManager(m_sections.record(section).formerManager.get());
    }
}

template <class Predicate>
auto DWFManifest::sectionsWhere(Predicate&& predicate) const -> std::unique_ptr<SectionIterator> {
    std::vector<DWFSection*> sections;
    for (DWFSection* section : m_sections)
        if (predicate(*section)) sections.push_back(section);
    return iteratorOver(std::move(sections));
}

auto DWFManifest::getSections() const -> std::unique_ptr<SectionIterator> {
    return sectionsWhere(std::not_fn(isGlobal));
}

auto DWFManifest::getGlobalSections() const -> std::unique_ptr<SectionIterator> { return sectionsWhere(isGlobal); }

auto DWFManifest::findSectionsByType(const DWFString& type) const -> std::unique_ptr<SectionIterator> {
    return sectionsWhere([&type](const DWFSection& section) { return section.type() == type; });
}

DWFSection* DWFManifest::findSection(const DWFString& name) const {
    const auto [first, last] = m_byName.equal_range(name);
    return first == last ? nullptr : std::prev(last)->second;
}

IteratorPtr<DWFInterface*> DWFManifest::getInterfaces() const {
    auto interfaces = std::make_unique<DWFCachingIterator<DWFInterface*>>();
    for (const auto& [id, interface] : m_interfaces) interfaces->add(interface.get());
    return interfaces;
}

void DWFManifest::attachContentManager(DWFContentManager* manager, bool takeOwnership, bool deletePrevious) {
    if (!manager) throw DWFNullPointerException(u"No content manager provided");
    auto former = manager == m_contentManager.get() ? nullptr : m_contentManager.release();
    if (!deletePrevious) (void)former.release();
    m_contentManager.reset(manager, takeOwnership);
    for (DWFSection* section : m_sections) section->setContentManager(manager);
}

const char* DWFManifest::provideObjectID(const char* id) {
    m_objectID = id;
    return id;
}

DWFDependency* DWFManifest::provideDependency(DWFDependency* dependency) {
    const std::unique_ptr<DWFDependency> dropped(dependency);
    return nullptr;
}

DWFInterface* DWFManifest::provideInterface(DWFInterface* interface) {
    if (!interface) return nullptr;
    std::unique_ptr<DWFInterface>& kept = m_interfaces[interface->objectID()];
    if (kept.get() == interface) return interface;
    std::unique_ptr<DWFInterface> provided(interface);
    if (!kept) kept = std::move(provided);
    return kept.get();
}

DWFProperty* DWFManifest::provideProperty(DWFProperty* property) {
    if (property) addProperty(property, true);
    return property;
}

DWFSection* DWFManifest::provideSection(DWFSection* section) {
    if (!section || !m_sections.add(section, !section->owner())) return section;
    Record& record = m_sections.record(section);
    record.name = m_byName.emplace(section->name(), section);
    record.formerManager.reset(section->contentManager());
    section->addRenameSink(*this);
    section->setContentManager(m_contentManager.get());
    return section;
}

void DWFManifest::notifyRenamed(DWFSection& section) {
    NameIndex::iterator& entry = m_sections.record(&section).name;
    if (entry->first != section.name())
        m_byName.erase(std::exchange(entry, m_byName.emplace(section.name(), &section)));
}

DWFContent* DWFManifest::provideContent(DWFContent* content) {
    if (!content || (m_contentManager && m_contentManager->insertContent(content))) return content;
    const std::unique_ptr<DWFContent> dropped(content);
    return nullptr;
}

DWFPackageContentPresentations* DWFManifest::provideContentPresentations(
    DWFPackageContentPresentations* presentations) {
    if (!presentations || presentations == m_presentations.get()) return presentations;
    m_presentations.reset(presentations);
    try {
        presentations->load();
    } catch (const DWFException&) {
        // Only viewers use this document. The pages do not depend on it.
    }
    return presentations;
}

void DWFManifest::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    const auto writeList = [&](const char* element, const auto&... lists) {
        const auto writeItems = [&](const auto& items) {
            for (DWFXMLSerializable* item : items) item->serializeXML(serializer, flags);
        };
        serializer.startElement(element, Prefix::dwf);
        (writeItems(lists), ...);
        serializer.endElement();
    };

    const std::string versionText = formatVersion(m_version);
    serializer.startElement(Element::Manifest, Prefix::dwf);
    serializer.addAttribute("dwf", "DWF-Manifest:" + versionText, Prefix::xmlns);
    serializer.addAttribute(Attribute::version, versionText);
    serializer.addAttribute(Attribute::objectId, m_objectID);
    if (m_interfaces.empty()) throw DWFDoesNotExistException(u"There must be at least one document interface");

    writeList(Element::Interfaces, getInterfaces());
    writeList(Element::Properties, getProperties());
    if (m_contentManager) m_contentManager->serializeXML(serializer, flags);
    if (m_presentations && m_presentations->presentationCount() > 0) m_presentations->serializeXML(serializer, flags);
    writeList(Element::Sections, getGlobalSections(), getSections());
    serializer.endElement();
}

}  // namespace DWFPackaging
