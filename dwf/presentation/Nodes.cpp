#include "dwf/presentation/Nodes.h"

#include "dwf/package/Section.h"
#include "dwf/package/content/Content.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

void requireURI(const DWFString& uri, std::source_location caller = std::source_location::current()) {
    if (uri.empty()) throw DWFInvalidArgumentException(u"URI cannot be a null string", caller);
}

void writePropertyReferenceURI(DWFXMLSerializer& serializer, const DWFString& referenceID, const DWFString& uri) {
    serializer.startElement(Element::PropertyReferenceURI);
    serializer.addAttribute(Attribute::propertyReferenceID, referenceID);
    serializer.addAttribute(Attribute::uri, uri);
    serializer.endElement();
}

}  // namespace

struct ResourceLink::Target {
    DWFHeldPtr<DWFResource> resource;
    DWFHeldPtr<DWFSection> section;
};

ResourceLink::ResourceLink() = default;
ResourceLink::~ResourceLink() = default;

ResourceLink::Target& ResourceLink::target() {
    if (!m_target) m_target = std::make_unique<Target>();
    return *m_target;
}

void ResourceLink::setResource(DWFResource* resource) {
    if (resource || m_target) target().resource.reset(resource);
}

void ResourceLink::setResource(DWFResource* resource, DWFSection* section) {
    target().resource.reset(resource);
    target().section.reset(section);
}

DWFString ResourceLink::_buildResourceURI(DWFXMLSerializer& serializer) const {
    DWFString text;
    if (DWFSection* const section = m_target->section.get()) {
        if (section->name().empty()) section->rename(serializer.nextUUID(false));
        text = u"section=" + section->name() + u"&";
    }
    DWFResource& resource = *m_target->resource;
    if (resource.objectID().empty()) resource.setObjectID(serializer.nextUUID(true));
    return text + u"resource=" + resource.objectID();
}

void ResourceLink::write(DWFXMLSerializer& serializer, const char* attribute) {
    if (uri.empty() && m_target && m_target->resource) uri = _buildResourceURI(serializer);
    serializer.addAttribute(attribute, uri);
}

void DWFContentPresentationNode::setID(const DWFString& id) {
    if (id.empty()) throw DWFInvalidArgumentException(u"A null id cannot be assigned to a content presentation node");
    m_id = id;
}

void DWFContentPresentationNode::setDefaultIconResource(DWFResource* resource, DWFSection* section) {
    m_defaultIcon.setResource(resource, section);
}

void DWFContentPresentationNode::setActiveIconResource(DWFResource* resource, DWFSection* section) {
    m_activeIcon.setResource(resource, section);
}

void DWFContentPresentationNode::setExpandedIconResource(DWFResource* resource, DWFSection* section) {
    m_expandedIcon.setResource(resource, section);
}

void DWFContentPresentationNode::parseAttributeList(const char** list) {
    const Attributes attributes(list);
    if (const char* const id = attributes.find(Attribute::id)) setID(id);
    if (const char* const label = attributes.find(Attribute::label)) setLabel(label);
    if (bool hidden; attributes.readStrictly(Attribute::hidden, hidden)) setHidden(hidden);
    if (bool exclusive; attributes.readStrictly(Attribute::exclusivity, exclusive)) setExclusivity(exclusive);
    if (const char* const uri = attributes.find(Attribute::defaultIconURI)) setDefaultIconURI(uri);
    if (const char* const uri = attributes.find(Attribute::activeIconURI)) setActiveIconURI(uri);
    if (const char* const uri = attributes.find(Attribute::expandedIconURI)) setExpandedIconURI(uri);
}

void DWFContentPresentationNode::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    const bool opens = (flags & eSerializeDocument) && !(flags & eSerializeElementStarted);
    if (opens) serializer.startElement(Element::Node);
    if (flags & eSerializeDocument) {
        serializer.addAttribute(Attribute::id, ensureId(serializer));
        serializer.addAttribute(Attribute::label, m_label);
        if (m_exclusivity) serializer.addAttribute(Attribute::exclusivity, "true");
        if (m_hidden) serializer.addAttribute(Attribute::hidden, "true");
        m_defaultIcon.write(serializer, Attribute::defaultIconURI);
        m_activeIcon.write(serializer, Attribute::activeIconURI);
        m_expandedIcon.write(serializer, Attribute::expandedIconURI);
    }
    DWFContentPresentationNodeContainer::serializer().serializeXML(serializer, flags);
    if (opens) serializer.endElement();
}

DWFContentPresentationReferenceNode::DWFContentPresentationReferenceNode(DWFString label, DWFString id)
    : DWFContentPresentationNode(std::move(label), std::move(id)) {}

DWFContentPresentationReferenceNode::~DWFContentPresentationReferenceNode() = default;

void DWFContentPresentationReferenceNode::setContentElement(DWFContentElement* element) {
    m_element.reset(element);
    m_elementID = element ? element->id() : DWFString();
}

void DWFContentPresentationReferenceNode::setResourceURI(const DWFString& uri) {
    m_resource.uri = uri;
    m_resource.setResource(nullptr);
}

void DWFContentPresentationReferenceNode::setResource(DWFResource* resource) {
    m_resource.uri = {};
    m_resource.setResource(resource);
}

void DWFContentPresentationReferenceNode::setResource(DWFResource* resource, DWFSection* section) {
    m_resource.uri = {};
    m_resource.setResource(resource, section);
}

void DWFContentPresentationReferenceNode::setPropertyReferenceURI(const DWFString& referenceID, const DWFString& uri) {
    requireURI(uri);
    m_urisByID[referenceID] = uri;
}

void DWFContentPresentationReferenceNode::setPropertyReferenceURI(DWFPropertyReference* reference,
                                                                  const DWFString& uri) {
    requireURI(uri);
    if (!reference) return;
    m_urisByReference.add(reference, false);
    m_urisByReference.record(reference) = uri;
}

const DWFString& DWFContentPresentationReferenceNode::getPropertyReferenceURI(DWFPropertyReference* reference) {
    if (m_urisByReference.contains(reference)) return m_urisByReference.record(reference);
    const auto found = reference ? m_urisByID.find(reference->getID()) : m_urisByID.end();
    return found == m_urisByID.end() ? DWFString::Empty() : found->second;
}

void DWFContentPresentationReferenceNode::parseAttributeList(const char** list) {
    DWFContentPresentationNode::parseAttributeList(list);
    const Attributes attributes(list);
    attributes.read(Attribute::contentElementRefs, m_elementID);
    if (const char* const uri = attributes.find(Attribute::resourceURI)) setResourceURI(uri);
    if (const char* const uri = attributes.find(Attribute::uri)) setURI(uri);
}

void DWFContentPresentationReferenceNode::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (flags & eSerializeDocument) {
        const bool opens = !(flags & eSerializeElementStarted);
        if (opens) serializer.startElement(Element::ReferenceNode);
        _serializeAttributes(serializer);
        DWFContentPresentationNode::serializeXML(serializer, flags | eSerializeElementStarted);
        if (opens) writePropertyReferenceURIs(serializer);
        if (opens) serializer.endElement();
    } else if (flags & eSerializeDescriptor) {
        if (m_element && m_element->content())
            if (DWFResource* const resource = _getOwningResource()) resource->addContentID(m_element->content()->id());
        DWFContentPresentationNode::serializeXML(serializer, flags);
    }
}

void DWFContentPresentationReferenceNode::_serializeAttributes(DWFXMLSerializer& serializer) {
    serializer.addAttribute(Attribute::contentElementRefs, m_elementID);
    m_resource.write(serializer, Attribute::resourceURI);
    serializer.addAttribute(Attribute::uri, m_uri);
}

void DWFContentPresentationReferenceNode::writePropertyReferenceURIs(DWFXMLSerializer& serializer) {
    if (m_urisByReference.empty() && m_urisByID.empty()) return;
    serializer.startElement(Element::PropertyReferenceURIs);
    for (DWFPropertyReference* reference : m_urisByReference)
        writePropertyReferenceURI(serializer, reference->ensureId(serializer), m_urisByReference.record(reference));
    for (const auto& [id, uri] : m_urisByID) writePropertyReferenceURI(serializer, id, uri);
    serializer.endElement();
}

DWFResource* DWFContentPresentationReferenceNode::_getOwningResource() const {
    DWFContentPresentationNodeContainer* container = getContainer();
    while (auto* const parent = dynamic_cast<DWFContentPresentationNode*>(container))
        container = parent->getContainer();
    auto* const view = dynamic_cast<DWFContentPresentationView*>(container);
    auto* const presentation = view ? dynamic_cast<DWFContentPresentation*>(view->getContainer()) : nullptr;
    return presentation ? dynamic_cast<DWFResource*>(presentation->getContainer()) : nullptr;
}

}  // namespace DWFPackaging
