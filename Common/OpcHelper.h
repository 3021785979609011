#pragma once

// The parts of the one section that a save writes. Each is collected and becomes a resource of the section.

#include <list>
#include <map>

#include "dwf/XAML/parts.h"
#include "dwf/opc/XMLStream.h"
#include "dwf/package/Section.h"
#include "dwfcore/UUID.h"

namespace dwffilter {

class OpcHelper : public WT_OpcResourceSerializer, public WT_OpcResourceMaterializer {
public:
    using DWFString = DWFCore::DWFString;
    using Output = std::unique_ptr<DWFCore::DWFOutputStream>;

    // REQUIRES: the section outlives this.
    explicit OpcHelper(DWFPackaging::DWFSection& section) : m_section(section) {}

    // Gives the resource to the section. What the stream takes goes into a temporary file once it is much.
    Output AddResource(std::unique_ptr<DWFPackaging::DWFResource> resource);
    // The same for one that the page refers to, by `name`. Its bytes stay in memory, where they are once the stream has
    // died.
    Output AddPart(std::unique_ptr<DWFPackaging::DWFResource> resource, DWFString& name);
    // Makes the page, which is the section's first graphic, point to the resource. REQUIRES: there is one.
    void RelatePageTo(DWFPackaging::DWFResource& resource);
    // Hands all resources their bytes. REQUIRES: their streams are gone.
    void Finish();

    // `Usage_Error` for a type that is no font, dictionary or image.
    WT_Result getPartOutputStream(const DWFString& contentType, DWFString& name, Output& stream) override;
    // `Named_View_Not_Found` for a name that was never handed out.
    WT_Result getPartInputStream(const DWFString& name, std::unique_ptr<DWFCore::DWFInputStream>& stream) override;

private:
    using Bytes = std::shared_ptr<std::string>;

    void GiveToSection(std::unique_ptr<DWFPackaging::DWFResource> resource);

    DWFPackaging::DWFSection& m_section;
    DWFCore::DWFUUID m_names;
    std::list<std::pair<DWFPackaging::DWFResource*, DWFPackaging::SpillingOutputStream>> m_resources;
    std::map<DWFString, std::pair<DWFPackaging::DWFResource*, Bytes>> m_parts;
};

}  // namespace dwffilter
