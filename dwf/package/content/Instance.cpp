#include "dwf/package/content/Instance.h"

#include "dwfcore/Attributes.h"

namespace DWFPackaging {

using namespace DWFXML;

DWFInstance::DWFInstance(DWFString id, DWFRenderable* renderable, int32_t node, unsigned graphicsAttributes,
                         int32_t geometricVariation)
    : m_id(std::move(id)),
      m_node(node),
      m_geometricVariation(geometricVariation),
      m_visible(graphicsAttributes & eVisible),
      m_transparent(graphicsAttributes & eTransparent) {
    if (graphicsAttributes > (eVisible | eTransparent))
        throw DWFUnexpectedException(u"Unknown graphics attributes provided to the instance constructor");
    if (renderable) m_renderable.add(renderable->m_instances);
}

void DWFInstance::parseAttributeList(const char** list) {
    const Attributes attributes(list);
    attributes.read(Attribute::id, m_id);
    attributes.read(Attribute::node, m_node);
    attributes.readStrictly(Attribute::visible, m_visible);
    attributes.readStrictly(Attribute::transparent, m_transparent);
    attributes.read(Attribute::geometricVariation, m_geometricVariation);
}

void DWFInstance::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (!(flags & eSectionContent)) return;
    if (!renderable()) throw DWFNullPointerException(u"The renderable reference in object should not be NULL");

    serializer.startElement(Element::Instance, Prefix::dwf);
    serializer.addAttribute(Attribute::id, m_id);
    serializer.addAttribute(Attribute::renderableRef, renderable()->ensureId(serializer));
    serializer.addAttribute(Attribute::node, m_node);
    if (!m_visible) serializer.addAttribute(Attribute::visible, "false");
    if (m_transparent) serializer.addAttribute(Attribute::transparent, "true");
    if (m_geometricVariation != kNoVariation)
        serializer.addAttribute(Attribute::geometricVariation, m_geometricVariation);
    serializer.endElement();
}

}  // namespace DWFPackaging
