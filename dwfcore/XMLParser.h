#pragma once

// Reads XML from a stream and reports it piece by piece. Names arrive as the document spells them, prefix included. All
// texts are UTF-8 and last only for the call. Not thread-safe.

#include <memory>

#include "dwfcore/Budget.h"
#include "dwfcore/BufferStream.h"
#include "dwfcore/Exception.h"
#include "dwfcore/XMLNamespaces.h"

namespace DWFCore {

// A notification may throw: that ends the parse, and parseDocument() passes the exception on.
class DWFXMLCallback {
public:
    virtual ~DWFXMLCallback() = default;

    // `attributes` holds name, value, name, value ... in document order and ends with a null pointer.
    virtual void notifyStartElement(const char* name, const char** attributes) = 0;
    virtual void notifyEndElement(const char* /*name*/) {}
    // DWFXMLParser does no namespace processing and never sends these two.
    virtual void notifyStartNamespace(const char* /*prefix*/, const char* /*uri*/) {}
    virtual void notifyEndNamespace(const char* /*prefix*/) {}
    // Not terminated. One run of text may come in several calls.
    virtual void notifyCharacterData(const char* /*characters*/, int /*length*/) {}

    // The parser attaches the document to this filter and reads through it. Null for none.
    void setStreamFilter(DWFBufferInputStream* filter, bool own) { m_filter.reset(filter, own); }
    DWFBufferInputStream* streamFilter() const { return m_filter.get(); }

    // A document out of an archive is paid for from that archive's budget. The parser spends for its own work; a
    // callback spends for what it keeps, before it builds that.
    BudgetShare& budgetShare() { return m_budgetShare; }

    // The declarations that hold where the parser is. Null while it has no document.
    const XMLNamespaces* namespaces() const { return m_namespaces; }

protected:
    // For attributes that are kept, and may be written into another document: adds the declarations from further up
    // that they need. To be called for the element that starts, and lasts as long as its attributes.
    const char** withDeclarations(const char** attributes) {
        return m_namespaces ? m_namespaces->withDeclarations(attributes) : attributes;
    }

private:
    friend class DWFXMLParser;

    virtual bool hearsUsualPrefixes() const { return false; }
    // Whether parseDocument() is to return before it reads on from the stream.
    virtual bool hasEnough() const { return false; }

    BudgetShare m_budgetShare;
    XMLNamespaces* m_namespaces = nullptr;  // of the document that is being parsed
    MaybeOwned<DWFBufferInputStream> m_filter;
};

// The base of the readers of our formats, which know a name by its text. Where a document gives one of their namespaces
// a prefix of its own, they hear a usual one instead. That has no declaration, so names that are to be written again
// must be heard as they are.
class DWFXMLFormatCallback : public DWFXMLCallback {
private:
    bool hearsUsualPrefixes() const final { return true; }
};

// Malformed XML throws DWFIOException with the line number, a repeated attribute DWFXMLDuplicateAttributeException.
// Against hostile documents, a DOCTYPE with declarations of its own and an oversized tag throw DWFIOException too,
// deep nesting DWFUnexpectedException, and a budget that is used up DWFOverflowException (see limits.h).
class DWFXMLParser {
public:
    // REQUIRES: `callback` outlives the parser.
    explicit DWFXMLParser(DWFXMLCallback* callback);
    virtual ~DWFXMLParser();

    // Makes the parser ready for a new document.
    void initializeParser();
    // Parses until the document ends, stopParser() is called or the callback has enough. The next call goes on there.
    // After an exception only initializeParser() makes the parser usable again.
    virtual void parseDocument(DWFInputStream& stream);
    // For use inside a notification, once. The end of an empty-element tag still follows its start.
    void stopParser();
    // Whether the document has been parsed to its end.
    bool finished() const { return m_finished; }

private:
    class Session;

    DWFXMLCallback* m_callback;
    std::unique_ptr<Session> m_session;
    bool m_finished = false;
};

}  // namespace DWFCore
