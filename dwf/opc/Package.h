#pragma once

// A whole package in memory: its parts and its own relationships. It starts out with the two parts that every package
// has, the content types and the core properties. Not thread-safe.

#include "dwf/opc/ContentTypes.h"
#include "dwf/opc/CoreProperties.h"
#include "dwf/opc/PartContainer.h"
#include "dwf/opc/PhysicalLayer.h"

namespace DWFPackaging {

class OPCPackage : public OPCRelationshipSource, public OPCPartContainer {
public:
    OPCPackage();

    OPCContentTypes& contentTypes() { return m_contentTypes; }
    // Null only after a part that was not owned has been deleted.
    OPCCoreProperties* coreProperties() const { return m_coreProperties.get(); }
    // The part takes the former one's relationships over, and must have the same name.
    virtual void setCoreProperties(OPCCoreProperties* part, bool own);
    // Only makes the relationship: add the part itself with addPart().
    void setThumbnail(OPCPart* part) { m_thumbnail.set(part, false); }

    // Appends the relationships that a stored package has, if any.
    void readRelationships(OPCPhysicalLayerReader* reader);

    // DWFUnexpectedException for a part name that is not safe or is used twice (see PartName.h).
    void checkPartNames() const;
    // Checks the names. Then writes the package's relationships and every part in order, each followed by its own.
    virtual void serialize(OPCPhysicalLayerWriter& writer);

private:
    OPCContentTypes m_contentTypes;
    OPCChildPart<OPCCoreProperties> m_coreProperties{*this, OPCXML::Relationship::CoreProperties};
    OPCChildPart<OPCPart> m_thumbnail{*this, OPCXML::Relationship::Thumbnail};
};

}  // namespace DWFPackaging
