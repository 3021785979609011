#pragma once

// Reads a relationships part (".rels"). A subclass overrides provideRelationship() to keep what is read.

#include <memory>

#include "dwf/opc/Relationship.h"
#include "dwfcore/XMLParser.h"

namespace DWFPackaging {

class OPCRelationshipContainerReader : public DWFCore::DWFXMLFormatCallback {
public:
    enum ProviderFlags : unsigned { eProvideNone = 0, eProvideRelationships = 0x01, eProvideAll = 0xFF };

    explicit OPCRelationshipContainerReader(unsigned flags = eProvideAll) : m_flags(flags) {}

    // A filter sees each relationship first, and this reader gets what the filter returns. It is not owned.
    OPCRelationshipContainerReader* filter() const { return m_filter; }
    void setFilter(OPCRelationshipContainerReader* filter) { m_filter = filter; }

    // Keep the relationship or hand it on. What the last reader hands on is dropped.
    virtual std::unique_ptr<OPCRelationship> provideRelationship(std::unique_ptr<OPCRelationship> relationship) {
        return relationship;
    }

    void notifyStartElement(const char* name, const char** attributes) override;
    void notifyEndElement(const char* name) override;

private:
    void _provideRelationship(std::unique_ptr<OPCRelationship> relationship);

    unsigned m_flags;
    OPCRelationshipContainerReader* m_filter = nullptr;
    std::unique_ptr<OPCRelationship> m_current;
};

}  // namespace DWFPackaging
