#include "dwf/presentation/ContentPresentation.h"

#include "dwfcore/Attributes.h"

namespace DWFPackaging {

using namespace DWFXML;

void DWFPropertyReference::setTarget(Target target, std::source_location caller) {
    if (target.name.empty()) throw DWFInvalidArgumentException(u"A non-null property name must be provided", caller);
    m_target = std::move(target);
}

void DWFPropertyReference::setReference(const DWFString& name, const DWFString& category, const DWFString& label) {
    setTarget({{}, {}, name, category, label});
}

void DWFPropertyReference::setReferenceWithSetID(const DWFString& setID, const DWFString& name,
                                                 const DWFString& category, const DWFString& label) {
    if (setID.empty()) throw DWFInvalidArgumentException(u"A non-null property set id must be provided");
    setTarget({setID, {}, name, category, label});
}

void DWFPropertyReference::setReferenceWithSchemaID(const DWFString& schemaID, const DWFString& name,
                                                    const DWFString& category, const DWFString& label) {
    if (schemaID.empty()) throw DWFInvalidArgumentException(u"A non-null property schema id must be provided");
    setTarget({{}, schemaID, name, category, label});
}

void DWFPropertyReference::parseAttributeList(const char** list) {
    const Attributes attributes(list);
    if (const char* const id = attributes.find(Attribute::id)) setID(id);

    const DWFString name = attributes.find(Attribute::name);
    const DWFString category = attributes.find(Attribute::category);
    const DWFString label = attributes.find(Attribute::label);
    if (const char* const set = attributes.find(Attribute::setId))
        setReferenceWithSetID(set, name, category, label);
    else if (const char* const schema = attributes.find(Attribute::schemaId))
        setReferenceWithSchemaID(schema, name, category, label);
    else
        setReference(name, category, label);
}

void DWFPropertyReference::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (!(flags & eSerializeDocument) || m_target.name.empty()) return;
    const bool opens = !(flags & eSerializeElementStarted);
    if (opens) serializer.startElement(Element::PropertyReference);
    serializer.addAttribute(Attribute::id, ensureId(serializer));
    serializer.addAttribute(Attribute::setId, m_target.setID);
    serializer.addAttribute(Attribute::schemaId, m_target.schemaID);
    serializer.addAttribute(Attribute::name, m_target.name);
    serializer.addAttribute(Attribute::category, m_target.category);
    serializer.addAttribute(Attribute::label, m_target.label);
    if (opens) serializer.endElement();
}

void DWFContentPresentationView::setID(const DWFString& id) {
    if (id.empty()) throw DWFInvalidArgumentException(u"A null id cannot be assigned to a content presentation view");
    m_id = id;
}

bool DWFContentPresentationView::setPropertySetID(const DWFString& id, bool useDefaultPropertyIfMissing) {
    if (id.empty()) throw DWFInvalidArgumentException(u"Property Set ID cannot be NULL");
    m_setID = id;
    m_schemaID = {};
    return m_useDefault = useDefaultPropertyIfMissing;
}

bool DWFContentPresentationView::setPropertySchemaID(const DWFString& id, bool useDefaultPropertyIfMissing) {
    if (id.empty()) throw DWFInvalidArgumentException(u"Property Schema ID cannot be NULL");
    m_schemaID = id;
    m_setID = {};
    return m_useDefault = useDefaultPropertyIfMissing;
}

void DWFContentPresentationView::parseAttributeList(const char** list) {
    const Attributes attributes(list);
    if (const char* const id = attributes.find(Attribute::id)) setID(id);
    if (const char* const label = attributes.find(Attribute::label)) setLabel(label);
    if (bool hidden; attributes.readStrictly(Attribute::hidden, hidden)) setHidden(hidden);

    // Left unsaid, the flag is set for a set id and clear for a schema id.
    bool useDefault = false;
    const bool stated = attributes.readStrictly(Attribute::useDefaultPropertyIfMissing, useDefault);
    if (const char* const set = attributes.find(Attribute::setId)) setPropertySetID(set, useDefault || !stated);
    if (const char* const schema = attributes.find(Attribute::schemaId)) setPropertySchemaID(schema, useDefault);
}

void DWFContentPresentationView::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (flags & eSerializeDocument) {
        serializer.startElement(Element::View);
        serializer.addAttribute(Attribute::id, ensureId(serializer));
        serializer.addAttribute(Attribute::label, m_label);
        serializer.addAttribute(Attribute::setId, m_setID);
        serializer.addAttribute(Attribute::schemaId, m_schemaID);
        if (!m_setID.empty() || !m_schemaID.empty())
            serializer.addAttribute(Attribute::useDefaultPropertyIfMissing, m_useDefault ? "true" : "false");
        if (m_hidden) serializer.addAttribute(Attribute::hidden, "true");
    }
    DWFPropertyReferenceContainer::serializer().serializeXML(serializer, flags);
    DWFContentPresentationNodeContainer::serializer().serializeXML(serializer, flags);
    if (flags & eSerializeDocument) serializer.endElement();
}

void DWFContentPresentation::setID(const DWFString& id) {
    if (id.empty()) throw DWFInvalidArgumentException(u"A null id cannot be assigned to a content presentation");
    m_id = id;
}

void DWFContentPresentation::parseAttributeList(const char** list) {
    const Attributes attributes(list);
    if (const char* const id = attributes.find(Attribute::id)) setID(id);
    if (const char* const label = attributes.find(Attribute::label)) setLabel(label);
}

void DWFContentPresentation::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (flags & eSerializeDocument) {
        serializer.startElement(Element::Presentation);
        serializer.addAttribute(Attribute::id, ensureId(serializer));
        serializer.addAttribute(Attribute::label, m_label);
    }
    DWFContentPresentationViewContainer::serializer().serializeXML(serializer, flags);
    if (flags & eSerializeDocument) serializer.endElement();
}

}  // namespace DWFPackaging
