#pragma once

// One stored item of a package: a page's graphics, an image, a font, a descriptor. A resource that was read takes its
// bytes from the package reader, which must outlive it; one made for writing takes them from an attached stream.
// Not thread-safe.

#include <cstdint>
#include <memory>
#include <vector>

#include "dwf/package/utility/PropertyContainer.h"
#include "dwfcore/Stream.h"

namespace DWFPackaging {

class DWFPackageReader;
class DWFResource;

// Links a resource to another one, which is given by its object id or as the object itself.
class DWFResourceRelationship : public DWFXMLBuildable, public DWFOwnable {
public:
    explicit DWFResourceRelationship(DWFResource* target = nullptr, DWFString type = {});
    ~DWFResourceRelationship() override;

    // Follows the object id of the target, and keeps the last one when the target dies.
    // DWFInvalidArgumentException when there is neither id nor target.
    const DWFString& resourceID() const;
    DWFResource* resource() const { return m_target.get(); }
    const DWFString& type() const { return m_type; }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;

private:
    DWFString m_resourceID;
    DWFString m_type;
    DWFHeldPtr<DWFResource> m_target;
};

class DWFResource : public DWFXMLBuildable, public DWFXMLSerializable, public DWFPropertyContainer, public DWFOwnable {
public:
    // For whoever files resources under their texts.
    class NotificationSink {
    public:
        virtual ~NotificationSink() = default;

        virtual void notifyHRefChanging(DWFResource*) {}
        virtual void notifyHRefChanged(DWFResource*) {}
        // Role, MIME type or object id may have changed.
        virtual void notifyKeysChanged(DWFResource*) {}
    };

    // For reading.
    explicit DWFResource(DWFPackageReader* reader) : m_reader(reader) {}
    // For writing.
    DWFResource(DWFString title, DWFString role, DWFString mime, DWFString href = {});
    // Tells the owner too.
    ~DWFResource() override;

    const DWFString& title() const { return m_title; }
    // One of DWFXML::Role, as a rule.
    const DWFString& role() const { return m_role; }
    const DWFString& mime() const { return m_mime; }
    // The name of the entry or part that holds the bytes.
    const DWFString& href() const { return m_href; }
    const DWFString& objectID() const { return m_objectID; }
    const DWFString& parentObjectID() const { return m_parentObjectID; }
    const DWFString& internalID() const { return m_internalID; }
    // Where the bytes go when a package is written. Unless it is empty, it is written in place of the href.
    const DWFString& publishedHRef() const { return m_publishedHRef; }
    // The name to be stored under, in place of one that the writer makes up.
    virtual const DWFString& publishedName() const { return m_publishedName; }
    // 0 when not known. One that was read is only a claim.
    uint64_t size() const { return m_size; }
    // Whether the stored bytes are deflated and enciphered, beyond what the archive does.
    bool isProtected() const { return m_protected; }
    // Null for a resource that was made for writing.
    DWFPackageReader* packageReader() const { return m_reader; }

    void setMIME(const DWFString& mime);
    void setHRef(const DWFString& href);
    virtual void setObjectID(const DWFString& id);
    // Null clears the parent object id.
    void setParentResource(const DWFResource* parent);
    virtual void setInternalID(const DWFString& id) { m_internalID = id; }
    void setPublishedHRef(const DWFString& href) { m_publishedHRef = href; }
    virtual void setPublishedName(const DWFString& name) { m_publishedName = name; }
    // Gives a resource without object id this one and, unless it has a published name, a published href made of both
    // arguments and the extension of its MIME type.
    virtual void setPublishedIdentity(const DWFString& containerName, const DWFString& id);

    // The contents that the resource refers to.
    const std::vector<DWFString>& contentIDs() const { return m_contentIDs; }
    // False when the id is listed already.
    virtual bool addContentID(const DWFString& id);
    void removeContentID(const DWFString& id);

    // An attached stream is handed out once; otherwise each call extracts the bytes anew. Null when there are none.
    // With `cache`, what is read to its end is served from a temporary file from then on.
    virtual std::unique_ptr<DWFInputStream> getInputStream(bool cache = false);
    // Takes ownership of the stream. A `size` of 0 is worked out when it is needed.
    void setInputStream(DWFInputStream* stream, uint64_t size = 0);
    // Null when there is none, or it has been handed out.
    const DWFInputStream* attachedStream() const { return m_stream.get(); }
    // Whether the bytes went away with an attached stream that has been handed out.
    bool isStreamSpent() const { return m_streamSpent; }
    // For a resource of the descriptor that takes the place of the manifest's: takes over what a caller gave that one.
    void takeEditsFrom(DWFResource& listed);

    IteratorPtr<DWFResourceRelationship*> relationships() const { return snapshotOf(m_relationships); }
    // Takes ownership.
    void addRelationship(DWFResourceRelationship* relationship);
    void addRelationship(DWFResource* target, const DWFString& type);
    void removeRelationship(DWFResourceRelationship* relationship, bool deleteRelationship);

    // A sink must leave before it dies.
    void addNotificationSink(NotificationSink* sink);
    void removeNotificationSink(NotificationSink* sink);

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    // Writes the short entry of the manifest, or the full one of a descriptor; under eElementOpen only its attributes.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

protected:
    // The three steps of the descriptor form, which the kinds of resource extend.
    virtual const char* elementName() const { return DWFXML::Element::Resource; }
    virtual void writeAttributes(DWFXMLSerializer& serializer);
    virtual void writeChildren(DWFXMLSerializer& serializer, unsigned flags);

    void writeRelationships(DWFXMLSerializer& serializer, unsigned flags);
    // Works the size out, unless it is known.
    virtual void measure();
    void setSize(uint64_t size) { m_size = size; }
    // For a resource that has other bytes again.
    void forgetSpentStream() { m_streamSpent = false; }

private:
    void writeLocation(DWFXMLSerializer& serializer) const;
    void notifySinks(void (NotificationSink::*notice)(DWFResource*));

    DWFString m_title;
    DWFString m_role;
    DWFString m_mime;
    DWFString m_href;
    DWFString m_objectID;
    DWFString m_parentObjectID;
    DWFString m_internalID;
    DWFString m_publishedName;
    DWFString m_publishedHRef;
    uint64_t m_size = 0;
    bool m_protected = false;
    bool m_streamSpent = false;
    bool m_mimeSet = false;  // by a caller, as against read
    bool m_objectIDSet = false;
    std::vector<DWFString> m_contentIDs;
    DWFHeldList<DWFResourceRelationship> m_relationships;
    DWFPackageReader* m_reader = nullptr;
    std::unique_ptr<DWFInputStream> m_stream;
    std::vector<NotificationSink*> m_sinks;
};

}  // namespace DWFPackaging
