#pragma once

// A package that is an XPS document. Not thread-safe.

#include "dwf/opc/Package.h"
#include "dwf/xps/FixedDocument.h"
#include "dwf/xps/XML.h"

namespace DWFPackaging {

class XPSPackage : public OPCPackage {
public:
    XPSFixedDocumentSequence* fixedDocumentSequence() const { return m_sequence.get(); }
    // Relates the package to the sequence, which may be null, but does not list it among the parts. Returns the former
    // one: if that was owned, it is the caller's now.
    XPSFixedDocumentSequence* setFixedDocumentSequence(XPSFixedDocumentSequence* sequence, bool own) {
        return m_sequence.exchange(sequence, own);
    }

private:
    OPCChildPart<XPSFixedDocumentSequence> m_sequence{*this, XPSXML::Relationship::FixedRepresentation};
};

}  // namespace DWFPackaging
