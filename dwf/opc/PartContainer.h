#pragma once

// How parts are held. With `own` a holder deletes the part with itself; without, it only observes the part, which
// drops out when it is deleted elsewhere. A part is listed at most once. Not thread-safe.

#include <algorithm>

#include "dwf/opc/Part.h"
#include "dwfcore/Held.h"

namespace DWFPackaging {

// The first part of `parts` with exactly that name, or null.
template <class Part>
Part* findPartByURI(const DWFCore::DWFHeldList<Part>& parts, const DWFCore::DWFString& uri) {
    const auto found = std::ranges::find(parts, uri, &Part::uri);
    return found == parts.end() ? nullptr : *found;
}

class OPCPartContainer {
public:
    virtual ~OPCPartContainer() = default;

    // A part that is listed already keeps its place. Null is ignored.
    void addPart(OPCPart* part, bool own) {
        if (part) m_parts.add(part, own);
    }
    // At the front when `after` is null. False when `after` is not listed, or `part` is.
    bool insertPart(OPCPart* part, OPCPart* after, bool own) { return part && m_parts.insertAfter(after, part, own); }
    // False when the part is not listed. Only a part that the container owns is ever deleted.
    bool removePart(OPCPart* part, bool deletePart) { return m_parts.remove(part, deletePart); }

    OPCPart* findPart(const DWFCore::DWFString& uri) const { return findPartByURI(m_parts, uri); }
    // A snapshot, never null.
    DWFCore::IteratorPtr<OPCPart*> parts() const { return DWFCore::snapshotOf(m_parts); }

private:
    DWFCore::DWFHeldList<OPCPart> m_parts;
};

// The children of a part or package, which has a relationship of one type to each for as long as it holds it.
// With a null type the children are held without relationships.
template <class Part>
class OPCChildParts {
public:
    OPCChildParts(OPCRelationshipSource& parent, const char16_t* type) : m_parent(parent), m_type(type) {}

    const DWFCore::DWFHeldList<Part>& list() const { return m_parts; }

    // False, and nothing changes, for null, for a part that is held already, and when `after` is not held.
    bool add(Part* part, bool own) { return insert(part, m_parts.empty() ? nullptr : m_parts.back(), own); }
    bool insert(Part* part, const Part* after, bool own) {
        if (!part || m_parts.contains(part) || !m_parts.insertAfter(after, part, own)) return false;
        if (m_type) m_parent.addRelationship(part, m_type);
        return true;
    }
    // False when the part is not held. It is not deleted: if it was owned, it is the caller's now.
    bool remove(Part* part) {
        if (!m_parts.remove(part, false)) return false;
        m_parent.deleteRelationshipsByTarget(part);
        return true;
    }

private:
    OPCRelationshipSource& m_parent;
    const char16_t* m_type;
    DWFCore::DWFHeldList<Part> m_parts;
};

// The same for a child of which there is at most one.
template <class Part>
class OPCChildPart {
public:
    OPCChildPart(OPCRelationshipSource& parent, const char16_t* type) : m_parent(parent), m_type(type) {}

    Part* get() const { return m_part.get(); }

    // The former part is deleted if it was owned. With the part already held this can only take ownership.
    void set(Part* part, bool own) {
        if (part != get()) {
            if (get()) m_parent.deleteRelationshipsByTarget(get());
            if (part) m_parent.addRelationship(part, m_type);
        }
        m_part.reset(part, own);
    }
    // Like set(), and the new part takes over the relationships of the former one. REQUIRES: `part` is not null.
    void succeed(Part* part, bool own) {
        if (get() && get() != part) part->relationshipContainer().copyRelationships(get()->relationshipContainer());
        set(part, own);
    }
    // Like set(), but returns the former part instead of deleting it: if it was owned, it is the caller's now.
    // Null when there was none, or it is `part` itself.
    Part* exchange(Part* part, bool own) {
        Part* const former = part == get() ? nullptr : get();
        if (former) {
            m_parent.deleteRelationshipsByTarget(former);
            (void)m_part.release().release();
        }
        set(part, own);
        return former;
    }

private:
    OPCRelationshipSource& m_parent;
    const char16_t* m_type;
    DWFCore::DWFHeldPtr<Part> m_part;
};

}  // namespace DWFPackaging
