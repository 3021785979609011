#pragma once

// Reads the part that lists the manifests of a DWFx package. A subclass overrides provideManifestURI() to keep them.

#include "dwfcore/String.h"
#include "dwfcore/XMLParser.h"

namespace DWFPackaging {

class DWFXDWFDocumentSequenceReader : public DWFCore::DWFXMLFormatCallback {
public:
    enum ProviderFlags : unsigned { eProvideNone = 0, eProvideManifests = 0x01, eProvideAll = 0xFF };

    explicit DWFXDWFDocumentSequenceReader(unsigned flags = eProvideAll) : m_flags(flags) {}

    // A filter sees each name first, and this reader gets what the filter returns. It is not owned.
    DWFXDWFDocumentSequenceReader* filter() const { return m_filter; }
    void setFilter(DWFXDWFDocumentSequenceReader* filter) { m_filter = filter; }

    // The part name of a manifest, in document order; empty for a reference that names none.
    virtual DWFCore::DWFString provideManifestURI(const DWFCore::DWFString& uri) { return uri; }

    void notifyStartElement(const char* name, const char** attributes) override;
    void notifyEndElement(const char* name) override;

private:
    unsigned m_flags;
    DWFXDWFDocumentSequenceReader* m_filter = nullptr;
    DWFCore::DWFString m_source;
};

}  // namespace DWFPackaging
