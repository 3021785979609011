#pragma once

// The part that lists the manifests of a DWFx package. Give it documents to write one, or parse into it to read one.
// Not thread-safe.

#include <vector>

#include "dwf/dwfx/DWFDocument.h"
#include "dwf/dwfx/reader/DWFDocumentSequenceReader.h"

namespace DWFPackaging {

class DWFXDWFDocumentSequence : public OPCXMLPart, public DWFXDWFDocumentSequenceReader {
public:
    DWFXDWFDocumentSequence() : OPCXMLPart(u"DWFDocumentSequence.dwfseq") {}

    // The results are those of OPCChildParts.
    bool addDocument(DWFXDWFDocument* document, bool own) { return m_documents.add(document, own); }
    bool insertDocument(DWFXDWFDocument* document, DWFXDWFDocument* after, bool own) {
        return m_documents.insert(document, after, own);
    }
    bool removeDocument(DWFXDWFDocument* document) { return m_documents.remove(document); }
    const DWFHeldList<DWFXDWFDocument>& documents() const { return m_documents.list(); }

    // The part names that were read.
    IteratorPtr<DWFString> manifestURIs() const { return snapshotOf(m_manifestURIs); }
    DWFString provideManifestURI(const DWFString& uri) override { return m_manifestURIs.emplace_back(uri); }

    void serializeXML(DWFXMLSerializer& serializer) override;

private:
    OPCChildParts<DWFXDWFDocument> m_documents{*this, DWFXXML::Relationship::Document};
    std::vector<DWFString> m_manifestURIs;
};

}  // namespace DWFPackaging
