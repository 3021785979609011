#pragma once

// The two ends of a presentations document: a container of presentations that reads and writes itself, and the one
// such document that belongs to a whole package. Those of sections are in dwf/package/DocumentResources.h.
// Not thread-safe.

#include "dwf/package/content/NamespaceTable.h"
#include "dwf/presentation/ContentPresentationReader.h"

namespace DWFPackaging {

class DWFContentPresentationDocument : public DWFContentPresentationContainer, public DWFContentPresentationReader {
public:
    // Writes the root element, and only under eSerializeDocument.
    class _Serializer : public DWFXMLSerializable {
    public:
        explicit _Serializer(DWFContentPresentationDocument& document) : m_document(document) {}
        void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

    private:
        DWFContentPresentationDocument& m_document;
    };

    explicit DWFContentPresentationDocument(DWFPackageReader* reader = nullptr)
        : DWFContentPresentationReader(reader) {}

    _Serializer serializer() { return _Serializer(*this); }

    // As parse(), but a document that breaks off adds nothing, so that its beginning is never taken for all of it.
    void parseWhole(DWFInputStream& document);

    // Of the nodes and views that were read and still live. Children come before their parents, and of several with one
    // id the last is found.
    virtual IteratorPtr<DWFContentPresentationNode*> getNodes() const { return snapshotOf(m_nodes); }
    virtual DWFContentPresentationNode* findNode(const DWFString& id) const { return m_nodes.find(id); }
    virtual DWFContentPresentationView* findView(const DWFString& id) const { return m_views.find(id); }

    DWFContentPresentation* providePresentation(DWFContentPresentation* presentation) override;
    DWFContentPresentationView* provideView(DWFContentPresentationView* view) override;
    DWFContentPresentationNode* provideNode(DWFContentPresentationNode* node) override;
    DWFContentPresentationReferenceNode* provideReferenceNode(DWFContentPresentationReferenceNode* node) override;
    DWFContentPresentationModelViewNode* provideModelViewNode(DWFContentPresentationModelViewNode* node) override;

protected:
    // Takes a presentation that has been read.
    virtual void keep(DWFContentPresentation* presentation) { addPresentation(presentation, true); }

private:
    DWFHeldList<DWFContentPresentation>* m_waiting = nullptr;  // for the end of the document, during parseWhole()
    IdList<DWFContentPresentationNode> m_nodes;
    IdList<DWFContentPresentationView> m_views;
};

class DWFPackageContentPresentations : public DWFXMLBuildable,
                                       public DWFContentPresentationDocument,
                                       public DWFXMLSerializable {
public:
    // Null for writing. The reader must outlive every load().
    explicit DWFPackageContentPresentations(DWFPackageReader* reader = nullptr)
        : DWFContentPresentationDocument(reader) {}

    // The name of the document in the package.
    const DWFString& href() const { return m_href; }
    // Fixes the name: the manifest pass writes it as it is, where it would otherwise make a new one each time.
    void setHRef(const DWFString& href);
    // A name for such a document.
    static DWFString makeHRef(const DWFString& uuid) { return uuid + u".presentations.xml"; }

    bool isLoaded() const { return m_loaded; }
    // Whether the document was dropped because the package's budget did not suffice for it.
    bool isTooLarge() const { return m_tooLarge; }
    // Reads the document, once; without a package reader nothing happens. A missing part holds no presentations, and
    // a broken one adds none.
    virtual void load(DWFContentPresentationReader* filter = nullptr);
    // Parses the document into another callback. DWFIllegalStateException without a package reader.
    virtual void load(DWFXMLCallback& callback);

    // Recorded, but not written.
    const DWFXMLNamespace& addNamespace(const DWFString& prefix, const DWFString& xmlns) override;

    // Reads the entry of the manifest.
    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    // Under eSerializeManifest writes that entry, unless there are no presentations; else the document.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    NamespaceTable m_namespaces;
    DWFString m_href;
    bool m_hrefFixed = false;
    bool m_loaded = false;
    bool m_tooLarge = false;
};

}  // namespace DWFPackaging
