#pragma once

#include "dwfcore/XMLReader.h"

namespace DWFPackaging {

// The filter chain of a reader that must know which resource it is reading. Every filter down the chain knows it too.
template <class Reader>
class ResourceFilterChain : public DWFCore::DWFFilterChain<Reader> {
public:
    const DWFCore::DWFString& resourceObjectID() const { return m_resourceObjectID; }
    // The end of a document clears it.
    void setResourceObjectID(const DWFCore::DWFString& id) {
        m_resourceObjectID = id;
        if (Reader* const filter = this->getFilter()) filter->setResourceObjectID(id);
    }

    void setFilter(Reader* filter) {
        DWFCore::DWFFilterChain<Reader>::setFilter(filter);
        if (filter) filter->setResourceObjectID(m_resourceObjectID);
    }

    // Reads one document under that object id, which is cleared however the reading ends.
    void parseResource(const DWFCore::DWFString& id, DWFCore::DWFInputStream& document) {
        setResourceObjectID(id);
        try {
            static_cast<Reader*>(this)->parse(document);
        } catch (...) {
            setResourceObjectID({});
            throw;
        }
    }

private:
    DWFCore::DWFString m_resourceObjectID;
};

}  // namespace DWFPackaging
