#pragma once

// A property container with an identity. Sets own and refer to further sets, and the searches here walk that graph,
// visiting each set once even where the references form a ring. A closed set keeps the sets below it to itself unless
// `searchClosed` is given. Not thread-safe.

#include <set>
#include <unordered_set>

#include "dwf/package/utility/PropertyContainer.h"

namespace DWFPackaging {

class DWFContent;

// Visits the nodes of `queue` and all that are reached from them, breadth first and each once, until one gives a
// result. `visit(node, queue)` appends the node's successors, and returns a pointer that is null to go on. The nodes
// that are in `visited` already are passed over.
template <class Node, class Visit>
auto walkBreadthFirst(std::vector<Node*> queue, std::unordered_set<const Node*>& visited, Visit&& visit)
    -> decltype(visit(*queue.front(), queue)) {
    for (size_t next = 0; next < queue.size(); ++next) {
        Node* const node = queue[next];
        if (!node || !visited.insert(node).second) continue;
        if (const auto result = visit(*node, queue)) return result;
    }
    return nullptr;
}

class DWFPropertySet : public DWFPropertyContainer, public DWFXMLBuildable {
public:
    // Which of its identifiers a set is searched by.
    enum IDKind : int { eID = 0, eSchemaID = 1, eSetID = 2 };

    explicit DWFPropertySet(DWFString label = {}) : m_label(std::move(label)) {}

    const DWFString& label() const { return m_label; }
    void setLabel(const DWFString& label) { m_label = label; }
    const DWFString& schemaID() const { return m_schemaID; }
    void setSchemaID(const DWFString& schemaID) { m_schemaID = schemaID; }
    // Not the container's id().
    const DWFString& setID() const { return m_setID; }
    void setSetID(const DWFString& setID) { m_setID = setID; }
    bool isClosed() const { return m_closed; }
    // An empty set id is a DWFInvalidArgumentException.
    void setClosed(const DWFString& setID);
    // Takes over label, schema id, set id and closed flag.
    void copyIdentity(const DWFPropertySet& source);

    DWFContent* content() const { return m_content; }
    // Reaches every owned set too. Null changes nothing.
    void setContent(DWFContent* content);

    // Anything but a set is a DWFInvalidArgumentException.
    void addPropertyContainer(DWFPropertyContainer* container) override;
    void referencePropertyContainer(DWFPropertyContainer* container) override;
    virtual void addPropertySet(DWFPropertySet* set);
    virtual DWFPropertySet* addPropertySet(const DWFString& label);
    virtual void referencePropertySet(DWFPropertySet* set);

    // Among the descendants, depth first, the owned before the referenced ones.
    virtual DWFPropertySet* findPropertySet(const DWFString& identifier, IDKind kind);
    virtual DWFProperty* findPropertyInSet(const DWFString& identifier, const DWFString& name,
                                           const DWFString& category, IDKind kind);
    // In this set, then level by level in the owned sets, then likewise in the referenced ones.
    virtual DWFProperty* findProperty(const DWFString& name, const DWFString& category, bool searchClosed);
    using DWFPropertyContainer::findProperty;

    // Of properties with the same category and name the nearest is listed. Each is null when it finds nothing.
    virtual IteratorPtr<DWFProperty*> getAllProperties(const DWFString& category, bool searchClosed);
    virtual IteratorPtr<DWFProperty*> getAllProperties(bool searchClosed);
    virtual IteratorPtr<DWFPropertySet*> getAllPropertySets(bool searchClosed);

    // Appends the "refs" attribute to `unresolved`, as kind 0.
    void parseAttributeList(const char** attributes, tUnresolvedList& unresolved) override;
    // A set reads nothing without that list.
    void parseAttributeList(const char**) override {}

    // Writes the element with the owned sets inside it; under eElementOpen only its children.
    void serializeProperties(DWFXMLSerializer& serializer, unsigned flags) override;
    // Writes only the attributes, into an element that is open.
    virtual void serializeXML(DWFXMLSerializer& serializer, unsigned flags);

protected:
    // Where the walks of one query have been. Many elements may refer to one long chain of sets, walked only once.
    using Visited = std::unordered_set<const DWFPropertySet*>;
    struct PropertySearch {
        Visited owned;
        Visited referenced;
    };
    DWFProperty* searchProperty(const DWFString& name, const DWFString& category, bool searchClosed,
                                PropertySearch& search);
    DWFPropertySet* searchPropertySet(const DWFString& identifier, IDKind kind, Visited& entered);

    // What the walks of one query have found. A derived class runs several walks into one collection.
    struct PropertyCollection {
        void add(DWFProperty* property);
        IteratorPtr<DWFProperty*> iterator() const { return iteratorUnlessEmpty(list); }

        std::set<std::pair<const DWFString*, const DWFString*>> seen;  // pooled category and name
        std::vector<DWFProperty*> list;
        Visited visited;
    };
    struct SetCollection {
        IteratorPtr<DWFPropertySet*> iterator() const { return iteratorUnlessEmpty(list); }

        std::unordered_set<const DWFPropertySet*> seen;
        std::vector<DWFPropertySet*> list;
    };

    // A null category stands for all.
    virtual void collectProperties(PropertyCollection& found, const DWFString* category, bool searchClosed);
    virtual void collectPropertySets(SetCollection& found, bool searchClosed);

private:
    bool hasIdentifier(const DWFString& identifier, IDKind kind) const;

    DWFString m_label;
    DWFString m_schemaID;
    DWFString m_setID;
    bool m_closed = false;
    DWFContent* m_content = nullptr;
};

}  // namespace DWFPackaging
