#pragma once

// A DWFx package in memory: an XPS document whose second sequence leads to the DWF data. The parts below the two
// sequences get their folders and names, and enter the package, only when it is written (docs/dwfx.md has the scheme).
// Not thread-safe.

#include "dwf/dwfx/DWFDocumentSequence.h"
#include "dwf/xps/Package.h"
#include "dwfcore/UUID.h"

namespace DWFPackaging {

class DWFXPackage : public XPSPackage {
public:
    DWFXDWFDocumentSequence* dwfDocumentSequence() const { return m_sequence.get(); }
    // As setFixedDocumentSequence().
    DWFXDWFDocumentSequence* setDWFDocumentSequence(DWFXDWFDocumentSequence* sequence, bool own) {
        return m_sequence.exchange(sequence, own);
    }

    // Sets the published names and hrefs and the internal ids of the resources, and the hrefs of contents and
    // presentations. The writer hears nothing before all names are settled and checked.
    void serialize(OPCPhysicalLayerWriter& writer) override;

private:
    void _updateURIsAndOPCContainment();
    void _updateResourcePartInfo(DWFXResourcePart* part, const DWFString& folder, DWFUUID& uuid, OPCPartNameSet& names);
    void _updateInternalID(DWFResource* resource);

    void place(OPCPart& part, const DWFString& folder, const DWFString& contentType);
    void placePage(XPSFixedPage& page, const DWFString& documentFolder);
    void placeDocument(DWFXDWFDocument& document, const DWFString& folder, DWFUUID& uuid);
    void placeSection(DWFXDWFSection& section, const DWFString& documentFolder, DWFUUID& uuid);
    void chooseThumbnail(const DWFXDWFDocument& document);

    OPCChildPart<DWFXDWFDocumentSequence> m_sequence{*this, DWFXXML::Relationship::DocumentSequence};
    uint32_t m_internalIDCounter = 0;
};

}  // namespace DWFPackaging
