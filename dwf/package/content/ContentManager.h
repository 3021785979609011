#pragma once

// The content libraries of one package, by id. The first to arrive is the primary one: an empty id names it, and the
// manifest lists it first. A section content resource takes over the ownership of its content, so the manager often
// only observes. A content that is deleted elsewhere drops out. Not thread-safe.

#include <vector>

#include "dwf/package/content/Content.h"

namespace DWFPackaging {

class DWFContentManager : public DWFOwnable, public DWFXMLSerializable {
public:
    // The reader is null for a package that is being written.
    explicit DWFContentManager(DWFPackageReader* reader = nullptr) : m_reader(reader) {}
    // Deletes the contents that it owns, and those that nobody owns.
    ~DWFContentManager() override;

    // Null when there is none. A manager without reader and contents makes the primary content when asked for it.
    DWFContent* getContent(const DWFString& id = {});
    // In the order of their ids. Never null.
    IteratorPtr<DWFContent*> getContents() const { return iteratorOver(m_contents.sortedById()); }
    DWFContent* findContentByHRef(const DWFString& href) const;
    bool holds(const DWFContent* content) const { return m_contents.contains(content); }

    // The content with that id, or else a new one: to be loaded through `reader` or, without one, empty.
    DWFContent* addContent(const DWFString& id = {}, DWFPackageReader* reader = nullptr);
    // Takes ownership, also of a content that it holds already. False, and nothing happens, when another has its id.
    bool insertContent(DWFContent* content);
    // Returns the content unless it was deleted; one that was owned is then the caller's. When the primary content
    // goes, `newPrimaryID` names its successor, or else the lowest id does. An unknown one is a DWFUnexpectedException.
    DWFContent* removeContent(const DWFString& id, const DWFString& newPrimaryID = {}, bool deleteIfOwned = true);
    // Appends all contents and lets go of them. Those that it owned are the caller's.
    void releaseContents(std::vector<DWFContent*>& contents);
    // Merges all others into the primary content (see DWFContent::mergeContent) and removes them.
    void mergeContent(bool keep);

    DWFUUID* getIDProvider() { return &m_ids; }

    // Only under eManifest, and only when there are contents.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    void choosePrimary(const DWFContent* leaving);

    DWFPackageReader* m_reader;
    DWFUUID m_ids;
    IdList<DWFContent> m_contents;
    DWFHeldPtr<DWFContent> m_primary{[this](DWFContent* dying) { choosePrimary(dying); }};
};

}  // namespace DWFPackaging
