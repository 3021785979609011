/*
 * Keeps relationships in a list, in the order in which they came, beside an index from each
 * observed target part to its list entries. Whatever is added, copied or read comes in through
 * append(), which fills both. When a target is deleted, the index gives the entries to remove
 * without a search. The index stores list iterators, which stay valid while other entries come and
 * go; another kind of sequence might not allow that. Queries walk the list and return snapshots.
 */
#include "dwf/opc/RelationshipContainer.h"

#include <algorithm>

#include "dwf/opc/Part.h"
#include "dwf/opc/XML.h"
#include "dwf/opc/XMLStream.h"

namespace DWFPackaging {

using namespace DWFCore;
using Relationships = OPCRelationshipContainer::Relationships;

OPCRelationshipContainer::~OPCRelationshipContainer() {
    // A record whose entries have all been deleted still stands for an observed target, so it is
    // included here.
    for (const auto& [target, entries] : m_targets) target->unobserve(*this);
}

OPCRelationship* OPCRelationshipContainer::addRelationship(OPCPart* target, const DWFString& type,
                                                           OPCRelationship::TargetMode targetMode) {
    if (!target) throw DWFInvalidArgumentException(u"No target part specified when defining a relationship");
    if (type.empty()) throw DWFInvalidArgumentException(u"No relationship type specified when defining a relationship");
    return append(std::make_unique<OPCRelationship>(target, type, targetMode));
}

OPCRelationship* OPCRelationshipContainer::append(std::unique_ptr<OPCRelationship> relationship) {
    const auto entry = m_entries.insert(m_entries.end(), std::move(relationship));
    if (OPCPart* target = (*entry)->target()) {
        try {
            // The record is made before the target is observed, and the entry is added last.
            // Whichever step throws, the handler can tell from the record what has to be undone.
            auto& entries = m_targets[target];
            target->observe(*this);
            entries.push_back(entry);
        } catch (...) {
            // Nothing may point to a target whose deletion we would not hear of.
            m_entries.erase(entry);
            // An empty record was made by this call, or was left behind by earlier deletions, and
            // goes together with the observation. A record that has other entries stays, because
            // they still need to hear of the deletion.
            if (const auto record = m_targets.find(target); record != m_targets.end() && record->second.empty()) {
                target->unobserve(*this);
                m_targets.erase(record);
            }
            throw;
        }
    }
    return entry->get();
}

bool OPCRelationshipContainer::deleteRelationship(OPCRelationship* relationship) {
    // Only addresses are compared, so a pointer that is not in the list is not dereferenced.
    const auto entry = std::ranges::find(m_entries, relationship, &std::unique_ptr<OPCRelationship>::get);
    if (entry == m_entries.end()) return false;

    // The index goes first, while the relationship still exists to name its target and the
    // iterator is still valid. The target remains observed even if this was its last entry.
    if (OPCPart* target = relationship->target()) std::erase(m_targets.at(target), entry);
    m_entries.erase(entry);
    return true;
}

bool OPCRelationshipContainer::deleteRelationshipsByTarget(OPCPart* part) {
    if (!part) throw DWFInvalidArgumentException(u"A valid part must be provided");

    // The count tells whether anything went: with five entries, two of them for this part, three
    // are left, and 3 < 5 gives true.
    const size_t before = m_entries.size();
    // The part lives on but is treated as if it had been deleted, so both cases share one removal.
    part->unobserve(*this);
    notifyOwnableDeletion(*part);
    return m_entries.size() < before;
}

void OPCRelationshipContainer::notifyOwnableDeletion(DWFOwnable& target) {
    // Taking the record out of the map first leaves no index entry that points at an erased
    // relationship. For a target without a record the handle is empty and nothing happens.
    if (const auto record = m_targets.extract(&target))
        for (const Entries::iterator entry : record.mapped()) m_entries.erase(entry);
}

template <class Predicate>
Relationships OPCRelationshipContainer::select(Predicate matches) const {
    // The pointers are copied but the relationships are not, so a pointer in the snapshot is good
    // only until its relationship is deleted.
    std::vector<OPCRelationship*> found;
    for (const auto& entry : m_entries)
        if (matches(*entry)) found.push_back(entry.get());
    return iteratorUnlessEmpty(std::move(found));
}

Relationships OPCRelationshipContainer::relationships() const {
    return select([](const OPCRelationship&) { return true; });
}

Relationships OPCRelationshipContainer::relationshipsByTarget(const OPCPart* part) const {
    // A null part matches the relationships that were read from a document, since they have no
    // target part.
    return select([&](const OPCRelationship& relationship) { return relationship.target() == part; });
}

Relationships OPCRelationshipContainer::relationshipsByTargetURI(const DWFString& uri) const {
    // The URI is asked for anew at each comparison, so a renamed part is found under its present
    // name.
    return select([&](const OPCRelationship& relationship) { return relationship.targetURI() == uri; });
}

Relationships OPCRelationshipContainer::relationshipsByType(const DWFString& type) const {
    return select([&](const OPCRelationship& relationship) { return relationship.type() == type; });
}

void OPCRelationshipContainer::copyRelationships(const OPCRelationshipContainer& other) {
    for (const OPCRelationship* relationship : other.relationships()) {
        // A relationship that was read has no target part, which addRelationship() would refuse.
        // It is copied whole, with its id and its target text.
        if (relationship->target())
            addRelationship(relationship->target(), relationship->type(), relationship->targetMode());
        else
            append(std::make_unique<OPCRelationship>(*relationship));
    }
}

void OPCRelationshipContainer::loadRelationships(DWFInputStream* stream) {
    // Relationships that were appended before a parse throws stay in the container, so a second
    // attempt on it is refused here.
    if (!m_entries.empty())
        throw DWFUnexpectedException(u"This RelationshipsContainer already contains Relationships.");
    if (!stream) throw DWFInvalidArgumentException(u"No input stream specified");
    DWFXMLParser(this).parseDocument(*stream);
}

std::unique_ptr<OPCRelationship> OPCRelationshipContainer::provideRelationship(
    std::unique_ptr<OPCRelationship> relationship) {
    // The container takes the relationship, so there is nothing to give back to the caller. Null
    // is passed over.
    if (relationship) append(std::move(relationship));
    return nullptr;
}

void OPCRelationshipContainer::serializeXML(DWFXMLSerializer& serializer) {
    startDocument(serializer, OPCXML::Element::Relationships, OPCXML::Namespace::Relationships);
    for (const auto& entry : m_entries) entry->serializeXML(serializer);
    serializer.endElement();
}

std::unique_ptr<DWFInputStream> OPCRelationshipContainer::getInputStream() {
    // With false the document stays in memory whatever its size. It is written completely before
    // the stream is returned, and relationships without an id receive one on the way.
    return serializeToStream([this](DWFXMLSerializer& serializer) { serializeXML(serializer); }, false);
}

}  // namespace DWFPackaging
