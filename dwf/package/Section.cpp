/*
 * Holds a section's identity, moves it in and out of the package's XML and takes in its
 * descriptor. For a manifest entry, DWFSectionBuilder reads the attributes, picks the factory for
 * the type and has it build the section. Descriptor reading goes from resource to stream to
 * reader. Resources described there are taken in by keepResource(), where m_keepingEdits decides
 * whether a caller's changes win. serializeXML() goes the other way and writes either the manifest
 * entry or the descriptor's content. rename(), assignment and parseAttributeList() end in
 * _notifyRenamed(), so that sinks can file the section anew.
 */
#include "dwf/package/Section.h"

#include <typeinfo>

#include "dwf/package/content/ContentManager.h"
#include "dwf/package/reader/SectionDescriptorReader.h"

namespace DWFPackaging {
namespace {

using namespace DWFXML;

void readIdentity(const Attributes& attributes, DWFString& type, DWFString& name, DWFString& title) {
    attributes.read(Attribute::type, type);
    attributes.read(Attribute::name, name);
    attributes.read(Attribute::title, title);
}

}  // namespace

DWFSection::DWFSection(DWFString type, DWFString name, DWFString title, DWFPackageReader* reader)
    : m_name(std::move(name)),
      m_type(std::move(type)),
      m_title(std::move(title)),
      m_plotOrder(-1),
      m_packageReader(reader) {}

DWFSection::DWFSection(DWFPackageReader* reader) : m_packageReader(reader) {}

// No reader is passed, so m_packageReader stays null. The name stays empty until rename() builds
// it from the type.
DWFSection::DWFSection(DWFString type, DWFString title, DWFString objectID, double version, double plotOrder,
                       const DWFSource& source)
    : m_objectID(std::move(objectID)),
      m_version(version),
      m_type(std::move(type)),
      m_title(std::move(title)),
      m_plotOrder(plotOrder),
      m_source(source) {}

// Default construction comes first, so that whatever assignment leaves alone has its initial
// value. The new section has no sinks yet, so the notification at the end of the assignment
// reaches nobody.
DWFSection::DWFSection(const DWFSection& other) : DWFSection() { *this = other; }

DWFSection& DWFSection::operator=(const DWFSection& other) {
    m_type = other.m_type;
    m_name = other.m_name;
    m_title = other.m_title;
    // Takes over the pointer alone. The callback inside m_labelIcon captures this section, and
    // must go on writing to this section's m_labelIconID.
    m_labelIcon.reset(other.m_labelIcon.get());
    m_objectID = other.m_objectID;
    m_version = other.m_version;
    m_plotOrder = other.m_plotOrder;
    m_source = other.m_source;
    m_packageReader = other.m_packageReader;
    m_contentManager.reset(other.m_contentManager.get());
    m_publishOptions = other.m_publishOptions;
    m_presentationsLoaded = other.m_presentationsLoaded;
    _notifyRenamed();
    return *this;
}

// Derived parts are already destroyed here, so whoever is told may treat the object only as a
// DWFSection.
DWFSection::~DWFSection() { _notifyDelete(); }

void DWFSection::rename(const DWFString& suffix) {
    // Built from the type, not from the old name: with type "T", renaming to "1" and then to "2"
    // gives "T_2", not "T_1_2".
    m_name = m_type + u"_" + suffix;
    _notifyRenamed();
}

void DWFSection::_notifyRenamed() {
    // A sink must not add or remove sinks while it is being told, as that would invalidate this
    // loop's iterator.
    for (RenameSink* sink : m_renameSinks) sink->notifyRenamed(*this);
}

void DWFSection::setContentManager(DWFContentManager* manager) { m_contentManager.reset(manager); }

std::unique_ptr<DWFInputStream> DWFSection::openDocument(DWFResource& resource) {
    // A missing stream becomes an exception here, so callers can dereference the result without a
    // check.
    auto stream = resource.getInputStream(false);
    if (!stream) throw DWFDoesNotExistException(u"The package has no document for the resource " + resource.href());
    return stream;
}

DWFResource* DWFSection::readDescriptor(DWFSectionDescriptorReader* reader) {
    if (!reader) throw DWFInvalidArgumentException(u"A section descriptor reader interface must be provided");
    // Only the first resource with this role is read.
    const auto descriptors = findResourcesByRole(Role::Descriptor);
    if (!descriptors->valid()) throw DWFDoesNotExistException(u"This section does not have a descriptor");

    // The document may list itself, and so replace the resource that it is read from.
    const DWFString href = descriptors->get()->href();
    readDescriptor(*reader, *descriptors->get());
    return findResourceByHREF(href);
}

void DWFSection::readDescriptor(DWFSectionDescriptorReader& reader, DWFResource& resource) {
    readDescriptor(reader, *openDocument(resource));
}

void DWFSection::readDescriptor(DWFSectionDescriptorReader& reader, DWFInputStream& stream) { reader.parse(stream); }

void DWFSection::readDescriptorKeepingEdits() {
    // The flag must not outlive this call, or a later plain readDescriptor() would also put edits
    // before stored values. It is therefore cleared on both ways out.
    m_keepingEdits = true;
    try {
        readDescriptor();
    } catch (...) {
        m_keepingEdits = false;
        throw;
    }
    m_keepingEdits = false;
}

DWFResource* DWFSection::keepResource(DWFResource* resource) {
    if (m_keepingEdits && resource) {
        // Owns the resource until the release below, so that an early return or an exception
        // deletes it.
        std::unique_ptr<DWFResource> described(resource);
        DWFResource* const held = findResourceByHREF(resource->href());
        // The manifest makes plain resources, so any other is the caller's or has been described before.
        const bool isListed = held && held->packageReader() == m_packageReader && typeid(*held) == typeid(DWFResource);
        // Whatever the caller put in or gave up wins over the descriptor. If nothing is held under
        // this href and nothing was given up, the test fails and the resource is added as new.
        if (!isListed && (held || wasGivenUp(resource->href()))) return nullptr;
        if (isListed) resource->takeEditsFrom(*held);
        // Must happen while `held` still exists. Otherwise the icon would go with the replaced
        // entry and leave just its id behind.
        if (isListed && held == m_labelIcon.get()) m_labelIcon.reset(resource);
        (void)described.release();
    }
    adopt(resource, [&] { addResource(resource, true); });
    return resource;
}

void DWFSection::parseAttributeList(const char** list) {
    // Writes m_title directly, so a title from the manifest does not set m_titleSet and count as a
    // caller's edit.
    readIdentity(Attributes(list, kManifestPrefixes), m_type, m_name, m_title);
    _notifyRenamed();
}

void DWFSection::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    setContainerName(name());
    // With both flags set, only the manifest entry is written.
    if (flags & eManifest) {
        writeManifestEntry(serializer, flags);
    } else if ((flags & eDescriptor) && publishOptions().bWriteDescriptor) {
        // Has to come before serializeProperties(), which would otherwise miss the label, icon and
        // URI.
        addHiddenProperties(serializer);
        serializeProperties(serializer, flags);
        DWFResourceContainer::serializer().serializeXML(serializer, flags);
    }
}

void DWFSection::writeManifestEntry(DWFXMLSerializer& serializer, unsigned flags) {
    serializer.startElement(Element::Section, Prefix::dwf);
    // Attributes go before any child element, because a child closes the start tag.
    serializer.addAttribute(Attribute::type, m_type);
    serializer.addAttribute(Attribute::name, name());
    serializer.addAttribute(Attribute::title, title());
    m_source.serializeXML(serializer, flags);
    if (publishOptions().bResourcesInManifest) DWFResourceContainer::serializer().serializeXML(serializer, flags);
    serializer.endElement();
}

// The property that a value was read from, or is yet to be, would bring it back after it has been cleared.
void DWFSection::setHidden(DWFString& member, const char16_t* name, const DWFString& value) {
    // Taken before the assignment, which may empty the member.
    const bool wasSet = !member.empty();
    member = value;
    if (!member.empty()) {
        m_clearedProperties.erase(name);
        return;
    }
    // Recorded even if nothing was set, since the descriptor may not have been read yet and
    // wasCleared() must still report the caller's wish.
    m_clearedProperties.insert(name);
    if (!wasSet) return;
    for (DWFProperty* property : getProperties())
        if (property->name() == name) removeProperty(property, true);
}

void DWFSection::addHiddenProperties(DWFXMLSerializer& serializer) {
    // An icon without an id would give an empty value below, and `add` would drop the reference.
    if (m_labelIcon && m_labelIcon->objectID().empty()) m_labelIcon->setObjectID(serializer.nextUUID(true));

    const auto add = [this](const char16_t* name, const DWFString& value) {
        if (!value.empty()) addProperty(name, value, HiddenProperty::Category);
    };
    add(HiddenProperty::Label, m_label);
    add(HiddenProperty::LabelIconResourceID, m_labelIcon ? m_labelIcon->objectID() : m_labelIconID);
    add(HiddenProperty::InitialURI, m_initialURI);
}

std::unique_ptr<DWFSection> DWFSection::Factory::build(const DWFString& type, const DWFString& name,
                                                       const DWFString& title, DWFPackageReader* reader) {
    return std::make_unique<DWFSection>(type, name, title, reader);
}

std::unique_ptr<DWFSection> DWFSection::Factory::build(const DWFString& name, const DWFString& title,
                                                       DWFPackageReader* reader) {
    // Goes through the virtual overload, so a factory that overrides only that one serves both.
    return build(m_type, name, title, reader);
}

std::unique_ptr<DWFSection::Factory> DWFSectionBuilder::addFactory(std::unique_ptr<DWFSection::Factory> factory) {
    if (!factory) throw DWFInvalidArgumentException(u"No factory provided");
    // The swap leaves the former factory in the parameter, or null if the type is new.
    m_factories[factory->type()].swap(factory);
    return factory;
}

std::unique_ptr<DWFSection::Factory> DWFSectionBuilder::removeFactory(const DWFString& type) {
    auto entry = m_factories.extract(type);
    return entry ? std::move(entry.mapped()) : nullptr;
}

std::unique_ptr<DWFSection> DWFSectionBuilder::buildSection(const DWFString& type, const DWFString& name,
                                                            const DWFString& title, DWFPackageReader* reader) {
    const auto entry = m_factories.find(type);
    // An unknown type keeps its name in a plain section. A registered factory needs no type
    // argument, as it is filed under its own.
    return entry == m_factories.end() ? DWFSection::Factory(type).build(name, title, reader)
                                      : entry->second->build(name, title, reader);
}

std::unique_ptr<DWFSection> DWFSectionBuilder::buildSection(const char** attributes, DWFPackageReader* reader) {
    DWFString type, name, title;
    readIdentity(Attributes(attributes, kManifestPrefixes), type, name, title);
    return buildSection(type, name, title, reader);
}

}  // namespace DWFPackaging
