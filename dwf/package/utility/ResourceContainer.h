#pragma once

// The resources of a section, each owned or observed, to be found by href, object id, role and MIME type. A resource
// whose texts change is filed anew, and one that is deleted elsewhere drops out. Keys are compared exactly.
//
// Iterators are never null. They run in the order of the keys and, among equal keys, of addition, and they read the
// container in place: do not change it meanwhile. Not thread-safe.

#include <map>

#include "dwf/package/Resource.h"
#include "dwfcore/UUID.h"

namespace DWFPackaging {

class DWFResourceContainer : private DWFResource::NotificationSink {
    using UniqueIndex = std::map<DWFString, DWFResource*>;
    using Index = std::multimap<DWFString, DWFResource*>;

    // The keys of the unique indexes are kept, not the positions: another resource may take such a place over.
    struct Record {
        DWFString href;
        DWFString objectID;
        Index::iterator role;
        Index::iterator mime;
        DWFHeldPtr<DWFResource> parent;
    };

public:
    using ResourceIterator = DWFIterator<DWFResource*>;
    using ResourceKVIterator = DWFKVIterator<DWFString, DWFResource*>;
    using ResourceList = DWFHeldList<DWFResource, Record>;

    // The container as something to be written: "Toc" in the manifest, "Resources" in a descriptor.
    class _Serializer : public DWFXMLSerializable {
    public:
        explicit _Serializer(DWFResourceContainer& container) : m_container(container) {}
        void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

    private:
        DWFResourceContainer& m_container;
    };

    DWFResourceContainer();
    ~DWFResourceContainer() override;

    // A resource without href gets a UUID as one. With `replace`, one of the same href is removed and, unless it is
    // deleted, returned; without, that one goes on being found. Writing the manifest ties the resource to `parent`.
    virtual DWFResource* addResource(DWFResource* resource, bool own, bool replace = true,
                                     bool deleteReplacedIfOwned = true, DWFResource* parent = nullptr);

    // Null when there is none.
    DWFResource* findResourceByHREF(const DWFString& href) const;
    // For part names, in which the case of ASCII letters does not count: the href that a resource has, or else had,
    // under that name. The name itself when there is none.
    DWFString spellingOf(const DWFString& partName) const;
    DWFResource* findResourceByObjectID(const DWFString& id) const;
    std::unique_ptr<ResourceIterator> findResourcesByRole(const DWFString& role);
    std::unique_ptr<ResourceIterator> findResourcesByMIME(const DWFString& mime);

    std::unique_ptr<ResourceKVIterator> getResourcesByHREF();
    std::unique_ptr<ResourceKVIterator> getResourcesByObjectID();
    std::unique_ptr<ResourceKVIterator> getResourcesByRole();
    std::unique_ptr<ResourceKVIterator> getResourcesByMIME();
    // In the order of addition.
    const ResourceList& resources() const { return m_resources; }
    // The number of different hrefs.
    size_t resourceCount() const { return m_byHRef.size(); }

    // These return the resource unless they deleted it. One that is not held gives null, or
    // DWFTypeMismatchException when another has its href.
    DWFResource* removeResource(DWFResource& resource, bool deleteIfOwned);
    // An unknown key is a DWFDoesNotExistException.
    DWFResource* removeResourceByHREF(const DWFString& href, bool deleteIfOwned);
    DWFResource* removeResourceByObjectID(const DWFString& id, bool deleteIfOwned);
    // Null with `deleteIfOwned` or when nothing matches; otherwise what was removed, to be reset() before use.
    virtual std::unique_ptr<ResourceIterator> removeResourcesByRole(const DWFString& role, bool deleteIfOwned);
    std::unique_ptr<ResourceIterator> removeResourcesByMIME(const DWFString& mime, bool deleteIfOwned);

    // Whether a resource that had this href has been removed, deleted or given another.
    bool wasGivenUp(const DWFString& href) const { return m_givenUp.contains(href); }

    // The folder of the published hrefs.
    const DWFString& containerName() const { return m_containerName; }
    void setContainerName(const DWFString& name) { m_containerName = name; }
    _Serializer& serializer() { return m_serializer; }

protected:
    // REQUIRES: the resource is held.
    virtual DWFResource* _removeResource(DWFResource* resource, bool deleteIfOwned);

private:
    void notifyHRefChanged(DWFResource* resource) override;
    void notifyKeysChanged(DWFResource* resource) override;

    void giveUpHRef(const DWFResource* resource, const Record& record);
    void unfile(const DWFResource* resource, Record& record);
    std::unique_ptr<ResourceIterator> removeAll(ResourceIterator& matches, bool deleteIfOwned);
    void writeToc(DWFXMLSerializer& serializer, unsigned flags);
    void writeResources(DWFXMLSerializer& serializer, unsigned flags);

    UniqueIndex m_byHRef;
    UniqueIndex m_givenUp;                                    // only the keys count
    mutable std::map<std::u16string, DWFString> m_spellings;  // empty until it is asked for, and after changes
    UniqueIndex m_byObjectID;
    Index m_byRole;
    Index m_byMIME;
    ResourceList m_resources;
    DWFUUID m_hrefs;
    DWFString m_containerName;
    _Serializer m_serializer{*this};
};

}  // namespace DWFPackaging
