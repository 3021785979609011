// Identity, lookups and writing. The other sources whose names begin with "Content" hold the rest of the class.

#include "dwf/package/content/Content.h"

#include "dwf/package/content/ContentManager.h"
#include "dwfcore/MIME.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

constexpr char16_t kDocumentSuffix[] = u".content.xml";
constexpr char16_t kSchema[] = u"DWF-Content:";
constexpr char kSchemaPath[] = "/global/dwf/content.xsd";

// The member pointer picks the back references to read, so one template serves all the
// find...By...() methods. Their overloads for an id pass on the result of a lookup, so an unknown
// id arrives here as null and gives null.
template <class Holder, class Other>
IteratorPtr<Other*> referrersOf(const Holder* element, Links<Holder, Other> Holder::*referrers) {
    return element ? iteratorUnlessEmpty((element->*referrers).toVector()) : nullptr;
}

// Throws in the middle of the section when an id is repeated, so the serializer has by then
// received part of the document.
template <class Kind>
void writeSection(DWFXMLSerializer& serializer, unsigned flags, const char* name, const IdTable<Kind>& table) {
    if (table.empty()) return;
    serializer.startElement(name, Prefix::dwf);
    std::set<std::u16string_view> ids;  // setId() can repeat one, and a reader would keep only the last
    for (Kind* element : table.items()) {
        // Elements without an id are not compared. The set holds views into the ids, which must
        // not change while the loop runs.
        if (!element->id().empty() && !ids.insert(element->id().view()).second)
            throw DWFUnexpectedException(u"Two elements have the same id [" + element->id() + u"]");
        // Comes after the check, so that the id of a child object is compared too, although its
        // parent writes it.
        if constexpr (std::is_same_v<Kind, DWFObject>)
            if (element->parent()) continue;  // written inside that
        element->serializeProperties(serializer, flags);
    }
    serializer.endElement();
}

}  // namespace

DWFContent::DWFContent(DWFPackageReader* reader, const DWFString& id) : m_id(id), m_reader(reader) {
    if (!reader)
        throw DWFInvalidArgumentException(u"The package reader pointer cannot be NULL in the content constructor.");
    // Without an id the href stays empty here, for parseAttributeList() or getHRef() to fill.
    if (!id.empty()) m_href = id + kDocumentSuffix;
}

// Counts as loaded at once, since there is no document to read. m_reader stays null, and setID()
// goes by that.
DWFContent::DWFContent(DWFContentManager* manager, const DWFString& id) : m_loaded(true) {
    if (!manager)
        throw DWFInvalidArgumentException(u"The content manager pointer cannot be NULL in the content constructor.");
    setContentManager(manager);
    setID(id.empty() ? manager->getIDProvider()->next(false) : id);
}

DWFContent::~DWFContent() {
    // False makes it delete everything even when instances have changed. The elements are gone
    // before _notifyDelete() runs.
    DWFContent::unload(false);
    _notifyDelete();
}

void DWFContent::setID(const DWFString& id) {
    if (id.empty()) return;
    m_id = id;
    // With a reader the href names a document that is already stored, so a new id must not change
    // it. For writing, the id "b" gives "b.content.xml".
    if (!m_reader) m_href = m_id + kDocumentSuffix;
}

DWFString DWFContent::getHRef() {
    if (m_href.empty()) m_href = m_id + kDocumentSuffix;
    return m_href;
}

void DWFContent::setContentManager(DWFContentManager* manager) { m_manager.reset(manager); }

DWFUUID* DWFContent::getIDProvider() const {
    if (!m_manager) throw DWFNullPointerException(u"ContentManager was not set for Content");
    return m_manager->getIDProvider();
}

const DWFXMLNamespace& DWFContent::addNamespace(const DWFString& prefix, const DWFString& xmlns) {
    return m_namespaces.add(prefix, xmlns);
}

// Ids are unique only within a kind. If an object and a class both have the id "7", this finds the
// object.
DWFContentElement* DWFContent::findElement(const DWFString& id) const {
    if (DWFObject* const object = findObject(id)) return object;
    if (DWFGroup* const group = findGroup(id)) return group;
    if (DWFEntity* const entity = findEntity(id)) return entity;
    if (DWFFeature* const feature = findFeature(id)) return feature;
    return findClass(id);
}

DWFRenderable* DWFContent::findRenderable(const DWFString& id) const {
    if (DWFObject* const object = findObject(id)) return object;
    return findFeature(id);
}

IteratorPtr<DWFClass*> DWFContent::findClassesByBaseClass(DWFClass* base) const {
    return referrersOf(base, &DWFClass::m_derivedClasses);
}

IteratorPtr<DWFEntity*> DWFContent::findEntitiesByClass(DWFClass* element) const {
    return referrersOf(element, &DWFClass::m_entities);
}

IteratorPtr<DWFFeature*> DWFContent::findFeaturesByClass(DWFClass* element) const {
    return referrersOf(element, &DWFClass::m_features);
}

IteratorPtr<DWFObject*> DWFContent::findObjectsByEntity(DWFEntity* entity) const {
    return referrersOf(entity, &DWFEntity::m_objects);
}

IteratorPtr<DWFEntity*> DWFContent::findEntitiesByFeature(DWFFeature* feature) const {
    return referrersOf(feature, &DWFFeature::m_entities);
}

IteratorPtr<DWFObject*> DWFContent::findObjectsByFeature(DWFFeature* feature) const {
    return referrersOf(feature, &DWFFeature::m_objects);
}

IteratorPtr<DWFGroup*> DWFContent::findGroupsByElement(DWFContentElement* element) const {
    return referrersOf(element, &DWFContentElement::m_groups);
}

void DWFContent::parseAttributeList(const char** list) {
    const Attributes attributes(list, kManifestPrefixes);
    attributes.read(Attribute::href, m_href);
    attributes.read(Attribute::contentId, m_id);
    // An id that is present wins over the name of the document, and without an href there is
    // nothing to derive one from.
    if (m_href.empty() || !m_id.empty()) return;

    // The id is what stands before the suffix: "ab.content.xml" gives "ab". An href without the
    // suffix, such as "ab.xml", throws.
    const size_t suffix = m_href.view().find(kDocumentSuffix);
    if (suffix == std::u16string_view::npos) throw DWFUnexpectedException(u"The content ID could not be determined");
    m_id = m_href.view().substr(0, suffix);
}

void DWFContent::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    // The first document flag that matches decides, so eManifest wins over eContent. With none of
    // the three nothing is written.
    if (flags & eManifest)
        writeManifestEntry(serializer);
    else if (flags & eContent)
        writeDocument(serializer, flags);
    else if (flags & eSectionContent)
        writeInstances(serializer, flags);
}

void DWFContent::writeManifestEntry(DWFXMLSerializer& serializer) {
    serializer.startElement(Element::Content, Prefix::dwf);
    // getHRef() stores the name that it makes from the id, so writing the entry can fill m_href.
    serializer.addAttribute(Attribute::href, getHRef());
    serializer.addAttribute(Attribute::contentId, m_id);
    serializer.addAttribute(Attribute::mime, DWFMIME::kXML);
    serializer.endElement();
}

void DWFContent::writeDocument(DWFXMLSerializer& serializer, unsigned flags) {
    m_namespaces.startRoot(serializer, Element::Content, namespaceXML(flags), kSchema, kSchemaPath, version());
    // Each kind comes after those that it refers to: entities after classes and features, objects
    // after entities. The order matters to the reader, which throws for an object whose entity is
    // unknown. References within one section, such as those to base classes, can wait for its end.
    writeSection(serializer, flags, Element::SharedProperties, m_sharedProperties);
    writeSection(serializer, flags, Element::Classes, m_classes);
    writeSection(serializer, flags, Element::Features, m_features);
    writeSection(serializer, flags, Element::Entities, m_entities);
    writeSection(serializer, flags, Element::Objects, m_objects);
    writeSection(serializer, flags, Element::Groups, m_groups);
    serializer.endElement();
}

void DWFContent::writeInstances(DWFXMLSerializer& serializer, unsigned flags) {
    // setCurrentResourceID() has to come first. A resource without a list writes nothing, not even
    // the element; findInstancesByResourceID() below would throw for it.
    if (m_currentResourceID.empty() || !isResourceLoaded(m_currentResourceID)) return;
    serializer.startElement(Element::Instances, namespaceXML(flags));
    for (DWFInstance* instance : findInstancesByResourceID(m_currentResourceID))
        instance->serializeXML(serializer, flags);
    serializer.endElement();
}

}  // namespace DWFPackaging
