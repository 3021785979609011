#pragma once

// A typed link from a part, or from the package, to another part.

#include "dwfcore/String.h"
#include "dwfcore/XMLBuildable.h"
#include "dwfcore/XMLSerializer.h"

namespace DWFPackaging {

class OPCPart;

class OPCRelationship : public DWFCore::DWFXMLBuildable {
public:
    enum TargetMode { eInternal = 0, eExternal = 1 };

    OPCRelationship() = default;
    // REQUIRES: `target` outlives the relationship. A container sees to that for those it makes.
    OPCRelationship(OPCPart* target, const DWFCore::DWFString& type, TargetMode targetMode = eInternal);

    // Null for a relationship that was read from a document.
    OPCPart* target() const { return m_target; }
    // The target part's present name, or else the text that was read.
    DWFCore::DWFString targetURI() const;
    const DWFCore::DWFString& type() const { return m_type; }
    TargetMode targetMode() const { return m_targetMode; }
    // Empty until it is read, set or first written.
    const DWFCore::DWFString& id() const { return m_id; }
    void setId(const DWFCore::DWFString& id) { m_id = id; }

    using DWFXMLBuildable::parseAttributeList;
    void parseAttributeList(const char** attributes) override;
    virtual void serializeXML(DWFCore::DWFXMLSerializer& serializer);

private:
    OPCPart* m_target = nullptr;
    DWFCore::DWFString m_type;
    TargetMode m_targetMode = eInternal;
    DWFCore::DWFString m_id;
    DWFCore::DWFString m_targetURI;
};

}  // namespace DWFPackaging
