#pragma once

// The parts that carry a section in a DWFx package: its descriptor, and one part for each resource.
// REQUIRES: sections and resources outlive their parts. Not thread-safe.

#include "dwf/dwfx/reader/XML.h"
#include "dwf/opc/PartContainer.h"
#include "dwf/package/Section.h"

namespace DWFPackaging {

// Whether it is page markup or a resource dictionary out of a package, which names parts by the places that they have
// there. So does what a caller has made of it.
bool mayNameParts(const DWFResource& resource);
// Whether it is a font out of a package that can be read only under the name that it has there, which is its key.
bool isKeyedByName(const DWFResource& resource);
// Reads a document that may name parts. Page markup has no root, and gets one that is reported too.
void parseNamingParts(DWFXMLCallback& callback, const DWFResource& resource, std::string document);
// The bytes of a resource of the section, in which page markup, a dictionary or a side file names the parts of the
// section by their new names. In one of a caller's own these are the names that he gave, with escapes.
// REQUIRES: these have their published names. Uses up a stream that is attached to the resource.
std::unique_ptr<DWFInputStream> openToPublish(DWFResource& resource, const DWFSection* section);

// The bytes of one resource. The package names the part.
class DWFXResourcePart : public OPCPart {
public:
    explicit DWFXResourcePart(DWFResource* resource, const DWFSection* section = nullptr)
        : m_resource(resource), m_section(section) {}

    DWFResource* resource() const { return m_resource; }
    // Uses up a stream that is attached to the resource.
    std::unique_ptr<DWFInputStream> getInputStream() override;

private:
    DWFResource* m_resource;
    const DWFSection* m_section;
};

// The same bytes, deflated and then enciphered. The filters exist only while the part is written.
class DWFXProtectedResourcePart : public DWFXResourcePart {
public:
    DWFXProtectedResourcePart(DWFResource* resource, DWFString password, const DWFSection* section = nullptr)
        : DWFXResourcePart(resource, section), m_password(std::move(password)) {}

    std::unique_ptr<DWFInputStream> getInputStream() override;

private:
    DWFString m_password;
};

class DWFXDWFSection : public OPCXMLPart {
public:
    explicit DWFXDWFSection(DWFSection* section);

    DWFSection* section() const { return m_section; }
    const DWFHeldList<DWFXResourcePart>& resourceParts() const { return m_resourceParts.list(); }

    // Relates the section to the part as a required resource, and once more by its role. Null is ignored.
    void addResourcePart(DWFXResourcePart* part, bool own);
    // False when the part is not held. It is not deleted.
    bool removeResourcePart(DWFXResourcePart* part) { return m_resourceParts.remove(part); }

    // Points the section's descriptor resource at this part too.
    void setPath(const DWFString& path) override;
    void serializeXML(DWFXMLSerializer& serializer) override;

private:
    DWFSection* m_section;
    OPCChildParts<DWFXResourcePart> m_resourceParts{*this, DWFXXML::Relationship::RequiredResource};
};

}  // namespace DWFPackaging
