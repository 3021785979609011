#pragma once

// The three levels of an XPS document: a sequence lists documents, and a document lists pages. They name their
// children by part name, not by relationship. Children are held as PartContainer.h describes. Not thread-safe.

#include "dwf/opc/PartContainer.h"

namespace DWFPackaging {

// A derived class writes what is on the page.
class XPSFixedPage : public OPCXMLPart {
public:
    static constexpr char16_t kName[] = u"FixedPage.fpage";

    // In 1/96 inch; 0 until set.
    double width() const { return m_width; }
    double height() const { return m_height; }
    void setSize(double width, double height) {
        m_width = width;
        m_height = height;
    }

protected:
    XPSFixedPage() : OPCXMLPart(kName) {}

private:
    double m_width = 0;
    double m_height = 0;
};

class XPSFixedDocument : public OPCXMLPart {
public:
    XPSFixedDocument() : OPCXMLPart(u"FixedDocument.fdoc") {}

    // The results are those of OPCChildParts.
    virtual bool addFixedPage(XPSFixedPage* page, bool own) { return m_pages.add(page, own); }
    virtual bool insertFixedPage(XPSFixedPage* page, XPSFixedPage* after, bool own) {
        return m_pages.insert(page, after, own);
    }
    virtual bool removeFixedPage(XPSFixedPage* page) { return m_pages.remove(page); }

    const DWFCore::DWFHeldList<XPSFixedPage>& fixedPages() const { return m_pages.list(); }
    XPSFixedPage* findFixedPage(const DWFCore::DWFString& uri) const { return findPartByURI(fixedPages(), uri); }

    void serializeXML(DWFCore::DWFXMLSerializer& serializer) override;

private:
    OPCChildParts<XPSFixedPage> m_pages{*this, nullptr};
};

class XPSFixedDocumentSequence : public OPCXMLPart {
public:
    static constexpr char16_t kName[] = u"FixedDocumentSequence.fdseq";

    XPSFixedDocumentSequence() : OPCXMLPart(kName) {}

    virtual bool addFixedDocument(XPSFixedDocument* document, bool own) { return m_documents.add(document, own); }
    virtual bool insertFixedDocument(XPSFixedDocument* document, XPSFixedDocument* after, bool own) {
        return m_documents.insert(document, after, own);
    }
    virtual bool removeFixedDocument(XPSFixedDocument* document) { return m_documents.remove(document); }

    const DWFCore::DWFHeldList<XPSFixedDocument>& fixedDocuments() const { return m_documents.list(); }
    XPSFixedDocument* findFixedDocument(const DWFCore::DWFString& uri) const {
        return findPartByURI(fixedDocuments(), uri);
    }

    void serializeXML(DWFCore::DWFXMLSerializer& serializer) override;

private:
    OPCChildParts<XPSFixedDocument> m_documents{*this, nullptr};
};

}  // namespace DWFPackaging
