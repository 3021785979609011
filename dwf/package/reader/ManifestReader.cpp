/*
 * Reads a package manifest as a stream of XML events and hands over each object that it builds
 * when its element ends. The depth of an element decides which step handles it: the root gives
 * version and id, the level below names a list, and the next level holds the items of that list.
 * m_list remembers the list and m_current the object under construction, which for a section goes
 * on filling from the elements inside it. Lists whose provider flag is not set are skipped whole.
 */
#include "dwf/package/reader/ManifestReader.h"

#include "dwf/package/Section.h"
#include "dwf/package/content/Content.h"
#include "dwf/package/reader/Cost.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwf/presentation/ContentPresentationDocument.h"

namespace DWFPackaging {
namespace {

using namespace DWFXML;

struct List {
    std::string_view element;
    std::string_view item;
    uint8_t flag;
};

// One bit for each list, so a flag also identifies the list. Presentations has an empty item,
// which no element name equals, so the elements directly inside it are skipped.
constexpr List kLists[] = {{Element::Properties, Element::Property, DWFManifestReader::eProvideProperties},
                           {Element::Interfaces, Element::Interface, DWFManifestReader::eProvideInterfaces},
                           {Element::Sections, Element::Section, DWFManifestReader::eProvideSections},
                           {Element::Dependencies, Element::Dependency, DWFManifestReader::eProvideDependencies},
                           {Element::Contents, Element::Content, DWFManifestReader::eProvideContents},
                           {Element::Presentations, {}, DWFManifestReader::eProvideContentPresentations}};

// 0 when there is no such name.
uint8_t flagOf(std::string_view List::*column, std::string_view name) {
    const auto list = std::ranges::find(kLists, name, column);
    return list == std::end(kLists) ? 0 : list->flag;
}

// How many elements are open around the one at hand. For Manifest, Sections, Section, a child of
// that and Resource this runs from 0 to 4.
enum Depth : unsigned { eRoot, eList, eItem, eInSection, eInToc };

}  // namespace

DWFManifestReader::DWFManifestReader(DWFPackageReader* reader, uint8_t providerFlags)
    : DWFXMLReader(kManifestPrefixes), m_packageReader(reader), m_providerFlags(providerFlags) {}

void DWFManifestReader::onStartElement(std::string_view name, const char** attributes) {
    // Charged before the depth is looked at, so elements that startInSection() ignores have their
    // cost too.
    budgetShare().spend(costOfElement(name, attributes));
    switch (depth()) {
        case eRoot: return startRoot(name, attributes);
        case eList: return startList(name, attributes);
        // An item counts only in its own list: a Property inside Sections has the flag 0x10
        // against 0x20 and is skipped.
        case eItem: return flagOf(&List::item, name) == m_list ? startItem(attributes) : skipElement();
        default: return startInSection(name, attributes);
    }
}

void DWFManifestReader::startRoot(std::string_view name, const char** list) {
    if (name != Element::Manifest)
        throw DWFUnexpectedException(u"The document is not a manifest [" + DWFString(name) + u"]");
    const Attributes attributes(list, prefixes());
    if (double version = 0; (m_providerFlags & eProvideVersion) && attributes.read(Attribute::version, version))
        _provide(&DWFManifestReader::provideVersion, version);
    if (const char* const id = attributes.find(Attribute::objectId); id && (m_providerFlags & eProvideObjectID))
        _provide(&DWFManifestReader::provideObjectID, id);
}

void DWFManifestReader::startList(std::string_view name, const char** attributes) {
    // With the provider flags 0x21, Sections gives 0x20 and is read, while Contents gives 0x40 &
    // 0x21 = 0 and is skipped like an unknown name.
    m_list = flagOf(&List::element, name) & m_providerFlags;
    if (!m_list) skipElement();
    if (m_list == eProvideContentPresentations)
        m_current = elementBuilder().buildPackageContentPresentations(attributes, m_packageReader);
}

void DWFManifestReader::startItem(const char** attributes) {
    switch (m_list) {
        case eProvideProperties: m_current = elementBuilder().buildProperty(attributes); break;
        case eProvideInterfaces: m_current = elementBuilder().buildInterface(attributes); break;
        case eProvideDependencies: m_current = elementBuilder().buildDependency(attributes); break;
        case eProvideContents: m_current = elementBuilder().buildContent(attributes, m_packageReader); break;
        case eProvideSections:
            m_current = m_packageReader ? m_packageReader->getSectionBuilder().buildSection(attributes, m_packageReader)
                                        : DWFSectionBuilder().buildSection(attributes, nullptr);
    }
}

void DWFManifestReader::startInSection(std::string_view name, const char** attributes) {
    if (m_list != eProvideSections || !m_current) return;
    // m_list shows that startItem() took the section case, so what m_current holds is a
    // DWFSection.
    auto& section = static_cast<DWFSection&>(*m_current);
    if (depth() == eInSection && name == Element::Source) {
        if (const auto source = elementBuilder().buildSource(attributes)) section.setSource(*source);
    } else if (depth() == eInToc && name == Element::Resource) {
        DWFResource* const resource = elementBuilder().buildResource(attributes, m_packageReader).release();
        adopt(resource, [&] { section.addResource(resource, true); });
    }
}

// Item must be the type that was built for the current m_list, since the cast checks nothing.
// m_current is empty afterwards, so the end of the enclosing list finds nothing to provide a
// second time.
template <class Item>
void DWFManifestReader::provideCurrent(Item* (DWFManifestReader::*operation)(Item*)) {
    _provideBuilt(operation, std::unique_ptr<Item>(static_cast<Item*>(m_current.release())));
}

void DWFManifestReader::onEndElement(std::string_view) {
    // Elements inside an item end at a greater depth and must not hand it over early.
    // Presentations are built at eList and the other objects at eItem, so both depths pass.
    if (!m_current || depth() > eItem) return;
    switch (m_list) {
        case eProvideProperties: return provideCurrent(&DWFManifestReader::provideProperty);
        case eProvideInterfaces: return provideCurrent(&DWFManifestReader::provideInterface);
        case eProvideDependencies: return provideCurrent(&DWFManifestReader::provideDependency);
        case eProvideContents: return provideCurrent(&DWFManifestReader::provideContent);
        case eProvideSections: return provideCurrent(&DWFManifestReader::provideSection);
        case eProvideContentPresentations: return provideCurrent(&DWFManifestReader::provideContentPresentations);
    }
}

// Drops an object whose end was not reached. m_list can stay, because startList() sets it before
// the next item is read.
void DWFManifestReader::onReset() { m_current.reset(); }

}  // namespace DWFPackaging
