/*
 * Keeps what a package manifest lists and writes it out as XML. A reader or a writer hands objects
 * in through the provide operations. A section goes into two tables, the ordered list m_sections
 * and the name index m_byName; each Record holds the iterator that ties them together, and the
 * rename and removal callbacks keep them in step. Sections are also pointed at the manifest's
 * content manager, and the destructor undoes this for those it does not own.
 */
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

// The callback erases by the iterator in the record, because several sections may share a name and
// erasing by key would drop them all. m_byName is declared before m_sections, so it outlives the
// list.
DWFManifest::DWFManifest(DWFPackageReader* reader, double version, DWFString objectID)
    : DWFManifestReader(reader),
      m_version(version),
      m_objectID(std::move(objectID)),
      m_sections([this](DWFSection*, Record& record) { m_byName.erase(record.name); }) {
    auto* const manager = new DWFContentManager(reader);
    adopt(manager, [&] { m_contentManager.reset(manager, true); });
}

DWFManifest::~DWFManifest() {
    // Sections owned elsewhere can outlive the manifest, so none may keep it as a rename sink. One
    // that was given another content manager in the meantime keeps that; the rest get their former
    // one back.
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
    // A multimap puts a new entry behind those with an equal key, so the last of the range is the
    // latest. If A and then B take the name "x", this returns B, and A again once B is renamed.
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
    // If the current manager is attached again, former stays empty, so nothing deletes it.
    // Otherwise former lives until the function returns, and the sections have left the old
    // manager before it goes.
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
    const auto kept = m_interfaces.find(interface->objectID());
    if (kept != m_interfaces.end() && kept->second.get() == interface) return interface;
    // The same object offered twice has returned above, since this pointer would delete the kept
    // one. When the id is taken, try_emplace does not move from its argument, so the second
    // interface is deleted on return.
    std::unique_ptr<DWFInterface> provided(interface);
    return m_interfaces.try_emplace(interface->objectID(), std::move(provided)).first->second.get();
}

DWFProperty* DWFManifest::provideProperty(DWFProperty* property) {
    if (property) addProperty(property, true);
    return property;
}

DWFSection* DWFManifest::provideSection(DWFSection* section) {
    if (!section) return nullptr;
    // Allocated apart, so that running out of memory leaves the section in both lists or in neither.
    NameIndex name;
    bool isNew = false;
    adopt(section, [&] {
        name.emplace(section->name(), section);
        isNew = m_sections.add(section, !section->owner());
    });
    // A section provided again keeps its first record. Going on would note this manifest's own
    // manager as the former one.
    if (!isNew) return section;
    Record& record = m_sections.record(section);
    // Moving a node from one map to the other allocates nothing, so this step cannot run out of
    // memory once the list has the section.
    record.name = m_byName.insert(name.extract(name.begin()));
    record.formerManager.reset(section->contentManager());
    section->addRenameSink(*this);
    section->setContentManager(m_contentManager.get());
    return section;
}

void DWFManifest::notifyRenamed(DWFSection& section) {
    NameIndex::iterator& entry = m_sections.record(&section).name;
    // The new entry is made before the old one is erased, so a failed allocation leaves the index
    // as it was. A renamed section counts as the latest to take its name.
    if (entry->first != section.name())
        m_byName.erase(std::exchange(entry, m_byName.emplace(section.name(), &section)));
}

DWFContent* DWFManifest::provideContent(DWFContent* content) {
    // Null counts as kept. Without a content manager nothing can keep the content, so it is
    // deleted like a duplicate.
    bool kept = !content;
    if (content && m_contentManager) adopt(content, [&] { kept = m_contentManager->insertContent(content); });
    if (kept) return content;
    const std::unique_ptr<DWFContent> dropped(content);
    return nullptr;
}

DWFPackageContentPresentations* DWFManifest::provideContentPresentations(
    DWFPackageContentPresentations* presentations) {
    // Resetting to the pointer already held would delete the object.
    if (!presentations || presentations == m_presentations.get()) return presentations;
    m_presentations.reset(presentations);
    if (depth() == 0) loadPresentations();
    return presentations;
}

// Only now, so that the sections have had the budget first, and a manifest that names the document a thousand times
// has it read once.
void DWFManifest::onEndElement(std::string_view name) {
    DWFManifestReader::onEndElement(name);
    if (depth() == 0) loadPresentations();
}

void DWFManifest::loadPresentations() {
    try {
        if (m_presentations) m_presentations->load();
    } catch (const DWFException&) {
        // Only viewers use this document. The pages do not depend on it.
    }
}

void DWFManifest::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    // Writes one element around one or more lists, in the order given, which puts the global
    // sections ahead of the others.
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
