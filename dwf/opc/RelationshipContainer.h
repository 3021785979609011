#pragma once

// The relationships of one part, or of the package. A relationship goes when its target part is deleted.
// Iterators are snapshots, so relationships may be deleted while one is walked; a null iterator means "none".
// Not thread-safe.

#include <list>
#include <memory>
#include <unordered_map>
#include <vector>

#include "dwf/opc/Relationship.h"
#include "dwf/opc/reader/RelationshipContainerReader.h"
#include "dwfcore/Iterator.h"
#include "dwfcore/Ownable.h"

namespace DWFPackaging {

class OPCRelationshipContainerInterface {
public:
    using Relationships = DWFCore::IteratorPtr<OPCRelationship*>;

    virtual ~OPCRelationshipContainerInterface() = default;

    // The result stays the container's. An equal relationship that is there already is not looked for.
    virtual OPCRelationship* addRelationship(OPCPart* target, const DWFCore::DWFString& type,
                                             OPCRelationship::TargetMode targetMode = OPCRelationship::eInternal) = 0;
    // False, and nothing is deleted, for a relationship that is not held.
    virtual bool deleteRelationship(OPCRelationship* relationship) = 0;
    // Whether there were any.
    virtual bool deleteRelationshipsByTarget(OPCPart* part) = 0;

    virtual size_t relationshipCount() const = 0;
    // In the order of adding or reading. Texts are compared exactly.
    virtual Relationships relationships() const = 0;
    virtual Relationships relationshipsByTarget(const OPCPart* part) const = 0;
    virtual Relationships relationshipsByTargetURI(const DWFCore::DWFString& uri) const = 0;
    virtual Relationships relationshipsByType(const DWFCore::DWFString& type) const = 0;
};

class OPCRelationshipContainer : public OPCRelationshipContainerInterface,
                                 public OPCRelationshipContainerReader,
                                 private DWFCore::DWFOwner {
public:
    OPCRelationshipContainer() = default;
    ~OPCRelationshipContainer() override;

    OPCRelationship* addRelationship(OPCPart* target, const DWFCore::DWFString& type,
                                     OPCRelationship::TargetMode targetMode = OPCRelationship::eInternal) override;
    bool deleteRelationship(OPCRelationship* relationship) override;
    bool deleteRelationshipsByTarget(OPCPart* part) override;

    size_t relationshipCount() const override { return m_entries.size(); }
    Relationships relationships() const override;
    Relationships relationshipsByTarget(const OPCPart* part) const override;
    Relationships relationshipsByTargetURI(const DWFCore::DWFString& uri) const override;
    Relationships relationshipsByType(const DWFCore::DWFString& type) const override;

    // Appends a copy of each relationship of `other`, without its id where it has a target part.
    void copyRelationships(const OPCRelationshipContainer& other);

    // Reads a relationships part into a container that is still empty. The stream stays the caller's.
    virtual void loadRelationships(DWFCore::DWFInputStream* stream);
    virtual void serializeXML(DWFCore::DWFXMLSerializer& serializer);
    // The relationships part. The stream may outlive the container.
    std::unique_ptr<DWFCore::DWFInputStream> getInputStream();

    std::unique_ptr<OPCRelationship> provideRelationship(std::unique_ptr<OPCRelationship> relationship) override;

private:
    using Entries = std::list<std::unique_ptr<OPCRelationship>>;

    OPCRelationship* append(std::unique_ptr<OPCRelationship> relationship);
    template <class Predicate>
    Relationships select(Predicate matches) const;
    void notifyOwnableDeletion(DWFCore::DWFOwnable& target) override;

    Entries m_entries;
    // The target parts that are observed, each with the entries that point at it.
    std::unordered_map<DWFCore::DWFOwnable*, std::vector<Entries::iterator>> m_targets;
};

// What parts and packages have in common: a container of their own, whose operations they offer.
class OPCRelationshipSource : public OPCRelationshipContainerInterface {
public:
    OPCRelationship* addRelationship(OPCPart* target, const DWFCore::DWFString& type,
                                     OPCRelationship::TargetMode targetMode = OPCRelationship::eInternal) override {
        return m_relationships.addRelationship(target, type, targetMode);
    }
    bool deleteRelationship(OPCRelationship* relationship) override {
        return m_relationships.deleteRelationship(relationship);
    }
    bool deleteRelationshipsByTarget(OPCPart* part) override {
        return m_relationships.deleteRelationshipsByTarget(part);
    }

    size_t relationshipCount() const override { return m_relationships.relationshipCount(); }
    Relationships relationships() const override { return m_relationships.relationships(); }
    Relationships relationshipsByTarget(const OPCPart* part) const override {
        return m_relationships.relationshipsByTarget(part);
    }
    Relationships relationshipsByTargetURI(const DWFCore::DWFString& uri) const override {
        return m_relationships.relationshipsByTargetURI(uri);
    }
    Relationships relationshipsByType(const DWFCore::DWFString& type) const override {
        return m_relationships.relationshipsByType(type);
    }

    virtual std::unique_ptr<DWFCore::DWFInputStream> getRelationshipsInputStream() {
        return m_relationships.getInputStream();
    }

    OPCRelationshipContainer& relationshipContainer() { return m_relationships; }

private:
    OPCRelationshipContainer m_relationships;
};

}  // namespace DWFPackaging
