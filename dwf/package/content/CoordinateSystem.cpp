#include "dwf/package/content/CoordinateSystem.h"

#include "dwfcore/Attributes.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

constexpr std::string_view kPublished = "published";
constexpr std::string_view kMarkedUp = "markedup";
constexpr const char* kOriginAttributes[] = {Attribute::originX, Attribute::originY, Attribute::originZ};

}  // namespace

DWFCoordinateSystem::DWFCoordinateSystem(teType type, const tOrigin& origin, const tRotation& rotation,
                                         const DWFString& name, const DWFString& objectID) {
    set(type, origin, rotation, name, objectID);
}

DWFCoordinateSystem::DWFCoordinateSystem(const DWFCoordinateSystem& other) : DWFCoordinateSystem() { *this = other; }

DWFCoordinateSystem& DWFCoordinateSystem::operator=(const DWFCoordinateSystem& other) {
    set(other.m_type, other.m_origin, other.m_rotation, other.m_name, other.m_objectID);
    return *this;
}

void DWFCoordinateSystem::set(teType type, const tOrigin& origin, const tRotation& rotation, const DWFString& name,
                              const DWFString& objectID) {
    m_type = type;
    m_origin = origin;
    m_rotation = rotation;
    m_name = name;
    m_objectID = objectID;
}

void DWFCoordinateSystem::parseAttributeList(const char** list) {
    const Attributes attributes(list, kCommonPrefixes);
    if (const char* const type = attributes.find(Attribute::type)) m_type = type == kPublished ? ePublished : eMarkedUp;
    for (size_t axis = 0; axis < m_origin.size(); ++axis) attributes.read(kOriginAttributes[axis], m_origin[axis]);
    attributes.read(Attribute::rotation, m_rotation);
    attributes.read(Attribute::name, m_name);
    attributes.read(Attribute::id, m_objectID);
}

void DWFCoordinateSystem::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (m_objectID.empty()) m_objectID = serializer.nextUUID(true);

    serializer.startElement(Element::CoordinateSystem, descriptorPrefix(flags));
    serializer.addAttribute(Attribute::type, m_type == ePublished ? kPublished : kMarkedUp);
    for (size_t axis = 0; axis < m_origin.size(); ++axis)
        serializer.addAttribute(kOriginAttributes[axis], m_origin[axis]);
    serializer.addAttribute(Attribute::rotation, m_rotation.data(), m_rotation.size());
    serializer.addAttribute(Attribute::name, m_name);
    serializer.addAttribute(Attribute::id, m_objectID);
    serializeProperties(serializer, flags);
    serializer.endElement();
}

}  // namespace DWFPackaging
