#pragma once

// Turns sections into the parts of a DWFx package, for one writing. Add all sections, then their relationships.
// The MIME types of protected resources end in "-p" for as long as the tree lives.
// REQUIRES: manifest and sections outlive the tree. Not thread-safe.

#include <unordered_map>
#include <vector>

#include "dwf/dwfx/FixedDocument.h"
#include "dwf/dwfx/FixedPage.h"
#include "dwf/dwfx/Package.h"

namespace DWFPackaging {

class DWFXPartTree {
public:
    DWFXPartTree(DWFManifest& manifest, DWFString password);
    ~DWFXPartTree();

    // Whether an XPS viewer can show the section. Never a protected one.
    static bool _hasPageGraphics(DWFSection& section);

    DWFXPackage& package() { return m_package; }
    DWFXDWFDocument& document() { return *m_document; }

    void addGlobalSection(DWFSection& section);
    // Enciphers the resources behind a DWFXProtectedSection.
    void addOrdinarySection(DWFSection& section);
    // Never enciphers; a DWFXProtectedSection only gets no page.
    void _addSectionParts(DWFSection& section);
    // Makes relationships between parts out of those between resources.
    void _addSectionRelationships(DWFSection& section);

private:
    DWFXDWFSection& addSectionPart(DWFSection& section);
    DWFXResourcePart* carry(DWFResource& resource, DWFXDWFSection& sectionPart);
    OPCPart* partOf(const DWFResource* resource) const;

    DWFXFixedPage* _createFixedPage(DWFSection& section);
    void _addResourcePartsByRole(const DWFString& role, DWFXDWFSection& sectionPart, DWFXFixedPage* page);
    void _addResourcePart(DWFResource& resource, DWFXDWFSection& sectionPart, DWFXFixedPage* page);
    void _addRelationships(const DWFSection& section, const DWFResource& resource);

    DWFString m_password;
    DWFXPackage m_package;
    DWFXDWFDocument* m_document;
    DWFXFixedDocument* m_fixedDocument = nullptr;
    DWFHeldList<DWFResource> m_protected;
    std::unordered_map<const DWFResource*, OPCPart*> m_parts;
    std::unordered_map<DWFString, DWFResource*> m_resourcesByID;
};

}  // namespace DWFPackaging
