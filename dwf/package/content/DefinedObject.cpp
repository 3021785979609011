#include "dwf/package/content/DefinedObject.h"

#include <atomic>

#include "dwfcore/Attributes.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

void requireNodes(const DWFString& nodes, std::source_location caller = std::source_location::current()) {
    if (nodes.empty()) throw DWFInvalidArgumentException(u"Instance node must be specified", caller);
}

DWFString joined(const std::vector<DWFString>& ids) {
    DWFString text;
    for (const DWFString& id : ids) appendToIdList(text, id);
    return text;
}

}  // namespace

DWFDefinedObject::~DWFDefinedObject() = default;

void DWFDefinedObject::addPropertyRef(const char* id) {
    if (id) m_propertyRefs.emplace_back(id);
}

std::unique_ptr<DWFDefinedObjectInstance> DWFDefinedObject::instance(const DWFString& nodes) {
    requireNodes(nodes);
    auto instance = std::make_unique<DWFDefinedObjectInstance>(*this, nodes);
    m_instances[nodes].reset(instance.get());
    return instance;
}

DWFDefinedObjectInstance* DWFDefinedObject::getInstance(const DWFString& nodes) const {
    requireNodes(nodes);
    const auto found = m_instances.find(nodes);
    return found == m_instances.end() ? nullptr : found->second.get();
}

void DWFDefinedObject::removeInstance(const DWFString& nodes) { m_instances.erase(nodes); }

void DWFDefinedObject::addChild(DWFDefinedObject* child, unsigned key) {
    if (child) m_children.emplace(std::piecewise_construct, std::tuple(key), std::tuple())->second.reset(child);
}

void DWFDefinedObject::parseAttributeList(const char** attributes) {
    if (const char* const id = Attributes(attributes, kCommonPrefixes).find(Attribute::id)) setId(id);
}

void DWFDefinedObject::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    serializer.startElement(Element::Object, descriptorPrefix(flags));
    serializer.addAttribute(Attribute::id, id());
    writeChildrenAndProperties(serializer, flags, {});
    serializer.endElement();
}

void DWFDefinedObject::writeChildrenAndProperties(DWFXMLSerializer& serializer, unsigned flags,
                                                  const std::vector<DWFString>& childIDs) {
    DWFString children = joined(childIDs);
    for (const auto& [key, child] : m_children)
        if (child) appendToIdList(children, child->ensureId(serializer));
    serializer.addAttribute(Attribute::children, children);

    if (!m_propertyRefs.empty()) {
        serializer.startElement(Element::Properties, propertyPrefix(flags));
        serializer.addAttribute(Attribute::refs, joined(m_propertyRefs));
        serializer.endElement();
    }
    serializeProperties(serializer, flags);
}

DWFDefinedObjectInstance::DWFDefinedObjectInstance(DWFDefinedObject& object, DWFString nodes)
    : m_nodes(std::move(nodes)) {
    setObject(&object);
}

void DWFDefinedObjectInstance::renumber() {
    static std::atomic<uint64_t> last = 0;
    setId(std::to_string(++last));
    m_numbered = true;
}

IteratorPtr<DWFDefinedObjectInstance*> DWFDefinedObjectInstance::getResolvedChildren() const {
    std::vector<DWFDefinedObjectInstance*> children;
    for (const auto& [id, child] : m_resolvedChildren)
        if (child) children.push_back(child.get());
    return iteratorOver(std::move(children));
}

void DWFDefinedObjectInstance::resolveChild(DWFDefinedObjectInstance* child) {
    if (child) m_resolvedChildren[child->id()].reset(child);
}

void DWFDefinedObjectInstance::parseAttributeList(const char** list) {
    DWFDefinedObject::parseAttributeList(list);
    const Attributes attributes(list, kCommonPrefixes);
    attributes.read(Attribute::object, m_objectID);
    attributes.read(Attribute::nodes, m_nodes);
    if (const char* const children = attributes.find(Attribute::children))
        for (const std::string_view child : splitAtSpaces(children)) m_childIDs.emplace_back(child);
    if (id().empty()) renumber();
}

void DWFDefinedObjectInstance::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (m_objectID.empty() && m_object) m_objectID = m_object->id();

    serializer.startElement(Element::Instance, descriptorPrefix(flags));
    writeId(serializer);
    serializer.addAttribute(Attribute::object, m_objectID);
    serializer.addAttribute(Attribute::nodes, m_nodes);
    writeChildrenAndProperties(serializer, flags, m_childIDs);
    serializer.endElement();
}

}  // namespace DWFPackaging
