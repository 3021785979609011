#pragma once

// A frame of reference of a graphic resource, with properties of its own. Not thread-safe.

#include <array>

#include "dwf/package/utility/PropertyContainer.h"

namespace DWFPackaging {

class DWFCoordinateSystem : public DWFPropertyContainer, public DWFXMLBuildable, public DWFXMLSerializable {
public:
    enum teType : unsigned {
        ePublished = 0,  // the one in which the graphics were published
        eMarkedUp = 1,   // added later, by annotation
    };
    using tOrigin = std::array<double, 3>;
    // A 3 by 3 matrix, in the order in which documents list it.
    using tRotation = std::array<double, 9>;

    DWFCoordinateSystem() = default;
    DWFCoordinateSystem(teType type, const tOrigin& origin, const tRotation& rotation, const DWFString& name,
                        const DWFString& objectID);
    // Neither copies the properties.
    DWFCoordinateSystem(const DWFCoordinateSystem& other);
    DWFCoordinateSystem& operator=(const DWFCoordinateSystem& other);

    void set(teType type, const tOrigin& origin, const tRotation& rotation, const DWFString& name,
             const DWFString& objectID);

    teType type() const { return m_type; }
    const tOrigin& origin() const { return m_origin; }
    const tRotation& rotation() const { return m_rotation; }
    const DWFString& name() const { return m_name; }
    // The "id" of the element; id() is that of its properties. Writing gives one to a system that has none.
    const DWFString& objectID() const { return m_objectID; }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    teType m_type = ePublished;
    tOrigin m_origin = {};
    tRotation m_rotation = {1, 0, 0, 0, 1, 0, 0, 0, 1};
    DWFString m_name;
    DWFString m_objectID;
};

}  // namespace DWFPackaging
