#pragma once

// The XPS side of a DWFx package, above its pages.

#include "dwf/xps/FixedDocument.h"

namespace DWFPackaging {

class DWFManifest;

// Shows the sheets of one manifest, in whose folder it lies. REQUIRES: the manifest outlives it.
class DWFXFixedDocument : public XPSFixedDocument {
public:
    explicit DWFXFixedDocument(DWFManifest* manifest) : m_manifest(manifest) {}

    DWFManifest* manifest() const { return m_manifest; }

private:
    DWFManifest* m_manifest;
};

class DWFXFixedDocumentSequence : public XPSFixedDocumentSequence {};

}  // namespace DWFPackaging
